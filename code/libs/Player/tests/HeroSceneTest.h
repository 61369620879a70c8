/*
 * Gives scenes a short way to reach the hero, place him, hold keys and hit him. The helpers look
 * him up at the moment of the call and act on the running game, so a place has to be entered
 * first.
 */
#pragma once

#include "Camera/FollowCamera.h"
#include "GameUtils/GameUtils.h"
#include "Player/PlayerMgr.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

// Scenes around the hero.
class HeroSceneTest : public SceneTest
{
protected:
    static constexpr int FrameTimes[] = { 16, 33, 100 }; // in milliseconds

    // Looked up anew on each call, as a restart or ReplacePlayer puts another object in his place.
    // There must be a player, since the pointer is not checked.
    static Player& Hero() { return *PlayerMgr::GetFirstPlayer(); }
    static Vec3 Where() { return Hero().GetPosition(); }

    // At rest, facing along z as the view then does.
    static void PutAt(const Vec3& position)
    {
        Hero().m_worldMatrix = MatrixIdentity;
        Hero().m_worldMatrix.SetTranslation(position);
        Hero().m_speed = 0;
        FollowCamera::Find()->m_offsetDirection = { 0, 0, -1 };
        Run(0.3f);
    }

    static void ReplacePlayer(const char* name)
    {
        const GDBHandle former = Hero().m_handle;
        // The former hero goes first, so that the new one becomes the first player.
        PlayerMgr::RemovePlayer(former);
        GameDB::Terminate(&former);
        CreateEntity(name);
    }

    static void HoldFor(int key, float seconds)
    {
        Hold(key);
        Run(seconds);
        Release(key);
    }

    // From an enemy ahead of him.
    static HitMessage MakeHit(float damage, std::uint32_t flags = 0)
    {
        HitMessage hit;
        hit.m_bodyDamage = hit.m_shieldDamage = damage;
        hit.m_flags = flags;
        hit.m_senderSide = TargetCategory::Evil;
        hit.m_senderPosition = Where() + Vec3{ 0, 0, 5 };
        return hit;
    }

    static void Strike(const HitMessage& hit)
    {
        EventSys::Send(&Hero().m_handle, &hit);
        // One frame, in which the hit takes effect.
        Step();
    }
};
