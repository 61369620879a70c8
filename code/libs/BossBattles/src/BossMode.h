#pragma once

#include "BossBattles/BossEntity.h"
#include "BossBattles/src/BossContext.h"
#include "BossBattles/src/BossSettings.h"

enum BossPhase : std::int32_t
{
    BOSS_ENTER,
    BOSS_UPDATE,
    BOSS_LEAVE,
};

// One reusable action of a boss, owned by the modes that need it. Its sub-states get the same phases as a
// mode's.
class BossBehaviour
{
public:
    virtual ~BossBehaviour() = default;
    virtual void Init(BossContext* context) { m_pContext = context; }
    virtual void Enter() = 0;
    virtual void Exit() = 0;
    virtual bool Update(BossPhase phase) = 0; // false in BOSS_UPDATE when it has finished

protected:
    void SetState(int state);

    BossContext* m_pContext = nullptr;
    int m_state = 0;
};

// A text that asks the player for a button, while the game stands still.
class BossPrompt
{
public:
    // It comes after the delay; the game's time then runs out over the blend time.
    void Start(const char* textId, float delay, float blendTime);
    void Update();
    void Cancel(); // also gives the time back
    bool IsAnswered() const { return m_answered; }

    bool m_acceptEither = false; // a second action too; Start clears it

private:
    void End(float blendTime);

    char m_textId[32] = {};
    float m_delay = 0;
    float m_blendTime = 0;
    bool m_active = false;
    bool m_shown = false;
    bool m_answered = true;
};

enum class BossModeStatus : std::int32_t
{
    Ready,
    Running, // only then is it updated
    Finished,
};

// The logic of a fight, or of a phase of one. A boss has one of each class; a script selects the current one
// by its name. The mode lets its behaviours compete for six channels, by priority and by a condition.
class BossMode
{
public:
    using Condition = bool (*)(const BossContext& context);
    static constexpr int MaxBehaviours = 8;
    static constexpr int Channels = 6;
    static inline bool DebugDisplay; // a tweak

    virtual ~BossMode() = default;
    virtual const char* GetName() const = 0;
    virtual void Init(BossContext* context) { m_pContext = context; }
    virtual void Enter(const BossSettings&) {}
    virtual void Update(BossPhase) {}           // of the current sub-state
    virtual void UpdateStandalone(BossPhase) {} // in its place while a timeline moves the boss
    // The mode may be cut short anywhere: afterwards the game must be as without it. See Leave for what need
    // not be done here.
    virtual void Exit() { Update(BOSS_LEAVE); }
    virtual void HandleEvent(const EventRecord&) {}
    virtual bool IsHealthScripted() const { return false; } // it sees to health and health bar itself
    virtual bool IgnoresSelfHits() const { return false; }  // those of his own spells
    virtual void SaveState(const char* /*keyPrefix*/, PersistentDataChunk*) {}
    virtual void LoadState(const char* /*keyPrefix*/, const PersistentDataChunk*) {}
    virtual bool GetChase(BossChase*) const { return false; }
    virtual bool SetSquadType(GC2_TYPE) { return false; }

    // What the boss calls: Exit, and then its behaviours end, a prompt goes, and the boss is seen, stands,
    // and turns and heeds spells as usual.
    void Leave();

    BossModeStatus m_status = BossModeStatus::Ready;

protected:
    struct Slot
    {
        Condition m_pfnCondition;
        BossBehaviour* m_pBehaviour;
        float m_priority;
        int m_channel;
        enum
        {
            Waiting,
            Running,
            Finished,
        } m_state;
    };

    void SetState(int state);

    // A behaviour keeps its channel until it has finished, or one of higher priority takes it; it then waits
    // for it again. Without a condition it always may. A ninth is fatal.
    void AddBehaviour(BossBehaviour* behaviour, float priority, int channel, Condition condition = nullptr);
    void SetBehaviour(BossBehaviour* behaviour, float priority, int channel); // in place of all others
    void ClearBehaviours();
    void ResetBehaviour(BossBehaviour* behaviour); // it waits again
    void StopBehaviour(BossBehaviour* behaviour);
    bool IsBehaviourRunning(const BossBehaviour* behaviour) const;
    bool IsBehaviourFinished(const BossBehaviour* behaviour) const;
    void UpdateBehaviours();                     // once in each update
    bool IsOver(const BossBehaviour& behaviour); // after this update of all

    BossContext* m_pContext = nullptr;
    int m_state = 0;
    BossPrompt m_prompt;

private:
    std::span<Slot> GetSlots() { return { m_slots, static_cast<std::size_t>(m_slotCount) }; }
    bool HasSlot(const BossBehaviour* behaviour, decltype(Slot::m_state) state) const;
    void EndSlots(const BossBehaviour* behaviour, decltype(Slot::m_state) state);

    Slot m_slots[MaxBehaviours] = {};
    int m_slotCount = 0;
    Slot* m_pChannels[Channels] = {};
};
