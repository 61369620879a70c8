/*
 * Sets characters up as game objects of the sound engine, posts the audio events that animations
 * and the front end name, and deals out voice names for enemies. Set-up registers the object,
 * hooks its animation and sets its switches; shut-down takes back the registration and the
 * memberships. Both event routes end in a post on one game object and fall back to the global
 * object when no other is given.
 */
#include "GameAudio/GameAudio.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "GameAudio/CreatureGroupSFXMgr.h"
#include "GameAudio/EnvMgr.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameUtils.h"
#include "Player/PlayerMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstdlib>
#include <cstring>
#include <string_view>

namespace
{
// Named like the animation.
constexpr AkUniqueID PlayAnimationEvent = AudioManager::GetIDFromString("PLAY_ANIM");
constexpr AkUniqueID NotForThePlayerEvent = 0xD58B0226;

// Deals six names in random order, each once per round. The groups below are shared by all
// callers, so enemies that ask in turn get different names until a round is used up; the last name
// of one round may open the next.
class VoiceGroup
{
public:
    static constexpr int Size = 6;

    const char* Next()
    {
        if (m_used == Size)
        {
            // Swapping places only reorders the indices, so each of the six stays in the round
            // exactly once.
            for (int& place : m_order)
                std::swap(place, m_order[rand() % Size]);
            m_used = 0;
        }
        return m_names[m_order[m_used++]];
    }

    const char* m_names[Size];
    int m_order[Size] = { 0, 1, 2, 3, 4, 5 };
    // Starts as used up, so that the first call to Next shuffles.
    int m_used = Size;
};

VoiceGroup s_guards = { { "DEZERURIZI_GUARD_1", "DEZERURIZI_GUARD_2", "DEZERURIZI_GUARD_3",
                          "DEZERURIZI_GUARD_4", "DEZERURIZI_GUARD_5", "DEZERURIZI_GUARD_6" } };
VoiceGroup s_grabblins = { { "GRABBLIN_1", "GRABBLIN_2", "GRABBLIN_3", "GRABBLIN_4", "GRABBLIN_5",
                             "GRABBLIN_6" } };
VoiceGroup s_grimcloaks = { { "GRIMCLOAK_1", "GRIMCLOAK_2", "GRIMCLOAK_3", "GRIMCLOAK_4", "GRIMCLOAK_5",
                              "GRIMCLOAK_6" } };

// Categories 0 and 1 are enemies, 2 and 3 NPCs, 13 and 14 companions, and the rest below
// NoCategory creatures. From NoCategory on the result is 0, for which the caller sets no switch.
AkUniqueID GetKindOfCategory(std::uint32_t category)
{
    if (category >= GameAudio::NoCategory)
        return 0;
    if (category <= 1)
        return GameAudio::KindEnemy;
    if (category <= 3)
        return GameAudio::KindNpc;
    return category == 13 || category == 14 ? GameAudio::KindCompanion : GameAudio::KindCreature;
}

bool IsPlayer(AudioObjectId object)
{
    GDBHandle player;
    return PlayerMgr::GetCurrentPlayer(&player) && player.m_id == object;
}
}

void GameAudio::SetUpCharacterAudio(AnimCommonInfo* info, const GDBHandle* handle, const NamedData& node,
                                    AkUniqueID kind, std::uint32_t category, AkUniqueID* kindOut)
{
    // Reports a value set for KindGroup to the caller as well. A SwitchType in the node may name
    // that group too, and then the later value replaces the earlier one in kindOut.
    const auto setSwitch = [&](AkUniqueID group, AkUniqueID value)
    {
        AK::SoundEngine::SetSwitch(group, value, handle->m_id);
        if (group == KindGroup && kindOut)
            *kindOut = value;
    };

    // Comes before the switches, which the engine keeps per registered object.
    AK::SoundEngine::RegisterGameObj(handle->m_id, node.GetText("Name"));
    if (info)
        ListenToAnimation(info, handle->m_id);
    // A kind given by the caller wins over the one derived from the category.
    if (const AkUniqueID value = kind != 0 ? kind : GetKindOfCategory(category))
        setSwitch(KindGroup, value);
    if (node.StringEquals("Occludable", "true"))
        EnvMgr::AddOccludable(handle);
    // A type without a value at the same index is skipped: with three types and no SwitchValue 1,
    // pairs 0 and 2 are set.
    for (int i = 0, count = CountItems(node, "SwitchType"); i < count; ++i)
        if (const NameKey value = NameKey::MakeIndexed("SwitchValue", i); node.Has(value))
            setSwitch(AudioManager::GetIDFromString(node.GetText(NameKey::MakeIndexed("SwitchType", i))),
                      AudioManager::GetIDFromString(node.GetText(value)));
    if (category < NoCategory)
        CreatureGroupSFXMgr::AddEntity(CreatureGroupSFXMgr::NoGroup, handle);
}

void GameAudio::ShutDownCharacterAudio(const GDBHandle* handle)
{
    AK::SoundEngine::UnregisterGameObj(handle->m_id);
    EnvMgr::RemoveOccludable(handle);
    CreatureGroupSFXMgr::RemoveEntity(CreatureGroupSFXMgr::NoGroup, handle);
}

void GameAudio::ListenToAnimation(AnimCommonInfo* info, AudioObjectId object)
{
    // The ID itself travels in the user data pointer, so there is nothing to allocate or free. An
    // ID of 0 arrives as null and stands for the global object.
    info->AddEventCallback("Audio", OnAnimAudioEvent, reinterpret_cast<void*>(std::uintptr_t(object)));
}

void GameAudio::OnAnimAudioEvent(void* object, const char* eventName, const char* extraText)
{
    const AudioObjectId target = object ? static_cast<AudioObjectId>(reinterpret_cast<std::uintptr_t>(object))
                                        : AudioManager::GetGlobalObject();
    AkUniqueID event = AudioManager::GetIDFromString(eventName);
    if (event == PlayAnimationEvent && extraText)
    {
        // The event is named by what follows the last slash: "hero/attacks/swing" posts "swing".
        const char* const slash = strrchr(extraText, '/');
        event = AudioManager::GetIDFromString(slash ? slash + 1 : extraText);
    }
    if (event != 0 && !(event == NotForThePlayerEvent && IsPlayer(target)))
        AudioManager::PostEventWithCallback(nullptr, target, event);
}

void GameAudio::OnAudioGameEvent(const char* eventName, CeScreen*)
{
    if (!eventName || !*eventName)
        return;
    const char* const entityName = CeFrontEndMgr::GetEventExtraText();
    GDBHandle entity;
    const bool hasEntity = entityName && *entityName && FindEntity(entityName, &entity);
    AudioManager::PostEventByName(eventName, hasEntity ? entity.m_id : AudioManager::GetGlobalObject());
}

const char* GameAudio::PickEnemyVoice(const char* location, const char* soldierType)
{
    // The location decides before the soldier type does, and a null type ends up with the last
    // group.
    if (location && strstr(location, "dezerurizi"))
        return s_guards.Next();
    const std::string_view type = soldierType ? soldierType : "";
    return (type == "Cover" || type == "Grenadier" ? s_grabblins : s_grimcloaks).Next();
}
