#pragma once

#include "BossBattles/src/BossContext.h"
#include "BossBattles/src/BossSettings.h"

#include <array>
#include <optional>

// The steps of which level data makes the third part of the last duel. Each tells when it may begin; the mode
// plays it. Texts are those of the settings, where null stands for an empty one.

// States of the mode. A step begins in that of its kind, and most kinds lead through more.
enum MA3State : std::int32_t
{
    MA3_NONE = 0,
    MA3_GO_TO_SLOW_MOTION = 2,
    MA3_SLOW_MOTION = 3,
    MA3_GO_TO_DESTROY = 4,
    MA3_DESTROY = 5,
    MA3_RECOVER = 6,
    MA3_ESCAPE = 7,
    MA3_GO_TO_FLANK = 9,
    MA3_FLANK = 10,
    MA3_GO_TO_GUARD = 12,
    MA3_GUARD = 13,
    MA3_WAIT = 15,
    MA3_QTE = 16,
    MA3_GO_TO_TAUNT = 17,
    MA3_TAUNT = 18,
    MA3_FLY_TO_PATH = 21,
    MA3_FLY_ALONG_PATH = 22,
    MA3_FLY_TAUNT = 23,
};

enum class MA3Health
{
    Low, // at the mode's end health
    Good,
    Always,
};

enum class MA3Moment
{
    Start,
    End, // of the step's main state
};

// Takes settings one after the other. Past their end there are only zeros and empty texts.
class MA3Reader
{
public:
    explicit MA3Reader(const BossSettings& settings) : m_settings(settings) {}

    bool IsAtEnd() const { return m_next >= m_settings.m_elements.size(); }
    bool IsNext(const char* name) const;
    void Skip() { ++m_next; }

    std::int32_t TakeInt();
    float TakeFloat();
    const char* TakeText();
    std::optional<Vec3> TakePlace(); // of an entity; none when it is missing
    // A missing one is fatal, with that message and its name.
    EntityRef<BezierSpline> TakePath(const char* message = "Missing spline for Malgrith %s");

private:
    const NamedDataElement* Take();

    BossSettings m_settings;
    std::size_t m_next = 0;
};

// This itself is the step in which he waits.
class MA3BehaviourBase
{
public:
    static constexpr int MaxRegions = 8;

    virtual ~MA3BehaviourBase() = default;
    virtual void ReadSettings(MA3Reader&) {}
    virtual bool IsReady(const BossContext& context) const; // here: the hero is in its region

    bool IsHeroInRegion() const;
    void ActivateRegions(MA3Moment moment) const; // the event regions that wait for it

    const char* m_pName = "Waiting";
    MA3State m_kind = MA3_WAIT;
    bool m_once = false;
    bool m_interruptible = true; // by a step of higher priority
    bool m_used = false;         // for good
    MA3Health m_condition = MA3Health::Always;
    float m_priority = 0;
    const char* m_pRegion = "None"; // wherever he is

protected:
    void ReadActivation(MA3Reader& in);

private:
    struct Region
    {
        const char* m_pName;
        MA3Moment m_moment;
    };
    std::array<Region, MaxRegions> m_regions = {};
    int m_regionCount = 0;
};

// He shoots in slow motion, once the hero stands here and looks there.
class MA3SlowMo : public MA3BehaviourBase
{
public:
    void ReadSettings(MA3Reader& in) override;
    bool IsReady(const BossContext& context) const override;

    std::optional<Vec3> m_heroPlace;
    std::optional<Vec3> m_bossPlace;
    const char* m_pSlowMotion = nullptr;
};

// On a path he destroys walkways one after the other, and may have to catch his breath.
class MA3Destroy : public MA3BehaviourBase
{
public:
    static constexpr int MaxWalkways = 8;

    void ReadSettings(MA3Reader& in) override;
    bool IsReady(const BossContext& context) const override;

    EntityRef<BezierSpline> m_path;
    float m_pathSeconds = 0;
    std::array<const char*, MaxWalkways> m_walkways = {};
    int m_walkwayCount = 0;
    const char* m_pMovie = nullptr;
    float m_recoverySeconds = 0; // 0: none
    float m_hitDamage = 0;       // of a hit meanwhile

protected:
    void ReadPath(MA3Reader& in);
    void ReadRecovery(MA3Reader& in);

private:
    float m_readyTime = 0;
};

class MA3TriggeredDestruction : public MA3Destroy
{
public:
    void ReadSettings(MA3Reader& in) override;
};

// He shoots from a path at a hero who stands on one of the walkways, and rages more and more.
class MA3Flank : public MA3BehaviourBase
{
public:
    static constexpr int MaxWalkways = 16;

    void ReadSettings(MA3Reader& in) override;
    bool IsReady(const BossContext& context) const override;
    bool IsTargetNearWalkway(const Vec3& point) const;
    bool IsHeroThere(const Vec3& aimPoint) const; // near a walkway, or in the region

    float m_useUpSeconds = 0;
    float m_minPause = 0; // between attacks
    float m_maxPause = 0;
    int m_minShots = 0;
    int m_maxShots = 0;
    float m_tauntInterval = 0;
    EntityRef<BezierSpline> m_path;
    bool m_followsHealth = false; // along the path, down to the end health
    float m_startHealth = 0;      // written as it begins
    float m_endHealth = 0;
    bool m_staysAtEnd = false;
    float m_rageSecondsUnderFire = 0; // until his rage is full
    float m_rageSeconds = 0;

private:
    float m_readyTime = 0;
    std::array<Vec3, MaxWalkways> m_walkways = {};
    int m_walkwayCount = 0;
};

// He holds a place, pushes back who comes near, and may follow the hero.
class MA3Guard : public MA3BehaviourBase
{
public:
    void ReadSettings(MA3Reader& in) override;

    std::optional<Vec3> m_place;
    float m_range = 0;
    float m_followDelay = 0;
    float m_hitDamage = 0;
    bool m_follows = false;
    bool m_isVulnerable = false;
};

class MA3QTEControl : public MA3BehaviourBase
{
public:
    void ReadSettings(MA3Reader& in) override;

    const char* m_pMovie = nullptr;
};

class MA3Taunt : public MA3BehaviourBase
{
public:
    void ReadSettings(MA3Reader& in) override;
    bool IsReady(const BossContext& context) const override;

    EntityRef<BezierSpline> m_path;
    float m_pathSeconds = 0;
    float m_seconds = 0;
    float m_coolDown = 0;
    float m_hitDamage = 0;
    bool m_isVulnerable = false;
    float m_readyTime = 0;
};

// Unseen he flies along one path, and taunts on another until he is near the hero.
class MA3FlyToTaunt : public MA3BehaviourBase
{
public:
    void ReadSettings(MA3Reader& in) override;

    EntityRef<BezierSpline> m_flyPath;
    float m_flySeconds = 0;
    EntityRef<BezierSpline> m_tauntPath;
    float m_tauntPathSeconds = 0;
    float m_endDistance = 0;
};
