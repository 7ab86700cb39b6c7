#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// All that the rows of preferences show, taken once for a whole list. Each row is described when
// it is drawn, so a long list costs no more than what can be seen of it.
struct SettingRows : std::enable_shared_from_this<SettingRows> {
    static std::shared_ptr<const SettingRows> of(AppModel &model);

    // One of `compare`'s own list. From what Pro Tools has to what the profile loads; then whether
    // it does.
    Row row(const Setting &setting) const;
    bool wouldChange(const Setting &setting) const;
    Handler<void(QString, bool)> tick() const;

    AppModel &model;
    const std::shared_ptr<const Comparison> compare;
    const std::optional<StoredProfile> selected;
    const Profile shown; // the draft while there is one
    const bool editing, bannerAsks, inRoom, overridesSession;
    const std::optional<QString> locked;
    const QSet<QString> differing, ticked; // labels

private:
    explicit SettingRows(AppModel &model);
    Cell frame(const Setting &setting) const;
    Cell cell(const Setting &setting) const;
    Line note(const Setting &setting) const;
    QString help(const Setting &setting) const;
    Trailing saved(const Setting &setting) const;
    Trailing recallPicker(const Setting &setting) const;
};
