#include "registration/print/CPrintMeView.h"

#include <gtest/gtest.h>

TEST(CPrintMeView, RefusesWhatThePageDoesNotHold)
{
    const struct
    {
        std::size_t length;
        bool fitsFax;
        bool fitsLetter;
    } cases[] = { { 0, true, true },
                  { 2600, true, true },
                  { 2700, true, false },
                  { 4000, true, false },
                  { 4100, false, false } };
    for (const auto& c : cases)
    {
        FieldList fields;
        fields.SetField("ADR1", std::wstring(c.length, L'a'));
        EXPECT_EQ(CPrintMeView(fields, false).HasRoom(), c.fitsFax) << c.length;
        EXPECT_EQ(CPrintMeView(fields, true).HasRoom(), c.fitsLetter) << c.length;
    }
}
