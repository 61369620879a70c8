/*
 * Plays the mission script of the viaduct battle on a straight bridge: one giant walks into the
 * stone knights and is beaten, and a second one tears out rocks and throws them. The fixture
 * supplies the entities under the names by which the script looks for them. The hero is carried
 * along by FightUntil, which runs the frames until a condition on the current giant holds. The
 * order of the steps is that of the script, so each must be reached before the next is tried.
 */
#include "Entity/AnimPhysObj.h"
#include "MissionMgr/tests/MissionSceneTest.h"
#include "Npc/StoneKnight.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>

namespace
{
class ViaductScene : public MissionSceneTest
{
protected:
    ViaductScene()
    {
        m_bridge.Floor(14, 200).Hero({ 0, 0, -90 }).Script("mis_08a_viaduct_giants_battle");
        AddEffects(m_bridge.m_pack);
        // Both giants, like the debris below, are there on demand only, so that their appearing is
        // the script's doing.
        for (const char* name : { "M08A_GIANT_1", "M08A_GIANT_2" })
            AddCreature(m_bridge.m_pack, m_bridge.m_level, "Giant", name, { 0, 0, 60 }, 180)
                .Change("Creation", "OnDemand");
        AddGate(m_bridge.m_pack, m_bridge.m_level, Debris, { 0, 0, -99 }).Change("Creation", "OnDemand");
        for (int i = 0; i < 5; ++i)
        {
            // Five stretches of 22, end to end: the first from z 60 to 38, the last from -28 to
            // -50.
            const float from = 60 - 22.0f * i;
            DescribePath(m_bridge.Entity("M08A_GIANT_PATH_" + std::to_string(i + 1), "Path"),
                         { { 0, 0, from }, { 0, 0, from - 11 }, { 0, 0, from - 22 } });
        }
        for (int group = 1; group <= 4; ++group)
        {
            // Group 1 stands at z -36 and group 4 at 30. The giant comes from z 60, so he meets
            // group 4 first, on his second stretch from 38 to 16.
            const float z = 22.0f * group - 58; // their posts lie before the end of his path
            const std::string number = std::to_string(group);
            AddRegion(m_bridge.m_level, "M08A_StoneKnight_Trigger_" + number + "A", "Region_None",
                      { 0, 0, z }, { 14, 4, 8 });
            for (const bool left : { true, false })
            {
                const std::string side = left ? "L_" : "R_";
                const float x = left ? -1.0f : 1.0f;
                AddCreature(m_bridge.m_pack, m_bridge.m_level, "StoneKnight",
                            "M08A_StoneKnight_" + side + number, { 5 * x, 0, z }, 0);
                // From the side of the bridge to near its middle, and 4 towards the giant. Group 4
                // ends at z 34.
                DescribePath(m_bridge.Entity("M08A_StoneKnight_" + side + "Path_" + number, "Path"),
                             { { 5 * x, 0, z }, { 3 * x, 0, z + 2 }, { x, 0, z + 4 } });
            }
        }
    }

    // He keeps away from the giant, and hits him now and then, if with anything.
    bool FightUntil(const std::function<bool(const Giant&)>& condition, SpellType spell = SPELL_NONE)
    {
        return RunUntil(
            [&, frame = 0]() mutable
            {
                const Giant* const giant = Find<Giant>(m_pGiant);
                if (!giant || condition(*giant))
                    return true;
                // Moved along in each round, 17 before the giant on the side he walks to, so that
                // he is near enough to matter and out of reach.
                Hero().m_worldMatrix.SetTranslation({ 0, 0, giant->GetPosition().z - 17 });
                HitMessage hit;
                hit.m_bodyDamage = 100;
                hit.m_sender = Hero().m_handle;
                hit.m_spellType = spell;
                // Hits in the first round, the 46th, the 91st and so on. The count does not rise
                // without a spell.
                if (spell != SPELL_NONE && frame++ % 45 == 0)
                    EventSys::Send(&giant->m_handle, &hit);
                return false;
            },
            60);
    }

    static constexpr char Debris[] = "M08A_Giant_Rock_Debris_0";

    Location m_bridge;
    // Whom FightUntil follows. The test changes it when the second giant's turn comes.
    const char* m_pGiant = "M08A_GIANT_1";
};
}

TEST_F(ViaductScene, TheFirstGiantBreaksAKnightAndFallsAndTheSecondThrowsThreeRocks)
{
    SetFrameTime(33);
    Enter(m_bridge);
    ASSERT_TRUE(Reaches("M08A_STATE_INTRO"));
    // A few frames for the script to settle in its state before the event that starts the mission.
    Step(3);
    GameEventManager::Fire("M08A_StartMission", nullptr);
    Hero().m_invulnerable = true;
    // Either knight of group 4 will do, as it is the first the giant comes to. No spell is given
    // here, so the giant alone must have broken it.
    const auto isKnightBroken = [](const Giant&)
    { return !Exists("M08A_StoneKnight_L_4") || !Exists("M08A_StoneKnight_R_4"); };
    ASSERT_TRUE(FightUntil(isKnightBroken));
    TakePicture("viaduct, the first knight falls");
    const auto roars = [](const Giant& giant) { return giant.GetState() == GIANT_STATE_RAGE; };
    // The two spells have their order: hits first drive him to rage, and only then is he calmed,
    // which lets the script go on to the second wave.
    ASSERT_TRUE(FightUntil(roars, SPELL_TORPEX));
    ASSERT_TRUE(FightUntil([](const Giant& giant) { return giant.m_isCalm; }, SPELL_TARDIVIA));
    ASSERT_TRUE(Reaches("M08A_STATE_WAVE_2"));

    m_pGiant = "M08A_GIANT_2";
    Step(3);
    ASSERT_TRUE(FightUntil([](const Giant&) { return Exists("M08A_Giant_Rock"); }));
    // The debris was laid out at z -99, so being within 6 of the giant shows that it was made at
    // his place.
    ASSERT_TRUE(Exists(Debris));
    EXPECT_LT(Distance(Find<AnimPhysObj>(Debris)->m_placement.GetTranslation(),
                       Find<Giant>(m_pGiant)->GetPosition()),
              6);
    TakePicture("viaduct, a giant tears out a rock");
    int rocks = 0;
    const auto setsOut = [&](const Giant& giant)
    {
        // The highest count seen is kept, and taken before the state is looked at, so that the
        // round in which he sets out counts as well.
        rocks = std::max(rocks, giant.m_actionCount);
        return giant.GetState() == GIANT_STATE_TRAVELING;
    };
    ASSERT_TRUE(FightUntil(setsOut));
    EXPECT_EQ(rocks, 3);
}
