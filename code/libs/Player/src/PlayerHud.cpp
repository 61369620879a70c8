/*
 * Passes the hero's frame on to camera and screen: where he looks, the field of view, the reminder
 * of his objective and the icon for cover. PlayerHud::Update decides each time what is wanted;
 * UpdateCoverIcon acts only when that differs from m_coverIconShown, so the flag has to match the
 * screen. The last methods hand settings to the follow camera, if there is one.
 */
#include "Player/src/PlayerHud.h"

#include "Camera/CameraMgr.h"
#include "Camera/FollowCamera.h"
#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/OnScreenText.h"
#include "InteractionMgr/InteractionMgr.h"
#include "Player/PlayerMgr.h"
#include "Player/src/Hero.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{
constexpr char CoverIconScreen[] = "CoverIconScreen";

// A marker may hang above his head: from below it, he would look at the sky.
Vec3 LimitSlope(Vec3 point, const Vec3& feet)
{
    constexpr float EyeHeight = 1.6f;
    constexpr float Steepest = 0.3f;
    // A marker 10 away gives 3, so with feet at 0 its height ends between -1.4 and 4.6. Straight
    // above him the limit is 0 and leaves eye height.
    const float limit = Steepest * Flattened(point - feet).Length();
    const float eyes = feet.y + EyeHeight;
    point.y = std::clamp(point.y, eyes - limit, eyes + limit);
    return point;
}

std::optional<Vec3> FindNearestMarker(const Vec3& from)
{
    std::optional<Vec3> nearest;
    for (const GDBHandle& marker : PlayerMgr::GetObjectiveMarkers())
    {
        const GameEffect* const effect = EntityRef<GameEffect>(marker).Get();
        if (!effect || !effect->IsPlaying())
            continue;
        Vec3 position = effect->m_placement.GetTranslation();
        effect->GetPosition(&position);
        if (!nearest || Distance(position, from) < Distance(*nearest, from))
            nearest = position;
    }
    // Limited only after the choice, so that the nearest is measured at the true heights.
    return nearest ? std::optional(LimitSlope(*nearest, from)) : std::nullopt;
}

void UpdateLook(const Hero& hero)
{
    std::optional<Vec3> point;
    const bool looksAtPoi = hero.m_orders.m_look && hero.m_poi.m_requested;
    if (FollowCamera* camera = FollowCamera::Find())
        camera->SetTargetFov(looksAtPoi ? hero.m_poi.m_fieldOfView : 0);
    // A requested point of interest goes before the markers. With neither, nullptr goes out below,
    // and not the point of an earlier frame.
    if (looksAtPoi)
        point = hero.m_poi.m_position;
    else if (hero.m_orders.m_look && PlayerMgr::MarkerGuidance)
        point = FindNearestMarker(hero.GetPosition());
    CameraMgr::SetPlayerLookAt(point ? &*point : nullptr);
}
}

void PlayerHud::Update(Hero& hero)
{
    UpdateLook(hero);
    if (hero.m_orders.m_recallObjective)
        OnScreenText::RestoreObjective();
    hero.m_cover.m_iconWanted = hero.m_cover.m_iconAllowed && hero.m_orders.m_taken &&
                                !hero.m_stingIconShown && !InteractionMgr::HasUsableFocus() &&
                                PlayerCoverMotion::IsInReach(hero);
    hero.UpdateCoverIcon();
}

void Player::UpdateCoverIcon()
{
    constexpr int Priority = 10;
    const bool on = m_cover.m_iconWanted;
    if (std::exchange(Hero::Of(this).m_coverIconShown, on) == on)
        return;
    CeScreen* const screen = CeFrontEndMgr::FindScreen(CoverIconScreen);
    // Only switching on brings up the screen. Switching off leaves it up for the other movie, and
    // CloseCoverIcon removes it.
    if (on && !CeFrontEndMgr::IsScreenActive(screen))
        CeFrontEndMgr::DisplayScreen(screen, Priority);
    CeFrontEndMgr::StopMovie(CeFrontEndMgr::FindMovie(on ? "CoverIconOff" : "CoverIconOn"));
    CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovie(on ? "CoverIconOn" : "CoverIconOff"), CE_PLAY_ONCE, 0,
                             false, screen);
}

void PlayerMgr::CloseCoverIcon()
{
    CeFrontEndMgr::RemoveScreen(CeFrontEndMgr::FindScreen(CoverIconScreen));
    // Otherwise UpdateCoverIcon would take the icon for shown and not bring the screen back.
    for (const PlayerMgrNode& node : GetPlayers())
        Hero::Of(node.m_pPlayer).m_coverIconShown = false;
}

void Player::RestartBlendTimers(float distance)
{
    if (FollowCamera* camera = FollowCamera::Find())
        camera->SetDistanceOverride(distance);
}

void Player::SetViewLimits(float minimum, float maximum, bool on)
{
    if (FollowCamera* camera = FollowCamera::Find())
        camera->SetYawLimits(minimum, maximum, on);
}
