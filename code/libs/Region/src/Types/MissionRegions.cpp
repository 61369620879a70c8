// Regions that speak to the missions, and for them.
#include "AI/TargetMgr.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/MissionMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Region/RegionTypes.h"
#include "Region/src/RegionHitBox.h"
#include "Region/src/RegionLocal.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cstdio>

namespace
{
// A copy of a text from the data, of at most 255 characters and the closing zero.
struct RegionText
{
    char m_text[256] = {};

    // False for an empty one.
    bool Read(const NamedData& node, const char* key)
    {
        // snprintf returns the full length of the source, so a text that was cut short still gives
        // true. The "%s" keeps percent signs in the data from being read as formats.
        return snprintf(m_text, sizeof m_text, "%s", node.GetText(key)) > 0;
    }
};

// Fires a game event at each entry.
struct GameEventRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:GameEventRegion", REGIONS_GAME_EVENT };

    RegionText m_event;
    RegionText m_data;

    bool Init(const NamedData& node)
    {
        // The result is ignored because the data may be empty, whereas an empty event name makes
        // Init fail.
        m_data.Read(node, "EventData");
        return m_event.Read(node, "GameEvent");
    }

    void Update()
    {
        BaseRegion::Update();
        if (m_entered)
            GameEventManager::Fire(m_event.m_text, m_data.m_text);
    }
};

// An unseen box that can be aimed at, and fires a game event at each hit.
struct TargetableRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:TargetableRegion", REGIONS_SHOT_AT };
    // Targetable wants a pointer to a health value. This one has static storage and does not
    // change, so hits cannot bring the target down.
    static constexpr float AlwaysAlive = 1;

    RegionText m_event;
    // A copy of the region's matrix taken in Init. m_targetable points to it, so the region must
    // stay at its address until Term has unregistered the target.
    Matrix44 m_targetTransform = MatrixIdentity;
    Targetable m_targetable;
    Vec3 m_halfExtents = {};
    BVHObj* m_pTargetBox = nullptr;

    // Used for both the top point and the aim point. The owner must be the region that Init put
    // into m_pOwner.
    static bool GetCentre(void* owner, Vec3* out)
    {
        *out = static_cast<TargetableRegion*>(owner)->m_targetTransform.GetTranslation();
        return true;
    }

    bool Init(const NamedData& node)
    {
        m_event.Read(node, "GameEvent");
        // Must be set before the target is registered and the box is made, as both use it.
        m_targetTransform = m_worldMatrix;
        m_targetable = { .m_pOwner = this,
                         .m_pHealth = &AlwaysAlive,
                         .m_pTransform = &m_targetTransform,
                         .m_minConeDistance = 1,
                         .m_isTargetable = node.GetBoolDefault("Targetable", true),
                         .m_pfnGetTopPoint = GetCentre,
                         .m_pfnGetAimPoint = GetCentre };
        // Only "Evil" gives the evil category, and other texts give Good.
        TargetMgr::RegisterTarget(&m_handle, &m_targetable,
                                  node.StringEquals("TargetType", "Evil") ? TargetCategory::Evil
                                                                          : TargetCategory::Good);
        m_halfExtents = m_size * 0.5f;
        m_pTargetBox = CreateRegionHitBox("TargetRegion", m_handle, m_targetTransform, &m_halfExtents);
        m_pTargetBox->m_collisionMask = COLLISION_NOT_GROUND;
        m_pTargetBox->m_simulationEnabled = false; // it is hit, but nothing pushes it away from its aim point
        return true;
    }

    void Update()
    {
        BaseRegion::Update();
        // Takes all waiting hits, with one event for each. m_removed is tested before each hit,
        // because an event may remove the region.
        for (HitMessage hit; !m_removed && ReceiveHit(&m_handle, &hit);)
            GameEventManager::Fire(m_event.m_text, nullptr);
    }

    // Undoes both registrations of Init, so that neither manager keeps something that belongs to a
    // region that is gone.
    void Term()
    {
        TargetMgr::UnregisterTarget(&m_handle);
        PhysicsMgr::DestroyBVHObj(m_pTargetBox);
    }
};

// Shows a text at each entry: as the mission's objective, or as a piece of information.
struct ObjectiveTextRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:ObjectiveTextRegion", REGIONS_OBJECTIVE_TEXT };
    // The lower limit in seconds: 4 in the data becomes 10, while 25 stays 25.
    static constexpr float ShortestDisplay = 10;

    RegionText m_text;
    float m_seconds = 0;
    OnScreenText::Slot m_slot = OnScreenText::OBJECTIVE;
    bool m_hideOnExit = false;
    // Remembers which text this region put up, so that leaving does not hide a newer one in the
    // same slot.
    std::uint32_t m_shownNumber = 0; // of its text on the screen

    bool Init(const NamedData& node)
    {
        m_seconds = std::max(node.GetFloat("TimeToDisplay"), ShortestDisplay);
        m_hideOnExit = node.GetBool("KillOnExit");
        // "Info" and "Help" share the information slot. Other types keep the objective slot.
        if (node.StringEquals("TextType", "Info") || node.StringEquals("TextType", "Help"))
            m_slot = OnScreenText::INFORMATION;
        return m_text.Read(node, "ObjectiveText");
    }

    void Update()
    {
        BaseRegion::Update();
        // If this region's text got number 7 and another region has since shown number 8, leaving
        // this one finds 7 and 8 different and hides nothing.
        if (m_entered)
            m_shownNumber = Show() ? OnScreenText::GetShownNumber(m_slot) : 0;
        else if (m_left && m_hideOnExit && m_shownNumber == OnScreenText::GetShownNumber(m_slot))
            Hide(); // else another region was entered in the same moment
        // Being asked to go removes the region but does not hide its text.
        if (IsAskedToGo(*this))
            Remove();
    }

    // True when the text was accepted. Otherwise Update stores 0 as the shown number.
    bool Show() const
    {
        return m_slot == OnScreenText::OBJECTIVE ? MissionMgr::SetObjectiveText(m_text.m_text, m_seconds)
                                                 : MissionMgr::ShowInfoText(m_text.m_text, m_seconds);
    }

    void Hide() const
    {
        if (m_slot == OnScreenText::OBJECTIVE)
            MissionMgr::HideObjectiveText();
        else
            OnScreenText::Hide(m_slot);
    }
};
}

bool CreateGameEventRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<GameEventRegion>(node, out);
}

bool CreateTargetableRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<TargetableRegion>(node, out);
}

bool CreateObjectiveTextRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<ObjectiveTextRegion>(node, out);
}
