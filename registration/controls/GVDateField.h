#pragma once

#include "registration/controls/GVGroups.h"
#include "registration/controls/GVPopup.h"

#include <array>

// DATEFIELD: a day chosen in three menus. Its value is "month/day/year", all numbers, or empty.
class GVDateField : public GVBasicWindow
{
public:
    // Reads what follows the names of the lists.
    GVDateField(GVStrStream& stream, GVWind& parent);

    // The first entry of each stands for no choice, then the months begin with January.
    void FillFromLists(const GVStringList& months, const GVStringList& years);

    void SetConstraint(const std::shared_ptr<Constraint>& constraint) override;
    void ApplyFont(const GVFont* font) override;
    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;
    void Notify(GVWind& sender, int code, LPARAM argument) override;
    bool Validate() override;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    enum Part
    {
        Month,
        Day,
        Year
    };

    void FillDays(int days);
    void UpdateDays();
    bool IsInFuture() const;

    std::array<GVPopup*, 3> m_parts; // children
    int m_failedPart = -1;
};
