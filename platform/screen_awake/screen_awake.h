#pragma once

// Asks the desktop not to blank or lock the screen until the program ends: a booth waits for hours without being
// touched.
void keepScreenAwake();
