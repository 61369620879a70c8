// Makes the sample data in the working folder fit for measuring: its sounds become plain tones, each of a
// pitch of its own (see sound.py), and the first location an empty yard with a few emitters.
#include "GameAudio/FEMusic.h"
#include "SampleData/Content/Sounds.h"
#include "tests/scene/Location.h"

namespace
{
Samples Steady(float hertz)
{
    return Tone(hertz, 1, 0.2f);
}
}

int main()
{
    SoundPackages sound = MakeSounds();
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
    return sound.Save(".") ? 0 : 1;
}
