#pragma once

#include "AI/TargetSensor.h"
#include "GameAudio/DialogueController.h"
#include "Npc/NPC.h"

struct AnimPoseOverride;
struct BezierSpline;
struct BossFight;
struct EventRecord;
struct NamedDataElement;
struct NamedDataHeader;
class PersistentDataChunk;
enum GC2_TYPE : std::int32_t;

// What a chase tells its mission.
struct BossChase
{
    Vec3 m_position;
    BezierSpline* m_pSpline = nullptr; // that the boss follows; null: he moves freely
    bool m_started = false;            // its prompt has been answered
    float m_referenceDistance = 0;     // by which he follows or leads
};

// Every boss. Scripts choose his mode; the mode decides what he does. Main thread.
struct BossEntity : NPC
{
    static constexpr int Kind = NPC_BOSS;

    TargetSensor m_sensor;
    DialogueEntityCallbacks m_speaker = {};
    float m_damageMultiplier = 1;

    BossFight* m_pFight = nullptr; // his modes, and what they share; null in a bare record

    static bool Create(const NamedData* node, GDBHandle* out);

    // The settings are elements of a script's node. The current mode is left first, also when it is the same.
    // A name that no mode has is fatal.
    void SelectMode(const char* mode, const NamedDataHeader* header,
                    std::span<const NamedDataElement> settings);
    bool IsModeFinished() const; // false without a current mode
    void SaveState(PersistentDataChunk* chunk, const char* keyPrefix);
    void RestoreState(const PersistentDataChunk* chunk, const char* keyPrefix); // what was not saved stays

    // Only while it accepts that. The matrix is turned half round.
    void PlaceFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests);
    bool DeflectsFront() const;                 // the spells that come from there
    void HandleEvent(const EventRecord& event); // for its current mode, if it has one

    // Of the soldiers that his duel brings, those to come too. False for a boss without them.
    bool SetSquadType(GC2_TYPE type);
    bool GetChase(BossChase* out) const; // false while his mode is no chase
};
