/*
 * Builds the path of a loose sound file from its name, or from its id and codec, with the
 * language's folder in front when the flags ask for it.
 */
#include "FileLocation.h"

#include "Base/Utils.h"

#include <cwchar>

namespace
{
constexpr int LongestIdName = 14; // ten digits and the extension

const wchar_t* GetExtension(AkCodecId codec)
{
    switch (codec)
    {
    case AKCODECID_BANK:
        return L"bnk";
    case AKCODECID_XMA:
        return L"xma";
    case AKCODECID_VORBIS:
        return L"ogg";
    default:
        return L"wav";
    }
}
}

void CAkFileLocationBase::SetLanguageFolder(const wchar_t* folder)
{
    WStrCopyN(MaxPath, m_languageFolder, folder);
}

bool CAkFileLocationBase::GetFullFilePath(const wchar_t* name, const AkFileSystemFlags* flags,
                                          Path& out) const
{
    const wchar_t* const folder = flags && flags->m_isLanguageSpecific ? m_languageFolder : L"";
    // Folder and name together may have 259 characters, which leaves one for the terminator. They
    // are joined as they stand, so the folder must end in its own separator.
    if (wcslen(folder) + wcslen(name) >= MaxPath)
        return false;
    WStrCopyN(MaxPath, out, folder);
    WStrCatN(out, MaxPath, name);
    return true;
}

bool CAkFileLocationBase::GetFullFilePath(AkFileID id, const AkFileSystemFlags* flags, Path& out) const
{
    if (!flags || flags->m_company != 0)
        return false;
    wchar_t name[LongestIdName + 1];
    // The highest id gives 4294967295.bnk, exactly 14 characters.
    swprintf(name, LongestIdName + 1, L"%u.%ls", id, GetExtension(flags->m_codec));
    return GetFullFilePath(name, flags, out);
}
