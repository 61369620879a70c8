/*
 * Runs a mortar bombardment as a chain of timed stages: once the trigger spawner has lost a
 * soldier, the rest are sent away and the shelling starts. Init must fill m_shots first; after
 * that Update drives everything. UpdateStage sets m_firing, FireNext throws the shells,
 * UpdateShells follows them down, RaiseWall puts fire where they fell and StrikeHero hits a hero
 * who is not ahead of it. The steps share m_salvo, which picks the aim and the wall's slot, and
 * m_wallZ, the line of the fire. Stages run on unscaled time, shots on the scaled game clock.
 */
#include "Camera/CameraMgr.h"
#include "Cast.h"
#include "Entity/EntityRecord.h"
#include "Entity/Spawner2.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Mission13B.h"
#include "Player/PlayerMgr.h"
#include "ScriptTools.h"
#include "Spells/HitMessage.h"
#include "Spells/LiveSpell.h"
#include "Spells/SpellsMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <algorithm>

namespace
{
// Where m_salvo stops counting. It must equal the number of Shortfalls in FireNext, whose last
// entry serves the fourth salvo and those after it.
constexpr int MaxSalvo = 4;
}

void CourtyardMortarScript::Init(const NamedData* node)
{
    if (!node)
        return;
    const auto getPosition = [=](const char* key, int shot)
    {
        Vec3 position = {};
        GetCreationTransform(node->GetStringOrNull(NameKey::MakeIndexed(key, shot)), &position);
        return position;
    };
    // The number of DelayBeforeShot entries decides how many shots there are. The locators are
    // read with the same index, so an extra delay needs its own source and target.
    m_shots = AllocArray<Shot>(CountItems(*node, "DelayBeforeShot"), "CourtyardBombardmentScript");
    for (int i = 0; i < std::ssize(m_shots); ++i)
        m_shots[i] = { .m_delay = node->GetFloat(NameKey::MakeIndexed("DelayBeforeShot", i)),
                       .m_source = getPosition("SourceLocator", i),
                       .m_target = getPosition("TargetLocator", i) };
    m_trigger = node->GetStringOrNull("SpawnerTrigger");
}

void CourtyardMortarScript::Shutdown()
{
    FreeArray(&m_shots);
}

bool CourtyardMortarScript::IsTriggered() const
{
    return !m_trigger.IsNone() && Exists(m_trigger.GetText()) && IsSpawnerFinished("Spawner_3");
}

void CourtyardMortarScript::Update()
{
    if (!m_enabled)
        return;
    UpdateStage();
    if (!m_firing)
        return;
    // The wall goes up before the hero is tested, so he is judged by the new line in the same
    // turn.
    if (UpdateShells())
        RaiseWall();
    StrikeHero();
    FireNext();
}

bool CourtyardMortarScript::HasTriggerLost() const
{
    const Spawner2* const spawner =
        m_trigger.IsNone() ? nullptr : EntityRef<Spawner2>::Find(m_trigger.GetText()).Get();
    if (!spawner)
        return false;
    const Spawner2Wave* const wave = spawner->m_pCurrentWave;
    // A wave still spawning is not judged. Once it is complete, one loss is enough: 5 remaining of
    // 6 members gives true.
    return spawner->IsFinished() ||
           (wave && wave->IsFullySpawned() && wave->GetRemainingCount() < wave->GetMemberCount());
}

void CourtyardMortarScript::DismissEnemies() const
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(m_trigger.GetText()).Get();
    // Soldiers already under script control are left to whoever controls them.
    for (int i = 0; spawner && spawner->m_pCurrentWave && i < spawner->m_pCurrentWave->GetMemberCount(); ++i)
        if (Grimcloak2* const soldier = GetWaveSoldier(spawner->m_pCurrentWave, i);
            soldier && !soldier->IsScripted())
        {
            TakeOver(soldier);
            soldier->RequestDisflitstrideAway();
        }
    for (const char* trail : { "VFX_HC_Viaduct_GC_Trails_EvTL12", "VFX_HC_Viaduct_GC_Trails_EvTL13",
                               "VFX_HC_Viaduct_GC_Trails_EvTL14", "VFX_HC_Viaduct_GC_Trails_EvTL15" })
        if (CeMovie* const movie = CeFrontEndMgr::FindMovie(trail))
            CeFrontEndMgr::StopMovie(movie);
    for (const char* effect :
         { "VFX_HC_Viaduct_GC_Trail_10", "VFX_HC_Viaduct_GC_Trail_11", "VFX_HC_Viaduct_GC_Trail_12" })
        StopPlacedEffect(effect);
}

void CourtyardMortarScript::UpdateStage()
{
    const auto goOn = [this](float seconds)
    {
        // The stage advances at once and the seconds hold back the next one: goOn(10) in stage 0
        // means that stage 1 is first tried after 10 seconds. Past stage 4 no case matches, so
        // nothing more happens.
        ++m_stage;
        m_stageTime = UnscaledNow() + seconds;
    };
    if (m_stage > 0 && UnscaledNow() <= m_stageTime)
        return;
    switch (m_stage)
    {
    case 0:
        goOn(10);
        break;
    case 1:
        // No goOn here, so the test is repeated every turn until the spawner has a loss.
        if (!HasTriggerLost())
            break;
        DismissEnemies();
        goOn(3);
        break;
    case 2:
        CreateEntities({ "REG_Dialogue_VCDd_SD03", "REG_Dialogue_Fallback02", "REG_Dialogue_Fallback03" });
        goOn(17);
        break;
    case 3:
        m_firing = true;
        m_nextShot = 0;
        // Counting from now makes the first shot wait for its own delay too.
        m_lastShotTime = g_gameClock.m_scaledTotalSeconds;
        PlayScreenMovie("Mortar_Camera_EvTL1");
        SetMusicState("MaelisBattle_MortarStart");
        goOn(8);
        break;
    case 4:
        CreateEntities({ "M13B_REG_EndMission", "REG_Dialogue_Fallback01" });
        goOn(0);
        break;
    }
}

bool CourtyardMortarScript::UpdateShells()
{
    bool hasFirstLanded = false;
    for (Shot& shot : m_shots)
    {
        if (shot.m_shell.IsNone())
            continue;
        LiveSpell* const shell = SpellsMgr::FindSpell(&shot.m_shell);
        if (shell)
            m_lowestShellZ = std::min(m_lowestShellZ, shell->GetPosition().z);
        // A shell is in flight while its y is 0 or more. One below that, or one that can no longer
        // be found, counts as landed and gives up its handle.
        if (shell && shell->GetPosition().y >= 0)
            continue;
        ThrownPotionSpell::Release(shell);
        shot.m_shell = {};
        // Only the first shot of the list reports a landing, so a salvo asks for one wall and not
        // one per shell.
        hasFirstLanded |= &shot == &m_shots[0];
    }
    return hasFirstLanded;
}

void CourtyardMortarScript::RaiseWall()
{
    // m_salvo has normally moved on by the time the shell lands, hence the minus one: 1 gives slot
    // 0, and 4 gives slot 3. A filled slot means that this wall already stands, so later salvos
    // add none.
    GDBHandle& wall = m_fireWalls[std::max(m_salvo - 1, 0)];
    if (!wall.IsNone())
        return;
    CameraMgr::StartShake(2, 2);
    // The lowest z that a shell has reached so far. Salvos are aimed at ever lower z, so the line
    // moves that way and does not go back.
    m_wallZ = m_lowestShellZ;
    Matrix44 place = MatrixIdentity;
    place.SetTranslation({ 0, 0, m_wallZ });
    CreateEntityFromNode(LevelMgr::FindActiveNamedData("FX_MortarFireWall"), place, &wall);
}

void CourtyardMortarScript::StrikeHero() const
{
    constexpr float Heat = 1.5f; // felt before the wall
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // Lower z is ahead of the fire. With the wall at -100 he is hit at any z above -101.5, again
    // in every turn that finds him there.
    if (!hero || hero->m_invulnerable || hero->GetPosition().z <= m_wallZ - Heat)
        return;
    HitMessage hit;
    hit.m_bodyDamage = hit.m_headDamage = 1000;
    hit.m_shieldDamage = 5000;
    hit.m_senderType = NPC_MORTAR;
    hit.m_senderSide = TargetCategory::Wild;
    hit.m_spellType = SPELL_MELEE;
    EventSys::Send(&hero->m_handle, &hit);
}

void CourtyardMortarScript::FireNext()
{
    constexpr float Shortfalls[] = { 275, 400, 525, 650 }; // by salvo: each lands nearer
    constexpr float ThrowAngle = 35;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (m_shots.empty() || !hero)
        return;
    Shot& shot = m_shots[m_nextShot];
    // A shot waits for its delay since the previous one, and also until its own last shell is
    // gone, because the slot holds a single handle.
    if (g_gameClock.m_scaledTotalSeconds <= m_lastShotTime + shot.m_delay ||
        SpellsMgr::IsSpellActive(&shot.m_shell))
        return;
    // The shortfall is taken off the target's z: for a target at z 0 the first salvo aims at -275,
    // the second at -400, and from the fourth on at -650.
    const Vec3 aim = shot.m_target - Vec3{ 0, 0, Shortfalls[std::min(m_salvo, MaxSalvo - 1)] };
    const Vec3 direction = aim - shot.m_source;
    Matrix44 source = MatrixIdentity;
    source.SetTranslation(shot.m_source);
    if (SpellsMgr::CastThrownPotion(
            &shot.m_shell, SpellsMgr::FindSpellData("VolatileFlask_CourtyardMortar", SPELL_VOLATILE_FLASK),
            { .m_caster = hero->m_handle,
              .m_casterKind = NPC_MORTAR,
              .m_side = TargetCategory::Wild,
              .m_aim = { &source, &source, &direction, &aim },
              .m_throwSpeed = FLT_MAX,
              .m_throwAngle = ThrowAngle }))
    {
        SpellsMgr::LaunchSpell(&shot.m_shell);
        SpellsMgr::ReleaseSpell(&shot.m_shell);
    }
    // The order moves on even when the cast fails, so one failed shot does not hold up the salvo.
    if (++m_nextShot == m_shots.size())
    {
        m_nextShot = 0;
        m_salvo = std::min(m_salvo + 1, MaxSalvo);
    }
    m_lastShotTime = g_gameClock.m_scaledTotalSeconds;
}
