/*
 * Plays casts out in a small yard and checks what comes of them: what keys, wheel and pad select,
 * how reload, spread, charge and heat follow from the time that passes, and what is left once a
 * caster, a target or the whole mission is gone. Some scenes drive the hero by his input, others
 * cast through SpellsMgr or a control of their own; then they run the game and look the spell up
 * by its handle. Data that a scene describes has to be there before EnterYard, which loads it.
 */
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "SampleData/Content/Locations.h"
#include "Spells/tests/SpellSceneTest.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "tests/scene/Machine.h"

#include <xinput.h>

namespace
{
class SpellCastingScene : public SpellSceneTest
{
protected:
    static SpellCastControl& Control() { return Hero().m_castControl; }
    static SpellType Selected() { return Hero().m_loadout.m_current.m_type; }
    static bool IsShown(const char* screen)
    {
        return CeFrontEndMgr::IsScreenActive(CeFrontEndMgr::FindScreen(screen));
    }
};
}

TEST_F(SpellCastingScene, KeysWheelAndPadSelectOnlyWhatHeKnows)
{
    EnterYard();
    SpellLoadout& loadout = Hero().m_loadout;
    loadout.Clear();
    loadout.AddSpell(SPELL_TORPEX, "Torpex_Aldren");
    // This is Ignivex's key, as the second press shows. He doesn't know that spell yet, so Torpex
    // has to stay.
    Press('4');
    EXPECT_EQ(Selected(), SPELL_TORPEX);
    loadout.AddSpell(SPELL_IGNIVEX, "Ignivex_Aldren");
    loadout.AddSpell(SPELL_SAXIFEX, "Saxifex_Aldren");
    Press('4');
    EXPECT_EQ(Selected(), SPELL_IGNIVEX);
    EXPECT_TRUE(IsShown("ScreenSpellSelect"));

    // A notch of -1 goes on to the next spell he knows and wraps at the end: from Ignivex to
    // Saxifex, then round to Torpex. One of +1 goes back to Saxifex.
    for (const auto& [notches, type] :
         { std::pair(-1, SPELL_SAXIFEX), std::pair(-1, SPELL_TORPEX), std::pair(1, SPELL_SAXIFEX) })
    {
        TurnWheel(notches);
        Step(2);
        EXPECT_EQ(Selected(), type);
    }

    Machine::ConnectPad(true);
    // Long enough for the selection screen to close by itself, so that the pad starts without it.
    Run(3);
    EXPECT_FALSE(IsShown("ScreenSpellSelect"));
    // Each pair is a button and what is selected after it. X changes between Torpex and Saxifex.
    // On the radial screen Y alone changes nothing yet; Ignivex is selected only when the second
    // press of the D-pad closes it.
    const std::pair<int, SpellType> presses[] = {
        { XINPUT_GAMEPAD_X, SPELL_TORPEX },          { XINPUT_GAMEPAD_X, SPELL_SAXIFEX },
        { XINPUT_GAMEPAD_B, SPELL_SAXIFEX },         // he has neither
        { XINPUT_GAMEPAD_DPAD_DOWN, SPELL_SAXIFEX }, // the radial screen opens
        { XINPUT_GAMEPAD_Y, SPELL_SAXIFEX },         { XINPUT_GAMEPAD_DPAD_DOWN, SPELL_IGNIVEX },
    };
    for (const auto& [button, type] : presses)
    {
        // The release gets frames of its own, so the next press of the same button is seen as a
        // new one.
        for (const bool down : { true, false })
        {
            Machine::SetPadButtons(button, down);
            Step(2);
        }
        EXPECT_EQ(Selected(), type) << button;
    }

    loadout.RemoveSpell(SPELL_TORPEX);
    // Removing another spell may move the selected one to a different slot, so the index is
    // checked and not just the current spell.
    EXPECT_EQ(loadout.m_slots[loadout.m_currentSlot].m_type, SPELL_IGNIVEX);
    // Removing the selected spell passes the selection on to one he still has, and to SPELL_NONE
    // after the last.
    loadout.RemoveSpell(SPELL_IGNIVEX);
    EXPECT_EQ(Selected(), SPELL_SAXIFEX);
    loadout.RemoveSpell(SPELL_SAXIFEX);
    EXPECT_EQ(Selected(), SPELL_NONE);
}

TEST_F(SpellCastingScene, ABlastReloadsForThreeSecondsAndABoltOnlyScatters)
{
    EnterYard();
    Select(SPELL_IGNIVEX);
    const Vec3 sky = { 0, 20, 20 };
    HeroCastsAt(sky, 0.2f);
    // The tries come 0.2, 0.95, 1.7 and 2.45 seconds after the first cast, all within the three of
    // the reload. The cast after the loop comes at 3.2 and goes through.
    for (int tries = 0; tries < 4; ++tries)
    {
        EXPECT_TRUE(Control().IsReloading(SPELL_IGNIVEX));
        HeroCastsAt(sky, 0.75f);
    }
    EXPECT_EQ(CountHeard("Play_Ignivex"), 1);
    HeroCastsAt(sky);
    EXPECT_EQ(CountHeard("Play_Ignivex"), 2);

    Select(SPELL_TORPEX);
    const SpellSlot torpex = Hero().m_loadout.m_current;
    for (int cast = 0; cast < 10; ++cast)
        HeroCastsAt(sky, 0.16f);
    EXPECT_EQ(CountHeard("Play_Torpex"), 10);
    // None of the ten casts was held up; they only widened the spread, which falls back to 0.5
    // after 1.5 seconds of rest.
    EXPECT_FLOAT_EQ(Control().GetSpread(torpex), 2.5f);
    Run(1.5f);
    EXPECT_FLOAT_EQ(Control().GetSpread(torpex), 0.5f);
}

TEST_F(SpellCastingScene, AHeldButtonChargesABoltAndFeedsAStream)
{
    EnterYard();
    Select(SPELL_DISARMIS);
    // Half a second gives half the charge, and anything over one second stays at 1.
    for (const auto& [held, charge] : { std::pair(0.5f, 0.5f), std::pair(2.5f, 1.0f) })
    {
        Hold(MouseButton::Left);
        Run(held);
        const GDBHandle spell = Control().m_lastCastSpell;
        EXPECT_EQ(Get(spell).m_phase, SPELL_HELD);
        Release(MouseButton::Left);
        ASSERT_TRUE(RunUntil([&] { return Get(spell).m_phase == SPELL_ACTIVE; }, 0.2f));

        // He is put on the path only after the launch, three ahead of the shot, so scatter can't
        // make it miss him.
        const Vec3 ahead = Get(spell).GetPosition() + Get(spell).m_direction * 3;
        Fighter& soldier = Fighter::Spawn(ahead - WorldUp * 0.7f);
        Run(1);
        // Damage runs from 10 to 30 with the charge: 20 at 0.5 and 30 at 1.
        EXPECT_NEAR(soldier.m_hits.at(0).m_bodyDamage, 10 + 20 * charge, 0.5f);
        EXPECT_TRUE(soldier.m_hits.at(0).m_flags & SPELL_FLAG_FORCE_REACTION);
        soldier.Remove();
    }

    Select(SPELL_DOLORIX);
    // One click gives one shot, and the pause lets its heat go before the count below.
    Click(MouseButton::Left);
    Run(2);
    EXPECT_EQ(CountHeard("Play_Dolorix"), 1);
    Hold(MouseButton::Left);
    // Ten more shots make 11 and bring the heat to 0.5.
    Run(1.05f);
    EXPECT_EQ(CountHeard("Play_Dolorix"), 11);
    EXPECT_FLOAT_EQ(Control().GetHeat(SPELL_DOLORIX), 0.5f);
    Run(3);
    // Twenty shots fill the heat and the stream stops by itself: the count ends at 21 and the
    // control is idle, though the button is still down.
    EXPECT_EQ(CountHeard("Play_Dolorix"), 21);
    EXPECT_EQ(Control().m_state, CAST_IDLE);
}

TEST_F(SpellCastingScene, AVolleyFindsThosePaintedAndSurvivesTheirRemoval)
{
    EnterYard();
    Fighter* soldiers[] = { &Fighter::Spawn({ -8, 0, 12 }), &Fighter::Spawn({ 0, 0, 14 }),
                            &Fighter::Spawn({ 8, 0, 12 }), &Fighter::Spawn({ 14, 0, 0 }) };
    const Fighter& caster = Fighter::Spawn({ 0, 0, 3 }, TargetCategory::Good);
    Matrix44 wand = MatrixIdentity;
    wand.SetTranslation(caster.GetChest());
    // Has no animation to give it a cue, so the scene steps it by hand with UpdateSpells, Release
    // and Update.
    SpellCastControl control;
    control.Init(caster.m_handle, nullptr, caster.m_npcType);
    ASSERT_TRUE(control.Cast({ .m_type = SPELL_TARDIVIA,
                               .m_descriptor = SpellsMgr::FindSpellData("Tardivia_Aldren", SPELL_TARDIVIA),
                               .m_aim = { &wand },
                               .m_hold = true }));
    // The first soldier is painted twice but gets one shot, so four directions make a volley of
    // three. The fourth soldier is never painted.
    for (const int painted : { 0, 1, 0, 2 })
    {
        const Vec3 direction = soldiers[painted]->GetChest() - caster.GetChest();
        control.UpdateSpells({ .m_pDirection = &direction });
    }
    control.Release();
    control.Update(0.1f, 1);
    EXPECT_EQ(Get(control.m_lastCastSpell).GetShots().size(), 3u);
    Run(0.3f);
    // Removed while the volley is in the air, so one shot loses its target and the other two must
    // still find theirs.
    soldiers[1]->Remove();
    Run(2);
    for (const int painted : { 0, 2 })
    {
        ASSERT_EQ(soldiers[painted]->m_hits.size(), 1u);
        EXPECT_EQ(soldiers[painted]->m_hits[0].m_mode, HIT_DIRECT);
    }
    EXPECT_TRUE(soldiers[3]->m_hits.empty());
    control.Shutdown();
}

TEST_F(SpellCastingScene, WhatIsHeldEndsWithItsCasterAndWhatFliesLands)
{
    EnterYard();
    Fighter& soldier = Fighter::Spawn({ 5, 0, 20 });
    Fighter& target = Fighter::Spawn({ 5, 0, 5 }, TargetCategory::Good);
    // Four of these are still in the hand. The shield and the stream are launched, but depend on
    // their caster even then.
    const GDBHandle dependent[] = {
        Cast(soldier, SPELL_GLIMMEN, "Glimmen_Aldren", {}),
        Cast(soldier, SPELL_RESERAVO, "Reseravo_Velmira", {}),
        Cast(soldier, SPELL_VOLATILE_FLASK, "VolatileFlask_Grimcloak", {}),
        Cast(soldier, SPELL_IGNIVEX, "Ignivex_Grimcloak", {}),
        Launch(soldier, SPELL_AEGISCA, "Aegisca_Grimcloak", {}),
        Launch(soldier, SPELL_DOLORIX, "Dolorix_Grimcloak", target.GetChest()),
    };
    // Kept out of the list above, as a bolt in flight no longer needs its caster.
    Launch(soldier, SPELL_TORPEX, "Torpex_Grimcloak", target.GetChest());
    Step(2);
    soldier.Remove();
    Step();
    // One frame after the removal they are ending but still there, so their handles can be looked
    // up.
    for (const GDBHandle& spell : dependent)
        EXPECT_EQ(Get(spell).m_phase, SPELL_ENDING) << Get(spell).m_type;
    Run(2);
    // The bolt and the stream's shot that was already flying, both landing after their sender is
    // gone.
    ASSERT_EQ(target.m_hits.size(), 2u);
    EXPECT_FALSE(NPC::Find(target.m_hits[0].m_sender));
    EXPECT_TRUE(SpellsMgr::GetSpells().IsEmpty());
    EXPECT_EQ(CountSpellEffects(), 0);
    for (const GDBHandle& spell : dependent)
    {
        // These spells no longer exist: the launch must do nothing, and sustaining has to say that
        // it ended.
        SpellsMgr::LaunchSpell(&spell);
        EXPECT_EQ(SpellsMgr::SustainSpell(&spell, 0), SustainResult::Ended);
    }
}

TEST_F(SpellCastingScene, ARestartInAFullFightLeavesNothing)
{
    EnterYard();
    const Fighter& soldier = Fighter::Spawn({ 5, 0, 10 });
    Select(SPELL_DOLORIX);
    Hold(MouseButton::Left);
    Launch(soldier, SPELL_IGNIVEX, "Ignivex_Grimcloak", { 5, 0, 14 });
    Run(0.6f);
    // Fills the pool to its limit, so the cast below is refused for want of room alone.
    while (SpellsMgr::GetSpells().GetCount() < SpellsMgr::MaxSpells)
        Launch(soldier, SPELL_GIANT_ROCK, "GiantRock", { 5, 0, 40 });
    // Begins as a real handle, to show that a refusal empties it.
    GDBHandle refused = soldier.m_handle;
    EXPECT_FALSE(SpellsMgr::CastTorpex(&refused, 0, {}));
    EXPECT_TRUE(refused.IsNone());
    Step();

    // A copy, since the hero himself goes with the old mission. The wait below needs his entry
    // gone and a new player there, or it could end too early.
    const GDBHandle oldHero = Hero().m_handle;
    Release(MouseButton::Left);
    MissionMgr::RequestMission(nullptr, StoryLocations[0].m_pMission, true);
    ASSERT_TRUE(RunUntil([&] { return !GameDB::GetEntry(&oldHero) && PlayerMgr::GetFirstPlayer(); }));
    Run(0.5f);
    EXPECT_TRUE(SpellsMgr::GetSpells().IsEmpty());
    EXPECT_EQ(CountSpellEffects(), 0);
    // Cleared so that the hit heard next can only come from the new cast, which shows that casting
    // works again after the restart.
    ClearSounds();
    HeroCastsAt({ 0, 0, 2 }); // too steeply for a ricochet
    EXPECT_TRUE(WasHeard("Play_Torpex_Hit"));

    // Nor does leaving the game.
    const Fighter& giant = Fighter::Spawn({ 5, 0, 10 });
    Launch(giant, SPELL_GIANT_ROCK, "GiantRock", { 5, 0, 40 });
    Launch(giant, SPELL_GLIMMEN, "Glimmen_Aldren", { 5, 2, 20 });
    // Leaves with a rock in the air, the shield key down and the selection screen open, so that
    // all of them have to be cleared away.
    Hold(VK_LSHIFT);
    Press('1');
    Run(0.3f);
    ASSERT_TRUE(IsShown("ScreenSpellSelect"));
    Leave();
    EXPECT_FALSE(IsShown("ScreenSpellSelect"));
}

TEST_F(SpellCastingScene, DescriptorsAreReadByTypeAndAgainWhenEdited)
{
    // No spell has this type, so the descriptor is passed over with a line in the log.
    Describe("Odd", "Teapot");
    Describe("Ab", "SnakeWhip").Set("Speed", 20).Set("Damage", 3).Set("MaxTargets", 99);
    // The <= makes one more than fits, which brings the second message in the log.
    for (int i = 0; i <= SpellDescriptor::MaxPerType; ++i)
        Describe(("Hovrin" + std::to_string(i)).c_str(), "Hovrin");
    EnterYard();
    EXPECT_TRUE(WasLogged("Spell Odd is skipped"));
    EXPECT_TRUE(WasLogged("there are 32 of its type"));
    GDBHandle spell;
    // Refused although Hovrin has descriptors, since GetSpellTraits gives it no operations.
    EXPECT_FALSE(SpellsMgr::Cast(SPELL_HOVRIN, &spell, 0, {}));
    EXPECT_FALSE(SpellsMgr::CastTorpex(&spell, -1, {}));

    const SpellDescriptor* const whip =
        SpellsMgr::GetDescriptor(SpellsMgr::FindSpellData("Ab", SPELL_SNAKEWHIP), SPELL_SNAKEWHIP);
    ASSERT_TRUE(whip);
    // Only the damage was set, and it serves for the head as well.
    EXPECT_EQ(whip->m_headDamage, 3);
    // The 99 asked for is cut down to the largest volley.
    EXPECT_EQ(whip->m_maxTargets, SpellDescriptor::MaxVolley);
    EXPECT_EQ(SpellsMgr::GetLeadSpeed(0, SPELL_SNAKEWHIP), SpellsMgr::GetSpellSpeed(SPELL_TORPEX, 0));
    EXPECT_EQ(
        SpellsMgr::GetLeadSpeed(SpellsMgr::FindSpellData("Ignivex_Aldren", SPELL_IGNIVEX), SPELL_IGNIVEX),
        20);
    EXPECT_EQ(SpellsMgr::GetSpellRange(0, SPELL_AEGISCA), -1);

    NamedData* const node = LevelMgr::FindActiveNamedData("Torpex_Aldren");
    // Found before the edit and used after it: a reload has to keep the descriptor at its index,
    // as casters hold on to that.
    const int torpex = SpellsMgr::FindSpellData("Torpex_Aldren", SPELL_TORPEX);
    node->SetFloat("Speed", 5);
    SpellsMgr::OnLiveEdit(node);
    EXPECT_EQ(SpellsMgr::GetSpellSpeed(SPELL_TORPEX, torpex), 5);
}
