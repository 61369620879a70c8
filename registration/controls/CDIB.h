#pragma once

#include "appkit/Window.h"

#include <span>
#include <string>
#include <vector>

// A picture in memory, from the resources or a BMP file, with 1, 4, 8 or 24 bits to a pixel.
class CDIB
{
public:
    CDIB() = default;
    CDIB(const CDIB&) = delete;
    CDIB& operator=(const CDIB&) = delete;

    // A bitmap resource. When there is one whose name has an M more, that is its mask: white where the
    // picture is transparent. False, and no picture, when there is none.
    bool LoadResource(const std::wstring& name);

    // The bytes of a whole BMP file. False, and no picture, when it is damaged.
    bool LoadImage(std::span<const unsigned char> file);

    void Clear();

    SIZE GetSize() const; // without a picture 0 by 0

    void SetHalftone(bool isHalftone) { m_isHalftone = isHalftone; } // smoother where it is stretched

    // Stretches the picture over the rectangle from (0, 0).
    void Paint(HDC context, int width, int height) const;

private:
    // Header, colour table and rows. They lie in a resource or in m_file.
    struct Image
    {
        const BITMAPINFO* m_pInfo = nullptr;
        const unsigned char* m_pRows = nullptr;
        SIZE m_size = {};
    };
    static Image ReadImage(std::span<const unsigned char> bytes);
    void Draw(HDC context, const Image& image, int width, int height, DWORD operation) const;

    std::vector<unsigned char> m_file;
    Image m_image;
    Image m_mask;
    bool m_isHalftone = false;
};

// A window that is filled by its picture.
class CDibWnd : public Window
{
public:
    CDIB m_picture;

    // Creates it switched off, so that clicks reach what lies behind it.
    bool CreateOver(const RECT& rectangle, HWND parent, const std::wstring& text = L"BMap");

    // Gives the inside of its parent the picture's size.
    void FitFrameToPicture();

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
};
