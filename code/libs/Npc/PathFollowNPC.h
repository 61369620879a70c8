#pragma once

#include "Entity/GameEffect.h"
#include "GameAudio/DialogueController.h"
#include "Npc/BankedTurn.h"
#include "Npc/NPC.h"

// Turns a character, and tells its move trees how it goes.
struct HoverControl : BankedTurn
{
    AnimObj* m_pAnimObj = nullptr; // may be null
    Matrix44* m_pTransform = nullptr;
    bool m_moving = false;
    float m_hoverPhase = 0; // differs from one character to the next

    void Init(AnimObj* animation, Matrix44* transform);
    void ApplyParameters() const;

private:
    void FindParameters();

    std::int32_t m_layerWeightParam = -1;
    std::int32_t m_hoverPoseParam = -1;
    std::int32_t m_bankingParam = -1;
};

// A character who walks or hovers along a path, as fast as its animation goes. Tethered, it goes on only
// while the hero keeps up. Without a path, and at the end of a one-way path that does not remove it, it
// stands. It can carry effects on its bones, and speak.
struct PathFollowNPC : NPC
{
    static constexpr int Kind = NPC_PATH_FOLLOW;

    struct AttachedEffect
    {
        GameEffect m_effect;
        std::int32_t m_bone;
    };

    DialogueEntityCallbacks m_speaker = {};
    HoverControl m_hover;
    Vec3 m_headPosition = {};
    std::int32_t m_headBone = -1;

    PathType m_pathType = PathType::PingPong;
    NameKey m_pathName;
    bool m_killAtEnd = false;

    bool m_tetherToActivePlayer = false;
    float m_tetherDistance = 0;
    // It becomes the first of these while the hero is beyond it, and the second while he is within.
    float m_tetherFarDistance = 0;
    float m_tetherNearDistance = 0;

    PooledList<AttachedEffect> m_lstAttachedEffects;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Destroy(void* npc);

    void SetPath(const NameKey& path); // it stands while there is no such entity
};
