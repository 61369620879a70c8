// From the target of an action, through its choices, to a sound.
#include "Engine.h"

#include <algorithm>
#include <utility>

using namespace AK::Internal;

namespace
{
// Used for both halves: the old voice fades out while the new one fades in.
constexpr AkTimeMs StateCrossFade = 500;

// Serves one choice only, because the result and the count of state groups gather in its members
// and are not reset.
class Chooser
{
public:
    Chooser(Engine& engine, const GameObject* object, std::span<const AkUniqueID> arguments)
        : m_engine(engine), m_pObject(object), m_arguments(arguments)
    {
    }

    Chosen Choose(AkUniqueID target)
    {
        m_chosen.m_sound = Follow(target, 0);
        return m_chosen;
    }

private:
    // The depth is the number of choices already passed. At 8 a sound is still accepted but a
    // further choice is not, which also ends choices that lead back to themselves.
    InBank<BankSound> Follow(AkUniqueID target, int depth)
    {
        if (InBank<BankSound> sound = m_engine.Find(&Bank::FindSound, target))
            return sound;
        const InBank<BankChoice> choice = m_engine.Find(&Bank::FindChoice, target);
        if (!choice || depth == MaxDepth || choice->m_rowCount == 0)
            return {};

        const std::span<const BankRow> rows = choice.m_pBank->GetRows(*choice);
        // The remainder is taken of a row count that was checked above not to be zero. There is no
        // second try if the drawn row leads nowhere.
        if (choice->m_kind == ChoiceKind::Random)
            return Follow(rows[m_engine.m_random() % rows.size()].m_target, depth + 1);
        // Noted before the way down is known, so a group counts even if its row leads nowhere now:
        // another state may change that.
        if (choice->m_kind == ChoiceKind::State)
            NoteState(*choice);

        // A row may lead nowhere further down: then the row for any key is tried too.
        const auto followRow = [&](AkUniqueID key)
        {
            const auto row = std::ranges::find(rows, key, &BankRow::m_key);
            return row == rows.end() ? InBank<BankSound>() : Follow(row->m_target, depth + 1);
        };
        const AkUniqueID key = GetKey(*choice);
        const InBank<BankSound> sound = followRow(key);
        return sound || key == BankRow::AnyKey ? sound : followRow(BankRow::AnyKey);
    }

    // Whatever is not set gives the key for any. For an argument the group is an index: with two
    // arguments, group 1 reads the second and group 2 gives AnyKey.
    AkUniqueID GetKey(const BankChoice& choice) const
    {
        const AkUniqueID* key = nullptr;
        if (choice.m_kind == ChoiceKind::State)
            key = FindIn(m_engine.m_states, choice.m_group);
        else if (choice.m_kind == ChoiceKind::Switch && m_pObject)
            key = FindIn(m_pObject->m_switches, choice.m_group);
        else if (choice.m_kind == ChoiceKind::Argument && choice.m_group < m_arguments.size())
            key = &m_arguments[choice.m_group];
        return key ? *key : BankRow::AnyKey;
    }

    void NoteState(const BankChoice& choice)
    {
        // The topmost state choice is where FollowState starts again, so a random choice above it
        // is not drawn anew.
        if (m_stateCount == 0)
            m_chosen.m_firstStateChoice = choice.m_id;
        if (m_stateCount < MaxDepth)
            m_chosen.m_stateGroups[m_stateCount++] = choice.m_group;
    }

    Engine& m_engine;
    const GameObject* m_pObject;
    std::span<const AkUniqueID> m_arguments;
    Chosen m_chosen;
    int m_stateCount = 0;
};

// Sounds that do not loop are left to play out. Unused entries of m_stateGroups are 0, so the
// group must not be 0; FollowState sees to that.
bool FollowsState(const PlayingVoice& playing, AkUniqueID group)
{
    const Voice& voice = playing.m_voice;
    return (voice.GetSound()->m_flags & SOUND_LOOPS) && !voice.IsStopping() && !voice.IsOver() &&
           std::ranges::count(playing.m_chosen.m_stateGroups, group) > 0;
}
}

Chosen AK::Internal::Choose(Engine& engine, AkUniqueID target, const GameObject* object,
                            std::span<const AkUniqueID> arguments)
{
    return Chooser(engine, object, arguments).Choose(target);
}

void AK::Internal::FollowState(Engine& engine, AkUniqueID group, AkUniqueID state)
{
    // Stores the new state and compares it with the old one in one step; setting the same state
    // again changes nothing.
    if (group == 0 || std::exchange(engine.m_states[group], state) == state)
        return;

    // Not the voices that are added on the way: they have the new state already.
    auto voice = engine.m_voices.begin();
    // The count is taken before StartVoice can append: with three voices at the start, three are
    // visited. Stop leaves its voice in the list, so the iterator stays good.
    for (std::size_t left = engine.m_voices.size(); left > 0; --left, ++voice)
    {
        if (!FollowsState(*voice, group))
            continue;
        const Chosen next =
            Choose(engine, voice->m_chosen.m_firstStateChoice, voice->m_playing.m_pObject.get());
        // Compares records, not ids: the same id in a newer bank is another sound.
        if (next.m_sound.m_pRecord == voice->m_chosen.m_sound.m_pRecord)
        {
            // The sound goes on, but the way to it may now pass through other state groups.
            voice->m_chosen = next;
            continue;
        }
        // If the new state leads to no sound, StartVoice does nothing and the old voice just fades
        // out.
        voice->m_voice.Stop(StateCrossFade);
        StartVoice(engine, voice->m_playing, next, StateCrossFade);
    }
}

// The event is itself the target of the choice. Without an object, a switch takes its row for any
// key; the result is 0 when no sound is found.
AkUniqueID AK::SoundEngine::DynamicDialogue::ResolveDialogueEvent(AkUniqueID event,
                                                                  const AkUniqueID* arguments,
                                                                  std::uint32_t count)
{
    return WithEngine(AkUniqueID(),
                      [&](Engine& engine)
                      {
                          const Chosen chosen = Choose(engine, event, nullptr, { arguments, count });
                          return chosen.m_sound ? chosen.m_sound->m_id : 0;
                      });
}
