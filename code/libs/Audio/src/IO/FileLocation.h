#pragma once

#include "SoundEngine/StreamMgr.h"

// Where loose sound files lie: those of one language in its folder, named by their id.
class CAkFileLocationBase
{
public:
    static constexpr int MaxPath = 260; // with the terminator
    using Path = wchar_t[MaxPath];

    void SetLanguageFolder(const wchar_t* folder);
    const wchar_t* GetLanguageFolder() const { return m_languageFolder; }

    // False when the path would be too long; for an id also without the flags of one of the engine's files.
    bool GetFullFilePath(const wchar_t* name, const AkFileSystemFlags* flags, Path& out) const;
    bool GetFullFilePath(AkFileID id, const AkFileSystemFlags* flags, Path& out) const;

private:
    Path m_languageFolder = L"";
};
