#include "registration/script/PageScriptBuilder.h"

#include "appkit/Files.h"
#include "registration/controls/GVFont.h"
#include "registration/controls/GVGroups.h"
#include "registration/script/src/Keywords.h"
#include "registration/wizard/MethodPage.h"
#include "registration/wizard/ModemPage.h"

#include <algorithm>

GVStrStream OpenPageScript(LangCode language)
{
    if (const auto script = LoadLanguageText(L"PAGES", language); !script.empty())
        return GVStrStream(
            { reinterpret_cast<const wchar_t*>(script.data()), script.size() / sizeof(wchar_t) });
    MessageBoxW(nullptr, L"Error Starting No Data File", L"Error", MB_TOPMOST);
    std::exit(1);
}

void PageScriptBuilder::Run(GVStrStream& stream, bool isPiece)
{
    int skipDepth = 0;
    bool isEnded = false;
    for (stream.SkipPast(L'>'); !stream.AtEnd() && !isEnded; stream.SkipPast(L'>'))
    {
        std::wstring keyword = ReadScriptToken(stream);
        keyword.erase(0, keyword.find_first_not_of(L'>')); // ">>PAGE" is a page too
        if (keyword == L"SKIP")
            ++skipDepth;
        else if (keyword == L"ENDSKIP")
            skipDepth = std::max(skipDepth - 1, 0);
        else if (skipDepth > 0)
            continue;
        else if (keyword == L"PAGE" || keyword == L"METHODPAGE" || keyword == L"MODEMPAGE")
            isEnded = !AddPage(keyword, stream);
        else if (keyword == L"END")
            isEnded = true;
        else
            Execute(keyword, stream);
    }
    if (!m_pWizard)
        return;
    m_pWizard->SetVersionHeaders();
    if (isPiece)
        return;
    m_pWizard->KeepStoredEntries();
    m_pWizard->ScriptFinished();
}

// False: the run is to end.
bool PageScriptBuilder::AddPage(const std::wstring& keyword, GVStrStream& stream)
{
    if (!m_pWizard)
        return true;
    GVRegPage* const page = keyword == L"METHODPAGE"  ? new MethodPage(stream, *m_pWizard)
                            : keyword == L"MODEMPAGE" ? new ModemPage(stream, *m_pWizard)
                                                      : new GVRegPage(stream, *m_pWizard);
    m_pParent = page;
    return m_pWizard->AddPage(*page);
}

void PageScriptBuilder::Execute(const std::wstring& keyword, GVStrStream& stream)
{
    const auto find = [&](const auto& keywords)
    {
        const auto found = keywords.find(keyword);
        return found == keywords.end() ? nullptr : &found->second;
    };
    if (const auto* const define = find(g_definitionKeywords))
        (*define)(stream);
    else if (keyword == L"LIST")
        m_lists.emplace_back(stream);
    else if (keyword == L"FONT")
        m_pFont = GVFontMgr::AddFont(stream);
    else if (keyword == L"USEFONT")
        m_pFont = GVFontMgr::FindFont(ReadScriptWord(stream));
    else if (keyword == L"INCLUDE")
        Include(ReadScriptWord(stream));
    else if (keyword == L"WIND" && !m_pWizard)
    {
        m_pWizard =
            m_wizardFactory ? m_wizardFactory(stream, *this) : std::make_unique<RegWind>(stream, *this);
        m_pParent = m_pWizard.get();
    }
    else if (!m_pWizard)
        return; // all others need it
    else if (const auto* const setField = find(g_fieldKeywords))
        (*setField)(stream, *m_pWizard);
    else if (const auto* const set = find(g_settingKeywords))
        (*set)(stream, *m_pWizard);
    else if (const PageKeyword* const create = find(g_pageKeywords))
    {
        GVWind* const control = create->m_pfnExecute(stream, *m_pParent);
        if (control && create->m_hasFont)
            control->ApplyFont(m_pFont);
        if (auto* const group = dynamic_cast<GVBasicGroup*>(control))
            m_pParent = group;
    }
    else if (keyword == L"ENDGROUP")
        EndGroup();
    else if (keyword == L"GETCOMMANDLINEHEADERS" && m_pCommandLineFields)
        m_pWizard->GetListByKind(RegWind::Headers).Merge(*m_pCommandLineFields);
    else if (keyword == L"LISTFROMINI")
        ReadIniList(stream);
    else if (keyword == L"DOLISTSUBS")
    {
        if (GVStringList* const list = FindList(ReadScriptWord(stream)))
            m_pWizard->SubstituteList(*list);
    }
}

void PageScriptBuilder::EndGroup()
{
    if (auto* const group = dynamic_cast<GVBasicGroup*>(m_pParent))
    {
        group->EndGroup();
        m_pParent = group->GetParent();
    }
}

// The values of the keys 0, 1, 2 ... come in the place of the item "<loadeditems>", or behind all items.
void PageScriptBuilder::ReadIniList(GVStrStream& stream)
{
    const std::wstring name = ReadScriptToken(stream);
    const std::wstring file = m_pWizard->SubstituteText(ReadScriptToken(stream), false);
    const std::wstring section = m_pWizard->SubstituteText(ReadScriptToken(stream), false);

    GVStringList* const known = FindList(name);
    std::vector<std::wstring>& items = (known ? *known : m_lists.emplace_back(name)).m_items;
    auto place = std::ranges::find_if(items, [](const std::wstring& item)
                                      { return _wcsicmp(item.c_str(), L"<loadeditems>") == 0; });
    if (place != items.end())
        place = items.erase(place);
    const std::wstring missing = L"<missing>";
    for (int key = 0;; ++key)
    {
        const std::wstring value = ReadIniValue(file, section, std::to_wstring(key), missing);
        if (value == missing)
            break;
        if (!value.empty())
            place = items.insert(place, value) + 1;
    }
}

// A file in the program's folder; nothing when there is none.
void PageScriptBuilder::Include(const std::wstring& fileName)
{
    constexpr int MaxDepth = 16; // of files that include each other
    const std::optional<std::string> file = ReadWholeFile(ProgramFolder() + L'\\' + fileName);
    if (!file || m_includeDepth == MaxDepth)
        return;
    GVStrStream script(DecodeScriptFile(*file));
    ++m_includeDepth;
    Run(script, true);
    --m_includeDepth;
}

void PageScriptBuilder::Clear()
{
    m_pFont = nullptr;
    m_pParent = m_pWizard.get();
    m_lists.clear();
    StringTableMgr::ClearAll();
}

void PageScriptBuilder::Reload(LangCode language)
{
    Clear();
    GVStrStream script = OpenPageScript(language);
    Run(script);
}

GVRegPage* PageScriptBuilder::SetCurrentPage(GVRegPage* page)
{
    GVRegPage* const previous = m_pParent ? FindPageOf(*m_pParent) : nullptr;
    m_pParent = page ? static_cast<GVWind*>(page) : m_pWizard.get();
    return previous;
}

GVStringList* PageScriptBuilder::FindList(const std::wstring& name)
{
    const auto found = std::ranges::find(m_lists, name, &GVStringList::m_name);
    return found == m_lists.end() ? nullptr : &*found;
}
