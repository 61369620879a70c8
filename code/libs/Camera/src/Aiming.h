#pragma once

#include "Camera/Reticule.h"

#include <optional>

struct Player;
struct RayQueryResult;

// What the player aims at and looks to: shared by the manager and the cameras that he plays with.
struct Aiming
{
    // The active camera fills it in each update.
    struct Request
    {
        bool m_reticuleWanted = false;
        const Player* m_pPlayer = nullptr;
        float m_distance = 0; // of the reticule from the eye
        Vec3 m_point = {};
    };

    // The enemy that is almost in the middle of the view.
    struct LockOn
    {
        GDBHandle m_target;
        Vec3 m_point = {};
        bool m_held = false; // the camera has snapped to it: no other is looked for
        bool m_aimsAtTop = false;

        bool IsValid() const { return !m_target.IsNone(); }
    };

    Request m_request;
    GDBHandle m_aimedEntity;
    int m_aimedEntityType = -1;
    LockOn m_lockOn;
    EntityRef<GameEffect> m_lockOnEffect;
    GDBHandle m_assistTarget; // near which the view turns slower
    int m_multiTargetCount = 0;

    std::optional<Vec3> m_playerLookAt;
    Vec3 m_missionFocus = {};
    float m_missionFocusWeight = 0;

    // Finds the aimed entity, and returns the point under the reticule.
    Vec3 UpdateAimTarget(const Player& player, const Matrix44& view, int cell, float verticalOffset);
    void SetAimedEntity(const RayQueryResult* hitOrNull);
    void UpdateLockOn(const Player& player, const Matrix44& view, int cell, const Vec3& aimPoint);
    void UpdateLockOnEffect(bool show);
    void UpdateReticule(Reticule& reticule) const;
};
extern Aiming g_aiming;

float GetSelectedSpellRange(const Player& player, float fallback); // that for a spell without any
bool CastAimRay(RayQueryResult* hit, const Vec3& start, const Vec3& ray, int cell);
void UpdateHealthBars();
