#pragma once

struct NameKey;

// What the players carry.
class InventoryMgr
{
public:
    static void Init();
    static void Shutdown();

    static int GetItemTypeByName(const NameKey& name); // -1 for an unknown one
};
