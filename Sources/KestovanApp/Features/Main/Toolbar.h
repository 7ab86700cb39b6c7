#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// Above the page: its tabs, the selected profile's commands, and the filter.
Group mainToolbar(AppModel &model, const Action &sidebar);
