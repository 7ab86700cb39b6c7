#pragma once

#include "KestovanApp/Model/AppModel.h"

// The preferences that are ticked for a load: those that differ, until the person chooses others.
QSet<QString> tickedPreferences(const AppModel &model);
void tickPreferences(AppModel &model, const QSet<QString> &labels);
void tickPreference(AppModel &model, const QString &label, bool on);

// Whether a banner asks about the selected profile: then its buttons decide what is loaded.
bool bannerOwnsSelection(const AppModel &model);
