/*
 * Keeps settings as pairs of key and text, read from a text file and written back to it. Init must
 * come first, since it makes the tables and copies the path that Read and Write use. Parse gives a
 * line's key an index in s_keys and stores the value under the same index in s_values; the getters
 * go the same way back through FindText. Changes stay in memory until Write.
 */
#include "GameSys/EngConfigMgr.h"

#include "Base/HashDict.h"
#include "Base/Names.h"
#include "Base/Utils.h"
#include "Base/Windows.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace
{
constexpr std::size_t MaxFileSize = 64 << 10;

struct Value
{
    char m_text[128];
};

NameTable s_keys;         // in lower case; the last of several equal ones is found
HashDict<Value> s_values; // by the key's index
wchar_t* s_path;

// The key is lowered in a copy, as the table holds lower case and _strlwr writes in place. A key
// with an empty value counts as absent.
const char* FindText(const char* key)
{
    char name[128];
    CopyText(name, key);
    const int index = s_keys.Find(_strlwr(name));
    const Value* value = index < 0 ? nullptr : s_values.Find(index, index);
    return value && value->m_text[0] ? value->m_text : nullptr;
}

void Parse(char* text)
{
    for (char* line = strtok(text, "\n\r"); line; line = strtok(nullptr, "\n\r"))
    {
        // "Quality 2" gives the key "quality" and the value "2". The value runs to the end of the
        // line, so it may hold spaces. Lines with a single word or a leading # are skipped, so the
        // next Write leaves them out.
        char key[128];
        Value value;
        if (sscanf(line, "%127s %127[^\n]", key, value.m_text) != 2 || key[0] == '#')
            continue;
        const int index = s_keys.Insert(_strlwr(key), s_keys.GetNextFreeIndex());
        *s_values.FindOrAdd(index, index) = value;
    }
}
}

void EngConfigMgr::Init(const wchar_t* path)
{
    s_keys.Init("EngConfigMgr:ParamStringTable", HEAP_MAIN, 128, 128, 1024, 1024);
    s_values.Init("EngConfigMgr:ValueDictionary", HEAP_MAIN, 128);
    const std::size_t size = (wcslen(path) + 1) * sizeof *path;
    s_path = static_cast<wchar_t*>(MemMgr::AllocChecked(size, "EngConfig", HEAP_MAIN));
    memcpy(s_path, path, size);
}

void EngConfigMgr::Shutdown()
{
    MemMgr::Free(s_path, HEAP_MAIN);
    s_keys.Free();
    s_values.Clear();
}

bool EngConfigMgr::Read()
{
    // One byte more than the read may fill, for the terminator that Parse needs.
    char* text = static_cast<char*>(MemMgr::AllocChecked(MaxFileSize + 1, "EngConfigParameters", HEAP_MAIN));
    std::size_t size = MaxFileSize;
    const FileReadResult result = ReadUserFile(s_path, text, &size);
    if (result == FileReadResult::Read)
    {
        text[size] = '\0';
        Parse(text);
    }
    MemMgr::Free(text, HEAP_MAIN);
    return result != FileReadResult::Missing;
}

bool EngConfigMgr::Write()
{
    FILE* file = _wfopen(s_path, L"wb");
    if (!file)
        return false;
    bool isWritten = true;
    for (int i = 0; i < s_keys.GetNextFreeIndex(); ++i)
        if (const Value* value = s_values.Find(i, i))
            isWritten = isWritten && fprintf(file, "%s\t%s\n", s_keys.GetText(i), value->m_text) > 0;
    // fclose writes out what is still buffered, so its failure counts too.
    return fclose(file) == 0 && isWritten;
}

bool EngConfigMgr::GetInt(int* out, const char* key)
{
    const char* text = FindText(key);
    if (!text)
        return false;
    char* end;
    // "12abc" gives 12; text that starts with no number leaves end at its beginning and *out
    // untouched.
    const long value = strtol(text, &end, 10);
    if (end == text)
        return false;
    *out = value;
    return true;
}

bool EngConfigMgr::GetResolutionIdx(int* out)
{
    return GetInt(out, "resolutionIdx");
}

bool EngConfigMgr::GetResolution(int* width, int* height)
{
    const char* text = FindText("resolution");
    float w;
    float h;
    // NaN fails these comparisons, and whatever passes fits an int. "1920.5 1080" gives 1920 and
    // 1080.
    const auto isSize = [](float value) { return value >= 0 && value <= 0xFFFF; };
    if (!text || sscanf(text, "%f %f", &w, &h) != 2 || !isSize(w) || !isSize(h))
        return false;
    *width = static_cast<int>(w);
    *height = static_cast<int>(h);
    return true;
}

bool EngConfigMgr::GetMSAA(const char** out)
{
    const char* text = FindText("MSAA");
    if (!text)
        return false;
    *out = text;
    return true;
}

bool EngConfigMgr::SetInt(const char* key, int value)
{
    char name[128];
    CopyText(name, key);
    const int index = s_keys.FindOrAdd(_strlwr(name));
    if (index < 0)
        return false;
    Value* stored = s_values.FindOrAdd(index, index);
    snprintf(stored->m_text, sizeof stored->m_text, "%d", value);
    return true;
}

void EngConfigMgr::NormaliseQuality()
{
    constexpr struct
    {
        const char* m_pKey;
        int m_highest;
    } settings[] = { { "quality", 2 }, { "shadows", 1 }, { "lab", 1 } };
    for (const auto& setting : settings)
    {
        // A quality of 7 becomes 2 and -1 becomes 0; a setting that is absent or not a number is
        // left as it is.
        int value;
        if (GetInt(&value, setting.m_pKey))
            SetInt(setting.m_pKey, std::clamp(value, 0, setting.m_highest));
    }
}
