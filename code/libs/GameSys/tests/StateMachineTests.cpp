/*
 * Checks when a state machine calls its states: a requested change waits for the next Update,
 * which has the old state exit, the new one enter and then run. Each call adds the state's letter
 * and a mark to the owner's string, o for enter, x for exit and a dot for a run, so whole
 * sequences can be compared.
 */
#include "GameSys/StateMachine.h"

#include <gtest/gtest.h>
#include <string>

namespace
{
struct Owner
{
    StateMachine m_machine;
    std::string m_calls;
};

template<char Name>
int State(void* owner, std::int32_t phase)
{
    static_cast<Owner*>(owner)->m_calls += { Name, "ox."[phase == STATE_ENTER  ? 0
                                                         : phase == STATE_EXIT ? 1
                                                                               : 2] };
    return 0;
}

int Hurried(void* owner, std::int32_t phase) // leaves as soon as it is entered
{
    State<'H'>(owner, phase);
    if (phase == STATE_ENTER)
        static_cast<Owner*>(owner)->m_machine.SetState(0);
    return 0;
}
}

TEST(StateMachine, ChangesAtTheStartOfTheNextUpdate)
{
    const StateFunction states[] = { State<'A'>, State<'B'>, State<'C'>, Hurried, nullptr };
    Owner owner = { { &owner, -1, -1, 0, 0, 5, states }, "" };
    const auto update = [&]
    {
        owner.m_calls.clear();
        owner.m_machine.Update();
        return owner.m_calls;
    };

    owner.m_machine.SetState(0);
    EXPECT_EQ(update(), "AoA.");
    owner.m_machine.SetState(1);
    owner.m_machine.SetState(2);
    EXPECT_EQ(update(), "AxCoC."); // B never ran
    owner.m_machine.SetState(2);
    // Asking for the current state is a change as well: it exits and enters again.
    EXPECT_EQ(update(), "CxCoC.");
    owner.m_machine.SetState(3);
    // H asked for state 0 while entering, so it does not run, and the next update already leaves
    // it.
    EXPECT_EQ(update(), "CxHo");
    EXPECT_EQ(update(), "HxAoA.");
    for (int outside : { -1, 4, 5 })
    {
        owner.m_machine.SetState(outside);
        // The first update may still let the old state exit; after that, a number outside the
        // table or a null entry leaves nothing to call.
        update();
        EXPECT_EQ(update(), "");
    }
}
