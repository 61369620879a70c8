// Bodies for what others call already, until the front end is here: there are no screens, movies, fonts or
// texts.
#include "Base/HashDict.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/ScreenMapper.h"

// Written by SetBusy and read by IsBusy alone; no other function here depends on it.
static bool s_busy;
// Holds the tokens that callers add by hash, between BmpFontMgr's Init and Shutdown.
static HashDict<BmpFontToken> s_tokens;

// Sets nothing up, so the front-end calls below answer the same before it and after Shutdown.
void CeFrontEndMgr::Init(TextLookup) {}
void CeFrontEndMgr::Shutdown() {}
void CeFrontEndMgr::Update(std::int64_t, float) {}
void CeFrontEndMgr::DrainRequests() {}
void CeFrontEndMgr::Reset() {}
void CeFrontEndMgr::SetBusy(bool busy)
{
    s_busy = busy;
}
bool CeFrontEndMgr::IsBusy()
{
    return s_busy;
}
void CeFrontEndMgr::ProcessMovieStartRequests() {}
void CeFrontEndMgr::Draw() {}
// Null for every name, so a caller has to cope with a screen that is not found.
CeScreen* CeFrontEndMgr::FindScreen(const char*)
{
    return nullptr;
}
// Refuses every screen, which agrees with IsScreenActive: nothing ever becomes active.
bool CeFrontEndMgr::DisplayScreen(CeScreen*, int, bool)
{
    return false;
}
void CeFrontEndMgr::CloseScreen(CeScreen*) {}
void CeFrontEndMgr::RemoveScreen(CeScreen*) {}
bool CeFrontEndMgr::IsScreenActive(const CeScreen*)
{
    return false;
}
CeScreen* CeFrontEndMgr::GetCurrentScreen()
{
    return nullptr;
}
// The setters report failure and drop the value, so a later read can't return it.
bool CeFrontEndMgr::SetScreenFloat(CeScreen*, const char*, float)
{
    return false;
}
bool CeFrontEndMgr::SetScreenString(CeScreen*, const char*, const char*, bool)
{
    return false;
}
bool CeFrontEndMgr::SetScreenBool(CeScreen*, const char*, bool)
{
    return false;
}
// Returns without writing to the output, so the caller must test the result before it reads its
// variable. The same goes for GetScreenBool.
bool CeFrontEndMgr::GetScreenFloat(CeScreen*, const char*, float*)
{
    return false;
}
bool CeFrontEndMgr::GetScreenBool(CeScreen*, const char*, bool*)
{
    return false;
}
bool CeFrontEndMgr::SetScreenInt(CeScreen*, const char*, std::int32_t)
{
    return false;
}
// Null and not an empty string, unlike GetEventExtraText.
const char* CeFrontEndMgr::GetCurrentValue(const CeScreen*)
{
    return nullptr;
}
CeMovie* CeFrontEndMgr::FindMovie(const char*)
{
    return nullptr;
}
// Starts nothing and gives no playing movie to hold on to, in line with FindPlayingMovie and
// IsMoviePlaying.
CePlayingMovie* CeFrontEndMgr::PlayMovie(CeMovie*, int, float, bool, CeScreen*)
{
    return nullptr;
}
bool CeFrontEndMgr::StopMovie(CeMovie*)
{
    return false;
}
CePlayingMovie* CeFrontEndMgr::FindPlayingMovie(CeMovie*)
{
    return nullptr;
}
bool CeFrontEndMgr::IsMoviePlaying(CeMovie*)
{
    return false;
}
void CeFrontEndMgr::UnlinkGameObject(const void*) {}
void CeFrontEndMgr::ClearTextFonts() {}
void CeFrontEndMgr::SetBrightness(float) {}
void CeFrontEndMgr::OnPackageLoad(GDBResType, const char*, void*, int) {}
void CeFrontEndMgr::OnPackageUnload(GDBResType, const char*, void*, int) {}

void ScreenMapper::Init() {}
void ScreenMapper::Shutdown() {}

// The token table is the only thing set up here, and it must exist before tokens are looked up or
// added.
void BmpFontMgr::Init()
{
    s_tokens.Init("BmpFontMgr::StringTable", HEAP_MAIN, 32);
}
void BmpFontMgr::Shutdown()
{
    s_tokens.Clear();
}
// Null for every hash; the caller needs its own answer for a text that is not there.
const wchar_t* BmpFontMgr::GetText(std::uint32_t)
{
    return nullptr;
}
const wchar_t* BmpFontMgr::GetTextByName(const char*, std::uint32_t)
{
    return nullptr;
}
// Does not add anything: null means that no token with this hash has been added.
BmpFontToken* BmpFontMgr::FindToken(std::uint32_t hash)
{
    return s_tokens.Find(hash, hash);
}
// The hash is the whole key, so equal hashes share one token and repeated calls give the same one.
BmpFontToken* BmpFontMgr::FindOrAddToken(std::uint32_t hash)
{
    return s_tokens.FindOrAdd(hash, hash);
}
// Loading records nothing, so the unload callbacks have nothing to undo.
void BmpFontMgr::OnFontLoad(GDBResType, const char*, void*, int) {}
void BmpFontMgr::OnFontUnload(GDBResType, const char*, void*, int) {}
void BmpFontMgr::OnButtonImagesLoad(GDBResType, const char*, void*, int) {}
void BmpFontMgr::OnButtonImagesUnload(GDBResType, const char*, void*, int) {}
void BmpFontMgr::OnStringTableLoad(GDBResType, const char*, void*, int) {}
void BmpFontMgr::OnStringTableUnload(GDBResType, const char*, void*, int) {}
// Never null, so it can be used as a string without a check.
const char* CeFrontEndMgr::GetEventExtraText()
{
    return "";
}
