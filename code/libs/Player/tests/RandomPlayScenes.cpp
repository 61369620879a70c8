#include "Player/PlayerFlitstride.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Things.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/Machine.h"

#include <cmath>
#include <cstdlib>
#include <random>
#include <set>

class HeroRandomScene : public HeroSceneTest
{
protected:
    static constexpr float HalfWidth = 9;
    static constexpr float AtWall = 8.5f; // his body would be in it beyond

    // Open on two sides, with all that he can get caught on.
    static void Furnish(Location& yard)
    {
        yard.Floor(2 * HalfWidth, 2 * HalfWidth).Hero({});
        yard.Wall({ 0, 0, 8.9f }, { 18, 3, 0.2f }).Wall({ 8.9f, 0, 0 }, { 0.2f, 3, 18 });
        yard.Wall({ 0, 0, 3 }, { 4, 1.1f, 0.4f }).Wall({ -4, 0, -1 }, { 0.5f, 2.5f, 4 });
        yard.Wall({ 4, 0, 4 }, { 0.8f, 3, 0.8f })
            .Wall({ 5.4f, 0, 4 }, { 0.8f, 3, 0.8f }); // too narrow for him
        yard.Wall({ -7, 0, -8.8f }, { 4, 1.1f, 0.4f }).Wall({ -5, 1.4f, 6 }, { 4, 0.3f, 1 });
        for (int step = 0; step < 5; ++step)
            yard.Wall({ 2.0f + step, 0, -5 }, { 1, 0.3f * (step + 1), 3 });
    }

    static bool IsFinite(const Matrix44& matrix)
    {
        return std::isfinite(matrix.TransformPoint({ 1, 1, 1 }).LengthSquared());
    }

    int Draw(int count) { return static_cast<int>(m_random() % count); }

    void ChangeSomething()
    {
        constexpr int Keys[] = { 'W',    'W', 'A', 'S', 'D', VK_SPACE, VK_SPACE, VK_LCONTROL,
                                 VK_TAB, '1', '2', '3', '4', '5',      '6' };
        constexpr std::uint32_t Blows[] = { 0, SPELL_FLAG_KNOCK_DOWN, SPELL_FLAG_FORCE_REACTION };
        const int choice = Draw(100);
        if (choice < 65)
            Machine::SetKey(Keys[Draw(std::size(Keys))], Draw(2));
        else if (choice < 69)
            Machine::SetKey(VK_LSHIFT, Draw(4) == 0);
        else if (choice < 82)
            Machine::SetMouseButton(Draw(2), Draw(2));
        else if (choice < 97)
            Machine::MoveMouse(Draw(601) - 300, Draw(201) - 100, 0);
        else if (choice < 98)
        {
            const HitMessage hit = MakeHit(5, Blows[Draw(std::size(Blows))]);
            EventSys::Send(&Hero().m_handle, &hit);
        }
        else
            m_milliseconds = 16 + Draw(85);
    }

    void Play(float seconds)
    {
        for (float time = 0; time < seconds; time += m_milliseconds / 1000.0f)
        {
            ChangeSomething();
            SetFrameTime(m_milliseconds);
            Step();
            m_states.insert(Hero().GetState());
            const Vec3 place = Where();
            ASSERT_TRUE(IsFinite(Hero().m_worldMatrix) && IsFinite(Hero().m_wandMatrix)) << time;
            ASSERT_TRUE(place.x > -HalfWidth - 0.02f && place.z > -HalfWidth - 0.02f && place.x < AtWall &&
                        place.z < AtWall && place.y > -0.01f && place.y < 1.8f)
                << place.x << ", " << place.y << ", " << place.z << " at " << time;
        }
    }

    std::mt19937 m_random;
    int m_milliseconds = 33;
    std::set<int> m_states;
};

// RANDOM_PLAY_MINUTES asks for a longer run.
TEST_F(HeroRandomScene, NoInputGetsHimOutOfTheWorldOrLeavesASpellBehind)
{
    const char* const minutes = getenv("RANDOM_PLAY_MINUTES");
    for (const unsigned seed : { 1, 2, 3 })
    {
        SCOPED_TRACE(seed);
        m_random.seed(seed);
        SetSeed(seed);
        Location yard;
        Furnish(yard);
        Enter(yard);
        PlayerFlitstride::Enabled = Player::Invincible = true;
        Hero().m_loadout.GiveAllPlayerSpells();
        ASSERT_NO_FATAL_FAILURE(Play(60 * (minutes ? atoi(minutes) : 1)));

        Machine::ReleaseAllControls();
        Run(10);
        EXPECT_TRUE(SpellsMgr::GetSpells().IsEmpty());
        EXPECT_EQ(Hero().m_castControl.m_state, CAST_IDLE);
        EXPECT_TRUE(Hero().GetState() == PLR_STATE_MOVE || Hero().IsInCover());
        Leave();
    }
    for (const int state : { PLR_STATE_COVER2, PLR_STATE_FLITSTRIDE, PLR_STATE_KNOCKED_DOWN })
        EXPECT_TRUE(m_states.contains(state)) << state;
}
