#pragma once

#include "Base/PooledList.h"
#include "BossBattles/EnumTable.h"
#include "GameDB/NamedData.h"

// The states that a boss goes through next, as a "BossStateSequence" of the level data lists them. To choose
// one: ClearCandidates, one of the Add functions, any filters, ChooseWeighted.
class ModeStateSequence
{
public:
    ModeStateSequence();
    ModeStateSequence(const ModeStateSequence&) = delete;
    ~ModeStateSequence();

    // Those whose "BossType" that is. The table names the mode's states; its entries stay the caller's.
    void Collect(const char* bossType, EnumTable states);

    void ClearCandidates() { m_lstCandidates.RemoveAll(); }
    void AddAll();
    void AddWithLocator(const NameKey& locator); // of those for a group that has it

    // Each drops the candidates that are not for such a moment; one that does not mention it stays.
    void FilterPlayerDistance(float distance);
    void FilterText(const char* text);
    void FilterCondition(const char* condition, bool value);
    void FilterPlayerInCover(bool inCover);
    void FilterGroundOnly(); // keeps only those that ask for the ground

    // False, and the former sequence stays, when no candidate has any weight.
    bool ChooseWeighted();
    void Stop() { m_pEntry = nullptr; }
    bool IsFinished() const; // also before the first choice
    int NextState();         // -1 after the last, and for a name that the table has not

private:
    template<class Condition>
    void Keep(Condition condition);

    PooledList<const NamedData*> m_lstEntries;
    PooledList<const NamedData*> m_lstCandidates;
    EnumTable m_states;
    const NamedData* m_pEntry = nullptr;
    int m_nextState = 0;
};
