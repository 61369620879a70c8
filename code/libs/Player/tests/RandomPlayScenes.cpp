/*
 * Drives the hero with random input and checks after each frame that he is still at a possible
 * place with finite matrices. Play changes one control, blow or frame time per frame, steps the
 * game and tests the result. LetGo then releases the controls and waits until he stands, so that a
 * scene can look for leftovers or see whether he is stuck. Both helpers use fatal assertions,
 * which leave just the function they are in, so the scenes wrap the calls in
 * ASSERT_NO_FATAL_FAILURE.
 */
#include "GameUtils/GameUtils.h"
#include "Player/PlayerFlitstride.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Props.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/Machine.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <random>
#include <set>
#include <string_view>
#include <utility>

// Keys, mouse, blows and frame times by chance. RANDOM_PLAY_MINUTES asks for a longer run.
class HeroRandomScene : public HeroSceneTest
{
protected:
    using PlaceTest = bool (*)(const Vec3& place);

    static float GetPlaySeconds()
    {
        // Unset means 60 s, "5" means 300 s, and text that atoi cannot read means 0 s.
        const char* const minutes = getenv("RANDOM_PLAY_MINUTES");
        return 60.0f * (minutes ? atoi(minutes) : 1);
    }

    void Seed(unsigned seed)
    {
        m_random.seed(seed);
        // The game draws from a generator of its own, so it is seeded along with the one that
        // chooses the input.
        SetSeed(seed);
    }

    // From 0 to count - 1. The count must be above zero, as it is the divisor.
    int Draw(int count) { return static_cast<int>(m_random() % count); }

    // The time counts only while he lives.
    void Play(float seconds, PlaceTest isInWorld)
    {
        // The step is added after the frame, so it is the length that frame really had, even if
        // ChangeSomething altered it. Time spent dead adds nothing, and the check of m_deadTime is
        // what ends a wait that lasts too long.
        for (float time = 0; time < seconds; time += Hero().m_dead ? 0 : m_milliseconds / 1000.0f)
        {
            EquipNewcomer();
            ChangeSomething();
            SetFrameTime(m_milliseconds);
            Step();
            // During a restart there may be no player for a while, and Hero() below would then
            // follow a null pointer.
            ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetFirstPlayer() != nullptr; })) << time;
            m_states.insert(Hero().GetState());
            const Vec3 place = Where();
            ASSERT_TRUE(IsFinite(Hero().m_worldMatrix) && IsFinite(Hero().m_wandMatrix)) << time;
            ASSERT_TRUE(isInWorld(place)) << place.x << ", " << place.y << ", " << place.z << " at " << time;
            // Counts one unbroken stretch of death and falls back to 0 as soon as he lives.
            m_deadTime = Hero().m_dead ? m_deadTime + m_milliseconds / 1000.0f : 0;
            ASSERT_LT(m_deadTime, 20) << "the game does not begin again";
        }
    }

    // He is on his feet then, also when he had to begin again for it.
    static void LetGo()
    {
        Machine::ReleaseAllControls();
        Run(3);
        const auto isReady = []
        {
            Player* const hero = PlayerMgr::GetFirstPlayer();
            // Cleared on each try, since a wish for cover left from the random keys could keep him
            // from standing free.
            if (hero)
                hero->m_cover.m_wanted = false;
            return hero && hero->GetState() == PLR_STATE_MOVE && !hero->m_restarting;
        };
        ASSERT_TRUE(RunUntil(isReady, 20));
    }

    std::set<int> m_states;

private:
    static bool IsFinite(const Matrix44& matrix)
    {
        // The point (1, 1, 1) brings all three axes and the translation into the sum, so one NaN
        // or infinity among them makes the length non-finite.
        return std::isfinite(matrix.TransformPoint({ 1, 1, 1 }).LengthSquared());
    }

    void EquipNewcomer()
    {
        // The exchange stores the present handle and returns the one before. They differ for the
        // first hero and after each restart, and then he gets the spells again.
        if (std::exchange(m_equipped, Hero().m_handle.m_id) == Hero().m_handle.m_id)
            return;
        PlayerFlitstride::Enabled = true;
        Hero().m_loadout.GiveAllPlayerSpells();
    }

    void ChangeSomething()
    {
        // W and space are listed twice, so they are drawn twice as often as the others.
        constexpr int Keys[] = { 'W',    'W', 'A', 'S', 'D', VK_SPACE, VK_SPACE, VK_LCONTROL,
                                 VK_TAB, '1', '2', '3', '4', '5',      '6' };
        constexpr std::uint32_t Blows[] = { 0, SPELL_FLAG_KNOCK_DOWN, SPELL_FLAG_FORCE_REACTION };
        constexpr float Damages[] = { 5, 5, 20, 60, 60, 1000 };
        // Out of 100 draws, 65 set a key, 4 set shift, 13 a mouse button, 15 move the mouse, 1
        // strikes him and 2 change the frame time. Keys and buttons keep their state over later
        // frames, so several can be down together.
        const int choice = Draw(100);
        if (choice < 65)
        {
            // Drawn in a statement of its own, here and in the branches below. C++ does not fix
            // the order in which arguments are evaluated, and two draws in one call could swap
            // between compilers.
            const int key = Keys[Draw(std::size(Keys))];
            Machine::SetKey(key, Draw(2));
        }
        else if (choice < 69)
            Machine::SetKey(VK_LSHIFT, Draw(4) == 0);
        else if (choice < 82)
        {
            const int button = Draw(2);
            Machine::SetMouseButton(button, Draw(2));
        }
        else if (choice < 97)
        {
            const int x = Draw(601) - 300;
            Machine::MoveMouse(x, Draw(201) - 100, 0);
        }
        else if (choice < 98)
        {
            const float damage = Damages[Draw(std::size(Damages))];
            const HitMessage hit = MakeHit(damage, Blows[Draw(std::size(Blows))]);
            // Sent without Strike, because Play steps the frame itself.
            EventSys::Send(&Hero().m_handle, &hit);
        }
        else
            m_milliseconds = 16 + Draw(85);
    }

    std::mt19937 m_random;
    int m_milliseconds = 33;
    float m_deadTime = 0;
    std::uint32_t m_equipped = GDBHandle::NoId;
};

namespace
{
constexpr float HalfWidth = 9;

// Open on two sides, with all that he can get caught on.
void Furnish(Location& yard)
{
    yard.Floor(2 * HalfWidth, 2 * HalfWidth).Hero({});
    // Walls close the sides towards positive z and x. The other two end at the bare rim of the
    // floor.
    yard.Wall({ 0, 0, 8.9f }, { 18, 3, 0.2f }).Wall({ 8.9f, 0, 0 }, { 0.2f, 3, 18 });
    yard.Wall({ 0, 0, 3 }, { 4, 1.1f, 0.4f }).Wall({ -4, 0, -1 }, { 0.5f, 2.5f, 4 });
    // The posts leave a gap of 0.6, from x = 4.4 to 5.0.
    yard.Wall({ 4, 0, 4 }, { 0.8f, 3, 0.8f }).Wall({ 5.4f, 0, 4 }, { 0.8f, 3, 0.8f }); // too narrow for him
    yard.Wall({ -7, 0, -8.8f }, { 4, 1.1f, 0.4f }).Wall({ -5, 1.4f, 6 }, { 4, 0.3f, 1 });
    // Stairs of five steps, 0.3 higher each time, up to 1.5. The limit of 1.8 in IsInYard lies
    // just above that.
    for (int step = 0; step < 5; ++step)
        yard.Wall({ 2.0f + step, 0, -5 }, { 1, 0.3f * (step + 1), 3 });
    AddBreakableWall(yard.m_pack, yard.m_level, "Crumbling", { -1, 0, -3 });
    AddTurret(yard.m_pack, yard.m_level, "Turret", { -7, 0, 3 }, "Aldren");
}

bool IsInYard(const Vec3& place)
{
    constexpr float AtRim = -HalfWidth - 0.02f;
    // The wall's inner face is at 8.8.
    constexpr float AtWall = 8.5f; // his body would be in it beyond
    return place.x > AtRim && place.z > AtRim && place.x < AtWall && place.z < AtWall && place.y > -0.01f &&
           place.y < 1.8f;
}

// In one of its rooms or doorways, with his body clear of the walls.
bool IsInCastle(const Vec3& place)
{
    constexpr float Margin = 0.6f + 0.2f; // a wall, and most of his radius
    constexpr float HalfDoorway = 1.5f;
    constexpr struct
    {
        // A room reaches from m_near to m_far along z and is centred on x = 0. m_bottom is its
        // lowest ground, which is -3 in one of them.
        float m_near, m_far, m_width, m_bottom;
    } Rooms[] = {
        { 0, 20, 9, 0 },     { 20, 38, 15, 0 },   { 38, 90, 14, 0 },
        { 90, 130, 24, -3 }, { 130, 158, 28, 0 }, { 158, 170, 9, 0 },
    };
    const auto holds = [&](const auto& room)
    {
        // Near a room's ends he can only be in a doorway. In the first room, 9 wide, x may reach
        // 3.7 at z = 10, but only 1.5 at z = 19.5. Ends are inclusive, so a place right on a
        // border still has a room.
        const bool isClearOfEnds = place.z > room.m_near + Margin && place.z < room.m_far - Margin;
        return place.z >= room.m_near && place.z <= room.m_far && place.y > room.m_bottom - 0.01f &&
               std::fabs(place.x) < (isClearOfEnds ? room.m_width / 2 - Margin : HalfDoorway);
    };
    return place.z > Margin && place.z < 170 - Margin && place.y < 2.5f && std::ranges::any_of(Rooms, holds);
}
}

TEST_F(HeroRandomScene, NoInputGetsHimOutOfTheWorldOrLeavesASpellBehind)
{
    for (const unsigned seed : { 1, 2, 3 })
    {
        SCOPED_TRACE(seed);
        Seed(seed);
        Location yard;
        Furnish(yard);
        Enter(yard);
        ASSERT_NO_FATAL_FAILURE(Play(GetPlaySeconds(), IsInYard));

        ASSERT_NO_FATAL_FAILURE(LetGo());
        // The turret would go on casting, and the count of spells could not be relied on to reach
        // zero.
        KillEntity(false, "Turret");
        Run(10);
        EXPECT_TRUE(SpellsMgr::GetSpells().IsEmpty());
        EXPECT_EQ(Hero().m_castControl.m_state, CAST_IDLE);
        Leave();
    }
    // The states gather over all three seeds. This shows that the random input really got him into
    // cover, flight, falls and death, and that the checks above covered them.
    for (const int state : { PLR_STATE_COVER2, PLR_STATE_FLITSTRIDE, PLR_STATE_KNOCKED_DOWN, PLR_STATE_DEAD })
        EXPECT_TRUE(m_states.contains(state)) << state;
}

TEST_F(HeroRandomScene, NothingInTheCastleHoldsHimFastOrLetsHimOut)
{
    // By doorways, crates, the chest, cover, gates, both banks and the bridge.
    constexpr Vec3 Places[] = { { 2, 0, 18.5f },  { 0, 0, 35 },  { -5, 0, 28 },  { 4.5f, 0, 32 },
                                { 3, 0, 47 },     { 0, 0, 88 },  { -3, 0, 93 },  { 5, 0, 109 },
                                { 8.5f, 0, 117 }, { 0, 0, 128 }, { -6, 0, 139 }, { 0, 0, 155 } };
    constexpr float SecondsAtPlace = 6;
    const auto canGetAway = []
    {
        const Vec3 from = Where();
        const auto leadsAway = [&](int key)
        {
            Hold(key);
            // All tries measure from the same start, so what one key gains counts for the next.
            const bool isAway = RunUntil([&] { return Distance(Where(), from) > 2; }, 1.5f);
            Release(key);
            return isAway;
        };
        // The second half tries the directions in another order, which may lead round a corner
        // where the first did not. The search stops at the first key that works.
        return std::ranges::any_of(std::string_view("WASDWDSA"), leadsAway);
    };
    Seed(5);
    Enter();
    // One minute makes 60 / 6 = 10 visits and two make 20. After the twelfth place the list starts
    // over.
    for (int visit = 0; visit < GetPlaySeconds() / SecondsAtPlace; ++visit)
    {
        SCOPED_TRACE(visit);
        PutAt(Places[visit % std::size(Places)]);
        ASSERT_NO_FATAL_FAILURE(Play(SecondsAtPlace, IsInCastle));
        ASSERT_NO_FATAL_FAILURE(LetGo());
        const Vec3 place = Where();
        ASSERT_TRUE(canGetAway()) << place.x << ", " << place.y << ", " << place.z;
        // Trying the keys may have left him moving, and the next visit should start from rest.
        ASSERT_NO_FATAL_FAILURE(LetGo());
    }
}
