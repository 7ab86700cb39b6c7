#pragma once

#include "KestovanApp/Model/AppModel.h"
#include "KestovanApp/Model/Preferences/ProfileEdits.h"

// One that a slot has held before.
struct PluginChoice {
    QString name, hex;
    bool operator==(const PluginChoice &) const = default;
};

// One that can be chosen, by its group.
struct PluginOption {
    QString hex; // what is stored
    QString title, detail, group;
    bool operator==(const PluginOption &) const = default;
};

// The plug-ins that a setting of the draft can take: those used before, and those installed.
class PluginOptions {
public:
    explicit PluginOptions(const AppModel &model);

    QList<PluginChoice> choices(const Setting &slot) const;
    QList<PluginOption> all(const Setting &setting) const;

private:
    QList<ProfileEdits::FavoriteEntry> usedFavorites(const Setting &setting) const;
    void addSlots(QList<PluginOption> &options, const Setting &setting) const;
    void addFavorites(QList<PluginOption> &options, const Setting &setting) const;

    const AppModel &m_model;
    const std::shared_ptr<const Comparison> m_compare;
    const std::shared_ptr<const PluginCatalog::Catalog> m_catalog;
    const Profile m_draft;
};
