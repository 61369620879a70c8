#pragma once

// Settings of Windows that would disturb the game: the shortcuts that turn sticky, toggle and filter keys on,
// and the rings around the cursor. They outlast the program, so whatever way it ends, it must
// put them back first.

void SaveAccessibilityKeys();
// The shortcuts are off while the game's window is active. A feature that is switched on keeps its own.
void SetAccessibilityKeysAllowed(bool allowed);

// Everything as it was before the game.
void RestoreSystemSettings();
