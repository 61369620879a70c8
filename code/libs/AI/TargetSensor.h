#pragma once

#include "AI/TargetMgr.h"

struct SensorInput;
struct SoundSensorInput;
struct TargetSensor;
struct VisualSensorInput;

enum class TrackMode : std::uint32_t
{
    None,
    Stimulus,
    Target,
};

// What an NPC knows of its target, or of what it last noticed.
struct TargetTrack
{
    TrackMode m_mode = TrackMode::None;
    bool m_hasSample = false;
    GDBHandle m_handle;           // of the target, or of the sensor input
    bool m_stimulusFresh = false; // taken in the latest update
    float m_alertness = 0;        // 0 to 1: rises with each stimulus, and fades
    float m_awareness = 0;        // 0 to 1: follows it up, and fades more slowly
    Vec3 m_position = {};
    Vec3 m_previousPosition = {};
    Vec3 m_velocity = {}; // right when the track is renewed every frame
    bool m_hasVelocity = false;
    Vec3 m_direction = {}; // from the owner, and the next
    float m_distance = 0;
    float m_angle = 0; // degrees off the owner's forward
    float m_time = 0;  // of the latest renewal

    void CopyFromSensor(const TargetSensor& sensor);
    // Takes a new sample of a target; false, and the track empty, when it is not registered.
    bool TrackEntity(const GDBHandle& target, const Matrix44& ownerTransform);
};

struct SensorCandidate
{
    GDBHandle m_input;
    GDBHandle m_owner;
};

// An NPC's perception, and its choice of a target. The owner is itself a registered target: his side tells
// his enemies, his top point is his eye. Times are the game clock's unscaled ones. Main thread only.
struct TargetSensor
{
    struct Viewpoint
    {
        Vec3 m_eye;
        Vec3 m_position; // distances count from here
        Vec3 m_forward;
    };

    GDBHandle m_owner;
    bool m_perceptionOn = true; // of stimuli and probes
    bool m_targetChoiceOn = true;
    std::uint32_t m_channels = ~0u;
    const Matrix44* m_pOwnerTransform = nullptr;
    const Vec3* m_pOwnerPosition = nullptr;
    std::int32_t m_cell = -1;
    float m_fieldOfView = 0;        // the whole cone, in degrees
    float m_alertnessDecay = 0.05f; // each second, and the next
    float m_awarenessDecay = 0.025f;
    float m_acquireRange = 0; // for a new target
    float m_keepRange = 0;    // for the line of sight to one, and for visual inputs
    bool m_useLineOfSight = false;
    bool m_lostTargetCheck = true; // a target is lost 10 away from where it was last seen
    GDBHandle m_forcedTarget;
    GDBHandle m_excludedTarget;

    // A stimulus starts to fade after an interval drawn from these.
    float m_reevaluateBase = 3;
    float m_reevaluateRange = 2;
    float m_reevaluateInterval = 0;

    TargetTrack m_targetTrack;
    TargetTrack m_stimulusTrack;
    const TargetTrack* m_pCurrent = nullptr; // the one of the two to act on, if any
    GDBHandle m_lastStimulusOwner;
    Vec3 m_lastSeenPosition = {};
    float m_previousUpdateTime = 0;

    // What the latest update gathered; where a list of someone else's is set, that one is used instead.
    PooledList<GDBHandle> m_lstAvailableTargets;
    PooledList<SensorCandidate> m_lstAvailableVisualInputs;
    PooledList<SensorCandidate> m_lstAvailableSoundInputs;
    PooledList<GDBHandle>* m_pExternalTargets = nullptr;
    PooledList<SensorCandidate>* m_pExternalVisualInputs = nullptr;
    PooledList<SensorCandidate>* m_pExternalSoundInputs = nullptr;

    // Of a new sensor, or one that was released.
    void Init(const GDBHandle& owner, float fieldOfView, float acquireRange, const Matrix44* ownerTransform,
              const Vec3* ownerPosition, float keepRange, int cell, bool useLineOfSight);
    void Release();
    void Update(int cell);
    void DebugDraw() const;

    // While it lives, it is the target wherever it is. Null: none.
    void SetForcedTarget(const GDBHandle* target);
    static void ClearResult(TargetTrack* track); // but for its awareness and angle

    bool IsValidTarget(const GDBHandle& target) const; // registered, targetable, alive, and not the owner
    bool IsHostileTarget(const GDBHandle& target) const;
    bool CanSeeTarget(const GDBHandle& target) const { return CanSeeTargetFrom(target, GetViewpoint()); }
    bool HasLineOfSightToTarget(const GDBHandle& target) const;
    static bool DistanceToTarget(const Vec3& point, const GDBHandle& target, float* out);

    // These add the enemies in view to the list. The viewpoint counts for range and cone; the line of sight
    // is always the owner's own.
    void GatherAvailableTargets(PooledList<GDBHandle>* out) const
    {
        GatherAvailableTargetsFrom(out, GetViewpoint());
    }
    void GatherAvailableTargetsFrom(PooledList<GDBHandle>* out, const Viewpoint& viewpoint) const;
    // The nearest by biased distance, other than the current one, which it must beat by a margin. False and
    // no handle when there is none.
    bool ChooseBestTarget(PooledList<GDBHandle>& candidates, const GDBHandle& current, const Vec3& position,
                          GDBHandle* out, float* biasedDistanceOut = nullptr) const;

    bool CanSeeVisualInput(const VisualSensorInput& input) const;
    bool CanHearSoundInput(const SoundSensorInput& input) const;

private:
    Viewpoint GetViewpoint() const;
    bool CanSeeTargetFrom(const GDBHandle& target, const Viewpoint& viewpoint) const;
    bool TrackForcedTarget();
    void UpdateTarget();

    bool MayNotice(const SensorInput& input, Vec3* eye) const;
    void GatherVisualInputs();
    void GatherSoundInputs();
    void ProcessProbes() const;
    VisualSensorInput* FindBestVisualInput(GDBHandle* owner);
    SoundSensorInput* FindBestSoundInput(GDBHandle* owner);
    void TakeStimulus(SensorInput& input, const Vec3& position);
    void UpdateStimulus();
};
