#pragma once

// The game events that switch the thinking and the firing of all NPCs on and off.
class NpcAiEvents
{
public:
    static void Declare();
    static void Register();
};
