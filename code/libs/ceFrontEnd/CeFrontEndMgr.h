#pragma once

#include "GameDB/GameDB.h"
#include "ceFrontEnd/CePlayingMovie.h"

#include <cstdint>

struct AnimPoseOverride;
struct AnimResource;
struct CeBoneRequest;
struct CeButton;
struct CeFrontEndHooks;
struct CeGameLink;
struct CeLookAtRequest;
struct CeObject;
struct CeSpline;
struct FacsAnimResource;

// The data-driven front end: screens and movies out of front-end packages. Names of screens and movies that
// are not loaded give null, and null is taken everywhere and does nothing.
//
// Main thread only. While the manager is busy the loading thread may call too: it can look things up, stop
// movies and request their start.
class CeFrontEndMgr
{
public:
    static constexpr int MaxActiveScreens = 16;

    // Gives the text of an id name, or of an id when there is no name; null when unknown.
    using TextLookup = const wchar_t* (*)(const char* idName, std::uint32_t id);

    static void Init(TextLookup textLookup);
    static void Shutdown();
    static CeFrontEndHooks& GetHooks(); // for the game to fill, after Init

    // Input, movies, and what is to be drawn; once for each frame, further calls do nothing. Takes the
    // unscaled clock's total, and the game clock's step in seconds (-1: as the unscaled one's).
    static void Update(std::int64_t milliseconds, float gameSeconds);
    // Hands the movies' look-at and bone requests of this frame to the game.
    static void DrainRequests();
    // Records the screens for this frame anew, as the update does.
    static void DrawScreens();
    // Removes every screen and ends the movies. Not while busy.
    static void Reset();

    // While busy, as in a load, screens and movies are refused.
    static void SetBusy(bool busy);
    static bool IsBusy();
    static void ResetClock(); // no time passes in the next update
    static void SetInputEnabled(bool enabled);
    static void SetScreensHidden(bool hidden);
    // Movies begin a moment before their start: their first step is next.
    static void SetEarlyStart(bool early);
    static void SetBrightness(float offset);

    // Of two with one name, that of the older package.
    static CeScreen* FindScreen(const char* name);
    static CeMovie* FindMovie(const char* name);
    static CeMovie* FindMovieAndBind(const char* name); // also ties its package's links to the game anew
    static CeMovie* FindMovieInScreenPackage(const CeScreen* screen, const char* name);
    static CeSpline* FindSpline(const char* name);
    static void UnlinkGameObject(const void* object); // before an entity's memory goes
    // Fonts are chosen anew, after the display's size has changed.
    static void ClearTextFonts();

    // Over those of the same or a lower priority. With the alternative intro the former focus comes back.
    static bool DisplayScreen(CeScreen* screen, int priority, bool alternativeIntro = false);
    static void CloseScreen(CeScreen* screen); // by its close movie, when it has one
    static void RemoveScreen(CeScreen* screen);
    static bool IsScreenActive(const CeScreen* screen);
    static CeScreen* FindTopInputScreen();
    static CeScreen* GetCurrentScreen(); // the one whose event or movie is being run, or null
    // What tells a screen's own movies from the common ones: its name.
    static const char* GetCurrentValue(const CeScreen* screen);

    static CeButton* GetFocus(const CeScreen* screen);
    static bool SetFocus(CeScreen* screen, CeButton* button); // true when it has moved
    static void RememberFocus(const CeButton* button);        // of the current screen
    // Before each update. The place runs from 0 to 1 over a picture of 16:9. Returns the button there.
    static CeButton* PointerHitTest(float x, float y, bool clicked, bool moved);

    // False when the screen has no such variable of that type. The caller keeps the texts.
    static bool SetScreenFloat(CeScreen* screen, const char* name, float value);
    static bool SetScreenString(CeScreen* screen, const char* name, const char* text, bool isStringId);
    static bool SetScreenWideString(CeScreen* screen, const char* name, const wchar_t* text);
    static bool SetScreenBool(CeScreen* screen, const char* name, bool value);
    static bool SetScreenInt(CeScreen* screen, const char* name, std::int32_t value);
    static bool GetScreenFloat(CeScreen* screen, const char* name, float* out);
    static bool GetScreenBool(CeScreen* screen, const char* name, bool* out);

    // The flags are CePlayFlags. Keys at the start act at once. The second pool is stepped after the first;
    // the movie ends with its owner. The record is valid until the update after its end.
    static CePlayingMovie* PlayMovie(CeMovie* movie, int flags, float startTime, bool secondPool,
                                     CeScreen* owner);
    static bool StopMovie(CeMovie* movie);                   // false when it does not play
    static CePlayingMovie* FindPlayingMovie(CeMovie* movie); // in whatever state
    static bool IsMoviePlaying(CeMovie* movie);
    static CePlayingMovie* GetCurrentPlayingMovie(); // the one whose track is being run, or null
    static void FadeInMovie(CeMovie* movie, CeScreen* screen, float seconds);
    static void FadeOutMovie(CeMovie* movie);
    static void PlayAtFullWeight(CeMovie* movie, CeScreen* screen);
    // Starts it, in game time, when the load is over.
    static CeMovie* RequestMovieStart(const char* name, bool loops);
    static void ProcessMovieStartRequests();

    // Of the last event that a track fired; both may be null.
    static CeObject* GetEventTarget();
    static const char* GetEventExtraText();

    // The tracks' requests. Animations are taken only during the update.
    static void PostAnimStackClip(CeGameLink* model, AnimResource* anim, float weight, float phase,
                                  float secondPhase, bool loops, std::uint32_t rootMotionFlags);
    static void PostAnimStackPhase(CeGameLink* model, FacsAnimResource* anim, float weight, float phase,
                                   bool loops);
    static void PostBindToBone(const CeBoneRequest& request);
    static void PostLookAt(const CeLookAtRequest& request);
    // Moves the request's model on by a step of its animation's root, and the game's object with it.
    static void ApplyRootMotion(AnimPoseOverride* request, const Vec3& translation, const Quat& rotation);

private:
    static void UpdateInput(int milliseconds);
    static void RegisterScreenCommands();
};
