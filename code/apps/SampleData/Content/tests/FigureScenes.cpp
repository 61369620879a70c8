#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/tests/Figure.h"
#include "SampleData/Content/Soldiers.h"
#include "tests/scene/SceneTest.h"

#include <map>
#include <set>
#include <string>

namespace
{
// Plays a figure's layer set as its code does, and hears its events.
class Puppet : public Figure
{
public:
    Puppet(const char* figure, const char* layers, const std::vector<const char*>& events) : Figure(figure)
    {
        m_pObject->BindAnimLayers(layers, nullptr);
        for (const char* event : events)
            m_pObject->m_pCommonInfo->AddEventCallback(
                event, [](void* count, const char*, const char*) { ++*static_cast<int*>(count); },
                &m_heard[event]);
    }

    void Raise(const char* param)
    {
        if (param && std::string(param).ends_with("Weight"))
            m_pObject->SetParamValue(m_pObject->GetParamIndex(param), 1);
        else if (param)
            m_pObject->SetParamFlag(param);
    }

    std::map<std::string, int> m_heard;
};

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

class SoldierFigureScene : public SceneTest
{
protected:
    void EnterYard()
    {
        m_yard.Floor(20, 20);
        DefineSoldier(m_yard.m_pack, m_yard.m_level, "Soldier", "Cover");
        Enter(m_yard);
    }

    Location m_yard;
};
}

// A name that is missing is silently skipped by his code: he would stand still, or wait for ever.
TEST_F(SoldierFigureScene, HisAnimationsHaveAllThatHisCodeNames)
{
    const struct
    {
        const char* m_pLayer;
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
    const Puppet soldier("soldier/Cover", "soldier/layers", {});
    for (const auto& layer : layers)
    {
        const int index = soldier->GetLayerIndex(layer.m_pLayer);
        EXPECT_GE(index, 0) << layer.m_pLayer;
        for (const char* state : layer.m_states)
            EXPECT_GE(soldier->GetStateIndex(index, state), 0) << layer.m_pLayer << ": " << state;
    }
    for (const char* param : Params)
        EXPECT_GE(soldier->GetParamIndex(param), 0) << param;
    for (const char* event : Events)
        EXPECT_GE(soldier->m_pCommonInfo->m_pInfo->m_eventNames.Find(event), 0) << event;
}

// His states wait for these without limit. Each is asked for twice, the first time only until another has cut
// it short.
TEST_F(SoldierFigureScene, WhateverHeWaitsForComes)
{
    const struct
    {
        const char* m_pEvent;
        const char* m_pRequest;            // of the first layer; null: only flags
        std::vector<const char*> m_params; // held until the event has come
        const char* m_pLayer = nullptr;    // of the request
        std::vector<const char*> m_before = {};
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
        Puppet soldier("soldier/Cover", "soldier/layers", { std::begin(Events), std::end(Events) });
        const int layer = c.m_pLayer ? soldier->GetLayerIndex(c.m_pLayer) : -1;
        const auto play = [&](float seconds)
        {
            soldier.m_heard[c.m_pEvent] = 0;
            bool isAccepted = !c.m_pRequest;
            return RunUntil(
                [&]
                {
                    isAccepted = isAccepted || soldier->RequestState(layer, c.m_pRequest, 200, 0);
                    for (const char* param : c.m_params)
                        soldier.Raise(param);
                    return soldier.m_heard[c.m_pEvent] > 0;
                },
                seconds);
        };
        Run(0.1f);
        play(0.25f);
        soldier->RequestState(-1, "ko_small_front", 200, 0);
        Run(0.4f);
        for (int frame = 0; frame < 100; ++frame)
        {
            soldier.Raise("bGetUpFromKO");
            Step();
        }
        EXPECT_TRUE(play(7)) << c.m_pEvent << " after " << (c.m_pRequest ? c.m_pRequest : c.m_params[0]);
    }
}
