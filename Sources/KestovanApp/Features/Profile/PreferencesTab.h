#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// Pro Tools' preferences beside those of the selected profile; the ticked ones can be loaded.
Group preferencesTab(AppModel &model);
