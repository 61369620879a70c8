/*
 * The states lie in a fixed array, with null in the slots above the top. Pop and ReplaceTop index
 * it unchecked, so they need a stack that is not empty.
 */
#include "Game/AppStateStack.h"

#include "Base/Log.h"

#include <algorithm>

static AppStateFn s_states[AppStateStack::Capacity];
static int s_top = -1;

void AppStateStack::Clear()
{
    std::fill_n(s_states, Capacity, nullptr);
    s_top = -1;
}

void AppStateStack::Push(AppStateFn state)
{
    if (s_top + 1 == Capacity)
        FATAL("More than %d application states\n", Capacity);
    s_states[++s_top] = state;
}

void AppStateStack::Pop()
{
    s_states[s_top--] = nullptr;
}

AppStateFn AppStateStack::GetTop()
{
    return s_top < 0 ? nullptr : s_states[s_top];
}

void AppStateStack::ReplaceTop(AppStateFn state)
{
    s_states[s_top] = state;
}

void AppStateStack::Replace(AppStateFn state, AppStateFn successor)
{
    // One past the top: an empty stack gives an empty range, and the search runs from the bottom
    // up.
    AppStateFn* end = s_states + s_top + 1;
    if (AppStateFn* found = std::find(s_states, end, state); found != end)
        *found = successor;
}
