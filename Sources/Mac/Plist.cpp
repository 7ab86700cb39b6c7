/*
 * Converts between property list bytes and Value trees. Reading looks at the first bytes and hands
 * the work to the binary or the XML parser. Writing goes through libplist: nodeOf builds a node
 * tree from the Value, the library serializes it, and the result is copied into a QByteArray.
 */
#include "Mac/Plist.h"

#include "Mac/BinaryPlist.h"
#include "Mac/XmlPlist.h"

#include <cstdlib>
#include <memory>
#include <plist/plist.h>

namespace {

using Node = std::unique_ptr<void, decltype(&plist_free)>;
constexpr qint64 appleEpoch = 978307200; // 2001-01-01

// libplist has the signed call since 2.3, and from then on writes what the other takes as unsigned.
template <class Number>
plist_t wholeNode(Number number)
{
    // Settled at compile time. The test has to sit in a template, or a library without
    // plist_new_int would break the build instead of choosing the cast.
    if constexpr (requires { plist_new_int(number); })
        return plist_new_int(number);
    else
        return plist_new_uint(uint64_t(number));
}

plist_t nodeOf(const Value &value)
{
    struct Make {
        plist_t operator()(bool flag) const { return plist_new_bool(flag); }
        plist_t operator()(qint64 number) const { return wholeNode(number); }
        plist_t operator()(double number) const { return plist_new_real(number); }
        plist_t operator()(const QString &text) const
        {
            return plist_new_string(text.toUtf8().constData());
        }
        plist_t operator()(const QByteArray &data) const
        {
            return plist_new_data(data.constData(), uint64_t(data.size()));
        }
        plist_t operator()(const QDateTime &date) const
        {
            // Counted from 2001 instead of 1970: Unix second 978307260 is written as 60.
            // Milliseconds are dropped.
            return plist_new_date(int32_t(date.toSecsSinceEpoch() - appleEpoch), 0);
        }
        plist_t operator()(const Value::List &list) const
        {
            plist_t node = plist_new_array();
            // The array takes over each node appended to it, so only the root is freed, in
            // writePlist.
            for (const Value &item : list)
                plist_array_append_item(node, nodeOf(item));
            return node;
        }
        plist_t operator()(const Value::Dictionary &dictionary) const
        {
            plist_t node = plist_new_dict();
            for (auto it = dictionary.begin(); it != dictionary.end(); ++it)
                plist_dict_set_item(node, it.key().toUtf8().constData(), nodeOf(*it));
            return node;
        }
    };
    return std::visit(Make{}, value.held);
}

} // namespace

std::optional<Value> parsePlist(const QByteArray &bytes)
{
    constexpr int deepest = 64;
    return bytes.startsWith("bplist") ? parseBinaryPlist(bytes, deepest)
                                      : parseXmlPlist(bytes, deepest);
}

QByteArray writePlist(const Value &value, PlistForm form)
{
    const Node node(nodeOf(value), plist_free);
    char *text = nullptr;
    uint32_t length = 0;
    const auto write = form == PlistForm::Xml ? plist_to_xml : plist_to_bin;
    write(node.get(), &text, &length);
    // libplist leaves its buffer to the caller, so the bytes are copied before it is freed.
    const QByteArray bytes(text, length);
    std::free(text);
    return bytes;
}
