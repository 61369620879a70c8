#pragma once

#include "InteractionMgr/Interactable.h"
#include "Region/BaseRegion.h"

// A region that starts scripted dialogues.
struct ConversationRegion : BaseRegion
{
    float m_timeout = 0; // how long a dialogue may wait for its turn
    bool m_interactionRequired = false;
    Interactable m_offer;

    void Term();

protected:
    void ReadOffer(const NamedData& node);        // and lists m_offer, if the node asks for one
    bool Play(const NameKey& conversation) const; // true also for none, and for the one that runs
};

// Offers an action while the hero stands in it, once. It can be done only with exactly two NPCs about: his
// companions, and no enemy.
struct ActionTriggerRegion : ConversationRegion
{
    static constexpr RegionType Type = { "Entity:ActionTriggerRegion", REGIONS_CONVERSATION };

    NameKey m_conversation;
    bool m_activated = false; // missions wait for it

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    // For RegionMgr.
    bool Init(const NamedData& node);
    void Update();

private:
    void Activate();
};

// Plays one conversation a while after the entry, or when its offer is taken, and another at the exit.
struct TriggerDialogueRegion : ConversationRegion
{
    static constexpr RegionType Type = { "Entity:TriggerDialogueRegion", REGIONS_CONVERSATION };

    NameKey m_enterConversation;
    NameKey m_altEnterConversation; // the second time; there is none after that
    NameKey m_exitConversation;
    bool m_useAlternativeOnRespawn = false;
    bool m_stopConversationOnExit = false;
    std::int64_t m_delayMilliseconds = 0;
    float m_actorsMaxDistance = 0; // from the hero

    // Missions write the first two, and read the third.
    bool m_enabled = true;
    bool m_startRequested = false;
    bool m_started = false;

    NameKey m_currentConversation;
    bool m_pending = false;     // from the choice of the conversation to the exit
    bool m_begunByHero = false; // else by a mission, which may ask for it again after a load
    bool m_timerRunning = false;
    std::int64_t m_elapsedMilliseconds = 0;

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry) { return IsOfType(entry, Type); }

    // For RegionMgr.
    bool Init(const NamedData& node);
    void Update();

private:
    bool CanFocus() const;
    void Begin();
    void RunDelay();
    void Exit();
    bool PlayIfActorsAreNear(const NameKey& conversation) const;
};
