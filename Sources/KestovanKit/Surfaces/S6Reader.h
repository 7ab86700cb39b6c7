#pragma once

#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Surfaces/S6.h"
#include "KestovanKit/Surfaces/S6XML.h"

namespace S6 {

// The tracks of a descrambled session, in its order. Records that make no sense are passed over.
QList<Track> readTracks(const PrefsFile &session);

// What the document shows on the console, its strips tied to these tracks by identity or name.
Surface readSurface(const S6XML &document, const QList<Track> &tracks);

} // namespace S6
