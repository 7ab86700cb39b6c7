#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// All that the filter finds in the selected profile, whatever tab it is on.
Group searchResults(AppModel &model, const QString &query);
