#pragma once

#include "KestovanApp/Layout/Theme.h"

#include <QKeySequence>
#include <QList>
#include <QMargins>
#include <functional>
#include <optional>
#include <variant>

// What windows, menus and sheets show: plain values, made by pure functions from the state. All
// texts are plain, so a name that looks like markup shows as typed.

// What to do. Equal to any other, so that records compare by what a person can tell apart.
template <class Call>
struct Handler : std::function<Call> {
    using std::function<Call>::function;
    Handler() = default;
    Handler(std::function<Call> call) : std::function<Call>(std::move(call)) {}
    bool operator==(const Handler &other) const { return bool(*this) == bool(other); }
};

// What a screen reader says without being asked: results, what begins, what wants an answer.
enum class Aloud {
    Never,
    Once,  // as it comes
    Always // also each time that it changes
};

struct Part;

// One command: a button, a tick box, or an entry of a menu. Without a title: a divider of a menu.
struct Action {
    enum Look {
        Plain,
        Main,   // the page's own, tinted; leaves the full colour to the default button
        Symbol, // only its symbol; the title is its tool tip
        Bare,   // words without a face
        Note,   // quiet ones, shortened when room lacks; told aloud
        PopUp,  // shows what is chosen; see popUp
        Switch, // ticked with effect at once
        Heading // of a menu's section, or a note there
    };
    QString title;
    Handler<void()> run = {};
    bool enabled = true;
    bool isDefault = false; // Return presses it
    QString help = {};
    QString name = {}; // what it is for, where the title only tells what is chosen
    QString symbol = {};
    std::optional<Tone> tint = {}; // of the symbol, where the look doesn't say it
    Look look = Plain;
    std::optional<bool> checked = {}; // none: not a thing to be ticked
    QKeySequence shortcut = {};       // in menus only: of two equal ones, Qt lets neither work
    bool destructive = false;
    QList<Action> submenu = {};         // of a button: `run` follows its opening
    Handler<QList<Action>()> menu = {}; // the same, made anew each time that it opens
    QList<Part> popover;                // opens on the button; its own buttons close it
    bool operator==(const Action &) const;
};

struct Line {
    QString text;
    Tone tone = Tone::Normal;
    QString symbol = {};
    Theme::Text size = Theme::Text::Body;
    std::optional<Tone> tint = {}; // of the symbol, where it isn't the text's
    int symbolSize = 0;            // 0: fits the text
    int width = 0;                 // 0: what there is
    bool centred = false;
    bool trailing = false; // at the far edge
    bool wraps = true;     // else it ends in an ellipsis
    bool struck = false;
    QString help = {};
    int keeps = 60;          // so much, when room lacks
    QStringList strong = {}; // words in it that stand out
    Aloud aloud = Aloud::Never;
    bool operator==(const Line &) const = default;
};

// A line of text to edit.
struct Field {
    QString label;
    QString text = {};
    Handler<void(QString)> done = {};  // after Return, or when the field is left
    Handler<void(QString)> typed = {}; // after each key
    QString hint = {};                 // shown while it is empty
    int width = 0;
    bool search = false; // Command-F goes there, Escape clears it
    bool enabled = true;
    QString name = {}; // what it is for, where neither label nor hint says so
    bool operator==(const Field &) const = default;
};

// Few choices, all in sight; also the tabs of a window.
struct Segments {
    QStringList titles;
    int chosen = 0;
    Handler<void(int)> choose = {};
    QString name = {}, help = {}; // what is chosen, and what that means
    bool operator==(const Segments &) const = default;
};

// What stands at the trailing edge of a cell. With a fixed width it forms a column.
struct Trailing {
    QString text = {};
    Tone tone = Tone::Normal;
    int width = 0;
    Qt::AlignmentFlag align = Qt::AlignLeft;
    Theme::Text size = Theme::Text::Body;
    QString symbol = {};
    Handler<QList<Action>()> menu = {}; // makes it a pop-up
    Handler<void()> run = {};           // makes it a button
    Handler<void(QString)> edit = {};   // makes it a field; told after each key, nothing to give up
    std::optional<bool> checked = {};   // makes a button a tick box
    QString name = {};                  // what it is or is for; only a screen reader says it
    QString help = {};                  // its tool tip
    bool enabled = true;
    bool isControl() const { return menu || run || edit; }
    bool operator==(const Trailing &) const = default;
};

struct Cell {
    struct Mark {
        QString symbol;
        Tone tone = Tone::Secondary;
        QString help = {};        // what it means, also to a screen reader
        Handler<void()> run = {}; // makes it a button; the row's menu offers the same
        bool operator==(const Mark &) const = default;
    };
    QList<Line> lines;         // the first is the title
    QStringList capsules = {}; // after the title
    QList<Mark> marks = {};    // before the title
    Mark icon = {};            // beside all lines
    QColor swatch = {};
    QString number = {}; // in a column of its own
    QList<Trailing> trailing = {};
    std::optional<bool> ticked = {}; // none: no tick box
    bool canTick = true;
    bool editable = false; // the title
    bool struck = false;   // done
    QString order = {};    // what to sort by, where that isn't the title
    QString help = {};     // else its tool tip says all that it shows
    bool operator==(const Cell &) const = default;
};

struct Row {
    QString id; // no other row's; stays when the row changes
    QList<Cell> cells;
    QString heading = {}; // begins a section, and has no cells
    QString help = {};    // its tool tip; else what is cut off
    bool selectable = true;
    QString note = {}; // after the heading: what needs attention there
    // In tables of thousands, which the state filters and sorts: the cell of a column, made each
    // time that it is drawn, with so many lines at most. `cells` then only tell what room it needs.
    Handler<Cell(int)> make = {};
    int lines = 0;
    bool operator==(const Row &) const = default;
};

struct Column {
    QString title;
    int width = 0;
    QString note = {}; // below the title
    QString symbol = {};
    Tone tint = Tone::Secondary;
    Tone noteTone = Tone::Secondary;
    QString help = {};
    Handler<QList<Action>()> menu = {};
    bool operator==(const Column &) const = default;
};

struct Sorting {
    int column = 0;
    bool ascending = true;
    bool operator==(const Sorting &) const = default;
};

// A list or, with columns, a table. What concerns a row is told with its id.
struct List {
    static constexpr const char *dragFormat = "application/x-kestovan-drag";
    enum Look { Plain, Lined, Dense };
    QString name;
    QList<Row> rows;
    QList<Column> columns = {};
    Look look = Plain;
    std::optional<QStringList> selected = {}; // none: the list's own affair
    QString filter = {};                      // shows the rows that hold each of its words
    bool several = false;                     // can be selected
    bool framed = false;                      // in a sheet
    bool drags = false;                       // rows, as text: an id a line
    int height = 0;                           // 0: what there is
    QString whenEmpty = {};                   // shown in the middle
    std::optional<Sorting> sorted = {};       // none: by the list itself, when it has columns
    Handler<void(int)> sort = {};             // a column's title was clicked
    Handler<void(QStringList)> select = {};
    // Without `select` this alone decides what is selected; the space bar does the same.
    Handler<void(QString, Qt::KeyboardModifiers)> click = {};
    Handler<void(QString)> drag = {}; // begins at a row: what it carries, the state knows
    Handler<void()> dragEnd = {};
    Handler<void(QString)> open = {};
    Handler<void(QString, bool)> tick = {};
    Handler<void(QString, QString)> rename = {};
    Handler<QList<Action>(QStringList)> menu = {}; // the row that it opens on stands first
    bool operator==(const List &) const = default;
};

// Takes the room that is left, or so much.
struct Space {
    int size = 0;
    bool operator==(const Space &) const = default;
};

// With `move`, the part before it can be made as wide as that.
struct Rule {
    int least = 0, most = 0;
    Handler<void(int)> move = {};
    bool operator==(const Rule &) const = default;
};

// Parts below each other, across, or as two that stand beside each other where both fit.
struct Group {
    enum Flow { Down, Across, Beside };
    enum Ground { Clear, Window, Page, Sidebar, Panel };
    QList<Part> parts;
    Flow flow = Down;
    int spacing = 2 * Theme::step;
    QMargins margins = {};
    Ground ground = Clear;
    Tone tone = Tone::Normal; // of a panel
    int width = 0;
    int height = 0; // at least
    bool scrolls = false;
    Handler<void(QStringList)> dropped = {}; // takes files from the Finder
    bool operator==(const Group &) const;
};

// A part stays the same widget for as long as its key stays. By itself that is its title or label,
// for a group the first one in it.
struct Part {
    std::variant<Line, Field, Action, Segments, List, Space, Rule, Group, QWidget *> what;
    QString key;

    template <class What>
        requires(!std::is_same_v<What, Part>)
    Part(What what, QString key = {}) : what(std::move(what)), key(std::move(key))
    {
    }
    bool operator==(const Part &) const = default;
};

inline bool Action::operator==(const Action &) const = default;
inline bool Group::operator==(const Group &) const = default;
