#pragma once

#include "registration/fields/GVStrStream.h"
#include "registration/fields/StringTables.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

// A rule of the page script for what the user may enter. Any number of controls share it. A check that fails
// tells the user why, with the texts of the string table CNST.
class Constraint
{
public:
    enum Flag : unsigned
    {
        Required = 0x1,
        Letters = 0x2, // with Digits: letters and digits
        Digits = 0x4,
        Email = 0x8,
        PlainDigits = 0x10,
        NoFutureDate = 0x20,
        AllowedChars = 0x40, // edit fields refuse other keys at once
        Masked = 0x10000,    // a MaskConstraint
        TemplateIsEmpty = 0x20000,
        Untrimmed = 0x40000 // blanks at the ends count
    };

    // Reads what follows the keyword CONSTRAINT: name, flags, minimum, maximum, allowed characters.
    explicit Constraint(GVStrStream& stream);
    virtual ~Constraint() = default;

    // The display name is the field's in messages; it may be empty.
    virtual bool Check(const std::wstring& value, const std::wstring& displayName);

    const std::wstring& GetName() const { return m_name; }
    int GetMaximumLength() const { return m_maximum; }
    unsigned GetFlags() const { return m_flags; }
    void SetFlags(unsigned add, unsigned remove) { m_flags = (m_flags | add) & ~remove; }

    // Tokens with blanks between them: "a-z" a range, "\" the blank, anything else its characters.
    void SetAllowedChars(const std::wstring& text);
    void AllowRange(wchar_t first, wchar_t last) { m_allowed.emplace_back(first, last); }
    bool IsAllowed(wchar_t c) const;

    // From the error after the limit on the user sees this message of a string table instead; 0: no limit.
    void SetTries(int limit, FourCharCode messageTable, int messageNumber);

    // Shows a message and counts it as an error.
    void ShowError(std::wstring text, std::wstring caption);

    // Kind 32: a date in the future; kind 64: a character that is not allowed.
    void ReportError(unsigned kind, const std::wstring& displayName, wchar_t character = 0);

protected:
    Constraint() = default;

    std::wstring m_name;
    unsigned m_flags = 0;

private:
    bool CheckCharacters(const std::wstring& value, const std::wstring& displayName);

    int m_maximum = 32767;
    int m_minimum = 0;
    std::vector<std::pair<wchar_t, wchar_t>> m_allowed;
    int m_triesLimit = 0;
    FourCharCode m_triesTable;
    int m_triesNumber = 0;
    int m_errorCount = 0;
};

// The value must have the form of a mask (KeyFilter.h).
class MaskConstraint : public Constraint
{
public:
    // Reads what follows the keyword MASK: name, flags, mask, template; an 'S' in the last two stands for a
    // blank.
    explicit MaskConstraint(GVStrStream& stream);

    bool Check(const std::wstring& value, const std::wstring& displayName) override;

    const std::wstring& GetMask() const { return m_mask; }
    const std::wstring& GetTemplate() const { return m_template; }

private:
    std::wstring m_mask;
    std::wstring m_template;
};

// Accepts every value, even the entry of a combo box that only asks for a choice.
class MFGRConstraint : public Constraint
{
public:
    bool Check(const std::wstring&, const std::wstring&) override { return true; }
};

// The constraints of the page script, in the order in which they were defined. The first with the name is
// found. Controls keep theirs when the list is cleared.
Constraint& AddConstraint(std::unique_ptr<Constraint> constraint);
std::shared_ptr<Constraint> FindConstraint(const std::wstring& name);
void ClearConstraints();

// While one exists, checks fail without a message and count no errors.
class QuietChecks
{
public:
    explicit QuietChecks(bool isQuiet = true);
    ~QuietChecks();
    QuietChecks(const QuietChecks&) = delete;
    QuietChecks& operator=(const QuietChecks&) = delete;

    static bool IsQuiet();

private:
    bool m_wasQuiet;
};

// The message box of a failed check, for checks that count no errors; nothing while checks are quiet.
void ShowCheckMessage(const std::wstring& text, const std::wstring& caption);
