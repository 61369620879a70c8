#pragma once

#include "registration/fields/FieldList.h"

#include <ctime>
#include <string>

// Makes the number of a registration: nine digits from the time the wizard started, four more, and a prefix
// and a suffix of the page script.
class RegNumberMaker
{
public:
    explicit RegNumberMaker(std::time_t start = std::time(nullptr)) : m_start(start) {}

    // 'A': the last four digits are the seconds since the start; 'C': they are random; 'M', 'm': no number is
    // made, only one of an earlier run serves. Any other letter counts as 'A'.
    void SetMode(wchar_t letter);
    void SetTexts(const std::wstring& prefix, const std::wstring& suffix);

    // Takes a number that was made before.
    void SetNumber(const std::wstring& number);

    // Makes the number when there is none yet.
    const std::wstring& GetNumber(std::time_t now = std::time(nullptr));

    // Whether the wizard may go on to the next page: not while a number is wanted and missing. Says so for
    // mode M.
    bool Check() const;

private:
    std::time_t m_start;
    bool m_isMade = false;
    wchar_t m_mode = 0; // none
    std::wstring m_prefix;
    std::wstring m_suffix;
    std::wstring m_number;
};

// Gives the registration its number, when the header field snCR asks for one (then true): the product list's,
// which an earlier run left there, or a new one. The number goes into the fields and the product list as
// SRNM.
bool SetupRegNumber(RegNumberMaker& maker, const FieldList& headers, FieldList& fields,
                    FieldList* productList);
