#pragma once

#include "Base/Math.h"

struct CeBoneRequest;
struct CeButton;
struct CeGameLink;
struct CeLookAtRequest;
struct CePlayingMovie;
struct CeScreen;

// Ties the front end's movies and commands to the things of the game: its packages also stage the cut-scenes.
// Main thread only, but for the resolving of links during a load.
class FrontEndGameBindings
{
public:
    // The game events of the scenes, and the front end's hooks.
    static void RegisterCommands();
    // From the cameras' update: movies take and give back the cut-scene camera.
    static void ProcessCutCamRequests();

private:
    static void ResolveLink(CeGameLink* link);
    static void ApplyLink(CeGameLink* link, const Matrix44& world, float alpha);
    static void ReleaseLink(CeGameLink* link);
    static void ApplyBoneBinding(const CeBoneRequest& request);
    static void ApplyLookAt(const CeLookAtRequest& request);
    static void LoadRenderParams(const char* fullName);
    static void PlayCursorMove(CeButton* button, CeScreen* screen);
    static void OnMovieEnd(CePlayingMovie* playing);
};
