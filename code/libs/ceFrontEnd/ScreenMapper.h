#pragma once

// Replaces the names of screens by those of this platform's variants, as the global data tells.
class ScreenMapper
{
public:
    static void Init(); // once the global data is loaded
    static void Shutdown();
};
