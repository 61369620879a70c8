#pragma once

struct GDBEntry;

// The portal cells of a location, and which resources lie in them.
class SpPortalMgr
{
public:
    // Takes the resource out of its cells.
    static void RemoveObject(GDBEntry* entry);
};
