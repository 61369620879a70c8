#pragma once

#include "Camera/EasedValue.h"
#include "GameDB/NamedData.h"

struct Player;

// The level data of a follow camera. Angles are radians.
struct FollowParameters
{
    struct Heights
    {
        float m_base;  // of the point that the camera circles, above the player's feet
        float m_close; // that the camera rises to when a wall has pushed it right in
    };

    float m_reticuleVerticalOffset;
    float m_fov;
    float m_sprintFov;
    float m_aimFov;
    float m_sniperFov;
    float m_distance;
    float m_sprintDistance;
    Heights m_heights;
    Heights m_sprintHeights;
    Heights m_highCoverHeights;
    Heights m_lowCoverHeights;
    Heights m_aroundLowCoverHeights;
    float m_side;
    float m_sprintSide;
    float m_extendedSide; // at the edge of cover
    float m_minPitch;
    float m_maxPitch;

    void Read(const NamedData& node);
};

// How far, how high and how wide the follow camera frames the player. Each value eases to what suits that
// which he is doing.
struct FollowFraming
{
    FollowParameters m_parameters = {};
    float m_distanceOverride = 0; // 0: none, as the next
    float m_fovOverride = 0;

    EasedValue m_distance;
    EasedValue m_baseHeight;
    EasedValue m_closeHeight;
    EasedValue m_fov;
    EasedValue m_side; // above 0 the camera looks past his right shoulder

    // What he is doing, as far as the framing cares.
    struct Mode
    {
        bool m_sprinting = false;
        bool m_aiming = false;
        bool m_sniping = false;
        bool m_down = false; // dead or knocked down
        bool m_inCover = false;
        bool m_lowCover = false;
        bool m_aroundLowCover = false; // he aims past its edge
        bool m_facesLeft = false;
        bool m_extendedSide = false;
    };
    Mode m_mode;

    void ChooseTargets(const Player& player); // once a frame, before Evaluate
    void Evaluate();
    void Reset();         // all values are at the targets of the mode at once
    void ResetDistance(); // only that one

    static bool IsPlayerSprinting(const Player& player);
    static bool IsAroundLowCoverLeft(const Player& player);
    static bool IsAroundLowCoverRight(const Player& player);

private:
    struct Targets
    {
        float m_distance;
        FollowParameters::Heights m_heights;
        float m_fov;
        float m_side;
    };

    Mode GetMode(const Player& player) const;
    Targets GetTargets() const;
    float GetFovTarget() const;
    FollowParameters::Heights GetHeightTargets() const;

    Targets m_targets = {};
};
