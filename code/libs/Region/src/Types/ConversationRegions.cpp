/*
 * Starts scripted conversations from regions, on entry, on request or when the hero takes up an
 * interaction. A region fills in the callbacks of m_offer before ReadOffer registers it, and Term
 * withdraws it. A dialogue region runs in stages: Begin picks the conversation and starts the
 * timer, RunDelay plays it once the delay is over, and Exit cancels or resets. m_pending marks a
 * visit under way, and m_started means that the conversation needs no further start.
 */
#include "Region/ConversationRegions.h"

#include "GameAudio/DialogueController.h"
#include "InteractionMgr/InteractionMgr.h"
#include "Npc/FriendMgr.h"
#include "Region/RegionTriggerHistory.h"
#include "Region/src/RegionLocal.h"

#include <utility>

static constexpr int Companions = 2;

void ConversationRegion::ReadOffer(const NamedData& node)
{
    m_firesAtEntry = false;
    m_timeout = node.GetFloat("Timeout");
    m_interactionRequired = ReadName(node, "InteractionRequired", "False") != "False";
    if (!m_interactionRequired)
        return;
    m_offer.m_type = InteractionMgr::ParseType(ReadName(node, "InteractionType"));
    // The offer keeps a pointer into the region's own matrix and is itself a member, so it must be
    // unregistered before the region goes.
    m_offer.m_pPosition = m_worldMatrix.GetTranslationAddress();
    m_offer.m_radius = node.GetFloat("Proximity");
    InteractionMgr::Register(&m_handle, &m_offer);
}

void ConversationRegion::Term()
{
    InteractionMgr::Unregister(&m_handle);
}

// True means there is nothing left to do: no conversation is named, it is the current scripted one
// already, or it has just been queued.
bool ConversationRegion::Play(const NameKey& conversation) const
{
    NameKey current;
    return conversation.IsNone() ||
           (DialogueController::GetCurrentRequest(&current) == DIALOGUE_SCRIPTED &&
            current == conversation) ||
           DialogueController::QueueScriptedDialogue(conversation, m_timeout);
}

bool ActionTriggerRegion::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<ActionTriggerRegion>(node, out);
}

bool ActionTriggerRegion::Init(const NamedData& node)
{
    m_conversation = ReadName(node, "ConversationOnAction");
    m_offer.m_pOwner = this;
    m_offer.m_pRegion = this;
    m_offer.m_pfnOnActivate = [](void* owner) { static_cast<ActionTriggerRegion*>(owner)->Activate(); };
    m_offer.m_pfnCanFocus = [](void* owner)
    {
        const ActionTriggerRegion* const region = static_cast<ActionTriggerRegion*>(owner);
        return region->m_inside && !region->m_activated;
    };
    m_offer.m_pfnIsAvailable = [](void*) { return FriendMgr::GetFriends().GetCount() > Companions; };
    ReadOffer(node);
    return true;
}

void ActionTriggerRegion::Update()
{
    BaseRegion::Update();
    if (!m_activated) // leaving does not spend it
        m_hasLeft = false;
}

void ActionTriggerRegion::Activate()
{
    if (m_activated || FriendMgr::GetFriends().GetCount() != Companions)
        return;
    Play(m_conversation);
    m_activated = true;
    NoteFired();
    InteractionMgr::UnfocusCurrent();
}

bool TriggerDialogueRegion::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<TriggerDialogueRegion>(node, out);
}

bool TriggerDialogueRegion::Init(const NamedData& node)
{
    m_enterConversation = ReadName(node, "EnterConversation");
    m_altEnterConversation = ReadName(node, "AltEnterConversation");
    m_exitConversation = ReadName(node, "ExitConversation");
    m_useAlternativeOnRespawn = node.GetFloat("UseAlternativeOnRespawn") != 0;
    m_stopConversationOnExit = node.GetFloat("StopConversationOnExit") == 1;
    m_delayMilliseconds = static_cast<std::int64_t>(node.GetFloat("TriggerDelay") * 1000);
    m_actorsMaxDistance = node.GetFloat("ActorsMaxDistance");
    m_enabled = node.GetBoolDefault("Enabled", true);

    m_offer.m_pOwner = this;
    m_offer.m_pfnOnActivate = [](void* owner) { static_cast<TriggerDialogueRegion*>(owner)->Begin(); };
    m_offer.m_pfnCanFocus = [](void* owner)
    { return static_cast<TriggerDialogueRegion*>(owner)->CanFocus(); };
    ReadOffer(node);
    return true;
}

bool TriggerDialogueRegion::CanFocus() const
{
    return m_inside && !m_pending && !(m_triggerOnce && m_started);
}

void TriggerDialogueRegion::Update()
{
    if (!m_enabled)
        return;
    BaseRegion::Update();
    m_hasLeft = false; // m_started is what spends it
    // This return comes before the request is taken, so a start asked for during the probe isn't
    // lost.
    if (RegionMgr::IsDashProbeOn())
        return;
    const bool isAsked = std::exchange(m_startRequested, false);
    // m_pending keeps Begin from restarting the delay at each update while the hero stays inside.
    if (!m_interactionRequired && ((m_inside && !m_pending) || isAsked))
        Begin();
    if (!m_inside && m_pending)
        Exit();
    if (m_timerRunning)
        RunDelay();
}

void TriggerDialogueRegion::Begin()
{
    if (!m_pending && !m_triggerOnce)
        m_started = false;
    m_elapsedMilliseconds = 0;
    m_timerRunning = true;
    m_pending = m_begunByHero = m_inside; // a mission also starts it for a hero who is elsewhere
    m_currentConversation = m_enterConversation;
    if (!m_useAlternativeOnRespawn)
        return;
    // The first time plays the enter conversation, the second the alternative, and from the third
    // on there is none. The count must be read before Add raises it.
    if (const int timesBefore = RegionTriggerHistory::GetCount(m_name); timesBefore > 0)
        m_currentConversation = timesBefore == 1 ? m_altEnterConversation : NameKey();
    RegionTriggerHistory::Add(m_name);
}

void TriggerDialogueRegion::RunDelay()
{
    m_elapsedMilliseconds += RegionMgr::GetStepMilliseconds();
    // A once-only region that has already played stops here on a later visit.
    if (m_elapsedMilliseconds < m_delayMilliseconds || m_started)
        return;
    m_started = PlayIfActorsAreNear(m_currentConversation);
    // The timer stops even if the conversation was refused, so there is one attempt for each
    // Begin.
    m_timerRunning = false;
    if (m_started && m_begunByHero)
        NoteFired();
}

void TriggerDialogueRegion::Exit()
{
    if (m_stopConversationOnExit)
    {
        DialogueController::CancelScriptedDialogue(true, m_currentConversation);
        m_timerRunning = false;
        // Leaving spends a once-only region even if its delay had not run out.
        m_started = true;
    }
    PlayIfActorsAreNear(m_exitConversation);
    m_pending = false;
    // Without m_stopConversationOnExit a once-only region keeps its timer, so a conversation still
    // in its delay can start after the hero has left. Regions that repeat are reset for the next
    // visit.
    if (!m_triggerOnce)
        m_timerRunning = m_started = false;
}

bool TriggerDialogueRegion::PlayIfActorsAreNear(const NameKey& conversation) const
{
    return conversation.IsNone() ||
           (DialogueController::AreActorsNearPlayer(m_actorsMaxDistance, conversation) && Play(conversation));
}
