#pragma once

// The costumes of the characters: which meshes make one, and its scale.
class WardrobeMgr
{
public:
    static void Init();
    static void Shutdown();
    static void LoadLevelCostumes(); // from the location's data
};
