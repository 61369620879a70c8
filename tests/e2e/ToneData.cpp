// Makes the sample data in the working folder fit for measuring: sounds become plain tones, each of a pitch
// of its own.
//
//     ToneData story   only what tells how far a game has come (game.py)
//     ToneData yard    the menus' sounds too, and the first location is an empty yard with emitters
//     (sound.py)
#include "GameAudio/FEMusic.h"
#include "SampleData/Content/Instruments.h"
#include "SampleData/Content/Sounds.h"
#include "tests/scene/Location.h"

#include <cstring>

namespace
{
Samples Steady(float hertz, float seconds = 1)
{
    return Tone(hertz, seconds, 0.2f);
}

// Far above all that the other sounds have.
bool MarkStory(SoundPackages& sound)
{
    return sound.ReplaceSamples("CASTLE_CRATES", Tone(5000, 1)) &&
           sound.ReplaceSamples("Play_Ignivex", Tone(5500, 1)) &&
           sound.ReplaceSamples("Play_CS11", Steady(6500, 4.2f) + After(4.2f, Steady(7000, 0.8f)));
}

void MakeYard(SoundPackages& sound)
{
    SoundBank& menu = sound.Bank(FEMusic::Bank);
    menu.Sound("MenuTune", "Score", Steady(440)).Streamed().Loop();
    menu.Sound("PlayFE_MainMenuAmb", "Menu", Steady(200)).Loop();
    SoundBank& global = sound.Bank("Global");
    global.Sound("PlayFE_CursorMove", "Menu", Tone(1200, 0.5f, 0.2f));
    global.Sound("PauseHum", "Menu", Steady(300)).Loop();
    global.EventSound("Left", "World", Steady(900)).Loop().Range(30);
    global.EventSound("Far", "World", Steady(1000)).Loop();
    global.EventSound("Line", "Speech", Steady(600)).In("German", Steady(700)).Loop();

    Location yard;
    yard.Floor(30, 30).Hero({});
    AddSoundEmitter(yard.m_level, "Left", "Left", { -10, 2, -3 }, 20);
    AddSoundEmitter(yard.m_level, "Far", "Far", { 0, 0, 14 }, 5);
    AddSoundEmitter(yard.m_level, "Speaker", "Line", {}, 20);
    yard.Save("data/bin/Game/WINPC/", 0);
}
}

int main(int argc, char** argv)
{
    SoundPackages sound = MakeSounds();
    if (argc == 2 && strcmp(argv[1], "yard") == 0)
        MakeYard(sound);
    else if (argc != 2 || strcmp(argv[1], "story") != 0 || !MarkStory(sound))
        return 2;
    return sound.Save(".") ? 0 : 1;
}
