#pragma once

#include "appkit/Gdi.h"

#include <string>

// A bitmap resource in the size that it has on this display; null when there is none.
Bitmap LoadScaledPicture(const std::wstring& name);

// The pointer over links.
HCURSOR HandCursor();
