/*
 * Runs a fixed shooter that casts one of three spells at a named target, once per interval, until
 * its shots are used up. Create reads the orders from the node. Update looks the target up by
 * name, lets WatchHero reset the planned misses, and calls Fire when the interval has passed. Fire
 * gets a point from AimAtHero or AimAtEntity, shifts it by PickOffset and hands it to CastSpell.
 * The counters m_missesLeft and m_shotsLeft carry the state from shot to shot; a negative value in
 * either is not counted down.
 */
#include "Entity/Turret.h"

#include "Base/CommsMessageData.h"
#include "Entity/EntityRecord.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/GameAudio.h"
#include "GameDB/EntityKind.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "GameUtils/GameUtils.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <cstdlib>
#include <optional>
#include <utility>

namespace
{
constexpr int MissesAfterDeath = 5;
constexpr float LeadSpeed = 200;      // what it takes its shots to fly at
// A length of 0.1 in both uses, but the lead shrinks with nearness: from 20 units away it is a
// tenth of the speed, so there a hero slower than 1 unit per second passes as still.
constexpr float StillSquared = 0.01f; // of the hero's speed, and of the lead
constexpr float FigureHeight = 1.8f;  // all but the hero are aimed at by their feet
constexpr float Health = 1000;        // nothing hurts it

struct Aim
{
    Vec3 m_point;
    bool m_misses;
};

// In every frame, so that his misses are all left when he leaves cover.
void WatchHero(Turret& turret, const Player& hero)
{
    const bool isSpared = hero.m_health <= 0 || hero.IsInCover();
    if (isSpared)
        turret.m_missesLeft = hero.m_health <= 0 ? MissesAfterDeath : turret.m_missesAfterCover;
    // Only AimAtHero sets this flag, so it survives to the next shot only if no frame in between
    // saw him move, take cover or die.
    if (isSpared || hero.m_velocity.LengthSquared() >= StillSquared)
        turret.m_heroWasStationary = false;
}

std::optional<Aim> AimAtHero(Turret& turret, const Player& hero, const GDBHandle& handle, bool misses)
{
    Vec3 point;
    if (!TargetMgr::GetTargetAimPoint(&handle, &point))
        return {};
    // The lead is his velocity times the flight time: from 50 units away the shot takes 0.25
    // seconds, so a hero running at 4 units per second is led by 1 unit.
    const Vec3 lead = hero.m_velocity * (Distance(point, turret.m_matrix.GetTranslation()) / LeadSpeed);
    const bool isStationary = lead.LengthSquared() < StillSquared;
    // Reads the flag left by the previous shot, so it must come before the flag is overwritten
    // below. A hero who stood still for two shots running is hit in spite of planned misses,
    // though cover and m_alwaysMiss still win.
    const bool isSittingDuck = turret.m_hitIfStationary && isStationary && turret.m_heroWasStationary;
    turret.m_heroWasStationary = isStationary;
    return Aim{ point + lead, hero.IsInCover() || (misses && !isSittingDuck) };
}

std::optional<Aim> AimAtEntity(const GDBHandle& entity, bool misses)
{
    Matrix44 place;
    if (!GameDB::GetTransform(&entity, &place))
        return {};
    return Aim{ place.GetTranslation(), misses };
}

// To the side, and upwards.
std::pair<float, float> PickOffset(const Turret& turret, bool misses)
{
    // A hit may still stray, but only within the spreads read from the node.
    if (!misses)
        return { RandFloat(-turret.m_horizontalSpread, turret.m_horizontalSpread),
                 RandFloat(-turret.m_heightSpread, turret.m_heightSpread) };
    enum Way
    {
        Right,
        Left,
        Over,
        WayCount
    };
    // Each way keeps clear of the aim point on one axis: a miss to the side lands 1 to 1.5 units
    // away, one over it at least 0.75 higher.
    const int way = rand() % WayCount;
    if (way == Over)
        return { RandFloat(-1, 1), RandFloat(0.75f, 1) };
    return { RandFloat(1, 1.5f) * (way == Left ? -1 : 1), RandFloat(-1, 0.75f) };
}

void CastSpell(const Turret& turret, const Vec3& point)
{
    // A name other than the first two falls through to Dolorix.
    const auto [type, name] = turret.m_spell == "Saxifex"
                                  ? std::pair(SPELL_SAXIFEX, "Saxifex_Grimcloak_Cheap")
                              : turret.m_spell == "Ignivex" ? std::pair(SPELL_IGNIVEX, "Ignivex_Grimcloak")
                                                            : std::pair(SPELL_DOLORIX, "Dolorix_Grimcloak");
    const Vec3 direction = (point - turret.m_matrix.GetTranslation()).Normalized();
    SpellCastParams params;
    params.m_caster = turret.m_handle;
    params.m_casterKind = NPC_NEUTRAL;
    params.m_side = TargetCategory::Evil;
    // The aim holds addresses, one of them of a local, so the parameters must not be used after
    // this function returns.
    params.m_aim = { &turret.m_matrix, &turret.m_matrix, &direction, &point };
    params.m_flags = SPELL_FLAG_SCRIPTED;
    if (GDBHandle spell; SpellsMgr::Cast(type, &spell, SpellsMgr::FindSpellData(name, type), params))
        SpellsMgr::LaunchSpell(&spell);
}

// Without a point to aim at, the turn passes and costs no shot.
void Fire(Turret& turret, const GDBHandle& target, const Player* hero)
{
    // A negative count also plans a miss, and lasts until WatchHero replaces it.
    const bool isPlannedMiss = turret.m_missesLeft != 0;
    const std::optional<Aim> aim =
        hero ? AimAtHero(turret, *hero, target, isPlannedMiss) : AimAtEntity(target, isPlannedMiss);
    if (!aim)
        return;
    const bool misses = aim->m_misses || turret.m_alwaysMiss;
    const auto [aside, up] = PickOffset(turret, misses);
    // Level and square to the line of fire, so that an offset aside does not change the height.
    const Vec3 side = WorldUp.Cross(aim->m_point - turret.m_matrix.GetTranslation()).Normalized();
    // The height is added only to misses at others than the hero, whose point is at their feet: a
    // shot over them passes 2.55 to 2.8 units above the ground they stand on.
    turret.m_lastShotPoint =
        aim->m_point + side * aside + WorldUp * (up + (misses && !hero ? FigureHeight : 0));
    CastSpell(turret, turret.m_lastShotPoint);
    if (turret.m_missesLeft > 0)
        --turret.m_missesLeft;
    // Reaching 0 ends the turret in its next Update; a negative count shoots without end.
    if (turret.m_shotsLeft > 0)
        --turret.m_shotsLeft;
}

void Term(void* data)
{
    Turret* const turret = static_cast<Turret*>(data);
    // Copied out first, because the turret's memory is gone by the time the name is used.
    const NameKey victim = turret->m_killWhenExpired;
    AK::SoundEngine::UnregisterGameObj(turret->m_handle.m_id);
    EnvMgr::RemoveOccludable(&turret->m_handle);
    TargetMgr::UnregisterTarget(&turret->m_handle);
    turret->m_pModel->Release();
    FreeEntity(turret);

    // Last: the victim may be this turret, or one that takes this one with it.
    if (*victim.GetText() && !victim.IsNone())
        KillEntity(false, victim);
}

void Update(void* owner)
{
    Turret& turret = *static_cast<Turret*>(owner);
    // Tested before m_enabled, so a turret without shots goes even while it is switched off.
    if (turret.m_shotsLeft == 0)
        return Term(&turret);
    const float now = g_gameClock.m_totalSeconds;
    if (!turret.m_enabled)
    {
        // Holding the time at now makes a turret that is switched on wait one full interval before
        // its first shot.
        turret.m_lastShotTime = now;
        return;
    }

    GDBHandle target;
    if (*turret.m_targetName.GetText())
        FindEntityHandle(&target, turret.m_targetName.GetText());
    const Player* const player = PlayerMgr::FindPlayer(target);
    // Only the current player gets the hero's treatment; another player is aimed at like any
    // entity, without lead or regard for cover.
    const Player* const hero = player == PlayerMgr::GetCurrentPlayer() ? player : nullptr;
    if (hero)
        WatchHero(turret, *hero);
    AudioManager::SetPosition({ 0, 0, 1 }, turret.m_matrix.GetTranslation(), turret.m_handle.m_id);
    if (now - turret.m_lastShotTime > turret.m_shotInterval)
    {
        // Set even when Fire finds no point to aim at, so the next try is a whole interval away.
        turret.m_lastShotTime = now;
        Fire(turret, target, hero);
    }
}

void DebugDraw(void* owner)
{
    const Turret& turret = *static_cast<Turret*>(owner);
    if (Turret::ShowShots)
        DrawDebugLine(turret.m_matrix.GetTranslation(), turret.m_lastShotPoint, 0xFFFF0000);
}

void LiveEdit(void* owner, NamedData* node)
{
    Turret& turret = *static_cast<Turret*>(owner);
    // Edits to other nodes arrive here too and are told apart by name.
    if (!node->StringEquals("Name", turret.m_name))
        return;
    if (Vec3 position; node->GetVector("Position", &position))
        turret.m_matrix.SetTranslation(position);
    turret.m_pModel->SetTransform(turret.m_matrix);
    // This drops the random part that ReadOrders added to the interval.
    turret.m_shotInterval = node->GetFloat("ShotRepeatTime");
}

void ReadOrders(Turret& turret, const NamedData& node)
{
    turret.m_targetName = node.GetStringOrNull("Target");
    turret.m_spell = node.GetText("ScriptedSpell", "Saxifex");
    turret.m_killWhenExpired = node.GetStringOrNull("KillWhenExpired");
    turret.m_enabled = node.GetFloat("StartEnabled") != 0;
    turret.m_shotsLeft = static_cast<int>(node.GetFloat("NumberOfShots"));
    turret.m_shotInterval = node.GetFloat("ShotRepeatTime");
    // Drawn once per turret, so its rhythm stays even while others with the same orders differ: 2
    // with a range of 1 gives an interval between 2 and 3.
    if (const float extra = node.GetFloat("RangeShotRepeatTime"); extra != 0)
        turret.m_shotInterval += RandFloat(0, extra);
    turret.m_hitIfStationary = node.GetFloat("HitIfStationary") != 0;
    turret.m_missesLeft = static_cast<int>(node.GetFloat("StartShotsToHit"));
    turret.m_missesAfterCover = static_cast<int>(node.GetFloat("CoverShotsToHit"));
    // The node gives full widths and PickOffset strays to both sides, so 1 becomes -0.5 to 0.5.
    turret.m_horizontalSpread = node.GetFloat("ShotHorizontalRange") / 2;
    turret.m_heightSpread = node.GetFloat("ShotHeightRange") / 2;
}
}

bool Turret::Create(const NamedData* node, GDBHandle* out)
{
    Turret* const turret = AllocEntity<Turret>("Entity:Turret");
    turret->m_name = node->GetStringOrNull("Name");
    EntityFactory::AddEntity(node, turret, &turret->m_handle, Kind, Term);
    MessageHandlerTable::Register(TweakBool, &ShowShots);
    turret->m_matrix = ReadPlacement(*node);
    turret->m_pModel = CreateEntityModel(*node, turret->m_matrix);
    EnterModel(*turret->m_pModel, ReadCell(*node, turret->m_matrix));
    ReadOrders(*turret, *node);
    turret->m_lastShotTime = g_gameClock.m_totalSeconds;

    turret->m_target = { .m_pOwner = turret, .m_pHealth = &Health, .m_pTransform = &turret->m_matrix };
    TargetMgr::RegisterTarget(&turret->m_handle, &turret->m_target, TargetCategory::Evil);
    AK::SoundEngine::RegisterGameObj(turret->m_handle.m_id, "TURRET");
    AK::SoundEngine::SetSwitch(GameAudio::KindGroup, GameAudio::KindEnemy, turret->m_handle.m_id);
    EnvMgr::AddOccludable(&turret->m_handle);

    turret->m_callbacks = { .m_pfnUpdate = Update, .m_pfnDebugDraw = DebugDraw, .m_pfnLiveEdit = LiveEdit };
    return FinishEntity(turret, out);
}
