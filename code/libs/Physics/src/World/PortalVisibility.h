#pragma once

#include "Physics/SpPortalMgrData.h"

#include <bitset>

using CellSet = std::bitset<SpPortalMgrData::MaxCells>;

// The cells that a camera can see through chains of portals. With `openOwnPortals` it sees through those of
// its own cell wherever it looks.
CellSet WalkPortals(const SpPortalMgrData& data, int cameraCell, const Matrix44& view,
                    const Matrix44& projection, bool openOwnPortals);
