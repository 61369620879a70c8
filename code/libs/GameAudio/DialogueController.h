#pragma once

class DialogueController
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
    static void StopAll();
    static void SetReturning(); // the game is being left: no new lines
};

// Picks what companions say on the way.
class CompanionDialogueManager
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
};
