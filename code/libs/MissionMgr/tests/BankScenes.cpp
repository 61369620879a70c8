/*
 * Plays two scenes of the first mission in a small level built for the test: a floor, a wall with
 * the hero behind it, and guards from a spawner. Each test adds its guards, regions and locators
 * first and then calls EnterInState, which makes the mission begin at a later state by writing it
 * into the saved data. After that the hero takes cover and the test watches how the guards' type,
 * light and activity change. The level has to be complete before it is entered.
 */
#include "Entity/Spawner2.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "MissionSceneTest.h"
#include "Npc/Grimcloak2.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Spawners.h"
#include "SampleData/Formats/MovieWriter.h"
#include "SampleData/Formats/NavSurvey.h"
#include "ceFrontEnd/GameEventManager.h"

// The guards of the first mission, who come by while the hero hides behind a wall.
class BankScene : public MissionSceneTest
{
protected:
    static constexpr char Mission[] = "mis_01_dezerurizi_pt1";

    BankScene()
    {
        m_bank.Script(Mission).Floor(80, 80).Hero(BehindWall).Wall({ 0, 0, 2.25f }, { 4, 1.1f, 0.5f });
        // The surveyed space reaches to z 35 because the guards start at z 30.
        AddNavigation(m_bank.m_pack, m_bank.m_level, "bank", { { -25, -1, -25 }, { 25, 3, 35 }, BehindWall });
        DefineSoldier(m_bank.m_pack, m_bank.m_level, "Guard");
        for (const char* companion : { "M01_NPC_Tobbin", "M01_NPC_Velmira" })
            AddCompanion(m_bank.m_pack, m_bank.m_level, companion, { -20, 0, -20 });
    }

    // One wave with its guards 3 apart along x: a count of 3 puts them at 0, 3 and 6.
    void AddGuards(const char* spawner, int count)
    {
        SentWave wave;
        for (int i = 0; i < count; ++i)
            wave.m_members.push_back({ "Guard", { 3.0f * i, 0, 30 } });
        AddSpawner(m_bank.m_level, spawner, { wave }).Change("Creation", "OnDemand");
    }
    void AddRegions(std::initializer_list<const char*> names)
    {
        // The regions all lie around the hero's hiding place, so he need not walk to set them off.
        for (const char* name : names)
            AddRegion(m_bank.m_level, name, "Region_None", BehindWall, { 4, 3, 4 });
    }

    // As if he went on there from a checkpoint.
    void EnterInState(std::int32_t state)
    {
        // Captures nothing, because it has to convert to a plain function pointer. The state comes
        // in through the third member of the callbacks below.
        const auto restore = [](void* saved)
        {
            PersistentDataChunk* const chunk =
                MissionMgr::GetMissionChunk(MissionMgr::GetMissionIndex(Mission));
            chunk->SetS32(chunk->AddS32("CurrentState"), *static_cast<std::int32_t*>(saved));
        };
        const MissionSaveCallbacks save = { nullptr, restore, &state };
        MissionMgr::AddSaveCallback(&save);
        Enter(m_bank);
        // The callbacks and the state they point to live on this function's stack, so they must be
        // removed before it returns.
        MissionMgr::RemoveSaveCallback(&save);
    }

    // Null until the spawner has a current wave, so tests wait for a guard before they use him.
    // The index must lie within the wave.
    static Grimcloak2* GetGuard(const char* name, int index)
    {
        const Spawner2* const spawner = Find<Spawner2>(name);
        return spawner && spawner->m_pCurrentWave ? spawner->m_pCurrentWave->GetMember(index)->GetGrimcloak2()
                                                  : nullptr;
    }
    static void Hide()
    {
        GoTo(BehindWall);
        Press(VK_SPACE);
        Run(0.4f);
        // A failure here ends only this helper; the test itself goes on.
        ASSERT_TRUE(Hero().IsInCover());
    }

    static constexpr Vec3 BehindWall = { 0, 0, 1 };
    Location m_bank;
};

TEST_F(BankScene, TheFirstGuardsAppearOnceHeHidesAndFightOnceTheySeeHim)
{
    constexpr char Guards[] = "M01_SPAWN_B_Guard_1";
    AddGuards(Guards, 2);
    AddRegions({ "M01_REG_B_ScriptGuards", "M01_REG_B_StartFirstCover", "M01_REG_B_CloseToCover" });
    EnterInState(5);
    EXPECT_EQ(GetState(), "GR1_STATE_TUTORIAL_FIRST_COVER");
    const auto isActive = [&](int guard)
    { return GetGuard(Guards, guard) && GetGuard(Guards, guard)->m_active; };
    ASSERT_TRUE(RunUntil([&] { return GetGuard(Guards, 0) && GetGuard(Guards, 1); }));
    // A second in which the hero merely stands there, to show that the guards do not become active
    // before he hides.
    Run(1);
    EXPECT_FALSE(isActive(0) || isActive(1));
    Hide();
    EXPECT_TRUE(RunUntil([&] { return isActive(0) && isActive(1); }));
    EXPECT_FALSE(Hero().m_permissions.m_cast);

    GameEventManager::Fire("GuardCartExit", nullptr);
    Run(3);
    // Three seconds after the event the guard still follows the script: it is looking over the
    // wall that makes him fight.
    EXPECT_TRUE(GetGuard(Guards, 0)->IsScripted());
    Hold(MouseButton::Right); // he looks over the wall
    EXPECT_TRUE(RunUntil([&] { return GetGuard(Guards, 0)->m_type == GC2_TYPE_COVER; }, 2));
}

TEST_F(BankScene, TheSearchersFindHimWhenTheFirstHasComeToHisPlace)
{
    constexpr char Guards[] = "M01_SPAWN_C_Guard_1";
    constexpr Vec3 Searched = { 0, 0, 18 };
    AddGuards(Guards, 3);
    AddRegions({ "M01_REG_C_TriggerToWave", "M01_REG_C_AldrenTriggerWave" });
    // All three search places are the same point, so the distance checked below does not depend on
    // which of them the guard is sent to.
    for (const char* place :
         { "M01_LOC_C_GuardSearch_1", "M01_LOC_C_GuardSearch_2", "M01_LOC_C_GuardSearch_3" })
        m_bank.Entity(place, "Locator", Searched);
    FrontEndPackage movies;
    // The scene waits for a movie of this name; one of 0.2 seconds keeps the test short.
    MovieWriter(movies, "M01_EVENT_C_Guard").Length(0.2f);
    movies.Write(m_bank.m_pack, "bank");
    EnterInState(10);
    EXPECT_EQ(GetState(), "GR1_STATE_COVER_COMBAT");
    Hide();
    // Fetches the guard anew at each use, so no pointer is held from one step to the next.
    const auto first = [&] { return GetGuard(Guards, 0); };
    ASSERT_TRUE(RunUntil([&] { return first() && first()->m_wandLight; }));
    Run(2);
    EXPECT_TRUE(first()->IsScripted());
    // He starts at z 30 and has 12 to walk to the searched place, hence the long limit. Only there
    // does he change from scripted to fighting, and his light goes out.
    ASSERT_TRUE(RunUntil([&] { return first()->m_type == GC2_TYPE_COVER; }, 20));
    EXPECT_LT(Distance(first()->GetPosition(), Searched), 1.5f);
    EXPECT_FALSE(first()->m_wandLight);
}
