/*
 * Presses random buttons, keys, rows and menu items and, after each step, looks for files whose
 * contents have vanished from the disk. RandomHands owns the desk and picks among what is on
 * screen, taking an open menu or sheet before any window. Belongings remembers every file it could
 * read at its last look and compares that with the present. The day seeds the random numbers, so
 * the same day draws the same sequence again.
 */
#include "Fixtures/RandomDays.h"
#include "Layout/InStyle.h"
#include "StudioPrograms/ProgramDesk.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QLineEdit>
#include <QMenu>
#include <QRandomGenerator>

// The files on the studio Mac, and on drives that aren't connected.
class Belongings {
public:
    // Nothing is remembered yet, so the first call of lost() finds no losses and only sets the
    // starting point. The studio is held by reference and must outlive this object.
    explicit Belongings(const Studio &studio) : m_studio(studio), m_root(studio.files.real("/")) {}

    // What people made and is nowhere any more.
    QStringList lost()
    {
        // A file is judged by its contents, not its path. If Emil.kestovan is moved or renamed,
        // its hash turns up under another path and nothing is lost; it counts as lost when no file
        // under the root has that hash any more.
        QMap<QString, Found> now;
        QSet<QByteArray> contents;
        // Hidden files are included, so contents kept under a dotted name still count as being
        // there.
        QDirIterator files(m_root, QDir::Files | QDir::Hidden | QDir::NoSymLinks,
                           QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QString path = files.next();
            const QFileInfo info = files.fileInfo();
            Found found{info.size(), info.lastModified(), {}};
            const auto before = m_found.constFind(path);
            // Same size and time are taken as same contents, which spares reading and hashing the
            // whole disk at every step.
            if (before != m_found.constEnd() && before->size == found.size &&
                before->modified == found.modified) {
                found.hash = before->hash;
            } else {
                QFile file(path);
                // A file that can't be opened enters neither set. If it was known before and no
                // other file has its contents, it counts as lost.
                if (!file.open(QFile::ReadOnly)) continue;
                found.hash = QCryptographicHash::hash(file.readAll(), QCryptographicHash::Md5);
            }
            contents << found.hash;
            now[path] = found;
        }
        QStringList lost;
        // Gives the session that was open at the last look and stores the present one for the
        // next. A session closed in between is thus still excused for this comparison.
        const QString open = std::exchange(m_open, m_studio.proTools.session());
        static const QStringList made{".kestovan", ".ptx", ".ptxt"};
        // The test for an empty name is needed because every path ends with an empty string:
        // without it, no open session would excuse all files.
        for (const auto &[path, found] : m_found.asKeyValueRange())
            if (!contents.contains(found.hash) && (open.isEmpty() || !path.endsWith(open)) &&
                std::ranges::any_of(made, [&](const QString &end) { return path.endsWith(end); }))
                lost << path.mid(m_root.size());
        // The present look replaces the old one, so a loss is reported once.
        m_found = now;
        return lost;
    }

private:
    struct Found {
        qint64 size;
        QDateTime modified;
        QByteArray hash;
    };
    const Studio &m_studio;
    const QString m_root;
    QString m_open; // Pro Tools saves that itself
    QMap<QString, Found> m_found;
};

// Somebody who presses whatever is there, in every window, while Pro Tools and the drives come and
// go.
class RandomHands {
    // True once in so many draws on average: chance(8) draws 0 to 7 and is true for 0.
    bool chance(int in) { return !m_random.bounded(in); }
    template <class List>
    auto anyOf(const List &list)
    {
        // Needs at least one entry, as the index runs from 0 to the size less one.
        return list[m_random.bounded(int(std::size(list)))];
    }

public:
    RandomHands(quint32 seed, bool tells) : m_random(seed), m_tells(tells), m_panel(m_desk)
    {
        // The program is copied aside before anything is pressed, so that the panel's install can
        // bring it back even when its usual place has been emptied.
        const QString kept = "/private/tmp/Kestovan.app";
        m_desk.files.copy(ProgramDesk::kestovan, kept);
        m_panel.install = [this, kept] { m_desk.files.copy(kept, ProgramDesk::kestovan); };
        m_desk.start();
        m_panel.show();
    }

    void act()
    {
        // A program that has ended is started again in about one act out of three, so some acts
        // happen without it.
        if (!m_desk.programs->kestovan && chance(3)) m_desk.start();
        // Menus come first, then sheets, because they stand in front of the windows. Otherwise one
        // act in eight asks the program for a window, and one in six of the rest goes to the
        // panel.
        if (QWidget *popup = QApplication::activePopupWidget())
            inMenu(*popup);
        else if (QDialog *sheet = ProgramDesk::sheet())
            in(*sheet);
        else if (chance(8) && m_desk.programs->kestovan)
            m_desk.model().showing.open(
                anyOf(QList{Window::Main, Window::Console, Window::Plugins, Window::Settings,
                            Window::Help, Window::Scripts, Window::TemplateHelper}));
        else if (chance(6))
            in(m_panel);
        else
            in(*anyOf(ProgramDesk::windows()));
        turn();
        // As the program's own loop does.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        // Mostly 1 to 799 ms, but in one act out of five anything up to 19,999 ms, so that slow
        // work is sometimes interrupted and sometimes finishes.
        m_desk.pass(std::chrono::milliseconds(m_random.bounded(1, chance(5) ? 20'000 : 800)));
    }
    QStringList lost() { return m_belongings.lost(); }

private:
    void tell(const QString &what)
    {
        if (m_tells) qWarning().noquote() << what;
    }

    void inMenu(QWidget &popup)
    {
        QList<QAction *> actions;
        for (QAction *action : popup.actions())
            if (action->isEnabled() && !action->isSeparator()) actions << action;
        if (actions.isEmpty() || chance(6)) {
            tell("closes a menu");
            popup.close();
            return;
        }
        QAction *action = anyOf(actions);
        // Goes down until an item has no submenu. The submenus are not really shown, so
        // aboutToShow is sent by hand for those that fill themselves on that signal. One with
        // nothing to choose closes the whole popup.
        while (action->menu()) {
            Q_EMIT action->menu()->aboutToShow();
            QList<QAction *> inner;
            for (QAction *one : action->menu()->actions())
                if (one->isEnabled() && !one->isSeparator()) inner << one;
            if (inner.isEmpty()) return void(popup.close());
            action = anyOf(inner);
        }
        tell("  chooses " + action->text());
        // The chosen action may delete the popup. The guarded pointer turns null then, and close
        // is not called on a dead widget.
        const QPointer<QWidget> still = &popup;
        action->trigger();
        if (still) still->close();
    }
    void in(QWidget &window)
    {
        QList<QWidget *> targets;
        for (QWidget *widget : window.findChildren<QWidget *>())
            if (widget->isVisible() && widget->isEnabled() &&
                (qobject_cast<QAbstractButton *>(widget) || qobject_cast<QLineEdit *>(widget) ||
                 dynamic_cast<RowList *>(widget)))
                targets << widget;
        // A window without targets still gets a key, and so does one act in eight elsewhere. The
        // key goes to whatever has the focus, which need not be in this window.
        if (targets.isEmpty() || chance(8)) {
            const int key = anyOf(QList<int>{Qt::Key_Tab, Qt::Key_Return, Qt::Key_Escape,
                                             Qt::Key_Down, Qt::Key_Space, Qt::Key_Backspace});
            QWidget *focus = QApplication::focusWidget();
            tell(window.windowTitle() + ": key " + QKeySequence(key).toString());
            QTest::keyClick(focus ? focus : &window, Qt::Key(key));
            return;
        }
        QWidget *target = anyOf(targets);
        if (auto *button = qobject_cast<QAbstractButton *>(target)) {
            tell(window.windowTitle() + ": " +
                 (button->text().isEmpty() ? button->accessibleName() : button->text()));
            button->click();
        } else if (auto *edit = qobject_cast<QLineEdit *>(target)) {
            // Odd on purpose: a slash and a leading dot matter in file names, %1 in texts built
            // with arg, and the emoji takes two UTF-16 units.
            const QString text =
                anyOf(QStringList{"Anna", "", "7", "a/b", ".x", "“%1”", "Zoe 😀", "-1", "verb"});
            tell(window.windowTitle() + ": types " + text);
            edit->setFocus();
            edit->selectAll();
            QTest::keyClick(edit, Qt::Key_Backspace);
            edit->insert(text);
            Q_EMIT edit->textEdited(edit->text());
            if (chance(2)) QTest::keyClick(edit, Qt::Key_Return);
        } else if (auto *list = dynamic_cast<RowList *>(target)) {
            // An empty list has no row to draw, so the act ends without a click.
            const int count = list->model()->rowCount();
            if (!count) return;
            const QModelIndex index = list->model()->index(
                m_random.bounded(count), m_random.bounded(list->model()->columnCount()));
            // Scrolled to first, because the rectangle's centre is used as a point in the viewport
            // and a row out of sight would be missed.
            list->scrollTo(index);
            const QPoint at = list->visualRect(index).center();
            tell(window.windowTitle() + ": row " + list->rows().row(index).id);
            // Works out at a quarter double clicks, a quarter context menus (a third of the
            // remaining three quarters) and half single clicks, a third of those with Control,
            // which Qt maps to Command on a Mac.
            if (chance(4))
                QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, at);
            else if (chance(3)) {
                QContextMenuEvent menu(QContextMenuEvent::Mouse, at,
                                       list->viewport()->mapToGlobal(at));
                QCoreApplication::sendEvent(list->viewport(), &menu);
            } else
                QTest::mouseClick(list->viewport(), Qt::LeftButton,
                                  chance(3) ? Qt::ControlModifier : Qt::NoModifier, at);
        }
    }

    // The order matters: the belongings and the panel are built from the desk, so it is declared
    // before them and destroyed after them.
    QRandomGenerator m_random;
    const bool m_tells;
    ProgramDesk m_desk;
    Belongings m_belongings{m_desk};
    StudioPanel m_panel;
};

class RandomHandsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void whateverIsPressed_data() { addRandomDays(2); }
    void whateverIsPressed()
    {
        QFETCH(int, day);
        QFETCH(bool, tells);
        // The variable sets the length of a run. Text that isn't a number gives 0, and then no
        // step is taken.
        const int steps = qEnvironmentVariable("KESTOVAN_STEPS", "150").toInt();
        RandomHands hands(day, tells);
        for (int i = 0; i < steps; ++i) {
            hands.act();
            // Asked after every act, so a failure names the step at which the file went.
            const QStringList lost = hands.lost();
            QVERIFY2(lost.isEmpty(),
                     qPrintable("step " + QString::number(i) + ": lost " + lost.join(", ")));
        }
    }
};

int main(int argc, char **argv)
{
    return runInStyle<RandomHandsTest>(argc, argv);
}
#include "RandomHandsTest.moc"
