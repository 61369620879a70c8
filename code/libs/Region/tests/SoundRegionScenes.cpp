/*
 * Checks the regions that make sound: audio triggers, music changes, conversations and a
 * companion's remarks. A test puts its extra sounds into m_bank and its regions into m_yard, then
 * calls EnterWithLines, which adds the spoken lines, saves the bank and enters the level, so
 * whatever the level needs must be described before that call. Results are counts of what was
 * heard, or the level of a tone in a recording, which is why sounds that must be told apart have
 * different frequencies.
 */
#include "RegionSceneTest.h"

#include "Audio/AudioManager.h"
#include "Entity/tests/Soldier.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/MusicConductor.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Region/CharacterDialogueRegion.h"
#include "Region/ConversationRegions.h"
#include "Region/RegionTriggerHistory.h"
#include "SampleData/Content/Sounds.h"
#include "tests/support/Recording.h"

namespace
{
class SoundRegionScene : public RegionSceneTest
{
protected:
    // Each line lasts half a second, and makes a dialogue of its name.
    void EnterWithLines(std::initializer_list<const char*> lines)
    {
        // Ann speaks every line, so the distance from a conversation's region to its actors is the
        // distance to Middle.
        m_yard.Entity("Ann", "SoundEmitter", Middle).Set("EmitterType", "Actor");
        for (const char* line : lines)
        {
            m_bank.EventSound(line, "Speech", Tone(500, 0.5f)).Spoken().Marker(0, line);
            AddDialogue(m_yard.m_level, line, { { "Ann", line } }, false);
        }
        // The bank has to be saved and named in the level data before EnterYard loads the level.
        ASSERT_TRUE(m_bank.SaveLoose("."));
        AddSoundBanks(m_yard.m_level, { "Yard" });
        EnterYard();
    }

    LevelData::Node& Talk(const char* name, const Vec3& position, const char* conversation)
    {
        // These values suit most tests. One that needs another distance uses Change on the
        // returned node, as the property is set already.
        return Region(name, "Region_TriggerDialogue", position)
            .Set("EnterConversation", conversation)
            .Set("ActorsMaxDistance", 50)
            .Set("Timeout", 5);
    }

    // The default outlasts a line of half a second, so a line that starts on arrival is over
    // before the next move.
    static void Linger(const Vec3& position, float seconds = 1.5f)
    {
        GoTo(position);
        Run(seconds);
    }

    SoundBank m_bank{ "Yard" };
};
}

TEST_F(SoundRegionScene, SoundsStartAtTheEntryAndDoNotOutliveTheirRegion)
{
    Region("Door", "Region_AudioTrigger")
        .SetText("EnterEvent", "Creak")
        .SetText("ExitEvent", "Slam")
        .Set("DoNotTriggerIfPlaying", "true");
    Region("Well", "Region_AudioTrigger", { 5, 0, 0 })
        .SetText("EnterEvent", "Drip")
        .Set("StreamAsRequired", "true")
        .Set("DoNotTriggerIfPlaying", "true");
    Region("Hall", "Region_AudioTrigger", { 10, 0, 0 })
        .Set("TriggerType", "MusicChange")
        .SetText("NewMusicEvent", "Theme");
    EnterWithLines({ "Creak", "Drip", "Theme" });

    // The second visit falls within the half second of the first Creak, so DoNotTriggerIfPlaying
    // drops its entry sound, while both exits count. After the pause of a second Creak has ended,
    // and the third visit brings it again.
    Visit();
    Visit();
    EXPECT_TRUE(CountHeard("Creak") == 1 && CountHeard("Slam") == 2);
    Run(1);
    Visit();
    Linger({ 5, 0, 0 }, 0.2f);
    EXPECT_TRUE(CountHeard("Creak") == 2 && CountHeard("Drip") == 1);
    // Drip has played for only 0.2 of its 0.5 seconds, so Well is removed while its sound still
    // runs.
    Remove("Door");
    Remove("Well");
    Linger({ 10, 0, 0 });
    EXPECT_TRUE(WasHeard("Theme") &&
                MusicConductor::GetCurrentMusicEvent() == AudioManager::GetIDFromString("Theme"));
}

TEST_F(SoundRegionScene, MusicThatEndedWithARegionBeginsAgainAfterTheLoad)
{
    // The theme is at 300 and the sting at 400, so a recording shows which of them plays.
    m_bank.EventSound("Theme", "Score", Tone(300, 1, 0.2f)).Loop();
    m_bank.EventSound("Sting", "Score", Tone(400, 0.5f));
    m_yard.Add("Music").Set("Type", "MusicControl").SetText("StartMusicEvent", "Theme");
    Region("Back", "Region_AudioTrigger").Set("TriggerType", "MusicChange").SetText("NewMusicEvent", "Theme");
    // The queued music event is named in "ValidSpells".
    AddEvent(AddEventRegion(m_yard.m_level, "Shock", Middle), "ON_ENTER", "QueueMusic")
        .Set("ValidSpells", "Sting");
    EnterWithLines({});
    Visit();
    EXPECT_TRUE(Listen(0.3f).Has(400));

    // In the same location, and without a failure that would have ended the music.
    MissionMgr::RequestMission(nullptr, LevelMgr::GetMissionName(), false);
    Run(3);
    EXPECT_TRUE(Listen(0.2f).Has(300));
}

TEST_F(SoundRegionScene, AConversationWaitsForItsDelayAndItsActors)
{
    Talk("Late", Middle, "Hello").Set("TriggerDelay", 1.5f).Set("ExitConversation", "Farewell");
    Talk("Far", { 10, 0, 0 }, "Shout").Change("ActorsMaxDistance", 5);
    EnterWithLines({ "Hello", "Farewell", "Shout" });

    // 1.2 seconds are less than the delay of 1.5, so leaving cancels Hello, though the exit still
    // has its Farewell. The later stay of 3 seconds covers the delay and the line. Far stands 10
    // units from Ann and allows 5, so Shout is not heard.
    Linger(Middle, 1.2f);
    Linger(Away);
    EXPECT_TRUE(!WasHeard("Hello") && CountHeard("Farewell") == 1);
    Linger(Middle, 3);
    Linger({ 10, 0, 0 });
    EXPECT_TRUE(CountHeard("Hello") == 1 && !WasHeard("Shout"));
}

TEST_F(SoundRegionScene, OnlyAConversationThatWasHeardIsGoneAfterACheckpoint)
{
    Talk("Near", Middle, "Hello").Set("TriggerOnce", "true");
    Talk("Far", { 10, 0, 0 }, "Shout").Set("TriggerOnce", "true").Change("ActorsMaxDistance", 5);
    EnterWithLines({ "Hello", "Shout" });
    Linger(Middle);
    Linger({ 10, 0, 0 });
    EXPECT_TRUE(WasHeard("Hello") && !WasHeard("Shout"));
    // The hero has been in both regions, but Far found no actor near enough. Only Near may be
    // recorded as used up, and so be missing after the restore.
    MissionMgr::SaveCheckpoint(false);
    MissionMgr::RestoreTriggeredRegions();
    EXPECT_TRUE(!Exists("Near") && Exists("Far"));
    ForgetSave();
}

TEST_F(SoundRegionScene, AMissionStartsAConversationWhereverHeIs)
{
    Talk("Apart", Middle, "Hello").Set("ExitConversation", "Farewell");
    Talk("Around", Away, "Shout").Set("TriggerDelay", 1).Set("Enabled", false);
    EnterWithLines({ "Hello", "Farewell", "Shout" });
    for (const char* name : { "Apart", "Around" })
    {
        TriggerDialogueRegion& region = *Find<TriggerDialogueRegion>(name);
        // Around starts disabled, so the request alone would not do. The 2 seconds that follow
        // cover its delay of 1 and the half second of the line.
        region.m_enabled = region.m_startRequested = true;
        Run(2);
    }
    EXPECT_TRUE(CountHeard("Hello") == 1 && CountHeard("Shout") == 1 && !WasHeard("Farewell"));
}

TEST_F(SoundRegionScene, ASecondVisitHasOtherWordsAndAThirdNone)
{
    Talk("Gate", Middle, "Hello").Set("UseAlternativeOnRespawn", true).Set("AltEnterConversation", "Again");
    Talk("Once", { 10, 0, 0 }, "Single").Set("TriggerOnce", "true");
    EnterWithLines({ "Hello", "Again", "Single" });
    // The rounds give Hello, then Again, then silence at Gate; Once speaks in the first round
    // only.
    for (int round = 0; round < 3; ++round)
    {
        Linger(Middle);
        Linger({ 10, 0, 0 });
    }
    EXPECT_TRUE(CountHeard("Hello") == 1 && CountHeard("Again") == 1 && CountHeard("Single") == 1);

    // The silent third visit is counted too. The history is limited: ten newer names push Gate
    // out, while "0", the oldest of the ten, is still held.
    EXPECT_EQ(RegionTriggerHistory::GetCount("Gate"), 3);
    for (const char* name : { "0", "1", "2", "3", "4", "5", "6", "7", "8", "9" })
        RegionTriggerHistory::Add(name);
    EXPECT_TRUE(RegionTriggerHistory::GetCount("Gate") == 0 && RegionTriggerHistory::GetCount("0") == 1);
}

TEST_F(SoundRegionScene, ACompanionGreetsRestsAndIsHeardFartherInAFight)
{
    // The region follows Friend, so its own place at x = 20 does not matter. Equal cooldown limits
    // give every rest the same length, 5 seconds.
    Region("Near", "Region_CharacterDialogue", { 20, 0, 0 })
        .Set("AttachedToEntity", "Friend")
        .SetText("GenericEvent", "Hello")
        .SetText("CombatGenericEnterEvent", "Charge")
        .SetText("CombatEvent", "Taunts")
        .Set("CooldownMin", 5)
        .Set("CooldownMax", 5)
        .Set("Timeout", 1)
        .Set("CombatScalar", 4);
    // Taunts sound at 700 and the lines at 500, so the level measured below cannot come from Hello
    // or Charge.
    m_bank.Sound("Taunt", "Speech", Tone(700, 0.5f));
    m_bank.Dialogue("Taunts").Path({ "Friend", Any, Any }, "Taunt");
    DescribeSoldier(m_yard.Entity("Friend", "Grimcloak2")).SetText("Character", "Friend");
    EnterWithLines({ "Hello", "Charge" });

    Linger(Middle, 2.5f);
    EXPECT_FALSE(WasHeard("Hello"));
    Run(1.5f);
    Linger(Away, 4);
    Linger(Middle);
    EXPECT_EQ(CountHeard("Hello"), 1);
    GoTo(Away);
    Linger(Middle);
    EXPECT_EQ(CountHeard("Hello"), 2);

    // This place is meant to lie beyond the usual reach, and within it once the fight applies
    // CombatScalar.
    GoTo({ 3, 0, 0 });
    CompanionDialogueManager::GetFlags() = { .m_inCombat = true, .m_enterLineRequest = true };
    Run(1);
    EXPECT_TRUE(WasHeard("Charge"));
    int taunts = 0;
    bool wasTaunting = false;
    // A hundred recordings of a tenth make 10 seconds. Only a change from silence to sound counts,
    // so a taunt that spans several recordings is counted once.
    for (int tenth = 0; tenth < 100; ++tenth)
    {
        const bool isTaunting = Listen(0.1f).GetLevel(700) > 0.1f;
        taunts += !std::exchange(wasTaunting, isTaunting) && isTaunting;
    }
    EXPECT_EQ(taunts, 2) << "one after each rest";
}
