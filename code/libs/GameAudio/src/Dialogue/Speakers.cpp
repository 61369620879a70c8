/*
 * Keeps the list of entities that can speak and drives their bodies through the callbacks they
 * registered. Requests go by id through Call, which finds the entity, checks that it has the slot
 * and fetches its record before calling. s_talker holds who has started talking until EndTalking,
 * while the lips are handled separately, by subtitle and line end or by the measured voice level.
 * Init must run before entities are added.
 */
#include "Speakers.h"

#include "Player/PlayerMgr.h"

#include <string_view>
#include <utility>

namespace
{
constexpr char LipFlapAnimation[] = "animation/ingame/wip/aldren_lipflap";
constexpr AkUniqueID VoiceLevel = AK::SoundEngine::GetIDFromString("Character_Speech_Volume");
constexpr float SilentLevel = -48; // dB, as the next two
constexpr float LipsStartLevel = -30;
constexpr float LipsStopLevel = -21;

struct Speaker
{
    const GDBHandle* m_pHandle;
    DialogueEntityCallbacks* m_pCallbacks;
};

PooledList<Speaker> s_speakers;
std::uint32_t s_talker = GDBHandle::NoId;
bool s_isLipFlapOn = true;
bool s_areLipsMoving;
float s_lastLevel;

Speaker* Find(std::uint32_t id)
{
    for (Speaker& speaker : s_speakers)
        if (speaker.m_pHandle->m_id == id)
            return &speaker;
    return nullptr;
}

// Calls one of an entity's slots with its record. The result's default when there is nothing to call.
template<class Result, class... Parameters, class... Arguments>
Result Call(std::uint32_t id, Result (*DialogueEntityCallbacks::*slot)(void*, Parameters...),
            Arguments... arguments)
{
    const Speaker* const speaker = Find(id);
    // The slot is tested before the record is fetched, and both must be there for the call, so an
    // entity may leave out callbacks it has no use for.
    void* const entity =
        speaker && speaker->m_pCallbacks->*slot ? GameDB::GetData(speaker->m_pHandle) : nullptr;
    return entity ? (speaker->m_pCallbacks->*slot)(entity, arguments...) : Result();
}
}

void Speakers::Init()
{
    s_speakers.Init("DialogueController:m_DialogueEntityList", HEAP_MISSION, 10);
    s_talker = GDBHandle::NoId;
    s_isLipFlapOn = true; // a scene that was cut short has not switched it on again
    s_areLipsMoving = false;
    s_lastLevel = SilentLevel;
}

void Speakers::Shutdown()
{
    s_speakers.Reset();
}

// Only the pointers are kept, so the handle and the callbacks must outlive the registration;
// Remove has to come before either goes.
void Speakers::Add(const GDBHandle* handle, DialogueEntityCallbacks* callbacks)
{
    s_speakers.PushBack({ handle, callbacks });
}

void Speakers::Remove(std::uint32_t id)
{
    if (Speaker* const speaker = Find(id))
        s_speakers.Remove(speaker);
}

DialogueEntityCallbacks* Speakers::FindCallbacks(std::uint32_t id)
{
    const Speaker* const speaker = Find(id);
    return speaker ? speaker->m_pCallbacks : nullptr;
}

const GDBHandle* Speakers::FindHandle(std::uint32_t id)
{
    const Speaker* const speaker = Find(id);
    return speaker ? speaker->m_pHandle : nullptr;
}

// Compares the text of the names; the first registered match wins.
const GDBHandle* Speakers::FindActor(const NameKey& actorName)
{
    for (const Speaker& speaker : s_speakers)
        if (std::string_view(speaker.m_pCallbacks->m_actorName.GetText()) == actorName.GetText())
            return speaker.m_pHandle;
    return nullptr;
}

// The first speaker stays the talker until EndTalking, so further events of the same dialogue
// don't start the talk again.
void Speakers::StartTalking(std::uint32_t speaker)
{
    if (s_talker != GDBHandle::NoId)
        return;
    s_talker = speaker;
    Call(speaker, &DialogueEntityCallbacks::m_pfnStartTalking);
}

// s_talker is cleared before the callback runs, so a second call finds nobody to end.
void Speakers::EndTalking()
{
    Call(std::exchange(s_talker, GDBHandle::NoId), &DialogueEntityCallbacks::m_pfnEndTalking);
}

// The player has to be registered as well, since the position to look at comes from the player's
// own callback.
void Speakers::LookAtPlayer()
{
    GDBHandle player;
    Vec3 eyes;
    if (PlayerMgr::GetCurrentPlayer(&player) &&
        Call(player.m_id, &DialogueEntityCallbacks::m_pfnGetLookAtPosition, &eyes))
        Call(s_talker, &DialogueEntityCallbacks::m_pfnLookAt, eyes);
}

void Speakers::SetLipFlap(bool on)
{
    s_isLipFlapOn = on;
}

void Speakers::StartLips(std::uint32_t speaker)
{
    if (!s_isLipFlapOn)
        return;
    s_areLipsMoving = true;
    Call(speaker, &DialogueEntityCallbacks::m_pfnTalkAnimation, LipFlapAnimation);
}

// Works even with lip-flap off, so lips that were moving when it was switched off can still be
// stopped.
void Speakers::StopLips(std::uint32_t speaker)
{
    s_areLipsMoving = false;
    Call(speaker, &DialogueEntityCallbacks::m_pfnTalkAnimation, nullptr);
}

void Speakers::FollowVoiceLevel(std::uint32_t speaker)
{
    using namespace AK::SoundEngine::Query;
    if (!s_isLipFlapOn)
        return;
    float level = 0;
    RTPCValue_type type;
    GetRTPCValue(VoiceLevel, speaker, level, type);
    if (type == RTPCValue_Unavailable)
        return;
    // Acts on crossings, not on the level itself. A rise from -35 to -28 passes -30 and starts the
    // lips; a fall from -20 to -23 passes -21 and stops them. They then start again only after the
    // level has been down to -30 or lower.
    if (s_areLipsMoving && s_lastLevel >= LipsStopLevel && level < LipsStopLevel)
        StopLips(speaker);
    else if (!s_areLipsMoving && s_lastLevel <= LipsStartLevel && level > LipsStartLevel)
        StartLips(speaker);
    s_lastLevel = level;
}
