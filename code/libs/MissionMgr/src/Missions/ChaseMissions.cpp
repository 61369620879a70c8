// Four chases, in which the hero runs before a boss. Level data has the numbers; the boss's mode tells how
// far he is.
#include "Audio/AudioManager.h"
#include "Base/Log.h"
#include "BossBattles/BossEntity.h"
#include "Camera/CameraMgr.h"
#include "Camera/SplineCamera.h"
#include "Cast.h"
#include "Entity/DestructableCover.h"
#include "Entity/LUTControl.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "Region/EventRecord.h"
#include "Region/EventRegion.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "ScriptTools.h"
#include "Scripts.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <iterator>
#include <utility>

namespace
{
// The order matters twice: the values index the tables of functions and names, and LoadState sends
// everything from CHASE_FAIL on back to the entry.
enum ChaseState : std::int32_t
{
    CHASE_DISABLED = MISSION_DISABLED,
    CHASE_COMPLETED = MISSION_COMPLETED,
    CHASE_ENTRY = MISSION_ENTRY,
    CHASE_FAIL,
    CHASE_ACTIVE,
    CHASE_STATE_COUNT,
};

// What sets the chases apart; the states are shared. Each kind is one constant and is recognised
// by its address, so a copy of Malgrith would not be treated as Malgrith.
struct ChaseKind
{
    const char* m_pName; // of its script, in messages
    const char* m_pParameters;
    SpellType m_spell; // the only one that he has
    const char* m_pDescriptor;
    const char* m_pBarName = nullptr; // null: the boss has no bar
    bool m_givesTimeToEscape = false; // else the events of the failure region decide
    bool m_countsBothWays = false;    // the boss may be before him
    bool m_fadesOut = false;
};

constexpr ChaseKind Malgrith = { .m_pName = "Mission12B_1",
                                 .m_pParameters = "M12B_MissionParams",
                                 .m_spell = SPELL_DOLORIX,
                                 .m_pDescriptor = "Dolorix_Aldren",
                                 .m_givesTimeToEscape = true };
constexpr ChaseKind Corwen = { .m_pName = "Mission07C",
                               .m_pParameters = "M07C_MissionParams",
                               .m_spell = SPELL_DOLORIX,
                               .m_pDescriptor = "Dolorix_Aldren",
                               .m_pBarName = "CHP_MIS_SCA" };
constexpr ChaseKind Rivals = { .m_pName = "Mission09B",
                               .m_pParameters = "M09B_MissionParams",
                               .m_spell = SPELL_TARDIVIA,
                               .m_pDescriptor = "Tardivia_Aldren",
                               .m_countsBothWays = true };
// With no spell the hero's loadout stays empty and his hands count as full, as PrepareHero sets
// them.
constexpr ChaseKind Gloomshard = { .m_pName = "Mission06B",
                                   .m_pParameters = "M06B_MissionParams",
                                   .m_spell = SPELL_NONE,
                                   .m_pDescriptor = nullptr,
                                   .m_countsBothWays = true,
                                   .m_fadesOut = true };

// The upper part holds the numbers that ReadParameters takes from the level, the lower part the
// course of the chase. Register resets it whole; StateEntry only reads the numbers again.
struct ChaseRecord : MissionRecord
{
    const ChaseKind* m_pKind = nullptr;
    ScriptStep m_step;

    NameKey m_boss;
    NameKey m_failureRegion;
    NameKey m_lutControl;
    float m_maxPlayerToCamDist = 0; // 0: any
    float m_turnRate = 0;
    bool m_disablePlayerIK = false;
    float m_failDelay = 0; // seconds to escape
    float m_alternateFov = 0;
    float m_fovDistance = 0;
    float m_fovRange = 0;
    float m_normalFov = -1; // of the camera; not known yet
    bool m_blurs = false;
    GfxDOFSettings m_depthOfField;

    bool m_holdsPlayer = true; // until the boss has started
    bool m_bossInRange = false;
    bool m_failing = false; // he cannot escape any more
    float m_failTimer = 0;
    bool m_hasFailed = false;
    float m_percentage = 0; // of the distance that the sound tells
};
ChaseRecord s_chase; // only one is under way

void SetState(int state)
{
    s_chase.m_states.SetState(state);
}

BossEntity* GetBoss()
{
    // Looked up by name at each call, so no pointer outlives the boss. Callers must expect null,
    // both for no name and for no such entity.
    return s_chase.m_boss.IsNone() ? nullptr : EntityRef<BossEntity>::Find(s_chase.m_boss.GetText()).Get();
}

EventRegion* GetFailureRegion()
{
    return s_chase.m_failureRegion.IsNone()
               ? nullptr
               : EntityRef<EventRegion>::Find(s_chase.m_failureRegion.GetText()).Get();
}

SplineCamera* GetChaseCamera()
{
    // Null while any other kind of camera is active, which stops both the fallen-back test and the
    // focus effects.
    return CameraMgr::IsAimingSplineCameraActive() ? SplineCamera::GetActive() : nullptr;
}

// ---- Distances

float GetDistanceOnSpline(const BezierSpline& spline, const Vec3& point)
{
    SplinePos place;
    // A point for which the spline finds no closest position counts as its start.
    return spline.GetClosestSplinePosition(point, &place) ? spline.GetDistanceAt(place.m_segment, place.m_t)
                                                          : 0;
}

// From the boss to that point, along his way if he has one. The largest number without a boss.
float GetDistanceFromBoss(const Vec3& point)
{
    BossChase chase;
    const BossEntity* const boss = GetBoss();
    if (!boss)
        return FLT_MAX;
    // A boss who reports no chase still has a position, and without a spline the straight distance
    // is taken.
    if (!boss->GetChase(&chase))
        chase = { .m_position = boss->GetPosition() };
    if (!chase.m_pSpline)
        return Distance(point, chase.m_position);
    // This has a sign: the hero at 120 and the boss at 100 give 20, the boss at 130 gives -10. The
    // straight distance above is never negative.
    return GetDistanceOnSpline(*chase.m_pSpline, point) -
           GetDistanceOnSpline(*chase.m_pSpline, chase.m_position);
}

float GetDistanceBehindHero()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const float distance = hero ? GetDistanceFromBoss(hero->GetPosition()) : FLT_MAX;
    // For a boss who may be ahead, -10 counts as 10 away. For the others it becomes 0, as near as
    // can be. Without a hero or a boss the result is FLT_MAX, out of every range.
    return s_chase.m_pKind->m_countsBothWays ? std::abs(distance) : std::max(distance, 0.0f);
}

bool HasHeroFallenBack()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const Vec3* const camera = CameraMgr::GetActiveCameraPosition();
    // The limit is tested only under the chase camera; the distance to another camera would not
    // tell whether he has fallen back.
    return hero && camera && GetChaseCamera() && s_chase.m_maxPlayerToCamDist > 0 &&
           Distance(hero->GetPosition(), *camera) > s_chase.m_maxPlayerToCamDist;
}

// ---- What is seen as he comes near

void FocusOnChase(float distance)
{
    SplineCamera* const camera = GetChaseCamera();
    if (!camera)
        return;
    // Remembered once, before the first change. Read again later, it would be the altered angle.
    if (s_chase.m_normalFov < 0)
        s_chase.m_normalFov = camera->m_targetFov;
    // With a distance of 20 and a range of 10, the boss at 15 gives 0.5, halfway between the two
    // angles, and at 10 or nearer 0, the alternate one. A range of 0 skips the division and
    // switches at once.
    const float nearness =
        s_chase.m_fovRange > 0
            ? std::clamp((distance - s_chase.m_fovDistance) / s_chase.m_fovRange + 1, 0.0f, 1.0f)
            : 0;
    camera->m_targetFov = distance >= s_chase.m_fovDistance
                              ? s_chase.m_normalFov
                              : std::lerp(s_chase.m_alternateFov, s_chase.m_normalFov, nearness);
    // A reference to the renderer's own settings, so the change lasts beyond this call; Terminate
    // turns the effect off.
    GfxDOFSettings& depthOfField = RenderMgr::GetSettings().m_dof;
    if (s_chase.m_blurs)
        depthOfField = s_chase.m_depthOfField;
    else
        depthOfField.m_enabled = false;
}

void ShowChaseBar()
{
    // ShowBossBar is called with the boss as he is now, so the bar follows his health and hides
    // once he is gone.
    if (const char* const name = s_chase.m_pKind->m_pBarName)
        ShowBossBar(GetBoss(), name);
}

// ---- Its numbers

void ReadParameters()
{
    const ChaseKind& kind = *s_chase.m_pKind;
    const NamedData* const node = LevelMgr::FindActiveNamedData(kind.m_pParameters);
    // A node of another type is refused like a missing one. The defaults then stay: no boss, no
    // failure region and no limit to the camera distance.
    if (!node || !node->StringEquals("MissionType", "FCA"))
    {
        LogHook("%s::StateEntry - InfoNode %s is missing!\n", kind.m_pName, kind.m_pParameters);
        return;
    }
    // Indexed by the difficulty, so the order has to be easy, medium, hard. The assertion checks
    // the count alone, not the order.
    constexpr const char* delays[] = { "MissionFailDelayEasy", "MissionFailDelay", "MissionFailDelayHard" };
    static_assert(std::size(delays) == DIFFICULTY_COUNT);
    s_chase.m_maxPlayerToCamDist = node->GetFloat("MaxPlayerToCamDist");
    s_chase.m_turnRate = node->GetFloat("TurnRate");
    s_chase.m_disablePlayerIK = node->GetBool("DisablePlayerIK");
    s_chase.m_boss = node->GetStringOrNull("Boss");
    s_chase.m_failureRegion = node->GetStringOrNull("FailureRegion");
    s_chase.m_lutControl = node->GetStringOrNull("LUTControl");
    s_chase.m_failDelay = node->GetFloat(delays[g_gameSettings.GetDifficulty()]);
    // The level gives the angle in degrees, the camera keeps it in radians.
    s_chase.m_alternateFov = node->GetFloat("AlternateFOV") * DegreesToRadians;
    s_chase.m_fovDistance = node->GetFloat("FOVDistance");
    s_chase.m_fovRange = node->GetFloat("FOVRange");
    // With a range of 20 and a distance of 10, a boss at 0 still gives (0 - 10) / 20 + 1 = 0.5, so
    // the alternate angle would never be fully reached. It is only reported; the numbers are used
    // as they are.
    if (s_chase.m_fovRange > s_chase.m_fovDistance)
        LogHook("%s::StateEntry - FOVRange %2.2f is greater than FOVDistance %2.2f!\n", kind.m_pName,
                s_chase.m_fovRange, s_chase.m_fovDistance);
    s_chase.m_blurs = node->GetBool("DOFStartEnabled");
    const float start = node->GetFloat("DOFStart");
    const float range = node->GetFloat("DOFRange");
    const float blur = node->GetFloat("DOFBlur");
    // The last three numbers differ by kind. A start of 10 and a range of 20 give a middle of 20
    // with 10 to either side in the first form; the second takes the depth from the level and then
    // the bounds 10 and 30.
    s_chase.m_depthOfField =
        kind.m_givesTimeToEscape
            ? GfxDOFSettings{ true, blur, start + range / 2, range / 2, range / 2 }
            : GfxDOFSettings{ true, blur, node->GetFloat("DOFDepth"), start, start + range };
    if (!GetBoss())
        LogHook("%s::StateEntry - Couldn't get boss entity %s!\n", kind.m_pName,
                s_chase.m_boss.IsNone() ? "" : s_chase.m_boss.GetText());
}

void PrepareHero(Player& hero)
{
    const ChaseKind& kind = *s_chase.m_pKind;
    hero.m_turnRate = s_chase.m_turnRate;
    // Held only if there is a boss, since the hold is meant to last until he starts.
    hero.m_held = s_chase.m_holdsPlayer && GetBoss();
    hero.m_legIkDisabled = s_chase.m_disablePlayerIK;
    // Emptied first, so that no spell from before the chase remains beside the one set below.
    hero.m_loadout.Clear();
    if (kind.m_pDescriptor)
    {
        hero.m_loadout.SetSpell(kind.m_spell, SpellsMgr::FindSpellData(kind.m_pDescriptor, kind.m_spell));
        hero.m_loadout.SelectSpell(kind.m_spell, true);
    }
    hero.m_shieldAvailable = 0;
    hero.m_chase.m_handsFull = !kind.m_pDescriptor;
}

// ---- States

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_UPDATE)
        SetState(CHASE_ACTIVE);
    if (phase != STATE_ENTER)
        return 0;
    ResetTimeScale(0);
    // This has to come before the rest: PrepareHero uses the numbers, and GetBoss needs the name
    // read here.
    ReadParameters();
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        PrepareHero(*hero);
    else
        LogHook("%s::StateEntry - Couldn't get player!\n", s_chase.m_pKind->m_pName);
    if (BossEntity* const boss = GetBoss(); boss && s_chase.m_pKind->m_givesTimeToEscape)
        boss->m_targetable.m_isTargetable = false;
    return 0;
}

void ReleaseHero()
{
    BossChase chase;
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    const BossEntity* const boss = GetBoss();
    // The hero stays held while the boss exists but has no chase or has not started it. If the
    // boss is gone he is let go, so he cannot be stuck. After the release the first test ends the
    // call at once.
    if (!s_chase.m_holdsPlayer || !hero || (boss && (!boss->GetChase(&chase) || !chase.m_started)))
        return;
    s_chase.m_holdsPlayer = hero->m_held = false;
}

// Its events fire while the boss is that near.
void DriveFailureRegion(float distance)
{
    EventRegion* const region = GetFailureRegion();
    if (!region)
        return;
    // Half the region's width is the reach: a width of 30 means nearer than 15.
    const bool isInRange = distance < region->m_size.x / 2;
    // The region is written to only when the answer changes, not in every frame.
    if (std::exchange(s_chase.m_bossInRange, isInRange) != isInRange)
        region->m_forcedInside = isInRange;
}

int StateActive(void*, std::int32_t phase)
{
    if (phase != STATE_UPDATE)
        return 0;
    ReleaseHero();
    ShowChaseBar();
    // Tested before the boss's distance, so in the frame of the failure neither the region nor the
    // camera is touched.
    if (HasHeroFallenBack())
    {
        SetState(CHASE_FAIL);
        return 0;
    }
    const float distance = GetDistanceBehindHero();
    // With time to escape, WatchRange does this work instead and sets the states itself.
    if (!s_chase.m_pKind->m_givesTimeToEscape)
        DriveFailureRegion(distance);
    FocusOnChase(distance);
    return 0;
}

void Fail()
{
    // CHASE_FAIL goes on being updated after the failure, so without this flag the failure would
    // be reported again in each update.
    if (std::exchange(s_chase.m_hasFailed, true))
        return;
    MissionMgr::TriggerMissionFailed();
    HideReticule();
    ResetTimeScale(0);
}

void SendToGrading(const char* event)
{
    if (LUTControl* const control = s_chase.m_lutControl.IsNone()
                                        ? nullptr
                                        : EntityRef<LUTControl>::Find(s_chase.m_lutControl.GetText()).Get())
        control->HandleEvent({ .m_action = event });
}

void BeginFailing()
{
    // Seconds between the point of no return and the failure itself. From here on WatchRange stops
    // watching and CompleteMalgrith refuses.
    constexpr float Fall = 1.25f;
    s_chase.m_failing = true;
    s_chase.m_failTimer = Fall;
    LockPlayer();
}

void BeginCountdown()
{
    constexpr float Reach = 4;
    SendToGrading("Activate");
    // WatchRange sets this before it asks for CHASE_FAIL, so a boss who came near starts the
    // countdown. A failure for another reason, such as falling back from the camera, leaves
    // nothing to escape from and goes straight to the end.
    if (s_chase.m_bossInRange)
    {
        s_chase.m_failTimer = s_chase.m_failDelay;
        return;
    }
    BeginFailing();
    const float distance = GetDistanceBehindHero();
    // Farther off than the reach, the boss is sent the distance that he has to make up.
    if (BossEntity* const boss = GetBoss(); boss && distance > Reach)
        boss->HandleEvent({ .m_action = "CatchAldren", .m_value = distance });
}

int StateFail(void*, std::int32_t phase)
{
    if (!s_chase.m_pKind->m_givesTimeToEscape)
    {
        if (phase == STATE_ENTER)
            HideBossBar();
        if (phase == STATE_UPDATE)
            Fail();
        return 0;
    }
    // Leaving the state before m_failing is set means that the hero has escaped, so the grading
    // switched on by the countdown is switched off again.
    if (phase == STATE_ENTER)
        BeginCountdown();
    else if (phase == STATE_EXIT && !s_chase.m_failing)
        SendToGrading("Deactivate");
    else if (phase == STATE_UPDATE)
    {
        // The time to escape runs on the scaled step, so slow motion gives the player longer: at
        // half speed a delay of 3 lasts 6 real seconds. The fall after it runs on the plain step.
        s_chase.m_failTimer -=
            s_chase.m_failing ? g_gameClock.m_stepSeconds : g_gameClock.m_scaledStepSeconds;
        if (s_chase.m_failTimer > 0)
            return 0;
        // The timer runs out twice: first the delay for escaping ends and BeginFailing sets the
        // 1.25 seconds, then these end and the mission fails.
        if (s_chase.m_failing)
            Fail();
        else
            BeginFailing();
    }
    return 0;
}

int StateCompleted(void*, std::int32_t phase)
{
    constexpr float FadeTime = 1;
    if (phase == STATE_ENTER)
    {
        s_chase.m_step = {};
        HideReticule();
        HideBossBar();
        if (s_chase.m_pKind->m_fadesOut)
            FadeOut(FadeTime);
    }
    // A chase that fades out waits until the second is over, so that its end is not seen; the
    // others complete in the first update.
    if (phase == STATE_UPDATE && (!s_chase.m_pKind->m_fadesOut || s_chase.m_step.GetSeconds() > FadeTime))
        MissionMgr::OnMissionComplete(&s_chase.m_handle);
    if (phase == STATE_EXIT)
        ResetTimeScale(0);
    return 0;
}

// ---- Malgrith, whom one may still escape

void TellDistance()
{
    // From 0 towards 100 the steps are 60, 84, 93.6. It is applied per frame, not per second, so
    // the frame rate sets how fast the sound follows.
    constexpr float Smoothing = 0.6f; // of the way, in each frame
    BossChase chase;
    const BossEntity* const boss = GetBoss();
    const Vec3* const camera = CameraMgr::GetActiveCameraPosition();
    // The reference distance is a divisor below, so 0 or less tells nothing.
    if (!boss || !camera || !boss->GetChase(&chase) || chase.m_referenceDistance <= 0)
        return;
    // Measured to the camera, not to the hero. At 30 of a reference of 120 the share is 25 per
    // cent; a boss beyond the camera gives 0.
    const float share = std::max(GetDistanceFromBoss(*camera), 0.0f) / chase.m_referenceDistance;
    s_chase.m_percentage = std::lerp(s_chase.m_percentage, std::clamp(share * 100, 0.0f, 100.0f), Smoothing);
    AudioManager::SetRTPCValue(AudioManager::GetGlobalObject(),
                               AudioManager::GetIDFromString("Malgrith_Cloud_Distance"),
                               s_chase.m_percentage);
}

void WatchRange()
{
    const EventRegion* const region = GetFailureRegion();
    const int state = s_chase.m_states.m_currentState;
    if (!region || s_chase.m_failing)
        return;
    const bool isInRange = GetDistanceBehindHero() < region->m_size.x / 2;
    // Only a crossing of the border acts; while he stays on one side the state is left alone, so
    // the countdown is not started over.
    if (std::exchange(s_chase.m_bossInRange, isInRange) == isInRange)
        return;
    // Coming near starts the countdown, getting away in time returns to the chase. The boss may
    // come near again later and get a full new delay.
    if (isInRange && state == CHASE_ACTIVE)
        SetState(CHASE_FAIL);
    else if (!isInRange && state == CHASE_FAIL)
        SetState(CHASE_ACTIVE);
}

void UpdateMalgrith(void* owner)
{
    // Without a boss the distance is FLT_MAX, which WatchRange would take for an escape.
    if (GetBoss())
    {
        TellDistance();
        WatchRange();
    }
    MissionCommon::Update(owner);
}

bool CompleteMalgrith(void* owner)
{
    // Once the fall has begun the mission can no longer be won: nothing is skipped, and false
    // tells the caller so.
    if (!s_chase.m_failing)
        MissionCommon::Skip(owner);
    return !s_chase.m_failing;
}

std::span<const char* const> GetMalgrithHints(void*)
{
    // Static, as the returned span only points to the array and is used after this call.
    static constexpr const char* Texts[] = { "CHP_10_M12B_DSSV" };
    return Texts;
}

// ---- The script

// The easier the game, the fewer stumbles.
bool AllowsAnimation(const NameKey& name)
{
    const int difficulty = g_gameSettings.GetDifficulty();
    // On easy only animations with a negative stumble blend pass. On medium the chase by Corwen
    // drops the left and right stumbles. Everything else is allowed.
    if (difficulty == DIFFICULTY_EASY)
        return MissionMgr::GetStumbleBlend(name) < 0;
    return s_chase.m_pKind != &Corwen || difficulty != DIFFICULTY_MEDIUM ||
           (name != "StumbleLeft" && name != "StumbleRight");
}

bool Query(void*, const EventRecord& query)
{
    constexpr int FewCoversBroken = 11;
    constexpr int Achievement = 48;
    if (query.m_action == "IsFCAMission")
        return true;
    // Heeded only during the chase itself, so it cannot restart a countdown that is already
    // running. True means that the query is known, even when nothing was done.
    if (query.m_action == "MissionFailed")
    {
        if (s_chase.m_states.m_currentState == CHASE_ACTIVE)
            SetState(CHASE_FAIL);
        return true;
    }
    if (query.m_action == "TriggerFCAAnimation")
    {
        if (Player* const hero = PlayerMgr::GetCurrentPlayer(); hero && AllowsAnimation(query.m_name))
            hero->TriggerFCAAnimation(query.m_name);
        return true;
    }
    if (query.m_action == "CheckForAchievement" && s_chase.m_pKind == &Malgrith)
    {
        // The count is set to 0 when Mission12B_1 registers; 11 still earns the achievement, 12
        // does not.
        if (DestructableCover::HitStageCount <= FewCoversBroken)
            PlayerStats::AwardAchievement(Achievement);
        return true;
    }
    return false;
}

// A retry begins the chase anew.
void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // Both the failure and the chase itself lie at or above CHASE_FAIL. They go back to the entry,
    // which reads the numbers and prepares the hero again; a completed mission stays completed.
    if (s_chase.m_states.m_currentState >= CHASE_FAIL)
        SetState(CHASE_ENTRY);
}

void Terminate(void* owner)
{
    // Undoes what lies outside the record and would otherwise outlast the mission: the bar, the
    // time scale and the blur.
    HideBossBar();
    ResetTimeScale(0);
    RenderMgr::GetSettings().m_dof.m_enabled = false;
    MissionCommon::Terminate(owner);
}

// Shared by all the chases and indexed by ChaseState; the assertion catches a state added without
// its entry, though not a wrong order.
constexpr StateFunction States[] = { nullptr, StateCompleted, StateEntry, StateFail, StateActive };
static_assert(std::size(States) == CHASE_STATE_COUNT);

// Adjoining string literals are joined, so the prefix "M07C" gives "M07C_STATE_FAIL" and so on. It
// has to be a literal, and the names follow the order of ChaseState.
#define CHASE_STATE_NAMES(PREFIX)                                                                            \
    {                                                                                                        \
        PREFIX "_STATE_DISABLED", PREFIX "_STATE_COMPLETED", PREFIX "_STATE_ENTRY", PREFIX "_STATE_FAIL",    \
            PREFIX "_STATE_ACTIVE"                                                                           \
    }
constexpr const char* MalgrithStates[] = CHASE_STATE_NAMES("M12B_1");
constexpr const char* CorwenStates[] = CHASE_STATE_NAMES("M07C");
constexpr const char* RivalsStates[] = CHASE_STATE_NAMES("M09B");
constexpr const char* GloomshardStates[] = CHASE_STATE_NAMES("M06B");

// The script only refers to the names, so these have to be arrays that last as long as it does, as
// those above do.
constexpr MissionScript MakeScript(const ChaseKind& kind, std::span<const char* const> names)
{
    return {
        .m_pEntityName = kind.m_pName, .m_states = States, .m_stateNames = names, .m_pfnTerminate = Terminate
    };
}
constexpr MissionScript MalgrithScript = MakeScript(Malgrith, MalgrithStates);
constexpr MissionScript CorwenScript = MakeScript(Corwen, CorwenStates);
constexpr MissionScript RivalsScript = MakeScript(Rivals, RivalsStates);
constexpr MissionScript GloomshardScript = MakeScript(Gloomshard, GloomshardStates);

void Register(const MissionScript& script, const ChaseKind& kind)
{
    const bool isMalgrith = &kind == &Malgrith;
    // Wiped first, since the kind and the registration are both written into this record.
    s_chase = {};
    s_chase.m_pKind = &kind;
    // The skip callback returns nothing while CompleteMalgrith returns a bool, hence the small
    // wrapper. Through it a skip is refused during the fall just as a completion is.
    s_chase.Register(
        script,
        { .m_pfnUpdate = isMalgrith ? UpdateMalgrith : MissionCommon::Update,
          .m_pfnSaveState = MissionCommon::SaveState,
          .m_pfnLoadState = LoadState,
          .m_pfnSkip = isMalgrith ? [](void* owner) { CompleteMalgrith(owner); } : MissionCommon::Skip,
          .m_pfnTriggerMissionComplete = isMalgrith ? CompleteMalgrith : MissionCommon::TriggerComplete,
          .m_pfnQuery = Query,
          .m_pfnGetHintTexts = isMalgrith ? GetMalgrithHints : nullptr });
}
}

void Mission12B_1::Register()
{
    // This count lives outside s_chase, so resetting the record does not clear it, and a second
    // run would start with the covers of the first.
    DestructableCover::HitStageCount = 0;
    ::Register(MalgrithScript, Malgrith);
}

void Mission12B_1::Start()
{
    // Register must have run before, as the states reach the kind through the record, where it is
    // null until then.
    SetState(CHASE_ENTRY);
}

void Mission07C::Register()
{
    ::Register(CorwenScript, Corwen);
}

void Mission07C::Start()
{
    SetState(CHASE_ENTRY);
}

void Mission09B::Register()
{
    ::Register(RivalsScript, Rivals);
}

void Mission09B::Start()
{
    SetState(CHASE_ENTRY);
}

void Mission06B::Register()
{
    ::Register(GloomshardScript, Gloomshard);
}

void Mission06B::Start()
{
    SetState(CHASE_ENTRY);
}
