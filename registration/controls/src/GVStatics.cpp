/*
 * Builds the parts of a page that mostly just show something: captions, group boxes, rules and
 * links, plus a holder that keeps a value without a window. Their constructors read a tag first
 * and then the remaining fields in script order. Captions, boxes and links colour themselves by
 * answering the reflected WM_CTLCOLORSTATIC through ColourText. Links add hover and focus states
 * and broadcast OpenCommand when followed by click or key.
 */
#include "registration/controls/GVStatics.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/controls/GVFont.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/controls/src/Pictures.h"
#include "registration/fields/TextEncodings.h"

GVCaption::GVCaption(GVStrStream& stream, GVWind& parent, bool hasReferences) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    // An ampersand in a field's value is meant as such.
    Create({}, WS_CHILD | WS_VISIBLE | (hasReferences ? SS_NOPREFIX : 0), 0, rectangle, parent.GetHandle(),
           1);
    SetWindow(*this);
    // The flag must be set before SetText, which then stores the first text that is not empty as
    // the initial one.
    if (hasReferences)
        AddFlags(KeepsInitialText);
    SetText(ReadScriptValue(stream));
}

void GVCaption::SetText(const std::wstring& text)
{
    // The text is drawn transparently, so the page beneath must be repainted too, or the old
    // letters would show through the new ones.
    GVWind::SetText(text);
    RedrawArea();
}

void GVCaption::SetAlignment(char horizontal, char)
{
    if (horizontal == 'C' || horizontal == 'R')
        ChangeStyle(Handle(), 0, horizontal == 'C' ? SS_CENTER : SS_RIGHT);
}

std::optional<LRESULT> GVCaption::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_CTLCOLORSTATIC)
        return ColourText(reinterpret_cast<HDC>(wParam));
    return Static::OnReflected(message, wParam, lParam);
}

GVBox::GVBox(GVStrStream& stream, GVWind& parent) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    SetFlags(stream.ReadHexNumber());
    stream.SkipBlanksInLine();
    const std::wstring text = DecodeHexEscapes(ReadScriptLine(stream));
    // A text that starts with an underscore gives a box without a caption.
    Create(text.starts_with(L'_') ? std::wstring() : text, WS_CHILD | WS_VISIBLE | BS_GROUPBOX, 0, rectangle,
           parent.GetHandle(), 9876);
    SetWindow(*this);
    // Without a page colour the brush stays empty, and ColourText lets the page show through.
    if (g_scriptDefaults.m_pageColour)
        m_background = Brush(CreateSolidBrush(*g_scriptDefaults.m_pageColour));
}

std::optional<LRESULT> GVBox::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_CTLCOLORSTATIC)
        return ColourText(reinterpret_cast<HDC>(wParam), m_background);
    return Button::OnReflected(message, wParam, lParam);
}

GVDataHolder::GVDataHolder(GVStrStream& stream, GVWind& parent) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    stream.SkipBlanksInLine();
    m_value = ReadScriptLine(stream);
    // A lone underscore stands for an empty value; longer texts that begin with one are kept.
    if (m_value == L"_")
        m_value.clear();
}

LRESULT GVHorizRule::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_PAINT)
    {
        const PaintContext context(Handle());
        RECT area = {};
        GetClientRect(Handle(), &area);
        // A dark line one pixel high above a light one makes the rule look engraved.
        FillArea(context, { 0, 0, area.right, 1 }, RGB(0x55, 0x55, 0x55));
        FillArea(context, { 0, 1, area.right, 2 }, RGB(0xEE, 0xEE, 0xEE));
        return 0;
    }
    if (message == WM_SETFOCUS && wParam)
        SetFocus(reinterpret_cast<HWND>(wParam)); // back to where it was
    return GVBasicWindow::OnMessage(message, wParam, lParam);
}

GVHyperLink::GVHyperLink(GVStrStream& stream, GVWind& parent) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    // A static control reports clicks and receives mouse moves only with SS_NOTIFY; Follow and the
    // hover colour depend on it.
    Create(ReadScriptValue(stream), WS_CHILD | WS_VISIBLE | WS_TABSTOP | SS_NOTIFY, 0, rectangle,
           parent.GetHandle(), 1);
    SetWindow(*this);
    // The part after the caret becomes the alternative text: "Help^topic" shows Help and keeps
    // topic.
    SplitAltText();
}

void GVHyperLink::ApplyFont(const GVFont* font)
{
    if (!font)
        return;
    // The base call comes first because it sets the plain font along with alignment and colour.
    // The underlined copy then replaces that font.
    GVWind::ApplyFont(font);
    LOGFONTW description = Describe(font->m_font);
    description.lfUnderline = TRUE;
    description.lfQuality = NONANTIALIASED_QUALITY;
    // The control uses the handle without copying the font, so the member must keep it alive as
    // long as the window draws with it.
    m_underlinedFont = Font(CreateFontIndirectW(&description));
    SendMessageW(Handle(), WM_SETFONT, reinterpret_cast<WPARAM>(static_cast<HFONT>(m_underlinedFont)), TRUE);
}

namespace
{
// Not while it is held down: another page or a browser opens.
bool IsActivatingKey(WPARAM key, LPARAM details)
{
    // Bit 30 of a key message is set when the key was already down, as in automatic repeats.
    constexpr LPARAM IsRepeated = 1 << 30;
    return (key == VK_SPACE || key == VK_RETURN) && !(details & IsRepeated);
}
}

void GVHyperLink::Follow()
{
    // A link with no bound value can still be focused and hovered, but following it does nothing.
    if (!GetBoundValue().empty())
        Broadcast(OpenCommand, 0);
}

LRESULT GVHyperLink::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message)
    {
    case WM_SETCURSOR:
        SetCursor(HandCursor());
        return TRUE;
    case WM_MOUSEMOVE:
        // One request for a leave message is enough per visit, and the repaint is needed only when
        // the colour changes.
        if (!m_isHovered)
        {
            TRACKMOUSEEVENT leaving = { sizeof leaving, TME_LEAVE, Handle(), 0 };
            TrackMouseEvent(&leaving);
            m_isHovered = true;
            RedrawArea();
        }
        break;
    case WM_MOUSELEAVE:
        m_isHovered = false;
        RedrawArea();
        break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        m_isFocused = message == WM_SETFOCUS;
        RedrawArea();
        break;
    case WM_GETDLGCODE:
    {
        // Enter would press the page's default button.
        const auto* key = reinterpret_cast<const MSG*>(lParam);
        // lParam is null when Windows asks in general rather than about one key. Only Enter is
        // claimed, so Tab still moves the focus.
        const bool isEnter = key && key->message == WM_KEYDOWN && key->wParam == VK_RETURN;
        return DLGC_WANTCHARS | (isEnter ? DLGC_WANTALLKEYS : 0);
    }
    case WM_KEYDOWN:
        if (IsActivatingKey(wParam, lParam))
            Follow();
        break;
    }
    return Static::OnMessage(message, wParam, lParam);
}

std::optional<LRESULT> GVHyperLink::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    const auto context = reinterpret_cast<HDC>(wParam);
    if (message == WM_CTLCOLORSTATIC)
    {
        const LRESULT answer = ColourText(context);
        // This must follow ColourText, which sets the ordinary text colour. With system colours
        // that one stays, and hovering changes nothing.
        if (!DisplaySettings::Instance().UsesSystemColours())
            SetTextColor(context, m_isHovered || m_isFocused ? RGB(0x50, 0x50, 0xFF) : RGB(0, 0, 255));
        return answer;
    }
    if (message == WM_COMMAND && HIWORD(wParam) == STN_CLICKED)
        Follow();
    return Static::OnReflected(message, wParam, lParam);
}
