/*
 * Puts soldiers into a small flat yard with the hero, works on them with hit messages, shots,
 * script-like calls and the passing of time, and checks their state, animation, health, sounds and
 * removal. A scene first describes its level, then enters it, and from there lets frames run
 * between what it does and what it expects. Soldiers are found by name through the fixture's
 * helpers, which also build the hits. Many checks depend on timing, so a change to the length of a
 * reaction or an effect can break a scene whose logic is still right.
 */
#include "AI/SquadMgr.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/GameEffect.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "Nav/GameCoverPoint.h"
#include "Npc/NpcSwitches.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/NavSurvey.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/Machine.h"
#include "tests/scene/SceneTest.h"
#include "tests/support/Recording.h"

#include <algorithm>
#include <map>

namespace
{
// The shared ground of the scenes. The yard is only a description until a test enters it, so
// walls, soldiers and further navigation have to be added before that.
class SoldierScene : public SceneTest
{
protected:
    SoldierScene()
    {
        // The floor is 30 by 30 about the origin, and the navigation box spans the same -15 to 15.
        // The hero stands at z -4, so a dummy at his default place, z 2 and turned by 180 degrees,
        // looks at him from 6 away.
        m_yard.Floor(30, 30).Hero({ 0, 0, -4 });
        AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -15, -1, -15 }, { 15, 3, 15 }, {} });
    }

    // Faces the hero, and takes no notice of him.
    LevelData::Node& AddDummy(const char* name, const Vec3& position = { 0, 0, 2 })
    {
        return AddSoldier(m_yard.m_pack, m_yard.m_level, name, "Debug", position, 180)
            .Set("GrimcloakDebugType", "Dumb");
    }

    // Looks him up anew at each call, so nothing here goes stale when he is removed. Where he may
    // be gone already, the scenes ask Exists first.
    static Soldier& Get(const char* name) { return Soldier::Of(Find<Grimcloak2>(name)); }
    static bool IsSeen(const char* name) { return Get(name).m_pModel->m_visible; }
    static std::string GetMove(const char* name) { return Get(name).m_pAnimObj->GetCurrentStateName(-1); }
    static bool IsIn(const char* name, GC2_STATE state) { return Get(name).GetState() == state; }

    // Builds a blow from the hero: the impulse is the unit vector from the hero to the soldier, so
    // he is thrown away from the hero. The head takes double, so a damage of 30 costs 60 there.
    // Side, flags, mode and hit group keep their defaults; a test that needs others sets them on
    // the result.
    static HitMessage MakeHit(const char* name, float damage, SpellType spell = SPELL_TORPEX)
    {
        const Player& hero = *PlayerMgr::GetCurrentPlayer();
        const Vec3 push = Get(name).GetPosition() - hero.m_worldMatrix.GetTranslation();
        HitMessage hit;
        hit.m_point = Get(name).GetHeadPosition();
        hit.m_impulse = push.Normalized();
        hit.m_bodyDamage = damage;
        hit.m_headDamage = 2 * damage;
        hit.m_duration = 2;
        hit.m_sender = hero.m_handle;
        hit.m_senderType = PLAYER_ON_FOOT;
        hit.m_spellType = spell;
        return hit;
    }
    // Lets one frame pass after the message. Tests that want two blows within the same frame send
    // the first through EventSys themselves.
    static void Hit(const char* name, const HitMessage& hit)
    {
        EventSys::Send(&Get(name).m_handle, &hit);
        Step();
    }
    static void Hit(const char* name, float damage, SpellType spell = SPELL_TORPEX)
    {
        Hit(name, MakeHit(name, damage, spell));
    }

    // A sniper's shot, at so much to the side of his head. Whether it startles him.
    static bool ShootPast(const char* name, float distance)
    {
        // The path runs 0.2 above the middle of his head as well as to the side, so a distance of
        // 0.6 passes at about 0.63 and one of 1.5 at about 1.51. A negative distance passes on his
        // other side.
        const Vec3 goal = Get(name).GetHeadPosition() + Vec3{ distance, 0.2f, 0 };
        // Starts at z -3, just in front of the hero, and points along z. The target therefore has
        // to stand at a greater z than that.
        const Matrix44 place = MakeFrame({ 0, 0, 1 }, { goal.x, goal.y, -3 });
        GDBHandle spell;
        SpellsMgr::CastSaxifex(&spell, SpellsMgr::FindSpellData("Saxifex_Aldren", SPELL_SAXIFEX),
                               { .m_caster = PlayerMgr::GetCurrentPlayer()->m_handle,
                                 .m_casterKind = PLAYER_ON_FOOT,
                                 .m_aim = { &place, &place } });
        SpellsMgr::LaunchSpell(&spell);
        // Gives the shot one second. If he is still in the shock of an earlier shot this is true
        // at once, so callers wait until he is idle before they shoot again.
        return RunUntil([=] { return IsIn(name, GC2_STATE_SAXIFEX_SHOCK); }, 1);
    }

    Location m_yard;
};
}

TEST_F(SoldierScene, HeArrivesDiesAndIsGone)
{
    AddDummy("Lands").Set("FlitstrideType", "Land");
    // This one is to land exactly where the hero stands, which must hold him back for as long as
    // the hero is there.
    AddDummy("Waits", { 0, 0, -4 }).Set("FlitstrideType", "Land");
    Enter(m_yard);
    EXPECT_EQ(g_grimcloakCount, 2);
    // The count is compared with this later, so the test does not depend on what it was at the
    // start.
    const int kills = PlayerMgr::GetCurrentPlayer()->m_killCount;

    // The times below are counted from the moment the effect starts. He is still unseen after 0.2
    // + 0.32 = 0.52 seconds and seen after another 0.12, so he must appear between about 0.52 and
    // 0.64.
    ASSERT_TRUE(RunUntil([] { return IsGameEffectPlaying(Get("Lands").m_arrive.m_effect); }, 0.2f));
    Run(0.2f);
    TakePicture("soldier arrives");
    Run(0.32f);
    EXPECT_FALSE(IsSeen("Lands"));
    Run(0.12f);
    EXPECT_TRUE(IsSeen("Lands"));
    EXPECT_EQ(GetMove("Lands"), "Flitstride");
    TakePicture("soldier lands");
    ASSERT_TRUE(RunUntil([] { return IsIn("Lands", GC2_STATE_IDLE); }, 2));
    // By now the other soldier has landed and gone idle, so this one is held up by the hero and
    // not just slow.
    EXPECT_FALSE(IsSeen("Waits")) << "the hero stands where he is to appear";
    EXPECT_TRUE(IsIn("Waits", GC2_STATE_PRE_FLITSTRIDE));

    // The first hit takes his 100 of health, and the second strikes a man who is already dying.
    // The kill count below must still rise by one, not by two.
    Hit("Lands", 100, SPELL_IGNIVEX);
    Hit("Lands", 100, SPELL_IGNIVEX);
    Step(3);
    EXPECT_TRUE(IsGameEffectPlaying(Get("Lands").m_leave.m_magicEffect));
    Run(0.5f);
    TakePicture("soldier burns");
    Run(0.7f);
    TakePicture("soldier leaves");
    // He vanishes from sight well before his entity is removed, so the two are checked apart:
    // first the model, then up to four seconds for the entity.
    Run(0.2f);
    EXPECT_FALSE(IsSeen("Lands"));
    EXPECT_TRUE(RunUntil([] { return !Exists("Lands"); }, 4));
    EXPECT_EQ(g_grimcloakCount, 1);
    EXPECT_EQ(PlayerMgr::GetCurrentPlayer()->m_killCount, kills + 1);
    // The magic outlasts the soldier who started it, so it gets two more seconds to end.
    Run(2);
    EXPECT_FALSE(Exists("FX_Flitstride_Magic")) << "his effects are gone, too";
}

// He has 100 of health.
TEST_F(SoldierScene, EachHitHasItsReaction)
{
    // The sides as the hit's sender has them. The soldiers of this test belong to the second, so a
    // hit from there is friendly fire.
    constexpr TargetCategory Hero = TargetCategory::Good, Own = TargetCategory::Evil;
    constexpr char Staggers[] = "hit_medium_front", Flies[] = "ko_large_front";
    // What a hit is and what must come of it. A scratch leaves 90 and no reaction, while 60 leaves
    // 40, below half, and he staggers; 30 in the head counts double and does the same. Flags force
    // a reaction even at 90. From his own side a plain spell does nothing at all, but a giant's
    // rock still knocks him over without costing health. At 0 the spell decides how he goes.
    const struct
    {
        const char* m_pWhat;
        float m_damage;
        GC2_STATE m_state;
        std::string m_move;
        float m_health;
        SpellType m_spell = SPELL_TORPEX;
        std::uint32_t m_flags = 0;
        TargetCategory m_side = Hero;
        CollisionGroup m_part = COLLISION_GROUP_LIMB;
    } cases[] = {
        { "a scratch", 10, GC2_STATE_IDLE, "ReadyIdle", 90 },
        { "below half", 60, GC2_STATE_GET_HIT, Staggers, 40 },
        { "in the head", 30, GC2_STATE_GET_HIT, Staggers, 40, SPELL_TORPEX, 0, Hero, COLLISION_GROUP_HEAD },
        { "forced", 10, GC2_STATE_GET_HIT, Staggers, 90, SPELL_TORPEX, SPELL_FLAG_FORCE_REACTION },
        { "knocked down", 10, GC2_STATE_KO, Flies, 90, SPELL_TORPEX, SPELL_FLAG_KNOCK_DOWN },
        { "pushed by a shield", 10, GC2_STATE_GET_HIT, Staggers, 90, SPELL_AEGISCA },
        { "knocked by a shield", 10, GC2_STATE_KO, Flies, 90, SPELL_AEGISCA, SPELL_FLAG_KNOCK_DOWN },
        { "a giant's rock", 50, GC2_STATE_KO, Flies, 100, SPELL_GIANT_ROCK, SPELL_FLAG_KNOCK_DOWN, Own },
        { "his own side", 50, GC2_STATE_IDLE, "Idle", 100, SPELL_TORPEX, 0, Own },
        { "killed", 100, GC2_STATE_KO, "ko_small_front_nogetup", 0 },
        { "killed by Ignivex", 100, GC2_STATE_DISFLITSTRIDE, "ko_large_spin_front", 0, SPELL_IGNIVEX },
        { "turned to stone", 100, GC2_STATE_PETRIFIED, "Petrified", 0, SPELL_SAXIFEX },
    };
    // They share one place, so they are made by hand, one after the other, and not when the level
    // is entered.
    for (const auto& c : cases)
        AddDummy(c.m_pWhat, { 0, 0, 3 }).Change("Creation", "Manual");
    Enter(m_yard);
    for (const auto& c : cases)
    {
        CreateEntity(c.m_pWhat);
        // A moment to settle into his idle state before he is hit.
        Run(0.1f);
        HitMessage hit = MakeHit(c.m_pWhat, c.m_damage, c.m_spell);
        hit.m_flags = c.m_flags;
        hit.m_senderSide = c.m_side;
        hit.m_hitGroup = c.m_part;
        Hit(c.m_pWhat, hit);
        // Long enough for the reaction's animation to be the current one, and short enough that it
        // has not ended.
        Run(0.3f);
        const Soldier& soldier = Get(c.m_pWhat);
        EXPECT_EQ(soldier.GetState(), c.m_state) << c.m_pWhat;
        EXPECT_EQ(soldier.m_health, c.m_health) << c.m_pWhat;
        EXPECT_EQ(GetMove(c.m_pWhat), c.m_move) << c.m_pWhat;
        // The dead must drop out of targeting at once, while their bodies are still there.
        EXPECT_EQ(TargetMgr::IsTargetable(&soldier.m_handle), c.m_health > 0) << c.m_pWhat;

        // Whoever has health left must find his way back to idle, and whoever has none must be
        // removed, both within eight seconds.
        const bool survives = c.m_health > 0;
        EXPECT_TRUE(
            RunUntil([&] { return survives ? IsIn(c.m_pWhat, GC2_STATE_IDLE) : !Exists(c.m_pWhat); }, 8))
            << c.m_pWhat;
        // Clears the place for the next case, even if the check above has failed.
        KillEntity(false, c.m_pWhat);
    }
}

TEST_F(SoldierScene, FriendsRiseAgainAndMenOfStoneTopple)
{
    AddCompanion(m_yard.m_pack, m_yard.m_level, "Tobbin", { -2, 0, 1 }, 180);
    AddDummy("Statue", { 2, 0, 2 });
    Enter(m_yard);
    Run(0.5f);

    EXPECT_EQ(Get("Tobbin").m_pSquad, SquadMgr::GetPlayerSquad());
    EXPECT_FALSE(Get("Statue").m_pSquad);

    // The companion is on the hero's side, so the blow has to come from the other one to hurt him.
    // 1000 is meant to be far more than he has.
    HitMessage blow = MakeHit("Tobbin", 1000, SPELL_SAXIFEX);
    blow.m_senderSide = TargetCategory::Evil;
    Hit("Tobbin", blow);
    HitMessage curse = MakeHit("Statue", 100, SPELL_SAXIFEX);
    // Three times the usual duration of 2, so that the stone lasts through the pictures and the
    // check that he has toppled.
    curse.m_duration = 6;
    Hit("Statue", curse);
    Run(0.3f);
    TakePicture("soldier petrified");
    Run(4);
    TakePicture("soldier toppled");
    // Row 1 of the matrix is his up axis. Its y is 1 while he stands and 0 once he lies flat.
    EXPECT_NEAR(Get("Statue").m_worldMatrix.GetRow(1).y, 0, 0.1f) << "he lies";
    // The same spell that turns an enemy to stone for good leaves a companion merely down, to rise
    // later with full health.
    EXPECT_EQ(Get("Tobbin").m_down.m_reason, KnockOutReason::FriendDown);
    EXPECT_TRUE(RunUntil([] { return !Exists("Statue"); }, 8));
    EXPECT_TRUE(RunUntil([] { return !IsIn("Tobbin", GC2_STATE_KO); }, 8));
    EXPECT_EQ(Get("Tobbin").m_health, Get("Tobbin").m_maxHealth);
}

TEST_F(SoldierScene, AHopTakesHimOverAWallEvenWhenItIsCutShort)
{
    constexpr Vec3 Goal = { 3, 0, 5 };
    AddDummy("Hopper");
    Enter(m_yard);
    Run(0.5f);
    Soldier& soldier = Get("Hopper");
    // Everything a hop takes from him and has to give back: his visible model, his place at the
    // goal, being a target, and the body that queries can find.
    const auto isThere = [&]
    {
        return IsSeen("Hopper") && Distance(soldier.GetPosition(), Goal) < 0.1f &&
               TargetMgr::IsTargetable(&soldier.m_handle) && soldier.m_ko.m_pBody->m_queryEnabled;
    };

    soldier.StartHop(Goal);
    float top = 0;
    int unseen = 0;
    // UpdateHop returns true when the hop is over, and EndHop must still follow. The loop counts
    // the frames in which he cannot be seen and keeps the highest point, as the arc is what
    // carries him over a wall.
    while (!soldier.UpdateHop())
    {
        top = std::max(top, soldier.GetPosition().y);
        unseen += !IsSeen("Hopper");
        Step();
    }
    soldier.EndHop();
    EXPECT_NEAR(top, 3, 0.05f);
    // At 0.02 seconds a frame, 1.6 seconds unseen are 80 frames.
    EXPECT_NEAR(unseen * 0.02f, 1.6f, 0.05f);
    EXPECT_TRUE(isThere());

    // Back to the origin, so that the second hop has a way to go and the goal is not reached
    // before it starts.
    soldier.m_worldMatrix.SetTranslation({});
    soldier.StartHop(Goal);
    // 50 frames are one second, less than the 1.6 he is unseen, so he is still in the middle of
    // it. EndHop alone must then put everything right, the place included.
    for (int frame = 0; frame < 50; ++frame, Step())
        soldier.UpdateHop();
    EXPECT_FALSE(isThere());
    soldier.EndHop();
    EXPECT_TRUE(isThere());
}

TEST_F(SoldierScene, WhoWasSentAwayDoesNotReturn)
{
    AddDummy("Leaver");
    Enter(m_yard);
    Run(0.2f);
    Soldier& soldier = Get("Leaver");
    // Where and how he comes back. The leave in ToReturn mode below ends in an arrival that uses
    // these.
    soldier.m_arrive.m_kind = FlitstrideKind::Land;
    soldier.m_arrive.m_position = { 4, 0, 4 };
    const auto startTeleport = [&]
    {
        soldier.m_leave.m_mode = DisflitstrideMode::ToReturn;
        soldier.SetState(GC2_STATE_DISFLITSTRIDE);
    };
    // First the plain case: he leaves, comes back through the arrival state and is idle at the new
    // place.
    startTeleport();
    ASSERT_TRUE(RunUntil([&] { return soldier.GetState() == GC2_STATE_FLITSTRIDE; }, 3));
    ASSERT_TRUE(RunUntil([&] { return soldier.GetState() == GC2_STATE_IDLE; }, 3));
    EXPECT_LT(Distance(soldier.GetPosition(), { 4, 0, 4 }), 0.5f);

    // Now he is caught 0.2 seconds into leaving with a return still pending. The knock back and
    // the repeated orders to go must not let that return happen.
    startTeleport();
    Run(0.2f);
    soldier.SetType(GC2_TYPE_SCRIPTED); // as a script does that asks all to leave, again and again
    soldier.KnockBackFrom({});
    // Orders him away each time it is asked, so the order also falls into a leave that is already
    // under way. It asks again afterwards, since the call may have been his last.
    const auto isGone = []
    {
        if (Exists("Leaver"))
            Get("Leaver").StartDisflitstride();
        return !Exists("Leaver");
    };
    EXPECT_TRUE(RunUntil(isGone, 5));
}

TEST_F(SoldierScene, OnTheHardestLevelHeHasOtherSettingsInHisOwnPlace)
{
    // The template also has a place of its own, far from the soldier's. Health and type must be
    // taken from it, but not the place.
    m_yard.Add("Tougher").Set("Health", 300).Set("GrimcloakType", "Sniper").Set("Position", Vec3{ 9, 0, 9 });
    AddDummy("Foe").Set("HardModeTemplate", "Tougher");
    // His template does not exist, so he keeps his own 100 of health. The 1 is a number where a
    // truth value belongs, and must count as unset.
    AddDummy("Other").Set("HardModeTemplate", "Nowhere").Set("CowboyDeath", 1);
    // Has to come before the level is entered, as the checks read what the soldiers were made
    // with.
    g_gameSettings.m_difficulty = DIFFICULTY_HARD;
    Enter(m_yard);
    EXPECT_EQ(Get("Foe").m_maxHealth, 300);
    EXPECT_EQ(Get("Foe").m_defaultType, GC2_TYPE_SNIPER);
    EXPECT_LT(Distance(Get("Foe").GetPosition(), { 0, 0, 2 }), 0.1f);
    EXPECT_EQ(Get("Other").m_maxHealth, 100);
    EXPECT_FALSE(Get("Other").m_cowboyDeath) << "a number is no answer";
}

TEST_F(SoldierScene, HeNeedsNoFigureAndLeavesRoomForOthers)
{
    std::vector<std::string> names;
    // As many as there may be at once, in a row along x from -16 on. They are made as bare
    // entities, without what AddSoldier would bring along, and have to live and die all the same.
    for (int i = 0; i < Grimcloak2::MaxSoldiers; ++i)
    {
        names.push_back("Ghost" + std::to_string(i));
        m_yard.Entity(names.back(), "Grimcloak2", { i - 16.0f, 0, 5 })
            .Change("Creation", "Manual")
            .Set("GrimcloakType", "Debug")
            .Set("GrimcloakDebugType", "Dumb")
            .Set("Health", 100.0f);
    }
    Enter(m_yard);
    // The second round can succeed only if the first has given back the places of all its
    // soldiers, as there is no room for one more.
    for (int round = 0; round < 2; ++round)
    {
        for (const std::string& name : names)
            CreateEntity(name.c_str());
        Run(0.5f);
        // The spell's value serves as the index of the name, so each of the three strikes a
        // soldier of its own. Twice 60 is more than their 100, so these three die and the rest
        // stay whole.
        for (int hit = 0; hit < 2; ++hit, Run(1))
            for (const SpellType spell : { SPELL_TORPEX, SPELL_IGNIVEX, SPELL_SAXIFEX })
                Hit(names[spell].c_str(), 60, spell);
        // Time for the three to be removed, however they go. Only they may be missing from the
        // count.
        Run(6);
        EXPECT_EQ(g_grimcloakCount, Grimcloak2::MaxSoldiers - 3);
        for (const std::string& name : names)
            KillEntity(false, name.c_str());
    }
}

TEST_F(SoldierScene, ASniperShotThatOnlyJustMissesStartlesHim)
{
    AddDummy("Foe", { 0, 0, 8 });
    Enter(m_yard);
    Run(0.5f);
    // The far shot comes first, because a near one would keep him from being startled again for a
    // while and hide a wrong result.
    EXPECT_FALSE(ShootPast("Foe", 1.5f));
    EXPECT_TRUE(ShootPast("Foe", 0.6f));
    Run(0.2f);
    EXPECT_EQ(GetMove("Foe"), "SaxifexShock");
    TakePicture("soldier startled");
    ASSERT_TRUE(RunUntil([] { return IsIn("Foe", GC2_STATE_IDLE); }, 3));
    EXPECT_FALSE(ShootPast("Foe", 0.6f)) << "not again so soon";

    // With no damage only the flags count, so he can be hit at will without dying.
    HitMessage blow = MakeHit("Foe", 0);
    blow.m_flags = SPELL_FLAG_FORCE_REACTION;
    Hit("Foe", blow);
    Run(0.2f);
    // The knock down comes while he still staggers. He must get up from it and be idle again, and
    // be as ready to be startled as before.
    blow.m_flags = SPELL_FLAG_KNOCK_DOWN;
    Hit("Foe", blow);
    ASSERT_TRUE(RunUntil([] { return IsIn("Foe", GC2_STATE_IDLE); }, 8));
    EXPECT_TRUE(ShootPast("Foe", -0.6f));
    EXPECT_TRUE(RunUntil([] { return IsIn("Foe", GC2_STATE_IDLE); }, 3)) << "he fell as he staggered";
}

TEST_F(SoldierScene, BehindHisWallANearMissDoesNotStartleHim)
{
    // A wall of 1.1 between him and the hero, low enough to shoot over and high enough to hide
    // behind.
    m_yard.Wall({ 0, 0, 6 }, { 3, 1.1f, 0.5f });
    AddNavigation(m_yard.m_pack, m_yard.m_level, "covers", { { -14, -1, -14 }, { 14, 3, 14 }, {} });
    AddSoldier(m_yard.m_pack, m_yard.m_level, "Foe", "Cover", { 0, 0, 9 }, 180);
    Enter(m_yard);
    // Keeps him from shooting, so that he stays hidden while the shot passes.
    g_npcSwitches.m_firingOff = true;
    const bool hides = RunUntil([] { return Get("Foe").GetCoverState() == GC2_COVER_HIDDEN; }, 10);
    // Both conditions share one check that does not end the test, so the switch below is turned
    // back whatever happens. Without a cover the shot is not even made.
    EXPECT_TRUE(hides && !ShootPast("Foe", 0.6f));
    EXPECT_EQ(Get("Foe").GetCoverState(), GC2_COVER_HIDDEN);
    g_npcSwitches.m_firingOff = false;
}

// A fireball strikes twice in one frame: itself, and by its blast.
TEST_F(SoldierScene, WhoIsKilledAsHeIsKnockedDownFallsLikeAnybody)
{
    AddDummy("Foe");
    Enter(m_yard);
    Run(0.5f);
    HitMessage ball = MakeHit("Foe", 60, SPELL_IGNIVEX);
    ball.m_flags = SPELL_FLAG_KNOCK_DOWN;
    // Sent without a step, so that the blast below arrives in the same frame. The first 60 knocks
    // him down and the second brings him to 0.
    EventSys::Send(&Get("Foe").m_handle, &ball);
    ball.m_mode = HIT_AREA;
    Hit("Foe", ball);
    Step(2);
    // The death must win over the knock down: he leaves for good by magic, with the same fall as
    // one killed outright by this spell.
    EXPECT_EQ(Get("Foe").m_leave.m_mode, DisflitstrideMode::ForGoodByMagic);
    Run(0.3f);
    EXPECT_EQ(GetMove("Foe"), "ko_large_spin_front");
}

TEST_F(SoldierScene, HeIsHeardAsHeComesWalksAndIsHit)
{
    AddSoldier(m_yard.m_pack, m_yard.m_level, "Foe", "Dueler", { 0, 0, 12 }, 180)
        .Set("FlitstrideType", "Land");
    Enter(m_yard);
    Run(4);
    EXPECT_TRUE(WasHeard("Play_Soldier_Arrives"));
    EXPECT_TRUE(WasHeard("PlayFootstep"));
    // Stops his own doings, so that what is heard from here on comes from the hits.
    Get("Foe").m_active = false;
    Run(3);
    // The quiet must lie below 0.03 first, or the 0.05 asked of each hit would prove nothing.
    EXPECT_LT(Listen(0.5f).GetPeak(), 0.03f);
    for (const float damage : { 10.0f, 60.0f, 100.0f })
    {
        Hit("Foe", damage);
        EXPECT_GT(Listen(0.5f).GetPeak(), 0.05f) << damage;
    }
}

// Each reaction ends by an event of his animations, which the next hit may have cut short.
TEST_F(SoldierScene, NoRainOfHitsLeavesHimInTheMiddleOfAReaction)
{
    constexpr float Patience = 8;
    constexpr SpellType Spells[] = { SPELL_TORPEX, SPELL_IGNIVEX, SPELL_SAXIFEX, SPELL_AEGISCA };
    constexpr std::uint32_t Flags[] = { 0, SPELL_FLAG_KNOCK_DOWN, SPELL_FLAG_FORCE_REACTION };
    const char* const types[] = { "Dueler", "Cover", "Sniper", "Vexholt" };
    m_yard.Wall({ 0, 0, 8 }, { 6, 1.1f, 0.5f });
    AddNavigation(m_yard.m_pack, m_yard.m_level, "covers", { { -15, -1, -15 }, { 15, 3, 15 }, {} });
    // The step of 3 is added before use, so they stand at x -3, 0, 3 and 6. With 2000 of health
    // they outlast the minute: 600 rounds at 8 in 100 make about 48 hits, of 10 on average.
    for (float x = -6; const char* type : types)
        AddSoldier(m_yard.m_pack, m_yard.m_level, type, type, { x += 3, 0, 10 }, 180)
            .Change("Health", 2000.0f);
    Enter(m_yard);
    const auto isFree = [](const char* name)
    { return IsIn(name, GC2_STATE_IDLE) || IsIn(name, GC2_STATE_COMBAT); };

    // A name not yet in the map starts at 0, so the time he takes to become free at first counts,
    // too.
    std::map<std::string, float> lastFree;
    for (float now = 0; now < 60; now += 0.1f, Run(0.1f))
    {
        // They shoot at him for a whole minute, and without him they would have nobody to fight.
        PlayerMgr::GetCurrentPlayer()->m_health = PlayerMgr::GetCurrentPlayer()->m_maximumHealth;
        for (const char* type : types)
        {
            if (isFree(type))
                lastFree[type] = now;
            ASSERT_LT(now - lastFree[type], Patience) << type << ' ' << GetMove(type);
            ASSERT_NEAR(Get(type).GetPosition().y, 0, 0.5f) << type << ' ' << GetMove(type);
            // No more hits once he has been busy for over 3 seconds, so that he can come to the
            // end of his last reaction. If he was last free at 10, the hits stop after 13 and he
            // must be free before 18.
            if (!RandChance(0.08f) || now - lastFree[type] > 3)
                continue;
            HitMessage hit = MakeHit(type, RandFloat(0, 20), Spells[rand() % std::size(Spells)]);
            hit.m_flags = Flags[rand() % std::size(Flags)];
            hit.m_mode = static_cast<HitMode>(rand() % 3);
            EventSys::Send(&Get(type).m_handle, &hit);
        }
    }
}

TEST_F(SoldierScene, TheDebugViewsShowWhatHeIsAt)
{
    m_yard.Wall({ 3, 0, 6 }, { 3, 1.1f, 0.5f });
    AddNavigation(m_yard.m_pack, m_yard.m_level, "covers", { { -15, -1, -15 }, { 15, 3, 15 }, {} });
    AddSoldier(m_yard.m_pack, m_yard.m_level, "Foe", "Cover", { 3, 0, 10 }, 180);
    Enter(m_yard);
    Run(3);
    Machine::SetDrawing(true);
    const auto show = [](const char* name)
    {
        // Drawn anew before each step, and the last of the three frames is the picture that is
        // kept.
        for (int frame = 0; frame < 3; ++frame, Step())
            Get("Foe").DebugDraw();
        return KeepLastPicture(name);
    };
    // Taken with the switches still untouched. The other pictures are measured against it, so it
    // has to come first.
    const ScreenPicture plain = show("soldier in cover");
    // One view at a time: each is switched off again before the next, so a difference belongs to
    // the view that is named.
    for (const auto& [view, name] : { std::pair(&NpcSwitches::m_showPaths, "soldier's paths"),
                                      { &NpcSwitches::m_showSenses, "soldier's senses" },
                                      { &NpcSwitches::m_showActions, "soldier's actions" },
                                      { &NpcSwitches::m_showShots, "soldier's shots" },
                                      { &NpcSwitches::m_showCover, "soldier's cover" } })
    {
        g_npcSwitches.*view = true;
        EXPECT_GT(show(name).GetDifference(plain, 60), 0.0005f) << name;
        g_npcSwitches.*view = false;
    }
    Machine::SetDrawing(false);
    EXPECT_GT(TakeDebugPicture("all about a soldier", Get("Foe").m_handle).GetDifference(plain, 60), 0.01f);
}
TEST_F(SoldierScene, WhoIsShotOnABalconyFallsOverItsEdge)
{
    // The block is 3 high and reaches from z 5 to 11. The second wall is the parapet on its front
    // edge, up to 4.1, and the navigation covers just the top.
    m_yard.Wall({ 0, 0, 8 }, { 8, 3, 6 }).Wall({ 0, 3, 5.4f }, { 6, 1.1f, 0.4f });
    AddNavigation(m_yard.m_pack, m_yard.m_level, "top", { { -4, 2, 5 }, { 4, 6, 11 }, { 0, 3, 8 } });
    AddRegion(m_yard.m_level, "Balcony", "Region_BalconyCover", { 0, 3, 6.5f }, { 8, 4, 4 });
    AddSoldier(m_yard.m_pack, m_yard.m_level, "Foe", "Cover", { 0, 3, 8 }, 180);
    Enter(m_yard);
    g_grimcloakBalconyFalls = true;
    // He has to be up and shooting over the parapet when he is hit. He must also still be on top,
    // or the fall below would prove nothing.
    ASSERT_TRUE(RunUntil([] { return Get("Foe").GetCoverState() == GC2_COVER_SHOOTING; }, 20));
    EXPECT_NEAR(Get("Foe").GetPosition().y, 3, 0.1f);
    Hit("Foe", 200);
    Run(0.7f);
    TakePicture("soldier falls from a balcony");
    // From 3 down to the ground within 1.2 seconds of the hit. He stays visible, as his body lies
    // where it fell.
    EXPECT_TRUE(RunUntil([] { return Get("Foe").GetPosition().y < 0.1f; }, 0.5f));
    EXPECT_TRUE(IsSeen("Foe"));
}

TEST_F(SoldierScene, AWallStopsWhoIsThrownAgainstIt)
{
    // Its near face is at z 2.95. The blow throws him from z 1.5 away from the hero, straight at
    // it.
    m_yard.Wall({ 0, 0, 3.2f }, { 3, 3, 0.5f });
    AddDummy("Foe", { 0.5f, 0, 1.5f });
    Enter(m_yard);
    Run(0.5f);
    HitMessage blow = MakeHit("Foe", 5);
    blow.m_flags = SPELL_FLAG_KNOCK_DOWN;
    Hit("Foe", blow);
    Run(1);
    TakePicture("soldier at a wall");
    EXPECT_EQ(GetMove("Foe"), "KO_Bounce");
    // Short of the wall, so he has bounced off and not gone through or stuck in it.
    EXPECT_LT(Get("Foe").GetPosition().z, 2.6f);
    EXPECT_TRUE(RunUntil([] { return IsIn("Foe", GC2_STATE_IDLE); }, 6));
}

TEST_F(SoldierScene, WhatHeLeavesIsFreeForOthers)
{
    m_yard.Wall({ 0, 0, 6 }, { 3, 1.1f, 0.5f });
    AddNavigation(m_yard.m_pack, m_yard.m_level, "covers", { { -14, -1, -14 }, { 14, 3, 14 }, {} });
    for (float x = -2; const char* name : { "First", "Second" })
        AddSoldier(m_yard.m_pack, m_yard.m_level, name, "Sniper", { x += 2, 0, 9 }, 180);
    AddSoldier(m_yard.m_pack, m_yard.m_level, "Hidden", "Cover", { 0, 0, 8 }, 180);
    Enter(m_yard);
    ASSERT_TRUE(RunUntil([] { return !Get("Hidden").m_coverPoint.IsNone(); }, 10));
    // Belongs to the cover point and not to the soldier, so it can still be read after he is gone.
    const GameCoverPoint& cover = *static_cast<GameCoverPoint*>(GetEntityData(Get("Hidden").m_coverPoint));
    const auto shines = []
    {
        bool found = false;
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            found = found || spell.m_type == SPELL_GLIMMEN;
        return found;
    };
    Get("Hidden").m_wandLight = true;
    Run(3);
    TakePicture("soldier with a light");
    EXPECT_TRUE(shines());
    EXPECT_FALSE(cover.m_reservedBy.IsNone());
    KillEntity(false, "Hidden");
    // Checked without a frame in between: the cover must be free as soon as he is removed. His
    // light gets a second to go out.
    EXPECT_TRUE(cover.m_reservedBy.IsNone());
    Run(1);
    EXPECT_FALSE(shines());

    const auto hasSounds = []
    { return AudioDataLoader::IsBankLoaded(SpellAudioBanks::Get(SPELL_SAXIFEX).m_enemy); };
    EXPECT_TRUE(hasSounds());
    // He took the sounds as a sniper but dies as a dueler. He must give back what he took, and not
    // what his new type would need. The other sniper still holds them, so they are unloaded only
    // with him.
    Get("First").SetType(GC2_TYPE_DUELER); // who casts another spell
    KillEntity(false, "First");
    EXPECT_TRUE(hasSounds());
    KillEntity(false, "Second");
    EXPECT_FALSE(hasSounds());
}
