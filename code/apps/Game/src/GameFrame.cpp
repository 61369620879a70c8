#include "GameLocal.h"

#include "AI/SensorInputMgr.h"
#include "AI/SquadMgr.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "Base/CommsMessageData.h"
#include "Camera/CameraMgr.h"
#include "Entity/CrowdMgr.h"
#include "Entity/EntityMgr.h"
#include "Entity/HealthVignette.h"
#include "Entity/SlowMotionControlMgr.h"
#include "Game/PauseRequests.h"
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/CompanionDialogueManager.h"
#include "GameAudio/CreatureGroupSFXMgr.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/MissionStateTrigger.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "GameAudio/Subtitles.h"
#include "GameSys/EventSys.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/OnScreenText.h"
#include "InteractionMgr/InteractionMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Nav/NavMgr.h"
#include "Npc/FriendMgr.h"
#include "PathMgr/PathMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "RenderMgr/TextureStreamer.h"
#include "Spells/SpellsMgr.h"
#include "Vfx/CollisionImpactMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/GfxSheen.h"

#include <cmath>

namespace
{
bool s_slowFrames; // to see the game as a slow machine plays it

void WasteTime()
{
    volatile std::uint32_t sum = 0;
    for (std::uint32_t i = 0; i < 100000000; ++i)
        sum = sum + i;
}

// The player may be gone after any call.
template<class Slot, class... Args>
void CallPlayer(Slot PlayerCallbackRecord::*slot, Args... args)
{
    Player* player = PlayerMgr::GetFirstPlayer();
    if (player && player->m_callbacks.*slot)
        (player->m_callbacks.*slot)(player->m_callbacks.m_pOwner, args...);
}
}

void Game::RegisterDebugSwitches()
{
    MessageHandlerTable::Register(TweakBool, &s_slowFrames);
}

void Game::StepClock()
{
    if (s_slowFrames)
        WasteTime();
    if (g_game.m_state == GAME_DEBUG_STEP)
    {
        const float milliseconds = std::fabs(Input::GetActionAxis(ACTION_DEBUG_STEP)) * 33.33333206176758f;
        g_gameClock.Advance(static_cast<std::uint64_t>(milliseconds) * 1000);
    }
    else
        g_gameClock.Update();
    g_game.m_clockStepped = true;
}

void Game::Frame()
{
    if (!g_game.m_running)
        return;
    Subtitles::UpdateScreen(); // those of films too
    if (g_game.m_state == GAME_VIDEO_PLAYBACK)
        return;
    StepClock();
    const GameTimer& clock = g_gameClock;

    OnScreenText::ExpireTimed();
    if (!PauseRequests::IsPaused())
        MissionMgr::Update(); // first: once it asks for another mission, the hero takes no orders
    CallPlayer(&PlayerCallbackRecord::m_pfnThink, std::int32_t(g_missionRequests.m_pending));
    CallPlayer(&PlayerCallbackRecord::m_pfnAfterThink);
    NavMgr::Update(); // before anybody plans a route on a grid that has changed
    SensorInputMgr::Update();
    SquadMgr::Update();
    EntityMgr::Update();
    SlowMotionControlMgr::Update();
    FriendMgr::Update();
    CrowdMgr::Update();
    SpellsMgr::Update();
    if (!PauseRequests::IsPaused())
    {
        DialogueController::Update();
        MissionStateTrigger::Update();
        CompanionDialogueManager::Update();
        RegionMgr::Update();
        InteractionMgr::UpdatePrompt();
    }
    PathMgr::Update();
    SoundEmitterMgr::Update();
    AmbienceMgr::Update();
    CreatureGroupSFXMgr::Update();
    EnvMgr::Update();
    StreamAnimMgr::Update();

    AnimMgr::Update(clock.m_totalMilliseconds, clock.m_scaledStepMilliseconds,
                    clock.m_scaledTotalMilliseconds);
    g_game.m_frameRun = true;
    CallPlayer(&PlayerCallbackRecord::m_pfnAnimUpdate);
    CeFrontEndMgr::DrainRequests(); // they need the new poses
    EntityMgr::PostAnimUpdate();    // animations move people and their bodies
    FriendMgr::PostAnimUpdate();

    PhysicsMgr::Step(clock.m_stepSeconds);
    CallPlayer(&PlayerCallbackRecord::m_pfnUpdate); // from here on he is where his body was pushed to
    EntityMgr::PostPhysicsUpdate();
    FriendMgr::LateUpdate();
    MissionMgr::LateUpdate();
    SpellsMgr::UpdateAfterMissions();                     // places effects at the wands, which have moved
    AnimMgr::UpdateTransforms(clock.m_totalMilliseconds); // cloaks follow them too

    CollisionImpactMgr::ReleaseEffects();
    CameraMgr::Update(); // looks at where everybody has come to
    GfxSheen::Update();
    if (HealthVignette* vignette = HealthVignette::GetCurrent())
        vignette->UpdateScreenEffects(); // they hang before the camera
    PlayerFlitstride::Update();          // the camera counts on a step that is still to come
    SpellsMgr::LateUpdate();
    EventSys::Update();
    TextureStreamer::Update();
}
