#pragma once

#include <cstddef>

struct GameSettings;

constexpr std::size_t MaxSavePath = 260; // wide characters, with the NUL

// The player's progress, in one file of the user's folder. The file is written while the game goes on. Main
// thread, or the loading thread while it restores a save. After Shutdown every call does nothing and answers
// false.
class SaveMgr
{
public:
    // Makes the folder. False when there is none to be had.
    static bool MakeSavePath(const wchar_t* fileName, wchar_t* outFolder, wchar_t* outPath);

    static void Init();
    static void Update();   // a step of writing; once a frame
    static void Shutdown(); // waits until a save under way is written
    static bool IsBusy();
    static void Finish(); // what was asked for is in the file afterwards

    // Take over one part of the live state and, when asked, write the file.
    static void CachePersistentData(bool write);
    static void CacheCSTData(bool write);
    static void CacheSettingsData(bool write);
    static void PrimeCaches();
    // The settings block as it is now, without writing; also what counts as last saved.
    static void CopySettings();
    static const GameSettings& GetSavedSettings();

    // A challenge plays on a copy, which is taken back afterwards.
    static void SnapshotCache();
    static bool RestoreFromCache();

    static bool ReadSaveFile();
    static bool RestoreFromSave();
    static bool HasSave();
    // Of the file read last; empty without one.
    static const char* GetSavedLocation();
    static const char* GetSavedMission();

    // For the messages to the player.
    static bool IsSaveOff();
    static void ClearSaveOff();
    static bool IsSaveDamaged();
    static void ClearSaveDamaged();
    static void DeclineSaving();
};
