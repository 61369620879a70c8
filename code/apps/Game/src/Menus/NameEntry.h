#pragma once

// Asks for a name of up to eight characters, on the keyboard. It begins with the one that was typed last.
class NameEntry
{
public:
    static void Init();
    static void Open(void (*onDone)(const wchar_t* name));
    static void Cancel();
    static void Update();
};
