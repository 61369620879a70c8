/*
 * Runs a boss duel one order at a time. Enter looks the order up in a table, reads its settings
 * and enters its first state; the mode reports Finished when that work is done. To fight, he picks
 * a place and then a sequence that suits it, and RunSequence calls the sequence's states through a
 * small stack, from which Return takes the way back. In each update hits are counted, and a
 * one-time scene or a fall may cut in, before the current state runs. Settings outlive their
 * order, so the places have to be set before a sequence is chosen.
 */
#include "ModeSevrineGorvathShared.h"

#include "BossBattles/FightGeometry.h"
#include "GameSys/GameTimer.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace
{
constexpr float MostHealthInSequence = 200; // having lost more, he needs another plan
// The test against this is strict: it takes ten hits since the filters were last set.
constexpr int HitsBeforeSting = 9;
constexpr float FreshCast = 0.1f; // seconds since the hero has cast
constexpr float CastPause = 1;    // a cast after a longer one is a first hit

// Builds the key under which a scene's flag is saved: prefix "a_" and number 2 give "a_sting2".
// What does not fit into the buffer is cut off.
struct StingKey
{
    char m_text[128];

    StingKey(const char* prefix, int sting) { snprintf(m_text, sizeof m_text, "%ssting%d", prefix, sting); }
    operator const char*() const { return m_text; }
};
}

const EnumTable::Entry ModeSevrineGorvathShared::SequenceStates[] = {
    { "FlitstrideFly", FLITSTRIDE_FLY },
    { "FlitstrideAttack", FLITSTRIDE_ATTACK },
    { "FlitstrideSiteToSite", FLITSTRIDE_SITE_TO_SITE },
    { "FlitstrideForward", FLITSTRIDE_FORWARD },
    { "FlitstrideBackward", FLITSTRIDE_BACKWARD },
    { "SideStep", SIDE_STEP },
    { "SideStepLeft", SIDE_STEP_LEFT },
    { "SideStepLeftBig", SIDE_STEP_LEFT_BIG },
    { "SideStepRight", SIDE_STEP_RIGHT },
    { "SideStepRightBig", SIDE_STEP_RIGHT_BIG },
    { "Strafe", STRAFE },
    { "Attack", ATTACK },
    { "AttackLight", ATTACK_LIGHT },
    { "AttackMedium", ATTACK_MEDIUM },
    { "AttackLarge", ATTACK_LARGE },
    { "AttackMulti1", ATTACK_MULTI_1 },
    { "AttackMulti2", ATTACK_MULTI_2 },
    { "AttackMulti3", ATTACK_MULTI_3 },
    { "AttackWalk", ATTACK_WALK },
    { "AttackCover", ATTACK_COVER },
    { "AttackPotion", ATTACK_POTION },
    { "Taunt", TAUNT },
    { "Finish", FINISH },
};

// One order: its name, the function that reads its settings (null when it has none) and the state
// it starts in.
struct ModeSevrineGorvathShared::SubMode
{
    const char* m_pName;
    void (ModeSevrineGorvathShared::*m_pfnRead)(const BossSettings&);
    State m_firstState;
};

// Orders that start in FINISH only store settings and are over before Enter returns. "Flitstride"
// and "ChooseSequence" read nothing and work with what earlier orders have stored.
const ModeSevrineGorvathShared::SubMode ModeSevrineGorvathShared::SubModes[] = {
    { "Flitstride", nullptr, FLITSTRIDE_FLY },
    { "ChooseSequence", nullptr, CHOOSE_SEQUENCE },
    { "SetGlobals", &ModeSevrineGorvathShared::ReadGlobals, FINISH },
    { "SetSpells", &ModeSevrineGorvathShared::ReadSpells, FINISH },
    { "SetFlitstride", &ModeSevrineGorvathShared::ReadFlight, FINISH },
    { "SetStage", &ModeSevrineGorvathShared::ReadStage, FINISH },
    { "SetSequenceFilters", &ModeSevrineGorvathShared::ReadFilters, FINISH },
    { "SetSquadWave", nullptr, NOTHING }, // Gorvath alone has a squad
    { "SetSquadMembers", nullptr, NOTHING },
    { "SpawnSquadWave", nullptr, NOTHING },
    { "RemoveSquad", nullptr, NOTHING },
    { "FlitstrideIn", &ModeSevrineGorvathShared::RefuseOrder, NOTHING },
    { "FlitstrideHop", &ModeSevrineGorvathShared::ReadArc, HOP_OUT },
    { "FlitstrideFly", &ModeSevrineGorvathShared::ReadFlight, FLITSTRIDE_FLY },
    { "DoQTE", &ModeSevrineGorvathShared::ReadQTE, QTE_CHOOSE },
    { "Vulnerable", &ModeSevrineGorvathShared::ReadVulnerable, TAUNT },
    { "LightAttack", &ModeSevrineGorvathShared::ReadAttack, CHOOSE_SEQUENCE },
    { "RapidFireAttack", &ModeSevrineGorvathShared::ReadAttack, CHOOSE_SEQUENCE },
    { "MortarAttack", &ModeSevrineGorvathShared::ReadAttack, CHOOSE_SEQUENCE },
    { "DolorixAttack", &ModeSevrineGorvathShared::ReadAttack, CHOOSE_SEQUENCE },
    { "WhipCastAttack", &ModeSevrineGorvathShared::ReadQTE, NOTHING },
};

// ---- The mode

void ModeSevrineGorvathShared::Init(BossContext* context)
{
    BossMode::Init(context);
    m_sequence.Collect(GetName(), { SequenceStates });
}

void ModeSevrineGorvathShared::Enter(const BossSettings& settings)
{
    for (BossBehaviour* const behaviour : std::initializer_list<BossBehaviour*>{
             &m_cast, &m_repel, &m_block, &m_appear, &m_vanish, &m_flight, &m_arc, &m_facePlayer,
             &m_faceTarget, &m_moveAround, &m_animate, &m_scene, &m_glow })
        behaviour->Init(m_pContext);
    m_glow.Enter();
    m_qteDamage = {};
    // All that an order leaves behind is cleared before StartSubMode, because that already runs
    // the first state.
    m_sequence.Stop(); // the last order may have been cut short
    m_stackCount = 0;
    m_staysHere = m_falls = false;
    m_repeats = 0;
    // A hit that was only expected is forgotten between orders, but one that was shown stays
    // shown.
    if (m_firstHit != HIT_SEEN)
        m_firstHit = HIT_UNSEEN;
    StartSubMode(settings);
    m_pContext->ShowHealthBar(m_villain == GORVATH ? "CHP_MIS_GRVT" : "CHP_MIS_SEVN");
}

void ModeSevrineGorvathShared::Exit()
{
    BossMode::Exit();
    ClearBehaviours();
    m_glow.Exit();
}

void ModeSevrineGorvathShared::Update(BossPhase phase)
{
    if (phase == BOSS_ENTER && m_villain == GORVATH)
        m_pContext->m_pBoss->m_invulnerable = false;
    if (phase == BOSS_UPDATE)
    {
        UpdateGlow();
        if (IsHit())
        {
            // Counted before TakeFirstHitSting, so that a hit of this frame is part of its count.
            ++m_hits;
            m_wasHit = true;
        }
        if (TakeFirstHitSting())
            return Return();
        // After the scene, since a scene that plays has ended this update already; before
        // RunState, so that a fall takes the place of the state that was to run.
        CheckFall();
    }
    if (m_state == FINISH)
        return EndSubMode(); // a hit of this frame is left to the next order
    RunState(phase);
    // Cleared only now, because IsHit reads it and the state has to see the hit too. Without this,
    // one hit would count again in each frame.
    if (phase == BOSS_UPDATE)
        m_pContext->m_lastHitSpell = -1;
}

// A quick-time event has timelines of its own, which may move him.
void ModeSevrineGorvathShared::UpdateStandalone(BossPhase phase)
{
    UpdateGlow();
    // Relies on the QTE states standing together in the enum, from QTE_CHOOSE to QTE_OUTCOME.
    if (m_state >= QTE_CHOOSE && m_state <= QTE_OUTCOME)
        RunState(phase);
}

// Remembers the current state and enters another. When RUN_SEQUENCE calls ATTACK, the stack holds
// RUN_SEQUENCE, and the Return of the attack goes back there.
void ModeSevrineGorvathShared::Gosub(State state)
{
    if (m_stackCount == StackSize)
        FATAL("Sevrine gosub stack overflow!");
    m_stack[m_stackCount++] = static_cast<State>(m_state);
    SetState(state);
}

void ModeSevrineGorvathShared::Return()
{
    // An empty stack means that the order itself started this state, as "Vulnerable" does with
    // TAUNT, so the order ends with it.
    if (m_stackCount == 0)
        EndSubMode();
    else
        SetState(m_stack[--m_stackCount]);
}

void ModeSevrineGorvathShared::EndSubMode()
{
    m_sequence.Stop();
    // States that still wait for a Return are dropped, or the next order would return into this
    // one.
    m_stackCount = 0;
    m_glow.Exit(); // the next order may take its time
    m_status = BossModeStatus::Finished;
}

// ---- Orders

void ModeSevrineGorvathShared::StartSubMode(const BossSettings& settings)
{
    const char* const name = settings.GetText("SubMode");
    const auto found = std::ranges::find_if(SubModes, [name](const SubMode& subMode)
                                            { return name && strcmp(subMode.m_pName, name) == 0; });
    // An order without a name ends here as well, as the search never matches null.
    if (found == std::end(SubModes))
        FATAL("Unknown Boss sub mode!");
    if (found->m_pfnRead)
        (this->*found->m_pfnRead)(settings);
    // Set directly, so the entry phase has to be run by hand. If the state is FINISH, that call
    // goes straight to EndSubMode.
    m_state = found->m_firstState;
    Update(BOSS_ENTER);
}

// Update sees FINISH and calls EndSubMode, so the order is over before this returns.
void ModeSevrineGorvathShared::FinishSubMode()
{
    m_state = FINISH;
    Update(BOSS_ENTER);
}

void ModeSevrineGorvathShared::ReadGlobals(const BossSettings& settings)
{
    // Only the pointers are kept, so the text has to live for as long as a scene may still be
    // played.
    m_stings[FIRST_HIT] = settings.GetText("FirstHitTimeline");
    m_stings[FIRST_TAUNT] = settings.GetText("FirstTauntTimeline");
    m_stings[SECOND_TAUNT] = settings.GetText("FirstTauntTimeline1");
    m_blockSeconds = settings.GetFloat("BlockHoldDuration");
    m_safeBlockSeconds = settings.GetFloat("BlockSafeHoldDuration");
    m_floorSeconds = settings.GetFloat("OnFloorTime");
    m_groundRepeats = settings.GetInt("GroundRepeat");
}

void ModeSevrineGorvathShared::ReadSpells(const BossSettings& settings)
{
    m_spells.Read(settings);
}

void ModeSevrineGorvathShared::ReadFlight(const BossSettings& settings)
{
    m_flight.ReadSettings(settings);
    // Set after ReadSettings, so that it holds whatever the settings say.
    m_flight.m_finishMode = BehaviourBossFlitstrideFly::ON_EVENT;
    ReadArc(settings);
}

void ModeSevrineGorvathShared::ReadArc(const BossSettings& settings)
{
    m_arcHeight = settings.GetFloat("FlitstrideArcMaxHeight");
    m_minArcSpeed = settings.GetFloat("FlitstrideArcMinSpeed");
    m_maxArcSpeed = settings.GetFloat("FlitstrideArcMaxSpeed");
    const RegionRecord* const region = RegionMgr::FindRegion(REGIONS_PLAIN, settings.GetText("FlyingRegion"));
    // Without such a region the handle is empty.
    m_flyingRegion = region ? region->m_handle : GDBHandle();
    m_locationRules.Read(settings);
    m_locationGroup = settings.GetText("BossFlitstrideLocationGroup");
}

void ModeSevrineGorvathShared::ReadStage(const BossSettings& settings)
{
    m_pStage = settings.GetText("StageFilter");
}

void ModeSevrineGorvathShared::ReadFilters(const BossSettings& settings)
{
    m_filtersStage = settings.GetInt("UseFilterString") != 0;
    m_filtersCover = settings.GetInt("UsePlayerInCover") != 0;
    m_filtersDistance = settings.GetInt("UseDistanceToPlayer") != 0;
    // Shares its field with ReadStage: whichever order comes last decides the stage, also for
    // IsBeaten and the first-hit scene.
    m_pStage = settings.GetText("StringFilter");
    m_hits = 0;
    m_tauntStingTried = false;
}

void ModeSevrineGorvathShared::ReadQTE(const BossSettings& settings)
{
    m_qtePlaces.Read(settings);
}

void ModeSevrineGorvathShared::ReadVulnerable(const BossSettings& settings)
{
    ReadSpells(settings);
    m_attack.ReadDuration(settings);
    m_attack.Start();
}

void ModeSevrineGorvathShared::ReadAttack(const BossSettings& settings)
{
    ReadSpells(settings);
    m_attack.ReadAttack(settings);
    m_attack.Start();
}

// Thanks to its entry in the table, this order fails with a message of its own and not as an
// unknown one.
void ModeSevrineGorvathShared::RefuseOrder(const BossSettings&)
{
    FATAL("Sevrine Boss mode FlitstrideIn no longer supported!");
}

// ---- Sequences and places

// Until there is a place for him.
void ModeSevrineGorvathShared::ChooseSequence(BossPhase phase)
{
    // When he stays, the last place is kept and no other is looked for. Otherwise a failed search
    // leaves the state as it is, and the next call tries again.
    if (phase == BOSS_LEAVE || (!m_staysHere && !ChooseLocation()))
        return;
    CollectCandidates();
    if (!m_sequence.ChooseWeighted())
        m_sequence.Stop();
    // Reset only after CollectCandidates, which still needs to know whether he stays.
    m_staysHere = m_wasHit = false;
    m_firstHealth = m_pContext->m_pBoss->m_health;
    m_state = RUN_SEQUENCE;
}

// Starts from the sequences for the chosen place and narrows them down, so m_location and its
// index have to be set before.
void ModeSevrineGorvathShared::CollectCandidates()
{
    m_sequence.ClearCandidates();
    m_sequence.AddWithLocator(m_location);
    if (m_filtersStage)
        m_sequence.FilterText(m_pStage);
    // Measured from the place he has chosen, where he may not have arrived yet.
    if (m_filtersDistance)
        m_sequence.FilterPlayerDistance(DistanceToTarget(GetLocation(), m_pContext->m_target.m_handle));
    if (m_staysHere)
        m_sequence.FilterGroundOnly();
    else
        m_sequence.FilterCondition("GroundOnly", false);
    if (m_filtersCover)
        m_sequence.FilterPlayerInCover(m_pContext->m_playerInCover);
}

void ModeSevrineGorvathShared::RunSequence(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return;
    // Checked between states, not during them. From 1000 health he goes on at 800, as the loss has
    // to exceed 200, and gives up at 799.
    const bool isShaken = m_firstHealth - m_pContext->m_pBoss->m_health > MostHealthInSequence;
    if (const int state = isShaken ? -1 : m_sequence.NextState(); state != -1)
        return Gosub(static_cast<State>(state));
    // With m_groundRepeats at 2, an undisturbed order plays three sequences: the first, then two
    // more from the same place. One hit during a sequence makes it the last.
    if (!isShaken && !m_wasHit && m_repeats < m_groundRepeats)
    {
        ++m_repeats;
        m_staysHere = true;
        m_state = CHOOSE_SEQUENCE;
        return;
    }
    m_repeats = 0;
    EndSubMode();
}

// Changes the place only on success. The old one is handed to the group's choice before it is
// overwritten, and name and index are stored together because later steps use both.
bool ModeSevrineGorvathShared::ChooseLocation()
{
    Vec3 target;
    if (!m_pContext->HasTarget() || !TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &target))
        return false;
    const FlitstrideLocationGroup* const group = FlitstrideLocationGroup::Find(m_locationGroup);
    if (!group)
        FATAL("Cannot find flitstride group %s", m_locationGroup.GetText());
    const int index =
        group->ChooseLocator(m_locationRules.Get(m_locationRules.ChooseWeighted()),
                             { .m_reference = target,
                               .m_eyeOffset = m_pContext->m_head.GetTranslation() - m_pContext->GetPosition(),
                               .m_lastLocator = m_location });
    if (index < 0)
        return false;
    m_locationIndex = index;
    m_location = group->Get(index).m_name;
    return true;
}

// The index belongs to the group of the last choice and starts at -1, so ChooseLocation has to
// have succeeded with the present group.
Vec3 ModeSevrineGorvathShared::GetLocation() const
{
    const FlitstrideLocationGroup* const group = FlitstrideLocationGroup::Find(m_locationGroup);
    if (!group)
        FATAL("Cannot find flitstride group %s", m_locationGroup.GetText());
    return group->Get(m_locationIndex).m_position;
}

// ---- What interrupts the fight

bool ModeSevrineGorvathShared::IsDashing() const
{
    // Relies on the enum order: a state put between these two counts as dashing. Hops do not.
    return m_state >= FLITSTRIDE_FLY && m_state <= FLITSTRIDE_BACKWARD;
}

bool ModeSevrineGorvathShared::IsBeaten() const
{
    // Health is a fraction, so 0.5 already counts as none. In any earlier stage he is not beaten,
    // however low it is.
    return m_pContext->m_pBoss->m_health < 1 && m_pStage &&
           strcmp(m_pStage, m_villain == GORVATH ? "Stage5" : "End2") == 0;
}

// Late in her fight, a spell that is about to hit Sevrine after a pause is shown as the first that does.
bool ModeSevrineGorvathShared::TakeFirstHitSting()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (m_villain != SEVRINE || m_firstHit == HIT_SEEN || m_hits <= HitsBeforeSting || !hero || !m_pStage ||
        strcmp(m_pStage, "Stage3") != 0)
        return false;
    if (m_firstHit == HIT_UNSEEN)
    {
        // Casts in quick succession do not count. After one at 10 s, another at 10.5 s is ignored,
        // while one at 12 s comes after more than a second and makes a hit expected.
        const float now = g_realTimeClock.m_totalSeconds;
        if (now - hero->m_castControl.m_lastCastRealTime >= FreshCast)
            return false;
        if (m_lastCastTime == 0 || now - m_lastCastTime > CastPause)
            m_firstHit = HIT_COMING;
        m_lastCastTime = now;
        return false;
    }
    const bool isIncoming = m_pContext->IsAboutToBeHit();
    const bool isBusy =
        IsDashing() || m_state == TAUNT || m_state == BIG_HIT || m_state == FALL || m_state == QTE_SCENE;
    // The expectation lasts for one update: with no spell about to hit, or while he is busy, it
    // starts over. HIT_SEEN stays even if the scene then fails to play.
    m_firstHit = isIncoming && !isBusy ? HIT_SEEN : HIT_UNSEEN;
    if (m_firstHit != HIT_SEEN || !PlaySting(FIRST_HIT))
        return false;
    // Also removes the spell that was about to hit.
    SpellsMgr::TerminateAllSpells();
    return true;
}

void ModeSevrineGorvathShared::CheckFall()
{
    if (!IsHit() || m_state == FALL)
        return;
    // Tested only in a frame with a hit, so low health alone does not bring him down.
    m_falls = IsBeaten();
    const bool isBurnt = m_villain == GORVATH && m_pContext->m_lastHitSpell == SPELL_IGNIVEX;
    // The last defeat interrupts even a dash or a scene; the fall from fire, which only Gorvath
    // has, waits for neither and is skipped then.
    if (m_falls || (isBurnt && !IsDashing() && m_state != QTE_SCENE && m_state != FINISH))
        SetState(FALL);
}

bool ModeSevrineGorvathShared::PlaySting(Sting sting)
{
    // The order matters: a scene without a movie is not marked as tried, but one that fails to
    // start is, and gets no second chance.
    if (!m_stings[sting] || std::exchange(m_stingsTried[sting], true) ||
        !m_pContext->PlayScene(m_stings[sting]))
        return false;
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->SetFacingDirection(m_pContext->GetPosition() - hero->GetPosition());
    // Possible only once SaveState or LoadState has left a prefix. The chunk is looked up again by
    // its id, and the flags go in before the checkpoint, so that a restart from there does not
    // repeat the scene.
    if (PersistentDataChunk* const chunk =
            *m_savePrefix ? PersistentDataMgr::FindChunk(m_saveChunk) : nullptr)
    {
        SaveStings(m_savePrefix, chunk);
        MissionMgr::SaveCheckpoint(false);
    }
    return true;
}

void ModeSevrineGorvathShared::SaveStings(const char* keyPrefix, PersistentDataChunk* chunk) const
{
    // The number in the key is the enum value, so reordering Sting would mix up the flags of
    // existing saves.
    for (int i = 0; i < STING_COUNT; ++i)
        chunk->SetS32(chunk->AddS32(StingKey(keyPrefix, i)), m_stingsTried[i]);
}

void ModeSevrineGorvathShared::SaveState(const char* keyPrefix, PersistentDataChunk* chunk)
{
    m_saveChunk = chunk->GetId();
    snprintf(m_savePrefix, sizeof m_savePrefix, "%s", keyPrefix);
    SaveStings(keyPrefix, chunk);
}

void ModeSevrineGorvathShared::LoadState(const char* keyPrefix, const PersistentDataChunk* chunk)
{
    m_saveChunk = chunk->GetId();
    snprintf(m_savePrefix, sizeof m_savePrefix, "%s", keyPrefix);
    for (int i = 0; i < STING_COUNT; ++i)
    {
        // Set anew for each key, so that no value carries over from the one before.
        std::int32_t tried = 0;
        chunk->GetS32(chunk->Find(StingKey(keyPrefix, i)), &tried);
        m_stingsTried[i] = tried != 0;
    }
}

void ModeSevrineGorvathShared::UpdateGlow()
{
    // Dark during quick-time events and dashes, except for the dash in which he attacks.
    const bool glows = !m_pContext->IsHidden() && m_state != FINISH &&
                       (m_state < QTE_CHOOSE || m_state > QTE_OUTCOME) &&
                       (!IsDashing() || m_state == FLITSTRIDE_ATTACK);
    m_glow.m_effectName = glows ? "FX_Taunt_Glow" : nullptr;
    m_glow.Update(BOSS_UPDATE);
}
