/*
 * Turns a list of script items into a popup menu and shows the chosen entry as the button's text.
 * Menu commands are entry indexes plus one, because TrackPopupMenu returns zero for no choice.
 * FillFromList therefore stores an entry for every item, even for those that cannot be chosen.
 * Mouse, arrow keys and reflected clicks all lead to OpenMenu, which passes the choice to SetState
 * and then tells the listeners.
 */
#include "registration/controls/GVPopup.h"

#include "registration/fields/Constraint.h"

#include <algorithm>

GVPopup::~GVPopup()
{
    DestroyMenu(m_menu);
}

void GVPopup::FillFromList(const GVStringList& list)
{
    // Destroying the top menu also destroys its submenus, so they need no handles of their own.
    DestroyMenu(m_menu);
    m_menu = CreatePopupMenu();
    m_entries.clear();
    m_state = 0;
    SetDisplayName(list.m_name);

    HMENU menu = m_menu;
    for (const std::wstring& item : list.m_items)
    {
        // Taken before the entry is added. With "->Colours", "Red", "--", "Other", Red gets
        // command 2 inside the submenu and Other gets command 4 in the top menu.
        const UINT_PTR command = m_entries.size() + 1;
        if (item.starts_with(L"->"))
        {
            menu = CreatePopupMenu();
            AppendMenuW(m_menu, MF_POPUP, reinterpret_cast<UINT_PTR>(menu), item.c_str() + 2);
            // An empty entry keeps the indexes in step with the items; SetState refuses it as a
            // choice.
            m_entries.push_back({});
        }
        else if (item.starts_with(L"--"))
        {
            menu = m_menu;
            m_entries.push_back({});
        }
        else
        {
            const bool beginsColumn = item.starts_with(L"-|");
            const std::wstring text = item.substr(beginsColumn ? 2 : 0);
            // With HasValues, "-|Red^7" starts a new column, shows Red and has the value 7.
            // Without a mark, or without the flag, the whole text is also the value.
            const std::size_t mark = GetFlags() & HasValues ? text.find(L'^') : text.npos;
            m_entries.push_back({ text.substr(0, mark), mark == text.npos ? text : text.substr(mark + 1) });
            AppendMenuW(menu, beginsColumn ? MF_MENUBARBREAK : 0, command, m_entries.back().m_text.c_str());
        }
    }
    // With HasValues, a text that is already there is kept; otherwise the first entry is shown.
    if (!m_entries.empty() && (!(GetFlags() & HasValues) || GetText().empty()))
        SetText(m_entries[0].m_text);
    // Validate takes this text to mean that nothing has been selected, so it must be read after
    // the initial text is set.
    m_blankValue = GetValue();
}

int GVPopup::SetState(int state)
{
    // The range is tested before the entry is read. Submenu titles, end marks and states out of
    // range fall back to entry 0.
    const bool isChoice = state > 0 && state < GetEntryCount() && !m_entries[state].m_text.empty();
    const int previous = GVControl::SetState(isChoice ? state : 0);
    if (!m_entries.empty())
        SetText(m_entries[m_state].m_text);
    return previous;
}

void GVPopup::SetTextAndRedraw(const std::wstring& text)
{
    // Values take precedence over shown texts, so a text equal to one entry's value and another's
    // label selects the former. No match selects entry 0.
    auto found = std::ranges::find(m_entries, text, &Entry::m_value);
    if (found == m_entries.end())
        found = std::ranges::find(m_entries, text, &Entry::m_text);
    SetState(found == m_entries.end() ? 0 : static_cast<int>(found - m_entries.begin()));
    FireEvent(WindowEvent::Changed);
}

std::wstring GVPopup::GetValue() const
{
    return GetText();
}

GVWind::ValueAndAlt GVPopup::GetValueAndAlt()
{
    const bool hasValue = (GetFlags() & HasValues) && !m_entries.empty();
    return { GetValue(), hasValue ? m_entries[m_state].m_value : std::wstring() };
}

bool GVPopup::Validate()
{
    // A required popup fails while it still shows its initial text, and the Validating event is
    // then not fired.
    if (m_pConstraint && (m_pConstraint->GetFlags() & Constraint::Required) && GetValue() == m_blankValue)
    {
        m_pConstraint->ShowError(
            ExpandText(
                StringTableMgr::GetText(L"A selection must be made from the %s popup menu.", 7, "CNST"),
                { m_displayName }),
            StringTableMgr::GetText(L"Required", 2, "CNST"));
        return false;
    }
    return FireEvent(WindowEvent::Validating);
}

void GVPopup::OpenMenu()
{
    SetFocus(Handle());
    SetPushed(true);
    RECT button = {};
    GetWindowRect(Handle(), &button);
    const int command =
        TrackPopupMenu(m_menu, TPM_RETURNCMD | TPM_NONOTIFY, button.left, button.top, 0, Handle(), nullptr);
    SetPushed(false);
    // Zero means that the menu was closed without a choice: state and text stay, and nobody is
    // notified.
    if (command <= 0)
        return;
    // The state changes before the notifications, so that listeners read the new value. They
    // receive the command counted from one, not the index.
    SetState(command - 1);
    Broadcast(Notification::EntryChosen, command);
    FireEvent(WindowEvent::Changed);
}

LRESULT GVPopup::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message)
    {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        OpenMenu();
        return 0;
    case WM_GETDLGCODE:
        // Without this answer the dialog's keyboard handling would take the arrow keys before
        // WM_KEYDOWN could arrive here.
        return DLGC_BUTTON | DLGC_WANTCHARS | DLGC_WANTARROWS;
    case WM_KEYDOWN:
        if (wParam == VK_UP || wParam == VK_DOWN)
            OpenMenu();
        else if (wParam == VK_LEFT || wParam == VK_RIGHT)
            SetFocus(GetNextDlgTabItem(::GetParent(Handle()), Handle(), wParam == VK_LEFT));
        else
            break;
        return 0;
    }
    return GVPushButton::OnMessage(message, wParam, lParam);
}

// The space key.
std::optional<LRESULT> GVPopup::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED)
        return GVPushButton::OnReflected(message, wParam, lParam);
    OpenMenu();
    return 0;
}
