// Regions that give other entities their orders.
#include "AI/SensorInputMgr.h"
#include "Entity/AnimPhysObj.h"
#include "GameDB/EntityRef.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionTypes.h"
#include "Region/src/RegionLocal.h"

#include <algorithm>

namespace
{
// Sends each of its soldiers to his waypoint, at each entry.
struct NPCGotoRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:NPCGotoRegion", REGIONS_NPC_GOTO };
    static constexpr float CoverSearchRadius = 10;
    static constexpr float FollowDistance = 5;

    // The node is read again at each entry, so it must outlive the region.
    const NamedData* m_pNode = nullptr;

    bool Init(const NamedData& node)
    {
        m_pNode = &node;
        return true;
    }

    void Update()
    {
        BaseRegion::Update();
        if (!m_entered)
            return;
        // Items pair up by index: with three soldiers and two waypoints, the first two soldiers
        // are sent.
        const int count = std::min(CountItems(*m_pNode, "NPC"), CountItems(*m_pNode, "Waypoint"));
        for (int i = 0; i < count; ++i)
        {
            const NameKey name = ReadItem(*m_pNode, "NPC", i);
            const NameKey waypointName = ReadItem(*m_pNode, "Waypoint", i);
            // Names are looked up at entry, not at creation, so a soldier who appears later is
            // still found. A pair whose soldier or waypoint is missing is skipped, and the rest
            // still go.
            Grimcloak2* const soldier = EntityRef<Grimcloak2>::Find(name.GetText()).Get();
            GDBHandle waypoint;
            Matrix44 place;
            if (soldier && FindEntityHandle(&waypoint, waypointName.GetText()) &&
                GameDB::GetTransform(&waypoint, &place))
                Send(soldier, place);
        }
    }

    void Send(Grimcloak2* soldier, const Matrix44& place) const
    {
        soldier->m_walk = m_pNode->GetBool("Walk");
        soldier->SetType(GC2_TYPE_SCRIPTED);
        soldier->m_scriptedHoldMode = ScriptedHoldMode::ShootRelaxed;
        // An order left from an earlier entry is cleared before the new one is given below; the
        // other way round, the new one would be lost.
        soldier->ClearScriptedRequest();

        const Vec3 point = place.GetTranslation();
        const Vec3 facing = place.GetRow(2);
        // The order of the cases sets their rank. Cover beats StickToAldren, HoldCover counts only
        // together with Cover, and OrientateToLocator matters only for the plain move at the end.
        if (m_pNode->GetBool("Cover") && m_pNode->GetBool("HoldCover"))
            soldier->RequestHoldCover(point, CoverSearchRadius);
        else if (m_pNode->GetBool("Cover"))
            soldier->RequestMoveToCover(point);
        else if (m_pNode->GetBool("StickToAldren"))
        {
            GDBHandle player;
            PlayerMgr::GetCurrentPlayer(&player);
            soldier->RequestFollowToPos(point, player, FollowDistance);
        }
        else
            soldier->RequestMoveToPos(point, m_pNode->GetBool("OrientateToLocator") ? &facing : nullptr);
    }
};

// Holds a door or the like open, and lets it close once the place has been empty for a while.
struct AnimPhysObjControlRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:AnimPhysObjControlRegion", REGIONS_CONTROL };
    static constexpr float CloseDelay = 5;

    NameKey m_objectName;
    EntityRef<AnimPhysObj> m_object;
    // Anything perceived so near the object keeps it open; but SensorInputMgr is switched off.
    float m_radiusToCheck = 0;
    bool m_active = false;
    float m_lastActiveTime = 0;

    bool Init(const NamedData& node)
    {
        m_objectName = ReadName(node, "AnimObject");
        // Without the key the radius is -1, and IsAnythingNear then says no without a search.
        m_radiusToCheck = node.GetFloatDefault("RadiusToCheckBeforeDeactivating", -1);
        return true;
    }

    void PostCreate() { m_object = EntityRef<AnimPhysObj>::Find(m_objectName.GetText()); }

    bool IsAnythingNear(const AnimPhysObj* object) const
    {
        return object && m_radiusToCheck > 0 &&
               SensorInputMgr::IsAnyInputNear(object->m_position, m_radiusToCheck);
    }

    void Update()
    {
        BaseRegion::Update();
        // Without this return, the initial m_lastActiveTime of 0 would make an unvisited region
        // active while the clock is still at 5 or less.
        if (!m_inside && !m_active)
            return;
        AnimPhysObj* const object = m_object.Get();
        const float now = g_gameClock.m_totalSeconds;
        if (m_inside || IsAnythingNear(object))
            m_lastActiveTime = now;
        // If the hero was last inside at 100, m_active holds through 105. The first update after
        // that clears it and sends the closing order, and the test at the top then keeps later
        // updates quiet.
        m_active = now <= m_lastActiveTime + CloseDelay;
        // While the hero is inside, the opening order is repeated at each update; during the delay
        // none is sent.
        if (object && (m_inside || !m_active))
            object->Control(m_active, &m_triggerPosition);
    }
};
}

bool CreateNPCGotoRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<NPCGotoRegion>(node, out);
}

bool CreateAnimPhysObjControlRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<AnimPhysObjControlRegion>(node, out);
}
