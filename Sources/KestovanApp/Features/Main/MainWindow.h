#pragma once

#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Layout/SheetView.h"
#include "KestovanApp/Model/AppModel.h"

class NewProfileForm;

// Profiles by place, and the page of the one that is selected.
class MainWindow : public Pane {
public:
    explicit MainWindow(AppModel &model);
    ~MainWindow() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    std::optional<Sheet> sheet();
    std::optional<Sheet> alert();

    AppModel &m_model;
    QProperty<bool> m_showsSidebar{true};
    QProperty<int> m_sidebarWidth{240}, m_infoWidth{260};
    std::unique_ptr<NewProfileForm> m_newProfile; // while its sheet is shown
    SheetView *m_sheet;
};
