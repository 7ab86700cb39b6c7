#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// What can be done with a profile's file, or with one that can't be read.
QList<Action> profileMenu(AppModel &model, const QString &file);

// Asks first what becomes of changes by hand.
void selectProfile(AppModel &model, const QString &file);
void workAs(AppModel &model, const QString &name);
