#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/SoundData.h"

#include <span>
#include <string>

class LevelData;

// All that the sample game lets hear. A new sound is a line in src/SoundEffects.cpp, made of Instruments.h; a
// new line of speech is a row in src/Speech.cpp. The buses:
//
//     Master - Music   - Score, Jukebox
//            - Speech
//            - Effects - Menu, Cutscene, Ambience, World - Rumble
SoundPackages MakeSounds();

// Its parts.
void AddMusic(SoundPackages& sound);
void AddSoundEffects(SoundPackages& sound);
void AddSpeech(SoundPackages& sound);

struct SpokenLine
{
    const char* m_pId; // of its event, and of its subtitle in the string tables
    float m_voice;     // in hertz
    const char* m_pText;
};
std::span<const SpokenLine> GetSpokenLines();
std::span<const SpokenLine> GetFilmLines();

// The spells whose names a caster calls out, by the event "Incant_<name>".
inline constexpr const char* SpokenSpells[] = { "Torpex",   "Disarmis", "Ignivex", "Dolorix",
                                                "Tardivia", "Saxifex",  "Aegisca" };

// The collision materials that have steps of their own.
inline constexpr const char* FloorMaterials[] = { "COL_Stone", "COL_Wood", "COL_Metal", "COL_Carpet",
                                                  "COL_Water" };

// ---- In a location

// Wind for its ambience, and the music of the game.
void AddLocationSound(LevelData& level, const char* ambienceEvent = "Play_Wind",
                      const char* musicEvent = "Music_Play");
// Plays while the listener is within the radius.
void AddSoundEmitter(LevelData& level, const std::string& name, const char* event, const Vec3& position,
                     float radius);
void AddSoundBanks(LevelData& level, const std::vector<std::string>& banks); // loaded with the location

struct DialogueLine
{
    std::string m_actor; // the name of an entity, or "Player_Actor"
    std::string m_event;
};
void AddDialogue(LevelData& level, const std::string& name, const std::vector<DialogueLine>& lines,
                 bool freezesPlayer = false);
