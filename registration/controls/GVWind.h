#pragma once

#include "registration/fields/Attachment.h"
#include "registration/fields/FourCharCode.h"

#include <memory>
#include <string>
#include <vector>
#include <windows.h>

class Constraint;
struct GVFont;
class Window;

// What an object tells the objects around it; `argument` of Notify is meant for the code. Every other code is
// the command of a button, which the wizard window carries out.
struct Notification
{
    static constexpr int StateChanged = 1001;   // the new state
    static constexpr int EntryChosen = 1002;    // the entry's index; from a pop-up menu the index plus 1
    static constexpr int MemberSelected = 1003; // the GVWind of a radio group's new choice
    static constexpr int FocusBefore = 1004;    // the group hands the focus on: to the tab stop before it,
    static constexpr int FocusBehind = 1005;    // or behind it
    static constexpr int FocusLost = 1007;
    static constexpr int KeyReleased = 1008; // also when text was pasted
};

// What the page script creates: the wizard window, pages, groups and controls, found by their field's tag. A
// second base beside that of the window (GVEdit is an Edit and a GVWind). Without a window it shows nothing,
// and its text is empty. Window thread only.
//
// An object belongs to its parent, which deletes it at its own end: create it with new and keep no pointer.
class GVWind : public Attachable
{
public:
    // Bits of the page script that mean the same for all objects; each class names its own.
    enum Flag : unsigned
    {
        StandsForChildren = 0x100,         // its children are no fields of their own
        IsNeverRefilled = 0x200,           // keeps the script's text whatever was stored
        IsRefilledForSameProduct = 0x8000, // takes a stored value only when it is this product's
        KeepsInitialText = 0x80000         // the first text is kept, to replace its references anew
    };

    explicit GVWind(GVWind* parent = nullptr);
    ~GVWind() override;

    GVWind* GetParent() const { return m_pParent; } // null for the wizard window
    const std::vector<GVWind*>& GetChildren() const { return m_children; }

    // This object or the first one below it, the parent before its children; null when there is none. An
    // empty text finds nothing.
    GVWind* FindByTag(FourCharCode tag);
    GVWind* FindByText(const std::wstring& text);

    FourCharCode GetTag() const { return m_tag; }
    void SetTag(FourCharCode tag) { m_tag = tag; }

    unsigned GetFlags() const { return m_flags; }
    void SetFlags(unsigned flags) { m_flags = flags; }
    void AddFlags(unsigned flags) { m_flags |= flags; }

    // The window; null when there is none (any more).
    HWND GetHandle() const;
    int GetControlId() const;

    // In the parent window's client area.
    RECT GetRect() const;
    void SetRect(const RECT& rectangle);
    void MoveBy(int dx, int dy);
    void MoveTo(int x, int y);
    void SetSize(int width, int height);
    void AddBorder();

    bool IsVisible() const; // it may still lie on a hidden page
    virtual void Show(bool isShown);
    void ShowChild(FourCharCode tag, bool isShown);
    virtual void Enable(bool isEnabled);
    void EnableChild(FourCharCode tag, bool isEnabled);
    void FocusAndSelect(int start, int end); // characters; (0, -1) selects all

    // The text as it is shown.
    virtual void SetText(const std::wstring& text);
    virtual std::wstring GetText() const;

    // Puts a field's value into the object: the text, or for some classes a state or a choice. Where it is a
    // text or a choice, attachments for WindowEvent::Changed run afterwards.
    virtual void SetTextAndRedraw(const std::wstring& text);
    virtual void Clear();

    // The field's value, and the alternative that is sent in its place when it is not empty: "Canada" and
    // "CA".
    struct ValueAndAlt
    {
        std::wstring m_value;
        std::wstring m_alternative;
    };
    virtual std::wstring GetValue() const;
    virtual ValueAndAlt GetValueAndAlt();
    int GetInt() const; // the value as a number

    // What a button or link leads to: the part of its script text behind '^'.
    virtual std::wstring GetBoundValue();

    // Cuts the text at its first '^'. What follows becomes the bound value and the alternative.
    void SplitAltText();

    // The text with the values of its references, which only the wizard window knows: ask GetRoot.
    virtual std::wstring SubstituteText(const std::wstring& text, bool isUrlEncoded);

    // The user himself has ticked or unticked a check box, which the wizard window remembers: tell GetRoot.
    virtual void OnBoxClicked(FourCharCode, bool) {}

    void SetInitialText(const std::wstring& text) { m_initialText = text; }
    const std::wstring& GetInitialText() const { return m_initialText; }

    // The field's name in messages; without one GetTagText gives the tag.
    void SetDisplayName(const std::wstring& name) { m_displayName = name; }
    std::wstring GetTagText() const;

    // Null: none.
    virtual void SetConstraint(const std::shared_ptr<Constraint>& constraint) { m_pConstraint = constraint; }

    // Whether the constraint and the attachments accept the value. The user has been told when not.
    virtual bool Validate();

    // Hears from an object inside this one. The base passes it on to the parent.
    virtual void Notify(GVWind& sender, int code, LPARAM argument);

    // Tells this object, and so those around it, and the listeners; nobody while the object is muted.
    void Broadcast(int code, LPARAM argument);
    bool SetMuted(bool isMuted);                                             // returns what was set before
    void AddListener(GVWind& listener) { m_listeners.push_back(&listener); } // must outlast this object

    // Takes over the font, its colour and its alignment. Null changes nothing.
    virtual void ApplyFont(const GVFont* font);
    virtual void SetAlignment(char horizontal, char vertical);
    COLORREF GetColour() const { return m_textColour; }

    // After the system's colours have changed.
    virtual void RefreshColours();

    // The wizard window tells this to the controls on a page that is left.
    virtual void OnPageEnter() {}

protected:
    // Called once the window exists. It is usually another base of the same object.
    void SetWindow(Window& window);

    // The text colour is the font's, or the system's where the user needs high contrast.
    void RefreshTextColour();

    // Answers a WM_CTLCOLOR message: the text in its colour, on the brush or, without one, on what lies
    // behind the window.
    LRESULT ColourText(HDC context, HBRUSH background = nullptr) const;

    // Draws a window without a background of its own anew, with what lies behind it.
    void RedrawArea();

    std::shared_ptr<Constraint> m_pConstraint;
    std::wstring m_displayName;

private:
    void AddChild(GVWind* child) { m_children.push_back(child); }
    void RemoveChild(GVWind* child) { std::erase(m_children, child); }

    Window* m_pWindow = nullptr;
    FourCharCode m_tag{ std::string_view() };
    GVWind* m_pParent;
    std::vector<GVWind*> m_children;
    unsigned m_flags = 0;
    bool m_isMuted = false;
    std::wstring m_altText;
    std::wstring m_initialText;
    std::vector<GVWind*> m_listeners;
    COLORREF m_textColour = 0;
    COLORREF m_fontColour = 0;
};

// The outermost object around this one: the wizard window. Null stays null.
GVWind* GetRoot(GVWind* object);
