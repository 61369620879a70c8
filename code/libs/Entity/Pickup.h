#pragma once

#include "AI/BallisticArc.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"
#include "InteractionMgr/Interactable.h"

struct BVHObj;
struct GameEffect;
struct RenderMgrModel;

// Something that the hero collects, by walking up to it or at its prompt. Its "Pickup" names the info record
// that says what it is. What he has found once, in any game, vanishes at its first update; farmable items
// grow back. Times are those of the unscaled clock. Main thread.
struct Pickup
{
    static constexpr int Kind = KIND_PICKUP;
    static constexpr float Never = -1; // of a time or a distance

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle; // its id is also that of its sound object
    NameKey m_name;

    // What it is
    NameKey m_infoName;
    const char* m_pPickupString = ""; // the text id under which it is shown and remembered
    std::int32_t m_itemType = 0;      // an InventoryItemType
    float m_count = 1;
    float m_value = 0;

    // What is seen of it
    RenderMgrModel* m_pModel = nullptr; // null without a mesh
    EntityRef<GameEffect> m_glow;
    std::uint32_t m_glowTint = 0xFFFFFFFF;
    Vec3 m_position = {};
    Matrix44 m_matrix = MatrixIdentity;
    BVHObj* m_pBody = nullptr;
    Vec3 m_bodyHalfExtents = {};
    float m_spinSpeed = 0; // degrees a frame
    float m_spinAngle = 0;

    // How it is collected
    Interactable m_offer;
    bool m_autoPickup = false;
    float m_proximity = 0;
    bool m_refused = false; // for want of room, since he came near
    NameKey m_createOnPickup;
    const char* m_pLinkedData = ""; // a persistent variable that counts it
    std::uint32_t m_soundEvent = 0; // 0: that of its type
    float m_expiryTime = Never;
    bool m_finished = false; // it goes at its next update

    // Farmable items
    float m_regrowTime = Never;
    float m_regrowDistance = Never;
    bool m_regrowing = false;
    float m_collectedAt = 0;

    bool m_launching = false;
    Vec3 m_launchTarget = {};
    BallisticArc m_arc = {};

    static bool Create(const NamedData* node, GDBHandle* out);

    // It stays where it is, but for a farmable item, when the list of found items is full.
    void Collect();
    void Launch(const Vec3& from, const Vec3& target); // in an arc
};
