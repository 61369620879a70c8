/*
 * Keeps the player's progress in memory as a working set, with a second set for the progress
 * behind a challenge, and converts it to and from the save file's layout. The Cache functions copy
 * live data into the working set and, if asked, have WriteSet pack it into SaveFile's image and
 * request a write. Loading takes two steps: ReadSaveFile checks the file and fills the working
 * set, then RestoreFromSave applies that set to the game. Init allocates the sets, and Update must
 * be called regularly for writes to advance.
 */
#include "LevelMgr/SaveMgr.h"

#include "Base/Utils.h"
#include "Base/Windows.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/Language.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "SaveFile.h"

#include <cstring>
#include <cwchar>
#include <shlobj.h>

namespace
{
// What a save file holds. The header's lengths tell how much of each part is there.
struct SaveSet
{
    SaveFileContent m_header;
    std::byte m_persistentData[SaveFile::MaxPartSize];
    std::byte m_scoreboards[ChallengeMgr::ScoreboardSize];
    GameSettings m_settings;
};

// From Init to Shutdown.
struct SaveData
{
    SaveSet m_working;
    SaveSet m_cached; // the progress behind a challenge
    bool m_valid;     // the working set holds something
};
SaveData* s_data;

// The settings as they were last cached or restored.
GameSettings s_savedSettings;
bool s_declined;

// Packs the parts one right after another, so each offset follows from the lengths before it: with
// 100 bytes of persistent data the scoreboards start at 4 + 824 + 100 = 928.
void WriteSet(const SaveSet& set)
{
    if (s_declined)
        return;
    std::byte* at = SaveFile::GetImage() + SaveFile::HeaderOffset;
    const auto append = [&](const void* part, std::size_t size)
    {
        memcpy(at, part, size);
        at += size;
    };
    append(&set.m_header, sizeof set.m_header);
    append(set.m_persistentData, set.m_header.m_persistentLength);
    append(set.m_scoreboards, set.m_header.m_challengeLength);
    append(&set.m_settings, set.m_header.m_settingsLength);
    SaveFile::RequestWrite(at - SaveFile::GetImage());
}

void WriteWorkingSet()
{
    if (!MissionMgr::IsChallengeMode())
        WriteSet(s_data->m_working);
}

bool LoadPersistentData()
{
    const SaveSet& set = s_data->m_working;
    return PersistentDataMgr::LoadChunks(set.m_persistentData, set.m_header.m_chunkCount,
                                         set.m_header.m_persistentLength);
}
}

// The folder comes out with a closing backslash, which the loop below relies on to create the last
// part too. Its name holds the localized title, so the path changes with the language.
bool SaveMgr::MakeSavePath(const wchar_t* fileName, wchar_t* outFolder, wchar_t* outPath)
{
    wchar_t appData[MAX_PATH];
    const wchar_t* title = GetLocalizedTitle(GetCurrentLanguage());
    if (!title ||
        SHGetFolderPathW(nullptr, CSIDL_LOCAL_APPDATA | CSIDL_FLAG_CREATE, nullptr, 0, appData) != S_OK)
        return false;
    // swprintf returns a negative number when the text does not fit.
    const auto fits = [](int length) { return length >= 0 && length < static_cast<int>(MaxSavePath); };
    if (!fits(swprintf(outFolder, MaxSavePath, L"%ls\\" PRODUCT_STUDIO "\\%ls\\", appData, title)) ||
        !fits(swprintf(outPath, MaxSavePath, L"%ls%ls", outFolder, fileName)))
        return false;

    for (wchar_t* separator = outFolder; (separator = wcschr(separator + 1, L'\\'));)
    {
        *separator = L'\0';
        CreateDirectoryW(outFolder, nullptr);
        *separator = L'\\';
    }
    return true;
}

void SaveMgr::Init()
{
    SaveFile::Init();
    s_data = static_cast<SaveData*>(MemMgr::AllocChecked(sizeof(SaveData), "SaveMgr:m_pData", HEAP_MAIN));
    memset(static_cast<void*>(s_data), 0, sizeof *s_data);
    // The version stays 0 from the memset, so both headers pass Check.
    s_data->m_working.m_header.m_magic = s_data->m_cached.m_header.m_magic = SaveFileContent::Magic;
    s_declined = false;
}

void SaveMgr::Update()
{
    if (s_data)
        SaveFile::Update();
}

void SaveMgr::Shutdown()
{
    if (!s_data)
        return;
    SaveFile::Shutdown();
    MemMgr::Free(s_data, HEAP_MAIN);
    s_data = nullptr;
}

bool SaveMgr::IsBusy()
{
    return s_data && SaveFile::IsBusy();
}

void SaveMgr::Finish()
{
    if (s_data)
        SaveFile::Finish();
}

void SaveMgr::CachePersistentData(bool write)
{
    // Outside a mission the live data is another game's, or none's: it must not go under the saved one's
    // name.
    const char* const mission = LevelMgr::GetActiveMissionDataName();
    if (!s_data || (!mission && HasSave()))
        return;
    // Measured before the header changes, so data that is too large leaves the working set as it
    // was.
    const std::uint32_t size = PersistentDataMgr::GetSaveSize();
    if (size > SaveFile::MaxPartSize)
    {
        LogHook("The missions' %u bytes of persistent data do not fit the save file\n", size);
        SaveFile::s_off = true; // the last good save stays, and the player is told
        return;
    }
    SaveFileContent& header = s_data->m_working.m_header;
    header.m_persistentLength = size;
    header.m_chunkCount = PersistentDataMgr::GetChunkCount();
    if (mission)
    {
        // Keeps what follows the last slash: "missions/day/fight" becomes "fight".
        const char* slash = strrchr(mission, '/');
        CopyText(header.m_mission, slash ? slash + 1 : mission);
        CopyText(header.m_location, LevelMgr::GetLocationName());
    }
    CopyText(header.m_storyNode, MissionMgr::GetCurrentStoryName().GetText());
    for (int i = 0; i < 3; ++i)
        header.m_missionCompletion[i] = MissionMgr::IsSubMissionComplete(i);
    PersistentDataMgr::SaveChunks(s_data->m_working.m_persistentData);
    if (write)
        WriteWorkingSet();
}

void SaveMgr::CacheCSTData(bool write)
{
    if (!s_data)
        return;
    s_data->m_working.m_header.m_challengeLength = ChallengeMgr::ScoreboardSize;
    memcpy(s_data->m_working.m_scoreboards, ChallengeMgr::GetScoreboards(), ChallengeMgr::ScoreboardSize);
    if (write)
        WriteWorkingSet();
}

void SaveMgr::CacheSettingsData(bool write)
{
    if (!s_data)
        return;
    CopySettings();
    if (!write)
        return;
    if (MissionMgr::IsChallengeMode())
    {
        // A challenge's own progress is not kept, but the player's choices are.
        s_data->m_cached.m_settings = g_gameSettings;
        s_data->m_cached.m_header.m_settingsLength = sizeof(GameSettings);
        WriteSet(s_data->m_cached);
    }
    else
        WriteWorkingSet();
}

void SaveMgr::PrimeCaches()
{
    if (!s_data)
        return;
    CacheCSTData(false);
    CachePersistentData(false);
    CopySettings();
    // Set last: while it is false, HasSave is false too, and CachePersistentData takes the live
    // data even outside a mission.
    s_data->m_valid = true;
}

void SaveMgr::CopySettings()
{
    if (!s_data)
        return;
    s_data->m_working.m_settings = g_gameSettings;
    s_data->m_working.m_header.m_settingsLength = sizeof(GameSettings);
    s_savedSettings = g_gameSettings;
}

const GameSettings& SaveMgr::GetSavedSettings()
{
    return s_savedSettings;
}

void SaveMgr::SnapshotCache()
{
    if (s_data)
        s_data->m_cached = s_data->m_working;
}

// Brings back the state SnapshotCache put aside. Only the persistent data goes on to the game;
// scoreboards and settings return to the working set alone.
bool SaveMgr::RestoreFromCache()
{
    if (!s_data)
        return false;
    s_data->m_working = s_data->m_cached;
    PersistentDataMgr::Reset();
    PersistentDataMgr::Init();
    return LoadPersistentData();
}

// Fills the working set from the file without touching the game's live data. The checks come
// before the first copy into the set, so a refused file leaves it as it was.
bool SaveMgr::ReadSaveFile()
{
    std::size_t size;
    if (!s_data || s_declined || !SaveFile::Read(&size))
        return false;
    const std::byte* at = SaveFile::GetImage() + SaveFile::HeaderOffset;
    const std::byte* end = SaveFile::GetImage() + size;
    SaveFileContent header;
    memcpy(&header, at, sizeof header);
    if (!header.Check())
        return false; // another version's
    if (!header.m_mission[0] && HasSave())
        return false; // only options: this run has come further
    at += sizeof header;

    SaveSet& set = s_data->m_working;
    const struct
    {
        std::uint32_t m_length;
        std::size_t m_capacity;
        void* m_pOut;
    } parts[] = {
        { header.m_persistentLength, sizeof set.m_persistentData, set.m_persistentData },
        { header.m_challengeLength, sizeof set.m_scoreboards, set.m_scoreboards },
        { header.m_settingsLength, sizeof set.m_settings, &set.m_settings },
    };
    std::size_t length = 0;
    bool fits = true;
    for (const auto& part : parts)
    {
        fits = fits && part.m_length <= part.m_capacity;
        length += part.m_length;
    }
    // The order matters: the chunks are inspected only once the lengths are known to lie within
    // the file. Padding may follow, so the sum can be less than what is left.
    if (!fits || length > static_cast<std::size_t>(end - at) ||
        !PersistentDataMgr::AreChunksSound(at, header.m_chunkCount, header.m_persistentLength))
    {
        SaveFile::s_damaged = true;
        return false;
    }
    // A part of length 0 leaves the old bytes of the working set in place.
    for (const auto& part : parts)
    {
        memcpy(part.m_pOut, at, part.m_length);
        at += part.m_length;
    }
    // All three fields have 256 characters, so one size serves; the last is forced to 0 because
    // the file need not end its texts.
    for (char* text : { header.m_mission, header.m_location, header.m_storyNode })
        text[sizeof header.m_mission - 1] = '\0';
    set.m_header = header;
    s_data->m_valid = true;
    return true;
}

bool SaveMgr::RestoreFromSave()
{
    if (!s_data || !s_data->m_valid || !s_data->m_working.m_header.Check())
        return false;
    const SaveSet& set = s_data->m_working;
    bool restored = LoadPersistentData();
    // Scoreboards of another size are skipped and make the result false, but the settings below
    // are applied all the same.
    if (set.m_header.m_challengeLength == ChallengeMgr::ScoreboardSize)
        memcpy(ChallengeMgr::GetScoreboards(), set.m_scoreboards, ChallengeMgr::ScoreboardSize);
    else
        restored = false;

    // A shorter length overwrites only the front of the settings, and the rest keeps its current
    // values. Repair then runs before anything is kept or applied.
    memcpy(&g_gameSettings, &set.m_settings, set.m_header.m_settingsLength);
    g_gameSettings.Repair();
    s_savedSettings = g_gameSettings;
    g_gameSettings.Apply();
    return restored;
}

bool SaveMgr::HasSave()
{
    return s_data && s_data->m_valid && s_data->m_working.m_header.m_mission[0];
}

const char* SaveMgr::GetSavedLocation()
{
    return s_data ? s_data->m_working.m_header.m_location : "";
}

const char* SaveMgr::GetSavedMission()
{
    return s_data ? s_data->m_working.m_header.m_mission : "";
}

bool SaveMgr::IsSaveOff()
{
    return s_data && SaveFile::s_off;
}

void SaveMgr::ClearSaveOff()
{
    SaveFile::s_off = false;
}

bool SaveMgr::IsSaveDamaged()
{
    return s_data && SaveFile::s_damaged;
}

void SaveMgr::ClearSaveDamaged()
{
    SaveFile::s_damaged = false;
}

// Stops both ReadSaveFile and WriteSet until the next Init; the caches are still filled.
void SaveMgr::DeclineSaving()
{
    s_declined = true;
}
