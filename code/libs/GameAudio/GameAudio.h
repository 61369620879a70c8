#pragma once

#include "Audio/AudioManager.h"

struct AnimCommonInfo;
struct CeScreen;
struct GDBHandle;
struct NamedData;

// The sound identity of characters, and the events that animations and screens post. Main thread, or the
// loading thread while a location is loaded.
class GameAudio
{
public:
    // The switch that tells what kind of character an object is, and its values.
    static constexpr AkUniqueID KindGroup = AudioManager::GetIDFromString("Entity_Type");
    static constexpr AkUniqueID KindPlayer = AudioManager::GetIDFromString("Player");
    static constexpr AkUniqueID KindEnemy = AudioManager::GetIDFromString("Enemy");
    static constexpr AkUniqueID KindNpc = AudioManager::GetIDFromString("NPC");
    static constexpr AkUniqueID KindCreature = AudioManager::GetIDFromString("Creature");
    static constexpr AkUniqueID KindCompanion = AudioManager::GetIDFromString("Companion");

    static constexpr std::uint32_t NoCategory = 16;

    // Makes the character's game object. Kind 0 takes that of the category; `info` and `kindOut` may be null.
    // The handle stays where it is until ShutDownCharacterAudio.
    static void SetUpCharacterAudio(AnimCommonInfo* info, const GDBHandle* handle, const NamedData& node,
                                    AkUniqueID kind, std::uint32_t category, AkUniqueID* kindOut = nullptr);
    static void ShutDownCharacterAudio(const GDBHandle* handle); // its sounds play out

    // Has the animation event "Audio" post its sounds on that object; 0 is the global one.
    static void ListenToAnimation(AnimCommonInfo* info, AudioObjectId object);
    // The user data is the object's id.
    static void OnAnimAudioEvent(void* object, const char* eventName, const char* extraText);

    // The game event "Audio": on the entity that the firing track names, if there is one.
    static void OnAudioGameEvent(const char* eventName, CeScreen* screen);

    // Each group of soldiers hands out all six of its voices, in a random order, before it repeats one.
    static const char* PickEnemyVoice(const char* location, const char* soldierType);
};
