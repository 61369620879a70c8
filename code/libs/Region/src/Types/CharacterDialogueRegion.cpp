/*
 * Lets a character greet the hero in a region and taunt in a fight. Init reads the sound events
 * and hooks the region into the companion dialogue manager, whose callbacks resize it and queue
 * the lines for the start and end of combat. Update waits for the silence at the start to pass and
 * for the character to be able to speak; then m_enlarged picks between taunt and greeting, which
 * share one cooldown. Term must unhook the region, since the manager was given the address of a
 * member.
 */
#include "Region/CharacterDialogueRegion.h"

#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/DialogueController.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "Npc/FriendMgr.h"
#include "Npc/Grimcloak2.h"
#include "Region/src/RegionLocal.h"

#include <utility>

namespace
{
constexpr float SilenceAtFirst = 3;
constexpr float CombatLineTimeout = 1;

// Whom combat lines address who have no voice, as the sound banks know them.
constexpr AkUniqueID AddresseeSpider = 0x9468C02C;
constexpr AkUniqueID AddresseeGiant = 0x5F8B72BC;

CharacterDialogueRegion& RegionOf(void* owner)
{
    return *static_cast<CharacterDialogueRegion*>(owner);
}

// Whom a taunt is meant for; 0: nobody in particular.
AkUniqueID ChooseAddressee()
{
    GDBHandle target;
    // The dice are rolled only when there is a target. A lost roll gives 0, just as a missing
    // target does.
    if (!FriendMgr::GetFirstTarget(&target) || !RandChance(AudioDataLoader::GetTauntSettings().m_probability))
        return 0;
    int kind = -1;
    GameDB::GetData(&target, nullptr, &kind);
    if (kind == NPC_SMALL_SPIDER || kind == NPC_BIG_SPIDER)
        return AddresseeSpider;
    return kind == NPC_GIANT ? AddresseeGiant : DialogueController::GetSpeakerVoice(&target);
}
}

bool CharacterDialogueRegion::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<CharacterDialogueRegion>(node, out);
}

bool CharacterDialogueRegion::Init(const NamedData& node)
{
    const auto readLines = [&](const char* specific, const char* generic) {
        return Lines{ ReadSoundEvent(node, specific), ReadSoundEvent(node, generic) };
    };
    m_ambientLines = readLines("LocationSpecificEvent", "GenericEvent");
    m_combatEnterLines = readLines("CombatLocationEnterEvent", "CombatGenericEnterEvent");
    m_combatExitLines = readLines("CombatLocationExitEvent", "CombatGenericExitEvent");
    m_combatEvent = ReadSoundEvent(node, "CombatEvent");
    m_cooldownMin = node.GetFloat("CooldownMin");
    m_cooldownMax = node.GetFloat("CooldownMax");
    m_timeout = node.GetFloat("Timeout");
    m_startTime = g_gameClock.m_totalSeconds + SilenceAtFirst;
    JoinCompanions(node);
    return true;
}

void CharacterDialogueRegion::JoinCompanions(const NamedData& node)
{
    m_companion.m_pOwner = this;
    // The base update follows at once, so that the new size takes effect now rather than at the
    // next Update, which m_startTime may still hold back.
    m_companion.m_pfnResize = [](void* owner, const Vec4& size)
    {
        RegionOf(owner).m_size = { size.x, size.y, size.z };
        RegionOf(owner).BaseRegion::Update();
    };
    m_companion.m_pfnHoldsPlayer = [](void* owner) { return RegionOf(owner).m_inside; };
    m_companion.m_pfnQueueCombatEnterLine = [](void* owner) { RegionOf(owner).SendCombatEnterEvents(); };
    m_companion.m_pfnQueueCombatExitLine = [](void* owner) { RegionOf(owner).SendCombatExitEvents(); };
    // m_size must hold its normal value here, because the resize callback overwrites it later.
    m_companion.m_baseSize = ToVec4(m_size);
    m_companion.m_combatScalar = node.GetFloat("CombatScalar");
    CompanionDialogueManager::AddRegion(&m_companion);
}

void CharacterDialogueRegion::Term()
{
    CompanionDialogueManager::RemoveRegion(&m_companion);
}

void CharacterDialogueRegion::Update()
{
    const float now = g_gameClock.m_totalSeconds;
    if (now < m_startTime)
        return;
    BaseRegion::Update();
    // Nothing here leaves the off state. Any other state is worked out afresh, so a character who
    // regains his speech is armed again at the next update.
    if (m_companion.m_state != COMPANION_DIALOGUE_OFF)
        m_companion.m_state =
            CanCharacterSpeak() ? COMPANION_DIALOGUE_ARMED : COMPANION_DIALOGUE_CANNOT_SPEAK;
    if (m_companion.m_state != COMPANION_DIALOGUE_ARMED)
        return;

    const bool rested = now > m_nextAllowedTime;
    // While the region is enlarged, being inside is enough, so taunts repeat after each cooldown.
    // Otherwise the greeting needs the step of entry, and the cooldown starts when the hero
    // leaves, provided the greeting was queued.
    if (m_companion.m_enlarged)
    {
        if (!m_inside || !rested)
            return;
        DialogueController::QueueCombatLine(m_combatEvent, m_attached, ChooseAddressee(),
                                            DialogueController::OccasionTaunt, 0);
        StartCooldown();
    }
    else if (m_entered && rested)
        m_hasGreeted = DialogueController::QueueSimpleDialogue(DIALOGUE_CONVERSATION,
                                                               MakeRecord(m_ambientLines), m_timeout);
    else if (m_left && std::exchange(m_hasGreeted, false))
        StartCooldown();
}

bool CharacterDialogueRegion::CanCharacterSpeak() const
{
    const Grimcloak2* const character = EntityRef<Grimcloak2>(m_attached).Get();
    if (!character)
        return false;
    const int state = character->m_states.m_currentState;
    const bool busy = character->IsActionRunning(GC2_ACTION_MOVE_TO_POS) || state == GC2_STATE_PETRIFIED ||
                      state == GC2_STATE_SAXIFEX_SHOCK;
    // m_speaksWhenBusy overrides the walk to a position, the petrified state and the shock, but
    // not a missing character.
    return !busy || character->m_speaksWhenBusy;
}

void CharacterDialogueRegion::StartCooldown()
{
    // With bounds of 10 and 20 and a clock at 100, the next line is held back until a moment
    // between 110 and 120. Equal bounds are used as they are, without a random draw.
    const float cooldown =
        m_cooldownMin == m_cooldownMax ? m_cooldownMin : RandFloat(m_cooldownMin, m_cooldownMax);
    m_nextAllowedTime = g_gameClock.m_totalSeconds + cooldown;
}

SimpleDialogueRecord CharacterDialogueRegion::MakeRecord(const Lines& lines) const
{
    return { { lines.m_specific, lines.m_generic }, 2, false, m_attached.m_id };
}

void CharacterDialogueRegion::SendCombatEnterEvents() const
{
    DialogueController::QueueSimpleDialogue(DIALOGUE_COMBAT, MakeRecord(m_combatEnterLines),
                                            CombatLineTimeout);
}

void CharacterDialogueRegion::SendCombatExitEvents() const
{
    DialogueController::QueueSimpleDialogue(DIALOGUE_COMBAT, MakeRecord(m_combatExitLines),
                                            CombatLineTimeout);
}

// Uses the same event as the taunt in Update, but addresses nobody and passes a timeout of 1
// instead of 0.
void CharacterDialogueRegion::SendCombatEvent() const
{
    DialogueController::QueueCombatLine(m_combatEvent, m_attached, 0, DialogueController::OccasionEvent,
                                        CombatLineTimeout);
}

void CharacterDialogueRegion::DebugDraw() const
{
    if (m_companion.m_state == COMPANION_DIALOGUE_ARMED)
        BaseRegion::DebugDraw();
}
