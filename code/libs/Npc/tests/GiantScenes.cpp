/*
 * Puts a giant on a bridge through his actions and the ways they get interrupted. The fixture
 * builds the bridge, and EnterBridge loads it and finds the giant, so a test adds further
 * creatures before that call. The tests then start actions directly on him, send hits in the
 * hero's name, and wait for states or for him to be free again. Much of it concerns what is left
 * behind when an action is cut short: a rock, a path that no longer exists, or protection from
 * hits.
 */
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "GameUtils/GameUtils.h"
#include "Npc/StoneKnight.h"
#include "PathMgr/Path.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/SceneTest.h"

namespace
{
// A bridge with the giant at its end, who faces the hero from afar.
class GiantScene : public SceneTest
{
protected:
    GiantScene()
    {
        m_bridge.Floor(16, 70).Hero({ 0, 0, 28 }, 180);
        AddEffects(m_bridge.m_pack);
        AddCreature(m_bridge.m_pack, m_bridge.m_level, "Giant", "Giant", {});
        DescribePath(m_bridge.Entity("Way", "Path"), { { 0, 0, 0 }, { 0, 0, 6 }, { 0, 0, 12 } });
    }

    // Has to come before anything that uses m_pGiant, which is null until then.
    void EnterBridge()
    {
        Enter(m_bridge);
        m_pGiant = Find<Giant>("Giant");
        Run(0.1f);
    }

    static Player& GetHero() { return *PlayerMgr::GetCurrentPlayer(); }
    static Path* GetWay() { return Find<Path>("Way"); }
    bool RunUntilState(GiantState state)
    {
        return RunUntil([=, this] { return m_pGiant->GetState() == state; });
    }
    // Being idle is not enough; he must also have no action under way.
    bool RunUntilFree()
    {
        return RunUntil([this] { return m_pGiant->GetState() == GIANT_STATE_IDLE && !m_pGiant->IsBusy(); });
    }
    // Steps once after sending, so the giant has handled the hit when this returns.
    void Hit(SpellType spell, float damage)
    {
        HitMessage hit;
        hit.m_spellType = spell;
        hit.m_bodyDamage = damage;
        hit.m_sender = GetHero().m_handle;
        EventSys::Send(&m_pGiant->m_handle, &hit);
        Step();
    }

    Location m_bridge;
    // Not owned, and of no use once the giant is gone; from then on the tests ask for him by name.
    Giant* m_pGiant = nullptr;
};
}

TEST_F(GiantScene, WhoMakesHimAngryCanCalmHim)
{
    EnterBridge();
    Hit(SPELL_TORPEX, 160);
    EXPECT_EQ(m_pGiant->GetState(), GIANT_STATE_TAUNT);
    Hit(SPELL_TORPEX, 100);
    EXPECT_EQ(m_pGiant->m_angerHealth, 140);
    ASSERT_TRUE(RunUntilFree());

    m_pGiant->FollowPath(GetWay());
    Run(1);
    TakePicture("giant walks");
    // Exactly the 140 that was left, so his anger health is used up and he runs to the end of the
    // path, at z 12, before he rages.
    Hit(SPELL_TORPEX, 140);
    EXPECT_EQ(m_pGiant->GetState(), GIANT_STATE_RAGE_TRAVELING);
    Run(0.5f);
    TakePicture("giant charges");
    ASSERT_TRUE(RunUntilState(GIANT_STATE_RAGE));
    EXPECT_NEAR(m_pGiant->GetPosition().z, 12, 0.5f);
    EXPECT_FALSE(m_pGiant->m_targetable.m_isTargetable); // but for his arms, head and chest
    Run(0.5f);
    TakePicture("giant roars");

    ASSERT_TRUE(RunUntilState(GIANT_STATE_IDLE));
    EXPECT_EQ(m_pGiant->m_angerHealth, 75);
    EXPECT_TRUE(m_pGiant->m_targetable.m_isTargetable);
    m_pGiant->StartDisarmed();
    Run(0.2f);
    Hit(SPELL_TORPEX, 1000);
    EXPECT_FALSE(m_pGiant->m_isCalm);
    Run(2);
    // It does no damage, so it is the spell itself that calms him. The calm does not last: twelve
    // seconds later he rages.
    Hit(SPELL_TARDIVIA, 0);
    EXPECT_TRUE(m_pGiant->m_isCalm);
    Run(12);
    EXPECT_EQ(m_pGiant->GetState(), GIANT_STATE_RAGE);

    m_pGiant->Kill(true);
    ASSERT_TRUE(RunUntil([this] { return m_pGiant->m_hasFallen; }));
    Run(0.2f);
    TakePicture("giant falls");
    // A falling giant must ignore new orders, so his state stays as it was.
    m_pGiant->FollowPath(GetWay());
    EXPECT_EQ(m_pGiant->GetState(), GIANT_STATE_FALLING);
    EXPECT_TRUE(RunUntil([] { return !Exists("Giant"); }));
}

TEST_F(GiantScene, ABrokenThrowLeavesNoRock)
{
    // Static, so that the lambdas without captures below can name it.
    static constexpr char Rock[] = "M08A_Giant_Rock";
    EnterBridge();
    // Looks at the first live spell only, so it holds as long as the rock is the sole spell
    // around. No spell at all gives -1.
    const auto getPhase = [this]
    {
        const LiveSpell* const spell =
            SpellsMgr::GetSpells().IsEmpty() ? nullptr : &*SpellsMgr::GetSpells().begin();
        return spell ? spell->m_phase : -1;
    };
    const float health = GetHero().m_health;
    m_pGiant->StartRockThrow();
    ASSERT_TRUE(RunUntil([&] { return getPhase() == SPELL_HELD; }));
    Run(0.5f);
    TakePicture("giant lifts a rock");
    ASSERT_TRUE(RunUntil([&] { return getPhase() == SPELL_ACTIVE; }));
    Run(0.4f);
    TakePicture("giant has thrown it");
    EXPECT_TRUE(m_pGiant->IsBusy());
    ASSERT_TRUE(RunUntil([] { return !Exists(Rock); }));
    EXPECT_TRUE(Exists("M08A_Giant_Rock_Explode_Ground"));
    // The hero stands 28 away, so the thrown rock does reach him.
    EXPECT_LT(GetHero().m_health, health);
    ASSERT_TRUE(RunUntilFree());

    // Breaks the throw off at three points: before there is a spell, while he holds the rock, and
    // while it flies. Whichever it is, he must become free and the rock must vanish.
    for (const int phase : { -1, int(SPELL_HELD), int(SPELL_ACTIVE) })
    {
        m_pGiant->StartRockThrow();
        // Gives the throw a few steps to begin, because the wait for -1 is met at once.
        Step(5);
        ASSERT_TRUE(RunUntil([&] { return getPhase() == phase; })) << phase;
        m_pGiant->StartTaunt();
        EXPECT_TRUE(RunUntilFree()) << phase;
        EXPECT_FALSE(Exists(Rock)) << phase;
    }

    // As many spells as can be: there is none for his.
    const Matrix44 wand = MakeTranslation({ 0, 1, 28 });
    // Casts until CastTorpex fails. No step runs in between, so none of the spells can end and
    // make room.
    for (GDBHandle spell; SpellsMgr::CastTorpex(
             &spell, 0, { .m_caster = GetHero().m_handle, .m_aim = { .m_pLaunchMatrix = &wand } });)
        ;
    m_pGiant->StartRockThrow();
    Step(2);
    EXPECT_TRUE(RunUntilFree());
    EXPECT_FALSE(Exists(Rock));

    // The next throw needs a spell of its own again, so time passes first.
    Run(3);
    m_pGiant->StartRockThrow();
    ASSERT_TRUE(RunUntil([] { return Exists(Rock); }));
    KillEntity(false, "Giant");
    // No step was run since he was removed, so the rock must go together with him.
    EXPECT_FALSE(Exists(Rock));
}

TEST_F(GiantScene, HeStompsForAsLongAsTheHeroIsNear)
{
    EnterBridge();
    // He has to survive several stomps at close range for the scene to go on.
    GetHero().m_invulnerable = true;
    GetHero().m_worldMatrix.SetTranslation({ 0, 0, 5 });
    for (int stomp = 0; stomp < 3; ++stomp)
    {
        ASSERT_TRUE(RunUntilState(GIANT_STATE_ATTACK_STOMP));
        Run(2);
    }
    GetHero().m_worldMatrix.SetTranslation({ 0, 0, 28 });
    EXPECT_TRUE(RunUntilFree());
}

TEST_F(GiantScene, AStompThatCutsASwingShortLeavesHimOpenToHits)
{
    EnterBridge();
    // Only the first six letters are compared, so any move whose name begins with Attack will do.
    // The phase makes sure that the swing is well under way when the stomp cuts it short.
    const auto swings = [this]
    {
        const MoveTreeCtrl& tree = *m_pGiant->m_pAnimObj->GetMoveTreeCtrl(-1);
        return strncmp(tree.GetStateName(tree.GetCurrentState()), "Attack", 6) == 0 &&
               tree.GetPhase() > 0.37f;
    };
    m_pGiant->FollowPath(GetWay());
    Run(1);
    m_pGiant->StartClubAttack();
    ASSERT_TRUE(RunUntil(swings));
    m_pGiant->StartStomp();
    Hit(SPELL_TORPEX, 10); // he flinches, just before others would glance off
    ASSERT_TRUE(RunUntilState(GIANT_STATE_ATTACK_STOMP_ADVANCE));
    Run(2);
    const float anger = m_pGiant->m_angerHealth;
    Hit(SPELL_TORPEX, 10);
    // The hit counts in full, so no protection from the broken swing has stayed on.
    EXPECT_EQ(m_pGiant->m_angerHealth, anger - 10);
}

TEST_F(GiantScene, APathThatIsGoneHasNoFurtherEnd)
{
    EnterBridge();
    m_pGiant->FollowPath(GetWay());
    Run(1);
    m_pGiant->StartStomp();
    Step(2);
    // The path vanishes while he stomps, so he must let go of it instead of returning to it.
    KillEntity(false, "Way");
    EXPECT_TRUE(RunUntilFree());
    EXPECT_FALSE(m_pGiant->HasPath());

    // A new entity under the old name; GetWay looks it up again at each call.
    CreateEntity("Way");
    m_pGiant->StartIgnorantCharge(GetWay());
    Run(0.5f);
    m_pGiant->StopAction();
    Step(2);
    // Stopping the charge keeps the path, which is what makes its removal on the next line matter.
    EXPECT_TRUE(m_pGiant->HasPath());
    KillEntity(false, "Way");
    Hit(SPELL_TORPEX, 300);
    // Rage normally starts at the far end of the path. With no path left to run along, he must
    // still get there.
    EXPECT_TRUE(RunUntilState(GIANT_STATE_RAGE));
}

TEST_F(GiantScene, TheSecondBlowOfHisClubBreaksAKnight)
{
    AddCreature(m_bridge.m_pack, m_bridge.m_level, "StoneKnight", "Knight", { 4, 0, 9 }, 180);
    // The path starts where the knight stands and ends 4 in front of the giant, within reach of
    // his club.
    DescribePath(m_bridge.Entity("Post", "Path"), { { 4, 0, 9 }, { 2, 0, 6 }, { 0, 0, 4 } });
    EnterBridge();
    StoneKnight& knight = *Find<StoneKnight>("Knight");
    const auto isAt = [&](const char* move)
    { return strcmp(knight.m_pAnimObj->GetCurrentStateName(-1), move) == 0; };
    EXPECT_FALSE(knight.m_targetable.m_isTargetable);
    knight.SignalDodge(GIANT_SWING_VERTICAL, 60); // he sleeps
    // The signal is sent before he is woken, so he must still be idle after it.
    Run(0.2f);
    EXPECT_TRUE(isAt("Idle"));

    knight.WalkPath(Find<Path>("Post"));
    knight.m_guardTarget = m_pGiant->m_handle;
    ASSERT_TRUE(RunUntil([&] { return knight.GetState() == StoneKnight::GUARD; }));
    // Kept to check later that he returns to his post after the first blow.
    const Vec3 post = knight.GetPosition();
    EXPECT_LT(Distance(post, { 0, 0, 4 }), 0.5f);
    EXPECT_TRUE(RunUntil([&] { return isAt("Attack"); }));
    Run(0.3f);
    TakePicture("knight strikes");
    knight.SignalDodge(GIANT_SWING_VERTICAL, 60);
    EXPECT_TRUE(RunUntil([&] { return isAt("DodgeVL"); }, 2));

    m_pGiant->StartClubAttack();
    Step(2);
    ASSERT_TRUE(RunUntil([&] { return knight.m_health < 100; }));
    // The first blow leaves him 40, and the second must finish him.
    EXPECT_EQ(knight.m_health, 40);
    TakePicture("giant strikes");
    ASSERT_TRUE(RunUntilFree());
    EXPECT_LT(Distance(knight.GetPosition(), post), 0.3f);
    m_pGiant->StartClubAttack();
    // The knight reference must not be used after this, so the lambda asks by name.
    EXPECT_TRUE(RunUntil([] { return !Exists("Knight"); }));
    Run(0.3f);
    TakePicture("knight smashed");
    // Which way the club swings is left open, so the effect of either direction will do.
    EXPECT_TRUE(Exists("M08A_StoneKnight_Smash_Vertical") || Exists("M08A_StoneKnight_Smash_Horizontal"));
}
