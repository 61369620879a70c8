#pragma once

#include "registration/controls/GVGroups.h"
#include "registration/fields/StringTables.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

class GVCombo;
class GVEdit;

// The telephone numbers of the registration service by country and region. They are a resource of the program
// for each language, with a number a line: country, region and number with tabs between them.
class CountryDialer
{
public:
    enum Column
    {
        Country,
        Region,
        Number
    };

    CountryDialer() = default;
    explicit CountryDialer(std::string_view data);

    // The numbers for the language of the pages; none when the program has none.
    static CountryDialer Load();

    // The texts of a column, in the entries with these texts in the columns before it; an empty one stands
    // for all. Of equal texts in a row there is one.
    GVStringList GetTexts(Column column, const std::wstring& country = {},
                          const std::wstring& region = {}) const;

private:
    std::vector<std::array<std::wstring, 3>> m_entries;
};

// COUNTRYDIALER: the user chooses country, region and number, which he can still change. Its value is the
// number to dial.
class CtryDialerWind : public GVBasicWindow
{
public:
    // Reads what follows the keyword.
    CtryDialerWind(GVStrStream& stream, GVWind& parent);

    void Notify(GVWind& sender, int code, LPARAM argument) override;
    void Enable(bool isEnabled) override;
    void ApplyFont(const GVFont* font) override;

    // The number that holds while the lists are hidden.
    void SetTextAndRedraw(const std::wstring& text) override { m_numberWhileHidden = text; }
    std::wstring GetValue() const override;

private:
    // The column's entry has changed: the lists behind it offer what belongs to it.
    void UpdateFrom(int column);

    CountryDialer m_dialer = CountryDialer::Load();
    std::array<GVCombo*, 3> m_lists; // children, as is the field
    GVEdit* m_pNumber;
    std::wstring m_numberWhileHidden;
};
