#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/Updates.h"

// In the main window, while a newer version is offered.
std::optional<Group> updateBanner(Updates &updates);
