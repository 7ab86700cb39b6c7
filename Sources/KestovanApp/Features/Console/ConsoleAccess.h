#pragma once

// Each fader of a ConsoleView becomes an element of its own, with its name, state and click.
void describeToScreenReaders();
