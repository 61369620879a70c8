#pragma once

#include "BossBattles/src/Behaviours/BehaviourBossFollowSpline.h"

#include <array>

struct GameEffect;

// The hero runs, and the boss is after him along a spline. The game stands still until the player has
// answered a prompt.
class ChaseMode : public BossMode
{
public:
    void Exit() override;
    void HandleEvent(const EventRecord& event) override; // "SetSplinePath"; any other is fatal
    bool GetChase(BossChase* out) const override;

protected:
    // All end with the mode, and may be missing.
    enum EffectSlot
    {
        CLOUD, // what is seen of a boss whose body is hidden
        HITS,  // on him
        HERO_WAND,
        BOSS_WAND,
        EFFECT_COUNT,
    };

    // For the messages of its errors.
    explicit ChaseMode(const char* className) : m_pClassName(className) {}

    // The last spline that the script names and that exists; else none.
    static EntityRef<BezierSpline> FindSpline(const BossSettings& settings);
    static const char* GetEffectName(const BossSettings& settings, const char* key); // null without one

    // The follower is put on the spline. Without one that is fatal.
    void StartChase(const EntityRef<BezierSpline>& spline, float bodyMass);
    void PlayEffect(EffectSlot slot, const char* name);
    GameEffect* GetEffect(EffectSlot slot) const; // null when there is none
    void MoveEffect(EffectSlot slot, const Vec3& position) const;
    void UpdateSurroundings(); // the prompt, and the lights on both wands

    BehaviourBossFollowSpline m_follower;

private:
    const char* m_pClassName;
    std::array<GDBHandle, EFFECT_COUNT> m_effects;
};

// The boss is a wave, a fire or a trail of smoke. The hero's hits hold him up, for a while.
class PursuitMode : public ChaseMode
{
public:
    void Update(BossPhase phase) override;
    void HandleEvent(const EventRecord& event) override; // also "ApplyDamage"
    bool IsHealthScripted() const override { return true; }

protected:
    using ChaseMode::ChaseMode;

    // With "StartDelay", and the key of the distance by which he may fall behind.
    void StartPursuit(const BossSettings& settings, const EntityRef<BezierSpline>& spline,
                      const char* distanceKey);
    // Once something else is seen in his place. Whom he catches up with he still pushes along.
    void HideBody();
    // These have a value of their own for the hardest level, under the key with "Hard" before it.
    static float GetFloatByLevel(const BossSettings& settings, const char* key);

    virtual void Pursue() = 0; // each frame
    void TakeHit(float damage);
    bool FollowHero();        // false while he waits
    void Rest(float seconds); // then he goes on
    // By so many times the speed that the settings and the spline give, and at least the other. Each hit
    // stops him for a moment.
    void SetPace(float share, float leastSpeed = 0);

    float m_speed = 0;
    float m_damage = 0;       // 0 to 100
    float m_recoveryRate = 0; // a second
    bool m_isHit = false;

private:
    float m_delay = 0;
};
