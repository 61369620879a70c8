#include "registration/fields/GVStrStream.h"

#include "registration/fields/StringTables.h"
#include "registration/fields/TextEncodings.h"

#include <algorithm>
#include <cstring>
#include <cwchar>

void GVStrStream::SkipBlanks()
{
    while (IsBlank(Peek()))
        Get();
}

void GVStrStream::SkipBlanksInLine()
{
    while (IsBlank(Peek()) && Peek() != L'\n')
        Get();
}

void GVStrStream::SkipPast(wchar_t c)
{
    m_position = m_text.find(c, m_position);
    m_position = AtEnd() ? m_text.size() : m_position + 1;
}

int GVStrStream::ReadNumber()
{
    constexpr long Limit = 99999; // places and sizes are added up and scaled
    const wchar_t* start = m_text.c_str() + m_position;
    wchar_t* end;
    const long number = std::wcstol(start, &end, 10);
    m_position += end - start;
    return std::clamp(number, -Limit, Limit);
}

unsigned GVStrStream::ReadHexNumber()
{
    const wchar_t* start = m_text.c_str() + m_position;
    wchar_t* end;
    const unsigned long number = std::wcstoul(start, &end, 16);
    m_position += end - start;
    return number;
}

std::wstring DecodeScriptFile(std::string_view bytes)
{
    std::wstring text;
    if (bytes.starts_with("\xff\xfe"))
    {
        text.resize(bytes.size() / sizeof(wchar_t) - 1);
        std::memcpy(text.data(), bytes.data() + sizeof(wchar_t), text.size() * sizeof(wchar_t));
    }
    else
        for (const char c : bytes)
            text += static_cast<unsigned char>(c);
    return text;
}

std::wstring ReadScriptWord(GVStrStream& stream)
{
    stream.SkipBlanks();
    std::wstring word;
    while (!stream.AtEnd() && !IsBlank(stream.Peek()))
        word += stream.Get();
    return word;
}

std::wstring ReadScriptToken(GVStrStream& stream)
{
    stream.SkipBlanks();
    const bool quoted = stream.Peek() == L'"';
    if (quoted)
        stream.Get();

    std::wstring token;
    // A line feed ends every token but stays, so that what reads the rest of this line does not take the
    // next.
    while (!stream.AtEnd() && stream.Peek() != L'\n')
    {
        const wchar_t c = stream.Get();
        if (quoted ? c == L'"' : IsBlank(c))
            break;
        const wchar_t next = c == L'\\' ? stream.Peek() : L'\0';
        if (next == L'"' || next == L'\\')
            token += stream.Get();
        else if (next == L'n' || next == L'r')
            token += stream.Get() == L'n' ? L'\n' : L'\r';
        else
            token += c;
    }
    return token;
}

FourCharCode ReadScriptTag(GVStrStream& stream)
{
    stream.SkipBlanks();
    std::wstring tag;
    while (!stream.AtEnd() && tag.size() < 4)
        tag += stream.Get();
    return FourCharCode(tag);
}

std::wstring ReadScriptLine(GVStrStream& stream)
{
    std::wstring line;
    while (!stream.AtEnd() && stream.Peek() != L'\n')
        line += stream.Get();
    stream.Get();
    return TrimTrailingBlanks(line);
}

std::wstring ReadScriptValue(GVStrStream& stream)
{
    stream.SkipBlanksInLine();
    return ResolveTableRef(DecodeHexEscapes(ReadScriptLine(stream)));
}
