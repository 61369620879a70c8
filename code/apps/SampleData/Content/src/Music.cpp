/*
 * Composes the music and registers it as sounds and events in two banks, one for the menus and one
 * named Music. Tunes are tables of bars; Perform renders them at a chosen bar length, so one table
 * serves at several speeds. AddMusic is the entry: it fills the menu bank, then the other, to
 * which AddFinds and AddFilmSound add their part. Events reach tunes by sound name or by group,
 * such as Score, so these strings have to agree across the calls.
 */
#include "GameAudio/FEMusic.h"
#include "SampleData/Content/Film.h"
#include "SampleData/Content/Instruments.h"
#include "SampleData/Content/Sounds.h"

namespace
{
struct Bar
{
    const char* m_pChord;  // held
    const char* m_pHarp;   // six even notes
    const char* m_pMelody; // three
};

// A slow lullaby in A minor.
constexpr Bar MenuTune[] = {
    { "A2 E3", "A3 E4 A4 C5 A4 E4", "- - -" },   { "F2 C3", "F3 C4 F4 A4 F4 C4", "- - -" },
    { "C3 G3", "C4 G4 C5 E5 C5 G4", "- - -" },   { "G2 D3", "G3 D4 G4 B4 G4 D4", "- - D5" },
    { "A2 E3", "A3 E4 A4 - A4 E4", "E5 - A5" },  { "F2 C3", "F3 C4 F4 - F4 C4", "G5 F5 C5" },
    { "C3 G3", "C4 G4 C5 - C5 G4", "E5 - G5" },  { "G2 D3", "G3 D4 G4 - G4 D4", "D5 - -" },
    { "D3 A3", "D4 A4 D5 - A4 F4", "F5 E5 D5" }, { "A2 E3", "A3 E4 A4 - A4 E4", "E5 - C5" },
    { "F2 C3", "F3 C4 F4 - F4 C4", "D5 C5 A4" }, { "E2 B2", "E3 B3 E4 G4 E4 B3", "B4 - -" },
    { "F2 C3", "F3 C4 F4 - F4 C4", "C5 - F5" },  { "G2 D3", "G3 D4 G4 - G4 D4", "D5 - B4" },
    { "A2 E3", "A3 E4 A4 C5 A4 E4", "A4 - -" },  { "A2 E3", "A3 - E4 - A4 -", "- - -" },
};

// Sparse, in the Dorian mode on D: it leaves room for the world.
constexpr Bar GameTune[] = {
    { "D3 A3", "D4 - - A4 - -", "- - -" },   { "D3 A3", "- - F4 - E4 -", "- - -" },
    { "C3 G3", "C4 - - G4 - -", "- E5 -" },  { "G2 D3", "- - B3 - D4 -", "D5 - -" },
    { "D3 A3", "D4 - - A4 - -", "- - -" },   { "F2 C3", "- - A4 - G4 F4", "- - -" },
    { "C3 G3", "E4 - - - - -", "G5 - E5" },  { "A2 E3", "A3 - - E4 - -", "- - -" },
    { "F2 C3", "F3 - C4 - - -", "A5 - -" },  { "G2 D3", "G3 - D4 - - -", "G5 - B4" },
    { "D3 A3", "D4 - - F4 - A4", "D5 - -" }, { "D3 A3", "- - - - - -", "- - -" },
    { "C3 G3", "- - E4 - G4 -", "- - -" },   { "G2 D3", "B4 - - G4 - -", "- - -" },
    { "A2 E3", "A4 - - - E4 -", "- C5 -" },  { "A2 E3", "- - - - - -", "- - -" },
};

// Lays the three voices of each bar over each other, then moves on by one bar. Notes outlast their
// steps: a chord lasts 1.3 bars and overlaps the next, and at 3 seconds a bar the harp starts a
// note every 0.5 seconds that lasts 1.6. Looped gets the plain sum of the bars, 16 * 3 = 48
// seconds for MenuTune, without the tails.
Samples Perform(std::span<const Bar> bars, float barSeconds)
{
    Samples tune;
    float time = 0;
    for (const Bar& bar : bars)
    {
        MixInto(tune, time, Melody(bar.m_pChord, 0, Pad, barSeconds * 1.3f), 0.3f);
        MixInto(tune, time, Melody(bar.m_pHarp, barSeconds / 6, Pluck, 1.6f), 0.45f);
        MixInto(tune, time, Melody(bar.m_pMelody, barSeconds / 3, Chime, 2.5f), 0.5f);
        time += barSeconds;
    }
    return Looped(Echoed(std::move(tune), 1.1f), time);
}

// What can be found, to be heard in the menus.
void AddFinds(SoundBank& music)
{
    // Four bars from each tune, which make 6 seconds at 1.5 seconds a bar.
    const std::span<const Bar> tunes[] = { std::span(MenuTune).subspan(4, 4),
                                           std::span(GameTune).subspan(8, 4) };
    for (int i = 0; i < 2; ++i)
    {
        const std::string number = std::to_string(i + 1);
        music.Sound("Jukebox" + number, "Jukebox", Perform(tunes[i], 1.5f)).Streamed().Loop();
        // The score is paused and not stopped, while a find that is already playing fades out, so
        // that two do not sound together.
        music.Event("Play_Jukebox_" + number).Pause("Score").Stop("Jukebox", 300).Play("Jukebox" + number);
        music
            .EventSound("Play_Wireless_" + number, "Jukebox",
                        Murmur(130 + 70.0f * i, "Good evening, listeners, wherever you may hide."))
            .Streamed();
    }
}

void AddFilmSound(SoundBank& music)
{
    // The chord's notes start 0.3 seconds apart; the third, at 0.6, lasts 4.4 and so ends with the
    // 5 seconds of the film.
    const Samples score =
        Melody("A2 E3 C4", 0.3f, Pad, 4.4f) * 0.6f + After(0.4f, Melody("E5 - C5 B4 - F4 E4", 0.45f)) * 0.6f;
    Samples film = Silence(5) + score;
    const std::span<const SpokenLine> lines = GetFilmLines();
    // Places both the voice and its marker, at 800 milliseconds, so that the two stay together.
    constexpr float FirstWord = 0.8f;
    MixInto(film, FirstWord, Murmur(lines[0].m_voice, lines[0].m_pText), 0.7f);
    music.EventSound(std::string("Play_") + FilmName, "Cutscene", film)
        .Streamed()
        .Pitch("Cutscene_Sync_Speed")
        .Marker(static_cast<std::uint32_t>(FirstWord * 1000), lines[0].m_pId)
        .Marker(4200, "CLEAR");
}
}

void AddMusic(SoundPackages& sound)
{
    SoundBank& menu = sound.Bank(FEMusic::Bank);
    menu.Sound("MenuTune", "Score", Perform(MenuTune, 3)).Streamed().Loop();
    menu.Event("Music_Frontend").Stop("Score", 500).Play("MenuTune");
    menu.EventSound("PlayFE_MainMenuAmb", "Menu", Wind(300, 12)).Gain(0.15f).Streamed().Loop();

    SoundBank& music = sound.Bank("Music");
    music.Event("Stop_FE_Music").Stop("MenuTune", 1500);
    music.Sound("GameTune", "Score", Perform(GameTune, 4)).Gain(0.7f).Streamed().Loop();
    // The game's bars again at 1.6 seconds instead of 4, so the loop takes 25.6 seconds instead of
    // 64.
    music.Sound("BattleTune", "Score", Perform(GameTune, 1.6f)).Gain(0.7f).Streamed().Loop();
    // On whichever object each was begun.
    const auto change = [&](const char* event, int fade) -> auto&
    {
        // Both tunes are stopped, so an event need not know which one is playing. The event is
        // returned by reference so that Play can be added to it.
        return music.Event(event).StopEverywhere("GameTune", fade).StopEverywhere("BattleTune", fade);
    };
    for (const char* event : { "Music_Play", "Music_Calm" })
        change(event, 1000).Play("GameTune", 2000);
    change("Music_Battle", 400).Play("BattleTune");
    change("Music_Stop", 1000);
    change("Music_Death", 300);
    music.EventSound("Music_Death", "Score",
                     Echoed(Melody("A4 F4 E4 D4", 0.4f, Pluck, 2) + Pad(Pitch("D3"), 3) * 0.5f));
    music.EventSound("Music_Combat_Sting", "Score",
                     Echoed(Thud(60, 0.8f) + Melody("D3 A3 D4 F4", 0.09f, Pluck, 1.5f)));
    music.EventSound("Music_Victory", "Score", Echoed(Melody("D4 A4 D5 F#5 A5", 0.13f, Chime, 1.8f)));
    AddFinds(music);
    AddFilmSound(music);
}
