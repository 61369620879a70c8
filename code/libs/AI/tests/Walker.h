/*
 * Joins the parts of the AI library into one entity that tests spawn and steer through its fields.
 * Spawn registers him, and from then on the entity pass calls Update, which picks a spot if he
 * hunts, plans a route for a goal that has none, and takes one step along it. The goal links these
 * steps: a test or ChooseSpot sets it, and Walk clears it when the path ends.
 */
#pragma once

#include "AI/AIGeometry.h"
#include "AI/PositionSelector.h"
#include "AI/SquadMgr.h"
#include "AI/TargetSensor.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "Nav/NavPath.h"
#include "Nav/SteeringMgr.h"

#include <optional>

// The least of a character: he has no body and no looks, but everything that the AI offers. In the entity
// pass he walks to his goal; one who hunts takes as his goal a spot near whomever he senses.
struct Walker
{
    static constexpr float Speed = 3;

    GDBHandle m_handle;
    EntityCallbacks m_callbacks;
    Matrix44 m_place = MatrixIdentity;
    float m_health = 100;
    float m_bias = 1;
    Targetable m_targetable;
    AIAgent m_agent;
    SquadMemberCallbacks m_member;
    Squad* m_pSquad;
    TargetSensor m_sensor;
    // The selector gets its address in Join, so wishes may still be changed after Spawn.
    PositionSelectorSettings m_wishes;
    PositionSelector m_selector;
    NavPath m_path;
    SteeringOwner m_steering;
    std::optional<Vec3> m_goal;
    bool m_hunts;

    // He sees 90 degrees and 20 far, and keeps a target up to 30.
    static Walker* Spawn(const char* name, const Vec3& position, TargetCategory side = TargetCategory::Evil)
    {
        Walker* const walker = AllocEntity<Walker>("Entity:Walker");
        EntityFactory::AddEntityByName(
            name, -1, [](void* data) { Of(data).Remove(); }, &walker->m_handle, walker);
        // Comes before Join, which hands out pointers to the place: until here he stands at the
        // origin.
        walker->MoveTo(position);
        walker->Join(side);
        walker->m_callbacks.m_pfnUpdate = [](void* owner) { Of(owner).Update(); };
        FinishEntity(walker, nullptr);
        return walker;
    }

    void Remove()
    {
        // The managers were given pointers to members of this object, so they must let go before
        // FreeEntity.
        TargetMgr::UnregisterTarget(&m_handle);
        SquadMemberMgr::Remove(&m_handle);
        SteeringMgr::RemoveMember(&m_handle);
        m_sensor.Release();
        m_selector.Release();
        m_path.Release();
        FreeEntity(this);
    }

    Vec3 GetPosition() const { return m_place.GetTranslation(); }
    void MoveTo(const Vec3& position) { m_place.SetTranslation(position); }
    bool HasTarget() const { return m_sensor.m_targetTrack.m_mode == TrackMode::Target; }

private:
    static Walker& Of(void* owner) { return *static_cast<Walker*>(owner); }

    void Join(TargetCategory side)
    {
        // One point, 1.7 above his place, serves as top and as aim point; the comma stores it
        // before true is returned.
        const auto getHead = [](void* owner, Vec3* out)
        { return *out = Of(owner).GetPosition() + WorldUp * 1.7f, true; };
        m_targetable = { this, &m_health, &m_place, &m_bias };
        m_targetable.m_pfnGetTopPoint = m_targetable.m_pfnGetAimPoint = getHead;
        TargetMgr::RegisterTarget(&m_handle, &m_targetable, side);

        // Filled before the sensor, which takes m_pPosition from it. That pointer leads into
        // m_place and so follows MoveTo.
        m_agent = { this, m_place.GetTranslationAddress(), 0.5f,
                    [](void* owner, Vec3* out) { return Of(owner).m_path.GetTarget(out); } };
        // The handle is written even without a target, so the result of m_pfnGetTarget decides
        // whether it counts.
        m_member = { .m_pOwner = this,
                     .m_pAgent = &m_agent,
                     .m_pHealth = &m_health,
                     .m_spacingRadius = 1,
                     .m_pfnGetTarget = [](void* owner, GDBHandle* out)
                     { return *out = Of(owner).m_sensor.m_targetTrack.m_handle, Of(owner).HasTarget(); },
                     .m_pfnJoined = [](void* owner, Squad* squad) { Of(owner).m_pSquad = squad; },
                     .m_pfnLeft = [](void* owner) { Of(owner).m_pSquad = nullptr; },
                     .m_pfnIsInCombat = [](void* owner) { return Of(owner).HasTarget(); } };
        SquadMemberMgr::Add(&m_handle, &m_member);

        m_sensor.Init(m_handle, 90, 20, &m_place, m_agent.m_pPosition, 30, CELL_ANY, true);
        m_selector.Init(&m_agent, &m_wishes, m_handle, { .m_columns = 10, .m_rows = 10 }, 2.5f);
        m_path.Init(&m_place, m_handle, 0.2f, CELL_ANY, false);
        m_steering.Init(this, &m_place, 1);
        SteeringMgr::AddMember(&m_handle, &m_steering);
    }

    void Update()
    {
        if (m_hunts)
            ChooseSpot();
        // Without a route this is tried again each frame, so he sets out once a closed door opens.
        if (m_goal && !m_path.m_hasRoute)
            m_path.PlanRoute(*m_goal);
        if (m_path.m_hasRoute)
            Walk();
    }

    void ChooseSpot()
    {
        // Comes first, since the centre of the search is taken from the track that this updates.
        m_sensor.Update(CELL_ANY);
        m_wishes.m_pCentre = HasTarget() ? &m_sensor.m_targetTrack.m_position : nullptr;
        m_wishes.m_pSquad = m_pSquad;
        const SelectorResult result = m_selector.Update(CELL_ANY);
        if (result == SelectorResult::KeepSpot)
            return;
        // The old route leads to the old spot; without it, Update plans to the new goal in the
        // same frame.
        m_path.Reset();
        m_goal = result == SelectorResult::NewSpot ? std::optional(m_selector.m_spot) : std::nullopt;
    }

    void Walk()
    {
        // Any status but Moving clears the goal, so an empty goal alone does not prove that he
        // arrived.
        if (m_path.Update(CELL_ANY, &m_steering.m_desiredDirection) != NavPathStatus::Moving)
        {
            m_goal.reset();
            return;
        }
        m_path.GetCurrentPoint(&m_steering.m_goal);
        SteeringMgr::Update(&m_handle);
        // With a step of 1/30 second he moves 3 / 30 = 0.1.
        const Vec3 next =
            GetPosition() + m_steering.m_steeringDirection * (Speed * g_gameClock.m_scaledStepSeconds);
        // Tested before he moves. On failure he stays where he is and keeps his goal.
        if (!m_steering.m_hasSteering || !NavMgr::FindNavDataAt(CELL_ANY, next, 1))
        {
            m_path.Reset(); // he plans again
            return;
        }
        YawMatrixTowards(m_steering.m_steeringDirection, &m_place, 10, nullptr, 1);
        MoveTo(next);
    }
};
