#include "registration/fields/Constraint.h"

#include "registration/fields/KeyFilter.h"
#include "registration/fields/TextEncodings.h"

#include <algorithm>
#include <windows.h>

namespace
{
std::vector<std::shared_ptr<Constraint>> s_constraints;
bool s_isQuiet;

std::wstring Message(const wchar_t* defaultText, int number)
{
    return StringTableMgr::GetText(defaultText, number, "CNST");
}

std::wstring RequiredCaption()
{
    return Message(L"Required", 2);
}

bool IsDigit(wchar_t c)
{
    return c >= L'0' && c <= L'9';
}

bool IsLetter(wchar_t c)
{
    return (c >= L'A' && c <= L'Z') || (c >= L'a' && c <= L'z');
}

bool IsEmailAddress(std::wstring_view text)
{
    const std::size_t at = text.find(L'@');
    const std::size_t lastDot = text.rfind(L'.');
    return at != text.npos && at > 0 && text.find(L'@', at + 1) == text.npos &&
           text.find(L"..") == text.npos && lastDot != text.npos && lastDot > at + 1 &&
           lastDot + 1 < text.size() && text[0] != L'.' && text[at + 1] != L'.' &&
           std::ranges::none_of(text, IsBlank);
}
}

Constraint::Constraint(GVStrStream& stream) : m_name(ReadScriptWord(stream)), m_flags(stream.ReadHexNumber())
{
    m_minimum = stream.ReadNumber();
    const int maximum = stream.ReadNumber();
    if (maximum > 0)
        m_maximum = maximum;
    if (m_flags & AllowedChars)
        SetAllowedChars(ReadScriptLine(stream));
}

bool Constraint::Check(const std::wstring& value, const std::wstring& displayName)
{
    const std::wstring counted = m_flags & Untrimmed ? value : TrimBlanks(value);
    const int length = static_cast<int>(counted.size());
    if ((m_flags & Required) && counted.empty())
    {
        ShowError(displayName.empty() ? Message(L"The selected field must be filled in.", 1)
                                      : ExpandText(Message(L"Please enter your %s.", 18), { displayName }),
                  RequiredCaption());
        return false;
    }
    if (length > 0 && length < m_minimum)
    {
        ShowError(
            ExpandText(Message(L"The selected field must have a length of at least %ld.", 4), { m_minimum }),
            Message(L"Minimum Length", 3));
        return false;
    }
    if (static_cast<int>(value.size()) > m_maximum)
    {
        ShowError(ExpandText(Message(L"The selected field can only hold %ld characters.", 6), { m_maximum }),
                  Message(L"Maximum Length", 5));
        return false;
    }
    if ((m_flags & Email) && !value.empty() && !IsEmailAddress(value))
    {
        ShowError(Message(L"A valid E-Mail address is required.", 8), RequiredCaption());
        return false;
    }
    return CheckCharacters(value, displayName);
}

bool Constraint::CheckCharacters(const std::wstring& value, const std::wstring& displayName)
{
    if (m_flags & AllowedChars)
    {
        const auto refused =
            std::ranges::find_if(value, [this](wchar_t c) { return c >= 32 && !IsAllowed(c); });
        if (refused != value.end())
            ReportError(64, displayName, *refused);
        return refused == value.end();
    }

    const struct
    {
        unsigned flags;
        bool takesLetters;
        bool takesDigits;
        int number;
        const wchar_t* text;
    } rules[] = {
        { Letters | Digits, true, true, 14, L"The selected field must contain only numbers and letters." },
        { PlainDigits, false, true, 9, L"The selected field must contain only numbers." },
        { Digits, false, true, 13, L"The selected field must contain only numbers." },
        { Letters, true, false, 12, L"The selected field must contain only letters." },
    };
    const auto rule =
        std::ranges::find_if(rules, [this](const auto& r) { return (m_flags & r.flags) == r.flags; });
    if (rule == std::end(rules))
        return true;
    const auto fits = [&](wchar_t c)
    { return (rule->takesLetters && IsLetter(c)) || (rule->takesDigits && IsDigit(c)); };
    if (std::ranges::all_of(value, fits))
        return true;
    ShowError(Message(rule->text, rule->number), RequiredCaption());
    return false;
}

void Constraint::SetAllowedChars(const std::wstring& text)
{
    GVStrStream tokens(text);
    for (std::wstring token; !(token = ReadScriptWord(tokens)).empty();)
    {
        if (token == L"\\")
            AllowRange(L' ', L' ');
        else if (token.size() == 3 && token[1] == L'-')
            AllowRange(token[0], token[2]);
        else
        {
            for (const wchar_t c : token)
                AllowRange(c, c);
        }
    }
}

bool Constraint::IsAllowed(wchar_t c) const
{
    return std::ranges::any_of(m_allowed,
                               [&](const auto& range) { return c >= range.first && c <= range.second; });
}

void Constraint::SetTries(int limit, FourCharCode messageTable, int messageNumber)
{
    m_triesLimit = limit;
    m_triesTable = messageTable;
    m_triesNumber = messageNumber;
    m_errorCount = 0;
}

void Constraint::ShowError(std::wstring text, std::wstring caption)
{
    if (s_isQuiet)
        return;
    ++m_errorCount;
    if (m_triesLimit > 0 && m_errorCount > m_triesLimit)
    {
        text =
            StringTableMgr::GetText(L"Too many errors validating constraints.", m_triesNumber, m_triesTable);
        caption = RequiredCaption();
    }
    ShowCheckMessage(text, caption);
}

void Constraint::ReportError(unsigned kind, const std::wstring& displayName, wchar_t character)
{
    if (kind == 32)
        ShowError(ExpandText(Message(L"You may not use a future date for %s.", 16), { displayName }),
                  RequiredCaption());
    else if (kind == 64)
        ShowError(
            ExpandText(Message(L"The character '%c' is not allowable in %s", 17), { character, displayName }),
            RequiredCaption());
}

MaskConstraint::MaskConstraint(GVStrStream& stream)
{
    m_name = ReadScriptWord(stream);
    m_flags = stream.ReadHexNumber() | Masked;
    m_mask = ReadScriptWord(stream);
    m_template = ReadScriptWord(stream);
    std::ranges::replace(m_mask, L'S', L' ');
    std::ranges::replace(m_template, L'S', L' ');
}

bool MaskConstraint::Check(const std::wstring& value, const std::wstring&)
{
    const bool matches = KeyFilter(m_mask).Matches(value);
    if (GetFlags() & Required)
    {
        if (matches && !value.empty())
            return true;
        ShowCheckMessage(ExpandText(Message(L"The selected field should look like %s.", 10), { m_mask }),
                         RequiredCaption());
        return false;
    }
    if (matches || value == m_template)
        return true;
    ShowCheckMessage(
        Message(L"The selected field must be completely filled out or not filled out at all.", 11),
        RequiredCaption());
    return false;
}

Constraint& AddConstraint(std::unique_ptr<Constraint> constraint)
{
    return *s_constraints.emplace_back(std::move(constraint));
}

std::shared_ptr<Constraint> FindConstraint(const std::wstring& name)
{
    const auto found = std::ranges::find(s_constraints, name, &Constraint::GetName);
    return found == s_constraints.end() ? nullptr : *found;
}

void ClearConstraints()
{
    s_constraints.clear();
}

QuietChecks::QuietChecks(bool isQuiet) : m_wasQuiet(std::exchange(s_isQuiet, isQuiet)) {}

QuietChecks::~QuietChecks()
{
    s_isQuiet = m_wasQuiet;
}

bool QuietChecks::IsQuiet()
{
    return s_isQuiet;
}

void ShowCheckMessage(const std::wstring& text, const std::wstring& caption)
{
    if (!s_isQuiet)
        MessageBoxW(nullptr, text.c_str(), caption.c_str(), MB_ICONWARNING | MB_TASKMODAL | MB_TOPMOST);
}
