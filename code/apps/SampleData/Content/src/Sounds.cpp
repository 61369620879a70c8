/*
 * Builds the game's sound banks, and writes the level nodes that put them to use. MakeSounds
 * starts with the tree of buses in the Init bank and the events in the Global bank, which act on
 * those buses by name, then hands the whole set of packages on so that music, effects and speech
 * can be added. The functions that take a LevelData stand apart from this: they store event and
 * bank names as text, so such a name has to agree with one in the banks.
 */
#include "SampleData/Content/Sounds.h"

#include "GameAudio/FEMusic.h"
#include "SampleData/Formats/LevelData.h"

namespace
{
// The second argument of Bus is the parent, and a parent comes before its children. Menu and
// Cutscene sit beside World, not below it, so an event that pauses World does not name them.
void AddBuses(SoundBank& init)
{
    init.Bus("Master");
    init.Bus("Music", "Master").Volume("FE_Music", 100);
    init.Bus("Speech", "Master").Volume("FE_Speech", 100).Meter("Character_Speech_Volume");
    init.Bus("Effects", "Master").Volume("FE_SFX", 100);
    for (const char* bus : { "Score", "Jukebox" })
        init.Bus(bus, "Music");
    for (const char* bus : { "Menu", "Cutscene", "Ambience", "World" })
        init.Bus(bus, "Effects");
    init.Bus("Rumble", "World").Motion();
}

// What the game posts when its state changes.
void AddGameEvents(SoundBank& global)
{
    constexpr AkUniqueID MenuOpens = 0x47428A95;
    constexpr AkUniqueID GamePlays = 0xA88D2CFE;
    constexpr AkUniqueID CinematicPlays = 0xB618BE16;

    global.Event(MenuOpens).Pause("World").Pause("Speech");
    global.Event(GamePlays).Resume("World").Resume("Speech");
    // Without an action, this leaves World and Speech as the state before it left them.
    global.Event(CinematicPlays);
    // The menu may have paused both buses on the way here. They are stopped first and resumed
    // afterwards: the other way round, the paused sounds could be heard again before they stop.
    global.Event(FEMusic::FrontEndStateEvent)
        .StopEverywhere("World")
        .StopEverywhere("Speech")
        .Resume("World")
        .Resume("Speech");
    global.Event("Reset_States").SetState("Mission_Location", Any);
    global.Event("Pause_All").Pause("Master");
    global.Event("Resume_All").Resume("Master");
    global.Event("Pause_Rumble").Pause("Rumble");
    global.Event("Resume_Rumble").Resume("Rumble");

    global.Event("Stop_AmbienceBed").StopEverywhere("Ambience", 1000);
    global.Event("MUTE_AMBIENCE").Mute("Ambience");
    global.Event("UNMUTE_AMBIENCE").Unmute("Ambience");
    global.Event("MuteFE_SFX").Mute("Menu");
    global.Event("UnMuteFE_SFX").Unmute("Menu");
    global.Event("Pause_FE_JukeboxStart").Pause("Score");
    // Undoes Pause_FE_JukeboxStart. The event below has the same stop, but leaves Score as it is.
    global.Event("Resume_FE_JukeboxEnd").StopEverywhere("Jukebox", 300).Resume("Score");
    global.Event("ARCANISTWIRELESS_STOP").StopEverywhere("Jukebox", 300);

    global.Event("Skip_Cutscene").StopEverywhere("Cutscene", 100);
    global.Event("Restart_Cutscene").StopEverywhere("Cutscene");
    global.Event("End_Cutscene"); // its sound may ring on
}
}

SoundPackages MakeSounds()
{
    SoundPackages sound;
    AddBuses(sound.Bank("Init"));
    AddGameEvents(sound.Bank("Global"));
    AddMusic(sound);
    AddSoundEffects(sound);
    AddSpeech(sound);
    return sound;
}

void AddLocationSound(LevelData& level, const char* ambienceEvent, const char* musicEvent)
{
    level.Add("Audio").Set("Type", "AudioData").SetText("DefaultAmbienceBed", ambienceEvent);
    level.Add("Music")
        .Set("Type", "MusicControl")
        .SetText("StartMusicEvent", musicEvent)
        .SetText("StopMusicEvent", "Music_Stop")
        .SetText("DeathMusicEvent", "Music_Death")
        .SetText("MissionFailMusicEvent", "Music_Death");
}

void AddSoundEmitter(LevelData& level, const std::string& name, const char* event, const Vec3& position,
                     float radius)
{
    level.Add(name)
        .Set("EntityType", "SoundEmitter")
        .Set("Creation", "Immediate")
        .Set("Position", position)
        .Set("Radius", radius)
        .SetText("AudioEventName", event);
}

void AddSoundBanks(LevelData& level, const std::vector<std::string>& banks)
{
    // Keys count from 0 in the order of the list. An empty list still adds the node, with no banks
    // in it.
    LevelData::Node& node = level.Add("Soundbank_Location").Set("Type", "Soundbanks");
    for (int i = 0; i < std::ssize(banks); ++i)
        node.SetText(NameKey::MakeIndexed("Bank", i), banks[i]);
}

void AddDialogue(LevelData& level, const std::string& name, const std::vector<DialogueLine>& lines,
                 bool freezesPlayer)
{
    // An actor and a speech line belong together by having the same index, so both are set in one
    // step.
    LevelData::Node& node = level.Add(name).Set("PlayerFreeze", freezesPlayer);
    for (int i = 0; i < std::ssize(lines); ++i)
        node.SetText(NameKey::MakeIndexed("Actor", i), lines[i].m_actor)
            .SetText(NameKey::MakeIndexed("SpeechLine", i), lines[i].m_event);
}
