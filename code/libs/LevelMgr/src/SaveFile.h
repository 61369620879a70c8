#pragma once

#include <cstddef>
#include <cstdint>

// The file "auto.sav", all numbers little-endian: the Adler-32 of all that follows it, this header, the
// missions' persistent data, the scoreboards, the settings, and padding up to a whole sector.
struct SaveFileContent
{
    static constexpr std::uint32_t Magic = 9999;

    std::uint32_t m_magic;
    std::uint32_t m_version; // 0
    std::uint32_t m_persistentLength;
    std::uint32_t m_chunkCount;
    std::uint32_t m_reserved1[2];
    char m_mission[256]; // file name of its data
    char m_location[256];
    char m_storyNode[256];
    std::int32_t m_missionCompletion[3];
    std::uint32_t m_reserved2[3];
    std::uint32_t m_challengeLength;
    std::uint32_t m_settingsLength;

    bool Check() const { return m_magic == Magic && m_version == 0; }
};
static_assert(sizeof(SaveFileContent) == 824);
static_assert(offsetof(SaveFileContent, m_mission) == 24);
static_assert(offsetof(SaveFileContent, m_missionCompletion) == 792);
static_assert(offsetof(SaveFileContent, m_challengeLength) == 816);

// Reads the file, and writes it while the game goes on: a new file beside the old one takes its place only
// when it is complete.
class SaveFile
{
public:
    static constexpr std::size_t MaxPartSize = 0x4400;
    static constexpr std::size_t HeaderOffset = 4;
    static constexpr std::size_t MaxSize = HeaderOffset + sizeof(SaveFileContent) + 3 * MaxPartSize;

    static void Init();
    static void Shutdown(); // waits for a write under way
    static void Update();
    static bool IsBusy();

    // Where saves are put together, behind the room for the checksum. What was requested last must be taken
    // before something else may go here: see Finish.
    static std::byte* GetImage();
    static bool RequestWrite(std::size_t size);
    static void Finish();

    // Into the image; `size` is that of the verified file.
    static bool Read(std::size_t* size);

    static bool s_off; // there is no place for saves, or the last one failed
    static bool s_damaged;
};
