/*
 * Forms the tree of script objects and gives each one common access to its window, text, value,
 * font and colours. A parent owns its children: constructing a child adds it to the parent, and
 * destroying the parent deletes it. Searches go down the tree, while notifications climb from
 * parent to parent and also reach the sender's listeners. SetWindow links an object to its window
 * and must come before calls that need a handle.
 */
#include "registration/controls/GVWind.h"

#include "appkit/Dialog.h"
#include "registration/controls/DisplaySettings.h"
#include "registration/controls/GVFont.h"
#include "registration/fields/Constraint.h"

#include <cwchar>
#include <utility>

GVWind::GVWind(GVWind* parent) : m_pParent(parent)
{
    if (parent)
        parent->AddChild(this);
}

GVWind::~GVWind()
{
    // Muting first keeps Broadcast from reaching parents and listeners while the object is being
    // taken apart.
    m_isMuted = true;
    // Each child's destructor calls RemoveChild on this object, so the front changes every time
    // and the loop ends. Children must therefore be allocated with new, and an iterator here would
    // become invalid.
    while (!m_children.empty())
        delete m_children.front(); // takes itself out of the list
    if (m_pParent)
        m_pParent->RemoveChild(this);
}

void GVWind::SetWindow(Window& window)
{
    // The pointer is stored first because RefreshTextColour redraws through GetHandle.
    m_pWindow = &window;
    SendMessageW(window.Handle(), WM_SETFONT, reinterpret_cast<WPARAM>(GetDefaultFont()), FALSE);
    RefreshTextColour();
}

GVWind* GVWind::FindByTag(FourCharCode tag)
{
    // The search is depth first and begins with the object itself, so with duplicate tags the
    // first in that order wins.
    if (m_tag == tag)
        return this;
    for (GVWind* child : m_children)
    {
        if (GVWind* found = child->FindByTag(tag))
            return found;
    }
    return nullptr;
}

GVWind* GVWind::FindByText(const std::wstring& text)
{
    // An empty text would match the first object without text, so it finds nothing.
    if (text.empty())
        return nullptr;
    if (GetText() == text)
        return this;
    for (GVWind* child : m_children)
    {
        if (GVWind* found = child->FindByText(text))
            return found;
    }
    return nullptr;
}

HWND GVWind::GetHandle() const
{
    return m_pWindow ? m_pWindow->Handle() : nullptr;
}

int GVWind::GetControlId() const
{
    return GetDlgCtrlID(GetHandle());
}

RECT GVWind::GetRect() const
{
    return RectangleInParent(GetHandle());
}

void GVWind::SetRect(const RECT& rectangle)
{
    SetWindowPos(GetHandle(), nullptr, rectangle.left, rectangle.top, rectangle.right - rectangle.left,
                 rectangle.bottom - rectangle.top, SWP_NOZORDER | SWP_NOACTIVATE);
}

void GVWind::MoveBy(int dx, int dy)
{
    RECT rectangle = GetRect();
    OffsetRect(&rectangle, dx, dy);
    SetRect(rectangle);
}

void GVWind::MoveTo(int x, int y)
{
    const RECT rectangle = GetRect();
    // The target becomes an offset: from (10, 20) to (50, 25) is a move by 40 and 5, and the size
    // is kept.
    MoveBy(x - rectangle.left, y - rectangle.top);
}

void GVWind::SetSize(int width, int height)
{
    const RECT rectangle = GetRect();
    SetRect({ rectangle.left, rectangle.top, rectangle.left + width, rectangle.top + height });
}

void GVWind::AddBorder()
{
    ChangeStyle(GetHandle(), 0, WS_BORDER);
}

bool GVWind::IsVisible() const
{
    return GetWindowLongW(GetHandle(), GWL_STYLE) & WS_VISIBLE;
}

void GVWind::Show(bool isShown)
{
    ShowWindow(GetHandle(), isShown ? SW_SHOW : SW_HIDE);
}

void GVWind::ShowChild(FourCharCode tag, bool isShown)
{
    // An unknown tag is ignored.
    if (GVWind* child = FindByTag(tag))
        child->Show(isShown);
}

void GVWind::Enable(bool isEnabled)
{
    EnableWindow(GetHandle(), isEnabled);
    RedrawArea(); // or a grey text would lie over the black one
}

void GVWind::EnableChild(FourCharCode tag, bool isEnabled)
{
    if (GVWind* child = FindByTag(tag))
        child->Enable(isEnabled);
}

void GVWind::FocusAndSelect(int start, int end)
{
    SetFocus(GetHandle());
    SendMessageW(GetHandle(), EM_SETSEL, start, end);
}

void GVWind::SetText(const std::wstring& text)
{
    SetWindowTextW(GetHandle(), text.c_str());
    // Only the first text that is not empty is kept; later changes leave it alone.
    if ((m_flags & KeepsInitialText) && m_initialText.empty())
        m_initialText = text;
}

std::wstring GVWind::GetText() const
{
    return WindowText(GetHandle());
}

void GVWind::SetTextAndRedraw(const std::wstring& text)
{
    SetText(text);
    FireEvent(WindowEvent::Changed);
}

void GVWind::Clear()
{
    SetTextAndRedraw({});
}

std::wstring GVWind::GetValue() const
{
    return GetText();
}

GVWind::ValueAndAlt GVWind::GetValueAndAlt()
{
    return { GetValue(), m_altText };
}

int GVWind::GetInt() const
{
    // Reads leading digits only: "12 kg" gives 12, and a text without a number gives 0.
    return static_cast<int>(std::wcstol(GetValue().c_str(), nullptr, 10));
}

std::wstring GVWind::GetBoundValue()
{
    return m_altText;
}

// Moves what follows the first caret into m_altText: "Next^Go on" leaves Next in the window. It
// reads the window's own text, so the window must exist. Without a caret nothing changes.
void GVWind::SplitAltText()
{
    const std::wstring text = GetText();
    const std::size_t mark = text.find(L'^');
    if (mark == text.npos)
        return;
    m_altText = text.substr(mark + 1);
    SetText(text.substr(0, mark));
}

std::wstring GVWind::SubstituteText(const std::wstring& text, bool)
{
    // By default the text comes back unchanged. Callers ask the root object, whose class may
    // override this.
    return text;
}

std::wstring GVWind::GetTagText() const
{
    return m_displayName.empty() ? m_tag.Text() : m_displayName;
}

bool GVWind::Validate()
{
    // The constraint is checked first; if it fails, the Validating event is not fired.
    return (!m_pConstraint || m_pConstraint->Check(GetValue(), m_displayName)) &&
           FireEvent(WindowEvent::Validating);
}

void GVWind::Notify(GVWind& sender, int code, LPARAM argument)
{
    // The sender is passed on unchanged, so an ancestor that overrides this knows which object
    // spoke.
    if (m_pParent)
        m_pParent->Notify(sender, code, argument);
}

void GVWind::Broadcast(int code, LPARAM argument)
{
    if (m_isMuted)
        return;
    // The object and its ancestors hear of it before the listeners do.
    Notify(*this, code, argument);
    for (GVWind* listener : m_listeners)
        listener->Notify(*this, code, argument);
}

bool GVWind::SetMuted(bool isMuted)
{
    // The previous state is returned so that a caller can restore it, which keeps nested muting
    // correct.
    return std::exchange(m_isMuted, isMuted);
}

void GVWind::ApplyFont(const GVFont* font)
{
    if (!font)
        return;
    SendMessageW(GetHandle(), WM_SETFONT, reinterpret_cast<WPARAM>(static_cast<HFONT>(font->m_font)), TRUE);
    // Does nothing here; derived classes with an alignment override it.
    SetAlignment(font->m_horizontal, font->m_vertical);
    m_textColour = m_fontColour = font->m_colour;
    RefreshColours();
}

void GVWind::SetAlignment(char, char) {}

void GVWind::RefreshColours()
{
    for (GVWind* child : m_children)
        child->RefreshColours();
}

void GVWind::RefreshTextColour()
{
    // m_fontColour is left untouched, so the font's own colour returns when system colours are
    // switched off.
    m_textColour =
        DisplaySettings::Instance().UsesSystemColours() ? GetSysColor(COLOR_WINDOWTEXT) : m_fontColour;
    RedrawArea();
}

// Prepares the context for a colour message and returns the brush as its answer. Without a
// background this is the null brush, which paints nothing, so the page stays visible behind the
// text.
LRESULT GVWind::ColourText(HDC context, HBRUSH background) const
{
    SetTextColor(context, m_textColour);
    SetBkMode(context, TRANSPARENT);
    if (background && DisplaySettings::Instance().UsesSystemColours())
        background = GetSysColorBrush(COLOR_BTNFACE); // as the page has then
    return reinterpret_cast<LRESULT>(background ? background : GetStockObject(NULL_BRUSH));
}

void GVWind::RedrawArea()
{
    // Groups paint nothing either; pages do.
    const GVWind* page = this;
    // Climbs to the nearest object whose window is a dialog, or to the root. Redrawing only the
    // control would leave its old text, since it does not erase its own background.
    while (page->m_pParent && !dynamic_cast<const Dialog*>(page->m_pWindow))
        page = page->m_pParent;
    RECT area = {};
    GetClientRect(GetHandle(), &area);
    // Two points cover the whole rectangle, from the control's coordinates to the page's.
    MapWindowPoints(GetHandle(), page->GetHandle(), reinterpret_cast<POINT*>(&area), 2);
    RedrawWindow(page->GetHandle(), &area, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
}

GVWind* GetRoot(GVWind* object)
{
    while (object && object->GetParent())
        object = object->GetParent();
    return object;
}
