#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// All that the rows of preferences show, taken once for a whole list.
struct SettingRows {
    explicit SettingRows(AppModel &model);

    // "Display" and what it holds: all, or only what a load would change.
    QList<Row> section(const QString &title, const QList<Setting> &settings) const;
    Row row(const Setting &setting) const;
    // From what Pro Tools has to what the profile loads; then whether it does.
    bool wouldChange(const Setting &setting) const;
    Handler<void(QString, bool)> tick() const;

    AppModel &model;
    const std::shared_ptr<const Comparison> compare;
    const std::optional<StoredProfile> selected;
    const Profile shown; // the draft while there is one
    const bool editing, bannerAsks;
    const std::optional<QString> locked;
    const QSet<QString> ticked;

private:
    Line note(const Setting &setting) const;
    QString help(const Setting &setting, bool differs) const;
    Trailing recallPicker(const Setting &setting) const;
};
