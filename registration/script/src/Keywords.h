#pragma once

#include "registration/controls/GVRegPage.h"
#include "registration/fields/GVStrStream.h"

#include <map>
#include <string>
#include <string_view>

class RegWind;

// The keywords of page scripts, by what they work on. Each reads its operands from the stream. Those that
// work on the script itself are PageScriptBuilder's.

// Definitions and defaults for later lines.
using DefinitionKeyword = void (*)(GVStrStream& stream);
extern const std::map<std::wstring_view, DefinitionKeyword> g_definitionKeywords;

// Fields and settings of the registration.
using WizardKeyword = void (*)(GVStrStream& stream, RegWind& wizard);
extern const std::map<std::wstring_view, WizardKeyword> g_fieldKeywords;
extern const std::map<std::wstring_view, WizardKeyword> g_settingKeywords;

// Controls, and what is said about pages and controls. The result is null when nothing was created.
struct PageKeyword
{
    GVWind* (*m_pfnExecute)(GVStrStream& stream, GVWind& parent);
    bool m_hasFont = false; // the new control takes the script's current font
};
extern const std::map<std::wstring_view, PageKeyword> g_pageKeywords;

// The page that the object is or stands on; null for the wizard window.
GVRegPage* FindPageOf(GVWind& object);

// The rest of the line after blanks.
std::wstring ReadScriptRest(GVStrStream& stream);

// Up to 1023 characters.
std::wstring ReadIniValue(const std::wstring& file, const std::wstring& section, const std::wstring& key,
                          const std::wstring& defaultValue);
