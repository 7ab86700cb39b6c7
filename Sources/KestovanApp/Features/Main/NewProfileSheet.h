#pragma once

#include "KestovanApp/Layout/SheetView.h"
#include "KestovanApp/Model/AppModel.h"

#include <QProperty>

// Asks for the name of a new profile, and whether to mark the open session with it. Lives as long
// as its sheet.
class NewProfileForm {
public:
    explicit NewProfileForm(AppModel &model);

    struct State {
        QString name;
        std::optional<QString> session; // what Pro Tools has open: its name
        bool isMarked = false;          // that session is already
        bool addMarker = false;
        std::optional<QString> taken; // the profile that has the name
        bool operator==(const State &) const = default;
    };
    State state() const;
    void setName(const QString &name) { m_name = name; }
    void setAddMarker(bool add);
    void create();
    void close();
    QString program() const;

private:
    QCoro::Task<> lookForMarker(QString file);

    AppModel &m_model;
    std::optional<QString> m_session;
    QProperty<QString> m_name;
    QProperty<bool> m_isMarked, m_addMarker;
    bool m_chosen = false; // by the person
    Scope m_scope;
};

Sheet newProfileSheet(NewProfileForm &form, const NewProfileForm::State &now);
