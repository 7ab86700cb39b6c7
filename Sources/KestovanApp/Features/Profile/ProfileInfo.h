#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/AppModel.h"

// The column about the selected profile: what its tabs don't tell.
Group profileInfo(AppModel &model);
