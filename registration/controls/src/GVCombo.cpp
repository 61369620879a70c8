#include "registration/controls/GVCombo.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/fields/Constraint.h"

#include <algorithm>
#include <commctrl.h>

GVCombo::GVCombo(GVStrStream& stream, GVWind& parent, const GVStringList& list)
    : GVControl(parent, ReadScriptTag(stream))
{
    const RECT rectangle = ReadRect(stream);
    const int id = stream.ReadNumber();
    m_command = stream.ReadNumber();
    SetFlags(stream.ReadHexNumber() | g_scriptDefaults.m_windowFlags);
    CreateBox(rectangle, id);
    FillFromList(list);
    if (const std::wstring text = ReadScriptValue(stream); !text.empty())
        SetTextAndRedraw(text);
}

GVCombo::GVCombo(FourCharCode tag, const RECT& rectangle, int id, GVWind& parent) : GVControl(parent, tag)
{
    CreateBox(rectangle, id);
}

void GVCombo::CreateBox(const RECT& rectangle, int id)
{
    const DWORD kind = GetFlags() & IsEditable ? CBS_DROPDOWN | CBS_AUTOHSCROLL : CBS_DROPDOWNLIST;
    const DWORD visible = GetFlags() & IsHidden ? 0 : WS_VISIBLE;
    const RECT open = ScaleToDisplay(rectangle);
    Create({}, WS_CHILD | WS_VSCROLL | WS_TABSTOP | kind | visible, 0, open, GetParent()->GetHandle(), id);
    SetWindow(*this);
    // Left to itself, a box of today's common controls makes room for 30 entries. That serves where the
    // script has the height of the closed box.
    const LRESULT entryHeight = SendMessageW(Handle(), CB_GETITEMHEIGHT, 0, 0);
    const LRESULT count = (open.bottom - open.top) / std::max<LRESULT>(entryHeight, 1) - 1;
    if (count > 0)
        SendMessageW(Handle(), CB_SETMINVISIBLE, count, 0);
}

void GVCombo::FillFromList(const GVStringList& list)
{
    RemoveEntries();
    m_values.clear();
    SetDisplayName(list.m_name);
    for (const std::wstring& item : list.m_items)
    {
        const std::size_t mark = GetFlags() & HasValues ? item.find(L'^') : item.npos;
        AddEntry(item.substr(0, mark));
        if (GetFlags() & HasValues)
            m_values.push_back(mark == item.npos ? item : item.substr(mark + 1));
    }
    SetState(0);
    if (!(GetFlags() & IsStateControl))
        m_blankValue = GetValue();
}

int GVCombo::GetState() const
{
    return std::max(SelectedEntry(), 0);
}

int GVCombo::SetState(int state)
{
    state = std::clamp(state, 0, std::max(EntryCount() - 1, 0));
    SelectEntry(state);
    return GVControl::SetState(state);
}

void GVCombo::SetTextAndRedraw(const std::wstring& text)
{
    int entry = text.empty() ? 0 : FindEntry(text);
    if (entry < 0)
    {
        const auto value = std::ranges::find_if(m_values, [&](const std::wstring& candidate)
                                                { return _wcsicmp(candidate.c_str(), text.c_str()) == 0; });
        if (value != m_values.end())
            entry = static_cast<int>(value - m_values.begin());
    }
    if (entry >= 0)
        SelectEntry(entry);
    else if (GetFlags() & IsEditable)
        SetText(text);
    FireEvent(WindowEvent::Changed);
}

std::wstring GVCombo::GetValue() const
{
    return GetText();
}

GVWind::ValueAndAlt GVCombo::GetValueAndAlt()
{
    return { GetValue(), GetBoundValue() };
}

std::wstring GVCombo::GetBoundValue()
{
    const int entry = GetState();
    const bool isTyped = EntryText(entry) != GetText();
    return m_values.empty() || isTyped ? std::wstring() : m_values[entry];
}

bool GVCombo::Validate()
{
    if (auto* constraint = dynamic_cast<MFGRConstraint*>(m_pConstraint.get()))
        return constraint->Check(GetValue(), m_displayName);
    if (m_pConstraint && (m_pConstraint->GetFlags() & Constraint::Required))
    {
        const std::wstring value = GetValue();
        if (value.empty() || value == m_blankValue || value.starts_with(L"--"))
        {
            ShowCheckMessage(
                ExpandText(StringTableMgr::GetText(L"A selection must be made from the %s list.", 7, "CNST"),
                           { m_displayName }),
                StringTableMgr::GetText(L"Required", 2, "CNST"));
            return false;
        }
    }
    return FireEvent(WindowEvent::Validating);
}

std::optional<LRESULT> GVCombo::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_COMMAND)
        return ComboBox::OnReflected(message, wParam, lParam);
    if (HIWORD(wParam) == CBN_DROPDOWN)
        WidenList();
    if (HIWORD(wParam) == CBN_SELCHANGE)
    {
        SetState(SelectedEntry());
        Broadcast(Notification::EntryChosen, GetState());
        FireEvent(WindowEvent::Changed);
    }
    return 0;
}

// The open list is wide enough for its longest entry.
void GVCombo::WidenList()
{
    const WindowContext context(Handle());
    const SelectedObject font(context, reinterpret_cast<HFONT>(SendMessageW(Handle(), WM_GETFONT, 0, 0)));
    LONG widest = 0;
    for (int i = 0; i < EntryCount(); ++i)
    {
        const std::wstring text = EntryText(i);
        SIZE size = {};
        GetTextExtentPoint32W(context, text.c_str(), static_cast<int>(text.size()), &size);
        widest = std::max(widest, size.cx);
    }
    SendMessageW(Handle(), CB_SETDROPPEDWIDTH,
                 widest + 2 * GetSystemMetrics(SM_CXEDGE) + GetSystemMetrics(SM_CXVSCROLL) + 3, 0);
}

LRESULT GVCombo::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const LRESULT result = ComboBox::OnMessage(message, wParam, lParam);
    // The list has Windows' own background, which may be black where the user needs high contrast.
    if (message == WM_CTLCOLORLISTBOX && !DisplaySettings::Instance().m_isHighContrast)
        SetTextColor(reinterpret_cast<HDC>(wParam), GetColour());
    return result;
}
