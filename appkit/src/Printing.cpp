/*
 * Lets the user choose a printer and prints numbered pages on it through a callback. Choose must
 * succeed before Print can, because it supplies the device context that Print draws on and the
 * destructor deletes.
 */
#include "appkit/Printing.h"

#include <commdlg.h>

Printer::~Printer()
{
    if (m_context)
        DeleteDC(m_context);
}

bool Printer::Choose(HWND owner)
{
    PRINTDLGW dialog = { sizeof dialog };
    dialog.hwndOwner = owner;
    dialog.Flags = PD_RETURNDC | PD_ALLPAGES | PD_NOPAGENUMS | PD_NOSELECTION | PD_HIDEPRINTTOFILE |
                   PD_USEDEVMODECOPIESANDCOLLATE;
    const bool isChosen = PrintDlgW(&dialog);
    // Only the device context is kept; the two memory blocks of the dialog are freed whether the
    // user agreed or not.
    GlobalFree(dialog.hDevMode);
    GlobalFree(dialog.hDevNames);
    if (!isChosen)
        return false;
    if (m_context)
        DeleteDC(m_context);
    m_context = dialog.hDC;
    return m_context;
}

bool Printer::Print(const std::wstring& title, int pageCount,
                    const std::function<void(HDC context, int page)>& draw)
{
    DOCINFOW document = { sizeof document };
    document.lpszDocName = title.c_str();
    if (!m_context || StartDocW(m_context, &document) <= 0)
        return false;
    bool isTaken = true;
    for (int page = 1; isTaken && page <= pageCount; ++page)
    {
        isTaken = StartPage(m_context) > 0;
        if (isTaken)
            draw(m_context, page);
        // A page is ended only if it was started, and the first failure ends the loop. The job is
        // then aborted instead of finished.
        isTaken = isTaken && EndPage(m_context) > 0;
    }
    if (!isTaken)
        AbortDoc(m_context);
    return isTaken && EndDoc(m_context) > 0;
}
