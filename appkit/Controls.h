#pragma once

#include "appkit/Gdi.h"
#include "appkit/Window.h"

// Windows' own controls, created (Window::Create) or attached to a control of a dialog (Window::Attach).

// Push buttons, check boxes, radio buttons and group boxes, by style (BS_...).
class Button : public Window
{
public:
    Button() : Window(L"BUTTON") {}

    bool IsChecked() const; // also the third state of a three-state box
    void SetChecked(bool isChecked);

    bool IsPushed() const; // how it looks at the moment
    void SetPushed(bool isPushed);

protected:
    // Draws a button of style BS_OWNERDRAW; the base draws nothing.
    virtual void OnDraw(const DRAWITEMSTRUCT& item);
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;
};

// A button that is a picture, drawn at its own size from the top left corner. Create it with BS_OWNERDRAW.
class BitmapButton : public Button
{
public:
    // Without a second picture it looks the same while pushed.
    void SetFaces(Bitmap up, Bitmap down = {});

protected:
    void OnDraw(const DRAWITEMSTRUCT& item) override;

private:
    Bitmap m_up;
    Bitmap m_down;
};

// Texts, and pictures by style (SS_BITMAP, SS_ICON).
class Static : public Window
{
public:
    Static() : Window(L"STATIC") {}

    // The picture stays the caller's and must last as long as it is shown; null removes it.
    void SetPicture(HBITMAP picture);
    void SetPicture(HICON picture);
};

class Edit : public Window
{
public:
    Edit() : Window(L"EDIT") {}

    // Selects characters and scrolls to them; (0, -1) is the whole text.
    void SelectText(int start, int end);
    std::pair<int, int> SelectedText() const; // start and end
};

// A drop-down list, with CBS_DROPDOWN under an edit field. The rectangle's height is that of the open list.
class ComboBox : public Window
{
public:
    ComboBox() : Window(L"COMBOBOX") {}

    void AddEntry(const std::wstring& text);
    void RemoveEntries();
    int EntryCount() const;
    std::wstring EntryText(int index) const;       // empty when there is no such entry
    int FindEntry(const std::wstring& text) const; // the whole text, in any case of letters; -1: none
    int SelectedEntry() const;                     // -1: none
    void SelectEntry(int index);                   // sends no notification
};
