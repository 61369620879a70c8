/*
 * Shows the player's state over the whole view: fading colours and a dark border at low health,
 * indicators towards the source of a hit, and a pair of vignettes for a boss. Update sets
 * strengths and tints each frame, and UpdateScreenEffects places the effects before the camera.
 * The grading weight lives in the shared render settings, so Terminate has to clear it. Effects
 * are held by reference and may be gone at any time, hence the test at each use.
 */
#include "Entity/HealthVignette.h"

#include "Entity/EntityRecord.h"
#include "Entity/GameEffect.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
// Shares of the full health.
constexpr float BorderShowsBelow = 0.7f;
constexpr float ColoursReturnAbove = 0.6f;
constexpr float ColoursFadeBelow = 0.3f;
constexpr float ColoursAreGoneAt = 0.1f;

constexpr int BossFadeStep = 10; // of 255, in a frame

HealthVignette* s_pCurrent;

float& GetLowHealthGrading()
{
    return RenderMgr::GetSettings().m_lut.m_lowHealth;
}

// Of two players the weaker counts.
float GetHealthShare()
{
    PooledList<PlayerMgrNode>& players = PlayerMgr::GetPlayers();
    float share = 1;
    for (const PlayerMgrNode& node : players)
    {
        // A player whose maximum is 0 is passed over and leaves the share at 1, as does an empty
        // list.
        if (const Player& player = *node.m_pPlayer; player.m_maximumHealth > 0)
            share = std::min(share, player.m_health / player.m_maximumHealth);
        // With any count but two, the first in the list decides alone.
        if (players.GetCount() != 2)
            break;
    }
    return share;
}

void UpdateGrading(float health, float seconds)
{
    float& weight = GetLowHealthGrading();
    if (health < ColoursFadeBelow)
        weight = std::max(
            weight, std::min((ColoursFadeBelow - health) / (ColoursFadeBelow - ColoursAreGoneAt), 1.0f));
    else if (health > ColoursReturnAbove)
        weight = std::max(weight - seconds, 0.0f);
}

void StartOnScreen(GameEffect& effect)
{
    effect.KeepUpWithCamera();
    effect.Start();
}

bool IsFriendlySoldier(const GDBHandle& entity)
{
    const Grimcloak2* const soldier = EntityRef<Grimcloak2>(entity).Get();
    return soldier && soldier->m_category == TargetCategory::Good;
}

bool WasJustHurt(const Player& player, float seconds)
{
    constexpr float Rounding = 0.0005f; // or a hit of the frame before may count again
    const PlayerLastHit& hit = player.m_lastHit;
    // Takes hits from the last step alone, so each gets one indicator. At 10.0 seconds with a step
    // of 0.033, those after 9.9675 count.
    return !hit.m_blocked && hit.m_time > g_gameClock.m_totalSeconds - seconds + Rounding &&
           !IsFriendlySoldier(hit.m_attacker);
}

// The share of a turn to the right, from the view's left: a quarter is straight ahead.
float GetHitBearing(const Player& player)
{
    const PlayerLastHit& hit = player.m_lastHit;
    // For a hit the players dealt to themselves the source would be their own position, which has
    // no direction; the point of the hit serves instead.
    const Vec3 source = hit.m_attacker.m_id == player.m_handle.m_id ? hit.m_point : hit.m_source;
    const Vec3 toSource = Flattened(source - player.GetPosition());
    const Vec3 forward = RenderMgr::GetCamera().m_world.GetRow(2);
    const float angle = std::atan2(forward.Cross(toSource).y, forward.Dot(toSource));
    // Straight ahead is 0.25, right 0.5, behind 0.75 and left 0. An angle of -135 degrees gives
    // -0.125, which wraps to 0.875.
    const float bearing = (angle * RadiansToDegrees + 90) / 360;
    return bearing < 0 ? bearing + 1 : bearing;
}

void AddIndicator(HealthVignette& vignette, float bearing)
{
    const auto slot =
        std::ranges::find_if(vignette.m_indicators, [](const auto& indicator) { return !indicator.Get(); });
    const NamedData* const node = LevelMgr::FindActiveNamedData("VFX_PlayerDamage_Indicator");
    GDBHandle made;
    // The slot is tested first, so no effect is made that nothing would hold. While all slots are
    // in use, further hits show no indicator.
    if (slot == std::end(vignette.m_indicators) || !node || !EntityFactory::Create(node, &made))
        return;
    *slot = made;
    if (GameEffect* effect = slot->Get())
    {
        StartOnScreen(*effect);
        // The blend carries the direction, not a strength.
        effect->SetBlend(bearing);
    }
}

void UpdateBorder(HealthVignette& vignette, float health, float seconds)
{
    GameEffect* const effect = vignette.m_damageVignette.Get();
    if (!effect)
        return;
    // Above this limit the effect is not started again, but the tint below still fades it out.
    if (health < BorderShowsBelow)
    {
        StartOnScreen(*effect);
        effect->SetBlend(1);
    }
    float& strength = vignette.m_strength;
    // The target is 0 at a share of 0.7, 0.5 at 0.35 and 1 at no health. The strength moves
    // towards it by at most 1 a second, so a sudden loss does not make the border jump.
    strength = std::clamp(std::clamp(1 - health / BorderShowsBelow, 0.0f, 1.0f), strength - seconds,
                          strength + seconds);

    // It shows early, and darkens as the colours go.
    const float opacity = 0.7f * strength / (strength + 0.3f * (1 - strength));
    const float grey = std::lerp(0.5f, 0.3f, GetLowHealthGrading());
    // Opacity goes to the top byte, and the factor copies the grey into the three colour bytes:
    // 127 becomes 0x7F7F7F.
    effect->SetTint(static_cast<std::uint32_t>(opacity * 255) << 24 |
                    static_cast<std::uint32_t>(grey * 255) * 0x010101);
}

bool HasBossVignettes(const HealthVignette& vignette)
{
    return vignette.m_good.m_effect.Get() && vignette.m_bad.m_effect.Get();
}

void UpdateBossVignettes(HealthVignette& vignette)
{
    if (!HasBossVignettes(vignette))
        return;
    // Starts the pair once, in the first frame in which both effects exist.
    const bool started = std::exchange(vignette.m_bossVignettesStarted, true);
    const bool hidden = vignette.m_bossVignettesHidden;
    for (HealthVignette::BossVignette* boss : { &vignette.m_good, &vignette.m_bad })
    {
        GameEffect& effect = *boss->m_effect.Get();
        if (!started)
            StartOnScreen(effect);
        // While hidden, the alpha stands still, so the vignettes come back as they were. A full
        // fade takes 26 frames, whatever their length.
        if (!hidden)
            boss->m_alpha =
                std::clamp(boss->m_alpha + (boss->m_value > 0 ? BossFadeStep : -BossFadeStep), 0, 255);
        effect.SetTint(static_cast<std::uint32_t>(hidden ? 0 : boss->m_alpha) << 24 | 0xFFFFFF);
    }
}

void Update(void* owner)
{
    HealthVignette& vignette = *static_cast<HealthVignette*>(owner);
    const float seconds = g_gameClock.m_stepSeconds;
    const float health = GetHealthShare();
    // Must run before UpdateBorder, which reads the grading weight for its grey.
    UpdateGrading(health, seconds);
    if (const Player* player = PlayerMgr::GetCurrentPlayer(); player && WasJustHurt(*player, seconds))
        AddIndicator(vignette, GetHitBearing(*player));
    UpdateBorder(vignette, health, seconds);
    UpdateBossVignettes(vignette);
}

void PostLoad(void* owner)
{
    HealthVignette& vignette = *static_cast<HealthVignette*>(owner);
    vignette.m_damageVignette = EntityRef<GameEffect>::Find("VFX_PlayerDamage_Vignette");
    vignette.m_good.m_effect = EntityRef<GameEffect>::Find("VFX_FinalBoss_Vignette_Good");
    vignette.m_bad.m_effect = EntityRef<GameEffect>::Find("VFX_FinalBoss_Vignette_Bad");
}

Matrix44 GetPlaceBeforeCamera(float distance)
{
    Matrix44 place = RenderMgr::GetCamera().m_world;
    // Moves along the camera's own forward axis and keeps its turn, so what is placed here faces
    // with the view.
    place.SetTranslation(place.TransformPoint({ 0, 0, distance }));
    return place;
}
}

bool HealthVignette::Create(const NamedData* node, GDBHandle* out)
{
    HealthVignette* const vignette = s_pCurrent = AllocEntity<HealthVignette>("Entity:HealthVignette");
    EntityFactory::AddEntity(node, vignette, &vignette->m_handle, Kind, Terminate);
    vignette->m_callbacks = { .m_pfnPostLoad = PostLoad, .m_pfnUpdate = Update };
    return FinishEntity(vignette, out);
}

void HealthVignette::Terminate(void* vignette)
{
    // An older vignette may end after a newer one was made; it must then leave the pointer and the
    // colours to the newer one.
    if (vignette == s_pCurrent)
    {
        s_pCurrent = nullptr;
        GetLowHealthGrading() = 0; // nobody else would bring the colours back
    }
    FreeEntity(static_cast<HealthVignette*>(vignette));
}

HealthVignette* HealthVignette::GetCurrent()
{
    return s_pCurrent;
}

// The narrower the view, the further away they stand: so each keeps its size on the screen.
void HealthVignette::UpdateScreenEffects()
{
    const float fov = RenderMgr::GetCamera().m_fieldOfView;
    // The distances below divide by the angle or its tangent.
    if (fov <= 0)
        return;
    for (const EntityRef<GameEffect>& indicator : m_indicators)
        if (GameEffect* effect = indicator.Get())
            effect->SetPosition(GetPlaceBeforeCamera(25 / fov).GetTranslation());
    if (GameEffect* effect = m_damageVignette.Get())
        effect->SetTransform(GetPlaceBeforeCamera(std::lerp(19.6f, 22.2f, m_strength) / std::tan(fov / 2)));
    if (HasBossVignettes(*this))
        for (const BossVignette* boss : { &m_bad, &m_good })
            if (boss->m_value >= 0)
                boss->m_effect.Get()->SetTransform(
                    GetPlaceBeforeCamera(std::lerp(31.0f, 45.0f, boss->m_value) / fov));
    if (GameEffect* effect = m_fullScreenEffect.Get(); effect && m_fullScreenActive)
    {
        effect->KeepUpWithCamera();
        effect->SetPosition(GetPlaceBeforeCamera(1.2f / fov).GetTranslation());
    }
}

void HealthVignette::StartFullScreenEffect()
{
    m_fullScreenActive = true;
    if (GameEffect* effect = m_fullScreenEffect.Get())
        effect->Start();
    // Begins without effect; the caller raises the blend from here.
    SetFullScreenEffectBlend(0);
}

void HealthVignette::SetFullScreenEffectBlend(float blend)
{
    if (GameEffect* effect = m_fullScreenEffect.Get())
        effect->SetBlend(blend);
}
