#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"

struct GameEffect;

// Shows on the screen how the player is: a red border, where a hit came from, and fading colours. It also
// keeps the full-screen effects of the last boss and of scripts before the camera. All are effects that level
// data places; what is missing is not shown.
struct HealthVignette
{
    static constexpr int Kind = KIND_HEALTH_VIGNETTE;
    static constexpr int MaxIndicators = 8;

    // One of the last boss's two.
    struct BossVignette
    {
        float m_value = 0; // the battle writes it: above 0 it fades in, and opens as the value nears 1
        std::int32_t m_alpha = 0;
        EntityRef<GameEffect> m_effect;
    };

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;

    BossVignette m_good;
    BossVignette m_bad;
    bool m_bossVignettesHidden; // the battle writes it
    bool m_bossVignettesStarted;

    EntityRef<GameEffect> m_fullScreenEffect; // a script writes it, then starts it
    bool m_fullScreenActive;

    EntityRef<GameEffect> m_damageVignette;
    float m_strength; // of that, from 0 to 1
    EntityRef<GameEffect> m_indicators[MaxIndicators];

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* vignette);
    static HealthVignette* GetCurrent(); // the last one made; null without one in the location

    void UpdateScreenEffects(); // once a frame, after the cameras
    void StartFullScreenEffect();
    void SetFullScreenEffectBlend(float blend);
};
