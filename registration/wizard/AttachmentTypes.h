#pragma once

#include "registration/fields/Attachment.h"
#include "registration/fields/StringTables.h"

#include <memory>
#include <optional>
#include <string>

class RegWind;

// Reads what follows the keyword ATTACHMENT: name, type, the type's parameters. An earlier attachment of that
// name comes off all windows. An unknown type defines nothing.
void DefineAttachment(GVStrStream& stream);

// The name in any case of letters; null when there is none.
std::shared_ptr<Attachment> FindAttachment(const std::wstring& name);

// A comparison between a field and some values, such as: CTRY EQ ("US","CA").
class FieldTest
{
public:
    // Operators: eq, ne, contains, ncontains, <, <=, >, >=, and matches for regular expressions.
    void Read(GVStrStream& stream);

    // True when one of the values satisfies the comparison; with a negating operator when none does.
    bool Evaluate(RegWind& wizard) const;

private:
    enum class Operation
    {
        Equal,
        Contains,
        Less,
        Greater,
        Matches
    };

    bool Holds(const std::wstring& left, const std::wstring& value) const;

    Operation m_operation = Operation::Equal;
    bool m_isNegated = false;
    std::wstring m_left;
    GVStringList m_values;
};

struct CalendarDay
{
    int m_year;
    int m_month;
    int m_day;
};

// The age on this day of somebody born on "month/day/year"; nothing without a year. A month or day that is
// missing counts as today's.
std::optional<int> CalculateAge(const std::wstring& birthDate, const CalendarDay& today);
