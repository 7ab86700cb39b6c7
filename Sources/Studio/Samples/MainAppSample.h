#pragma once

class Studio;

// The main application as other programs see it on this Mac: a bundle that takes its URLs.
void installMainApp(Studio &studio);
void removeMainApp(Studio &studio);
