#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// Above the page, and only while there is one: its tabs, the profile's commands, and the filter.
Group mainToolbar(AppModel &model, const Action &sidebar);
