/*
 * Stages fights between soldiers and the hero in a walled yard and checks how soldiers take cover,
 * shoot, move, stop and die. A test describes its soldiers in the level data first, then enters
 * the yard, which adds the navigation and starts the scene, and from then on looks the soldiers up
 * by name. Most waiting goes through a helper that steps the scene until a condition holds while
 * it keeps the hero healthy. Soldiers turned into turrets attack on the test's word, which lets
 * single attacks be examined.
 */
#include "AI/SquadMgr.h"
#include "Game/Game.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/GameUtils.h"
#include "Nav/GameCoverMgr.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"
#include "Region/CoverRegion.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/NavSurvey.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/SceneTest.h"

#include <set>

namespace
{
class SoldierFightScene : public SceneTest
{
protected:
    // Low walls between the hero and the soldiers, and high ones beside them.
    SoldierFightScene()
    {
        m_yard.Floor(40, 40).Hero({ 0, 0, -8 });
        m_yard.Wall({ -4, 0, 3 }, { 4, 1, 0.4f }).Wall({ 4, 0, 4 }, { 4, 1, 0.4f });
        m_yard.Wall({ -12, 0, 4 }, { 4, 3, 0.5f }).Wall({ 12, 0, 4 }, { 4, 3, 0.5f });
    }

    // Writes to the level data, so it belongs before EnterYard. The returned node lets a test
    // change settings of this one soldier.
    LevelData::Node& Add(const std::string& name, const char* type, const Vec3& position)
    {
        return AddSoldier(m_yard.m_pack, m_yard.m_level, name, type, position, 180);
    }
    // Called last in the setup: the navigation is made from the walls and soldiers described so
    // far, and the level is entered with them.
    void EnterYard()
    {
        AddNavigation(m_yard.m_pack, m_yard.m_level, "yard",
                      { { -20, -1, -20 }, { 20, 2.5f, 20 }, { 0, 0, -8 } });
        Enter(m_yard);
    }

    static Soldier& Get(const char* name) { return Soldier::Of(Find<Grimcloak2>(name)); }
    static Player& Hero() { return *PlayerMgr::GetCurrentPlayer(); }
    // Tells who hit the hero last, not whether he was hit lately. The record stays until another
    // hit replaces it, so a test that wants a fresh hit has to clear m_lastHit first.
    static bool WasHitBy(const char* name)
    {
        return Hero().m_lastHit.m_attacker.m_id == Get(name).m_handle.m_id;
    }

    // Whatever hits the hero meanwhile.
    static bool EndureUntil(const std::function<bool()>& condition, float seconds)
    {
        // Healing is part of the condition, so it happens each time the condition is looked at.
        // The record of the last hit is left alone, and WasHitBy still works.
        const auto heal = [&]
        {
            Hero().m_health = Hero().m_maximumHealth;
            return condition();
        };
        return RunUntil(heal, seconds);
    }

    // He shoots only when the test says so.
    LevelData::Node& AddTurret(const std::string& name)
    {
        return Add(name, "Dueler", { 0, 0, 1 })
            .Change("GrimcloakType", "Debug")
            .Change("StartShotsToHit", 0.0f)
            .Set("GrimcloakDebugType", "TurretTorpex");
    }
    // An attack started by the test needs a soldier who is already in his shooting action and able
    // to fire, so this waits for both. If the wait fails the test goes on, with the failure noted.
    static Soldier& AwaitTurret(const std::string& name)
    {
        Soldier& soldier = Get(name.c_str());
        const auto isReady = [&]
        { return soldier.IsActionRunning(GC2_ACTION_HOLD_AND_SHOOT) && NPCCombat::CanFire(soldier); };
        EXPECT_TRUE(RunUntil(isReady));
        return soldier;
    }

    // The box lies around the middle of the yard and is larger than its floor, so the cover points
    // of the whole yard are looked at. A point counts as one if somebody has reserved it.
    static int CountReservedCover()
    {
        int count = 0;
        GridBoxIterator entries;
        for (auto* entry = GameCoverMgr::GetPointHash().BeginBoxQuery({}, 50, &entries); entry;
             entry = entries.Next())
            count += !static_cast<GameCoverPoint*>(entry->m_pData)->m_reservedBy.IsNone();
        return count;
    }

    // As soon as he sees him.
    static void HeroShootsAt(const Soldier& soldier)
    {
        // Meant to be called frame after frame: without a target entry, an aim point or a free
        // line of sight, nothing is cast. GetAimPoint has to stand before the sight test, because
        // it fills in the aim which that test uses.
        const TargetEntry* const target = TargetMgr::FindTarget(&soldier.m_handle);
        Vec3 aim;
        if (target && target->m_pTargetable->GetAimPoint(&aim) &&
            TargetMgr::HasLineOfSight(Hero().m_headPosition, aim, CELL_ANY, target))
            Hero().CastSpellAtPoint(aim, (aim - Hero().GetPosition()).Normalized());
    }

    Location m_yard;
};
}

TEST_F(SoldierFightScene, ThreeTakeCoverAndShootFromIt)
{
    const char* const names[] = { "Anton", "Berta", "Caesar" };
    for (int i = 0; i < 3; ++i)
        Add(names[i], "Cover", { 4.0f * i - 4, 0, 10 });
    EnterYard();

    // Collects the place of each soldier at the moment he is hidden. Two soldiers at the same
    // point would leave fewer than three ids in the set.
    std::set<std::uint32_t> places;
    for (const char* const name : names)
    {
        EXPECT_TRUE(EndureUntil([&] { return Get(name).GetCoverState() == GC2_COVER_HIDDEN; }, 10)) << name;
        places.insert(Get(name).m_coverPoint.m_id);
        EXPECT_TRUE(EndureUntil([&] { return WasHitBy(name); }, 20)) << name;
    }
    EXPECT_EQ(places.size(), 3u);
    EXPECT_EQ(CountReservedCover(), 3);
    TakePicture("cover fight");

    // One who is taken away leaves his place to the others.
    Soldier& other = Get("Berta");
    // Copied, since it is still needed after Anton is gone.
    const GDBHandle place = Get("Anton").m_coverPoint;
    // Asks about Anton's own point with the danger put at an offset from him. Six ahead, towards
    // the hero, the wall is in between; at 6 to the side and only 1.5 ahead, he would be seen past
    // its end. His own reservation doesn't make the point unusable to him, as the first answer
    // shows.
    const auto guardsAgainst = [&](const Vec3& way)
    { return Get("Anton").IsCoverPointUsable(place, Get("Anton").GetPosition() + way); };
    EXPECT_TRUE(guardsAgainst({ 0, 0, -6 }));
    EXPECT_FALSE(guardsAgainst({ 6, 0, -1.5f })) << "it has one side only";
    EXPECT_FALSE(other.IsCoverPointUsable(place, other.m_sensed.m_position));
    // Taken out of the soldier first, so that the call below doesn't get a pointer into the very
    // entity it removes.
    const GDBHandle anton = Get("Anton").m_handle;
    GameDB::Terminate(&anton);
    EXPECT_TRUE(other.IsCoverPointUsable(place, other.m_sensed.m_position));
}

TEST_F(SoldierFightScene, CoverThatIsMadeLaterIsTakenUntilItIsShotAway)
{
    // Created by hand, so the barricade is only described here and comes into the running scene
    // with the CreateEntity below.
    AddRegion(m_yard.m_level, "Barricade", "Region_CoverRegion", { -4, 0, 3 }, { 4, 1, 0.4f })
        .Set("ClutterHitPoints", 1)
        .Change("Creation", "Manual");
    Add("Anton", "Cover", { -4, 0, 10 });
    EnterYard();
    CreateEntity("Barricade"); // the place has cover points of its own
    // The sign of x tells the two places apart: the barricade stands at x = -4, the other low wall
    // at x = 4.
    const auto isHiddenAt = [](bool barricade)
    {
        return Get("Anton").GetCoverState() == GC2_COVER_HIDDEN &&
               (Get("Anton").GetPosition().x < 0) == barricade;
    };
    // Has to hold before the barricade is destroyed; otherwise his being on the other side later
    // would not show that he moved there.
    ASSERT_TRUE(EndureUntil([&] { return isHiddenAt(true); }, 10));
    EXPECT_TRUE(EntityRef<GameCoverPoint>(Get("Anton").m_coverPoint).Get()->m_active);

    Find<CoverRegion>("Barricade")->Destroy();
    EXPECT_TRUE(EndureUntil([&] { return isHiddenAt(false); }, 15));
}

// The hero waits until he is hit, and then shoots back.
TEST_F(SoldierFightScene, EveryTypeFightsTheHeroAndIsBeaten)
{
    constexpr const char* Types[] = { "Dueler",           "EliteDueler", "Cover",      "EliteCover",
                                      "Cover_High_Left",  "Grenadier",   "Sniper",     "RocketLauncher",
                                      "Cover_High_Right", "HeavyMG",     "HeavyMG_WV", "HeavyMGMobile",
                                      "Vexholt" };
    m_yard.Entity("Left corner", "Locator", { -10.4f, 0, 4.6f });
    m_yard.Entity("Right corner", "Locator", { 10.4f, 0, 4.6f });
    // Only defined here, so that the loop below can create them one at a time, each under the name
    // of his type. The types are compared as std::string, because comparing two const char* would
    // compare addresses. The two high cover types are sent to the corner that fits their side, and
    // the rest get no objective.
    for (const char* const type : Types)
        DefineSoldier(m_yard.m_pack, m_yard.m_level, type, type)
            .SetPlace({ -8, 0, 9 }, 180)
            .Change("Health", 50.0f)
            .Change("ObjectivePosition", type == std::string("Cover_High_Left")    ? "Left corner"
                                         : type == std::string("Cover_High_Right") ? "Right corner"
                                                                                   : "None");
    EnterYard();
    Hero().m_loadout.GiveAllPlayerSpells();
    Hero().m_loadout.SelectSpell(SPELL_TORPEX, true);
    for (const char* const type : Types)
    {
        // Read anew for each type, so that exactly one more kill is expected from this soldier.
        const int kills = Hero().m_killCount;
        ASSERT_NE(CreateEntity(type), GDBHandle::NoId);
        // The hit left over from the soldier before doesn't count, since the new one has an id of
        // his own.
        EXPECT_TRUE(EndureUntil([&] { return WasHitBy(type); }, 30)) << type;
        const auto isBeaten = [&]
        {
            // He can vanish between two looks, and Get needs him to be there. Exists is asked
            // again after the shot for the same reason.
            if (Exists(type))
                HeroShootsAt(Get(type));
            return !Exists(type);
        };
        ASSERT_TRUE(EndureUntil(isBeaten, 60)) << type;
        EXPECT_EQ(Hero().m_killCount, kills + 1) << type;
    }
    // Those who died in cover must have given their points back.
    EXPECT_EQ(CountReservedCover(), 0);
}

TEST_F(SoldierFightScene, AFriendInHighCoverStopsWhenItHidesHisTarget)
{
    m_yard.Entity("Corner", "Locator", { -10.4f, 0, 4.6f });
    // A target type of Good turns him against Berta. With at least 30 shots to a burst, it doesn't
    // run out by itself while the test watches him shoot for a second.
    Add("Anton", "Cover_High_Left", { -8, 0, 9 })
        .Change("TargetType", "Good")
        .Change("ObjectivePosition", "Corner")
        .Set("TorpexBurstSizeMin", 30);
    // Enough health to outlast the bursts, so that Anton stops because his target is hidden and
    // not because it is dead.
    AddTurret("Berta").Change("Health", 1000.0f);
    EnterYard();
    Grimcloak2& foe = Get("Berta");
    const Soldier& soldier = Get("Anton");
    const auto shoots = [&] { return soldier.GetCoverState() == GC2_COVER_SHOOTING; };
    // The second round shows that he takes up shooting again once his target is back in view.
    for (int burst = 0; burst < 2; ++burst)
    {
        // In the open: the line from the corner at (-10.4, 4.6) passes the wall, which ends at x =
        // -10, on its free side.
        foe.m_worldMatrix.SetTranslation({ 0, 0, -4 });
        ASSERT_TRUE(RunUntil(shoots, 20));
        // He has to keep shooting for the whole second; a single look at another state makes
        // RunUntil return true.
        EXPECT_FALSE(RunUntil([&] { return !shoots(); }, 1));
        // Now the wall is between them: on the line from (-10.4, 4.6) to (-18, 0), x is about
        // -11.4 where z is 4, and the wall reaches from -14 to -10 there.
        foe.m_worldMatrix.SetTranslation({ -18, 0, 0 });
        EXPECT_TRUE(RunUntil([&] { return !shoots(); }, 0.5f));
    }
}

TEST_F(SoldierFightScene, WhoMayOnlyWalkLooksWhereHeGoes)
{
    Add("Anton", "Dueler", { 3, 0, 10 });
    EnterYard();
    Soldier& soldier = Get("Anton");
    soldier.m_walk = true;
    int steps = 0;
    // The checks sit in the condition so that they run on each frame in which he walks to an
    // objective. It ends at the 21st such frame, or at the first failure, which keeps one mistake
    // from being reported again on every frame.
    const auto hasWalked = [&]
    {
        if (soldier.IsActionRunning(GC2_ACTION_GOTO_OBJECTIVE))
        {
            EXPECT_EQ(soldier.m_movement.m_locoMode, GC2_MOVETREE_LOCO_WALK);
            EXPECT_GT(soldier.m_movement.m_facingDir.Dot(soldier.m_movement.m_moveDir), 0.99f);
            ++steps;
        }
        return steps > 20 || HasFailure();
    };
    EXPECT_TRUE(EndureUntil(hasWalked, 30));
}

TEST_F(SoldierFightScene, BurstsHaveTheirSize)
{
    const struct
    {
        std::string m_name;
        int m_minimum, m_maximum; // in his settings; below 0: not there
        // A minimum alone also lifts the maximum: 9 gives exactly 9 shots, though a usual burst
        // ends at 7. A setting of 0 still gives one shot.
        int m_least, m_most;
    } cases[] = { { "Usual", -1, -1, 5, 7 }, { "Long", 9, -1, 9, 9 }, { "Single", 0, 0, 1, 1 } };
    for (const auto& c : cases)
    {
        LevelData::Node& node = AddTurret(c.m_name);
        if (c.m_minimum >= 0)
            node.Set("TorpexBurstSizeMin", c.m_minimum);
        if (c.m_maximum >= 0)
            node.Set("TorpexBurstSizeMax", c.m_maximum);
    }
    EnterYard();
    for (const auto& c : cases)
    {
        Soldier& soldier = AwaitTurret(c.m_name);
        int shots = 0;
        GDBHandle last;
        soldier.StartAttack();
        EndureUntil(
            [&]
            {
                const GDBHandle& spell = soldier.GetAttack()->m_spell;
                // std::exchange stores the current handle and returns the one before, so a shot is
                // counted whenever the attack's spell changes. Three looks with ids A, A, B add 1,
                // 0 and 1.
                shots += std::exchange(last, spell).m_id != spell.m_id;
                return !soldier.IsAttackRunning();
            },
            10);
        EXPECT_GE(shots, c.m_least) << c.m_name;
        EXPECT_LE(shots, c.m_most) << c.m_name;
    }
}

// Each attack is cut short as soon as there is a spell, and then let go on to its end.
TEST_F(SoldierFightScene, EachAttackStrikesAndLeavesNothingBehind)
{
    constexpr SpellType Spells[] = { SPELL_TORPEX,  SPELL_DISARMIS, SPELL_IGNIVEX,       SPELL_DOLORIX,
                                     SPELL_SAXIFEX, SPELL_GLIMMEN,  SPELL_VOLATILE_FLASK };
    AddTurret("Anton");
    // He needs a squad of his own because the squad keeps the count of attackers that is checked
    // below.
    m_yard.Entity("Guards", "Squad").SetItems("Member", std::vector<std::string>{ "Anton" });
    EnterYard();
    Soldier& soldier = AwaitTurret("Anton");
    ASSERT_TRUE(soldier.m_pSquad);

    // Without spread the aim has to point straight from the wand to the target; 0.9999 allows less
    // than one degree.
    soldier.m_actions.m_aimSpread = 0;
    Vec3 direction;
    Vec3 target;
    ASSERT_TRUE(soldier.ComputeAim(&direction, &target));
    EXPECT_GT(direction.Dot((target - soldier.m_wandMatrix.GetTranslation()).Normalized()), 0.9999f);

    // True while his spell is alive, not yet ending and still bound to him. A spell that has left
    // him may fly on after the attack, and that is no leftover.
    const auto isHolding = [&]
    {
        const LiveSpell* const spell = SpellsMgr::FindSpell(&soldier.GetAttack()->m_spell);
        return spell && spell->m_phase != SPELL_ENDING && spell->DependsOnCaster();
    };
    for (const SpellType spell : Spells)
    {
        soldier.SelectAttack(spell);
        soldier.StartAttack();
        // A reference, not a copy: the spell appears some time after the attack starts, and the
        // condition below has to see the handle change.
        const GDBHandle& cast = soldier.GetAttack()->m_spell;
        EXPECT_TRUE(EndureUntil([&] { return SpellsMgr::IsSpellActive(&cast); }, 8)) << spell;
        // The squad counts him once while he attacks, whatever the spell, and must let go of him
        // both when the attack is stopped and when it ends by itself.
        EXPECT_EQ(soldier.m_pSquad->m_meleeAttackerCount, 1) << spell;
        soldier.StopAttack();
        EXPECT_FALSE(isHolding()) << spell;
        EXPECT_EQ(soldier.m_pSquad->m_meleeAttackerCount, 0) << spell;
        Run(1);

        // The attack that was cut short, or the spell before, may already have hit the hero.
        // Without clearing this, WasHitBy would be true before the new attack has struck.
        Hero().m_lastHit = {};
        soldier.StartAttack();
        EXPECT_TRUE(EndureUntil([&] { return !soldier.IsAttackRunning(); }, 15)) << spell;
        EXPECT_EQ(soldier.m_pSquad->m_meleeAttackerCount, 0) << spell;
        // The spell may still be on its way when the attack is over, hence up to 3 seconds more.
        // SPELL_GLIMMEN is let off, as no hit is expected from it.
        EXPECT_TRUE(spell == SPELL_GLIMMEN || EndureUntil([&] { return WasHitBy("Anton"); }, 3)) << spell;
        EXPECT_FALSE(isHolding()) << spell;
    }
}

TEST_F(SoldierFightScene, HeGoesToHisObjectiveFirstAndTauntsTheHero)
{
    m_yard.Entity("Post", "Locator", { 8, 0, 9 });
    Add("Anton", "Dueler", { -8, 0, 12 }).Change("ObjectivePosition", "Post");
    EnterYard();
    Soldier& soldier = Get("Anton");
    // He has to be seen on his way first; otherwise the next wait, for the action not to run,
    // would be over before he had set out.
    ASSERT_TRUE(RunUntil([&] { return soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS); }, 1));
    ASSERT_TRUE(RunUntil([&] { return !soldier.IsActionRunning(GC2_ACTION_MOVE_TO_POS); }));
    Step();
    EXPECT_LT(Distance(soldier.GetPosition(), { 8, 0, 9 }), 1);
    EXPECT_FALSE(soldier.m_objective.m_isSet);
    EXPECT_TRUE(EndureUntil([&] { return DialogueController::IsSpeaking(&soldier.m_handle); }, 40));
}

TEST_F(SoldierFightScene, AGunnerHoldsHisFireWhenHeIsTold)
{
    Add("Anton", "HeavyMG", { 0, 0, 8 });
    EnterYard();
    Soldier& soldier = Get("Anton");
    ASSERT_TRUE(EndureUntil([&] { return WasHitBy("Anton"); }, 10));
    // The hold lasts 4 seconds. After 0.1 for a shot already on its way, the 3.8 that are watched
    // end at 3.9, just inside it; then he has 6 seconds to fire again.
    soldier.m_machineGunHold = 4;
    Run(0.1f);
    const float lastShot = soldier.m_actions.m_lastShotTime;
    EXPECT_FALSE(EndureUntil([&] { return soldier.m_actions.m_lastShotTime != lastShot; }, 3.8f));
    EXPECT_TRUE(EndureUntil([&] { return soldier.m_actions.m_lastShotTime != lastShot; }, 6));
}

// No behaviour chooses these.
TEST_F(SoldierFightScene, HeStepsAsideAndRolls)
{
    AddTurret("Anton");
    EnterYard();
    Soldier& soldier = AwaitTurret("Anton");
    for (const GC2_ACTION action : { GC2_ACTION_RAND_MOVE, GC2_ACTION_DODGE })
    {
        const Vec3 start = soldier.GetPosition();
        // Started directly, so the turret's own choice of actions plays no part. Each action has
        // to end by itself and leave him more than 1 from where he began.
        ASSERT_TRUE(soldier.StartAction(action)) << action;
        EXPECT_TRUE(EndureUntil([&] { return !soldier.IsActionRunning(action); }, 6)) << action;
        EXPECT_GT(Distance(soldier.GetPosition(), start), 1) << action;
    }
}

TEST_F(SoldierFightScene, TheyStandStillInAPause)
{
    const char* const names[] = { "Dueler", "Cover", "HeavyMG" };
    for (int i = 0; i < 3; ++i)
        Add(names[i], names[i], { 4.0f * i - 4, 0, 8 });
    EnterYard();
    // A snapshot of 14 numbers: the hero's health, the count of live spells, and place, facing and
    // speed of three soldiers. They are compared exactly, so even a slight drift in a pause is
    // noticed.
    const auto describe = [&]
    {
        std::vector<float> all = { Hero().m_health, static_cast<float>(SpellsMgr::GetSpells().GetCount()) };
        for (const char* const name : names)
            for (const float value : { Get(name).GetPosition().x, Get(name).GetPosition().z,
                                       Get(name).GetForward().x, Get(name).m_movement.m_speed })
                all.push_back(value);
        return all;
    };
    for (int pause = 0; pause < 10; ++pause)
    {
        // The condition is never true, so the fight simply goes on for 0.37 seconds, and each
        // pause falls on another moment of it.
        EndureUntil([] { return false; }, 0.37f);
        Game::DebugPause(true);
        // The first snapshot is taken two frames into the pause, so only changes after that count.
        // The 50 frames that follow must leave the numbers as they are.
        Step(2);
        const std::vector<float> before = describe();
        Step(50);
        EXPECT_EQ(describe(), before) << pause;
        Game::DebugPause(false);
    }
}
