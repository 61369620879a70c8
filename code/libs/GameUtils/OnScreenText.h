#pragma once

#include <cstdint>

// The texts that missions put on the screen: objectives, hints, notices. Each slot has a front-end screen of
// its own and holds one text. Main thread only.
class OnScreenText
{
public:
    enum Slot
    {
        TITLE,
        OBJECTIVE,
        INFORMATION,
        SPELL,
        SUBTITLE,
        PLACE,
        PLACE_2, // on the same screen
        DEATH_TIP,
        CHECKPOINT,
        SLOT_COUNT,
    };

    static void Init(); // at each start of a game
    static void Term();

    // A text id or the text itself, of which 512 characters are kept. Without a time (0 or less) it stays
    // until it is hidden.
    static void ShowObjective(int slot, const char* text, float seconds);
    static void Hide(int slot);
    static void HideAll();
    static void ResetSlots(); // hides what must not outlast a game
    static bool IsShown(int slot);
    // Tells the text that a slot shows from those before and after it; 0 without one.
    static std::uint32_t GetShownNumber(int slot);
    static void ExpireTimed(); // once a frame; one text at most

    // The last mission objective that was shown, by the hash of its text id; 0: none. Checkpoints keep it.
    static std::uint32_t GetObjective();
    static const char* GetObjectiveText(); // that id; empty without one
    static void SetObjective(std::uint32_t id);
    // Shows it again for a moment, unless another text is in the way.
    static void RestoreObjective();
};
