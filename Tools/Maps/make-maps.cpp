// Writes the maps of Pro Tools' settings and the schema of its blocks from "settings.txt".
//
//     make-maps SOURCE RESOURCES            writes the three files, unless a setting would move
//                                           from its place in Pro Tools' file
//     make-maps --check SOURCE RESOURCES    fails when they aren't what it would write

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/SettingsMap.h"
#include "KestovanKit/ProTools/LiveMap.h"

#include <QFile>

namespace {

// Ends the work by throwing, so the code after a failed check can rely on what was checked. While
// the source is being read, Maker::read() puts the line number before the text; main() prints it.
[[noreturn]] void refuse(const QString &why)
{
    throw Failure(why);
}

// Whatever isn't an ASCII letter or digit parts two words and is dropped: "Auto-save MIDI 2" gives
// "autoSaveMidi2". The results become field names and ids, so a change here renames fields in the
// schema.
QString camelCase(const QString &text)
{
    QString name;
    for (const QString &word : text.split(QRegularExpression("[^A-Za-z0-9]+"), Qt::SkipEmptyParts))
        name += name.isEmpty() ? word.toLower() : word.left(1).toUpper() + word.mid(1).toLower();
    return name;
}

// One setting as the source gives it: the kind, title and value of its first line, and in more the
// indented "key: value" lines below it.
struct Entry {
    QString kind, title, value;
    QMap<QString, QString> more;

    // Removes the key it reads. What is left in more once a setting is made was understood by
    // nobody, and Maker::add() refuses it.
    QString take(const QString &key, const QString &otherwise = {})
    {
        return more.contains(key) ? more.take(key) : otherwise;
    }
};

// Writes the lowest byte first: 258 in 4 bytes becomes 02 01 00 00.
QString wholeHex(quint64 value, int length)
{
    QByteArray bytes(length, 0);
    for (int i = 0; i < length; ++i)
        bytes[i] = char(value >> 8 * i);
    return hexText(bytes);
}

// "A | *B | 24=C": each name with its byte, and the one that is marked.
struct Options {
    QList<std::pair<QString, quint64>> all;
    // Stays 0 when no name is marked, which is the byte of a first name without a number.
    quint64 factory = 0;

    explicit Options(const QString &text)
    {
        static const QRegularExpression form("^(\\*?)(?:([0-9]+)=)?(.+)$");
        for (const QString &option : text.split(" | ")) {
            const auto match = form.match(option);
            if (!match.hasMatch()) refuse("not an option: " + option);
            // A name without a number takes its position, counted from 0, whatever numbers came
            // before. In the example above A is 0, B is 1 and C is 24; a fourth name would be 3,
            // not 25.
            const quint64 code =
                match.hasCaptured(2) ? match.captured(2).toULongLong() : all.size();
            if (!match.captured(1).isEmpty()) factory = code;
            all.append({match.captured(3), code});
        }
    }
    // The map sorts by name, so code that needs the order of the source goes through all instead.
    QMap<QString, QStringList> values(int length) const
    {
        QMap<QString, QStringList> values;
        for (const auto &[name, code] : all)
            values.insert(name, {wholeHex(code, length)});
        return values;
    }
};

// Builds both maps and the block fields in one pass over the source. The tab, group, menu and
// layouts lines set state that holds for the entries below them, and each entry takes the next
// free bytes, so the order of the source decides the layout. Call read() before files().
class Maker {
public:
    void read(const QString &source)
    {
        std::optional<Entry> entry;
        int number = 0;
        try {
            for (const QString &line : splitLines(source)) {
                // An entry is complete when the next line that isn't indented arrives, even an
                // empty one or a remark. It is added before the count goes up, so a failure names
                // the last line of the entry and not the one after it.
                if (!line.startsWith(u' ') && entry) add(*std::exchange(entry, {}));
                ++number;
                if (line.startsWith(u' ')) {
                    if (!entry) refuse("nothing to add this to");
                    // Just the first colon parts key and value; later ones stay in the value.
                    entry->more.insert(trimBlanks(line.section(u':', 0, 0)),
                                       trimBlanks(line.section(u':', 1)));
                } else if (!line.isEmpty() && !line.startsWith(u'#')) {
                    entry = begin(line);
                }
            }
            // No further line closes the last entry, so it is added here.
            if (entry) add(*entry);
        } catch (const Failure &failure) {
            throw Failure("line " + QString::number(number) + ": " + failure.text());
        }
    }

    QMap<QString, QByteArray> files() const
    {
        QJsonObject blocks = m_schema;
        // A block that settings were placed in replaces a schema line for the same block. A size
        // still 0 marks a field that takes the rest of its block.
        for (auto block = m_fields.begin(); block != m_fields.end(); ++block) {
            QJsonArray fields;
            for (const auto &[name, size] : *block)
                fields << (size ? QJsonObject{{"name", name}, {"bytes", size}}
                                : QJsonObject{{"name", name}, {"rest", true}});
            blocks.insert(block.key(), fields);
        }
        return {
            {"settings-map.json", encode(m_map)},
            {"live-map.json", encode(m_live)},
            {"block-schema.json", writeJson(QJsonObject{{"blocks", blocks}}, JsonStyle::Pretty)}};
    }

private:
    // Returns an entry for a line that describes a setting, and nothing for one that changes the
    // state. An unknown first word counts as the kind of a setting and is judged later, in
    // addSetting() or addLive().
    std::optional<Entry> begin(const QString &line)
    {
        const QString kind = line.section(u' ', 0, 0), rest = line.section(u' ', 1);
        if (kind == u"version") {
            m_map.version = m_live.version = rest.toInt();
        } else if (kind == u"checked") {
            m_map.checkedVersions = rest.split(u' ');
        } else if (kind == u"layouts") {
            // Adds to the list, and each setting records the list as it stands at that moment, so
            // this line belongs above the settings.
            for (const QString &layout : rest.split(u' '))
                m_layouts << layout.toInt();
        } else if (kind == u"schema") {
            m_schema.insert(rest.section(u' ', 0, 0), parseJson(rest.section(u' ', 1).toUtf8()));
        } else if (kind == u"tab") {
            m_tab = rest.section(" @", 0, 0);
            m_block = rest.section(" @", 1);
            // A tab also ends the menus: with m_menu empty, add() makes the entries below into
            // ordinary settings again.
            m_group.clear();
            m_menu.clear();
        } else if (kind == u"group") {
            m_group = rest;
        } else if (kind == u"menu") {
            m_menu = rest;
        } else {
            return Entry{kind, rest.section(" = ", 0, 0), rest.section(" = ", 1), {}};
        }
        return {};
    }

    // Takes a copy, because the makers empty it key by key. A key that doesn't suit the kind of
    // setting is left over and refused, just like a misspelt one.
    void add(Entry entry)
    {
        if (m_menu.isEmpty())
            addSetting(entry);
        else
            addLive(entry);
        if (!entry.more.isEmpty()) refuse("unknown: " + entry.more.firstKey());
    }

    void addSetting(Entry &entry)
    {
        Setting setting;
        setting.tab = m_tab;
        if (!m_group.isEmpty()) setting.groups << m_group;
        setting.title = entry.title;
        // The label identifies a setting, here and in places(), so it must be unique: tab, group
        // if there is one, and title, as in "Display / Colors / Theme".
        setting.label =
            (QStringList{m_tab} + setting.groups + QStringList{entry.title}).join(" / ");
        if (m_map.setting(setting.label)) refuse("twice: " + setting.label);
        setting.control = entry.kind == u"check" ? Setting::Control::Checkbox
                                                 : fromJson<Setting::Control>(entry.kind);
        // Comes before the place is made, since addNumbers() copies the setting with its format
        // and scale to work out the factory value.
        describe(setting, entry);
        if (const QString storage = entry.take("storage"); !storage.isEmpty())
            setting.storage = fromJson<Storage>(storage);
        // Texts and presets get no bytes in a block, nor does a setting whose storage isn't Prefs.
        if (setting.control == Setting::Control::Text ||
            setting.control == Setting::Control::Presets)
            addFile(setting, entry);
        else if (setting.storage == Storage::Prefs)
            addPlace(setting, entry);
        for (const SpanRef &span : setting.spans)
            m_map.compatibleLayouts.insert(span.block, m_layouts);
        m_map.settings << setting;
    }

    static void describe(Setting &setting, Entry &entry)
    {
        // An empty value counts as a missing one. The two flags at the end therefore need some
        // text after the colon, though any text will do.
        const auto text = [&](const char *key) {
            const QString found = entry.take(key);
            return found.isEmpty() ? std::nullopt : std::optional(found);
        };
        setting.name = text("name");
        setting.shownAs = text("shownAs");
        if (const auto format = text("format"))
            setting.format = fromJson<Setting::NumberFormat>(*format);
        setting.limitsNote = text("limits");
        setting.warning = text("warning");
        if (const auto scale = text("scale")) setting.scale = parseNumber(*scale);
        if (const auto parts = text("parts")) setting.partLabels = parts->split(" | ");
        if (const auto room = text("room")) setting.room = fromJson<Recall>(*room);
        if (const auto screen = text("screen"))
            setting.screen = ScreenRef{screen->section(", ", 0, 0), screen->section(", ", 1)};
        setting.minIsMinusInfinity = text("minusInfinity").has_value();
        setting.noWindow = text("noWindow").has_value();
    }

    static void addFile(Setting &setting, Entry &entry)
    {
        // A storage named in the source stays as it is. A "file" line would then be left over, and
        // add() would refuse it.
        if (setting.storage != Storage::Prefs) return;
        setting.storage = Storage::File;
        setting.file = entry.take("file");
        if (entry.value.isEmpty()) return;
        // Each name stands for itself, as the text shown and as the value in the file.
        for (const QString &name : entry.value.split(" | "))
            setting.fileValues.insert(name, name);
    }

    // Chooses by what the source gives: a "block" line means a block of the setting's own, used to
    // its end; numbers take 4 bytes each; the rest is a choice among named bytes.
    void addPlace(Setting &setting, Entry &entry)
    {
        if (const QString block = entry.take("block"); !block.isEmpty()) {
            setting.spans << place(block, "value", SpanRef::toFieldEnd);
            setting.factory << (setting.control == Setting::Control::Plugin ? "00" : "00000000");
        } else if (setting.control == Setting::Control::Number ||
                   setting.control == Setting::Control::Numbers) {
            addNumbers(setting, entry);
        } else {
            addChoice(setting, entry);
        }
    }

    void addChoice(Setting &setting, Entry &entry)
    {
        // "at: value 3 2" means 2 bytes from offset 3 of the field called value. Without the line
        // the setting gets the next free byte.
        const QStringList at = entry.take("at").split(u' ', Qt::SkipEmptyParts);
        const int length = at.isEmpty() ? 1 : at.value(2).toInt();
        if (at.isEmpty())
            setting.spans << place(m_block, fieldName(), length);
        else
            setting.spans << SpanRef{key(m_block), m_block + u'/' + at[0], at.value(1).toInt(),
                                     length};

        const bool checkbox = setting.control == Setting::Control::Checkbox;
        const Options options(checkbox ? QString("off | on") : entry.value);
        setting.values = options.values(length);
        // For a checkbox the value is the word itself. One that is neither "off" nor "on" isn't in
        // the map and gives the empty list refused below; for a choice the list has one item.
        setting.factory = checkbox ? setting.values.value(entry.value)
                                   : QStringList{wholeHex(options.factory, length)};
        if (setting.factory.isEmpty()) refuse("neither on nor off");
    }

    // "440, 442 [400 to 480] Hz" gives two factory values with the limits 400 and 480 and the unit
    // Hz. In a new field their bytes lie at 0 and 4.
    void addNumbers(Setting &setting, Entry &entry)
    {
        // The captures are the numbers, the lower and upper limit, and the unit; the limits and
        // the unit may be missing.
        static const QRegularExpression form(
            "^([-0-9., ]*[0-9])(?: \\[([-0-9.]+) to ([-0-9.]+)\\])?(?: (.+))?$");
        const auto match = form.match(entry.value);
        if (!match.hasMatch()) refuse("not a number: " + entry.value);
        if (match.hasCaptured(4)) setting.unit = match.captured(4);
        for (const QString &text : match.captured(1).split(", ")) {
            setting.spans << place(m_block, fieldName(), 4);
            // numberHex() gets a copy with one span and plain Number control, so each number is
            // turned into bytes by itself, while setting gathers the spans and values of all.
            Setting single = setting;
            single.control = Setting::Control::Number;
            single.spans = {setting.spans.last()};
            // Without limits in the source, plus and minus 1e9 serve for this conversion and
            // aren't stored: the loop goes on before they would reach setting.
            single.minValue = match.hasCaptured(2) ? parseNumber(match.captured(2)) : -1e9;
            single.maxValue = match.hasCaptured(3) ? parseNumber(match.captured(3)) : 1e9;
            const auto value = single.numberHex(parseNumber(text).value_or(NAN));
            if (!value) refuse("the number doesn't fit its limits: " + text);
            setting.factory << *value;
            if (!match.hasCaptured(2)) continue;
            setting.minValue = single.minValue;
            setting.maxValue = single.maxValue;
        }
    }

    // An entry below a menu line. Its factory value is kept as a name, not as bytes, and its path
    // leads through "Options" and the title, with one more step for each option of a choice.
    void addLive(Entry &entry)
    {
        LiveSetting setting;
        setting.id = camelCase(entry.title);
        setting.name = entry.title;
        setting.group = m_menu;
        if (const QString note = entry.take("note"); !note.isEmpty()) setting.note = note;
        // Only the scope "app", which is also the default, gets a byte in the preferences.
        setting.scope = entry.take("scope", "app");
        const bool toggle = entry.kind == u"toggle";
        const Options options(toggle ? QString("off | on") : entry.value);
        QMap<QString, QStringList> values = options.values(1);
        if (toggle) {
            setting.path = QStringList{"Options", entry.title};
            setting.factory = entry.value;
        } else {
            setting.kind = LiveSetting::Kind::Choice;
            setting.options.emplace();
            // Goes through the list and not the map, to keep the options in the order of the
            // source.
            for (const auto &[name, code] : options.all) {
                *setting.options << LiveOption{name, QStringList{"Options", entry.title, name}};
                if (code == options.factory) setting.factory = name;
            }
        }
        // Has to come before the move below, which takes the names out of values.
        if (!values.contains(*setting.factory)) refuse("neither on nor off");
        if (setting.scope == u"app") {
            // Each of these settings takes one byte in block 2140, in a field named after its
            // menu.
            setting.prefs = LiveSetting::PrefsPlace{
                {place("2140", camelCase(m_menu), 1)}, std::move(values), true};
            m_map.compatibleLayouts.insert(key("2140"), m_layouts);
        }
        m_live.settings << setting;
    }

    QString fieldName() const { return m_group.isEmpty() ? "value" : camelCase(m_group); }
    // Spans and compatibleLayouts name a block in this form, while m_fields and the field part of
    // a span keep the source's spelling.
    static QString key(const QString &block) { return block.toLower() + "#0"; }

    // The next free bytes of the field; length 0: all of it. Only the last field can grow: what
    // comes later in the source begins another one.
    SpanRef place(const QString &block, const QString &name, int length)
    {
        auto &fields = m_fields[block];
        QString field = name;
        const auto find = [&] {
            return std::find_if(fields.begin(), fields.end(),
                                [&](const auto &known) { return known.first == field; });
        };
        auto found = find();
        // Growing an earlier field would shift the bytes of those behind it, so a name that comes
        // back later gets a number. With the fields a and b, the next a becomes a2; another a
        // straight after finds a2 last and grows it.
        for (int more = 2; found != fields.end() && found != std::prev(fields.end()); ++more) {
            field = name + QString::number(more);
            found = find();
        }
        // A new field starts at size 0, so its first setting lies at offset 0.
        if (found == fields.end())
            found = fields.insert(fields.end(), {field, 0});
        else if (length == SpanRef::toFieldEnd)
            refuse("a setting without a fixed size needs a block of its own");
        // The span starts where the field ended so far, so it has to be made before the size
        // grows.
        const SpanRef span{key(block), block + u'/' + field, found->second, length};
        found->second += length;
        return span;
    }

    SettingsMap m_map;
    LiveMap m_live;
    QJsonObject m_schema;
    // The order within each list is the order of the fields in the block, so it mustn't be sorted.
    QMap<QString, QList<std::pair<QString, int>>> m_fields; // by block: name and size of each
    QList<int> m_layouts;
    QString m_tab, m_block, m_group, m_menu;
};

// Where each setting lies in Pro Tools' file: the fields before its own, and its bytes there.
QMap<QString, QByteArray> places(const QMap<QString, QByteArray> &files)
{
    const QJsonValue blocks = parseJson(files["block-schema.json"])["blocks"];
    QMap<QString, QByteArray> places;
    const auto add = [&](const QString &label, const QList<SpanRef> &spans) {
        for (const SpanRef &span : spans) {
            // Gathers the fields up to the setting's own, which is left out with all that follow.
            // Adding a field at the end, or bytes to the setting's own field, thus leaves its
            // place the same, while a new or larger field before it changes it.
            QJsonArray before;
            for (const QJsonValue &field : blocks[span.field.section(u'/', 0, 0)].toArray()) {
                if (field["name"].toString() == span.field.section(u'/', 1)) break;
                before << field;
            }
            // A setting with several spans has them all in one text, so a move of any one shows.
            places[label] += span.block.toUtf8() + writeJson(before, JsonStyle::Compact) + " +" +
                             QByteArray::number(span.at) + ' ';
        }
    };
    for (const Setting &setting : decode<SettingsMap>(files["settings-map.json"]).settings)
        add(setting.label, setting.spans);
    // Live settings without a place in the preferences have nothing that could move.
    for (const LiveSetting &setting : decode<LiveMap>(files["live-map.json"]).settings)
        if (setting.prefs) add(setting.group + " / " + setting.name, setting.prefs->spans);
    return places;
}

void refuseMoves(const QMap<QString, QByteArray> &before, const QMap<QString, QByteArray> &now)
{
    const auto made = places(now);
    // Goes through the old settings, so new ones pass unseen. One that is gone counts as unmoved,
    // but the settings behind it are still compared.
    for (const auto &[label, place] : places(before).asKeyValueRange())
        if (made.value(label, place) != place)
            refuse(label + " would move in Pro Tools' file. What is new comes at the end of its "
                           "tab or of the menus, below its group's name again.");
}

QByteArray contents(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) refuse(path + ": " + file.errorString());
    return file.readAll();
}

void run(QStringList arguments)
{
    // Takes the option out wherever it stands, which leaves the two paths in their order.
    const bool check = arguments.removeAll("--check");
    if (arguments.size() != 2) refuse("make-maps [--check] SOURCE RESOURCES");
    Maker maker;
    maker.read(QString::fromUtf8(contents(arguments[0])));
    const auto files = maker.files();
    QMap<QString, QByteArray> before;
    for (const QString &name : files.keys())
        if (QFile::exists(arguments[1] + u'/' + name))
            before.insert(name, contents(arguments[1] + u'/' + name));
    // places() needs all three files, so the comparison waits until they all exist; a first run
    // has nothing to compare. It comes before the first write, so a refused move leaves the old
    // files as they were.
    if (!check && before.size() == files.size()) refuseMoves(before, files);
    for (auto made = files.begin(); made != files.end(); ++made) {
        const QString path = arguments[1] + u'/' + made.key();
        if (check) {
            // Compares byte for byte, and a missing file is refused by contents(). The first
            // difference ends the check.
            if (contents(path) != *made)
                refuse(path + " isn't what its source says: run make-maps.");
            continue;
        }
        QFile file(path);
        // A short write is refused too, not just a file that can't be opened.
        if (!file.open(QIODevice::WriteOnly) || file.write(*made) != made->size())
            refuse(path + ": " + file.errorString());
    }
}

} // namespace

int main(int count, char **texts)
{
    try {
        // Leaves out the program's own name. The exit code is 1 for any Failure, so a build step
        // can depend on it, with --check as without.
        run(QStringList(texts + 1, texts + count));
        return 0;
    } catch (const Failure &failure) {
        fprintf(stderr, "%s\n", failure.what());
        return 1;
    }
}
