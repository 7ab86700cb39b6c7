#pragma once

#include "KestovanApp/Layout/Theme.h"

#include <QDialog>
#include <QLabel>
#include <functional>
#include <optional>

// What views show, as plain values; each kind is drawn by the one widget below it. All texts are
// plain: a name that looks like markup shows as typed.

struct Action {
    QString title;
    std::function<void()> run;
    bool enabled = true;
    bool isDefault = false; // Return presses it
    QString help = {};

    // What a person can tell apart.
    bool operator==(const Action &other) const
    {
        return title == other.title && enabled == other.enabled && isDefault == other.isDefault &&
               help == other.help;
    }
};

enum class Tone { Normal, Secondary, Attention, Danger };

struct Line {
    QString text;
    Tone tone = Tone::Normal;
    QString symbol = {};
    bool operator==(const Line &) const = default;
};

struct Notice {
    QString text;
    QString symbol;
    Tone tone = Tone::Normal;
    QList<Action> actions = {};
    bool operator==(const Notice &) const = default;
};

struct EmptyState {
    QString title;
    QString symbol;
    QString description;
    bool operator==(const EmptyState &) const = default;
};

struct Alert {
    QString title;
    QString body;
    QList<Action> buttons; // the last is what Escape means
    bool operator==(const Alert &) const = default;
};

// Wraps, can be selected, and never takes its text for markup.
class TextLabel : public QLabel {
public:
    explicit TextLabel(const QString &text = {}, Theme::Text size = Theme::Text::Body,
                       Tone tone = Tone::Normal);

protected:
    void changeEvent(QEvent *event) override;

private:
    void tint();
    const Tone m_tone;
};

QColor toneColor(const Theme &theme, Tone tone);
// A colour over whatever lies below.
QColor washed(QColor colour, double opacity);

QWidget *lineView(const Line &line, Theme::Text size = Theme::Text::Body);
QWidget *noticeView(const Notice &notice);
QWidget *emptyStateView(const EmptyState &state);
// In a row that ends at the trailing edge.
QWidget *buttonRow(const QList<Action> &actions);
QFrame *divider();
// Scrolls up and down when there isn't room for all of it.
QWidget *scrollView(QWidget *content);

// A sheet on its window. Closing it in any way runs the last button.
class AlertSheet : public QDialog {
public:
    AlertSheet(const Alert &alert, QWidget *window);
};
