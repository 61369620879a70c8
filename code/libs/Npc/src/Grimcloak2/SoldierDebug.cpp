/*
 * Shows as shapes and text what a soldier is doing and why, depending on the flags in
 * g_npcSwitches. Soldier::DebugDraw picks the helpers; they read the fields that his states and
 * actions leave behind and keep nothing from one frame to the next. The name tables are indexed by
 * enumerator value, so each has to follow its enum entry by entry. Printed lines go through Panel,
 * which gives each line a slot of its own.
 */
#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "Nav/GameCoverMgr.h"
#include "Npc/NpcSwitches.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <iterator>

namespace
{
// Alpha, red, green and blue, one byte each from the top: LightBlue is opaque, with red 0x80,
// green 0xC0 and blue 0xFF.
constexpr std::uint32_t Red = 0xFFFF0000, Green = 0xFF00FF00, Blue = 0xFF0000FF, Yellow = 0xFFFFFF00,
                        Magenta = 0xFFFF00FF, Cyan = 0xFF00FFFF, LightBlue = 0xFF80C0FF;

constexpr const char* StateNames[] = {
    "Idle",         "Combat",        "Dead",          "KO",         "GetHit",   "Petrified",
    "SaxifexShock", "Disflitstride", "PreFlitstride", "Flitstride", "Scripted",
};
// A missing or surplus name stops the build; two names in the wrong order do not.
static_assert(std::size(StateNames) == GC2_STATE_COUNT);

constexpr const char* CoverNames[] = {
    "GC2_COVER_NONE",         "GC2_COVER_ENTER_COVER",      "GC2_COVER_INTO_HIDING",
    "GC2_COVER_HIDDEN",       "GC2_COVER_PREPARE_SHOOTING", "GC2_COVER_SHOOTING",
    "GC2_COVER_END_SHOOTING",
};
static_assert(std::size(CoverNames) == GC2_COVER_COUNT);

// GC2_ACTION_NONE has no entry, so PrintActions leaves its line out when there is no action.
constexpr const char* ActionNames[] = {
    "GC2_ACTION_HOLD_AND_SHOOT", "GC2_ACTION_HOLD",
    "GC2_ACTION_HOLD_SCRIPTED",  "GC2_ACTION_RAND_MOVE",
    "GC2_ACTION_GOTO_OBJECTIVE", "GC2_ACTION_GOTO_LOS",
    "GC2_ACTION_DODGE",          "GC2_ACTION_MELEE",
    "GC2_ACTION_GOTO_COVER",     "GC2_ACTION_HOPFLITSTRIDE_TO_COVER",
    "GC2_ACTION_HOLD_COVER",     "GC2_ACTION_AEGISCA",
    "GC2_ACTION_MOVE_TO_POS",    "GC2_ACTION_SHOOTING",
    "GC2_ACTION_TORPEX",         "GC2_ACTION_DISARMIS",
    "GC2_ACTION_IGNIVEX",        "GC2_ACTION_DOLORIX",
    "GC2_ACTION_SAXIFEX",        "GC2_ACTION_THROWN_POTION",
};
static_assert(std::size(ActionNames) == GC2_ACTION_COUNT);

constexpr const char* TypeNames[] = {
    "GC2_TYPE_DUELER",      "GC2_TYPE_ELITE_DUELER",    "GC2_TYPE_COVER",
    "GC2_TYPE_ELITE_COVER", "GC2_TYPE_COVER_HIGH_LEFT", "GC2_TYPE_COVER_HIGH_RIGHT",
    "GC2_TYPE_GRENADIER",   "GC2_TYPE_SNIPER",          "GC2_TYPE_ROCKET_LAUNCHER",
    "GC2_TYPE_HEAVY_MG",    "GC2_TYPE_HEAVY_MG_MOBILE", "GC2_TYPE_HEAVY_MG_WV",
    "GC2_TYPE_SCRIPTED",    "GC2_TYPE_COMPANION",       "GC2_TYPE_VEXHOLT",
    "GC2_TYPE_DEBUG",
};
static_assert(std::size(TypeNames) == GC2_TYPE_COUNT);

// Entry 0 stands for no request, so the lookup in PrintActions needs no test of its own.
constexpr const char* RequestNames[] = {
    "None",
    "GC2_SCRIPTED_REQUEST_MOVETOPOS",
    "GC2_SCRIPTED_REQUEST_FOLLOWTOPOS",
    "GC2_SCRIPTED_REQUEST_HOLDPOS",
    "GC2_SCRIPTED_REQUEST_KILL",
    "GC2_SCRIPTED_REQUEST_DISFLITSTRIDEAWAY",
    "GC2_SCRIPTED_REQUEST_MOVETOCOVER",
    "GC2_SCRIPTED_REQUEST_HOLDCOVER",
    "GC2_SCRIPTED_REQUEST_AEGISCA",
    "GC2_SCRIPTED_REQUEST_IDLE",
    "GC2_SCRIPTED_REQUEST_PLAY_ANIMATION",
    "GC2_SCRIPTED_REQUEST_PLAY_TIMELINE",
    "GC2_SCRIPTED_REQUEST_FLITSTRIDE_TO_SPECIFIC_LOCATION",
    "GC2_SCRIPTED_ESCORT_ALONG_PATH",
    "GC2_SCRIPTED_REQUEST_CAST_SPELL",
    "GC2_SCRIPTED_REQUEST_RESERAVO",
};
static_assert(std::size(RequestNames) == GC2_SCRIPTED_REQUEST_COUNT);

// In the order of Escort::State: Start, Lead, Wait, GoBack, CatchUp, BackAway, but under other
// names.
constexpr const char* EscortNames[] = {
    "WaitStart", "Leading", "Waiting", "Backtrack", "Chasing", "BackingUp"
};
// The size is counted from the last state, so BackAway has to stay the last.
static_assert(std::size(EscortNames) == ScriptedRequest::Escort::BackAway + 1);

constexpr const char* SideNames[] = { "Good", "Evil", "Wild", "None" };
static_assert(std::size(SideNames) == static_cast<int>(TargetCategory::None) + 1);

const char* ToText(bool value)
{
    return value ? "TRUE" : "FALSE";
}

// A list of lines above his head.
class Panel
{
public:
    explicit Panel(const Soldier& soldier) : m_place(soldier.GetPosition() + WorldUp * 2) {}

    // The values go straight into a variadic call: floats arrive as double and bools as int, so %f
    // and %d fit them, while a class object such as a name has to be turned into a C string first.
    template<class... Values>
    void Print(const char* format, Values... values)
    {
        char text[256];
        snprintf(text, sizeof text, format, values...);
        // The line number grows even when PlaceDebugText refuses, as the increment is part of its
        // argument; the offsets are 0, 11, 22 and so on. The text is printed through %s so that a
        // percent sign in it is not read as a format.
        if (PlaceDebugText(m_place, 0xFFFFFFFF, LineHeight * m_line++))
            GfxFont::Printf("%s", text);
    }

private:
    static constexpr int LineHeight = 11;

    const Vec3 m_place;
    int m_line = 0;
};

// What keeps him from getting anywhere.
void DrawLabels(const Soldier& soldier)
{
    GfxUtils::DrawBoxLocked(WorldUp * Soldier::BodyBoxHeight, Soldier::BodyBoxHalfExtents,
                            soldier.m_bodyBoxClear ? Green : Red, &soldier.m_worldMatrix);
    constexpr float Radius = 0.25f;
    Vec3 place = soldier.GetPosition() + WorldUp * 2;
    // Each mark lifts the place by its sphere's diameter, 0.5, so marks stand at 2, 2.5, 3 and so
    // on, and those that do not apply leave no gap.
    const auto mark = [&](std::uint32_t colour, const char* label)
    {
        DrawDebugSphere(place, Radius, colour, true);
        DebugDrawText3D(place, label);
        place += WorldUp * (2 * Radius);
    };
    if (!NavMgr::FindNavDataAt(CELL_ANY, soldier.GetPosition(), 1))
        mark(Red, "NonNav");
    if (!soldier.m_navPath.m_hasRoute)
        mark(Blue, soldier.m_debug.m_pRouteFailure ? soldier.m_debug.m_pRouteFailure : "Path");
    if (soldier.IsScripted())
        mark(Magenta, "Scripted");
    if (soldier.m_scriptedRequest.m_id == GC2_SCRIPTED_ESCORT_ALONG_PATH)
        DebugPrint3D(place, "EscortState: %s", EscortNames[soldier.m_scriptedRequest.m_escort.m_state]);
    if (g_npcSwitches.m_firingOff)
        mark(Red, "NoFiring");
    if (soldier.GetState() != GC2_STATE_COMBAT)
        return;
    if (soldier.m_actions.m_behaviour == BEHAVIOUR_COVER && soldier.m_coverPoint.IsNone())
        mark(Yellow, "NoCover");
    const PositionSelector& selector = soldier.m_places.m_selectors[soldier.m_places.m_used];
    // A selector that has not settled is not marked; a settled one is, if it has no position to
    // give. The spot itself is not used.
    if (Vec3 spot; selector.IsSettled() && !selector.GetPosition(&spot))
        mark(Yellow, "NoObj");
}

// A found route draws itself. Otherwise red lines join the recorded start to the recorded goal and
// to where he stands now, which shows how far he has come from that start.
void DrawRoute(const Soldier& soldier)
{
    const auto& debug = soldier.m_debug;
    if (soldier.m_navPath.m_hasRoute)
        return soldier.m_navPath.DebugDraw();
    DrawDebugLine(debug.m_routeFrom, debug.m_routeTo, Red);
    DrawDebugLine(debug.m_routeFrom, soldier.GetPosition(), Red);
    DrawDebugSphere(debug.m_routeTo, 0.1f, Red, true);
}

void DrawSenses(const Soldier& soldier)
{
    soldier.m_targetSensor.DebugDraw();
    const PositionSelector& selector = soldier.m_places.m_selectors[soldier.m_places.m_used];
    selector.DebugDraw();
    selector.m_grid.DebugDraw();
}

void PrintActions(const Soldier& soldier)
{
    constexpr float LongestShown = 999; // some have no end
    const SoldierActions& actions = soldier.m_actions;
    const GrimcloakMoveTree& movement = soldier.m_movement;
    Panel panel(soldier);
    panel.Print("Index: %d", soldier.m_uniqueId);
    panel.Print("Name: %s", soldier.m_name.GetText());
    panel.Print("Type: %s, Health = %0.2f", TypeNames[soldier.m_type], soldier.m_health);
    panel.Print("Target Type: %s", SideNames[static_cast<int>(soldier.m_category)]);
    panel.Print("Dist to target: %0.4f", soldier.m_sensed.m_distance);
    // With the last shot at 10, an interval of 1.5 and the clock at 10.9 this is 0.6; at 12 it is
    // -0.5 and is shown as 0.
    const float nextShot = actions.m_lastShotTime + actions.m_shotInterval - g_gameClock.m_totalSeconds;
    // An untested line of fire shows as FALSE, just as a blocked one does.
    panel.Print("TimeTilFire = %0.2f, Los = %s", std::max(nextShot, 0.0f),
                ToText(soldier.m_debug.m_shotTested && !soldier.m_debug.m_shotBlocked));

    panel.Print("State: %s", StateNames[soldier.GetState()]);
    panel.Print("Cur Request: %s", RequestNames[soldier.m_scriptedRequest.m_id]);
    if (actions.m_current != GC2_ACTION_NONE)
        panel.Print("Cur Action: %s", ActionNames[actions.m_current]);
    // An action without an end prints 999.00 as its duration.
    panel.Print("Action: %0.2f/%0.2f", g_gameClock.m_totalSeconds - actions.m_startTime,
                std::min(actions.m_duration, LongestShown));
    panel.Print("WaitForCover: %d, IntoCoverAnim = %d", actions.m_lock, movement.m_coverTransition);
    panel.Print("Cover State: %s", CoverNames[soldier.GetCoverState()]);
    panel.Print("isShooting = %s isReadyToShoot = %s", ToText(soldier.IsShooting()),
                ToText(soldier.IsAttackWaiting()));
    const SpellAttack& torpex = actions.m_attacks[ATTACK_TORPEX];
    const SpellAttack::Burst& burst = torpex.m_burst;
    panel.Print("Torpex State: %s", torpex.GetStateName());
    panel.Print("isShootingTorpex: %d", torpex.m_running);
    panel.Print("Count: %d", burst.m_shotsLeft);
    panel.Print("Time till next burst: %2.6f/%2.6f", burst.m_secondsToNext, burst.m_interval);
    panel.Print("Time till next shot: %2.6f/%2.6f", burst.m_secondsSinceShot, burst.m_nextShotInterval);

    panel.Print("LocoType: %s", movement.GetLocoModeName());
    panel.Print("Anim state: %s", soldier.m_pAnimObj ? soldier.m_pAnimObj->GetCurrentStateName(-1) : "NULL");
    panel.Print("In Cov=%d, Into Cov=%d, Upd Turn=%d", movement.m_inCover, movement.m_coverEntering,
                movement.CanTurn());
    panel.Print("Turn rate: %.1f, Strafe rate: %.1f", movement.m_turnRate, movement.m_strafeAngle.m_riseTime);
    panel.Print("AimDir LR: %.3f, AimDir DU: %.3f", movement.m_aimLR.m_current, movement.m_aimDU.m_current);
    panel.Print("HeadTracking: %d LR: %.3f,  DU: %.3f", soldier.m_lookAt.m_active,
                soldier.m_lookAt.m_leftRight.m_current, soldier.m_lookAt.m_upDown.m_current);
}

// Shows the test that TestNearMiss makes, with the same radius. Red means that the shock is
// running, light blue that the cooldown is not over; both are one sphere at his head. Otherwise
// the three tested spheres appear: green in the middle, yellow at side -1, magenta at side 1. If
// he is neither shocked, idle nor listening, nothing is drawn.
void DrawNearMiss(const Soldier& soldier)
{
    const float radius = soldier.m_nearMiss.m_radius;
    if (soldier.GetState() == GC2_STATE_SAXIFEX_SHOCK)
        return DrawDebugSphere(soldier.GetHeadPosition(), radius, Red, false);
    if (soldier.GetState() != GC2_STATE_IDLE && !soldier.IsListening())
        return;
    if (g_gameClock.m_scaledTotalSeconds < soldier.m_nearMiss.m_nextTime)
        return DrawDebugSphere(soldier.GetHeadPosition(), radius, LightBlue, false);
    DrawDebugSphere(soldier.GetNearMissPoint(0), radius, Green, false);
    DrawDebugSphere(soldier.GetNearMissPoint(-1), radius, Yellow, false);
    DrawDebugSphere(soldier.GetNearMissPoint(1), radius, Magenta, false);
}

void DrawShots(const Soldier& soldier)
{
    constexpr float Length = 2;
    Vec3 aim;
    // Four lines start at the soldier's own aim point: yellow for the facing asked for, magenta
    // for the present one, cyan for the aim, green for the look. Without such a point they are
    // left out. The first pair is spelled out because the type of the list is deduced from it.
    if (TargetMgr::GetTargetAimPoint(&soldier.m_handle, &aim))
        for (const auto& [direction, colour] : { std::pair{ soldier.m_movement.m_facingDir, Yellow },
                                                 { soldier.GetForward(), Magenta },
                                                 { soldier.m_movement.m_aimVector, Cyan },
                                                 { soldier.m_lookAt.m_direction, Green } })
            DrawDebugLine(aim, aim + direction * Length, colour);
    DrawNearMiss(soldier);

    const auto& debug = soldier.m_debug;
    if (!debug.m_shotTested)
        return;
    // m_shotDelta is the whole way from the start of the test to its end, not a unit direction, so
    // it is not multiplied by Length.
    DrawDebugLine(debug.m_shotFrom, debug.m_shotFrom + debug.m_shotDelta, debug.m_shotBlocked ? Red : Yellow);
    if (debug.m_shotBlocked)
        DrawDebugSphere(debug.m_shotHit, 0.1f, Yellow, true);
}

void DrawCover(Soldier& soldier)
{
    constexpr float Range = 20;
    GameCoverMgr::DebugDrawTouched(soldier.GetPosition(), Range);
    GridBoxIterator points;
    for (const PointHashMap::Entry* entry =
             GameCoverMgr::GetPointHash().BeginBoxQuery(soldier.GetPosition(), Range, &points);
         entry; entry = points.Next())
    {
        const GameCoverPoint& point = *static_cast<GameCoverPoint*>(entry->m_pData);
        const Vec3 threat = soldier.m_sensed.m_position;
        // Unusable points get no mark at all; for the others the colour of the cube tells whether
        // the point is valid against the threat.
        if (!soldier.IsCoverPointUsable(point.m_handle, threat))
            continue;
        DebugDrawCube(point.m_position, 0.5f,
                      NPCCombat::IsCoverPointValid(soldier, point.m_handle, threat) ? Green : Red);
        // Without a squad there is nobody to object. A magenta sphere above the cube means that
        // the squad refuses him this place.
        if (soldier.m_pSquad &&
            !soldier.m_pSquad->IsPositionValidForMember(&soldier.m_handle, point.m_position))
            DrawDebugSphere(point.m_position + WorldUp, 0.25f, Magenta, true);
        if (const NPC* const owner = NPC::Find(point.m_reservedBy))
            DrawDebugLine(point.m_position, owner->GetPosition(), Yellow);
    }
}
}

void Soldier::DebugDraw()
{
    const NpcSwitches& switches = g_npcSwitches;
    if (switches.m_showPaths)
    {
        DrawLabels(*this);
        DrawRoute(*this);
    }
    // Paths are drawn before this test, so the selection does not narrow them. -1 selects
    // everybody; with 7 selected, a soldier whose m_uniqueId is 3 draws his path and returns here.
    // The number is the one that PrintActions shows as Index.
    if (switches.m_selectedIndex != -1 && switches.m_selectedIndex != m_uniqueId)
        return;
    if (switches.m_showSenses)
        DrawSenses(*this);
    if (switches.m_showActions)
        PrintActions(*this);
    if (switches.m_showShots)
        DrawShots(*this);
    if (switches.m_showCover)
        DrawCover(*this);
}
