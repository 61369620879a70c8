#pragma once

using AppStateFn = void (*)();

// What the program does in a frame: a stack of functions, of which the top one is called. A state names its
// successor by putting it in its own place. Main thread only.
class AppStateStack
{
public:
    static constexpr int Capacity = 8;

    static void Clear();
    static void Push(AppStateFn state); // ends the program when the stack is full
    static void Pop();
    static AppStateFn GetTop(); // null when the stack is empty

    static void ReplaceTop(AppStateFn state);
    // Wherever the state stands, since messages may lie on top of it; nothing when it is not there.
    static void Replace(AppStateFn state, AppStateFn successor);
};
