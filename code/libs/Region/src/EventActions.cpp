/*
 * Carries out event records. TriggerEvent first looks for the action in a table of functions that
 * act on movies, sound, the mission, rendering or the player; a record found there never uses its
 * target. Any other action is a message: the target is looked up by name and SendEvent passes the
 * record to the handler of that entity's type. The functions here rely on the parameters that
 * ReadEvent has already put into the record's shared fields, so what m_name or m_flag means
 * depends on the action.
 */
#include "Audio/AudioManager.h"
#include "Base/Log.h"
#include "BossBattles/BossEntity.h"
#include "Camera/SplineCamera.h"
#include "Entity/DestructableCover.h"
#include "Entity/GameEffect.h"
#include "Entity/LUTControl.h"
#include "Entity/LogicController.h"
#include "Entity/SlowMotionControl.h"
#include "GameAudio/MusicConductor.h"
#include "GameDB/EntityRef.h"
#include "GameSys/Input.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRegion.h"
#include "Region/RegionMovies.h"
#include "Region/src/EventLocal.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"

#include <cstring>

namespace
{
void StartTimeline(const EventRecord& event)
{
    PlayRegionMovie(CeFrontEndMgr::FindMovieAndBind(event.m_name.GetText()),
                    event.m_flag ? MovieWithListener : MovieOnce);
}

// Several actions share this function. The whole record goes along, so m_action still tells them
// apart.
void AskMission(const EventRecord& event)
{
    MissionMgr::QueryMission(event);
}

void TriggerChaseAnimation(const EventRecord& event)
{
    // Only logs a missing name; the mission is asked all the same.
    CheckAnimationName(event);
    AskMission(event);
}

void QueueMusic(const EventRecord& event)
{
    MusicConductor::QueueEvent(AudioManager::GetIDFromString(event.m_name.GetText()));
}

void PlaySoundEffect(const EventRecord& event)
{
    AK::SoundEngine::PostEvent(AudioManager::GetIDFromString(event.m_name.GetText()),
                               AudioManager::GetGlobalObject());
}

void TurnOffEffect(const EventRecord& event)
{
    constexpr std::size_t MaxName = 123;
    const char* const name = event.m_name.GetText();
    // A name of 123 characters is still looked up, one of 124 is logged and ignored.
    if (strlen(name) > MaxName)
        LogHook("TurnOffVFX - %s - string too long!", name);
    else if (GameEffect* const effect = EntityRef<GameEffect>::Find(name).Get())
    {
        effect->SetTint(0);
        effect->Stop(true);
    }
}

void PanCamera(const EventRecord& event)
{
    // Goes to the active camera, whatever m_target says, and does nothing without one.
    if (SplineCamera* const camera = SplineCamera::GetActive())
        camera->HandleEvent(event);
}

template<bool On>
void SwitchDepthOfField(const EventRecord&)
{
    RenderMgr::GetSettings().m_dof.m_enabled = On;
}

void CastSpell(const EventRecord& event)
{
    constexpr float Range = 100;
    // m_flag holds "RequireButtonPress": with it, the spell is cast only if one of the cast
    // actions is pressed at this moment. Without it, the player casts regardless of input.
    if (event.m_flag && !Input::IsActionPressed(ACTION_CAST) && !Input::IsActionPressed(ACTION_CAST_HELD))
        return;
    if (Player* const player = PlayerMgr::GetCurrentPlayer())
        player->CastSpellAtPoint(player->m_worldMatrix.GetTranslation() + player->m_facing * Range,
                                 player->m_facing);
}

void StaggerPlayer(const EventRecord&)
{
    if (Player* const player = PlayerMgr::GetCurrentPlayer())
        player->SetState(PLR_STATE_GETHIT);
}

// Takes the member and its new value as template arguments, so that each switch is a plain
// function the table can point to. Mind the sense of m_noCasting: enabling spellcasting sets it to
// false.
template<bool PlayerChase::*Switch, bool On>
void SwitchChase(const EventRecord&)
{
    if (Player* const player = PlayerMgr::GetCurrentPlayer())
        player->m_chase.*Switch = On;
}

struct Action
{
    const char* m_pName;
    void (*m_pfnPerform)(const EventRecord& event);
};

// An action that needs parameters must also have a row in the table of EventReader.cpp, or its
// fields keep their defaults. Camera messages such as "SetCameraSpeed" have a row there but none
// here, and so travel to their target.
constexpr Action Actions[] = {
    { "StartTimeline", StartTimeline },
    { "MissionComplete", [](const EventRecord&) { MissionMgr::TriggerMissionComplete(); } },
    { "MissionFailImmediate", [](const EventRecord&) { MissionMgr::TriggerMissionFailed(); } },
    { "MissionFailed", AskMission },
    { "MissionTriggerTimeline", AskMission },
    { "QueueMusic", QueueMusic },
    { "PlaySFX", PlaySoundEffect },
    { "TurnOffVFX", TurnOffEffect },
    { "PanCameraToTarget", PanCamera },
    { "EnableDOF", SwitchDepthOfField<true> },
    { "DisableDOF", SwitchDepthOfField<false> },
    { "TriggerFCAAnimation", TriggerChaseAnimation },
    { "CheckForAchievement", AskMission },
    { "PlayerCastSpell", CastSpell },
    { "PlayerHitReaction", StaggerPlayer },
    { "PlayerEnableFCASpellcasting", SwitchChase<&PlayerChase::m_noCasting, false> },
    { "PlayerDisableFCASpellcasting", SwitchChase<&PlayerChase::m_noCasting, true> },
    { "EnableForceFCASprint", SwitchChase<&PlayerChase::m_forceSprint, true> },
    { "DisableForceFCASprint", SwitchChase<&PlayerChase::m_forceSprint, false> },
    { "EnableForceFCACower", SwitchChase<&PlayerChase::m_forceCower, true> },
    { "DisableForceFCACower", SwitchChase<&PlayerChase::m_forceCower, false> },
};

// False for a type that takes no messages.
bool SendEvent(const GDBHandle& target, const EventRecord& event)
{
    // Get yields null for an entity of another type, so the chain finds the receiver by trying.
    // Effects and covers are given only the action's name, not its parameters. A new type of
    // receiver needs a branch here.
    if (SplineCamera* const camera = EntityRef<SplineCamera>(target).Get())
        camera->HandleEvent(event);
    else if (BossEntity* const boss = EntityRef<BossEntity>(target).Get())
        boss->HandleEvent(event);
    else if (GameEffect* const effect = EntityRef<GameEffect>(target).Get())
        effect->HandleEvent(event.m_action);
    else if (EventRegion* const region = EntityRef<EventRegion>(target).Get())
        region->HandleEvent(event);
    else if (LogicController* const logic = EntityRef<LogicController>(target).Get())
        logic->HandleEvent(event);
    else if (DestructableCover* const cover = EntityRef<DestructableCover>(target).Get())
        cover->HandleEvent(event.m_action);
    else if (SlowMotionControl* const slowMotion = EntityRef<SlowMotionControl>(target).Get())
        slowMotion->HandleEvent(event);
    else if (LUTControl* const grading = EntityRef<LUTControl>(target).Get())
        grading->HandleEvent(event);
    else
        return false;
    return true;
}
}

void CheckAnimationName(const EventRecord& event)
{
    if (event.m_name.IsNone())
        LogHook("TriggerFCAAnimation - animation is NULL!\n");
}

bool EventRegion::PerformAction(const EventRecord& event)
{
    // The first row with the action's name wins and ends the search, so a second row of the same
    // name would never run.
    for (const Action& action : Actions)
        if (event.m_action == action.m_pName)
        {
            action.m_pfnPerform(event);
            return true;
        }
    return false;
}

void EventRegion::TriggerEvent(EventRecord* record)
{
    // Works on a copy, because performing or sending may destroy the record. The copy is shallow:
    // m_casts still refers to the owner's array.
    const EventRecord event = *record;
    if (PerformAction(event))
        return;
    GDBHandle target;
    if (!FindEntityHandle(&target, event.m_target.GetText()))
    {
        // Writing to the record is allowed here, since nothing has received it. A Spent event
        // stays Spent instead of being revived as OneShot.
        if (record->m_shot == EventShot::Repeatable)
            record->m_shot = EventShot::OneShot;
    }
    else if (!SendEvent(target, event))
        LogHook("EventRegion::TriggerEvent - Unknown entity type\n");
}
