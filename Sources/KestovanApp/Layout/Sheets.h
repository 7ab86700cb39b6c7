#pragma once

#include "KestovanApp/Layout/SheetView.h"
#include "KestovanKit/Base/Reachability.h"

#include <QApplication>
#include <QPointer>
#include <list>

// Asks one thing after the other, each in a sheet on the window that is in front when its turn
// comes. Panels show the disk as this Mac's user sees it.
class Sheets : public Dialogs {
public:
    Sheets(FileOps &files, Places &places, Workspace &workspace, Background &background,
           Clock &clock)
        : m_reachability(workspace, clock, background, files),
          m_disk{files, places, workspace, m_reachability}
    {
    }
    std::function<QWidget *()> window = &QApplication::activeWindow; // none: stands alone
    QCoro::Task<Answer> askFully(Scope &scope, Question question) override;
    QCoro::Task<QStringList> open(Scope &scope, OpenPanel panel) override;
    QCoro::Task<std::optional<QString>> save(Scope &scope, SavePanel panel) override;
    bool modalUp() const override { return !m_asked.empty() && !m_asked.front()->isAside(); }

    struct Disk {
        FileOps &files;
        Places &places;
        Workspace &workspace;
        Reachability &reachability;
    };

    // Something to be answered, with the state that its sheet shows.
    class Asked {
    public:
        virtual ~Asked() = default;
        virtual Sheet sheet() = 0;
        virtual bool isAside() const { return false; }
        void show(SheetView *view)
        {
            m_view = view;
            draw();
        }
        SheetView *view() const { return m_view; }
        SheetView *takeView() { return std::exchange(m_view, {}); }
        std::function<void()> resume;

    protected:
        // This is gone afterwards.
        void finish()
        {
            const auto now = resume;
            now();
        }
        void draw()
        {
            if (m_view) m_view->set(sheet());
        }

    private:
        QPointer<SheetView> m_view;
    };

private:
    Scope::Wait answer(Scope &scope, Asked &asked);
    void showNext();
    void takeDown(Asked &asked);

    Reachability m_reachability;
    const Disk m_disk;
    std::list<Asked *> m_asked; // the first is on the screen; the last are asked aside
    QObject m_context;
};
