#pragma once

#include <string>
#include <utility>
#include <windows.h>

// Owners of what Windows' drawing functions need, each freed at the end of its scope. They convert to the
// plain handle and so go straight into those functions.

// A font, bitmap, brush or palette. While it is selected into a device context it must not end.
template<class Handle>
class GdiObject
{
public:
    GdiObject() = default;
    explicit GdiObject(Handle handle) : m_handle(handle) {}
    GdiObject(GdiObject&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}
    GdiObject& operator=(GdiObject&& other) noexcept
    {
        std::swap(m_handle, other.m_handle);
        return *this;
    }
    ~GdiObject()
    {
        if (m_handle)
            DeleteObject(m_handle);
    }

    operator Handle() const { return m_handle; }

private:
    Handle m_handle = nullptr;
};

using Font = GdiObject<HFONT>;
using Bitmap = GdiObject<HBITMAP>;
using Brush = GdiObject<HBRUSH>;
using Palette = GdiObject<HPALETTE>;

// The context of a window's WM_PAINT message.
class PaintContext
{
public:
    explicit PaintContext(HWND window) : m_window(window) { BeginPaint(window, &m_paint); }
    PaintContext(const PaintContext&) = delete;
    ~PaintContext() { EndPaint(m_window, &m_paint); }
    operator HDC() const { return m_paint.hdc; }

private:
    HWND m_window;
    PAINTSTRUCT m_paint;
};

// A window's client area outside of WM_PAINT; with null the screen.
class WindowContext
{
public:
    explicit WindowContext(HWND window) : m_window(window), m_context(GetDC(window)) {}
    WindowContext(const WindowContext&) = delete;
    ~WindowContext() { ReleaseDC(m_window, m_context); }
    operator HDC() const { return m_context; }

private:
    HWND m_window;
    HDC m_context;
};

// A context in memory, to draw into or from a bitmap that is selected into it.
class MemoryContext
{
public:
    explicit MemoryContext(HDC like) : m_context(CreateCompatibleDC(like)) {}
    MemoryContext(const MemoryContext&) = delete;
    ~MemoryContext() { DeleteDC(m_context); }
    operator HDC() const { return m_context; }

private:
    HDC m_context;
};

// Selects an object into a context and puts the previous one back at the end.
class SelectedObject
{
public:
    SelectedObject(HDC context, HGDIOBJ object)
        : m_context(context), m_previous(SelectObject(context, object))
    {
    }
    SelectedObject(const SelectedObject&) = delete;
    ~SelectedObject() { SelectObject(m_context, m_previous); }

private:
    HDC m_context;
    HGDIOBJ m_previous;
};

// A font by its size in tenths of a point, for the given context or, with null, the screen.
Font PointFont(int tenthsOfPoint, const std::wstring& face, HDC context = nullptr);

// A font's description, to make a changed copy with CreateFontIndirectW. A null font gives the system's.
LOGFONTW Describe(HFONT font);

// A bitmap resource with its own colours; null when there is none.
Bitmap LoadBitmapResource(const wchar_t* name);

SIZE BitmapSize(HBITMAP bitmap);

// Draws the whole bitmap, stretched to the rectangle.
void DrawBitmap(HDC context, HBITMAP bitmap, const RECT& rectangle);

void FillArea(HDC context, const RECT& rectangle, COLORREF colour);
