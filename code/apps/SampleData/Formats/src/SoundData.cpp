/*
 * Describes sound banks in memory and saves them as game files. Calls on SoundBank fill tables of
 * buses, sounds, choices and events, and the returned objects refine single entries. GetBytes
 * flattens the tables into one block with offsets and counts. Samples of sounds that are not
 * streamed go into that block, while streamed ones are saved apart: as loose files by SaveLoose or
 * inside packages by SoundPackages::Save.
 */
#include "SampleData/Formats/SoundData.h"

#include "SampleData/Formats/DataBlock.h"
#include "SampleData/Formats/SoundPackage.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

using BusData = SoundBank::BusData;
using SoundData = SoundBank::SoundData;
using EventData = SoundBank::EventData;

namespace
{
template<class Container>
std::uint32_t Count(const Container& container)
{
    return static_cast<std::uint32_t>(container.size());
}

template<class Record>
BankTable AddTable(DataBlock& bank, const std::vector<Record>& records)
{
    // The offset is where the copy begins in the bank, so the header can point to the table.
    return { bank.AddCopy(records).m_offset, Count(records) };
}
}

BusData& BusData::Volume(SoundId parameter, float full)
{
    m_record.m_volume = { parameter.m_id, full };
    return *this;
}

BusData& BusData::Meter(SoundId parameter)
{
    m_record.m_meterParameter = parameter.m_id;
    return *this;
}

BusData& BusData::Motion()
{
    m_record.m_isMotion = true;
    return *this;
}

SoundData& SoundData::Gain(float gain)
{
    m_record.m_gain = gain;
    return *this;
}

SoundData& SoundData::Range(float metres)
{
    m_record.m_range = metres;
    return *this;
}

SoundData& SoundData::Loop()
{
    m_record.m_flags |= SOUND_LOOPS;
    return *this;
}

SoundData& SoundData::Streamed()
{
    m_record.m_flags |= SOUND_STREAMED;
    return *this;
}

SoundData& SoundData::Spoken()
{
    // A spoken sound must also be streamed: its samples differ by language, and Save passes over
    // sounds without the streamed flag before it looks at languages.
    m_record.m_flags |= SOUND_LANGUAGE_SPECIFIC;
    return Streamed();
}

SoundData& SoundData::In(const std::string& package, Samples samples)
{
    // A second call for the same package replaces the samples given before.
    m_translations[package] = std::move(samples);
    return Spoken();
}

SoundData& SoundData::Volume(SoundId parameter, float full)
{
    m_record.m_volume = { parameter.m_id, full };
    return *this;
}

SoundData& SoundData::Pitch(SoundId parameter)
{
    m_record.m_pitchParameter = parameter.m_id;
    return *this;
}

SoundData& SoundData::Marker(std::uint32_t milliseconds, const std::string& label)
{
    m_markers.emplace(milliseconds, label);
    return *this;
}

std::vector<std::byte> SoundData::GetWave(const std::string& package) const
{
    const auto translation = m_translations.find(package);
    // A package without a translation gets the sound's own samples.
    return (translation == m_translations.end() ? m_samples : translation->second).ToWave();
}

EventData& EventData::Add(const BankAction& action)
{
    // Actions are kept in the order of the calls, and GetBytes writes them in that order.
    m_actions.push_back(action);
    return *this;
}

EventData& EventData::Play(SoundId soundOrChoice, std::uint32_t fade)
{
    return Add({ ActionKind::Play, soundOrChoice.m_id, fade });
}

EventData& EventData::Stop(SoundId soundOrBus, std::uint32_t fade)
{
    return Add({ ActionKind::Stop, soundOrBus.m_id, fade });
}

EventData& EventData::StopEverywhere(SoundId soundOrBus, std::uint32_t fade)
{
    // Differs from Stop in the last field alone, which is set to true here.
    return Add({ ActionKind::Stop, soundOrBus.m_id, fade, true });
}

EventData& EventData::Pause(SoundId bus)
{
    return Add({ ActionKind::Pause, bus.m_id });
}

EventData& EventData::Resume(SoundId bus)
{
    return Add({ ActionKind::Resume, bus.m_id });
}

EventData& EventData::Mute(SoundId bus)
{
    return Add({ ActionKind::Mute, bus.m_id });
}

EventData& EventData::Unmute(SoundId bus)
{
    return Add({ ActionKind::Unmute, bus.m_id });
}

EventData& EventData::SetState(SoundId group, SoundId state)
{
    // The field that holds the fade time for Play and Stop carries the id of the state here.
    return Add({ ActionKind::SetState, group.m_id, state.m_id });
}

// One choice for each argument. Those below the first are named after the way to them.
SoundBank::DialogueData& SoundBank::DialogueData::Path(const std::vector<SoundId>& arguments,
                                                       SoundId soundOrChoice)
{
    // Walks down from the event's own id. For the arguments a and b, the event's choice gets a row
    // from a to the node "id/a", and that node gets a row from b to the target. An empty list adds
    // nothing.
    AkUniqueID node = m_id;
    for (std::uint32_t i = 0; i < arguments.size(); ++i)
    {
        // emplace leaves an existing node as it is, so paths with the same beginning share their
        // nodes. The group field holds the position of the argument to be tested.
        std::vector<Row>& rows =
            m_bank.m_choices.emplace(node, ChoiceData{ ChoiceKind::Argument, i }).first->second.m_rows;
        const AkUniqueID key = arguments[i].m_id;
        // The name is built from the node's id and the key, so the same way down leads to the same
        // id on each call.
        const SoundId next = i + 1 == arguments.size()
                                 ? soundOrChoice
                                 : SoundId(std::to_string(node) + "/" + std::to_string(key));
        // The first row for a key stays. Repeating a path with another target does not change
        // where it leads.
        if (std::ranges::none_of(rows, [&](const Row& row) { return row.m_key.m_id == key; }))
            rows.push_back({ key, next });
        node = next.m_id;
    }
    return *this;
}

BusData& SoundBank::Bus(SoundId id, SoundId parent)
{
    // Makes the bus on first use and returns the same one later. A parent with id 0 leaves the
    // parent set before, so a bus can be fetched again just to change it.
    BusData& bus = m_buses[id.m_id];
    bus.m_record.m_id = id.m_id;
    if (parent.m_id != 0)
        bus.m_record.m_parent = parent.m_id;
    return bus;
}

SoundData& SoundBank::Sound(SoundId id, SoundId bus, Samples samples)
{
    // Starts afresh: a second call with the same id drops the earlier markers, flags and
    // translations.
    SoundData& sound = m_sounds[id.m_id] = {};
    sound.m_record = { .m_id = id.m_id, .m_bus = bus.m_id, .m_gain = 1 };
    sound.m_samples = std::move(samples);
    return sound;
}

EventData& SoundBank::Event(SoundId id)
{
    // Unlike Sound, this keeps an existing entry, so further calls add actions to the same event.
    return m_events[id.m_id];
}

SoundData& SoundBank::EventSound(SoundId id, SoundId bus, Samples samples)
{
    // The event and the sound share one id. Calling this twice replaces the sound but gives the
    // event a second Play action.
    Event(id).Play(id);
    return Sound(id, bus, std::move(samples));
}

void SoundBank::Random(SoundId id, const std::vector<SoundId>& targets)
{
    // Replaces an earlier choice of this id. The rows all get the same key, so nothing but the
    // target tells them apart.
    ChoiceData& choice = m_choices[id.m_id] = { ChoiceKind::Random };
    for (const SoundId target : targets)
        choice.m_rows.push_back({ Any, target });
}

void SoundBank::Switch(SoundId id, SoundId group, const std::vector<Row>& rows)
{
    m_choices[id.m_id] = { ChoiceKind::Switch, group.m_id, rows };
}

void SoundBank::State(SoundId id, SoundId group, const std::vector<Row>& rows)
{
    m_choices[id.m_id] = { ChoiceKind::State, group.m_id, rows };
}

SoundBank::DialogueData SoundBank::Dialogue(SoundId event)
{
    return { *this, event.m_id };
}

// Works in two passes over the sounds. The first builds the records, whose sizes fix the table
// offsets; the second adds labels and samples behind the tables and enters their offsets in the
// records already written.
std::vector<std::byte> SoundBank::GetBytes() const
{
    std::vector<BankBus> buses;
    for (const auto& [id, bus] : m_buses)
        buses.push_back(bus.m_record);

    std::vector<BankSound> sounds;
    std::vector<BankMarker> markers;
    for (const auto& [id, sound] : m_sounds)
    {
        sounds.push_back(sound.m_record);
        // The count before this sound's markers are added is the index of its first one. Two
        // sounds with 2 and 3 markers get the first indices 0 and 2.
        sounds.back().m_firstMarker = Count(markers);
        sounds.back().m_markerCount = Count(sound.m_markers);
        for (const auto& [position, label] : sound.m_markers)
            markers.push_back({ position });
    }

    std::vector<BankChoice> choices;
    std::vector<BankRow> rows;
    for (const auto& [id, choice] : m_choices)
    {
        // Count(rows) is read before the rows of this choice are added, so it is the index of the
        // first of them.
        choices.push_back({ id, choice.m_kind, choice.m_group, Count(rows), Count(choice.m_rows) });
        for (const Row& row : choice.m_rows)
            rows.push_back({ row.m_key.m_id, row.m_target.m_id });
    }

    std::vector<BankEvent> events;
    std::vector<BankAction> actions;
    for (const auto& [id, event] : m_events)
    {
        events.push_back({ id, Count(actions), Count(event.m_actions) });
        actions.insert(actions.end(), event.m_actions.begin(), event.m_actions.end());
    }

    DataBlock bank;
    // The header takes its place at the front now and is filled in later, once the offsets of the
    // tables are known.
    const Place<BankHeader> headerPlace = bank.Add<BankHeader>();
    // Values in braces are evaluated from left to right, so the tables lie in the bank in the
    // order written here.
    const BankHeader header = { BankHeader::Tag,        BankHeader::Version,     AddTable(bank, buses),
                                AddTable(bank, sounds), AddTable(bank, markers), AddTable(bank, choices),
                                AddTable(bank, rows),   AddTable(bank, events),  AddTable(bank, actions) };
    bank[headerPlace] = header;

    // These two places move through the tables in step with the loop, which works because m_sounds
    // is walked in the same order as when the records were made.
    Place<BankSound> record = { header.m_sounds.m_offset };
    Place<BankMarker> marker = { header.m_markers.m_offset };
    for (const auto& [id, sound] : m_sounds)
    {
        for (const auto& [position, label] : sound.m_markers)
        {
            // The text is added before the marker is looked up, so the lookup still holds if the
            // block moved while growing.
            const std::uint32_t offset = bank.AddText(label).m_offset;
            bank[marker].m_labelOffset = offset;
            marker = marker + 1;
        }
        if (!(sound.m_record.m_flags & SOUND_STREAMED))
        {
            const std::vector<std::byte> wave = sound.m_samples.ToWave();
            bank.Align(4);
            const std::uint32_t offset = bank.AddCopy(wave).m_offset;
            bank[record].m_waveOffset = offset;
            bank[record].m_waveSize = Count(wave);
        }
        // Moves on for streamed sounds too; otherwise the next sound's samples would be entered in
        // the wrong record.
        record = record + 1;
    }
    return bank.GetBytes();
}

bool SoundBank::SaveLoose(const std::string& gameFolder) const
{
    // A failed file does not stop the others. The result is true only if each one was saved.
    bool saved = SaveSoundFile(gameFolder, std::to_string(m_id) + ".bnk", GetBytes());
    for (const auto& [id, sound] : m_sounds)
    {
        const std::string name = std::to_string(id) + ".wav";
        // Tested before the streamed flag, because spoken sounds carry both and need one file in
        // each language's folder. Sounds with neither flag are already inside the bank.
        if (sound.m_record.m_flags & SOUND_LANGUAGE_SPECIFIC)
            for (const SpokenLanguage& language : SpokenLanguages)
                saved &= SaveSoundFile(gameFolder, language.m_pFolder + ("/" + name),
                                       sound.GetWave(language.m_pPackage));
        else if (sound.m_record.m_flags & SOUND_STREAMED)
            saved &= SaveSoundFile(gameFolder, name, sound.m_samples.ToWave());
    }
    return saved;
}

SoundBank& SoundPackages::Bank(SoundId id)
{
    // Makes the bank on first use; later calls with the id return the same one.
    return m_banks.emplace(id.m_id, id).first->second;
}

// Changes the sound in each bank that holds it and returns false if none does. The flags stay, so
// a spoken sound is still saved for each language.
bool SoundPackages::ReplaceSamples(SoundId sound, const Samples& samples)
{
    bool isFound = false;
    for (auto& [bankId, bank] : m_banks)
        if (const auto entry = bank.m_sounds.find(sound.m_id); entry != bank.m_sounds.end())
        {
            entry->second.m_samples = samples;
            // Without this, GetWave would go on preferring the old translations to the new
            // samples.
            entry->second.m_translations.clear();
            isFound = true;
        }
    return isFound;
}

bool SoundPackages::Save(const std::string& gameFolder) const
{
    // These two are written even when they hold nothing. The package of a language comes into
    // being with its first spoken sound.
    std::map<std::string, SoundPackage> packages = { { "Data", {} }, { "Streamed", {} } };
    for (const auto& [bankId, bank] : m_banks)
    {
        packages["Data"].AddBank(bankId, bank.GetBytes());
        for (const auto& [id, sound] : bank.m_sounds)
        {
            if (!(sound.m_record.m_flags & SOUND_STREAMED))
                continue;
            // A streamed sound may not have the id of a bank. The check comes before the first
            // file is written, so a clash leaves the folder untouched.
            if (m_banks.contains(id))
                return false;
            if (!(sound.m_record.m_flags & SOUND_LANGUAGE_SPECIFIC))
                packages["Streamed"].AddStream(id, sound.m_samples.ToWave());
            else
                for (const SpokenLanguage& language : SpokenLanguages)
                    packages[language.m_pPackage].AddStream(id, sound.GetWave(language.m_pPackage),
                                                            language.m_pFolder);
        }
    }
    // all_of stops at the first package that cannot be saved, and those after it are not written.
    // The "Data" package becomes QV2_Data.pck.
    return std::ranges::all_of(
        packages, [&](const auto& package)
        { return SaveSoundFile(gameFolder, "QV2_" + package.first + ".pck", package.second.GetBytes()); });
}

bool SaveSoundFile(const std::string& gameFolder, const std::string& name,
                   const std::vector<std::byte>& bytes)
{
    const std::filesystem::path path = std::filesystem::path(gameFolder) / SoundFolder / name;
    std::error_code ignored;
    // The name may contain a language folder, so the parent of the whole path is created. An error
    // here needs no check, since opening the file then fails and the result is false.
    std::filesystem::create_directories(path.parent_path(), ignored);
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Flushing first brings out errors that buffering would hide, such as a full disk.
    return file.flush().good();
}
