/*
 * Keeps, for each language, the Visual C++ package that serves it. A map is either built in, by
 * ForVC8, or filled by Parse from the text of vcredist_culture_map.xml; both store records of
 * product code, file name and command line by language index. Parse is no general XML reader: it
 * walks the text from left to right, knows a handful of tags and steps over the rest one character
 * at a time. Index 0 takes what names no known language.
 */
#include "installer/VCRedistCultureMap.h"

#include "appkit/Text.h"
#include "installer/Language.h"

#include <algorithm>

// Each language starts with the English package, index 0 included, and the calls below the loop
// replace those that have their own, so the loop has to come first. Only the file name differs:
// set(3, L"de") gives vcredist_x86_de.exe with the same product code and an empty command line.
VCRedistCultureMap VCRedistCultureMap::ForVC8()
{
    VCRedistCultureMap map;
    const auto set = [&](int index, const wchar_t* language)
    {
        map.m_packages32[index] = { L"{A49F249F-0C91-497F-86DF-B2585E8E76B7}",
                                    L"vcredist_x86_" + std::wstring(language) + L".exe", L"" };
    };
    for (int index = 0; index < LanguageCount; ++index)
        if (index != 12) // no language has this index
            set(index, L"en");
    set(2, L"fr");
    set(3, L"de");
    set(4, L"it");
    set(5, L"es");
    set(25, L"es");
    set(14, L"ja");
    set(15, L"ko");
    set(17, L"zh-cn");
    set(18, L"zh-tw");
    return map;
}

// The value of an attribute in an element's text; empty when it is absent or too long.
static std::wstring Attribute(std::string_view element, std::string_view name, size_t maxLength)
{
    // A match counts only behind white space, so a longer attribute name that merely ends in this
    // one is passed over. The element has to begin with its tag, as the character before a match
    // is read.
    size_t start = element.find(name);
    while (start != element.npos && !isspace(static_cast<unsigned char>(element[start - 1])))
        start = element.find(name, start + 1);
    // A place that was not found is handed on as npos, so the one test below catches a missing
    // name and either missing quote.
    const size_t open = start == element.npos ? start : element.find('"', start);
    const size_t close = open == element.npos ? open : element.find('"', open + 1);
    if (close == element.npos || close - open - 1 > maxLength)
        return {};
    return Widen(element.substr(open + 1, close - open - 1), 28591 /* Latin 1: each byte as it is */);
}

static void ReplaceAll(std::wstring& text, std::wstring_view from, std::wstring_view to)
{
    // Going on behind the inserted text keeps it from being searched again. `from` must not be
    // empty.
    for (size_t place = 0; (place = text.find(from, place)) != text.npos; place += to.size())
        text.replace(place, from.size(), to);
}

// Returns an empty text on success and the message otherwise. Records read before an error stay in
// the tables, and what follows "</VCRedistFileNames>" is not read.
std::wstring VCRedistCultureMap::Parse(std::string_view text)
{
    const auto error = [](const wchar_t* what)
    { return L"vcredist_culture_map.xml file content error.  " + std::wstring(what); };
    // Only "<x64" asks for this; a "<Culture" element is taken outside the block too.
    bool isInBlock = false;
    Table* packages = &m_packages32;
    while (!text.empty())
    {
        // What lies behind the next place of `end`; false when there is none.
        const auto skipBehind = [&](std::string_view end)
        {
            const size_t place = text.find(end);
            if (place != text.npos)
                text.remove_prefix(place + end.size());
            return place != text.npos;
        };
        if (text.starts_with("<?"))
        {
            if (!skipBehind("?>"))
                return error(LR"(We have "<?" without "?>".)");
        }
        else if (text.starts_with("<!--"))
        {
            if (!skipBehind("-->"))
                return error(LR"(We have "<!--" without "-->".)");
        }
        else if (text.starts_with("<VCRedistFileNames>"))
        {
            if (text.find("</VCRedistFileNames>") == text.npos)
                return error(LR"(We have "<VCRedistFileNames>" without "</VCRedistFileNames>".)");
            isInBlock = true;
            skipBehind(">");
        }
        else if (text.starts_with("</VCRedistFileNames>"))
            break;
        else if (text.starts_with("<x64"))
        {
            // Without a bracket, find gives npos and substr the whole text, so equal sizes mean
            // that it is missing.
            const std::string_view element = text.substr(0, text.find('>'));
            if (element.size() == text.size())
                return error(LR"(We have "<x64" without a close bracket ">".)");
            if (text.find("</x64>") == text.npos)
                return error(LR"(We have "<x64" without a close element "</x64>".)");
            if (!isInBlock)
                return error(LR"(We have "<x64" outside of "VCRedistFileNames" block.)");
            m_has64Bit = true;
            // Four characters are just enough for "true"; a longer value comes back empty and
            // counts as no.
            m_alsoInstalls32Bit = _wcsicmp(Attribute(element, "AlsoInstall32Bit", 4).c_str(), L"true") == 0;
            packages = &m_packages64;
            skipBehind(">");
        }
        else if (text.starts_with("</x64>"))
        {
            packages = &m_packages32;
            skipBehind(">");
        }
        else if (text.starts_with("<Culture"))
        {
            const std::string_view element = text.substr(0, text.find("/>"));
            if (element.size() == text.size())
                return error(LR"(We have "<Culture" without a close bracket "/>".)");
            const std::wstring prefix = Attribute(element, "Prefix", 9);
            // 38 characters are a product code with its braces, as in ForVC8.
            VCRedistRecord record = { Attribute(element, "ProductCode", 38),
                                      Attribute(element, "FileName", 259),
                                      Attribute(element, "CmdLine", 48) };
            if (prefix.empty() || !record.IsPresent())
                return error(L"Unable to retrieve either Prefix, FileName, or ProductCode attributes.");
            ReplaceAll(record.m_cmdLine, L"&quot;", L"\"");
            // Unknown languages, "default" and "en" without a country share the default record.
            const int index = prefix == L"en" ? 0 : std::max(0, IndexFromLocaleCode(Narrow(prefix)));
            (*packages)[index] = record;
            skipBehind("/>");
        }
        else
            text.remove_prefix(1);
    }
    return {};
}
