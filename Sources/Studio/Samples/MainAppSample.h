#pragma once

class Studio;

// The main application as other programs see it on this Mac: a bundle, with a start that only says
// that it was called. A real program's `StudioSeat::install` takes its place.
void installMainApp(Studio &studio);
