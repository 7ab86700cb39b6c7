#pragma once

#include "KestovanApp/Model/Profiles/Library.h"
#include "Studio/Studio.h"

// Until all places that answer have been read again.
inline void readAnew(Studio &studio, Library &library)
{
    Scope scope;
    library.refresh();
    studio.await(library.settled(scope));
}
