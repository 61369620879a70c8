#pragma once

#include "Base/Math.h"
#include "Base/Names.h"

#include <span>

struct NamedData;

// Where bosses and their soldiers may appear. Main thread.

struct FlitstrideLocator
{
    NameKey m_name;
    Vec3 m_position;
    bool m_isAvailable; // until MarkUnavailable
};

enum class FlitstrideChoice : std::int32_t
{
    Random,
    Furthest,
    Nearest,
};

// A rule by which a locator is chosen. Distances are those from a reference point.
struct FlitstrideSettings
{
    float m_minDistance = 0;
    float m_maxDistance = 100;
    bool m_inLineOfSight = false;
    bool m_allowLastLocation = false;
    float m_weight = 0;
    float m_viewCone = 0.5f; // the share of a full turn that counts as in view; 0: out of it
    FlitstrideChoice m_choice = FlitstrideChoice::Random;
};

struct FlitstrideQuery
{
    Vec3 m_reference = {};
    Vec3 m_eyeOffset = { 0, 0.5f, 0 }; // from a locator, of who looks from there at the reference point
    // Passed over, unless the rule allows it: locators within 2 of these places, and the one of that name.
    std::span<const Vec3> m_usedPlaces;
    NameKey m_lastLocator;
};

// A "BossFlitstrideLocationGroup" of the level data. The table is filled by its first use in a location, when
// the locators must be there.
struct FlitstrideLocationGroup
{
    static constexpr int MaxGroups = 32; // further ones are ignored
    static constexpr int MaxLocators = 63;

    NameKey m_name;
    std::int32_t m_count;
    FlitstrideLocator m_locators[MaxLocators];

    static void ForgetAll();                                         // with the location managers' start
    static const FlitstrideLocationGroup* Find(const NameKey& name); // null when absent
    static void MarkUnavailable(const NameKey& locator);             // in every group

    std::span<const FlitstrideLocator> GetLocators() const
    {
        return { m_locators, static_cast<std::size_t>(m_count) };
    }
    const FlitstrideLocator& Get(int index) const; // fatal for one that it has not
    Vec3 GetRandomPosition() const;
    bool Has(const NameKey& locator) const;

    // Its index; -1 when none will do. One that is hidden, or out of view, stands in for one that is not.
    int ChooseLocator(const FlitstrideSettings& rule, const FlitstrideQuery& query) const;
};
