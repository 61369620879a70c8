#pragma once

#include "registration/fields/FourCharCode.h"

#include <string>

// The text of a page script, or a piece of one, and how far it has been read. A keyword reads its operands
// one after the other. Where the text ends too early they are empty or 0.
class GVStrStream
{
public:
    explicit GVStrStream(std::wstring text) : m_text(std::move(text)) {}

    bool AtEnd() const { return m_position >= m_text.size(); }

    // 0 at the end of the text.
    wchar_t Peek() const { return AtEnd() ? L'\0' : m_text[m_position]; }
    wchar_t Get() { return AtEnd() ? L'\0' : m_text[m_position++]; }

    // Line ends are blanks too.
    void SkipBlanks();
    void SkipBlanksInLine();

    // Passes over everything up to and including the next such character.
    void SkipPast(wchar_t c);

    // A number after blanks: decimal with an optional sign and up to five digits, or hexadecimal with an
    // optional 0x. Where there is none the result is 0 and nothing is passed over.
    int ReadNumber();
    unsigned ReadHexNumber();

private:
    std::wstring m_text;
    std::size_t m_position = 0;
};

// The text of a script file: UTF-16 behind a byte-order mark, else a byte for each character.
std::wstring DecodeScriptFile(std::string_view bytes);

// After blanks, up to the next blank.
std::wstring ReadScriptWord(GVStrStream& stream);

// A word, or a text in double quotes, with the escapes \" \\ \n and \r.
std::wstring ReadScriptToken(GVStrStream& stream);

// After blanks exactly four characters, whatever they are.
FourCharCode ReadScriptTag(GVStrStream& stream);

// The rest of the line without its trailing blanks; the stream then stands at the next line.
std::wstring ReadScriptLine(GVStrStream& stream);

// The rest of the line after blanks, its \xNN escapes decoded and a reference such as "=CAPT:7" resolved.
std::wstring ReadScriptValue(GVStrStream& stream);
