/*
 * Steers the hero by looking at the result: each frame the angle between the camera and the goal
 * is measured and turned into a mouse move. Walking and casting repeat that step while keys or
 * buttons are held, so they follow a camera that lags or moves. The helpers read positions from
 * the game but change nothing in it except through input.
 */
#pragma once

#include "AI/TargetMgr.h"
#include "Camera/CameraMgr.h"
#include "GameUtils/GameUtils.h"
#include "MenuSceneTest.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"

#include <cmath>
#include <optional>

// Plays the sample game as a player would: by keys and mouse alone.
class PlayingSceneTest : public MenuSceneTest
{
protected:
    static Player& Hero() { return *PlayerMgr::GetFirstPlayer(); }
    static Vec3 Where() { return Hero().GetPosition(); }

    // One frame's move of the mouse towards it. Returns how far off it was, in radians.
    static float TurnTowards(const Vec3& point, bool isLevel)
    {
        constexpr float CountsPerRadian = 150;
        if (!PlayerMgr::GetFirstPlayer() || !CameraMgr::GetActiveCameraMatrix()) // he is being replaced
            return 0;
        const Matrix44& view = *CameraMgr::GetActiveCameraMatrix();
        // On the level the direction starts at the hero, since he walks it. A shot is aimed from
        // the camera.
        const Vec3 wanted = (point - (isLevel ? Where() : view.GetTranslation())).Normalized();
        const Vec3 forward = view.GetRow(2);
        // The remainder takes the short way round: from 170 to -170 degrees the plain difference
        // is -340, which becomes 20.
        const float yaw = std::remainder(std::atan2(wanted.x, wanted.z) - std::atan2(forward.x, forward.z),
                                         360 * DegreesToRadians);
        const float pitch = (isLevel ? -0.15f : std::asin(wanted.y)) - std::asin(forward.y);
        MoveMouse(std::lround(yaw * CountsPerRadian), std::lround(-pitch * CountsPerRadian));
        return std::hypot(yaw, pitch);
    }

    static void Face(const Vec3& point, bool isLevel = true)
    {
        // Gives up after two seconds, so it may return before he faces the point.
        RunUntil([&] { return TurnTowards(point, isLevel) < 0.01f; }, 2);
    }

    // False when he does not get there.
    static bool WalkTo(float x, float z, float seconds = 12)
    {
        const Vec3 goal = { x, 0, z };
        Face(goal);
        Hold('W');
        const auto isThere = [&]
        {
            // A hero who is gone ends the walk as if he had arrived. Callers who may lose him have
            // to check that he lives.
            if (!PlayerMgr::GetFirstPlayer())
                return true;
            TurnTowards(goal, true);
            return Flattened(goal - Where()).Length() < 0.5f;
        };
        const bool hasArrived = RunUntil(isThere, seconds);
        Release('W');
        Run(0.3f);
        return hasArrived;
    }

    static void CastAt(const Vec3& point, int times = 1)
    {
        Hold(MouseButton::Right);
        Run(0.4f);
        for (int cast = 0; cast < times; ++cast)
        {
            // Aims anew before each cast, as the last one may have moved the view.
            Face(point, false);
            Click(MouseButton::Left);
            Run(0.8f);
        }
        Release(MouseButton::Right);
        Run(0.3f);
    }

    // The nearest soldier who is there to be shot at.
    static const Grimcloak2* FindFoe()
    {
        const Grimcloak2* nearest = nullptr;
        for (const TargetEntry& target : TargetMgr::GetTargets(TargetCategory::Evil))
            if (const Grimcloak2* const foe = EntityRef<Grimcloak2>(target.m_handle).Get();
                foe && foe->m_health > 0 && !foe->IsFlitstriding() &&
                (!nearest ||
                 Distance(foe->GetPosition(), Where()) < Distance(nearest->GetPosition(), Where())))
                nearest = foe;
        return nearest;
    }
};
