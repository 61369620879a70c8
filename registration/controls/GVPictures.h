#pragma once

#include "appkit/Controls.h"
#include "registration/controls/CDIB.h"
#include "registration/controls/GVControl.h"
#include "registration/fields/GVStrStream.h"

// Pictures on pages. The constructors read what follows the keyword that the class is made for.

// GRAPHIC: a picture from the resources or, with a name such as "file:C:\logo.bmp", from a file.
class GVDibWind : public CDibWnd, public GVWind
{
public:
    static constexpr unsigned IsHalftone = 0x1;
    static constexpr unsigned HidesInContrast = 0x2; // where the user needs high contrast

    GVDibWind(GVStrStream& stream, GVWind& parent);

    void RefreshColours() override;

private:
    RECT m_rectangle; // on this display
};

// GRAPHICBUTTON: a picture as a button.
class GVGraphicButton : public BitmapButton, public GVControl
{
public:
    static constexpr unsigned HasHandCursor = 0x200000;
    static constexpr unsigned TakesFocus = 0x800000;

    GVGraphicButton(GVStrStream& stream, GVWind& parent);

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;
    void OnDraw(const DRAWITEMSTRUCT& item) override;
};

// HOVERBUTTON: looks pushed while the pointer is over it. The pictures are the resources NAMEU and NAMED.
class CHoverButton : public BitmapButton, public GVControl
{
public:
    CHoverButton(GVStrStream& stream, GVWind& parent);

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
};
