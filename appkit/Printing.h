#pragma once

#include <functional>
#include <string>
#include <windows.h>

// The printer that the user chose in the print dialog.
class Printer
{
public:
    Printer() = default;
    Printer(const Printer&) = delete;
    ~Printer();

    // Shows the dialog. False when the user cancels it or has no printer, which the dialog says itself.
    bool Choose(HWND owner);

    // Prints a document under the title that the printer's queue shows: `draw` draws one page, numbered from
    // 1, in the printer's units. False when the printer does not take it; nothing of it is printed then.
    bool Print(const std::wstring& title, int pageCount,
               const std::function<void(HDC context, int page)>& draw);

private:
    HDC m_context = nullptr;
};
