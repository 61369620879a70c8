#include "registration/controls/GVEdit.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/fields/Constraint.h"

#include <algorithm>

GVEdit::GVEdit(GVStrStream& stream, GVWind& parent, bool startsGroup) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    SetFlags(g_scriptDefaults.m_windowFlags);
    const RECT rectangle = ReadRect(stream);
    stream.SkipBlanksInLine();
    const std::wstring text = ReadScriptLine(stream);

    const bool hasLines = rectangle.bottom - rectangle.top > 24;
    const DWORD style = (hasLines ? ES_MULTILINE : ES_AUTOHSCROLL) |
                        (GetFlags() & IsPassword ? ES_PASSWORD : 0) | (startsGroup ? WS_GROUP : 0);
    Create({}, WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, GetFlags() & HasNoBorder ? 0 : WS_EX_CLIENTEDGE,
           ScaleToDisplay(rectangle), parent.GetHandle(), 1);
    SetWindow(*this);
    if (text != L"_")
        SetText(text);
}

GVEdit::GVEdit(FourCharCode tag, const RECT& rectangle, int id, unsigned flags, GVWind& parent)
    : GVWind(&parent)
{
    SetTag(tag);
    SetFlags(flags);
    const DWORD style = (flags & HasNoBorder ? 0 : WS_BORDER) | (flags & StartsGroup ? WS_GROUP : 0);
    Create({}, WS_CHILD | WS_VISIBLE | WS_TABSTOP | ES_AUTOHSCROLL | style, WS_EX_CLIENTEDGE,
           ScaleToDisplay(rectangle), parent.GetHandle(), id);
    SetWindow(*this);
}

void GVEdit::SetConstraint(const std::shared_ptr<Constraint>& constraint)
{
    GVWind::SetConstraint(constraint);
    if (constraint && constraint->GetMaximumLength() > 0)
        SendMessageW(Handle(), EM_LIMITTEXT, constraint->GetMaximumLength(), 0);
}

void GVEdit::OnGainFocus()
{
    SelectText(0, -1);
}

LRESULT GVEdit::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    constexpr WPARAM CtrlV = 22;
    switch (message)
    {
    case WM_SETFOCUS:
    {
        const LRESULT result = Edit::OnMessage(message, wParam, lParam);
        OnGainFocus();
        return result;
    }
    case WM_KILLFOCUS:
    {
        SelectText(0, 0);
        const LRESULT result = Edit::OnMessage(message, wParam, lParam);
        Broadcast(Notification::FocusLost, 0);
        return result;
    }
    case WM_CHAR:
        if (wParam == CtrlV)
            Paste();
        else if (OnCharacter(static_cast<wchar_t>(wParam), lParam))
            FireEvent(WindowEvent::Changed);
        return 0;
    case WM_PASTE:
        Paste();
        return 0;
    case WM_KEYUP:
    {
        const LRESULT result = Edit::OnMessage(message, wParam, lParam);
        FireEvent(WindowEvent::Changed);
        Broadcast(Notification::KeyReleased, 0);
        return result;
    }
    }
    return Edit::OnMessage(message, wParam, lParam);
}

bool GVEdit::OnCharacter(wchar_t c, LPARAM details)
{
    const bool isFiltered = m_pConstraint && (m_pConstraint->GetFlags() & Constraint::AllowedChars);
    if (isFiltered && c >= 32 && !m_pConstraint->IsAllowed(c))
    {
        MessageBeep(MB_ICONHAND);
        return false;
    }
    Edit::OnMessage(WM_CHAR, c, details);
    return true;
}

namespace
{
// Empty when the clipboard holds no text or another program keeps it open.
std::wstring ClipboardText(HWND window)
{
    if (!OpenClipboard(window))
        return {};
    std::wstring text;
    // Windows turns every kind of text into this one.
    if (const HANDLE data = GetClipboardData(CF_UNICODETEXT))
    {
        if (const auto* characters = static_cast<const wchar_t*>(GlobalLock(data)))
            text.assign(characters, wcsnlen(characters, GlobalSize(data) / sizeof(wchar_t)));
        GlobalUnlock(data);
    }
    CloseClipboard();
    return text;
}
}

// As if it were typed, so that no character gets past what the field refuses.
void GVEdit::Paste()
{
    for (const wchar_t c : ClipboardText(Handle()))
    {
        const bool isCommand = c < L' ' && c != L'\t' && c != L'\r' && c != L'\n';
        if (!isCommand)
            OnCharacter(c, 1);
    }
    FireEvent(WindowEvent::Changed);
    Broadcast(Notification::KeyReleased, 0);
}

void GVMaskEdit::SetConstraint(const std::shared_ptr<Constraint>& constraint)
{
    const auto* mask = dynamic_cast<MaskConstraint*>(constraint.get());
    if (!mask)
        return;
    m_keyFilter.emplace(mask->GetMask(), mask->GetTemplate());
    GVWind::SetConstraint(constraint);
}

void GVMaskEdit::SetTextAndRedraw(const std::wstring& text)
{
    if (!m_keyFilter)
        GVEdit::SetTextAndRedraw(text);
    else if (text.empty())
        GVEdit::SetTextAndRedraw(m_keyFilter->GetTemplate());
    else
        GVEdit::SetTextAndRedraw(text.substr(0, m_keyFilter->GetLength()));
}

std::wstring GVMaskEdit::GetValue() const
{
    const std::wstring text = GVEdit::GetValue();
    const bool isEmpty = m_keyFilter && (m_pConstraint->GetFlags() & Constraint::TemplateIsEmpty) &&
                         text == m_keyFilter->GetTemplate();
    return isEmpty ? std::wstring() : text;
}

void GVMaskEdit::OnGainFocus()
{
    const std::wstring text = GetText();
    if (!m_keyFilter || text.empty() || text == m_keyFilter->GetTemplate())
        SelectText(0, 0);
    else
        SelectText(0, m_keyFilter->FindMismatch(text));
}

wchar_t GVMaskEdit::EmptyCharacter(int position) const
{
    const std::wstring& emptyForm = m_keyFilter->GetTemplate();
    return position < static_cast<int>(emptyForm.size()) ? emptyForm[position] : L' ';
}

// The text with all positions of the mask, those that are still missing in their empty form.
std::wstring GVMaskEdit::CompleteText() const
{
    std::wstring text = GetText().substr(0, m_keyFilter->GetLength());
    for (int i = static_cast<int>(text.size()); i < m_keyFilter->GetLength(); ++i)
        text += EmptyCharacter(i);
    return text;
}

void GVMaskEdit::Erase(int start, int end)
{
    std::wstring text = CompleteText();
    for (int i = start; i < std::min(end, m_keyFilter->GetLength()); ++i)
        text[i] = EmptyCharacter(i);
    SetText(text);
    SelectText(start, start);
}

bool GVMaskEdit::OnCharacter(wchar_t c, LPARAM)
{
    if (!m_keyFilter || m_keyFilter->GetLength() == 0)
        return false;
    // A block instead of a line, as the next character replaces the one under it.
    CreateCaret(Handle(), nullptr, 7, 14);
    ShowCaret(Handle());

    std::wstring text = CompleteText();
    const auto [start, end] = SelectedText();
    const int position = std::min(start, m_keyFilter->GetLength() - 1);
    if (c == L'\b')
    {
        // What is selected, else what lies under the block, else what lies before it.
        const bool isFree = start == end && text[position] == EmptyCharacter(position);
        const int first = std::max(position - isFree, 0);
        Erase(first, std::max(end, first + 1));
        return true;
    }
    text[position] = c;
    const std::optional<int> caret = m_keyFilter->AcceptTyped(text, position);
    if (!caret)
        return false;
    SetText(text);
    SelectText(*caret, *caret);
    return true;
}

LRESULT GVMaskEdit::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (!m_keyFilter)
        return GVEdit::OnMessage(message, wParam, lParam);
    if (message == WM_KEYDOWN && wParam == VK_DELETE)
    {
        const auto [start, end] = SelectedText();
        Erase(start, std::max(end, start + 1));
        return 0;
    }
    const LRESULT result = GVEdit::OnMessage(message, wParam, lParam);
    if (message == WM_LBUTTONDOWN)
    {
        // A click into the part that is still to fill goes to its beginning.
        const std::wstring text = GetText();
        const int firstFree = text == m_keyFilter->GetTemplate() ? 0 : m_keyFilter->FindMismatch(text);
        if (firstFree >= 0 && SelectedText().first > firstFree)
            SelectText(firstFree, firstFree);
    }
    return result;
}
