#pragma once

#include "Region/BaseRegion.h"

#include <cfloat>

struct Player;

// Offers the hero, for a while after each entry, to look at a point of interest.
struct POICameraRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:POICameraRegion", REGIONS_CONTROL };
    static constexpr float NoOffer = FLT_MAX;

    NameKey m_poiName; // of the creation data that gives the position
    Vec3 m_poiPosition = {};
    char m_poiText[128] = {}; // shown while he looks
    float m_fieldOfView = 0;
    float m_duration = 0;

    bool m_active = false; // from the entry to the exit, also when the offer has run out
    float m_endTime = NoOffer;
    bool m_textShown = false;
    bool m_lookedAt = false; // ever; for missions

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    // For RegionMgr.
    bool Init(const NamedData& node);
    void PostCreate();
    void Update();
    void Term();

private:
    void BeginOffer(Player& player);
    void EndOffer(Player& player);
    void WatchTheLook();
};

// Plays a short movie, a sting, when the hero comes by in peace.
struct StingCamera : BaseRegion
{
    static constexpr RegionType Type = { "Entity:StingCamera", REGIONS_STING_CAMERA, SERVES_IS_INSIDE };

    NameKey m_movie;
    bool m_updateListener = false;
    bool m_interruptCombat = false;
    bool m_optionallyActivated = false; // it shows the icon

    bool m_startRequested = false; // by a mission, wherever the hero is
    bool m_playing = false;
    bool m_waitForExit = false;

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    // For RegionMgr.
    bool Init(const NamedData& node);
    void Update();
    void Term();
    void DebugDraw() const;
    bool IsInside() const { return m_playing; }

private:
    bool WantsToStart() const;
    void Start();
    void Finish();
    void ShowIcon(bool on) const;
};
