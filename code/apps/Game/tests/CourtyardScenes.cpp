// The duel in the courtyard, played from its start to the last screen.
#include "AnimMgr/AnimObj.h"
#include "BossBattles/BossEntity.h"
#include "Game/FrontEnd.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/OnScreenText.h"
#include "PlayingSceneTest.h"
#include "RenderMgr/RenderMgrModel.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <set>
#include <string>

// Plays the courtyard duel with keys and mouse and checks how it goes. A test requests the start
// and lets BeginsAnew wait for a fresh round. It then walks in the open or lets Fight choose, turn
// by turn, between TakeCover, Wait and Shoot. Shoot keeps the chosen spell and the number of shots
// between turns. IsAlive establishes that the hero and Gorvath exist, so it goes before the
// helpers that dereference them.
class CourtyardScene : public PlayingSceneTest
{
protected:
    static constexpr float Near = -15; // the near end of the court

    static BossEntity* GetGorvath() { return Find<BossEntity>("Gorvath"); }
    static bool IsAlive() { return PlayerMgr::GetFirstPlayer() && GetGorvath() && Hero().m_health > 0; }
    static bool BeginsAnew()
    {
        // Both conditions are needed. After a defeat in which Gorvath was never hurt his health is
        // still full, and only IsAlive, false until the hero is back, makes the second round wait.
        const bool begins =
            RunUntil([] { return IsAlive() && GetGorvath()->m_health == GetGorvath()->m_maxHealth; }, 30);
        Run(0.5f);
        return begins;
    }

    // Behind either of the near walls.
    static void TakeCover(int wall)
    {
        // Even numbers give x -4.5 and odd ones 4.5, at z -15 + 7.6 = -7.4. Fight counts the
        // number up, so an attempt that failed is followed by one at the other wall.
        WalkTo(wall % 2 == 0 ? -4.5f : 4.5f, Near + 7.6f, 6);
        Face(Where() + Vec3{ 0, 0, 5 });
        // W stays down while space is pressed, so that the hero is moving towards the wall at that
        // moment.
        Hold('W');
        Run(0.2f);
        Press(VK_SPACE);
        Release('W');
        Run(0.8f);
    }

    static bool IsGorvathShielded()
    {
        bool isShielded = false;
        // The kind of the caster matters as well as the spell and its phase: a shield raised by
        // anybody but a boss must not count.
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            isShielded |= spell.m_type == SPELL_AEGISCA && spell.m_casterKind == NPC_BOSS &&
                          spell.m_phase == SPELL_ACTIVE;
        return isShielded;
    }
    static bool IsGorvathOpen()
    {
        return !IsGorvathShielded() && GetGorvath()->m_pModel->m_visible && GetGorvath()->m_health > 0;
    }
    // He throws more than a single bolt.
    static bool IsDangerous()
    {
        const std::string state = GetGorvath()->m_pAnimObj->GetCurrentStateName(-1);
        return state.starts_with("Dolorix") || state.starts_with("Mortar");
    }

    // Gorvath with fire, and now and then a soldier who shows himself with the quickest spell.
    void Shoot()
    {
        const Grimcloak2* const foe = FindFoe();
        const bool isFoeOpen = foe && !foe->IsHiddenInCover();
        // While a soldier is open too, shots go in groups of four: 0 to 3 at Gorvath, 4 to 7 at
        // the soldier, 8 to 11 at Gorvath again. Only shots fired are counted, so waiting does not
        // shift the groups.
        const bool isGorvath = IsGorvathOpen() && (!isFoeOpen || m_shots % 8 < 4);
        if (!isGorvath && !isFoeOpen)
            return Wait();
        const char spell = isGorvath ? '4' : '1';
        // The key is pressed only on a change, and m_spell remembers it. Fight sets it back to '1'
        // for a new round.
        if (m_spell != spell)
            Press(m_spell = spell);
        Hold(MouseButton::Right);
        Vec3 target; // on the ground, when he lies there
        TargetMgr::GetTargetAimPoint(isGorvath ? &GetGorvath()->m_handle : &foe->m_handle, &target);
        // Eight steps at most, so that a target who keeps moving cannot hold up the shot for ever.
        for (int i = 0; i < 8 && TurnTowards(target, false) > 0.015f; ++i)
            Step();
        Click(MouseButton::Left);
        ++m_shots;
        Run(0.15f);
    }
    static void Wait()
    {
        // Shoot leaves the right button held from one shot to the next, so waiting has to let go
        // of it.
        Release(MouseButton::Right);
        Run(0.2f);
    }

    // Until either is beaten. He hides while he is weak, and when much comes his way.
    void Fight()
    {
        int wall = 0;
        bool isResting = false;
        m_spell = '1';
        // The limit of 2000 turns ends a duel that neither side wins. IsAlive is asked again at
        // each turn because the turn before may have ended the hero.
        for (int i = 0; i < 2000 && IsAlive() && !IsInMainMenu(); ++i)
        {
            std::set<std::string> present;
            for (const char* soldier : { "Duel_1", "Duel_2", "Duel_3", "Duel_4" })
                if (Exists(soldier))
                    present.insert(soldier);
            m_soldiers.insert(present.begin(), present.end());
            m_crowdedTurns += present.size() > 2;
            // Two thresholds keep him from changing his mind at each hit: with a maximum of 100 he
            // starts to rest below 50 and goes on until he has 90.
            isResting = Hero().m_health < Hero().m_maximumHealth * (isResting ? 0.9f : 0.5f);
            if (!Hero().IsInCover())
                TakeCover(wall++);
            else if (isResting || IsDangerous())
                Wait();
            else
                Shoot();
        }
        Release(MouseButton::Right);
    }

    char m_spell = '1';
    int m_shots = 0;
    std::set<std::string> m_soldiers; // who have come
    int m_crowdedTurns = 0;           // with more than two of them
};

TEST_F(CourtyardScene, WhoStandsInTheOpenIsBeatenAndWhoFightsFromCoverBeatsGorvath)
{
    FrontEnd::RequestStart(2, false);
    ASSERT_TRUE(BeginsAnew());
    WalkTo(0, Near + 9);
    ASSERT_TRUE(RunUntil([] { return !IsAlive(); }, 60));
    for (const char* sound : { "DUEL_GREETING", "DUEL_ANSWER", "Music_Battle" })
        EXPECT_TRUE(WasHeard(sound)) << sound;
    EXPECT_FALSE(WasHeard("DUEL_CALL"));

    // Nothing requests a start here: the game itself has to begin the duel again after the defeat.
    ASSERT_TRUE(BeginsAnew());
    g_gameSettings.SetDifficulty(0);
    Fight();
    for (const char* soldier : { "Duel_1", "Duel_3", "Duel_4" }) // the second comes when the first has fallen
        EXPECT_TRUE(m_soldiers.contains(soldier)) << soldier;
    EXPECT_LE(m_crowdedTurns, 10); // while one leaves and the next two come
    for (const char* sound : { "DUEL_CALL", "DUEL_RAGE", "DUEL_OVER", "Music_Victory" })
        EXPECT_TRUE(WasHeard(sound)) << sound;
    EXPECT_TRUE(RunUntil([] { return IsInMainMenu() && IsShown("END:FE_QUIT_UPSELL_SCN"); }));
}

TEST_F(CourtyardScene, RunningInCirclesIsNoWayToEscapeGorvathsBolts)
{
    FrontEnd::RequestStart(2, false);
    ASSERT_TRUE(BeginsAnew());
    WalkTo(0, Near + 10);
    Hold('W');
    // The condition also steers: each time it is asked it moves the mouse by 15, which with W held
    // bends the run into a circle.
    const auto isBadlyHurt = []
    {
        MoveMouse(15, 0);
        return Hero().m_health < Hero().m_maximumHealth / 2;
    };
    EXPECT_TRUE(RunUntil(isBadlyHurt, 60));
}

TEST_F(CourtyardScene, HowToBreakGorvathsShieldIsToldWhenHeFirstRaisesIt)
{
    const auto isTold = []
    {
        return OnScreenText::IsShown(OnScreenText::INFORMATION) &&
               GetText("Objective", "ScreenMess_SCN").find("His shield") != std::string::npos;
    };
    FrontEnd::RequestStart(2, false);
    ASSERT_TRUE(BeginsAnew());
    TakeCover(0);
    Hold(MouseButton::Right);
    // The hint must be absent before each cast. The loop also ends on the hero's death or after
    // 100 casts, so the shield is asserted once more below.
    for (int cast = 0; cast < 100 && IsAlive() && !IsGorvathShielded(); ++cast)
    {
        EXPECT_FALSE(isTold());
        Face(GetGorvath()->GetPosition() + WorldUp, false);
        Click(MouseButton::Left);
        RunUntil(IsGorvathShielded, 0.5f);
    }
    Release(MouseButton::Right);
    ASSERT_TRUE(IsGorvathShielded());
    EXPECT_TRUE(RunUntil(isTold, 1));
}

TEST_F(CourtyardScene, TheLastLookStaysOnGorvathUntilTheEnd)
{
    FrontEnd::RequestStart(2, false);
    ASSERT_TRUE(BeginsAnew());
    SetFrameTime(100);
    Player::Invincible = true;
    // Health is set by hand, and each line must be heard before the next lower value is set. The
    // first entry is spelled as a pair because the type of the list is deduced from it.
    for (const auto& [health, line] :
         { std::pair(1500.0f, "DUEL_CALL"), { 800.0f, "DUEL_RAGE" }, { 0.0f, "DUEL_OVER" } })
    {
        GetGorvath()->m_health = health;
        ASSERT_TRUE(RunUntil([line = line] { return WasHeard(line); }, 60)) << line;
        Run(0.8f); // until the round has begun, or the view has come to him
    }
    const Vec3 eye = *CameraMgr::GetActiveCameraPosition();
    EXPECT_LT(Distance(eye, GetGorvath()->GetPosition()), 6);
    // The wait ends when Gorvath is gone or when the camera has moved by more than 0.1. If the
    // camera moves first he is still there, and the last expectation fails.
    EXPECT_TRUE(RunUntil(
        [&] { return !GetGorvath() || Distance(*CameraMgr::GetActiveCameraPosition(), eye) > 0.1f; }));
    EXPECT_FALSE(GetGorvath());
}
