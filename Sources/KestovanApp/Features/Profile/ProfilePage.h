#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// The selected profile: one of its parts, or what the filter finds.
Group profilePage(AppModel &model);
