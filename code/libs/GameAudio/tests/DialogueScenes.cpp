/*
 * Plays dialogues in a small yard and judges them by what is heard, by the subtitle, and by
 * whether the hero may move. Simple lines go through Say into the controller's queue, while
 * scripted dialogues such as Talk are queued by name or started by a mission state. The scenes
 * then run until IsOver, or cut the speech short in various ways. The last scene follows the
 * companions' regions, which combat triggers, dialogues and game events switch on and off.
 */
#include "SoundSceneTest.h"

#include "GameAudio/CompanionDialogueManager.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/MusicConductor.h"
#include "GameAudio/Subtitles.h"
#include "GameUtils/GameSettings.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <set>

namespace
{
class DialogueScene : public SoundSceneTest
{
protected:
    // Subtitle markers are shown in capitals and without the number at their end: yard_hello-1
    // appears as YARD_HELLO. The second marker, LATER, comes in the middle of the tone and must
    // not replace the first. The middle line of Talk has no event and is passed over without a
    // sound.
    DialogueScene()
    {
        m_bank.EventSound("Hello", "Speech", Tone(500, 1))
            .Spoken()
            .Marker(0, "yard_hello-1")
            .Marker(500, "LATER");
        m_bank.EventSound("Answer", "Speech", Tone(600, 1)).Spoken().Marker(0, "YARD_ANSWER");
        m_bank.Event("Nothing");
        m_yard.Floor(20, 20).Hero({});
        // Both actors stand 4 from the hero, a distance that the check with AreActorsNearPlayer
        // relies on.
        for (const char* name : { "Ann", "Bob" })
            m_yard.Entity(name, "SoundEmitter", { 0, 0, 4 }).Set("EmitterType", "Actor");
        AddDialogue(m_yard.m_level, "Talk", { { "Ann", "Hello" }, { "Ann", "" }, { "Bob", "Answer" } }, true);
    }

    // The settings have to be applied after the base has set the game up, or there would be no
    // subtitles to check.
    void SetUp() override
    {
        SoundSceneTest::SetUp();
        g_gameSettings.m_subtitles = 1;
        g_gameSettings.Apply();
    }

    // Queues one simple line made of several events, spoken in turn, and tells whether the
    // controller took it. The delay is how long the line may wait for its turn: with 0.5 it is
    // dropped if the speech before it lasts a second. The record has a fixed array and nothing
    // here checks its bounds, so keep the lists as short as those below.
    static bool Say(const char* speaker, std::vector<const char*> events, int kind = 0, float delay = 10)
    {
        SimpleDialogueRecord record = { .m_speaker = GetHandle(speaker).m_id };
        for (const char* event : events)
            record.m_events[record.m_eventCount++] = Id(event);
        return DialogueController::QueueSimpleDialogue(kind, record, delay);
    }

    static bool IsHeroFree() { return PlayerMgr::GetCurrentPlayer()->m_permissions.m_move; }
    // Covers simple and scripted dialogue alike, and says nothing about sounds that are still
    // fading or about regions at rest.
    static bool IsOver() { return DialogueController::GetCurrentRequest(nullptr) == DIALOGUE_NONE; }
};

// A companion's region that writes down what is done to it.
struct NotedRegion : CompanionDialogueRegion
{
    // The callbacks are plain functions that get the region back through m_pOwner, and the manager
    // is given its address. A region must therefore stay where it was built and must not be
    // copied. With a base size of 2 and a scalar of 3, combat is noted as size6 and its end as
    // size2.
    explicit NotedRegion(bool holdsPlayer) : CompanionDialogueRegion(), m_holdsPlayer(holdsPlayer)
    {
        m_pOwner = this;
        m_pfnResize = [](void* owner, const Vec4& size)
        { Of(owner).m_notes += "size" + std::to_string(int(size.x)) + " "; };
        m_pfnHoldsPlayer = [](void* owner) { return Of(owner).m_holdsPlayer; };
        m_pfnQueueCombatEnterLine = [](void* owner) { Of(owner).m_notes += "enter "; };
        m_pfnQueueCombatExitLine = [](void* owner) { Of(owner).m_notes += "exit "; };
        m_baseSize = { 2, 2, 2, 1 };
        m_combatScalar = 3;
        CompanionDialogueManager::AddRegion(this);
    }
    // Takes the region off the manager's list before its memory goes, since the manager would
    // otherwise keep a dangling pointer.
    ~NotedRegion() { CompanionDialogueManager::RemoveRegion(this); }
    static NotedRegion& Of(void* owner) { return *static_cast<NotedRegion*>(owner); }

    bool m_holdsPlayer;
    std::string m_notes;
};
}

TEST_F(DialogueScene, AWalkThroughTwoAmbiencesThenAMissionStateWithMusicThenTwoLines)
{
    // The volume of each bed hangs on the AmbienceCrossFade parameter, so that one can fade out
    // while the other fades in.
    AddLoop("Wood", "Ambience", 200).Volume("AmbienceCrossFade", 1);
    AddLoop("Cave", "Ambience", 300).Volume("AmbienceCrossFade", 1);
    m_yard.Add("Audio").Set("Type", "AudioData").SetText("DefaultAmbienceBed", "Nothing");
    m_bank.Event("Theme");
    m_bank.EventSound("Sting", "Score", Tone(400, 0.5f));
    m_yard.Add("Music").Set("Type", "MusicControl").SetText("StartMusicEvent", "Theme");
    LevelData::Node& triggers = m_yard.Add("Triggers").Set("Type", "AudioMissionScriptTrigger");
    // The first entry holds for either of two states. The last two share the state Talking: one
    // starts the dialogue, and the other has the data "none", which must not be posted as an
    // event.
    SetTexts(triggers, "State", { "Found,Lost", "Talking", "Talking" });
    SetTexts(triggers, "Data", { "Sting", "Talk", "none" });
    triggers.SetItems("DataType", { "Music", "Dialogue", "SFX" });
    // The strips overlap from 10 to 20, so both beds are heard there. At half a metre each tenth
    // of a second, the hero is in the overlap from tenth 20 to tenth 40 and stops at 25 from tenth
    // 50 on.
    AddAmbienceStrip("Wood", 0, 20);
    AddAmbienceStrip("Cave", 10, 30);
    EnterYard();

    // Each change of what is heard, with the subtitle that stands to it.
    std::string story;
    std::string last;
    for (int tenth = 0; tenth < 110; ++tenth)
    {
        StandAt({ std::min(tenth * 0.5f, 25.0f), 0, 0 });
        // By now the hero stands in the Cave strip alone. The sting lasts half a second, so it is
        // over before the dialogue starts at tenth 75.
        if (tenth == 60 || tenth == 75)
            MusicConductor::m_pSpecialMissionState = tenth == 60 ? "Found" : "Talking";
        const Recording heard = Listen(0.1f);
        std::string now;
        // The beds count from 0.02 on, so that a fading one is noticed. Stings and voices need
        // 0.45, which keeps out a tenth that they fill only in part and which would add a false
        // change to the story.
        for (const int hertz : { 200, 300, 400, 500, 600 })
            if (heard.GetLevel(static_cast<float>(hertz)) > (hertz < 400 ? 0.02f : 0.45f))
                now += std::to_string(hertz) + " ";
        if (heard.GetLevel(500) > 0.45f || heard.GetLevel(600) > 0.45f)
            now += Subtitles::GetText() + std::string(IsHeroFree() ? " " : " frozen ");
        // The exchange stores the new state in every pass and compares it with the one before, so
        // a state that lasts is written once. The Cave bed alone is what remains between the other
        // sounds, and is left out.
        if (std::exchange(last, now) != now && now != "300 ")
            story += now + "| ";
    }
    EXPECT_EQ(story, "200 | 200 300 | 300 400 | 300 500 YARD_HELLO frozen | 300 600 YARD_ANSWER frozen | ");
    EXPECT_TRUE(IsHeroFree() && IsOver() && !Subtitles::IsShown());
    EXPECT_FALSE(WasHeard("none"));
}

TEST_F(DialogueScene, TheQueueHoldsTwoAndAHigherKindWins)
{
    EnterYard();
    // Ann's line is spoken at once and Bob's first one waits. Another of the same kind finds the
    // place taken, but one of kind 2 that can wait pushes the waiting line out. That is why
    // Nothing is heard once, from Ann, and not a second time from Bob.
    EXPECT_TRUE(Say("Ann", { "Nothing", "Hello", "Answer" }));
    EXPECT_TRUE(Say("Bob", { "Nothing" }, 1));
    EXPECT_FALSE(Say("Bob", { "Answer" }, 1));
    EXPECT_FALSE(Say("Bob", { "Answer" }, 2, 0));
    EXPECT_TRUE(Say("Bob", { "Answer" }, 2, 0.5f));
    // Hello takes a second, longer than the 0.5 that Bob's line may wait, so the whole is over
    // soon after it.
    ASSERT_TRUE(RunUntil(IsOver, 1.3f));
    EXPECT_TRUE(CountHeard("Nothing") == 1 && CountHeard("Hello") == 1);
    EXPECT_FALSE(WasHeard("Answer")) << "neither after a line with a subtitle, nor after waiting too long";

    // An event that does not exist must not hold up the queue: Bob is heard almost at once.
    Say("Ann", { "Unknown" });
    Say("Bob", { "Answer" });
    EXPECT_TRUE(ListenAfter(0.2f).Has(600));
}

TEST_F(DialogueScene, ALineThatCannotWaitIsSpokenWhenTheOneBeforeItEndsAtOnce)
{
    EnterYard();
    const GDBHandle ann = GetHandle("Ann");
    // The uncut pass has to come first, because WasHeard looks back over the whole scene and would
    // still find the Answer of the other pass.
    for (const bool isCutShort : { false, true })
    {
        Say("Ann", { "Hello" });
        Run(0.2f);
        // The line is taken even though it cannot wait. Left alone, Ann speaks on for 0.8 seconds
        // and it is dropped; if a cry ends her line now, its turn comes in time.
        EXPECT_TRUE(Say("Bob", { "Answer" }, 0, 0));
        if (isCutShort)
            DialogueController::PlayReactionLine("LRG", &ann);
        ASSERT_TRUE(RunUntil(IsOver));
        EXPECT_EQ(WasHeard("Answer"), isCutShort);
    }
}

TEST_F(DialogueScene, HoweverAScriptedDialogueEndsTheHeroIsFreed)
{
    // The missing speaker has the second line, which shows that the speakers are checked before
    // the first line is spoken. In Mute it is the first event that is unknown, and that ends the
    // dialogue before Bob's turn.
    AddDialogue(m_yard.m_level, "Stranger", { { "Ann", "Hello" }, { "Nobody", "Answer" } }, true);
    AddDialogue(m_yard.m_level, "Mute", { { "Ann", "Unknown" }, { "Bob", "Answer" } }, true);
    EnterYard();
    const auto remove = [](const char* name)
    {
        const GDBHandle handle = GetHandle(name);
        GameDB::Terminate(&handle);
    };
    // The lines are those heard from the start of the case, and endsWithin counts from the moment
    // the action is done. Cancelling with true lets the current line finish, hence up to a second,
    // while false cuts it off. When Ann is removed, her line stops and Bob still speaks his: 1.3
    // seconds hold his one second, but not the 0.8 left of hers as well. That case must stay last,
    // as nothing brings her back.
    const struct
    {
        const char* dialogue;
        float wait;
        std::function<void()> then;
        int lines;
        float endsWithin;
    } cases[] = {
        { "Absent", 0, [] {}, 0, 0.1f },
        { "Stranger", 0, [] {}, 0, 0.1f },
        { "Mute", 0, [] {}, 0, 0.1f },
        { "Talk", 0, [] { DialogueController::CancelScriptedDialogue(true, "Talk"); }, 0, 0.1f },
        { "Talk", 0.2f, [] { DialogueController::CancelScriptedDialogue(true, "Talk"); }, 1, 1 },
        { "Talk", 0.2f, [] { DialogueController::CancelScriptedDialogue(false, "Talk"); }, 1, 0.1f },
        { "Talk", 0.2f, DialogueController::StopAll, 1, 0.1f },
        { "Talk", 0.2f, [&] { remove("Ann"); }, 2, 1.3f },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        // Forgets the sounds of the case before, or its lines would be counted again.
        ClearSounds();
        DialogueController::QueueScriptedDialogue(c.dialogue, 10);
        Run(c.wait);
        c.then();
        EXPECT_TRUE(RunUntil(IsOver, c.endsWithin));
        EXPECT_EQ(CountHeard("Hello") + CountHeard("Answer"), c.lines);
        EXPECT_TRUE(IsHeroFree() && !Subtitles::IsShown());
        // Nothing may follow once the dialogue is over, neither the rest of a line nor the next
        // one.
        EXPECT_EQ(ListenAfter(0.6f).GetPeak(), 0);
    }

    EXPECT_TRUE(Say("Bob", { "Hello", "Answer" }));
    Run(0.2f); // and the location is left in the middle of a line
}

TEST_F(DialogueScene, TheSpeakerMovesHisLipsWithHisVoiceUntilACryCutsHimShort)
{
    // Two seconds of tone with a gap from 0.5 to 0.75 seconds, at which the lips have to rest.
    Samples halting = Tone(500, 2);
    std::fill_n(halting.m_values.begin() + Samples::UsualRate / 2, Samples::UsualRate / 4, 0.0f);
    m_bank.EventSound("Halting", "Speech", halting).Marker(0, "HALTING");
    m_bank.Sound("Ouch", "Speech", Tone(700, 0.5f));
    m_bank.Sound("Dying", "Speech", Tone(800, 0.5f));
    m_bank.Dialogue("Speech_Emotes")
        .Path({ "Carl", "Spell_Hit", "SML" }, "Ouch")
        .Path({ "Carl", "Spell_Hit", "DEATH" }, "Dying");
    m_yard.Entity("Carl", "SoundEmitter");
    EnterYard();

    // The callbacks capture nothing, so what they write to has to be static. The controller is
    // also given the addresses of the handle and the callbacks, which are used for as long as the
    // entity is known, even after this body ends.
    static std::string s_body;
    s_body.clear();
    static GDBHandle s_carl;
    s_carl = GetHandle("Carl");
    static DialogueEntityCallbacks s_callbacks = {
        .m_pfnTalkAnimation = [](void*, const char* animation) { s_body += animation ? "lips " : "still "; },
        .m_pfnStartTalking = [](void*) { s_body += "start "; },
        .m_pfnEndTalking = [](void*) { s_body += "end "; },
        .m_voice = Id("Carl"),
    };
    DialogueController::AddEntity(&s_carl, &s_callbacks);

    Say("Carl", { "Halting" });
    Say("Carl", { "Answer" });
    Run(1);
    // One second covers the tone, its gap and the tone again.
    EXPECT_EQ(s_body, "start lips still lips ");
    EXPECT_TRUE(DialogueController::IsSpeaking(&s_carl));
    // A small cry does not interrupt his speech, but a death cry does. It ends the talking in good
    // order, and the waiting Answer is dropped with the line.
    EXPECT_FALSE(DialogueController::PlayReactionLine("SML", &s_carl));
    EXPECT_TRUE(DialogueController::PlayReactionLine("DEATH", &s_carl));
    EXPECT_TRUE(ListenAfter().Has(800));
    EXPECT_EQ(s_body, "start lips still lips still end ");
    // The death cry is itself not to be interrupted; once it has faded, the same small cry is
    // taken.
    EXPECT_FALSE(DialogueController::PlayReactionLine("SML", &s_carl));
    EXPECT_EQ(ListenAfter(0.5f).GetPeak(), 0);
    EXPECT_TRUE(DialogueController::PlayReactionLine("SML", &s_carl));
    EXPECT_TRUE(ListenAfter().Has(700));

    s_body.clear();
    // With the lips switched off, none of the callbacks is called for this combat line, yet its
    // subtitle is still shown.
    GameEventManager::Fire("LipFlap", "OFF");
    Say("Carl", { "Halting" }, DIALOGUE_COMBAT);
    Run(1);
    EXPECT_EQ(s_body, "");
    EXPECT_STREQ(Subtitles::GetText(), "HALTING");

    // The scene that has switched them off is cut short.
    g_missionRequests.m_missionFailed = true;
    // The failed mission makes the location start again. The old handle then leads to no data, so
    // Carl has to be looked up and added once more. His lips move again, which shows that the
    // switch does not outlast its scene.
    ASSERT_TRUE(RunUntil([] { return !GameDB::GetData(&s_carl); }));
    s_body.clear();
    s_carl = GetHandle("Carl");
    DialogueController::AddEntity(&s_carl, &s_callbacks);
    Say("Carl", { "Halting" });
    Run(0.3f);
    EXPECT_EQ(s_body, "start lips ");
}

TEST_F(DialogueScene, CompanionsChangeWithCombatAndRestAfterADialogue)
{
    LevelData::Node& triggers = m_yard.Add("Triggers")
                                    .Set("Type", "AudioMissionScriptTrigger")
                                    .Set("IsSpecialMissionControlType", "FALSE");
    SetTexts(triggers, "State", { "Fight", "Peace" });
    SetTexts(triggers, "Data", { "Enable_TriggerDialogue", "Disable_TriggerDialogue" });
    EnterYard();
    NotedRegion here(true);
    NotedRegion elsewhere(false);
    for (const char* state : { "Fight", "Peace" })
    {
        // The state starts the trigger, which switches the dialogue of all regions. The few frames
        // let it arrive before the next state replaces it.
        g_pretend.m_missionState = state;
        Step(3);
    }
    // Both regions change their size, but a combat line is queued just where the player is.
    EXPECT_EQ(here.m_notes, "size6 enter exit size2 ");
    EXPECT_EQ(elsewhere.m_notes, "size6 size2 ");

    // More than two hold the player.
    NotedRegion others[] = { NotedRegion(true), NotedRegion(true), NotedRegion(true) };
    // A hundred picks among four regions leave a chance of about one in a million million that one
    // is missed, if all are equally likely. The region without the player must not turn up at all.
    std::set<CompanionDialogueRegion*> picked;
    for (int i = 0; i < 100; ++i)
        picked.insert(CompanionDialogueManager::PickRandomRegion());
    EXPECT_EQ(picked, (std::set<CompanionDialogueRegion*>{ &here, &others[0], &others[1], &others[2] }));

    EXPECT_TRUE(DialogueController::AreActorsNearPlayer(5, "Talk"));
    EXPECT_FALSE(DialogueController::AreActorsNearPlayer(3, "Talk"));
    DialogueController::QueueScriptedDialogue("Talk", 10);
    ASSERT_TRUE(RunUntil(IsOver));
    // The regions rest for about 5 seconds after a dialogue: still off at 4.8, armed again at 5.2.
    Run(4.8f);
    EXPECT_EQ(here.m_state, COMPANION_DIALOGUE_OFF);
    Run(0.4f);
    EXPECT_EQ(here.m_state, COMPANION_DIALOGUE_ARMED);
    // The event also reaches a region that does not hold the player.
    GameEventManager::Fire("CompanionDialogue", "Disable");
    EXPECT_EQ(elsewhere.m_state, COMPANION_DIALOGUE_OFF);
}
