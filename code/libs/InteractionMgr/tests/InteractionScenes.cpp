/*
 * Plays interactions in a small yard: the hero is put in places, the use key is pressed, and the
 * prompt's text tells which offer has the focus. Offers come from level data as dialogue regions,
 * switches and an action trigger, so the tests cover the way from a node to its callbacks. Some
 * replace an offer's callback after the yard is entered, because the entity does not exist before.
 */
#include "Region/tests/RegionSceneTest.h"

#include "Entity/Switch.h"
#include "InteractionMgr/InteractionMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Npc/FriendMgr.h"
#include "Region/ConversationRegions.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

namespace
{
class InteractionScene : public RegionSceneTest
{
protected:
    static constexpr int UseKey = VK_SPACE;

    // The region reaches further than the proximity of 1.5, so the distance decides: 2 away there
    // is no prompt, 1 away there is.
    LevelData::Node& Offer(const char* name, const char* type, const Vec3& position)
    {
        return Region(name, "Region_TriggerDialogue", position, { 6, 1, 6 })
            .Set("InteractionRequired", "True")
            .Set("InteractionType", type)
            .Set("Proximity", 1.5f);
    }

    static std::string GetPromptAt(const Vec3& position)
    {
        GoTo(position, 3);
        const char* const text = InteractionMgr::GetPromptText();
        // Null becomes "none", so that both outcomes compare as strings.
        return text ? text : "none";
    }
    static bool IsPromptShown()
    {
        return CeFrontEndMgr::IsScreenActive(CeFrontEndMgr::FindScreen("ScreenPrompts_SCN"));
    }
};
}

TEST_F(InteractionScene, ThePromptFollowsTheOfferInReachAndSight)
{
    Offer("Friend", "IT_TALK", { 0, 0, 0 });
    Offer("Statue", "IT_EXAMINE", { 2, 0, 0 });
    Offer("Hidden", "IT_COLLECT", { 10, 0, 0.5f });
    // An unknown type becomes IT_NONE, which can take the focus but has no prompt.
    Offer("Odd", "IT_DANCE", { 20, 0, 0 });
    m_yard.Wall({ 10, 0, 0 }, { 3, 3, 0.2f });
    EnterYard();

    // The hero looks along +z. From { 0, 0, 1 } the friend is behind him, and a talk needs him in
    // front. The statue can be used from behind, but not from straight behind, hence 2.2 and 10.2.
    // At -0.7 the hidden offer is about 1.2 away, within reach, but the wall stands between.
    const struct
    {
        Vec3 place;
        const char* prompt;
    } walk[] = {
        { { 0, 0, -2 }, "none" },           { { 0, 0, -1 }, "GSBP_talk" },
        { { 2, 0, -1 }, "GSBP_xmn" },       { { 0, 0, 1 }, "none" },
        { { 2.2f, 0, 1 }, "GSBP_xmn" },     { { 10, 0, -0.7f }, "none" },
        { { 10.2f, 0, 1 }, "GSBP_collct" }, { { 20, 0, -1 }, "none" },
    };
    for (const auto& step : walk)
        EXPECT_EQ(GetPromptAt(step.place), step.prompt) << &step - walk;

    GoTo({ 0, 0, -1 }, 30);
    EXPECT_TRUE(IsPromptShown());
    TakePicture("interaction-prompt");
    // The lock takes the hero's permission, and with it the focus, although he has not moved.
    Hero().m_cinematicLock = true;
    EXPECT_EQ(GetPromptAt({ 0, 0, -1 }), "none");
    Hero().m_cinematicLock = false;
    Step(3);
    // Removing the owner must close the screen too, not just clear the focus.
    Remove("Friend");
    Run(1);
    EXPECT_FALSE(IsPromptShown());
}

TEST_F(InteractionScene, ASwitchCountsItsUsesAndGoesAfterTheLast)
{
    AddSwitch(m_yard.m_level, "Twice", { 0, 0, 1 }, 2).Set("PersistentDataName", "Pulls");
    AddSwitch(m_yard.m_level, "Always", { 10, 0, 1 });
    EnterYard();
    PersistentDataChunk& chunk = *PersistentDataMgr::GetGlobalChunk();
    const int pulls = chunk.AddS32("Pulls");

    // The two values are the places of the switches. Three presses are one more than the first
    // allows, so its count ends at 2 and it is gone; the other has no limit and counts 3.
    for (const float x : { 0, 10 })
    {
        EXPECT_EQ(GetPromptAt({ x, 0, 0 }), "BTN_PLNT_CB");
        for (int use = 0; use < 3; ++use)
            Press(UseKey);
    }
    std::int32_t count = 0;
    EXPECT_TRUE(chunk.GetS32(pulls, &count) && count == 2 && !Exists("Twice"));
    EXPECT_EQ(Find<Switch>("Always")->m_uses, 3);
}

TEST_F(InteractionScene, AnOfferMayGoInItsOwnCallbacks)
{
    AddSwitch(m_yard.m_level, "Shy", { 0, 0, 1 });
    AddSwitch(m_yard.m_level, "Frail", { 10, 0, 1 });
    EnterYard();
    // Replaces the switch's own callback. The owner ends while Focus is still at work, so no
    // prompt may appear.
    Find<Switch>("Shy")->m_offer.m_pfnOnFocus = [](void*) { Remove("Shy"); };
    // Here the focus is held already, and the owner ends inside ActivateCurrent.
    Find<Switch>("Frail")->m_offer.m_pfnOnActivate = [](void*) { Remove("Frail"); };

    EXPECT_EQ(GetPromptAt(Middle), "none");
    GoTo({ 10, 0, 0 }, 2);
    Press(UseKey);
    EXPECT_FALSE(Exists("Frail") || InteractionMgr::GetPromptText());
}

TEST_F(InteractionScene, AnActionIsTakenOnceAndOnlyWithTheCompanionsAlone)
{
    Region("Charge", "Region_ActionTrigger")
        .Set("InteractionRequired", "True")
        .Set("InteractionType", "IT_SWITCH");
    EnterYard();
    GDBHandle npcs[3] = { { 0x70000001 }, { 0x70000002 }, { 0x70000003 } };
    FriendCallbackRecord idle = { .m_pWorldMatrix = &MatrixIdentity };
    for (GDBHandle& npc : npcs)
        FriendMgr::Add(&npc, &idle);
    const Vec3 inside = { 0, 0, -0.8f };

    // With three companions the second text shows, and pressing the key does nothing; with two
    // left, the action can be taken.
    EXPECT_EQ(GetPromptAt(inside), "CHP_5_M07A_CCBP");
    Press(UseKey);
    EXPECT_FALSE(Find<ActionTriggerRegion>("Charge")->m_activated);
    FriendMgr::Remove(&npcs[2]);
    EXPECT_EQ(GetPromptAt(inside), "BTN_PLNT_CB");
    Press(UseKey);
    EXPECT_TRUE(Find<ActionTriggerRegion>("Charge")->m_activated);
    // Once taken, the action is no longer offered.
    EXPECT_EQ(GetPromptAt(inside), "none");
    // The handles and the record are locals, so none may stay listed after this. The third is
    // removed twice, which must do no harm.
    for (GDBHandle& npc : npcs)
        FriendMgr::Remove(&npc);
}

// Each retry runs the game's own leak check.
TEST_F(InteractionScene, EveryRetryOffersAndCreatesTheSame)
{
    Marker("Guest");
    m_yard.Add("Guests").Set("Type", "CreationList").SetItems("Entity", { "Guest" });
    Region("Host", "Region_CreationList", { 10, 0, 0 }).Set("EntityList", "Guests");
    NotingRegion("Once", { 10, 0, 0 }).Set("TriggerOnce", "true");
    Offer("Friend", "IT_TALK", { 0, 0, 0 });
    AddSwitch(m_yard.m_level, "Lever", { 2, 0, 0 });
    EnterYard();

    for (int run = 0; run < 3; ++run)
    {
        SCOPED_TRACE(run);
        // Each run has to start clean, with nothing left from the one before.
        EXPECT_FALSE(Exists("Guest") || InteractionMgr::GetPromptText() || IsPromptShown());
        Visit({ 10, 0, 0 });
        // The second visit must add no note: "Once" triggers a single time in each run.
        Visit({ 10, 0, 0 });
        EXPECT_TRUE(Exists("Guest"));
        EXPECT_EQ(TakeNotes(), "Once");
        EXPECT_EQ(GetPromptAt({ 0, 0, -1 }), "GSBP_talk");
        EXPECT_EQ(GetPromptAt({ 2, 0, -1 }), "BTN_PLNT_CB");

        // A copy, since the hero himself goes away in the retry; the wait ends when this old
        // handle finds nothing.
        const GDBHandle hero = Hero().m_handle;
        MissionMgr::TriggerMissionFailed();
        ASSERT_TRUE(RunUntil([&] { return !GameDB::GetData(&hero); }, 15));
        Run(1);
    }
}

TEST_F(InteractionScene, OfTwoOffersInReachTheNearerAndBetterFacedOneIsTaken)
{
    Offer("Aside", "IT_EXAMINE", { 0.8f, 0, 0 });
    Offer("Ahead", "IT_COLLECT", { 0, 0, 0 });
    EnterYard();

    // Both are within 1.5. From here "Ahead" is 1 away with facing 1, while "Aside" is about 1.28
    // away with facing 0.78. From { 0.8, 0, -1 } it is the reverse.
    EXPECT_EQ(GetPromptAt({ 0, 0, -1 }), "GSBP_collct");
    EXPECT_EQ(GetPromptAt({ 0.8f, 0, -1 }), "GSBP_xmn");

    Find<TriggerDialogueRegion>("Ahead")->m_offer.m_pfnCanFocus = [](void*) { return false; };
    EXPECT_EQ(GetPromptAt({ 0, 0, -1 }), "GSBP_xmn") << "one that refuses is in nobody's way";
}

TEST_F(InteractionScene, ATalkIsOfferedUntilItWasHad)
{
    Offer("Friend", "IT_TALK", Middle).Set("TriggerOnce", "true");
    EnterYard();
    constexpr Vec3 BesideHim = { 0, 0, -1 };
    const auto saveAndLoad = []
    {
        MissionMgr::SaveCheckpoint(false);
        MissionMgr::RestoreTriggeredRegions();
    };

    // Walking up and leaving does not count as a talk, so neither a second walk nor a save may use
    // up the offer.
    for (int walk = 0; walk < 2; ++walk)
    {
        EXPECT_EQ(GetPromptAt(BesideHim), "GSBP_talk");
        GoTo(Away);
        saveAndLoad();
    }
    EXPECT_EQ(GetPromptAt(BesideHim), "GSBP_talk");
    Press(UseKey);
    // After the talk the region still exists but offers nothing; it goes when the saved triggers
    // are restored.
    for (int walk = 0; walk < 2; ++walk)
    {
        EXPECT_EQ(GetPromptAt(BesideHim), "none");
        GoTo(Away);
    }
    saveAndLoad();
    EXPECT_FALSE(Exists("Friend"));
    // Keeps the saved checkpoint from reaching later tests.
    ForgetSave();
}
