/*
 * Checks that the stack of application states can replace a state that is not on top, ignores a
 * replacement for one that is gone, and stops with a fatal error when it is full.
 */
#include "Game/AppStateStack.h"
#include "tests/support/TestSupport.h"

namespace
{
void Chain() {}
void Successor() {}
void Message() {}
}

TEST(AppStateStack, ReplacesAStateBelowAMessageAndRefusesTheNinth)
{
    AppStateStack::Clear();
    EXPECT_EQ(AppStateStack::GetTop(), nullptr);
    AppStateStack::Push(Chain);
    AppStateStack::Push(Message);
    AppStateStack::Replace(Chain, Successor);
    AppStateStack::Replace(Chain, Message); // no longer there
    EXPECT_EQ(AppStateStack::GetTop(), Message);
    AppStateStack::Pop();
    EXPECT_EQ(AppStateStack::GetTop(), Successor);

    // Starts at 1 because Successor already takes a place.
    for (int i = 1; i < AppStateStack::Capacity; ++i)
        AppStateStack::Push(Message);
    EXPECT_FATAL(AppStateStack::Push(Message), "More than 8 application states\n");
}
