/*
 * Decides how the follow camera frames the player: its distance, heights, field of view and side.
 * ChooseTargets derives a mode from what he is doing, then targets from the mode and the
 * parameters, and passes changes on to the eased values. Evaluate moves those values along by the
 * game's clock and should follow ChooseTargets in a frame. Reset skips the easing and jumps to the
 * targets of the present mode.
 */
#include "Camera/FollowFraming.h"

#include "Camera/src/CameraRecord.h"
#include "GameSys/GameTimer.h"
#include "Player/Player.h"

#include <utility>

namespace
{
// A usual field of view of 50 degrees widens to 80 while he is down.
constexpr float DownFovFactor = 1.6f;

// The times that a change takes.
constexpr float SlowChange = 1;
constexpr float AimChange = 0.3f;
constexpr float CoverChange = 0.1f;

bool IsAtExtendedEdge(const PlayerCover& cover)
{
    // Out past the right edge he has made room for the view himself.
    const bool isOut = cover.m_subState == COVER_STEP_OUT || cover.m_subState == COVER_AIM;
    // The left edge counts throughout, the right one only until he steps out or aims.
    return cover.m_edge != COVER_SIDE_NONE && !(cover.m_edge == COVER_SIDE_RIGHT && isOut);
}

// Compares the old target with the new one, not with the present value. Otherwise each frame of a
// change would start it over and use up the keys of the eased value.
void Retarget(EasedValue& value, float before, float target, float duration)
{
    if (target != before)
        value.SetTarget(g_gameClock.m_totalSeconds, target, duration);
}
}

void FollowParameters::Read(const NamedData& node)
{
    const auto readHeights = [&](const char* base, const char* close) {
        return Heights{ node.GetFloat(base), node.GetFloat(close) };
    };
    m_reticuleVerticalOffset = node.GetFloat("ReticuleVerticalOffset");
    m_fov = ReadAngle(node, "FOV");
    m_sprintFov = ReadAngle(node, "SprintFOV");
    m_aimFov = ReadAngle(node, "AimFOV");
    m_sniperFov = ReadAngle(node, "SniperFOV");
    m_distance = node.GetFloat("Distance");
    m_sprintDistance = node.GetFloat("DistanceSprinting");
    m_heights = readHeights("BaseHeight", "CloseHeight");
    // Sprinting has a base height of its own but shares the usual close height.
    m_sprintHeights = readHeights("BaseHeightSprinting", "CloseHeight");
    m_highCoverHeights = readHeights("BaseHeightHighCover", "CloseHeightHighCover");
    m_lowCoverHeights = readHeights("BaseHeightLowCover", "CloseHeightLowCover");
    m_aroundLowCoverHeights = readHeights("BaseHeightAroundLowCover", "CloseHeightAroundLowCover");
    m_side = node.GetFloat("SideDistance");
    m_sprintSide = node.GetFloat("SideDistanceSprinting");
    m_extendedSide = node.GetFloat("SideDistanceExtended");
    m_minPitch = ReadAngle(node, "MinVerticalRotation");
    m_maxPitch = ReadAngle(node, "MaxVerticalRotation");
}

bool FollowFraming::IsPlayerSprinting(const Player& player)
{
    return !player.m_dead && player.m_locomotion == LOCO_SPRINT;
}

bool FollowFraming::IsAroundLowCoverLeft(const Player& player)
{
    return player.IsInCoverSubState6To8() && player.m_cover.m_edge == COVER_SIDE_LEFT;
}

bool FollowFraming::IsAroundLowCoverRight(const Player& player)
{
    return player.IsInCoverSubState6To8() && player.m_cover.m_edge == COVER_SIDE_RIGHT;
}

FollowFraming::Mode FollowFraming::GetMode(const Player& player) const
{
    const PlayerCover& cover = player.m_cover;
    const SpellType spell = player.m_loadout.m_current.m_type;
    Mode mode;
    mode.m_aiming = player.m_aiming;
    mode.m_sniping = player.m_aiming && (spell == SPELL_BAFFLEX || spell == SPELL_SAXIFEX);
    mode.m_down = player.m_dead || player.m_knockDownPhase != KNOCK_DOWN_NONE;
    // Leaving or breaking cover already counts as being out of it, so the framing returns while he
    // is still on the move.
    mode.m_inCover = player.IsInCover() && cover.m_subState != COVER_LEAVE && cover.m_subState != COVER_BREAK;
    // Sprinting and cover exclude each other here, which lets GetTargets test for sprinting first.
    mode.m_sprinting = !mode.m_inCover && IsPlayerSprinting(player);
    if (!mode.m_inCover)
        return mode;

    // To aim over low cover he stands up: it is then as good as high.
    const bool isAroundEdge = IsAroundLowCoverLeft(player) || IsAroundLowCoverRight(player);
    // Aiming over the top therefore takes the heights of high cover, while aiming around an edge
    // keeps those of low cover.
    mode.m_lowCover = cover.m_type == COVER_LOW && (!mode.m_aiming || isAroundEdge);
    mode.m_aroundLowCover = mode.m_lowCover && mode.m_aiming && IsAroundLowCoverLeft(player);
    // m_mode still holds the previous mode here, so the side is frozen for as long as he aims.
    mode.m_facesLeft = mode.m_aiming ? m_mode.m_facesLeft : cover.m_side == COVER_SIDE_LEFT;
    mode.m_extendedSide = IsAtExtendedEdge(cover);
    return mode;
}

// The order is the precedence: down, aiming, the override, sprinting. An override thus shows only
// while he is up and not aiming.
float FollowFraming::GetFovTarget() const
{
    if (m_mode.m_down)
        return m_parameters.m_fov * DownFovFactor;
    if (m_mode.m_aiming)
        return m_mode.m_sniping ? m_parameters.m_sniperFov : m_parameters.m_aimFov;
    if (m_fovOverride > 0)
        return m_fovOverride;
    return m_mode.m_sprinting ? m_parameters.m_sprintFov : m_parameters.m_fov;
}

FollowParameters::Heights FollowFraming::GetHeightTargets() const
{
    if (!m_mode.m_inCover)
        return m_mode.m_sprinting ? m_parameters.m_sprintHeights : m_parameters.m_heights;
    if (m_mode.m_aroundLowCover)
        return m_parameters.m_aroundLowCoverHeights;
    return m_mode.m_lowCover ? m_parameters.m_lowCoverHeights : m_parameters.m_highCoverHeights;
}

FollowFraming::Targets FollowFraming::GetTargets() const
{
    // Neither the distance override nor the side he faces matters in a sprint.
    if (m_mode.m_sprinting)
        return { m_parameters.m_sprintDistance, GetHeightTargets(), GetFovTarget(),
                 m_parameters.m_sprintSide };
    const float side = m_mode.m_extendedSide ? m_parameters.m_extendedSide : m_parameters.m_side;
    // An override of 0 means none. The side is signed, so facing left turns 0.5 into -0.5.
    return { m_distanceOverride != 0 ? m_distanceOverride : m_parameters.m_distance, GetHeightTargets(),
             GetFovTarget(), m_mode.m_facesLeft ? -side : side };
}

void FollowFraming::ChooseTargets(const Player& player)
{
    // The mode must be replaced before GetTargets is called, because the targets are worked out
    // from m_mode.
    const Mode before = std::exchange(m_mode, GetMode(player));
    const Targets old = std::exchange(m_targets, GetTargets());
    const bool aimChanged = m_mode.m_aiming != before.m_aiming;

    Retarget(m_distance, old.m_distance, m_targets.m_distance, SlowChange);
    const float heightTime = m_mode.m_inCover ? CoverChange : SlowChange;
    Retarget(m_baseHeight, old.m_heights.m_base, m_targets.m_heights.m_base, heightTime);
    Retarget(m_closeHeight, old.m_heights.m_close, m_targets.m_heights.m_close, heightTime);
    // Starting, changing or ending an aim takes 0.3 seconds. If he goes down or gets up in the
    // same frame, the field of view takes the slow second instead.
    const bool aimZooms = (aimChanged || m_mode.m_aiming) && m_mode.m_down == before.m_down;
    Retarget(m_fov, old.m_fov, m_targets.m_fov, aimZooms ? AimChange : SlowChange);

    // Aiming also hurries a change of sides that is under way.
    const bool isAroundEdge =
        m_mode.m_facesLeft ? IsAroundLowCoverLeft(player) : IsAroundLowCoverRight(player);
    // Sets the target even if it is the same as before, so that a change of sides begun with a
    // full second is finished in 0.3.
    if (m_mode.m_inCover && aimChanged)
        m_side.SetTarget(g_gameClock.m_totalSeconds, m_targets.m_side, AimChange);
    else
        Retarget(m_side, old.m_side, m_targets.m_side, isAroundEdge ? CoverChange : SlowChange);
}

void FollowFraming::Evaluate()
{
    for (EasedValue* value : { &m_distance, &m_baseHeight, &m_closeHeight, &m_fov, &m_side })
        value->Evaluate(g_gameClock.m_totalSeconds);
}

void FollowFraming::Reset()
{
    // The stored targets move along with the values, so the next ChooseTargets finds no difference
    // unless the mode or a parameter has changed.
    m_targets = GetTargets();
    m_distance.Reset(m_targets.m_distance);
    m_baseHeight.Reset(m_targets.m_heights.m_base);
    m_closeHeight.Reset(m_targets.m_heights.m_close);
    m_fov.Reset(m_targets.m_fov);
    m_side.Reset(m_targets.m_side);
}

// Changes the distance alone and leaves the other values to finish their easing.
void FollowFraming::ResetDistance()
{
    m_targets.m_distance = GetTargets().m_distance;
    m_distance.Reset(m_targets.m_distance);
}
