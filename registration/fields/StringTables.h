#pragma once

#include "registration/fields/FourCharCode.h"
#include "registration/fields/GVStrStream.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

// Every text that the wizard shows and that differs between languages lives in its page script: in string
// tables of numbered texts and in named lists. Window thread only.

// A named list of texts. Its users give some items a meaning: "Canada^CA" is a shown text and a stored value.
struct GVStringList
{
    GVStringList() = default;
    explicit GVStringList(std::wstring name) : m_name(std::move(name)) {}

    // Reads what follows the keyword LIST: the name, then an item a line up to the next line that begins with
    // '>'. Empty lines are no items, "_" is an empty one.
    explicit GVStringList(GVStrStream& stream);

    // Appends one token, or the tokens between '(' and ')' that commas separate, with references resolved.
    void ReadItems(GVStrStream& stream);

    std::wstring m_name;
    std::vector<std::wstring> m_items;
};

// A table of numbered texts. References count its entries by position, lookups find them by their number.
class GVStringTable
{
public:
    // Reads what follows the keyword STRINGTABLE: table tag and language tag, then an entry a line up to the
    // next line that begins with '>'.
    explicit GVStringTable(GVStrStream& stream);

    FourCharCode GetTag() const { return m_tag; }
    FourCharCode GetLanguage() const { return m_language; }

    // Null when there is none. The last entry with the number counts.
    const std::wstring* GetEntryText(int number) const;

    // The position counts from 0.
    const std::wstring* GetEntryAt(int position) const;

private:
    struct Entry
    {
        int m_number;
        std::wstring m_text;
    };

    FourCharCode m_tag;
    FourCharCode m_language;
    std::vector<Entry> m_entries;
};

// The string tables of the current page script. Which module's texts a table holds:
//   RGWN wizard window, RGFL backup method, CNCL cancel dialog, STAT status dialog, RUPD update check,
//   RFTP XML-RPC registration, HUBW account service, CMGR telephone line, CNST checks and groups,
//   DFLD date field, PRVW printed form, PARS external field file, FLDN names of fields.
class StringTableMgr
{
public:
    // The first of two tables with the same tags is the one that is found.
    static void Add(GVStringTable table);
    static void ClearAll();
    static const GVStringTable* FindTable(FourCharCode table, FourCharCode language = "ENGL");

    // The entry with this number, or the default text when the script lacks it.
    static std::wstring GetText(std::wstring_view defaultText, int number, FourCharCode table);

    // The name that messages give a field; empty when it has none.
    static std::wstring GetFieldName(FourCharCode field);
};

// A reference is "=", a table tag, ":" and a position from 1, such as "=CAPT:7". A reference to an entry that
// does not exist leaves the target as it was; any other text is copied.
void AssignResolvedTableRef(std::wstring& target, std::wstring_view text);

// The same into an empty text.
std::wstring ResolveTableRef(std::wstring_view text);

// A value that ExpandText puts into a text.
class TextArgument
{
public:
    TextArgument(const std::wstring& text) : m_text(text) {}
    TextArgument(const wchar_t* text) : m_text(text ? text : L"") {}
    TextArgument(wchar_t character) : m_text(1, character) {}
    TextArgument(int number) : TextArgument(static_cast<long>(number)) {}
    TextArgument(unsigned number) : TextArgument(static_cast<unsigned long>(number)) {}
    TextArgument(long number);
    TextArgument(unsigned long number);

    // As a placeholder with this letter shows it.
    std::wstring Form(wchar_t letter) const;

private:
    std::wstring m_text;
    std::wstring m_hexadecimal; // empty when the argument is no number
};

// Puts the arguments, in their order, in the place of the placeholders %s %c %d %ld %u %lu %X and %lX. The
// text may come from a script that was written by somebody else, so nothing relies on its placeholders: an
// argument appears in its own form whatever the letter (only X asks for hexadecimal), one without a
// placeholder is left out, and a placeholder without an argument disappears. %% is a percent sign, except in
// "%%s", a placeholder like the others that older scripts have.
std::wstring ExpandText(std::wstring_view text, std::initializer_list<TextArgument> arguments);
