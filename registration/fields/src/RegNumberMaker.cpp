#include "registration/fields/RegNumberMaker.h"

#include "appkit/Text.h"

#include <random>

namespace
{
constexpr std::size_t MaxTextLength = 40;
constexpr std::size_t MaxNumberLength = 50;

void WarnDeveloper()
{
    MessageBoxW(nullptr, L"Must put define in Meta Program", L"Developer Warning", MB_OK | MB_TOPMOST);
}

std::time_t NumberEpoch()
{
    std::tm start{ .tm_mday = 1, .tm_mon = 0, .tm_year = 98, .tm_isdst = -1 };
    return std::mktime(&start);
}
}

void RegNumberMaker::SetMode(wchar_t letter)
{
    m_mode = letter == L'C' || letter == L'M' || letter == L'm' ? letter : L'A';
}

void RegNumberMaker::SetTexts(const std::wstring& prefix, const std::wstring& suffix)
{
    m_prefix = prefix.substr(0, MaxTextLength);
    m_suffix = suffix.substr(0, MaxTextLength);
}

void RegNumberMaker::SetNumber(const std::wstring& number)
{
    m_number = number.substr(0, MaxNumberLength);
    m_isMade = true;
}

const std::wstring& RegNumberMaker::GetNumber(std::time_t now)
{
    if (!m_number.empty())
        return m_number;
    if (m_mode == L'A' || m_mode == L'C')
    {
        const unsigned long last = m_mode == L'A' ? (now - m_start) % 1000 : std::random_device()() % 1000;
        m_number = Format(L"%09lu%04lu", static_cast<unsigned long>(m_start - NumberEpoch()), last);
        m_isMade = true;
    }
    else if (m_mode != 0)
        WarnDeveloper();
    m_number = (m_prefix + m_number + m_suffix).substr(0, MaxNumberLength);
    return m_number;
}

bool RegNumberMaker::Check() const
{
    if (!m_isMade && (m_mode == L'M' || m_mode == L'm'))
        WarnDeveloper();
    return m_isMade || m_mode == 0;
}

bool SetupRegNumber(RegNumberMaker& maker, const FieldList& headers, FieldList& fields,
                    FieldList* productList)
{
    const std::wstring mode = headers.GetValue("snCR");
    if (mode.size() != 1)
        return false;

    const std::wstring stored = productList ? productList->GetValue("SRNM") : L"";
    if (stored.size() > 1)
        maker.SetNumber(stored);
    else
    {
        maker.SetMode(mode[0]);
        maker.SetTexts(headers.GetValue("snPR"), headers.GetValue("snSF"));
    }
    const std::wstring number = maker.GetNumber();
    fields.SetField("SRNM", number);
    if (productList)
        productList->SetField("SRNM", number);
    return true;
}
