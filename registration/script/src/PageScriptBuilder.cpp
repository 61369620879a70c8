#include "registration/script/PageScriptBuilder.h"

#include "appkit/Resources.h"
#include "registration/controls/GVButtons.h"
#include "registration/controls/GVCombo.h"
#include "registration/controls/GVEdit.h"
#include "registration/controls/GVFont.h"
#include "registration/controls/GVRegPage.h"
#include "registration/controls/GVStatics.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/fields/Constraint.h"

#include <algorithm>
#include <utility>

GVStrStream OpenPageScript(LangCode language)
{
    const std::wstring code = LangCode::Map(language).Text();
    for (const std::wstring& name :
         { L"PAGES" + code, L"PAGES" + code.substr(0, 2), std::wstring(L"PAGESEN") })
    {
        const std::span<const unsigned char> data = LoadData(L"TEXT", name.c_str());
        if (!data.empty())
            return GVStrStream(
                { reinterpret_cast<const wchar_t*>(data.data()), data.size() / sizeof(wchar_t) });
    }
    MessageBoxW(nullptr, L"Error Starting No Data File", L"Error", MB_TOPMOST);
    std::exit(1);
}

void PageScriptBuilder::Run(GVStrStream& stream, bool isPiece)
{
    bool isEnded = false;
    for (stream.SkipPast(L'>'); !stream.AtEnd() && !isEnded; stream.SkipPast(L'>'))
        Execute(ReadScriptToken(stream), stream, isEnded);
    if (!m_pWizard)
        return;
    m_pWizard->SetVersionHeaders();
    if (!isPiece)
        m_pWizard->ScriptFinished();
}

void PageScriptBuilder::Execute(const std::wstring& keyword, GVStrStream& stream, bool& isEnded)
{
    const auto addControl = [&](GVWind* control) { control->ApplyFont(m_pFont); };
    const auto setField = [&](RegWind::ListKind kind)
    {
        const FourCharCode tag = ReadScriptTag(stream);
        const std::wstring value = ReadScriptValue(stream);
        if (!value.empty() && value != L"_")
            m_pWizard->GetListByKind(kind).SetField(tag, value);
    };
    if (keyword == L"END")
        isEnded = true;
    else if (keyword == L"STRINGTABLE")
        StringTableMgr::Add(GVStringTable(stream));
    else if (keyword == L"LIST")
        m_lists.emplace_back(stream);
    else if (keyword == L"FONT")
        m_pFont = GVFontMgr::AddFont(stream);
    else if (keyword == L"USEFONT")
        m_pFont = GVFontMgr::FindFont(ReadScriptWord(stream));
    else if (keyword == L"DEFAULTFLAG")
        g_scriptDefaults.m_windowFlags = stream.ReadHexNumber();
    else if (keyword == L"CONSTRAINT")
        AddConstraint(std::make_unique<Constraint>(stream));
    else if (keyword == L"ATTACHMENT")
        DefineAttachment(stream);
    else if (keyword == L"WIND" && !m_pWizard)
    {
        m_pWizard =
            m_wizardFactory ? m_wizardFactory(stream, *this) : std::make_unique<RegWind>(stream, *this);
        m_pParent = m_pWizard.get();
    }
    else if (!m_pWizard)
        return;
    else if (keyword == L"SETFIELD")
        setField(RegWind::SetFields);
    else if (keyword == L"SETHEADER")
        setField(RegWind::Headers);
    else if (keyword == L"SETINITIALVALUE")
        setField(RegWind::Presets);
    else if (keyword == L"SETBLANKVALUE")
        setField(RegWind::Blanks);
    else if (keyword == L"GETCOMMANDLINEHEADERS" && m_pCommandLineFields)
        m_pWizard->GetListByKind(RegWind::Headers).Merge(*m_pCommandLineFields);
    else if (keyword == L"PREFFILE")
        m_pWizard->UseDataFile(ReadScriptWord(stream));
    else if (keyword == L"PAGE")
    {
        m_pPage = new GVRegPage(stream, *m_pWizard);
        m_pParent = m_pPage;
        isEnded = !m_pWizard->AddPage(*m_pPage);
    }
    else if (keyword == L"CAPTION" || keyword == L"SUBCAPTION")
        addControl(new GVCaption(stream, *m_pParent, keyword == L"SUBCAPTION"));
    else if (keyword == L"EDIT")
        addControl(new GVEdit(stream, *m_pParent, false));
    else if (keyword == L"PUSHBUTTON")
    {
        auto* const button = new GVPushButton(stream, *m_pParent);
        addControl(button);
        if (m_pPage && (button->GetFlags() & GVPushButton::IsDefault))
            m_pPage->SetDefaultButton(*button);
    }
    else if (keyword == L"CHECKBOX")
        addControl(new GVStateButton(stream, *m_pParent, GVStateButton::Kind::CheckBox));
    else if (keyword == L"COMBO")
    {
        if (const GVStringList* const list = FindList(ReadScriptToken(stream)))
            addControl(new GVCombo(stream, *m_pParent, *list));
    }
    else if (keyword == L"SETCONSTRAINT")
    {
        GVWind* const control = m_pWizard->FindByTag(ReadScriptTag(stream));
        if (control)
            control->SetConstraint(FindConstraint(ReadScriptWord(stream)));
    }
    else if (keyword == L"ATTACH")
    {
        const FourCharCode tag = ReadScriptTag(stream);
        GVWind* const window = tag == "!REG" ? m_pWizard.get() : m_pWizard->FindByTag(tag);
        const std::shared_ptr<Attachment> attachment = FindAttachment(ReadScriptToken(stream));
        if (window && attachment)
            window->Attach(attachment, stream.ReadHexNumber());
    }
}

void PageScriptBuilder::Clear()
{
    m_pPage = nullptr;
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
    m_pParent = page ? static_cast<GVWind*>(page) : m_pWizard.get();
    return std::exchange(m_pPage, page);
}

GVStringList* PageScriptBuilder::FindList(const std::wstring& name)
{
    const auto found = std::ranges::find(m_lists, name, &GVStringList::m_name);
    return found == m_lists.end() ? nullptr : &*found;
}
