#pragma once

#include "registration/fields/FourCharCode.h"
#include "registration/fields/StringTables.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

class Attachable;
class RegWind;

// What happens to a window and can set off its attachments; the bits of an event mask.
struct WindowEvent
{
    static constexpr unsigned Attached = 0x01; // only to the attachment that is being hung on
    static constexpr unsigned Destroyed = 0x02;
    static constexpr unsigned PageShown = 0x04;
    static constexpr unsigned PageLeft = 0x08;
    static constexpr unsigned Changed = 0x10;
    static constexpr unsigned SendingFailed = 0x20;
    static constexpr unsigned Registered = 0x40;
    static constexpr unsigned Validating = 0x80;
};

// Behaviour that the page script defines under a name and hangs on windows.
class Attachment
{
public:
    virtual ~Attachment() = default;

    // False vetoes the event.
    virtual bool ExecuteSelf(Attachable& source, unsigned event) = 0;
};

// Reads what follows the keyword ATTACHMENT: name, type, the type's parameters. An earlier attachment of that
// name comes off all windows. An unknown type defines nothing.
void DefineAttachment(GVStrStream& stream);

// The name in any case of letters; null when there is none.
std::shared_ptr<Attachment> FindAttachment(const std::wstring& name);

// The base of every window of the wizard.
class Attachable
{
public:
    Attachable() = default;
    Attachable(const Attachable&) = delete;
    Attachable& operator=(const Attachable&) = delete;
    virtual ~Attachable();

    void Attach(const std::shared_ptr<Attachment>& attachment, unsigned eventMask);

    // Runs the attachments for the event in their order, up to the first veto (then false).
    bool FireEvent(unsigned event);

private:
    struct Entry
    {
        unsigned m_eventMask;
        std::weak_ptr<Attachment> m_pAttachment; // gone when its name was defined anew
    };
    std::vector<Entry> m_entries;
};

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
