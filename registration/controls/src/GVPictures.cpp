/*
 * Builds picture controls from a script stream: a plain bitmap window, a push button with a
 * picture, and a button whose face follows the pointer. The constructors read their fields in a
 * fixed order, so each read depends on the ones before it. Once the window exists, SetWindow
 * attaches it to the GVWind base, and only then can text be split or colours refreshed. Both
 * buttons end in SendCommand, one from a reflected click and the other from its own mouse
 * handling.
 */
#include "registration/controls/GVPictures.h"

#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/controls/DisplaySettings.h"
#include "registration/controls/src/Pictures.h"

GVDibWind::GVDibWind(GVStrStream& stream, GVWind& parent) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    const int left = stream.ReadNumber();
    const int top = stream.ReadNumber();
    SetFlags(stream.ReadHexNumber());
    const std::wstring name = ReadScriptToken(stream);
    stream.SkipBlanksInLine();
    // The window text is optional: at the end of the line or stream, BMap stands in, so the next
    // line is not consumed.
    const std::wstring text =
        stream.AtEnd() || stream.Peek() == L'\n' ? std::wstring(L"BMap") : ReadScriptToken(stream);

    constexpr std::wstring_view FilePrefix = L"file:";
    // The prefix is matched in any case and then cut off: "File:logo.bmp" gives the path
    // "logo.bmp", after substitution by the root object. A name without it is a resource name.
    if (LowerCase(name.substr(0, FilePrefix.size())) == FilePrefix)
    {
        const std::wstring path = GetRoot(this)->SubstituteText(name.substr(FilePrefix.size()), false);
        if (const std::optional<std::string> file = ReadWholeFile(path))
            m_picture.LoadImage({ reinterpret_cast<const unsigned char*>(file->data()), file->size() });
    }
    else
        m_picture.LoadResource(name);
    m_picture.SetHalftone(GetFlags() & IsHalftone);

    // The script gives only the top left corner, so the picture must be loaded before the
    // rectangle can be computed.
    const SIZE size = m_picture.GetSize();
    m_rectangle = ScaleToDisplay({ left, top, left + size.cx, top + size.cy });
    CreateOver(m_rectangle, parent.GetHandle(), text);
    SetWindow(*this);
    RefreshColours();
}

void GVDibWind::RefreshColours()
{
    const bool isHidden = (GetFlags() & HidesInContrast) && DisplaySettings::Instance().m_isHighContrast;
    // Hiding shrinks the window to nothing at its own corner. m_rectangle keeps the full size, so
    // a later call can restore it.
    SetRect(isHidden ? RECT{ m_rectangle.left, m_rectangle.top, m_rectangle.left, m_rectangle.top }
                     : m_rectangle);
}

GVGraphicButton::GVGraphicButton(GVStrStream& stream, GVWind& parent)
    : GVControl(parent, ReadScriptTag(stream))
{
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    const int id = stream.ReadNumber();
    m_command = stream.ReadNumber();
    // The flags must be set before Create, which derives the tab stop from them.
    SetFlags(stream.ReadHexNumber());
    const std::wstring picture = ReadScriptToken(stream);
    Create(ReadScriptValue(stream),
           WS_CHILD | WS_VISIBLE | BS_OWNERDRAW | (GetFlags() & TakesFocus ? WS_TABSTOP : 0), 0, rectangle,
           parent.GetHandle(), id);
    SetWindow(*this);
    SplitAltText();
    SetFaces(LoadScaledPicture(picture));
}

LRESULT GVGraphicButton::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SETCURSOR && (GetFlags() & HasHandCursor))
    {
        SetCursor(HandCursor());
        return TRUE;
    }
    return BitmapButton::OnMessage(message, wParam, lParam);
}

std::optional<LRESULT> GVGraphicButton::OnReflected(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED)
        return BitmapButton::OnReflected(message, wParam, lParam);
    SendCommand();
    return 0;
}

void GVGraphicButton::OnDraw(const DRAWITEMSTRUCT& item)
{
    BitmapButton::OnDraw(item);
    if ((GetFlags() & TakesFocus) && (item.itemState & ODS_FOCUS))
        DrawFocusRect(item.hDC, &item.rcItem);
}

CHoverButton::CHoverButton(GVStrStream& stream, GVWind& parent) : GVControl(parent, ReadScriptTag(stream))
{
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    const int id = stream.ReadNumber();
    m_command = stream.ReadNumber();
    Create(ReadScriptValue(stream), WS_CHILD | WS_VISIBLE | BS_OWNERDRAW, 0, rectangle, parent.GetHandle(),
           id);
    SetWindow(*this);
    SplitAltText();
    // The names use the text left by SplitAltText: "Next^Go on" loads NextU and NextD. Splitting
    // later would put the alternative text into the resource names.
    SetFaces(LoadScaledPicture(GetText() + L'U'), LoadScaledPicture(GetText() + L'D'));
}

LRESULT CHoverButton::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message)
    {
    case WM_MOUSEMOVE:
        if (!IsPushed())
        {
            // Windows reports a leave just once per request, so one is made on each entry, when
            // the pushed state is still off.
            TRACKMOUSEEVENT leaving = { sizeof leaving, TME_LEAVE, Handle(), 0 };
            TrackMouseEvent(&leaving);
            SetPushed(true);
        }
        return 0;
    case WM_MOUSELEAVE:
        SetPushed(false);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        // Presses are swallowed so that the standard button does not start its own click handling;
        // the release below sends the command.
        return 0;
    case WM_LBUTTONUP:
        // A release counts only while the pointer has set the pushed state. Clearing it first
        // means that a second release without a mouse move in between sends nothing.
        if (IsPushed())
        {
            SetPushed(false);
            SendCommand();
        }
        return 0;
    }
    return BitmapButton::OnMessage(message, wParam, lParam);
}
