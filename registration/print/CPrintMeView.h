#pragma once

#include "registration/fields/FieldList.h"

#include <string>
#include <windows.h>

// A registration on one sheet of paper: in PDF417 symbols for the machine that receives it, and as a list for
// people. It goes out by fax, or folded to a letter with address and stamp on its outside.
class CPrintMeView
{
public:
    // The list must outlast the object.
    CPrintMeView(const FieldList& fields, bool isMailForm);

    // False when the page does not hold all symbols.
    bool HasRoom() const;

    // Asks for the printer. False when the user cancels, or when there is not room: nothing is printed then.
    bool Print(HWND owner) const;

private:
    void OnPrint(HDC context) const;
    void DrawMailBackPage(HDC context) const;
    void DrawFaxHead(HDC context) const;
    void DrawSymbols(HDC context) const;
    void ListFields(HDC context) const;

    // Of the symbols.
    int GetTop() const;
    int GetBottom() const;

    const FieldList& m_fields;
    bool m_isMailForm;
    std::string m_text; // what the symbols hold
};
