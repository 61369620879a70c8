/*
 * Takes destructible covers through their stages by hits, events, animations and direct calls, and
 * checks what each stage leaves in the world. A cover is set up as a list of stages, each with a
 * rule that says when it ends; the scene then sends hits or events and compares m_currentStage
 * with the expected stage. Covers built by AddCover have nothing to see and test the rules alone,
 * while the breakable wall also has a body, a sound, a place on the grid and a sheen. Time has to
 * pass between cause and check in many places, because stages may end with a delay.
 */
#include "Entity/DestructableCover.h"
#include "Entity/tests/PropSceneTest.h"
#include "MissionMgr/Mission.h"
#include "Region/EventRecord.h"
#include "RenderMgr/RenderMgrModel.h"

#include <cmath>
#include <vector>

namespace
{
class BreakingCoverScene : public PropSceneTest
{
protected:
    // Builds the key of a setting that belongs to a stage, or to an event within a stage. The path
    // ends at the first -1, so with no event given it holds the stage alone: Item("HitCount", 3)
    // has the path 3, and Item("Event", 2, 1) has 2, 1.
    static NameKey Item(const char* key, int stage, int event = -1)
    {
        const int path[] = { stage, event, -1 };
        return NameKey::MakeIndexed(key, path);
    }

    // With a stage for each rule, and nothing to see.
    LevelData::Node& AddCover(const char* name, const std::vector<const char*>& rules)
    {
        LevelData::Node& node = m_yard.Entity(name, "DestructableCover");
        // Without these three a cover does not appear at all, as "Absent" shows in a later scene.
        node.Set("EasyActive", true).Set("MediumActive", true).Set("HardActive", true);
        for (int stage = 0; stage < std::ssize(rules); ++stage)
            node.Set(Item("StaticMesh", stage), true).Set(Item("StepToNextStage", stage), rules[stage]);
        return node;
    }

    void AddWallWithSheen(const char* when, int stages, float seconds)
    {
        AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Wall", {})
            .Set("ApplySheen", when)
            .Set("SheenStageCount", stages)
            .Set("SheenColour", -1)
            .Set("SheenShininess", 4.0f)
            .Set("SheenDisplayTime", seconds);
    }

    static int GetStage(const char* name) { return Find<DestructableCover>(name)->m_currentStage; }

    // Plots a way from one side of the wall to the other and returns how far it strays from the
    // straight line x = 0. A large value means a detour and a value near 0 a way straight through.
    // A failed plot could also give 0, hence the check on its result.
    static float MeasureRoute()
    {
        Vec3 from = { 0, 0, -3 };
        Vec3 to = { 0, 0, 3 };
        NavData* const grid = NavMgr::FindNavDataAt(CELL_ANY, from, 1);
        NavPointList points;
        points.Init("Route", HEAP_MAIN, 64);
        EXPECT_TRUE(grid->PlotLocalRoute(&points, from, to, nullptr));
        float widest = 0;
        for (int i = 0; i < points.GetCount(); ++i)
            widest = std::max(widest, std::fabs(points[i].x));
        // The points are on the main heap and are given back here, after the widest value has been
        // taken.
        points.Reset();
        return widest;
    }
};
}

TEST_F(BreakingCoverScene, TheWayLeadsRoundAWallUntilShotsBreakIt)
{
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Wall", {});
    AddGrid();
    EnterYard({ 2, 2, -4 }, { 0, 0.5f, 0 });
    // The counter is static, so what earlier scenes added has to be cleared before this one
    // counts.
    DestructableCover::HitStageCount = 0;
    Settle();

    for (int stage = 0; stage < 2; ++stage)
    {
        TakePicture("wall in stage " + std::to_string(stage));
        for (int shot = 0; shot < 3; ++shot)
        {
            // The stage is checked before each shot, so the first two shots must not end it and
            // the third must, or the next round would start in the wrong stage.
            EXPECT_EQ(GetStage("Wall"), stage);
            EXPECT_GT(MeasureRoute(), 1.5f);
            Shoot({ 0, 0.5f, -3 }, { 0, 0.5f, 3 });
        }
        Run(0.25f);
        TakePicture("wall breaking " + std::to_string(stage));
        // Lets the collapse finish before the next stage is shot at.
        Run(2);
    }
    TakePicture("wall in stage 2");
    EXPECT_FALSE(IsBlocked({ 0, 0.5f, -3 }, { 0, 0.5f, 3 }) ||
                 Find<DestructableCover>("Wall")->m_usefulCover);
    EXPECT_LT(MeasureRoute(), 0.6f);
    EXPECT_EQ(CountHeard("Play_Collapse"), 2);
    EXPECT_EQ(DestructableCover::HitStageCount, 2);
}

TEST_F(BreakingCoverScene, EachRuleEndsItsStage)
{
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 9 });
    DefineEffect(m_yard.m_level, "Bang", "blast", true);
    // Four rules make stages 0 to 3. Stage 4 is added by hand below, because it shows an animated
    // skin in place of a static mesh and ends with the animation.
    AddCover("Cover", { "AfterHits", "HealthLessThan", "OnEvent", "AfterHitsOrEvent" })
        .Set("Health", 30)
        .Set("WaitForVFXToFinished", true)
        .Set(Item("HitCount", 0), 1)
        .Set(Item("SpellType", 0), "EnemySpells")
        .Set(Item("SpecificSpell", 0), "Ignivex")
        .Set(Item("Health", 1), 10)
        .Set(Item("TargetingStyle", 1), "ShowAsEnemy")
        .Set(Item("PostVFXDelay", 2), 1.0f)
        .Set(Item("HitCount", 3), 5)
        .Set(Item("StaticMesh", 4), false)
        .SetText(Item("SkinMesh", 4), "props/gate")
        .SetText(Item("AnimatedGFF", 4), "props/gate/OpenIn")
        .Set(Item("StepToNextStage", 4), "WhenAnimationFinishes")
        .Set(Item("ExitVFX", 4), "Bang");
    m_yard.Entity("Absent", "DestructableCover");
    EnterYard();
    EXPECT_FALSE(Exists("Absent"));
    DestructableCover& cover = *Find<DestructableCover>("Cover");

    HitMessage enemy = MakeHit();
    enemy.m_senderSide = TargetCategory::Evil;
    // Stage 0 wants Ignivex from an enemy. The first hit has the wrong spell and the second the
    // wrong sender, so neither counts; the third fits both and ends the stage.
    Send("Cover", enemy);
    Send("Cover", MakeHit(SPELL_IGNIVEX));
    EXPECT_EQ(cover.m_currentStage, 0);
    enemy.m_spellType = SPELL_IGNIVEX;
    Send("Cover", enemy);

    Send("Cover", MakeHit());
    // Of the 30 health 10 are left, which is not less than the limit of 10, so stage 1 goes on.
    // The next hit ends it, and the cover is no target any more.
    EXPECT_EQ(TargetMgr::GetTargetHealth(&cover.m_handle), 10);
    Send("Cover", MakeHit());
    EXPECT_FALSE(TargetMgr::FindTarget(&cover.m_handle));

    cover.HandleEvent("Break");
    // The delay of stage 2 is one second: after 0.9 it still holds, and after 1.4 in all the next
    // stage has begun.
    Run(0.9f);
    EXPECT_EQ(cover.m_currentStage, 2);
    Run(0.5f);
    EXPECT_EQ(cover.m_currentStage, 3);

    // Stage 3 would need five hits, but its rule accepts an event instead.
    cover.HandleEvent("Break");
    Run(0.8f);
    EXPECT_EQ(cover.m_currentStage, 4);
    Run(0.6f);
    ASSERT_TRUE(Exists("Cover"));
    // The animation is over, but the cover stays until its exit effect has finished. The reference
    // is still valid here; the last check looks the cover up by name, since it is gone by then.
    EXPECT_EQ(cover.m_stepMode, COVER_STEP_ENDED);
    EXPECT_TRUE(RunUntil([] { return !Exists("Cover"); }, 4));
}

TEST_F(BreakingCoverScene, HowAStageEndsDecidesWhichOfItsEventsFire)
{
    // Each row is one stage. With a hit-only event, a hit fires that one alone and an event fires
    // the plain one alone; if both arrive, the hit decides. Without the restriction both fire,
    // whatever ended the stage.
    const struct
    {
        bool m_hasHitOnly;
        bool m_isHit;
        bool m_getsEvent;
        bool m_fires[2]; // the plain event, and the one that may be for hits only
    } stages[] = {
        { true, true, false, { false, true } }, { true, false, true, { true, false } },
        { true, true, true, { false, true } },  { false, true, false, { true, true } },
        { false, false, true, { true, true } },
    };
    const char* const sounds[] = { "Play_Door", "Play_Gate" };
    // The plus sign turns the literal into a pointer, so that the vector is deduced as one of
    // const char*, which AddCover takes.
    LevelData::Node& node = AddCover("Cover", std::vector(DestructableCover::MaxStages, +"AfterHitsOrEvent"));
    for (int stage = 0; stage < DestructableCover::MaxStages; ++stage)
        node.Set(Item("HitCount", stage), 1);
    for (int stage = 0; stage < std::ssize(stages); ++stage)
    {
        for (const int event : { 0, 1 })
            node.Set(Item("Event", stage, event), "PlaySFX")
                .Set(Item("SFXName", stage, event), sounds[event]);
        node.Set(Item("HitTriggeredOnly", stage, 1), stages[stage].m_hasHitOnly);
    }
    EnterYard();
    DestructableCover& cover = *Find<DestructableCover>("Cover");

    for (int stage = 0; stage < std::ssize(stages); ++stage)
    {
        ClearSounds();
        if (const HitMessage hit = MakeHit(); stages[stage].m_isHit)
            EventSys::Send(&cover.m_handle, &hit);
        // In the row with both, the event arrives a step after the hit, while the stage is already
        // ending. It must move the cover on by one stage in all, not two.
        Step();
        if (stages[stage].m_getsEvent)
            cover.HandleEvent("Break");
        Step(3);
        EXPECT_EQ(cover.m_currentStage, stage + 1);
        // The flag is compared with a count, so true means heard exactly once and false not at
        // all.
        for (const int event : { 0, 1 })
            EXPECT_EQ(CountHeard(sounds[event]), stages[stage].m_fires[event]) << stage << ", " << event;
    }
}

// The first event of stages 0 and 2 asks the mission, and the mission's answer changes or removes
// the very cover that is still working through its events.
TEST_F(BreakingCoverScene, AnEventOfItsOwnMaySendItOnOrEndIt)
{
    LevelData::Node& node = AddCover("Cover", { "OnEvent", "Never", "OnEvent", "Never" });
    for (const int stage : { 0, 2 })
        node.Set(Item("Event", stage, 0), "MissionTriggerTimeline")
            .Set(Item("Event", stage, 1), "PlaySFX")
            .Set(Item("SFXName", stage, 1), "Play_Gate");
    EnterYard();
    // Static, so that whatever the registration keeps of these two remains valid after the scene
    // has returned.
    static MissionRecord mission;
    static const MissionScript script = { "Wrecker" };
    const auto answer = [](void*, const EventRecord& query)
    {
        if (query.m_action != "MissionTriggerTimeline")
            return false;
        // In stage 0 the answer jumps past stage 1 to stage 2; when asked again there, it removes
        // the cover.
        if (GetStage("Cover") == 0)
            Find<DestructableCover>("Cover")->GoToStage(2);
        else
            KillEntity(false, "Cover");
        return true;
    };
    GameDB::TerminateMissions();
    mission.Register(script, { .m_pfnQuery = answer });

    Find<DestructableCover>("Cover")->HandleEvent("Break");
    Step(2);
    // Exactly 2: the jump has to stand, and the step that was already under way must not be added
    // to it.
    ASSERT_EQ(GetStage("Cover"), 2);
    Find<DestructableCover>("Cover")->HandleEvent("Break");
    Step(2);
    EXPECT_FALSE(Exists("Cover"));
    // Both stages have this sound as their second event, yet it may be heard just once.
    EXPECT_EQ(CountHeard("Play_Gate"), 1);
}

TEST_F(BreakingCoverScene, HitsArePassedOnToWhatExists)
{
    AddCover("Front", { "AfterHits", "Never" })
        .Set(Item("HitCount", 0), 4)
        .Set("ForwardSpellImpacts", true)
        .SetItems("Connected", { "Gone", "B", "Lost" });
    AddCover("B", { "AfterHits", "Never" })
        .Set(Item("HitCount", 0), 4)
        .Set("ForwardSpellImpacts", true)
        .SetItems("Connected", { "B" });
    EnterYard();
    for (int hit = 1; hit <= 4; ++hit)
    {
        Send("Front", MakeHit());
        // The division gives 0 for hits 1 to 3 and 1 for hit 4. B has to change with the same hit,
        // so it must count a passed hit once, although it is connected to itself.
        EXPECT_EQ(GetStage("Front"), hit / 4);
        Step(); // its turn in the frame may have been the earlier one
        EXPECT_EQ(GetStage("B"), hit / 4);
    }
}

TEST_F(BreakingCoverScene, OneThatWasMovedLeavesNothingBehind)
{
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Wall", {}).Set("IsEmitter", 1);
    EnterYard();
    DestructableCover& wall = *Find<DestructableCover>("Wall");
    const auto isAt = [](float x) { return IsBlocked({ x, 0.5f, -3 }, { x, 0.5f, 3 }); };
    wall.SetTransform(At({ 9, 0, 0 }));
    // There is no such stage, and the wall must stay as it is, blocking at its new place and not
    // at the old one.
    wall.GoToStage(-1);
    EXPECT_TRUE(isAt(9) && !isAt(0));
    wall.GoToStage(1);
    EXPECT_TRUE(isAt(9) && !isAt(0));
    EXPECT_NEAR(wall.GetStageCentre(1).x, 9, 0.2f);
    wall.GoToStage(0); // seen again, but without its body
    EXPECT_FALSE(isAt(9) || isAt(0));
    // Stages reached by a direct call come without the sound of a collapse.
    EXPECT_FALSE(WasHeard("Play_Collapse"));

    wall.End();
    Step();
    EXPECT_FALSE(Exists("Wall"));
}

TEST_F(BreakingCoverScene, TheSheenRunsOnceAndIsSharedByTheFirstStages)
{
    AddWallWithSheen("OnEvent", 2, 0.5f);
    EnterYard();
    DestructableCover& wall = *Find<DestructableCover>("Wall");
    const GfxSheenHandle sheen = wall.m_stages[0].m_pModel->m_sheen;
    // With a stage count of 2, stages 0 and 1 hold the same handle, and stage 2 has none, which
    // reads as -1.
    EXPECT_EQ(wall.m_stages[1].m_pModel->m_sheen, sheen);
    EXPECT_EQ(wall.m_stages[2].m_pModel->m_sheen, -1);
    for (const bool isFirst : { true, false })
    {
        wall.HandleEvent("FCAHighlight");
        EXPECT_EQ(GfxSheen::IsActive(sheen), isFirst);
        // Outlasts the 0.5 seconds of the sheen, so the second event finds it finished and must
        // not start it again.
        Run(2);
    }
    // The highlight event has to be used up and not kept waiting as one that could end a stage.
    EXPECT_FALSE(wall.m_eventPending);
}

TEST_F(BreakingCoverScene, AnAutomaticSheenWaitsUntilItIsSeenFromNearby)
{
    AddWallWithSheen("Automatic", 1, 2.0f);
    EnterYard({ 0, 1, -7 });
    const GfxSheenHandle sheen = Find<DestructableCover>("Wall")->m_stages[0].m_pModel->m_sheen;
    const struct
    {
        float m_camera;
        float m_target;
        bool m_starts;
    } views[] = { { -5, -9, false }, { -7, 0, false }, { -5, 0, true } };
    // The first view is near but turned away, the second faces the wall from too far, and the
    // third is near and facing it. The one that starts the sheen comes last, because a sheen that
    // is running would spoil the other two.
    ScreenPicture before;
    for (const auto& view : views)
    {
        Look({ 0, 1, view.m_camera }, { 0, 1, view.m_target });
        before = TakePicture("before the sheen");
        Run(0.5f);
        EXPECT_EQ(GfxSheen::IsActive(sheen), view.m_starts) << &view - views;
    }
    // The picture kept from the last round has the same camera, so the difference is the sheen,
    // which lasts 2 seconds and is still running after 0.5.
    EXPECT_GT(TakePicture("sheen").GetDifference(before), 0.005f);
}
