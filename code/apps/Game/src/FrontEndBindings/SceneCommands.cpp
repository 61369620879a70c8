// The game events through which movies steer the scene.
#include "AnimMgr/AnimObj.h"
#include "Audio/AudioManager.h"
#include "BossBattles/BossEntity.h"
#include "Camera/CameraMgr.h"
#include "Entity/AnimatedObject.h"
#include "Entity/Clutter.h"
#include "Entity/GameEffect.h"
#include "Game/FrontEndGameBindings.h"
#include "Game/src/GameLocal.h"
#include "GameAudio/DialogueController.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/GameUtils.h"
#include "Links.h"
#include "Npc/Grimcloak2.h"
#include "Player/Player.h"
#include "ceFrontEnd/CeFrontEndHooks.h"
#include "ceFrontEnd/GameEventManager.h"

#include <cstdio>
#include <cstring>

namespace
{
// Requests beyond this many in a frame are logged and dropped.
constexpr int MaxCutCamRequests = 16;
constexpr float DefaultFadeSeconds = 0.5f;

// One wish for the cut-scene camera, held until ProcessCutCamRequests. It names the movie, not its
// playing instance, so the instance is looked up again later and a movie that has gone by then is
// skipped.
struct CutCamRequest
{
    CeMovie* m_pMovie;
    float m_blendSeconds;
    bool m_activates;
};

CutCamRequest s_cutCamRequests[MaxCutCamRequests];
int s_cutCamRequestCount;

// Gives the fallback for null data and for text that does not begin with a number. What follows
// the number is ignored: "1.5 slow" gives 1.5.
float ReadSeconds(const char* data, float otherwise)
{
    float seconds;
    return data && sscanf(data, "%f", &seconds) == 1 ? seconds : otherwise;
}

template<class Entity>
Entity* Find(const char* name)
{
    return name ? EntityRef<Entity>::Find(name).Get() : nullptr;
}

// The cast needs the kind that FindEntity reports. It starts at -1, so a null name, like an entity
// of another kind, ends in null.
Player* FindPlayer(const char* name)
{
    int kind = -1;
    void* const entity = name ? FindEntity(name, nullptr, &kind) : nullptr;
    return kind == PLAYER_ON_FOOT ? static_cast<Player*>(entity) : nullptr;
}

void PressButton(const char*, CeScreen* current)
{
    CeFrontEndMgr::RemoveScreen(current);
}

// The first kind that knows the name wins, in the order player, Grimcloak2, Clutter,
// AnimatedObject. A name that nobody bears changes nothing.
template<bool Visible>
void ShowObject(const char* name, CeScreen*)
{
    if (Player* const player = FindPlayer(name))
        player->m_visible = Visible;
    else if (Grimcloak2* const soldier = Find<Grimcloak2>(name))
        soldier->SetVisible(Visible);
    else if (Clutter* const prop = Find<Clutter>(name))
        prop->SetVisible(Visible);
    else if (AnimatedObject* const object = Find<AnimatedObject>(name))
        object->SetVisible(Visible);
}

template<class Entity>
void ClearAnimOf(const Entity* entity)
{
    if (entity && entity->m_pAnimObj)
        entity->m_pAnimObj->m_initClocks = true;
}

// Unlike ShowObject this does not stop at the first match: if a soldier and an object share the
// name, both have their clocks marked for a new start.
void ClearAnim(const char* name, CeScreen*)
{
    ClearAnimOf(FindPlayer(name));
    ClearAnimOf(Find<Grimcloak2>(name));
    ClearAnimOf(Find<BossEntity>(name));
    ClearAnimOf(Find<AnimatedObject>(name));
}

// Missing data counts as on. Only "off", in upper or lower case, turns it off.
void LipFlap(const char* data, CeScreen*)
{
    DialogueController::SetLipFlap(!data || _stricmp(data, "off") != 0);
}

// Only queues the request, with the movie that is playing now; without one it is ignored. Missing
// or unreadable data means a blend of 0 seconds, not the default of the fades.
template<bool Activates>
void RequestCutCam(const char* blend, CeScreen*)
{
    const CePlayingMovie* const playing = CeFrontEndMgr::GetCurrentPlayingMovie();
    if (!playing)
        return;
    if (s_cutCamRequestCount == MaxCutCamRequests)
        return LogHook("More than %d requests for the cut-scene camera in a frame\n", MaxCutCamRequests);
    s_cutCamRequests[s_cutCamRequestCount++] = { playing->m_pMovie, ReadSeconds(blend, 0), Activates };
}

// The blend is asked for before the context goes, and not at all if the movie holds no camera. The
// pointer is cleared in the same step, so a second release does nothing.
void ReleaseCamera(CePlayingMovie* playing, float blendSeconds)
{
    if (!playing->m_pCameraContext)
        return;
    CameraMgr::RequestBlend(blendSeconds);
    CameraMgr::DeactivateContext(std::exchange(playing->m_pCameraContext, nullptr));
}

// Runs the fade amount from 0 to 1, and FadeIn runs it back. StartEffectFade ignores both while a
// restart is fading.
void FadeOut(const char* seconds, CeScreen*)
{
    StartEffectFade(GameData::FADE_SCENE, ReadSeconds(seconds, DefaultFadeSeconds), 0, 1);
}

void FadeIn(const char* seconds, CeScreen*)
{
    StartEffectFade(GameData::FADE_SCENE, ReadSeconds(seconds, DefaultFadeSeconds), 1, 0);
}

// Without an object of the event or of that name, for all.
template<void (AnimObj::*Reset)()>
void ResetCloth(const char* name, CeScreen*)
{
    // The object bound to the event takes precedence over the name. A link of another kind is
    // passed over, and the name decides.
    const CeGameLink* const link = AsBoundLink(CeFrontEndMgr::GetEventTarget());
    const AnimatedObject* const object = link && link->m_kind == CE_LINK_ANIMATED_OBJECT
                                             ? GetBound<AnimatedObject>(*link)
                                             : Find<AnimatedObject>(name);
    // A misspelt name therefore reaches the cloth of every loaded AnimObj. An object that is found
    // but has no AnimObj resets nothing.
    if (!object)
        for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_OBJ))
            (static_cast<AnimObj*>(entry.m_pData)->*Reset)();
    else if (object->m_pAnimObj)
        (object->m_pAnimObj->*Reset)();
}

void GameEffectKill(const char* name, CeScreen*)
{
    if (GameEffect* const effect = Find<GameEffect>(name))
        effect->Recreate();
}

// The event's data names the spline and its extra text names the effect. If either is not found,
// or the effect has no definition, its path stays as it was.
void GameEffectSetBezier(const char* splineName, CeScreen*)
{
    GameEffect* const effect = Find<GameEffect>(CeFrontEndMgr::GetEventExtraText());
    const CeSpline* const spline = CeFrontEndMgr::FindSpline(splineName);
    if (effect && effect->m_pDefinition && spline)
        effect->SetBezierPath(GameEffectDef::GetPath(spline));
}

constexpr MissionEventEntry Commands[] = {
    { "PressButton", PressButton },
    { "ShowObject", ShowObject<true> },
    { "HideObject", ShowObject<false> },
    { "ClearAnim", ClearAnim },
    { "LipFlap", LipFlap },
    { "ActivateCutCam", RequestCutCam<true> },
    { "DeactivateCutCam", RequestCutCam<false> },
    { "FadeOut", FadeOut },
    { "FadeIn", FadeIn },
    { "DynamoReset", ResetCloth<&AnimObj::SettleCloth> },
    { "DynamoResetBindpose", ResetCloth<&AnimObj::ResetCloth> },
    { "GameEffectKill", GameEffectKill },
    { "GameEffectSetBezier", GameEffectSetBezier },
};
}

// Emptying the queue here keeps requests left from an earlier run from reaching a new one.
void FrontEndGameBindings::RegisterCommands()
{
    GameEventManager::RegisterTable(Commands);
    s_cutCamRequestCount = 0;

    CeFrontEndHooks& hooks = CeFrontEndMgr::GetHooks();
    hooks.m_pfnResolveLink = ResolveLink;
    hooks.m_pfnApplyLink = ApplyLink;
    hooks.m_pfnReleaseLink = ReleaseLink;
    hooks.m_pfnBindToBone = ApplyBoneBinding;
    hooks.m_pfnLookAt = ApplyLookAt;
    hooks.m_hasCameras = true;
    hooks.m_pfnLoadRenderParams = LoadRenderParams;
    hooks.m_pfnPointerFocus = PlayCursorMove;
    hooks.m_pfnMovieEnd = OnMovieEnd;
}

// Works through the requests in the order of the events, so the last one for a movie decides. The
// count goes back to 0 as the span is made: with 3 requests the span covers entries 0 to 2 and the
// queue is already empty.
void FrontEndGameBindings::ProcessCutCamRequests()
{
    for (const CutCamRequest& request : std::span(s_cutCamRequests, std::exchange(s_cutCamRequestCount, 0)))
    {
        CePlayingMovie* const playing = CeFrontEndMgr::FindPlayingMovie(request.m_pMovie);
        if (!playing || playing->HasEnded())
            continue;
        // An activation first gives back a camera that the movie already holds, so that its
        // context is not lost. That release blends over 0 seconds, because the time of the request
        // belongs to the new camera and is asked for below.
        ReleaseCamera(playing, request.m_activates ? 0 : request.m_blendSeconds);
        if (!request.m_activates)
            continue;
        CameraMgr::RequestBlend(request.m_blendSeconds);
        playing->m_pCameraContext = CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    }
}

void FrontEndGameBindings::OnMovieEnd(CePlayingMovie* playing)
{
    CameraMgr::DeactivateContext(std::exchange(playing->m_pCameraContext, nullptr));
}

void FrontEndGameBindings::PlayCursorMove(CeButton*, CeScreen*)
{
    AudioManager::PostEventByName("PlayFE_CursorMove");
}
