/*
 * Keeps a list of the costumes in the current location's data and puts outfits together from them.
 * Init has to come first, then LoadLevelCostumes for each location; lookups read names and meshes
 * straight from the level data, so the texts in an outfit are pointers to it.
 */
#include "WardrobeMgr/WardrobeMgr.h"

#include "GameDB/NamedDataItems.h"
#include "LevelMgr/LevelMgr.h"

#include <cstring>

namespace
{
PooledList<NamedData*> s_costumes;

// Compares the exact text, case included. The first of two costumes with the same name wins; null
// means there is none.
const NamedData* FindCostume(const NameKey& name)
{
    for (const NamedData* costume : s_costumes)
        if (strcmp(costume->GetText("Name"), name.GetText()) == 0)
            return costume;
    return nullptr;
}

OutfitPart ReadPart(const NamedData& costume, int index)
{
    return { costume.GetText(NameKey::MakeIndexed("Mesh", index)),
             costume.GetText(NameKey::MakeIndexed("Replacement", index)),
             costume.GetText(NameKey::MakeIndexed("FacsPoses", index)) };
}
}

void WardrobeMgr::Init()
{
    s_costumes.Init("WardrobeMgr:Costumes_LST", HEAP_MISSION, 16);
}

void WardrobeMgr::Shutdown()
{
    s_costumes.Reset();
}

void WardrobeMgr::LoadLevelCostumes()
{
    // Drops the last location's pointers before the new ones are looked up.
    s_costumes.RemoveAll();
    LevelMgr::FindNamedDataWithAttr("Type", "Costume", &s_costumes);
}

bool WardrobeMgr::CostumeHasPart(const NameKey& name, const char* mesh)
{
    const NamedData* costume = FindCostume(name);
    const int count = costume ? CountItems(*costume, "Mesh") : 0;
    for (int i = 0; i < count; ++i)
        if (strcmp(ReadPart(*costume, i).m_pMesh, mesh) == 0)
            return true;
    return false;
}

bool WardrobeMgr::BuildCostume(const NameKey& name, const char* mainMesh, Outfit* out)
{
    const NamedData* costume = FindCostume(name);
    if (!costume)
        return false;
    *out = { .m_main = { mainMesh } };
    const int count = CountItems(*costume, "Mesh");
    for (int i = 0; i < count; ++i)
    {
        const OutfitPart part = ReadPart(*costume, i);
        // A listed main mesh brings its replacement and poses along; otherwise only its name is
        // set, as the caller's pointer. Other meshes beyond MaxParts are left out.
        if (strcmp(part.m_pMesh, mainMesh) == 0)
            out->m_main = part;
        else if (out->m_partCount < Outfit::MaxParts)
            out->m_parts[out->m_partCount++] = part;
    }
    out->m_scale =
        RandFloat(costume->GetFloatDefault("MinScale", 1), costume->GetFloatDefault("MaxScale", 1));
    return true;
}
