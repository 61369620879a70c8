#include "registration/controls/CDIB.h"

#include "appkit/Gdi.h"
#include "appkit/Resources.h"

#include <cstring>

namespace
{
template<class T>
T ReadAt(std::span<const unsigned char> bytes, std::size_t offset)
{
    T value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}
}

// Empty unless all that the header promises is there: a picture file may come from anywhere.
CDIB::Image CDIB::ReadImage(std::span<const unsigned char> bytes)
{
    constexpr std::size_t CoreSize = sizeof(BITMAPCOREHEADER);
    constexpr std::size_t InfoSize = sizeof(BITMAPINFOHEADER);
    if (bytes.size() < CoreSize)
        return {};
    const std::size_t headerSize = ReadAt<DWORD>(bytes, 0);
    std::int64_t width;
    std::int64_t height;
    std::uint64_t bitCount;
    std::uint64_t colourCount = 0;
    if (headerSize == CoreSize)
    {
        const auto header = ReadAt<BITMAPCOREHEADER>(bytes, 0);
        width = header.bcWidth;
        height = header.bcHeight;
        bitCount = header.bcBitCount;
    }
    else if (headerSize >= InfoSize && bytes.size() >= headerSize)
    {
        const auto header = ReadAt<BITMAPINFOHEADER>(bytes, 0);
        if (header.biCompression != BI_RGB)
            return {};
        width = header.biWidth;
        height = header.biHeight < 0 ? -static_cast<std::int64_t>(header.biHeight) : header.biHeight;
        bitCount = header.biBitCount;
        colourCount = header.biClrUsed;
    }
    else
        return {};

    const bool hasColourTable = bitCount == 1 || bitCount == 4 || bitCount == 8;
    if (width <= 0 || height <= 0 || !(hasColourTable || bitCount == 24) ||
        (hasColourTable && colourCount > 1u << bitCount))
        return {};
    if (hasColourTable && colourCount == 0)
        colourCount = 1u << bitCount;

    const std::uint64_t colourSize = headerSize == CoreSize ? sizeof(RGBTRIPLE) : sizeof(RGBQUAD);
    const std::uint64_t rowsAt = headerSize + colourCount * colourSize;
    const std::uint64_t rowSize = (bitCount * width + 31) / 32 * 4;
    if (rowsAt > bytes.size() || rowSize * height > bytes.size() - rowsAt)
        return {};
    return { reinterpret_cast<const BITMAPINFO*>(bytes.data()),
             bytes.data() + rowsAt,
             { static_cast<LONG>(width), static_cast<LONG>(height) } };
}

void CDIB::Clear()
{
    m_image = {};
    m_mask = {};
    m_file.clear();
}

bool CDIB::LoadResource(const std::wstring& name)
{
    const wchar_t* const bitmapType = MAKEINTRESOURCEW(2 /* RT_BITMAP */);
    Clear();
    m_image = ReadImage(LoadData(bitmapType, name.c_str()));
    m_mask = ReadImage(LoadData(bitmapType, (name + L'M').c_str()));
    return m_image.m_pInfo;
}

bool CDIB::LoadImage(std::span<const unsigned char> file)
{
    Clear();
    if (file.size() < sizeof(BITMAPFILEHEADER) || file[0] != 'B' || file[1] != 'M')
        return false;
    m_file.assign(file.begin() + sizeof(BITMAPFILEHEADER), file.end());
    m_image = ReadImage(m_file);
    return m_image.m_pInfo;
}

SIZE CDIB::GetSize() const
{
    return m_image.m_size;
}

void CDIB::Draw(HDC context, const Image& image, int width, int height, DWORD operation) const
{
    StretchDIBits(context, 0, 0, width, height, 0, 0, image.m_size.cx, image.m_size.cy, image.m_pRows,
                  image.m_pInfo, DIB_RGB_COLORS, operation);
}

void CDIB::Paint(HDC context, int width, int height) const
{
    if (!m_image.m_pInfo)
        return;
    // A mask must stay black and white.
    SetStretchBltMode(context, m_isHalftone && !m_mask.m_pInfo ? HALFTONE : COLORONCOLOR);
    SetBrushOrgEx(context, 0, 0, nullptr); // HALFTONE needs it
    if (!m_mask.m_pInfo)
    {
        Draw(context, m_image, width, height, SRCCOPY);
        return;
    }
    // Black in the mask clears the place for the picture; where it is white the picture undoes itself.
    Draw(context, m_image, width, height, SRCINVERT);
    Draw(context, m_mask, width, height, SRCAND);
    Draw(context, m_image, width, height, SRCINVERT);
}

bool CDibWnd::CreateOver(const RECT& rectangle, HWND parent, const std::wstring& text)
{
    return Create(text, WS_CHILD | WS_VISIBLE | WS_DISABLED, 0, rectangle, parent, 333);
}

LRESULT CDibWnd::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_PAINT)
        return Window::OnMessage(message, wParam, lParam);
    const PaintContext context(Handle());
    RECT area = {};
    GetClientRect(Handle(), &area);
    m_picture.Paint(context, area.right, area.bottom);
    return 0;
}

void CDibWnd::FitFrameToPicture()
{
    const HWND frame = GetParent(Handle());
    const SIZE size = m_picture.GetSize();
    RECT outside = { 0, 0, size.cx, size.cy };
    AdjustWindowRectEx(&outside, GetWindowLongW(frame, GWL_STYLE), GetMenu(frame) != nullptr,
                       GetWindowLongW(frame, GWL_EXSTYLE));
    SetWindowPos(frame, nullptr, 0, 0, outside.right - outside.left, outside.bottom - outside.top,
                 SWP_NOMOVE | SWP_NOZORDER);
}
