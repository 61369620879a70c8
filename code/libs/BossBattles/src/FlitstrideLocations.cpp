/*
 * Holds the level's groups of locators and picks from a group the one that a boss goes to next.
 * GetGroups reads the groups from the active level data at the first use, and they stay in a
 * static table until ForgetAll. ChooseLocator filters a group's locators by the rule, sorts them
 * by view and line of sight, and returns an index for Get, or -1.
 */
#include "BossBattles/FlitstrideLocations.h"

#include "BossBattles/FightGeometry.h"
#include "Camera/CameraMgr.h"
#include "Entity/Locator.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedDataItems.h"
#include "LevelMgr/LevelMgr.h"

#include <algorithm>
#include <cfloat>

namespace
{
constexpr char GroupType[] = "BossFlitstrideLocationGroup";
constexpr float UsedRadius = 2;

// Only the first s_groupCount are valid. Find hands out pointers into this table, so what they
// point to changes once it is filled anew.
FlitstrideLocationGroup s_groups[FlitstrideLocationGroup::MaxGroups];
int s_groupCount;
bool s_isFilled;

void Fill(FlitstrideLocationGroup* group, const NamedData& node)
{
    group->m_name = node.GetText("Name");
    group->m_count = 0;
    const int count = CountItems(node, "Location");
    // Checked before the loop, since m_locators has a fixed size.
    if (count > FlitstrideLocationGroup::MaxLocators)
        FATAL("FlitstrideLocationGroup: Too many locators in group");
    for (int i = 0; i < count; ++i)
    {
        const char* const name = node.GetText(NameKey::MakeIndexed("Location", i));
        const Locator* const locator = EntityRef<Locator>::Find(name).Get();
        if (!locator)
            FATAL("FlitstrideLocationGroup: Could not find Locator %s", name);
        // The position is copied here once. A locator that moves afterwards keeps its former place
        // in the group.
        group->m_locators[group->m_count++] = { name, locator->m_worldMatrix.GetTranslation(), true };
    }
}

std::span<FlitstrideLocationGroup> GetGroups()
{
    // The flag is set by the test itself, so a level without groups is not searched again either.
    // Groups beyond MaxGroups are left out without a message.
    if (!std::exchange(s_isFilled, true))
        for (const NamedData* node : LevelMgr::GetActiveNamedData())
            if (node->StringEquals("Type", GroupType) && s_groupCount < FlitstrideLocationGroup::MaxGroups)
                Fill(&s_groups[s_groupCount++], *node);
    return { s_groups, static_cast<std::size_t>(s_groupCount) };
}
}

// The next access reads the level data again, which also makes every locator available again.
void FlitstrideLocationGroup::ForgetAll()
{
    s_groupCount = 0;
    s_isFilled = false;
}

const FlitstrideLocationGroup* FlitstrideLocationGroup::Find(const NameKey& name)
{
    const auto groups = GetGroups();
    const auto found = std::ranges::find(groups, name, &FlitstrideLocationGroup::m_name);
    return found == groups.end() ? nullptr : &*found;
}

void FlitstrideLocationGroup::MarkUnavailable(const NameKey& name)
{
    for (FlitstrideLocationGroup& group : GetGroups())
        for (int i = 0; i < group.m_count; ++i)
            if (group.m_locators[i].m_name == name)
                group.m_locators[i].m_isAvailable = false;
}

const FlitstrideLocator& FlitstrideLocationGroup::Get(int index) const
{
    if (index < 0 || index >= m_count)
        FATAL("FlitstrideLocation index %d is out of range (0,%d)", index, m_count);
    return m_locators[index];
}

Vec3 FlitstrideLocationGroup::GetRandomPosition() const
{
    return Get(RandIntBetween(0, m_count - 1)).m_position;
}

bool FlitstrideLocationGroup::Has(const NameKey& locator) const
{
    return std::ranges::count(GetLocators(), locator, &FlitstrideLocator::m_name) > 0;
}

// The candidates are told apart by two bits, Visible and InView. Each of the four classes keeps its best.
int FlitstrideLocationGroup::ChooseLocator(const FlitstrideSettings& rule, const FlitstrideQuery& query) const
{
    enum
    {
        Visible = 1,
        InView = 2,
    };
    const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix();
    if (!camera || m_count == 0)
        return -1;
    const Vec3 view = GetLevelDirection(camera->GetRow(2), {});

    int chosen[] = { -1, -1, -1, -1 };
    float best[4];
    // Start values that a real distance beats: FLT_MAX for the nearest, 0 for the furthest.
    std::ranges::fill(best, rule.m_choice == FlitstrideChoice::Nearest ? FLT_MAX : 0);
    // For a random choice class 0 begins with some locator, not yet tested for distance or earlier
    // use. As the search at the end falls back to class 0, it then has an answer even if the loop
    // rejects all. The other choices can end with -1.
    if (rule.m_choice == FlitstrideChoice::Random)
        chosen[0] = RandIntBetween(0, m_count - 1);
    int randomCount = 1;

    for (int i = 0; i < m_count; ++i)
    {
        const FlitstrideLocator& locator = m_locators[i];
        const auto isNear = [&](const Vec3& place)
        { return Distance(place, locator.m_position) < UsedRadius; };
        // Unless the rule allows it, a locator is passed over when it lies within UsedRadius of a
        // used place or has the name of the last one.
        if (!rule.m_allowLastLocation &&
            (std::ranges::any_of(query.m_usedPlaces, isNear) ||
             (!query.m_lastLocator.IsNone() && locator.m_name == query.m_lastLocator)))
            continue;
        const Vec3 way = locator.m_position - query.m_reference;
        const float distance = way.Length();
        // The minimum itself is too near, the maximum still allowed. The last test keeps the
        // division below from a zero distance even if the minimum is negative.
        if (distance <= rule.m_minDistance || distance > rule.m_maxDistance || distance <= 0)
            continue;

        // The right side runs from 0 along the view through 0.5 square to it up to 1 against it. A
        // cone of 0.25 asks for a cosine above 0.5, thus less than 60 degrees to either side. A
        // cone of 0 has nothing in view.
        const bool isInView = rule.m_viewCone > 0.5f - 0.5f * way.Dot(view) / distance;
        const bool isVisible = HasClearLine(locator.m_position + query.m_eyeOffset, query.m_reference);
        const int slot = (isInView ? InView : 0) | (isVisible ? Visible : 0);
        const bool isBetter = rule.m_choice == FlitstrideChoice::Nearest    ? distance < best[slot]
                              : rule.m_choice == FlitstrideChoice::Furthest ? distance > best[slot]
                                                                            : RandChance(1.0f / randomCount);
        if (!isBetter)
            continue;
        chosen[slot] = i;
        best[slot] = distance;
        ++randomCount;
    }

    // The wanted class comes first, then weaker ones. From 3, in view and visible, it goes to 2,
    // in view but hidden, and then to 0; from 1 or 2 straight to 0. A rule that asks for neither
    // reads class 0 alone.
    int slot = (rule.m_viewCone != 0 ? InView : 0) | (rule.m_inLineOfSight ? Visible : 0);
    while (chosen[slot] < 0 && slot != 0)
        slot = slot & Visible ? slot & ~Visible : 0;
    return chosen[slot];
}
