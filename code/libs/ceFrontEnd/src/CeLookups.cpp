// What the manager finds by name: in the loaded packages, and among a screen's variables.
#include "CeFrontEndLocal.h"

#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeTrack.h"

#include <bit>

namespace
{
// Turns the name into its index once and then compares integers. The table has to be the one the
// items' indices refer to. Null when the list, the name or a match is missing.
template<class T>
T* FindByName(Ptr32<T> first, const NameTable& names, const char* name)
{
    const std::int32_t index = first && name ? names.Find(name) : -1;
    if (index != -1)
        for (T& item : CeList(first))
            if (item.m_name == index)
                return &item;
    return nullptr;
}

// The member pointer chooses which list of a package to search. The name is looked up anew in each
// package asked, since an index holds only for that package's own table.
template<class T>
T* FindInPackages(Ptr32<T> CePackage::*list, const char* name)
{
    return AskResources<CePackage>(RESTYPE_FRONTEND, [&](CePackage& package)
                                   { return FindByName(package.*list, package.m_names, name); });
}

// A variable of another type counts as not found, so a setter or getter of the wrong type returns
// false and changes nothing.
CeTextValue* FindValue(const CeScreen* screen, const char* name, CeVarType type)
{
    if (!screen || !screen->m_pVariables)
        return nullptr;
    CeScreenVar* const variable = FindByName(screen->m_pVariables, *screen->m_pNames, name);
    return variable && variable->m_type == type ? &variable->m_value : nullptr;
}

// Stores 32 raw bits; the caller encodes them to suit the type. The result tells whether the
// variable was found.
bool SetWord(CeScreen* screen, const char* name, CeVarType type, std::int32_t word)
{
    CeTextValue* const value = FindValue(screen, name, type);
    if (value)
        value->m_word = word;
    return value;
}

// Replaces the string id and the text but carries the old m_word over.
bool SetText(CeScreen* screen, const char* name, std::int32_t stringId, const void* text)
{
    CeTextValue* const value = FindValue(screen, name, CE_VAR_TEXT);
    if (value)
        *value = { value->m_word, stringId, text };
    return value;
}
}

// Compares data addresses in a linear walk and holds the database lock until it returns. Null if
// no entry of that type has this data.
GDBHandle* FindHandleOf(GDBResType type, const void* data)
{
    const GameDBLock lock;
    for (const GDBEntry& entry : GameDB::GetEntries(type))
        if (entry.m_pData == data)
            return entry.m_pOwner;
    return nullptr;
}

void ResolveGameLinks(Ptr32<CeGameLink> first)
{
    // Without a hook the links stay as they are, animation requests included. With one, the
    // requests are cleared first, so the hook starts from none.
    if (const auto resolve = g_frontEnd.m_hooks.m_pfnResolveLink)
        for (CeGameLink& link : CeList(first))
        {
            link.m_pAnimRequests = nullptr;
            resolve(&link);
        }
}

CeScreen* CeFrontEndMgr::FindScreen(const char* name)
{
    const auto remap = g_frontEnd.m_hooks.m_pfnRemapScreenName;
    // The hook is called only with a name that is not null; a null name goes on to the search,
    // which finds nothing.
    return FindInPackages(&CePackage::m_pScreens, name && remap ? remap(name) : name);
}

CeMovie* CeFrontEndMgr::FindMovie(const char* name)
{
    return FindInPackages(&CePackage::m_pMovies, name);
}

CeMovie* CeFrontEndMgr::FindMovieAndBind(const char* name)
{
    CeMovie* const movie = FindMovie(name);
    // Resolves all game links of the movie's package, not just those this movie may use.
    if (movie)
        ResolveGameLinks(movie->m_pPackage->m_pGameLinks);
    return movie;
}

// Searches the screen's own package alone, so a movie of the same name elsewhere is never
// returned, unlike with FindMovie.
CeMovie* CeFrontEndMgr::FindMovieInScreenPackage(const CeScreen* screen, const char* name)
{
    const CePackage* const package = screen ? screen->GetPackage() : nullptr;
    return package ? FindByName(package->m_pMovies, package->m_names, name) : nullptr;
}

CeSpline* CeFrontEndMgr::FindSpline(const char* name)
{
    return FindInPackages(&CePackage::m_pSplines, name);
}

// Clears the links bound to this object in the packages and in their screens, active or not.
// Without it m_pBound would go on pointing at an object that is gone.
void CeFrontEndMgr::UnlinkGameObject(const void* object)
{
    const auto unlink = [object](Ptr32<CeGameLink> first)
    {
        for (CeGameLink& link : CeList(first))
            if (link.m_pBound == object)
                link.m_pBound = nullptr;
    };
    ForEachResource<CePackage>(RESTYPE_FRONTEND,
                               [&](CePackage& package)
                               {
                                   unlink(package.m_pGameLinks);
                                   for (CeScreen& screen : CeList(package.m_pScreens))
                                       unlink(screen.m_pGameLinks);
                               });
}

// Covers the texts of all screens in the loaded packages, not just the active ones.
void CeFrontEndMgr::ClearTextFonts()
{
    ForEachResource<CePackage>(RESTYPE_FRONTEND,
                               [](CePackage& package)
                               {
                                   for (CeScreen& screen : CeList(package.m_pScreens))
                                       for (CeText& text : CeList(screen.m_pTexts))
                                           text.m_pFont = nullptr;
                               });
}

// The value is the screen's name, or null without a screen.
const char* CeFrontEndMgr::GetCurrentValue(const CeScreen* screen)
{
    return screen ? screen->GetName() : nullptr;
}

bool CeFrontEndMgr::SetScreenFloat(CeScreen* screen, const char* name, float value)
{
    // Keeps the bits instead of converting the number: 1.0f is stored as 0x3F800000, not as 1.
    // GetScreenFloat reverses this.
    return SetWord(screen, name, CE_VAR_FLOAT, std::bit_cast<std::int32_t>(value));
}

bool CeFrontEndMgr::SetScreenBool(CeScreen* screen, const char* name, bool value)
{
    return SetWord(screen, name, CE_VAR_BOOL, value);
}

bool CeFrontEndMgr::SetScreenInt(CeScreen* screen, const char* name, std::int32_t value)
{
    return SetWord(screen, name, CE_VAR_INT, value);
}

bool CeFrontEndMgr::SetScreenString(CeScreen* screen, const char* name, const char* text, bool isStringId)
{
    // With isStringId the text is hashed into the id and still stored itself. Plain or null text
    // gets the id 0.
    return SetText(screen, name, text && isStringId ? NameHash(text) : 0, text);
}

bool CeFrontEndMgr::SetScreenWideString(CeScreen* screen, const char* name, const wchar_t* text)
{
    // WideText takes the place of the string id and marks the text as wide.
    return SetText(screen, name, CeTextValue::WideText, text);
}

// Writes to out only when the variable exists and is a float, so the caller's value survives a
// failure.
bool CeFrontEndMgr::GetScreenFloat(CeScreen* screen, const char* name, float* out)
{
    const CeTextValue* const value = FindValue(screen, name, CE_VAR_FLOAT);
    if (value)
        *out = std::bit_cast<float>(value->m_word);
    return value;
}

bool CeFrontEndMgr::GetScreenBool(CeScreen* screen, const char* name, bool* out)
{
    const CeTextValue* const value = FindValue(screen, name, CE_VAR_BOOL);
    // SetScreenBool stores 0 or 1, but any word other than 0 reads as true.
    if (value)
        *out = value->m_word != 0;
    return value;
}
