#pragma once

#include "SampleData/Formats/Samples.h"
#include "SoundEngine/BankFormat.h"
#include "SoundEngine/SoundEngine.h"

#include <map>
#include <string>

// Writes sound banks, and the packages that hold them:
//
//     SoundPackages sound;
//     sound.Bank("Init").Bus("Music", "Master").Volume("FE_Music", 100);
//     SoundBank& global = sound.Bank("Global");
//     global.Sound("Walking", "World", Tone(300, 0.1f)).Range(20);
//     global.Sound("Running", "World", Tone(360, 0.1f)).Range(20);
//     global.Switch("Step", "Movement_Speed", { { "Run", "Running" }, { Any, "Walking" } });
//     global.Event("PlayFootstep").Play("Step");
//     global.EventSound("Hello", "Speech", Tone(520, 2)).Spoken().Marker(0, "HALL_HELLO-1");
//     global.Dialogue("Speech_Emotes").Path({ Any, "Spell_Hit", "DEATH" }, "Hello");
//     global.Event("Skip_Cutscene").StopEverywhere("Cutscene");
//     sound.Save(folder);
//
// Asking for a bank, a bus, an event or a dialogue again gives the same one.

// Any name may be given as its number.
struct SoundId
{
    constexpr SoundId(AkUniqueID id) : m_id(id) {}
    constexpr SoundId(const char* name) : m_id(AK::SoundEngine::GetIDFromString(name)) {}
    SoundId(const std::string& name) : SoundId(name.c_str()) {}

    AkUniqueID m_id;
};
inline constexpr SoundId Any = BankRow::AnyKey;

// Under the game's own folder.
inline constexpr char SoundFolder[] =
    "data/export/audio/WWise/Gravenly_Threnlights/GeneratedSoundBanks/Windows/";

struct SpokenLanguage
{
    const char* m_pPackage;
    const char* m_pFolder;
};
inline constexpr SpokenLanguage SpokenLanguages[] = {
    { "English", "English(UK)" }, { "French", "French(France)" }, { "Spanish", "Spanish(Spain)" },
    { "Polish", "Polish" },       { "Russian", "Russian" },       { "Italian", "Italian" },
    { "German", "German" },
};

class SoundBank
{
public:
    class BusData
    {
    public:
        BusData& Volume(SoundId parameter, float full);
        BusData& Meter(SoundId parameter);
        BusData& Motion();

    private:
        friend SoundBank;
        BankBus m_record = {};
    };

    class SoundData
    {
    public:
        SoundData& Gain(float gain);
        SoundData& Range(float metres); // gives it a place
        SoundData& Loop();
        SoundData& Streamed();
        SoundData& Spoken(); // streamed, from the package of the game's language
        // What is spoken in that language, as "German".
        SoundData& In(const std::string& package, Samples samples);
        SoundData& Volume(SoundId parameter, float full);
        SoundData& Pitch(SoundId parameter);
        SoundData& Marker(std::uint32_t milliseconds, const std::string& label);

    private:
        friend SoundBank;
        friend class SoundPackages;
        std::vector<std::byte> GetWave(const std::string& package) const;

        BankSound m_record = {};
        Samples m_samples;
        std::map<std::string, Samples> m_translations;
        std::multimap<std::uint32_t, std::string> m_markers;
    };

    // Its actions run in their order. Fades are in milliseconds.
    class EventData
    {
    public:
        EventData& Play(SoundId soundOrChoice, std::uint32_t fade = 0);
        EventData& Stop(SoundId soundOrBus, std::uint32_t fade = 0); // on the event's own object
        EventData& StopEverywhere(SoundId soundOrBus, std::uint32_t fade = 0);
        EventData& Pause(SoundId bus);
        EventData& Resume(SoundId bus);
        EventData& Mute(SoundId bus);
        EventData& Unmute(SoundId bus);
        EventData& SetState(SoundId group, SoundId state);

    private:
        friend SoundBank;
        EventData& Add(const BankAction& action);

        std::vector<BankAction> m_actions;
    };

    class DialogueData
    {
    public:
        DialogueData& Path(const std::vector<SoundId>& arguments, SoundId soundOrChoice);

    private:
        friend SoundBank;
        DialogueData(SoundBank& bank, AkUniqueID id) : m_bank(bank), m_id(id) {}

        SoundBank& m_bank;
        AkUniqueID m_id;
    };

    struct Row
    {
        SoundId m_key;
        SoundId m_target;
    };

    explicit SoundBank(SoundId id) : m_id(id.m_id) {}

    BusData& Bus(SoundId id, SoundId parent = Any);
    SoundData& Sound(SoundId id, SoundId bus, Samples samples);
    EventData& Event(SoundId id);
    // A sound, and an event of the same name that plays it.
    SoundData& EventSound(SoundId id, SoundId bus, Samples samples);

    void Random(SoundId id, const std::vector<SoundId>& targets);
    void Switch(SoundId id, SoundId group, const std::vector<Row>& rows);
    void State(SoundId id, SoundId group, const std::vector<Row>& rows);
    DialogueData Dialogue(SoundId event);

    AkUniqueID GetId() const { return m_id; }
    std::vector<std::byte> GetBytes() const;
    // As files of their own, the bank and its streams; the game finds them when no package has them.
    bool SaveLoose(const std::string& gameFolder) const;

private:
    friend class SoundPackages;
    struct ChoiceData
    {
        ChoiceKind m_kind;
        std::uint32_t m_group;
        std::vector<Row> m_rows;
    };

    AkUniqueID m_id;
    std::map<AkUniqueID, BusData> m_buses;
    std::map<AkUniqueID, SoundData> m_sounds;
    std::map<AkUniqueID, ChoiceData> m_choices;
    std::map<AkUniqueID, EventData> m_events;
};

class SoundPackages
{
public:
    SoundBank& Bank(SoundId id);
    // What that sound plays, in whichever bank and language; all else about it stays. False when there is
    // none.
    bool ReplaceSamples(SoundId sound, const Samples& samples);

    // The banks, the streams, and the speech of each language. False when a file cannot be written, and for a
    // stream with the id of a bank, which the game would take for that bank.
    bool Save(const std::string& gameFolder) const;

private:
    std::map<AkUniqueID, SoundBank> m_banks;
};

// Into the folder of the sound files.
bool SaveSoundFile(const std::string& gameFolder, const std::string& name,
                   const std::vector<std::byte>& bytes);
