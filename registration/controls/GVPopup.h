#pragma once

#include "registration/controls/GVButtons.h"
#include "registration/fields/StringTables.h"

// POPUP: a button that opens a menu of choices and shows the chosen one.
class GVPopup : public GVPushButton
{
public:
    static constexpr unsigned HasValues = 0x4; // entries are a shown text, '^' and a value

    // The list is given with FillFromList.
    GVPopup(GVStrStream& stream, GVWind& parent) : GVPopup(ButtonOperands(stream), parent) {}
    GVPopup(const ButtonOperands& operands, GVWind& parent) : GVPushButton(operands, parent) {}
    ~GVPopup() override;

    // Replaces the menu; the first entry stands for no choice. An entry that begins with "->" opens a
    // sub-menu with the entries up to one that begins with "--"; "-|" begins a new column.
    void FillFromList(const GVStringList& list);
    int GetEntryCount() const { return static_cast<int>(m_entries.size()); }

    int SetState(int state) override;
    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;
    ValueAndAlt GetValueAndAlt() override;
    bool Validate() override;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    struct Entry
    {
        std::wstring m_text; // empty for one that only opens or closes a sub-menu
        std::wstring m_value;
    };

    void OpenMenu();

    HMENU m_menu = nullptr;
    std::vector<Entry> m_entries;
    std::wstring m_blankValue;
};
