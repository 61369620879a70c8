#pragma once

#include "AI/TargetMgr.h"

// What sounds and sights have in common. Their makers refresh them every frame while they last.
struct SensorInput
{
    GDBHandle m_handle;
    GDBHandle m_source;
    std::uint32_t m_channels = 0; // a sensor notices it when it listens on one of them
    Vec3 m_position = {};
    float m_life = 0;        // half a second at each refresh, then counting down
    bool m_active = true;    // until the frame after it was consumed; no refresh brings it back
    bool m_consumed = false; // a sensor has taken it as its stimulus
    float m_sortKey = 0;     // it reaches no point that lies nearer to the world's origin than this

    bool IsLive() const { return m_active && m_life > 0; }
};

struct SoundSensorInput : SensorInput
{
    float m_loudness = 0; // the distance within which it is heard
};

struct VisualSensorInput : SensorInput
{
    TargetCategory m_sourceCategory = TargetCategory::Good;
    float m_intensity = 0;   // scales the range of sensors
    Vec3 m_endPoint = {};    // where the other sides look
    Vec3 m_originPoint = {}; // where the source's own side looks
};

// Asks whether any NPC would see or hear something at its place.
struct ProbeSensorInput
{
    static constexpr std::uint32_t Channels = 2;

    GDBHandle m_handle;
    GDBHandle m_source;
    Vec3 m_position = {};
    bool m_sensed = false; // within the last second
    float m_sensedTime = 0;
    float m_intensity = 0;
    float m_loudness = 0;
};

struct SensorInputCounts
{
    int m_sounds;
    int m_visuals;
    int m_liveSounds;
    int m_liveVisuals;
};

// The noises and sights that NPCs notice, each a resource of the database. Every location starts with it
// switched off, and nothing in the game switches it on: the hero, spells and regions report to it in vain.
// Nothing is made, changed or found then, and outputs stay untouched. A handle that names no
// input of the right kind is ignored. Main thread only.
class SensorInputMgr
{
public:
    static void Init();
    static void Clear();
    static void Update();

    static void SetEnabled(bool enabled);
    static bool IsEnabled();

    static void CreateSoundInput(GDBHandle* out, const char* name, const GDBHandle* source,
                                 std::uint32_t channels);
    // No handle when the source is no registered target.
    static void CreateVisualInput(const GDBHandle* source, GDBHandle* out, const char* name,
                                  std::uint32_t channels);
    // Its maker fills it.
    static ProbeSensorInput* CreateProbeInput(const char* name, const GDBHandle* source);
    static void DestroySoundInput(const GDBHandle* input);
    static void DestroyVisualInput(const GDBHandle* input);
    static void DestroyProbeInput(const GDBHandle* input);

    static void UpdateSoundInput(const GDBHandle* input, const Vec3& position, float loudness);
    // Either point may be null, and is then the position.
    static void UpdateVisualInput(const GDBHandle* input, const Vec3& position, const Vec3* endPoint,
                                  const Vec3* originPoint, float intensity);
    static bool IsVisualInputIdle(const GDBHandle* input); // it has been consumed
    static void ConsumeSoundInput(const GDBHandle* input);

    static SoundSensorInput* FindSoundInputNear(const Vec3& point, float radius); // heard within the radius
    static VisualSensorInput* FindVisualInputNear(const Vec3& point, float radius);
    static bool IsAnyInputNear(const Vec3& point, float radius);

    // For the sensors.
    static SoundSensorInput* FindSoundInput(const GDBHandle* input);
    static VisualSensorInput* FindVisualInput(const GDBHandle* input);
    static PooledList<SoundSensorInput>& GetSoundInputs();
    static PooledList<VisualSensorInput>& GetVisualInputs();
    static PooledList<ProbeSensorInput>& GetProbeInputs();

    static const SensorInputCounts& GetCounts(); // of the last Update
};
