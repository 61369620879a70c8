#pragma once

#include "registration/fields/FieldList.h"

#include <ctime>
#include <string>

// What became of a registration, kept in the product's registry key (ProductKey.h) for later starts. The
// letter: F failed; sent by M modem, E e-mail, R XML-RPC; printed as B mail form, X fax form; I registered on
// the web; N declined for good; L to be reminded later.
void WriteRegStatus(wchar_t letter, std::time_t time = std::time(nullptr));

// Whether the user asked to be reminded and the time has come.
bool IsReminderDue();

// Sets the fields that tell the registration server which product and which wizard it hears from, whatever
// the page script says.
void SetVersionHeaders(FieldList& headers);

// The unique registration id, by which the maker's web pages recognise a registration. The page script sets
// it up; else there is none.
struct FieldCode
{
    std::wstring m_tags; // the fields it is made of, separated by blanks
    int m_count = 0;     // of characters that are encoded
    std::wstring m_key;  // at least as long
};
std::wstring EncodeFields(const FieldCode& code, const FieldList& fields);
