/*
 * Checks that the animation data of a soldier and of a boss has the names that are asked of it,
 * and that playing it brings the events that are waited for. Each test fills the yard, enters it,
 * and then builds puppets, which play a figure's layers and record each event under its name
 * together with its value. The first test only looks names up. The other two ask for a state or
 * raise parameters, and let the scene run until the puppet has heard the event or the time is up,
 * so a missing event ends as a failed check and not as an endless wait.
 */
#include "SampleData/Content/Bosses.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/tests/Puppet.h"
#include "tests/scene/SceneTest.h"

#include <string>
#include <vector>

namespace
{
// Only the first test reads this list. GetHit_Start, Cast_End and Petrified_FallOver_Done have no
// case in the second test, so for them the name is checked but not that the event ever comes.
constexpr const char* Events[] = {
    "Dodge_Start",
    "Dodge_End",
    "Aegisca_Active",
    "GetHit_Start",
    "GetHit_End",
    "Disarmis_End",
    "Saxifex_End",
    "Ignivex_End",
    "Dolorix_End",
    "Flitstride_End",
    "Turn_Begin",
    "Turn_End",
    "Cover_Into_Start",
    "Cover_Into_End",
    "Cover_Outof_End",
    "Cover_AimOut_End",
    "Cover_AimReturn_End",
    "Cover_Turn_Begin",
    "Cast_Create",
    "Cast_End",
    "Petrified_FallOver_Done",
    "Petrified_Done",
    "Saxifex_Shock_Start",
    "Saxifex_Shock_End",
    "Generic_Event",
    "FootDown",
    "KO_End",
};

class FigureScene : public SceneTest
{
protected:
    // For the tests with a soldier. The definition goes into the yard's pack and level before the
    // yard is entered; the boss test cannot use this, but keeps the same order with a definition
    // of its own.
    void EnterYard()
    {
        m_yard.Floor(20, 20);
        DefineSoldier(m_yard.m_pack, m_yard.m_level, "Soldier", "Cover");
        Enter(m_yard);
    }

    // A member, so that it outlives EnterYard and lasts as long as the test. Each TEST_F gets a
    // new fixture and with it an empty yard.
    Location m_yard;
};
}

// A name that is missing is silently skipped by his code: he would stand still, or wait for ever.
TEST_F(FigureScene, HisAnimationsHaveAllThatHisCodeNames)
{
    const struct
    {
        const char* m_pLayer;
        // May be empty: then only the layer itself has to exist.
        std::vector<const char*> m_states;
    } layers[] = {
        { "GrimcloakLocoMoveTree",
          { "Idle",
            "GetKOLeft",
            "GetKORight",
            "GetKOForward",
            "GetKOBack",
            "Aegisca_Casting",
            "StandAndShoot",
            "StandAndShootOnSpot",
            "Flitstride",
            "Ignivex_Cast",
            "Ignivex_Signal",
            "Petrified",
            "PetrifiedCrouched",
            "Idle_LowCover",
            "Into_LowCover",
            "Into_HighCover",
            "SaxifexShock",
            "Reseravo_Into",
            "hit_medium_front",
            "hit_medium_back",
            "hit_medium_left",
            "hit_medium_right",
            "ko_small_front",
            "ko_small_back",
            "ko_small_left",
            "ko_small_right",
            "ko_small_front_nogetup",
            "ko_small_back_nogetup",
            "ko_small_left_nogetup",
            "ko_small_right_nogetup",
            "ko_medium_back",
            "ko_medium_front",
            "ko_medium_left",
            "ko_medium_right",
            "ko_large_back",
            "ko_large_left",
            "ko_large_right",
            "ko_large_front",
            "ko_large_spin_back",
            "ko_large_spin_left",
            "ko_large_spin_right",
            "ko_large_spin_front",
            "ko_small_fall",
            "Struggle_Against_Husklings",
            "StealthKO" } },
        { "GcCombatIdleTorpexMoveTree", {} },
        { "GcTorpexArmPoseMoveTree", {} },
        { "GcTorpexAddMoveTree", { "Torpex_01", "Torpex_02", "Torpex_03", "Torpex_04" } },
        { "GrimcloakDolorix", {} },
        { "GrimcloakDisarmisMoveTree", { "Disarmis_Charge", "Disarmis_Charge_Cycle", "Disarmis_Release" } },
        { "GrimcloakSaxifexMoveTree", { "SaxifexSignal" } },
        { "GrimcloakGetHitMoveTree",
          { "hit_small_front", "hit_small_back", "hit_small_left", "hit_small_right", "hit_push_front",
            "hit_push_back", "hit_push_left", "hit_push_right" } },
        { "GrimcloakInvestigatingMoveTree", {} },
        { "GrimcloakHandMoveTree", {} },
        { "GrimcloakCastMoveTree",
          { "Stand_01", "Walk", "Walk_Left_45", "Walk_Left_90", "Walk_Right_45", "Walk_Right_90",
            "Walk_180" } },
        { "GrimcloakCastCoverMoveTree", { "LowCover_Shoot", "HighCover_Shoot" } },
        { "GcHeadTrackingMoveTree", { "HeadTracking" } },
    };
    // Layer weights, other values and flags stand together here, since all are found by the same
    // lookup. The difference matters only to Puppet::Raise, which sets a name that ends in
    // "Weight" to 1 and treats any other as a flag.
    constexpr const char* Params[] = { "Banking",
                                       "Speed",
                                       "Strafe_Angle",
                                       "StrafePose",
                                       "TorpexLoco",
                                       "TorpexTiredness",
                                       "AimDir_LR",
                                       "AimDir_DU",
                                       "LocoLayerWeight",
                                       "CombatIdleTorpexLayerWeight",
                                       "TorpexArmPoseLayerWeight",
                                       "TorpexAddLayerWeight",
                                       "DolorixLayerWeight",
                                       "DisarmisLayerWeight",
                                       "SaxifexLayerWeight",
                                       "HovrinLayerWeight",
                                       "GetHitLayerWeight",
                                       "HandLayerWeight",
                                       "CastLayerWeight",
                                       "CastCoverLayerWeight",
                                       "RelaxedStrafe",
                                       "CoverFacing_LeftRight",
                                       "StaggeredTurn",
                                       "bRunAndCast",
                                       "SpecialRelaxReadyBlend",
                                       "bDisarmisRelease",
                                       "bIdle",
                                       "bJogging",
                                       "bSprinting",
                                       "bRunUnderFire",
                                       "bStrafing",
                                       "bRollLeft",
                                       "bRollForward",
                                       "bRollRight",
                                       "bAegiscaHit",
                                       "bReadyIdle",
                                       "bHovrinOutof",
                                       "bTorpexReady",
                                       "bTorpex01",
                                       "bTorpex02",
                                       "bTorpex03",
                                       "bTorpex04",
                                       "bSaxifexCast",
                                       "bIgnivexCast",
                                       "bGetUpFromKO",
                                       "bFlitstride",
                                       "bLowCoverAimOut",
                                       "bLowCoverAimReturn",
                                       "bLowCoverOutOf",
                                       "bLowCoverLeftToRight",
                                       "bLowCoverRightToLeft",
                                       "bHighCoverAimOut",
                                       "bHighCoverAimReturn",
                                       "bPetrifiedFallOver",
                                       "bCastIdle",
                                       "bCastWalking",
                                       "bCastWalking_180",
                                       "bCastWalkingLeft_90",
                                       "bCastWalkingRight_90",
                                       "bCastWalkingLeft_45",
                                       "bCastWalkingRight_45",
                                       "bGetHitFront",
                                       "bGetHitBack",
                                       "bGetHitLeft",
                                       "bGetHitRight",
                                       "bReseravoOutof",
                                       "bCancelIgnivex",
                                       "Turn_LeftRight",
                                       "bTurnOnSpot",
                                       "bKOBounce",
                                       "HeadTrackingLayerWeight",
                                       "HeadTrk_LeftRight",
                                       "HeadTrk_UpDown" };
    EnterYard();
    // One const puppet is enough, because nothing is played here: all the checks below are
    // lookups.
    const Puppet soldier("soldier/Cover", "soldier/layers");
    for (const auto& layer : layers)
    {
        // The state lookups need this index, as a state is searched for within its layer. The
        // checks are EXPECT and not ASSERT, so a failure does not end the test, and one run
        // reports all the names that are missing.
        const int index = soldier->GetLayerIndex(layer.m_pLayer);
        EXPECT_GE(index, 0) << layer.m_pLayer;
        // The message names both, for example "GrimcloakSaxifexMoveTree: SaxifexSignal", since the
        // state alone would not tell which layer lacks it.
        for (const char* state : layer.m_states)
            EXPECT_GE(soldier->GetStateIndex(index, state), 0) << layer.m_pLayer << ": " << state;
    }
    for (const char* param : Params)
        EXPECT_GE(soldier->GetParamIndex(param), 0) << param;
    // This is the table from which Puppet takes the names for its callbacks. An event that is not
    // in it gets no callback, so HasHeard would stay false for it however long a test ran.
    for (const char* event : Events)
        EXPECT_GE(soldier->m_pCommonInfo->m_pInfo->m_eventNames.Find(event), 0) << event;
}

// His states wait for these without limit. Each is asked for twice, the first time only until another has cut
// it short.
TEST_F(FigureScene, WhateverHeWaitsForComes)
{
    // Each row is one way to bring about one event. An event has several rows where several
    // actions must send it: Cast_Create has six, four by layer weights and two by requested
    // states.
    const struct
    {
        const char* m_pEvent;
        const char* m_pRequest;            // of the first layer; null: only flags
        // A row without a request needs at least one of these, as nothing else would start the
        // action, and the failure message reads the first one.
        std::vector<const char*> m_params; // held until the event has come
        // Null becomes layer -1 below. The one row that names a layer also raises that layer's
        // weight.
        const char* m_pLayer = nullptr;    // of the request
    } cases[] = {
        { "Flitstride_End", nullptr, { "bFlitstride" } },
        { "Aegisca_Active", "Aegisca_Casting", {} },
        { "GetHit_End", "hit_medium_left", {} },
        { "GetHit_End", "hit_small_back", { "GetHitLayerWeight" }, "GrimcloakGetHitMoveTree" },
        { "Turn_Begin", nullptr, { "bTurnOnSpot" } },
        { "Turn_End", nullptr, { "bTurnOnSpot" } },
        { "Cast_Create", nullptr, { "TorpexAddLayerWeight", "bTorpex02" } },
        { "Cast_Create", nullptr, { "DolorixLayerWeight" } },
        { "Cast_Create", nullptr, { "DisarmisLayerWeight" } },
        { "Cast_Create", nullptr, { "SaxifexLayerWeight", "bSaxifexCast" } },
        { "Cast_Create", "Ignivex_Cast", {} },
        { "Cast_Create", "Reseravo_Into", {} },
        { "Disarmis_End", nullptr, { "DisarmisLayerWeight" } },
        { "Dolorix_End", nullptr, { "DolorixLayerWeight" } },
        { "Saxifex_End", nullptr, { "SaxifexLayerWeight", "bSaxifexCast" } },
        { "Saxifex_End", nullptr, { "SaxifexLayerWeight" } }, // the shot was never cast
        { "Ignivex_End", "Ignivex_Cast", {} },
        { "Saxifex_Shock_Start", "SaxifexShock", {} },
        { "Saxifex_Shock_End", "SaxifexShock", {} },
        { "Cover_Into_Start", "Into_LowCover", {} },
        { "Cover_Into_End", "Into_HighCover", {} },
        { "Cover_AimOut_End", "Into_LowCover", { "bLowCoverAimOut" } },
        { "Cover_AimReturn_End", "Into_LowCover", { "bLowCoverAimReturn" } },
        { "Cover_AimOut_End", "Into_HighCover", { "bHighCoverAimOut" } },
        { "Cover_AimReturn_End", "Into_HighCover", { "bHighCoverAimReturn" } },
        { "Cover_Turn_Begin", "Into_LowCover", { "bLowCoverLeftToRight" } },
        { "Cover_Outof_End", "Into_LowCover", { "bLowCoverOutOf" } },
        { "Dodge_Start", nullptr, { "bRollLeft" } },
        { "Dodge_End", nullptr, { "bRollRight" } },
        { "Generic_Event", "Wave", {} },
        { "FootDown", nullptr, { "bJogging" } },
        { "KO_End", "ko_large_back", { "bGetUpFromKO" } },
        { "Petrified_Done", "Petrified", {} },
    };
    EnterYard();
    for (const auto& c : cases)
    {
        // A new puppet for each row, so that no state, flag or recorded event of one row can help
        // or hinder the next.
        Puppet soldier("soldier/Cover", "soldier/layers");
        const int layer = c.m_pLayer ? soldier->GetLayerIndex(c.m_pLayer) : -1;
        // Plays the row's action once and tells whether its event came within the time. It is
        // called twice, and the captures are references, so both calls work on the same puppet.
        const auto play = [&](float seconds)
        {
            // Without this, an event that was heard in the first, short attempt would satisfy the
            // second at once.
            soldier.Forget();
            // Rows without a request count as accepted from the start, so the null name never
            // reaches RequestState.
            bool isAccepted = !c.m_pRequest;
            return RunUntil(
                [&]
                {
                    // A refused request is made again at the next evaluation. Once it is accepted,
                    // the || skips the call, so the state is not requested again while the event
                    // is awaited.
                    isAccepted = isAccepted || soldier->RequestState(layer, c.m_pRequest, 200, 0);
                    // Raised at each evaluation and not just once, which is how a parameter is
                    // held for the whole wait.
                    for (const char* param : c.m_params)
                        soldier.Raise(param);
                    // Asked without a value, so the event counts whatever value it carries: Hear
                    // stores an empty string beside each value.
                    return soldier.HasHeard(c.m_pEvent);
                },
                seconds);
        };
        Run(0.1f);
        // The result is dropped on purpose. This attempt is only there to be interrupted, and
        // whether its event comes in a quarter of a second does not matter.
        play(0.25f);
        // The knockdown is requested on layer -1, as are the rows without a layer of their own, so
        // it cuts into whatever the first attempt has started.
        soldier->RequestState(-1, "ko_small_front", 200, 0);
        Run(0.4f);
        // Run would not raise the flag, so the steps are made singly, with the flag raised before
        // each. After these 100 steps the row's action is tried again.
        for (int frame = 0; frame < 100; ++frame)
        {
            soldier.Raise("bGetUpFromKO");
            Step();
        }
        // This is the attempt that counts. The message gives the request or, without one, the
        // first parameter: the first row would read "Flitstride_End after bFlitstride", the second
        // "Aegisca_Active after Aegisca_Casting".
        EXPECT_TRUE(play(7)) << c.m_pEvent << " after " << (c.m_pRequest ? c.m_pRequest : c.m_params[0]);
    }
}

// A state that is missing, or an event that does not come, holds a fight for good. Each is asked for again in
// the very frame in which its event has come.
TEST_F(FigureScene, ABossSendsTheEventsThatHisModesWaitFor)
{
    // A row stands for as many runs as it has states, each with a boss of its own. A state may be
    // in several rows if it must send several events, as SpellCastStart is for CastFinished,
    // Create and Release.
    const struct
    {
        // Not the name of an event, as in the soldier's cases, but the value that a Generic_Event
        // carries.
        const char* m_pEvent;
        const char* m_pLayer;
        std::vector<const char*> m_states;
        // Null is allowed, as Raise ignores it. AbsorbLayerWeight is no flag in spite of the
        // field's name: its ending makes Raise set it to 1.
        const char* m_pFlag = nullptr; // raised until then
    } cases[] = {
        { "CastFinished",
          "MotionMoveTree",
          { "SpellCastStart",
            "SpellCast1Start",
            "SpellCast2Start",
            "SpellCast3Start",
            "SpellCastMultiple1",
            "SpellCastMultiple2",
            "SpreadAttackStart",
            "DolorixAttackStart",
            "DolorixAttackStart2",
            "MortarStart",
            "PotionThrowStart",
            "WalkSpellCast",
            "RunningCast",
            "Torpex",
            "Dolorix",
            "DolorixMaxima",
            "Ignivex",
            "Potion",
            "ThrowPlayerBack",
            "ThrowPlayerBackFast",
            "AbsorbFireBack" } },
        { "CastFinished",
          "MotionMoveTree",
          { "IntoCast", "IntoWalkingCast", "AttackPlayerFast", "IntoBlock", "IntoRepel" },
          "bStopCycle" },
        { "CastFinished", "SpellCastMoveTree", { "IntoCast", "Repel" } },
        { "CastFinished", "SpellCastMoveTree", { "IntoAegiscaCast" }, "bStopChargeCycle" },
        { "CycleFinished",
          "MotionMoveTree",
          { "Taunt1", "Taunt2", "Taunt3", "TauntKiss", "TauntLaugh", "RecoverCycle", "GetHit", "GetHitBig",
            "SideStepLeft", "SideStepLeftBig", "SideStepRight", "SideStepRightBig", "StrafeLeft",
            "StrafeRight", "Deflect", "AbsorbShots", "FallDownStart" } },
        { "CycleFinished",
          "MotionMoveTree",
          { "Taunt1", "FallDownCycle", "FallDownStart", "Idle" },
          "bStopCycle" },
        { "CycleFinished", "AbsorbMoveTree", { "AbsorbFullyLoaded" }, "AbsorbLayerWeight" },
        { "FlitstrideFinished", "MotionMoveTree", { "FlitstrideOut", "FlitstrideIn" } },
        { "HitFinished", "MotionMoveTree", { "DisarmisHit" } },
        { "TauntFinished", "MotionMoveTree", { "Taunt" } },
        { "WandFlick", "MotionMoveTree", { "Wand_Duel" }, "bFlick" },
        { "Create", "MotionMoveTree", { "SpellCastStart", "IntoBlock", "IntoRepel" } },
        { "Release", "MotionMoveTree", { "SpellCastStart", "Ignivex" } },
        { "CreateAndRelease", "MotionMoveTree", { "IntoCast", "Torpex", "SpreadAttackStart" } },
    };
    m_yard.Floor(20, 20);
    DefineBoss(m_yard.m_pack, m_yard.m_level, "Gorvath");
    Enter(m_yard);
    for (const auto& c : cases)
        for (const char* state : c.m_states)
        {
            Puppet boss("boss/Gorvath", "villain/layers");
            const int layer = boss->GetLayerIndex(c.m_pLayer);
            EXPECT_GE(boss->GetStateIndex(layer, state), 0) << state;
            // "CastFinished" gives two rounds, "CreateAndRelease" one. The second round follows
            // the first with no step between them, so the state is asked for again just where its
            // end was reported.
            const int rounds = std::string(c.m_pEvent).ends_with("Finished") ? 2 : 1;
            for (int round = 0; round < rounds; ++round)
            {
                // A refusal is not waited out as with the soldier: the state is forced, so that
                // the round begins with it at once.
                if (!boss->RequestState(layer, state, 500, 0))
                    boss->ForceState(layer, state);
                // In the second round the event of the first is still recorded, and the wait would
                // end before anything was played. It comes after the request, so what was heard up
                // to then does not count either.
                boss.Forget();
                EXPECT_TRUE(RunUntil(
                    [&]
                    {
                        // Raised for all rows, beside the row's own flag, for as long as the event
                        // is awaited.
                        boss.Raise("bIdle");
                        boss.Raise(c.m_pFlag);
                        // The value must match: after a Generic_Event with "Create" the record
                        // holds "" and "Create", so a wait for "CastFinished" goes on.
                        return boss.HasHeard("Generic_Event", c.m_pEvent);
                    },
                    6))
                    << state << ": " << c.m_pEvent << ", round " << round;
            }
        }
    // The states from here on are only looked up; no event is expected of them. One boss serves
    // for all, as none is played.
    const Puppet boss("boss/Gorvath", "villain/layers");
    for (const char* state :
         { "Run", "Flight_Cycle", "Grab", "Death", "Stumble", "StumbleLeft", "StumbleRight" })
        EXPECT_GE(boss->GetStateIndex(0, state), 0) << state;
    EXPECT_GE(boss->GetStateIndex(boss->GetLayerIndex("HandMoveTree"), "Hands"), 0);
    EXPECT_GE(boss->GetStateIndex(boss->GetLayerIndex("HeadMoveTree"), "HeadTracking"), 0);
    EXPECT_GE(boss->GetStateIndex(boss->GetLayerIndex("GetHitMoveTree"), "GetHit"), 0);
}
