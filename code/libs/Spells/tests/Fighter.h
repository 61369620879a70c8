/*
 * Spawn builds the character in one go: the entity, its body, a separate head sphere, its
 * registration as a target and the callbacks that lead back into it. From then on the scenes shoot
 * at GetChest or GetHead and read m_hits and m_health to learn what arrived. Destroy is handed
 * over at Init and releases what the struct added before it shuts the NPC down.
 */
#pragma once

#include "Entity/EntityRecord.h"
#include "Npc/NPC.h"
#include "Physics/PhysicsMgr.h"
#include "Spells/HitMessage.h"

#include <vector>

// Every enemy and companion of the spells' scenes: a body and a head without looks, which stands still,
// remembers its hits and is hurt by those of the other sides.
struct Fighter : NPC
{
    static constexpr float HeadHeight = 1.65f;
    static constexpr float HeadRadius = 0.2f;

    BVHObj* m_pHead = nullptr;
    std::vector<HitMessage> m_hits;

    static Fighter& Spawn(const Vec3& position, TargetCategory side = TargetCategory::Evil)
    {
        NamedDataHeader header = {};
        header.Init(1, 0, 2);
        NamedData node;
        node.Begin(&header);
        node.AddString("Name", "Fighter");
        node.AddVector("Position", position);
        Fighter* const fighter = AllocEntity<Fighter>("Entity:Fighter");
        fighter->Init(node, { .m_type = NPC_TROLL,
                              .m_bodySize = { 0.35f, 0.7f, 0.35f },
                              .m_mass = BVHObj::InfiniteMass,
                              .m_health = 100,
                              .m_pfnDestroy = Destroy,
                              .m_collisionGroup = COLLISION_GROUP_SOLDIER });
        fighter->m_name = "Fighter";
        header.Free();
        fighter->AddHead();
        fighter->RegisterTarget(side, nullptr);
        fighter->m_targetable.m_isTargetable = true;
        fighter->m_pfnOnHit = [](NPC* npc, HitMessage* hit) { static_cast<Fighter*>(npc)->OnHit(*hit); };
        fighter->m_callbacks.m_pfnUpdate = [](void* owner) { static_cast<Fighter*>(owner)->Update(); };
        FinishEntity(fighter, nullptr);
        return *fighter;
    }

    void Remove() { GameDB::Terminate(&m_handle); }
    Vec3 GetChest() const { return GetPosition() + WorldUp; }
    Vec3 GetHead() const { return GetPosition() + WorldUp * HeadHeight; }

private:
    void AddHead()
    {
        m_pHead = PhysicsMgr::CreateBVHObj("Head", false);
        // The head carries the fighter's own handle, so body and head count as one owner. A blast
        // that touches both can therefore be expected to hit him once.
        m_pHead->m_owner = m_handle;
        m_pHead->m_collisionGroup = COLLISION_GROUP_HEAD;
        m_pHead->m_simulationEnabled = false;
        m_pHead->SetShape(PRIM_SPHERE, &HeadRadius);
        Matrix44 place = MatrixIdentity;
        place.SetTranslation(GetHead());
        // The sphere is placed once, and nothing in this struct moves it again, so a fighter moved
        // after Spawn would leave his head behind.
        m_pHead->MoveTo(place);
    }

    void OnHit(const HitMessage& hit)
    {
        m_hits.push_back(hit);
        // The hit is stored before this check, so m_hits also holds harmless ones from his own
        // side or after his defeat. Leaving early at zero health keeps a kill from being awarded
        // twice.
        if (hit.m_senderSide == m_category || m_health <= 0)
            return;
        m_health -= hit.IsHeadHit() ? hit.m_headDamage : hit.m_bodyDamage;
        if (m_health <= 0)
            AwardKill(hit, 10);
    }

    static void Destroy(void* data)
    {
        Fighter* const fighter = static_cast<Fighter*>(data);
        fighter->m_hits = std::vector<HitMessage>(); // a record's destructor does not run
        PhysicsMgr::DestroyBVHObj(fighter->m_pHead);
        fighter->Shutdown();
    }
};
