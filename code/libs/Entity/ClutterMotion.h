#pragma once

#include "SoundEngine/SoundEngine.h"

struct Contact;
struct PhysObjDyn;
struct RigidBody;

enum ClutterMotionState : std::int32_t
{
    CLUTTER_RESTING,
    CLUTTER_ROLLING,
    CLUTTER_SLIDING,
    CLUTTER_IMPACT,
    CLUTTER_FLYING, // a piece that has just broken off
};

// How a prop moves, told from the contacts of its body, and what is heard of that. Main thread.
class ClutterMotion
{
public:
    // The arguments of this dialogue event are two materials, the size ("Small", "Medium" or "Large") and the
    // motion ("Impact", "Rolling" or "Scrape").
    static constexpr char SoundEvent[] = "Clutter_Motion";
    // Ten times the speed, and ten times the angular speed.
    static constexpr char ImpactParameter[] = "Clutter_Impact_Strength";
    static constexpr char RollingParameter[] = "Clutter_Rolling_Speed";

    // Registers the sound object.
    void Init(AkGameObjectID object, ClutterMotionState state);
    void Term();
    void Classify(const PhysObjDyn& object); // its size, and whether it can roll

    void Update(const RigidBody& body); // after a step of the physics

    ClutterMotionState GetState() const { return m_state; }
    const char* GetStateName() const;
    const char* GetSizeName() const { return m_pSize; }

private:
    bool SetState(ClutterMotionState state); // false when it is in that state already
    void FollowContacts(const RigidBody& body);
    AkPlayingID PlayMotionSound(const char* motion, const Contact& contact) const;

    AkGameObjectID m_object = AK_INVALID_GAME_OBJECT;
    ClutterMotionState m_state = CLUTTER_RESTING;
    const char* m_pSize = "Medium";
    bool m_canRoll = false;
    AkPlayingID m_rollingSequence = AK_INVALID_PLAYING_ID;
};
