#pragma once

#include "appkit/Window.h"

#include <span>
#include <string>
#include <vector>

// A picture in the form of a BMP file without its file header: header, colour table, rows.
class CDIB
{
public:
    // A bitmap resource. One whose name has an M more is its mask: white where the picture is transparent.
    // False, and no picture, when there is none.
    bool LoadResource(const std::wstring& name);

    // A whole BMP file, with 1, 4, 8 or 24 bits to a pixel. False, and no picture, when it is damaged.
    bool LoadImage(std::span<const unsigned char> file);

    void Clear();

    SIZE GetSize() const; // nothing is 0 by 0

    void SetHalftone(bool isHalftone) { m_isHalftone = isHalftone; } // smoother when it is stretched

    // Fills the rectangle from (0, 0).
    void Paint(HDC context, int width, int height) const;

private:
    std::vector<unsigned char> m_own; // what m_image refers to, unless that is a resource
    std::span<const unsigned char> m_image;
    std::span<const unsigned char> m_mask;
    bool m_isHalftone = false;
};

// A window that is filled by its picture.
class CDibWnd : public Window
{
public:
    CDIB m_picture;

    // Creates it switched off, so that clicks reach what lies behind it.
    bool CreateOver(const RECT& rectangle, HWND parent, const std::wstring& text = L"BMap");

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
};
