/*
 * Chooses one of the state sequences that the level data holds for a boss, and hands out its
 * states in turn. Collect gathers the boss's entries; for each choice some become candidates, the
 * filters thin these out, and ChooseWeighted draws one. m_pEntry then holds the drawn node and
 * m_nextState the index that NextState reads next. The lists keep pointers to the level's nodes,
 * which must outlive their use here.
 */
#include "ModeStateSequence.h"

#include "BossBattles/FlitstrideLocations.h"
#include "LevelMgr/LevelMgr.h"

namespace
{
constexpr char Tag[] = "ModeStateSequence::SequenceData";

// Silent is kept apart from No: FilterCondition lets a silent entry pass, while FilterGroundOnly
// drops it.
enum class Wish
{
    Silent,
    Yes,
    No,
};

// What the sequence says of a condition: the first of its items counts.
Wish FindWish(const NamedData& entry, const char* condition)
{
    // The items are numbered from 0 without gaps, as the first missing index ends the search. Any
    // text but "True" counts as a no.
    for (int i = 0; entry.Has(NameKey::MakeIndexed("ChooseIf", i)); ++i)
        if (entry.StringEquals(NameKey::MakeIndexed("ChooseIf", i), condition))
            return entry.StringEquals(NameKey::MakeIndexed("Is", i), "True") ? Wish::Yes : Wish::No;
    return Wish::Silent;
}
}

ModeStateSequence::ModeStateSequence()
{
    m_lstEntries.Init(Tag, HEAP_MISSION, 32);
    m_lstCandidates.Init(Tag, HEAP_MISSION, 32);
}

ModeStateSequence::~ModeStateSequence()
{
    m_lstEntries.Reset();
    m_lstCandidates.Reset();
}

void ModeStateSequence::Collect(const char* bossType, EnumTable states)
{
    m_states = states;
    // The former sequence and candidates may be another boss's, so they go before the entries are
    // replaced.
    Stop();
    ClearCandidates();
    m_lstEntries.RemoveAll();
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
        if (node->StringEquals("Type", "BossStateSequence") && node->StringEquals("BossType", bossType))
            m_lstEntries.PushBack(node);
}

void ModeStateSequence::AddAll()
{
    // Adds to the candidates already there. Without ClearCandidates first, an entry could stand in
    // the list twice and count with double weight.
    for (const NamedData* entry : m_lstEntries)
        m_lstCandidates.PushBack(entry);
}

void ModeStateSequence::AddWithLocator(const NameKey& locator)
{
    for (const NamedData* entry : m_lstEntries)
    {
        const FlitstrideLocationGroup* const group =
            FlitstrideLocationGroup::Find(entry->GetText("BossFlitstrideLocationGroup"));
        if (group && group->Has(locator))
            m_lstCandidates.PushBack(entry);
    }
}

// All filters go through here. The condition is true for a candidate that stays.
template<class Condition>
void ModeStateSequence::Keep(Condition condition)
{
    for (const NamedData*& candidate : m_lstCandidates)
        if (!condition(*candidate))
            m_lstCandidates.Remove(&candidate);
}

void ModeStateSequence::FilterPlayerDistance(float distance)
{
    Keep(
        [distance](const NamedData& candidate)
        {
            const float least = candidate.GetFloat("PlayerDistanceMin");
            const float most = candidate.GetFloat("PlayerDistanceMax");
            // Two zeros mean that no range is set. Otherwise both ends belong to it: 5 to 20 keeps
            // 5 and 20, but not 21.
            return (least == 0 && most == 0) || (least <= distance && distance <= most);
        });
}

void ModeStateSequence::FilterText(const char* text)
{
    Keep(
        [text](const NamedData& candidate)
        {
            int i = 0;
            for (; candidate.Has(NameKey::MakeIndexed("Filter", i)); ++i)
                if (candidate.StringEquals(NameKey::MakeIndexed("Filter", i), text))
                    return true;
            // Reached with i at 0 only if the entry lists no filters, and then it stays. With a
            // higher i it had some, and none matched.
            return i == 0;
        });
}

void ModeStateSequence::FilterCondition(const char* condition, bool value)
{
    // Only the opposite wish drops a candidate: for a true value that is No, for a false one Yes.
    Keep([&](const NamedData& candidate)
         { return FindWish(candidate, condition) != (value ? Wish::No : Wish::Yes); });
}

void ModeStateSequence::FilterPlayerInCover(bool inCover)
{
    Keep([inCover](const NamedData& candidate)
         { return !candidate.StringEquals("PlayerInCover", inCover ? "No" : "Yes"); });
}

void ModeStateSequence::FilterGroundOnly()
{
    Keep([](const NamedData& candidate) { return FindWish(candidate, "GroundOnly") == Wish::Yes; });
}

bool ModeStateSequence::ChooseWeighted()
{
    float sum = 0;
    for (const NamedData* candidate : m_lstCandidates)
        sum += candidate->GetFloat("Weighting");
    // Tested before m_pEntry changes, so after a failed choice the former sequence goes on from
    // where it was.
    if (sum <= 0)
        return false;
    // Each weight is taken off the draw until it falls below 0. With weights 1 and 3 a draw of 2.5
    // becomes 1.5, then -1.5, and the second is chosen.
    float draw = RandFloat(0, sum);
    for (const NamedData* candidate : m_lstCandidates)
    {
        m_pEntry = candidate; // the last, should the draw be the whole sum
        draw -= candidate->GetFloat("Weighting");
        if (draw < 0)
            break;
    }
    m_nextState = 0;
    return true;
}

bool ModeStateSequence::IsFinished() const
{
    return !m_pEntry || !m_pEntry->Has(NameKey::MakeIndexed("State", m_nextState));
}

int ModeStateSequence::NextState()
{
    // The index moves on even when the table does not know the name. A -1 may thus come in the
    // middle of a sequence, and IsFinished tells whether it was the end.
    return IsFinished() ? -1 : m_states.Find(m_pEntry->GetText(NameKey::MakeIndexed("State", m_nextState++)));
}
