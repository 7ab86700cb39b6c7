#pragma once

class QWidget;

// X11 has no menu bar of its own. As a panel below the desktop's, a bar is never covered, and the
// keyboard goes from a window that closes to the next one. To be called before it is shown.
void makePanel(QWidget &bar);
