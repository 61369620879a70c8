#pragma once

#include "Base/Names.h"

// The texts are those of the level data; an absent one is empty.
struct OutfitPart
{
    const char* m_pMesh = "";
    const char* m_pReplacement = ""; // shown in the mesh's place
    const char* m_pFacsPoses = "";

    const char* GetShownMesh() const { return *m_pReplacement ? m_pReplacement : m_pMesh; }
};

// What one character wears.
struct Outfit
{
    static constexpr int MaxParts = 8;

    OutfitPart m_main;
    OutfitPart m_parts[MaxParts];
    int m_partCount = 0;
    float m_scale = 1;
};

// The costumes of the characters: which meshes make one, and its scale. Main thread, or the loading thread
// while a location is loaded.
class WardrobeMgr
{
public:
    static void Init();
    static void Shutdown();
    static void LoadLevelCostumes(); // from the location's data

    static bool CostumeHasPart(const NameKey& costume, const char* mesh);
    // The costume's other meshes go with the main one, at a random scale between its bounds. False, and
    // `out` untouched, for an unknown costume.
    static bool BuildCostume(const NameKey& costume, const char* mainMesh, Outfit* out);
};
