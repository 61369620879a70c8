#pragma once

#include "appkit/Controls.h"
#include "appkit/Gdi.h"
#include "registration/controls/GVGroups.h"

// Elements that show something, or only hold a value. The constructors read what follows the keyword that the
// class is made for.

// CAPTION, and SUBCAPTION, whose references to fields are replaced anew whenever its page is shown.
class GVCaption : public Static, public GVWind
{
public:
    GVCaption(GVStrStream& stream, GVWind& parent, bool hasReferences = false);

    void SetText(const std::wstring& text) override;
    void Clear() override {}
    void SetAlignment(char horizontal, char vertical) override;
    void RefreshColours() override { RefreshTextColour(); }

protected:
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;
};

// BOX: a frame with a caption.
class GVBox : public Button, public GVWind
{
public:
    GVBox(GVStrStream& stream, GVWind& parent);

    void RefreshColours() override { RefreshTextColour(); }

protected:
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    Brush m_background;
};

// DATAHOLDER: a field without a window.
class GVDataHolder : public GVWind
{
public:
    GVDataHolder(GVStrStream& stream, GVWind& parent);

    void SetTextAndRedraw(const std::wstring& text) override { m_value = text; }
    std::wstring GetValue() const override { return m_value; }
    bool Validate() override { return true; }

private:
    std::wstring m_value;
};

// HORIZRULE: a thin line.
class GVHorizRule : public GVBasicWindow
{
public:
    using GVBasicWindow::GVBasicWindow;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
};

// HYPERLINK: its bound value is the address, which the wizard window opens.
class GVHyperLink : public Static, public GVWind
{
public:
    static constexpr int OpenCommand = 826;

    GVHyperLink(GVStrStream& stream, GVWind& parent);

    void Clear() override {}
    void ApplyFont(const GVFont* font) override;
    void RefreshColours() override { RefreshTextColour(); }

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void Follow();

    Font m_underlinedFont;
    bool m_isHovered = false;
    bool m_isFocused = false;
};
