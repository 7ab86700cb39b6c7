#pragma once

#include "KestovanApp/Layout/Records.h"
#include "KestovanApp/Model/Sessions/TemplateHelperState.h"

// The settings of Pro Tools' Bounce Mix window that a file holds, to be chosen anew.
Group bounceForm(TemplateHelperState &helper, const BounceMix &mix, const BounceChoices &chosen);
// Where the file would still have its bounces go, and under which name.
QString savedFolderText(const BounceMix &mix);
