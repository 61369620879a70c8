#pragma once

#include "Base/Math.h"
#include "Base/Names.h"
#include "GameDB/GameDB.h"
#include "SoundEngine/SoundEngine.h"

// Kinds 0 to 3 are simple dialogue; the higher kind wins a full queue.
enum DialogueKind : std::int32_t
{
    DIALOGUE_NONE = -1,
    DIALOGUE_CONVERSATION = 0, // of the simple kinds, only this one tells the speaker that it starts and ends
    DIALOGUE_COMBAT = 1,
    DIALOGUE_SCRIPTED = 4,
};

struct SimpleDialogueRecord
{
    static constexpr int MaxEvents = 4;

    // Tried in turn until one has a subtitle marker; or a dialogue event and its arguments.
    AkUniqueID m_events[MaxEvents];
    std::int32_t m_eventCount;
    bool m_isDynamic;
    std::uint32_t m_speaker; // the id of the entity
};

struct DialogueRequest
{
    std::int32_t m_kind;
    float m_expiryTime; // on the scaled game clock: until when it may wait
    NameKey m_scripted;
    SimpleDialogueRecord m_simple;
};

// In the record of each entity that speaks. Every slot may be null; they are given the entity's record.
struct DialogueEntityCallbacks
{
    void (*m_pfnTalkAnimation)(void* entity, const char* animation); // null stops it
    void (*m_pfnStartTalking)(void* entity);
    void (*m_pfnEndTalking)(void* entity);
    bool (*m_pfnGetLookAtPosition)(void* entity, Vec3* out);
    void (*m_pfnLookAt)(void* entity, const Vec3& position);
    AkUniqueID m_voice;
    NameKey m_actorName; // for scripted dialogue, when no entity has that name
};

// Decides which spoken line plays: one request at a time, and one that waits. Shows the line's subtitle and
// moves the speaker's mouth. Main thread, or the loading thread while a location is loaded; names are kept by
// address.
class DialogueController
{
public:
    static constexpr int MaxSubtitleId = 256; // with its terminator

    static void Init();
    static void Shutdown();
    static void Update();
    static void StopAll();

    // The delay is how long the request may wait for its turn. Null, or false, when the queue refuses it;
    // else the caller of QueueRequest fills the rest.
    static DialogueRequest* QueueRequest(std::int32_t kind, float delay);
    static bool QueueSimpleDialogue(std::int32_t kind, const SimpleDialogueRecord& record, float delay);
    // A line of its own, when its turn comes within ten seconds.
    static bool QueueLine(const char* event, std::uint32_t speaker);
    // What fighters shout: a dialogue event, to which the sound banks have lines by the speaker's voice, that
    // of whom he addresses (0: nobody in particular) and the occasion.
    static constexpr AkUniqueID OccasionTaunt = 0x79FE2517;
    static constexpr AkUniqueID OccasionEvent = 0x3AF58F73;
    static bool QueueCombatLine(AkUniqueID event, const GDBHandle& speaker, AkUniqueID addressee,
                                AkUniqueID occasion, float delay);
    static bool QueueScriptedDialogue(const NameKey& name, float delay);
    // `deferred`: after its current line.
    static void CancelScriptedDialogue(bool deferred, const NameKey& name);

    // A cry, past the queue. "LRG" and "DEATH" cut the speaker and any other cry short; others yield to them.
    static bool PlayReactionLine(const char* line, const GDBHandle* speaker);

    // Handle and callbacks stay where they are until RemoveEntity, which ends the entity's dialogue.
    static void AddEntity(const GDBHandle* handle, DialogueEntityCallbacks* callbacks);
    static void RemoveEntity(const GDBHandle* handle);
    static void SetActorName(const GDBHandle* handle, const NameKey& name);
    static AkUniqueID GetSpeakerVoice(const GDBHandle* handle); // 0 when it is not registered

    static bool IsRunning();
    // The kind, or DIALOGUE_NONE. The name, which may be null, is filled for a scripted one.
    static std::int32_t GetCurrentRequest(NameKey* nameOut);
    static bool IsSpeaking(const GDBHandle* handle); // or has a line in the scripted dialogue that runs
    static bool GetCurrentSpeaker(GDBHandle* out);

    // "Player_Actor", the name of an entity, or the actor name of a registered one.
    static bool ResolveActor(const NameKey& name, GDBHandle* out);
    static bool AreActorsNearPlayer(float distance, const NameKey& dialogue);

    static void SetLipFlap(bool on); // on again with each load, and back in the front end

    // The marker's label up to its first "-", in capitals.
    static void MakeSubtitleId(char (&out)[MaxSubtitleId], const char* label);
};
