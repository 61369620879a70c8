#pragma once

#include "GameDB/GameDB.h"

#include <cstdint>

// A word in brackets that texts contain and that stands for another text.
struct BmpFontToken
{
    const wchar_t* m_pText; // from a string table, or null
    const char* m_pLiteral; // used without a text; its owner keeps it
};

// The fonts and the texts of the current language.
class BmpFontMgr
{
public:
    static void Init();
    static void Shutdown();

    // The text for keyboard and mouse or for a pad, whichever is in use. Null for an unknown id.
    static const wchar_t* GetText(std::uint32_t id);
    static const wchar_t* GetTextByName(const char* idName, std::uint32_t id);

    // A token's hash is that of its name with the brackets.
    static BmpFontToken* FindToken(std::uint32_t hash);
    static BmpFontToken* FindOrAddToken(std::uint32_t hash);

    static void OnFontLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnFontUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnButtonImagesLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnButtonImagesUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnStringTableLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnStringTableUnload(GDBResType type, const char* name, void* data, int heap);
};
