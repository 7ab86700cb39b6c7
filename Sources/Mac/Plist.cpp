#include "Mac/Plist.h"

#include "Mac/BinaryPlist.h"

#include <cstdlib>
#include <memory>
#include <plist/plist.h>

namespace {

using Node = std::unique_ptr<void, decltype(&plist_free)>;
constexpr int deepest = 64;
constexpr qint64 appleEpoch = 978307200; // 2001-01-01

// The parser follows any nesting, until the stack ends.
bool isShallow(QByteArrayView text)
{
    constexpr std::pair<QByteArrayView, QByteArrayView> passedOver[] = {
        {"<!--", "-->"}, {"<![CDATA[", "]]>"}, {"<?", "?>"}};
    int depth = 0;
    for (qsizetype at = text.indexOf('<'); at >= 0; at = text.indexOf('<', at + 1)) {
        const QByteArrayView tag = text.sliced(at);
        for (const auto &[start, end] : passedOver) {
            if (!tag.startsWith(start)) continue;
            const qsizetype length = tag.indexOf(end, start.size());
            if (length < 0) return depth <= deepest;
            at += length;
        }
        if (tag.startsWith("</array") || tag.startsWith("</dict"))
            --depth;
        else if (tag.startsWith("<array") || tag.startsWith("<dict"))
            depth += tag.at(std::max<qsizetype>(tag.indexOf('>'), 1) - 1) != '/';
        if (depth > deepest) return false;
    }
    return true;
}

QString ownedText(char *text)
{
    const QString result = QString::fromUtf8(text);
    std::free(text);
    return result;
}

std::optional<Value> valueOf(plist_t node)
{
    if (!node) return {};
    switch (plist_get_node_type(node)) {
    case PLIST_BOOLEAN: {
        uint8_t flag = 0;
        plist_get_bool_val(node, &flag);
        return Value(flag != 0);
    }
    case PLIST_UINT: {
        uint64_t number = 0;
        plist_get_uint_val(node, &number);
        return Value(qint64(number));
    }
    case PLIST_REAL: {
        double number = 0;
        plist_get_real_val(node, &number);
        return Value(number);
    }
    case PLIST_STRING: {
        char *text = nullptr;
        plist_get_string_val(node, &text);
        return Value(ownedText(text));
    }
    case PLIST_DATA: {
        uint64_t length = 0;
        const char *data = plist_get_data_ptr(node, &length);
        return Value(QByteArray(data, qsizetype(length)));
    }
    case PLIST_DATE: {
        int32_t seconds = 0, micros = 0;
        plist_get_date_val(node, &seconds, &micros);
        return Value(QDateTime::fromSecsSinceEpoch(appleEpoch + seconds, Qt::UTC));
    }
    case PLIST_ARRAY: {
        Value::List list;
        for (uint32_t i = 0; i < plist_array_get_size(node); ++i) {
            const auto item = valueOf(plist_array_get_item(node, i));
            if (!item) return {};
            list.append(*item);
        }
        return Value(list);
    }
    case PLIST_DICT: {
        Value::Dictionary dictionary;
        plist_dict_iter iterator = nullptr;
        plist_dict_new_iter(node, &iterator);
        const std::unique_ptr<void, decltype(&std::free)> owned(iterator, std::free);
        for (;;) {
            char *key = nullptr;
            plist_t item = nullptr;
            plist_dict_next_item(node, iterator, &key, &item);
            if (!item) {
                if (key) std::free(key);
                return Value(dictionary);
            }
            const QString name = ownedText(key);
            const auto value = valueOf(item);
            if (!value) return {};
            dictionary.insert(name, *value);
        }
    }
    default:
        return {};
    }
}

plist_t nodeOf(const Value &value)
{
    struct Make {
        plist_t operator()(bool flag) const { return plist_new_bool(flag); }
        plist_t operator()(qint64 number) const { return plist_new_uint(uint64_t(number)); }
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
            return plist_new_date(int32_t(date.toSecsSinceEpoch() - appleEpoch), 0);
        }
        plist_t operator()(const Value::List &list) const
        {
            plist_t node = plist_new_array();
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
    if (bytes.startsWith("bplist")) return parseBinaryPlist(bytes, deepest);
    // The parser ends the program at a zero byte within a text.
    if (bytes.contains('\0') || bytes.size() > INT32_MAX || !isShallow(bytes)) return {};
    plist_t parsed = nullptr;
    plist_from_xml(bytes.constData(), uint32_t(bytes.size()), &parsed);
    const Node node(parsed, plist_free);
    return valueOf(node.get());
}

QByteArray writePlist(const Value &value, PlistForm form)
{
    const Node node(nodeOf(value), plist_free);
    char *text = nullptr;
    uint32_t length = 0;
    const auto write = form == PlistForm::Xml ? plist_to_xml : plist_to_bin;
    write(node.get(), &text, &length);
    const QByteArray bytes(text, length);
    std::free(text);
    return bytes;
}
