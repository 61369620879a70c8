#include "SampleData/Content/Instruments.h"
#include "SampleData/Content/Sounds.h"

namespace
{
constexpr AkUniqueID SpeechBank = 0x7CAC7F8A;

// Voices as Murmur takes them. AddCries has base values of the same kind, and multiplies them by a
// pitch.
constexpr float Aldren = 140;
constexpr float Tobbin = 165;
constexpr float Velmira = 230;
constexpr float Narrator = 105;
constexpr float Grimcloak = 90;
constexpr float Gorvath = 75;

// A "-" in an id would end it as a subtitle's.
constexpr SpokenLine Lines[] = {
    { "CASTLE_CRATES", Velmira, "Aldren! We are behind these crates. Blast them away!" },
    { "CASTLE_COMING", Aldren, "Stand back, then." },
    { "CASTLE_WAY", Tobbin, "The keep is this way. Stay close to the walls." },
    { "CASTLE_ROOF", Velmira, "The roof! Get down!" },
    { "CASTLE_ABOVE", Tobbin, "They are above us!" },
    { "CASTLE_WALL", Velmira, "Grimcloaks! To that wall, Aldren!" },
    { "CASTLE_GATE", Tobbin, "The gate is opening. Take cover!" },
    { "CASTLE_BATTLEMENTS", Velmira, "The gate is ours. Over the battlements!" },
    { "CASTLE_BRIDGE", Tobbin, "We take the bridge. Go on!" },
    { "CASTLE_DOOR100", Velmira, "I can open it. Keep them off me!" },
    { "CASTLE_DOOR50", Velmira, "Half of it is done." },
    { "CASTLE_DOOR25", Velmira, "Nearly there!" },
    { "CASTLE_DOOR0", Velmira, "Inside, quickly!" },
    { "CASTLE_INSIDE", Tobbin, "We made it inside!" },
    { "CASTLE_GORVATH", Velmira, "Gorvath waits in the courtyard. He is yours, Aldren." },
    { "COURTYARD_QUIET", Aldren, "It is too quiet out here." },
    { "TAUNT_HIDING", Grimcloak, "You cannot hide from us!" },
    { "TAUNT_WAND", Grimcloak, "Drop your wand!" },
    { "TAUNT_ALONE", Grimcloak, "Nobody will come for you!" },
    { "TAUNT_OVER", Grimcloak, "It is over, boy!" },
    { "DUEL_GREETING", Gorvath, "You should have stayed behind your walls." },
    { "DUEL_ANSWER", Aldren, "So should you." },
    { "DUEL_CALL", Gorvath, "Grimcloaks! To me!" },
    { "DUEL_RAGE", Gorvath, "Enough! Burn with your castle!" },
    { "DUEL_OVER", Aldren, "It is over, Gorvath." },
};

// Kept out of Lines because AddSpeech puts the whole of Lines in the speech bank. These are handed
// out by GetFilmLines only.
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
        // Raised after the call, so the first language has the voice as Murmur made it. The same
        // samples at a higher rate sound higher and are shorter. The step is added, not
        // multiplied: the third language is two steps, or 8% of UsualRate, above the first.
        speech.m_rate += Samples::UsualRate / 25;
    }
}

// Makes three sounds for a name and shares them among the voices given. With "Velmira" and 1.6,
// the small cry is Cry_VelmiraSML, murmured at 150 * 1.6 = 240. Names must differ between calls,
// since the sounds are named after them.
void AddCries(SoundBank& bank, const std::string& name, float pitch, const std::vector<SoundId>& voices)
{
    const struct
    {
        const char* m_pLine;
        const char* m_pText;
        float m_voice;
    } cries[] = { { "SML", "uh", 150 }, { "LRG", "ah", 175 }, { "DEATH", "ah oh", 130 } };
    for (const auto& cry : cries)
    {
        const std::string sound = "Cry_" + name + cry.m_pLine;
        bank.Sound(sound, "Speech", Murmur(cry.m_voice * pitch, cry.m_pText)).Range(30);
        for (const SoundId voice : voices)
            bank.Dialogue("Speech_Emotes").Path({ voice, "Spell_Hit", cry.m_pLine }, sound);
    }
}

// The game hands out six voices of each kind.
void AddSoldierVoices(SoundBank& bank)
{
    constexpr char Taunts[] = "SoldierTaunts";
    std::vector<SoundId> taunts;
    // Chosen by prefix, so a new line whose id starts with TAUNT_ joins in by itself. The ids are
    // those that AddLine gave to the sounds.
    for (const SpokenLine& line : Lines)
        if (std::string_view(line.m_pId).starts_with("TAUNT_"))
            taunts.push_back(line.m_pId);
    bank.Random(Taunts, taunts);

    // The first pair is spelt out to fix the type of the list. The plain braces after it could not
    // do so.
    for (const auto& [kind, pitch] :
         { std::pair("GRIMCLOAK_", 0.62f), { "GRABBLIN_", 1.25f }, { "DEZERURIZI_GUARD_", 0.78f } })
        for (const int first : { 1, 4 })
        {
            // The six voices share two sets of cries: 1 to 3 use the first, 4 to 6 one that is
            // 1.12 times as high. For GRIMCLOAK_ the small cry is at 150 * 0.62 = 93, then at
            // about 104.
            std::vector<SoundId> voices;
            for (int number = first; number < first + 3; ++number)
                voices.push_back(kind + std::to_string(number));
            AddCries(bank, kind + std::to_string(first), pitch * (first == 1 ? 1 : 1.12f), voices);
            for (const SoundId voice : voices)
                bank.Dialogue("Speech_Combat").Path({ voice, Any, "Taunt" }, Taunts);
        }
}
}

// The span looks into an array that lasts as long as the program, so callers may keep it.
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
    // With Any in place of a voice, these cries serve the speakers that have no path of their own.
    AddCries(bank, "", 1, { Any });
    for (const auto& [name, pitch] : { std::pair("Velmira", 1.6f),
                                       { "Gorvath", 0.55f },
                                       { "Sevrine", 1.45f },
                                       { "Kestrin", 0.92f },
                                       { "Corwen", 0.8f },
                                       { "Malgrith", 0.7f } })
        AddCries(bank, name, pitch, { name });
    AddSoldierVoices(bank);
}
