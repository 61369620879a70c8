#pragma once

#include "GameDB/GameDB.h"

#include <cstdint>

struct CeMovie;
struct CePlayingMovie;
struct CeScreen;

// The data-driven front end: screens and movies out of front-end packages. Names of screens and movies that
// are not loaded give null, and null is taken everywhere and does nothing. Main thread only.
class CeFrontEndMgr
{
public:
    // Gives the text of an id name, or of an id when there is no name; null when unknown.
    using TextLookup = const wchar_t* (*)(const char* idName, std::uint32_t id);

    static void Init(TextLookup textLookup);
    static void Shutdown();

    // The unscaled clock's total, and the game clock's step in seconds.
    static void Update(std::int64_t milliseconds, float gameSeconds);
    // Hands the movies' look-at and bone requests of this frame to the game.
    static void DrainRequests();
    // Removes every screen and ends the movies.
    static void Reset();
    // While busy, as in a load, screens and movies are refused, and movie starts wait.
    static void SetBusy(bool busy);
    static bool IsBusy();
    static void ProcessMovieStartRequests();
    static void Draw(); // on the render side

    static CeScreen* FindScreen(const char* name);
    static bool DisplayScreen(CeScreen* screen, int priority, bool alternativeIntro = false);
    static void CloseScreen(CeScreen* screen);
    static void RemoveScreen(CeScreen* screen);
    static bool IsScreenActive(const CeScreen* screen);
    static CeScreen* GetCurrentScreen(); // the one whose event or movie is being run, or null

    static const char* GetEventExtraText();

    // False when the screen has no such variable.
    static bool SetScreenFloat(CeScreen* screen, const char* name, float value);
    static bool SetScreenString(CeScreen* screen, const char* name, const char* text, bool isStringId);
    static bool SetScreenBool(CeScreen* screen, const char* name, bool value);
    static bool GetScreenFloat(CeScreen* screen, const char* name, float* out);
    static bool GetScreenBool(CeScreen* screen, const char* name, bool* out);
    static bool SetScreenInt(CeScreen* screen, const char* name, std::int32_t value);
    // The text at the current place of the screen's own list of values, or null.
    static const char* GetCurrentValue(const CeScreen* screen);

    static CeMovie* FindMovie(const char* name);
    // Flag 1 plays it once and holds its end.
    static CePlayingMovie* PlayMovie(CeMovie* movie, int flags, float startTime, bool secondPool,
                                     CeScreen* owner);
    static bool StopMovie(CeMovie* movie);                   // false when it does not play
    static CePlayingMovie* FindPlayingMovie(CeMovie* movie); // in whatever state
    static bool IsMoviePlaying(CeMovie* movie);

    static void UnlinkGameObject(const void* object); // before an entity's memory goes
    // Fonts are chosen anew, after the display's size has changed.
    static void ClearTextFonts();
    static void SetBrightness(float offset);

    static void OnPackageLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnPackageUnload(GDBResType type, const char* name, void* data, int heap);
};
