#pragma once

#include "Npc/src/Grimcloak2/Soldier.h"
#include "SequenceManager.h"

// A soldier who goes through a sequence of the level data: each step is a request that he makes of himself.
// Nobody can aim at him, and hits do not hurt him.
struct ScriptedNPC : Soldier
{
    static void Destroy(void* npc);

    void Start(bool isLoading); // once

private:
    friend struct Grimcloak2; // whose CreateScripted makes him

    static void Update(void* npc);
    static void OnHit(NPC* npc, HitMessage* hit);

    void SetSequence(const NameKey& name);
    void EnterStep(int index);
    bool PerformAction(const SequenceReaction& reaction); // false when it changes nothing
    void UpdateSequence();
    bool HasStepEnded() const;
    void ChooseTarget(const NameKey& name);
    float GetTargetScore(const NameKey& name) const;

    void (*m_pfnUpdateSoldier)(void* soldier) = nullptr;
    bool m_isStarted = false;
    NameKey m_startSequence;
    const StateSequence* m_pSequence = nullptr;
    const SequenceStep* m_pStep = nullptr;
    std::int32_t m_stepIndex = 0;
    float m_stepEnd = 0; // on the game clock, under its time scale
    ScriptSensors::SensorSet m_sensors;

    // Of the steps that choose a target, since the first of them.
    std::int32_t m_candidateCount = 0;
    float m_bestScore = 0;
    GDBHandle m_chosenTarget;
};
