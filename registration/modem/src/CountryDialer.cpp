#include "registration/modem/CountryDialer.h"

#include "appkit/Text.h"
#include "registration/controls/DisplaySettings.h"
#include "registration/controls/GVCombo.h"
#include "registration/controls/GVEdit.h"
#include "registration/fields/LangCode.h"

#include <algorithm>

CountryDialer::CountryDialer(std::string_view data)
{
    while (!data.empty())
    {
        std::string_view line = data.substr(0, data.find_first_of("\r\n"));
        data.remove_prefix(std::min(line.size() + 1, data.size()));
        if (line.empty())
            continue;
        for (std::wstring& text : m_entries.emplace_back())
        {
            const std::string_view column = line.substr(0, line.find('\t'));
            text = Widen(column);
            line.remove_prefix(std::min(line.find_first_not_of(" \t", column.size()), line.size()));
        }
    }
}

CountryDialer CountryDialer::Load()
{
    const std::span<const unsigned char> data = LoadLanguageText(L"X25NUMS", GetInterfaceLanguage());
    return CountryDialer({ reinterpret_cast<const char*>(data.data()), data.size() });
}

GVStringList CountryDialer::GetTexts(Column column, const std::wstring& country,
                                     const std::wstring& region) const
{
    GVStringList texts;
    for (const auto& entry : m_entries)
    {
        const bool isMeant =
            (country.empty() || entry[Country] == country) && (region.empty() || entry[Region] == region);
        if (isMeant && (texts.m_items.empty() || texts.m_items.back() != entry[column]))
            texts.m_items.push_back(entry[column]);
    }
    return texts;
}

CtryDialerWind::CtryDialerWind(GVStrStream& stream, GVWind& parent) : GVBasicWindow(stream, parent)
{
    SetFlags(stream.ReadHexNumber() | StandsForChildren);
    ChangeStyle(Handle(), 0, WS_TABSTOP);
    ChangeExtendedStyle(Handle(), 0, WS_EX_CONTROLPARENT);

    RECT area = {};
    GetClientRect(Handle(), &area);
    const auto place = [&](GVWind& control, const RECT& rectangle)
    {
        const RECT scaled = ScaleToDisplay(rectangle);
        control.SetRect({ 0, scaled.top, area.right, scaled.bottom });
    };
    int id = 0;
    for (GVCombo*& list : m_lists)
    {
        const RECT open = { 0, 26 * id, 0, 26 * id + 120 }; // its height tells how many entries to show
        list = new GVCombo("CtMn", open, ++id, *this);
        place(*list, open);
    }
    m_pNumber = new GVEdit("-Fnl", {}, id + 1, GVEdit::HasNoBorder, *this);
    place(*m_pNumber, { 0, 122, 0, 142 });

    m_lists[CountryDialer::Country]->FillFromList(m_dialer.GetTexts(CountryDialer::Country));
    UpdateFrom(CountryDialer::Country);
}

void CtryDialerWind::UpdateFrom(int column)
{
    const auto text = [&](int list) { return m_lists[list]->GetText(); };
    using enum CountryDialer::Column;
    if (column < Region)
        m_lists[Region]->FillFromList(m_dialer.GetTexts(Region, text(Country)));
    if (column < Number)
        m_lists[Number]->FillFromList(m_dialer.GetTexts(Number, text(Country), text(Region)));
    m_pNumber->SetText(text(Number));
}

void CtryDialerWind::Notify(GVWind& sender, int code, LPARAM argument)
{
    if (code == Notification::StateChanged)
        return;
    if (code == Notification::EntryChosen)
        UpdateFrom(static_cast<int>(std::ranges::find(m_lists, &sender) - m_lists.begin()));
    GVBasicWindow::Notify(sender, code, argument);
}

void CtryDialerWind::Enable(bool isEnabled)
{
    GVBasicWindow::Enable(isEnabled);
    for (GVWind* child : GetChildren())
        child->Enable(isEnabled);
}

void CtryDialerWind::ApplyFont(const GVFont* font)
{
    for (GVWind* child : GetChildren())
        child->ApplyFont(font);
}

std::wstring CtryDialerWind::GetValue() const
{
    return IsVisible() ? m_pNumber->GetText() : m_numberWhileHidden;
}
