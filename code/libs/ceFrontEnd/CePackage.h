#pragma once

#include "GameDB/GameDB.h"
#include "ceFrontEnd/CeObject.h"

#include <cstddef>
#include <cstdint>

class CeStoredBlock;
struct CeCurve;
struct CeEulerAngles;
struct CeGameLink;
struct CeMovie;
struct CeScreen;

// The "FRONTEND:" resource: screens and movies in one block that is used in place, with all their state. In
// the file its pointers are distances from the field itself, and the saved form of its names follows it.
struct CePackage
{
    static constexpr std::uint32_t Version = 37;

    std::uint8_t m_unused0[52];
    Ptr32<CeObject> m_pSibling;
    Ptr32<CeObject> m_pTree; // what its movies stage in the game's world
    Ptr32<CeObject> m_pParent;
    Ptr32<void> m_pNext;
    std::uint32_t m_unused68;
    Ptr32<CeNamedObject> m_pNamedObjects;
    Ptr32<CeGameLink> m_pGameLinks;
    Ptr32<CeSpline> m_pSplines;
    Ptr32<CeScreen> m_pScreens;
    Ptr32<CeMovie> m_pMovies;
    Ptr32<CeNamedObject> m_pCameras;
    Ptr32<CeCurve> m_pCurves;
    Ptr32<CeEulerAngles> m_pEulerAngles;
    Ptr32<CeShaderParams> m_pShaderParams;
    Ptr32<CeTextureRef> m_pTextures;
    NameTable m_names;
    std::uint32_t m_version;
    GDBHandle m_handle;
    std::uint32_t m_unused172;
    std::uint64_t m_walkStamp; // of the last walk over the screens that met its tree

    // On the thread that loads the pack. A damaged package, or one of another version, is never found.
    // Unloading also ends its screens and movies.
    static void OnLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnUnload(GDBResType type, const char* name, void* data, int heap);

private:
    // Both are false for a damaged one.
    bool PostLoad(CeStoredBlock& block, MemHeapId heap);
    bool Relocate(CeStoredBlock& block);
    static void BindShaderParams(CeShaderParams* params, const NameTable& names);
};
static_assert(offsetof(CePackage, m_pTree) == 56);
static_assert(offsetof(CePackage, m_pScreens) == 84);
static_assert(offsetof(CePackage, m_names) == 112);
static_assert(offsetof(CePackage, m_version) == 160);
static_assert(sizeof(CePackage) == 184);
