#include "registration/controls/GVButtons.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/controls/GVGroups.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/controls/src/Pictures.h"

#include <algorithm>
#include <windowsx.h>

ButtonOperands::ButtonOperands(GVStrStream& stream)
    : m_tag(ReadScriptTag(stream)), m_rectangle(ScaleToDisplay(ReadRect(stream)))
{
    m_id = stream.ReadNumber();
    m_command = stream.ReadNumber();
    m_flags = stream.ReadHexNumber();
    m_caption = ReadScriptValue(stream);
}

GVPushButton::GVPushButton(const ButtonOperands& operands, GVWind& parent)
    : GVControl(parent, operands.m_tag, operands.m_flags, operands.m_command)
{
    const DWORD visible = operands.m_flags & IsHidden ? 0 : WS_VISIBLE;
    const DWORD disabled = operands.m_command ? 0 : WS_DISABLED;
    Create(operands.m_caption, WS_CHILD | WS_TABSTOP | BS_PUSHBUTTON | visible | disabled, 0,
           operands.m_rectangle, parent.GetHandle(), operands.m_id);
    SetWindow(*this);
    SplitAltText();
}

std::optional<LRESULT> GVPushButton::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED)
        return Button::OnReflected(message, wParam, lParam);
    SendCommand();
    return 0;
}

namespace
{
// Visual styles would draw the caption in a colour of their own.
void SwitchOffVisualStyle(HWND window)
{
    const HMODULE library = LoadLibraryW(L"uxtheme.dll");
    if (!library)
        return;
    using SetWindowThemeFunction = HRESULT(WINAPI*)(HWND, const wchar_t*, const wchar_t*);
    const auto setTheme = reinterpret_cast<SetWindowThemeFunction>(
        reinterpret_cast<void*>(GetProcAddress(library, "SetWindowTheme")));
    if (setTheme)
        setTheme(window, L"", L"");
    FreeLibrary(library);
}

// The little box grows with the display's resolution, even where the page does not: it needs its place.
RECT WithRoomForBox(RECT rectangle)
{
    const int boxHeight = 13 * DisplaySettings::Instance().m_dpiY / 96 + 2;
    const int missing = boxHeight - (rectangle.bottom - rectangle.top);
    InflateRect(&rectangle, 0, std::max(0, (missing + 1) / 2));
    return rectangle;
}

// One that is higher has a caption of several lines, with the box beside the first.
bool HasOneLine(const RECT& rectangle)
{
    return rectangle.bottom - rectangle.top <= ScaleToDisplay({ 0, 0, 0, 24 }).bottom;
}
}

GVStateButton::GVStateButton(const ButtonOperands& operands, GVWind& parent, Kind kind)
    : GVControl(parent, operands.m_tag, operands.m_flags, operands.m_command), m_kind(kind)
{
    const DWORD style = kind == Kind::CheckBox ? BS_AUTOCHECKBOX | BS_MULTILINE : BS_AUTORADIOBUTTON;
    const DWORD alignment = kind == Kind::CheckBox && !HasOneLine(operands.m_rectangle) ? BS_TOP : BS_VCENTER;
    Create(GetRoot(this)->SubstituteText(operands.m_caption, false),
           WS_CHILD | WS_VISIBLE | WS_TABSTOP | style | alignment, WS_EX_TRANSPARENT,
           WithRoomForBox(operands.m_rectangle), parent.GetHandle(), operands.m_id);
    SetWindow(*this);
    SplitAltText();
    if (g_scriptDefaults.m_sharedColour)
        m_background = Brush(CreateSolidBrush(*g_scriptDefaults.m_sharedColour));
    else
        SwitchOffVisualStyle(Handle());
}

int GVStateButton::GetState() const
{
    return IsChecked();
}

int GVStateButton::SetState(int state)
{
    const int previous = GetState();
    GVControl::SetState(state);
    SetChecked(state);
    return previous;
}

void GVStateButton::SetTextAndRedraw(const std::wstring& text)
{
    SetState(!text.empty() && text[0] != L'0');
}

std::wstring GVStateButton::GetValue() const
{
    if (!IsChecked())
        return {};
    return GetFlags() & IsStateControl ? GetText() : L"1";
}

// The alternative may be somebody's consent: without the check mark there is none.
GVWind::ValueAndAlt GVStateButton::GetValueAndAlt()
{
    return IsChecked() ? GVWind::GetValueAndAlt() : ValueAndAlt();
}

void GVStateButton::SetAlignment(char horizontal, char vertical)
{
    ChangeStyle(Handle(), 0, (horizontal == 'R' ? BS_LEFTTEXT : 0) | (vertical == 'T' ? BS_TOP : 0));
}

void GVStateButton::RefreshColours()
{
    RefreshTextColour();
}

LRESULT GVStateButton::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // Tab leaves a group of radio buttons instead of visiting each.
    if (message == WM_GETDLGCODE && m_kind == Kind::RadioButton && dynamic_cast<GVMemberGroup*>(GetParent()))
    {
        const auto* const key = reinterpret_cast<const MSG*>(lParam);
        const bool isTab = key && key->message == WM_KEYDOWN && key->wParam == VK_TAB;
        return Button::OnMessage(message, wParam, lParam) | (isTab ? DLGC_WANTTAB : 0);
    }
    if (message == WM_CHAR && wParam == VK_TAB)
    {
        Broadcast(GetKeyState(VK_SHIFT) < 0 ? Notification::FocusBefore : Notification::FocusBehind, 0);
        return 0;
    }
    return Button::OnMessage(message, wParam, lParam);
}

std::optional<LRESULT> GVStateButton::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_CTLCOLORSTATIC || message == WM_CTLCOLORBTN)
        return ColourText(reinterpret_cast<HDC>(wParam), m_background);
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED)
        return Button::OnReflected(message, wParam, lParam);
    // A radio button that only got the focus says this too.
    if (m_kind == Kind::CheckBox || IsChecked())
    {
        m_state = IsChecked();
        Broadcast(Notification::StateChanged, m_state);
        if (IsCheckBox())
            GetRoot(this)->OnBoxClicked(GetTag(), m_state);
        FireEvent(WindowEvent::Changed);
    }
    return 0;
}

GVToggleButton::GVToggleButton(GVStrStream& stream, GVWind& parent) : GVControl(parent, ReadScriptTag(stream))
{
    const int left = stream.ReadNumber();
    const int top = stream.ReadNumber();
    const int width = stream.ReadNumber();
    const int height = stream.ReadNumber();
    const int id = stream.ReadNumber();
    m_command = stream.ReadNumber();
    SetFlags(stream.ReadHexNumber() | IsStateControl);
    const std::wstring picture = ReadScriptWord(stream);
    stream.SkipBlanksInLine();
    const std::wstring caption = ReadScriptLine(stream);

    const bool isFirst =
        std::ranges::none_of(parent.GetChildren(), [this](GVWind* child)
                             { return child != this && dynamic_cast<GVToggleButton*>(child); });
    Create(caption, WS_CHILD | WS_VISIBLE | BS_OWNERDRAW | (isFirst ? WS_GROUP : 0), 0,
           ScaleToDisplay({ left, top, left + width, top + height }), parent.GetHandle(), id);
    SetWindow(*this);
    SetFaces(LoadScaledPicture(picture + L"U"), LoadScaledPicture(picture + L"D"));
}

int GVToggleButton::SetState(int state)
{
    const int previous = GVControl::SetState(state);
    SetPushed(state);
    return previous;
}

LRESULT GVToggleButton::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // BN_CLICKED would not do: the button passes the focus on, and so Windows takes back its being pushed.
    RECT area = {};
    const POINT point = { GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam) };
    if (message == WM_LBUTTONUP && GetClientRect(Handle(), &area) && PtInRect(&area, point) &&
        !(m_state && (GetFlags() & StaysDown)))
        SetState(!m_state);

    const LRESULT result = BitmapButton::OnMessage(message, wParam, lParam);
    // Once Windows has dealt with a click it shows every button released.
    if (message == WM_LBUTTONUP)
        SetPushed(m_state);
    if (message == WM_SETFOCUS)
        Broadcast(Notification::FocusBehind, 0);
    return result;
}

GVClearButton::GVClearButton(const ButtonOperands& operands, GVWind& parent)
    : GVControl(parent, operands.m_tag, operands.m_flags, operands.m_command)
{
    Create({}, WS_CHILD | WS_VISIBLE | (operands.m_flags & TakesFocus ? WS_TABSTOP : 0), 0,
           operands.m_rectangle, parent.GetHandle(), operands.m_id);
    SetWindow(*this);
    if (!operands.m_caption.empty() && operands.m_caption != L"_")
        SetTextAndRedraw(operands.m_caption);
    SplitAltText();
}

LRESULT GVClearButton::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message)
    {
    case WM_LBUTTONUP:
        SendCommand();
        return 0;
    case WM_KEYDOWN:
        if (wParam != VK_SPACE || (HIWORD(lParam) & KF_REPEAT))
            break;
        SendCommand();
        return 0;
    case WM_SETCURSOR:
        if (!(GetFlags() & HasHandCursor))
            break;
        SetCursor(HandCursor());
        return TRUE;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        RedrawArea();
        break;
    case WM_PAINT:
    {
        const PaintContext context(Handle());
        RECT area;
        if ((GetFlags() & TakesFocus) && GetFocus() == Handle() && GetClientRect(Handle(), &area))
            DrawFocusRect(context, &area);
        return 0;
    }
    }
    return Window::OnMessage(message, wParam, lParam);
}
