#include "SampleData/Content/Instruments.h"
#include "SampleData/Content/Sounds.h"

namespace
{
constexpr AkUniqueID SpeechBank = 0x7CAC7F8A;

constexpr float Aldren = 140;
constexpr float Companion = 230;
constexpr float Narrator = 105;

// A "-" in an id would end it as a subtitle's.
constexpr SpokenLine Lines[] = {
    { "HALL_HELLO", Companion, "There you are, Aldren. Did you hear the gate?" },
    { "HALL_ANSWER", Aldren, "I heard it. Stay behind me." },
    { "COURTYARD_QUIET", Aldren, "It is too quiet out here." },
};

constexpr SpokenLine FilmLines[] = {
    { "FILM_THORNS", Narrator, "That night, the thorns reached the moon." },
};

// Each language speaks a little higher than the one before it.
void AddLine(SoundBank& bank, const SpokenLine& line)
{
    Samples speech = Murmur(line.m_voice, line.m_pText);
    SoundBank::SoundData& sound = bank.EventSound(line.m_pId, "Speech", {}).Range(40).Marker(0, line.m_pId);
    for (const SpokenLanguage& language : SpokenLanguages)
    {
        sound.In(language.m_pPackage, speech);
        speech.m_rate += Samples::UsualRate / 25;
    }
}

void AddCries(SoundBank& bank)
{
    const struct
    {
        const char* m_pLine;
        const char* m_pText;
        float m_voice;
    } cries[] = { { "SML", "uh", 150 }, { "LRG", "ah", 175 }, { "DEATH", "ah oh", 130 } };
    for (const auto& cry : cries)
    {
        const std::string name = std::string("Cry_") + cry.m_pLine;
        bank.Sound(name, "Speech", Murmur(cry.m_voice, cry.m_pText)).Range(30);
        bank.Dialogue("Speech_Emotes").Path({ Any, "Spell_Hit", cry.m_pLine }, name);
    }
}
}

std::span<const SpokenLine> GetSpokenLines()
{
    return Lines;
}

std::span<const SpokenLine> GetFilmLines()
{
    return FilmLines;
}

void AddSpeech(SoundPackages& sound)
{
    SoundBank& bank = sound.Bank(SpeechBank);
    for (const SpokenLine& line : Lines)
        AddLine(bank, line);
    AddCries(bank);
}
