/*
 * Gives a companion one scripted request after another and checks that each is carried out, gives
 * way to the next or ends when it can no longer be fulfilled. The tests enter a yard with a wall,
 * a path and the hero, wait until the companion is free, and then ask and step the scene until the
 * request is no longer busy. Falls, a moved hero and removed targets are thrown in midway to see
 * whether a request gets lost, is done twice or never ends.
 */
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/SceneTest.h"

namespace
{
class SoldierRequestScene : public SceneTest
{
protected:
    void EnterYard(const Vec3& hero = { 0, 0, -10 })
    {
        m_yard.Floor(40, 40).Hero(hero);
        m_yard.Wall({ 6, 0, 6 }, { 4, 1.15f, 0.6f });
        AddCompanion(m_yard.m_pack, m_yard.m_level, "Velmira", { 0, 0, 0 })
            .Change("GrimcloakType", "Scripted");
        DescribePath(m_yard.Entity("Way", "Path"), { { 0, 0, -14 }, { 0, 0, 0 }, { 0, 0, 14 } });
        AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -18, -1, -18 }, { 18, 3, 18 }, hero });
        Enter(m_yard);
        // Tests start from a companion with nothing to do, so a busy state seen later comes from
        // their own requests.
        ASSERT_TRUE(RunUntil([] { return !Friend().IsScriptedRequestBusy(); }));
    }

    // Looked up on each call and static, so the conditions and the table of requests can use it in
    // lambdas without captures.
    static Soldier& Friend() { return Soldier::Of(Find<Grimcloak2>("Velmira")); }
    static Player& Hero() { return *PlayerMgr::GetCurrentPlayer(); }
    static void MoveHero(const Vec3& position) { Hero().m_worldMatrix.SetTranslation(position); }

    // The damage is only 1: it is the flag that throws him down, so he can take many such hits in
    // a test.
    static void KnockDown()
    {
        HitMessage hit;
        hit.m_bodyDamage = 1;
        hit.m_impulse = { 0, 0, 1 };
        hit.m_senderSide = TargetCategory::Evil;
        hit.m_flags = SPELL_FLAG_KNOCK_DOWN;
        EventSys::Send(&Friend().m_handle, &hit);
    }

    Location m_yard;
};
}

// Those that end by themselves, undisturbed and after a fall in the middle.
TEST_F(SoldierRequestScene, EveryRequestEnds)
{
    EnterYard();
    // The order matters: a case starts where the one before ended. Unlocking brings him to (0, 0,
    // 1), and the cases after it expect him to stay there. An end with z = 1 therefore also marks
    // the cases that may be over at once. The lambdas capture nothing, as they have to turn into
    // plain function pointers.
    const struct
    {
        const char* m_name;
        void (*m_pfnAsk)();
        Vec3 m_end;
    } cases[] = {
        { "move",
          [] {
              Friend().RequestMoveToPos({ -6, 0, 6 });
          },
          { -6, 0, 6 } },
        { "follow",
          [] {
              Friend().RequestFollowToPos({ 0, 0, -4 }, Hero().m_handle, 20);
          },
          { 0, 0, -4 } },
        { "appear",
          [] {
              Friend().RequestFlitstrideToLocation({ 8, 0, -2 });
          },
          { 8, 0, -2 } },
        { "unlock",
          []
          {
              Friend().RequestReseravo({ 0, 1, 3 }, { 0, 0, 1 });
              Friend().FinishReseravo();
          },
          { 0, 0, 1 } },
        { "stand", [] { Friend().RequestMoveToPos(Friend().GetPosition()); }, { 0, 0, 1 } },
        { "animation", [] { Friend().RequestPlayAnimation("Wave", false); }, { 0, 0, 1 } },
        { "the same again", [] { Friend().RequestPlayAnimation("Wave", false); }, { 0, 0, 1 } },
        { "no animation", [] { Friend().RequestPlayAnimation("Missing", false); }, { 0, 0, 1 } },
        { "no film", [] { Friend().RequestPlayTimeline("Missing"); }, { 0, 0, 1 } },
    };
    for (const bool falls : { false, true })
        for (const auto& c : cases)
        {
            c.m_pfnAsk();
            Step();
            // Standing still or a missing animation can be done within the first step, so only the
            // requests that lead elsewhere must still be busy.
            EXPECT_TRUE(Friend().IsScriptedRequestBusy() || c.m_end.z == 1) << c.m_name;
            Run(0.5f);
            if (falls)
                KnockDown();
            EXPECT_TRUE(RunUntil([] { return !Friend().IsScriptedRequestBusy(); }, 25)) << c.m_name << falls;
            // A fall may shift him. Requests with a way to go are still held to their goal, but
            // within 4 instead of 1; after the others his place is not looked at, since nothing in
            // them brings him back.
            if (c.m_end.z != 1 || !falls)
            {
                EXPECT_LT(Distance(Friend().GetPosition(), c.m_end), falls ? 4 : 1) << c.m_name << falls;
            }
        }
    // After both rounds, falls included, neither the unlocking nor a spell may be left over.
    EXPECT_FALSE(Friend().m_movement.m_reseravoActive);
    EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);
}

TEST_F(SoldierRequestScene, HeTakesCoverAndGivesItUpForTheNextRequest)
{
    EnterYard();
    Friend().RequestMoveToCover({ 6, 0, 5 });
    EXPECT_TRUE(RunUntil([] { return Friend().IsActionRunning(GC2_ACTION_HOLD_COVER); }, 15));
    EXPECT_FALSE(Friend().m_coverPoint.IsNone());
    Run(2);
    TakePicture("friend in cover");
    // The next request takes him out of cover, and his claim on the point has to go with it, or
    // the point would stay taken.
    Friend().RequestKill();
    EXPECT_TRUE(RunUntil([] { return Friend().GetState() == GC2_STATE_KO; }));
    EXPECT_TRUE(Friend().m_coverPoint.IsNone());
}

TEST_F(SoldierRequestScene, HeStaysInTheCoverToWhichHeWasSentWhenTheHeroHidesBesideHim)
{
    EnterYard();
    const auto isInCover = [] { return Friend().IsActionRunning(GC2_ACTION_HOLD_COVER); };
    Friend().RequestMoveToCover({ 6, 0, 5 });
    ASSERT_TRUE(RunUntil(isInCover, 15));
    Run(1);
    // Puts the hero right beside him at the same wall, so that the key press below sends the hero
    // into cover there.
    MoveHero(Friend().GetPosition() + Vec3{ 0.6f, 0, -0.4f });
    Press(VK_SPACE);
    EXPECT_TRUE(RunUntil([] { return Hero().IsInCover(); }));
    // For five seconds he must not leave his cover even for a moment.
    EXPECT_FALSE(RunUntil([&] { return !isInCover(); }, 5));
}

// What comes in the middle of something else neither gets lost nor keeps him for good.
TEST_F(SoldierRequestScene, ARequestOutlastsWhatHeWasAt)
{
    constexpr Vec3 First = { -6, 0, 0 }, Second = { 6, 0, -3 };
    EnterYard();
    const auto isFree = [] { return !Friend().IsScriptedRequestBusy(); };

    Friend().RequestFlitstrideToLocation(First);
    // The second request has to come while he is in the middle of the first dash, so the test
    // waits for that state. Ending near Second shows that the later request was not dropped on
    // landing.
    ASSERT_TRUE(RunUntil([] { return Friend().GetState() == GC2_STATE_FLITSTRIDE; }));
    Friend().RequestFlitstrideToLocation(Second);
    EXPECT_TRUE(RunUntil(isFree, 15));
    EXPECT_LT(Distance(Friend().GetPosition(), Second), 1) << "he was still landing elsewhere";

    Friend().RequestMoveToCover({ 6, 0, 5 });
    EXPECT_TRUE(RunUntil([] { return Friend().GetCoverState() == GC2_COVER_HIDDEN; }, 15));
    Friend().RequestFlitstrideToLocation(First);
    EXPECT_TRUE(RunUntil(isFree, 15));
    EXPECT_TRUE(Friend().m_movement.CanTurn()) << "he left his cover by a dash";

    // The hero is much farther away than the allowed 1, so he stops at the goal and waits.
    Friend().RequestFollowToPos(Second, Hero().m_handle, 1);
    ASSERT_TRUE(RunUntil([] { return Friend().m_actions.m_move.m_holdOnArrival; }, 15));
    // Sets him within 0.1 of the goal without walking. The request has to end although he waited
    // and never arrived by his own steps.
    Friend().m_worldMatrix.SetTranslation(Second + Vec3{ 0.1f, 0, 0 });
    EXPECT_TRUE(RunUntil(isFree)) << "he came there as he waited for the hero";

    // A light still in the phase SPELL_HELD doesn't count, so this turns true only once it has
    // been let go.
    const auto isLit = []
    {
        bool found = false;
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            found = found || (spell.m_type == SPELL_GLIMMEN && spell.m_phase != SPELL_HELD);
        return found;
    };
    Friend().SetForcedTarget(&Hero().m_handle);
    Friend().RequestCastSpell(SPELL_GLIMMEN);
    ASSERT_TRUE(RunUntil([] { return Friend().IsShooting(); }));
    KnockDown();
    EXPECT_TRUE(RunUntil(isLit, 15)) << "he was knocked down before he cast it";
    // A copy, to be compared after the second fall: the same id means that the request ended
    // without a second cast. The first fall came before the cast, so there the request had to
    // survive and be carried out.
    const GDBHandle light = Friend().GetAttack()->m_spell;
    KnockDown();
    EXPECT_TRUE(RunUntil(isFree, 15));
    EXPECT_EQ(Friend().GetAttack()->m_spell.m_id, light.m_id) << "he cast it again";

    Friend().RequestPlayAnimation("Wave", false);
    // Waits until the animation is under way. A fall from then on counts as the end of the
    // request, so one step later there is none, and he doesn't wave again.
    ASSERT_TRUE(RunUntil([] { return Friend().m_movement.m_genericEvent; }));
    KnockDown();
    Step();
    EXPECT_EQ(Friend().m_scriptedRequest.m_id, GC2_SCRIPTED_REQUEST_NONE) << "he had waved";
}

TEST_F(SoldierRequestScene, HeDoesNotWaitForWhoIsGone)
{
    EnterYard();
    Friend().RequestFollowToPos({ 0, 0, 6 }, Hero().m_handle, 1);
    ASSERT_TRUE(RunUntil([] { return Friend().m_actions.m_move.m_holdOnArrival; }, 15));
    // He is waiting for the hero at the goal by now. With the hero gone from the targets, nobody
    // can come near enough, so the request has to end without him.
    TargetMgr::UnregisterTarget(&Hero().m_handle);
    EXPECT_TRUE(RunUntil([] { return !Friend().IsScriptedRequestBusy(); }, 15));

    Friend().SetForcedTarget(&Find<Path>("Way")->m_handle); // nothing to shoot at, but it is there
    Friend().RequestCastSpell(SPELL_TORPEX);
    // As long as the target exists the request stays busy, even though nothing is cast; only the
    // removal of the path ends it.
    Run(1);
    EXPECT_TRUE(Friend().IsScriptedRequestBusy());
    GameDB::Terminate(&Find<Path>("Way")->m_handle);
    EXPECT_TRUE(RunUntil([] { return !Friend().IsScriptedRequestBusy(); }));
}

TEST_F(SoldierRequestScene, TheGuideWaitsTurnsRoundAndFetchesTheHero)
{
    EnterYard({ 0, 0, -8 });
    Friend().RequestMoveToPos({ 0, 0, -6 });
    ASSERT_TRUE(RunUntil([] { return !Friend().IsScriptedRequestBusy(); }));
    Friend().RequestEscortAlongPath(nullptr, Find<Path>("Way"));

    const auto getState = [] { return Friend().m_scriptedRequest.m_escort.m_state; };
    // The hero doesn't follow, so the guide goes ahead a little, to beyond z = -5, and then stops
    // for him.
    EXPECT_TRUE(RunUntil([&] { return getState() == ScriptedRequest::Escort::Wait; }, 20));
    const Vec3 waits = Friend().GetPosition();
    EXPECT_GT(waits.z, -5);
    Run(3);
    EXPECT_LT(Friend().GetForward().z, -0.5f); // he looks back
    TakePicture("guide waits");
    // From here the hero is too far off for waiting, and the guide must turn back towards him.
    MoveHero({ 0, 0, -14 });
    EXPECT_TRUE(RunUntil([&] { return getState() == ScriptedRequest::Escort::GoBack; }, 10));
    EXPECT_TRUE(RunUntil([&] { return Friend().GetPosition().z < waits.z - 0.5f; }, 10));

    EXPECT_TRUE(RunUntil(
        []
        {
            // The hero is kept 1.5 behind the guide on each look, so the guide has no reason to
            // stop. With the guide at z = 10 he is put at 8.5, and he never gets past 13, short of
            // the path's end at 14.
            MoveHero({ 0, 0, std::min(Friend().GetPosition().z - 1.5f, 13.0f) });
            return !Friend().IsScriptedRequestBusy();
        },
        60));
    EXPECT_GT(Friend().GetPosition().z, 12);

    // Without its path it ends.
    Friend().RequestEscortAlongPath(nullptr, Find<Path>("Way"));
    // A few frames for the escort to get going, so that the path is taken from under a running
    // request.
    Step(3);
    GameDB::Terminate(&Find<Path>("Way")->m_handle);
    EXPECT_TRUE(RunUntil([] { return !Friend().IsScriptedRequestBusy(); }));
}
