/*
 * Checks field values against constraints read from script lines, and typed text against key
 * masks. A constraint line gives a name, flags, a minimum and a maximum length and, in some cases,
 * the allowed characters; a mask constraint has a mask and a template in place of the lengths.
 * Check returns whether the value passes and reports a failure in a message box, which
 * MessageBoxAnswers records so that text and caption can be compared. QuietChecks holds the boxes
 * back while it lives.
 */
#include "registration/fields/Constraint.h"
#include "registration/fields/KeyFilter.h"
#include "tests/support/MessageBoxAnswers.h"

namespace
{
Constraint MakeConstraint(const std::wstring& line)
{
    GVStrStream stream(line);
    return Constraint(stream);
}
}

TEST(Constraint, SaysWhatIsWrong)
{
    const std::wstring longText(300, L'x');
    // A length limit of 0 sets no limit, and an optional empty value is not measured. The minimum
    // leaves out blanks at the ends, so " 1234 " counts as 4 and fails a minimum of 5. The maximum
    // counts them, so "12345 " has 6 characters and fails a maximum of 5.
    const struct
    {
        const wchar_t* line;
        std::wstring value;
        const wchar_t* message; // null: the value is accepted
        const wchar_t* caption = L"Required";
    } cases[] = {
        { L"A 1 0 0", longText, nullptr },
        { L"A 1 0 0", L"", L"Please enter your name." },
        { L"A 0x1 0 0", L" \t ", L"Please enter your name." },
        { L"A 40001 5 0", L"   ", L"The selected field must have a length of at least 5.",
          L"Minimum Length" },
        { L"A 0 5 0", L"", nullptr },
        { L"A 0 5 0", L" 1234 ", L"The selected field must have a length of at least 5.", L"Minimum Length" },
        { L"A 0 0 5", L"12345 ", L"The selected field can only hold 5 characters.", L"Maximum Length" },
        { L"A 2 0 0", L"abZ", nullptr },
        { L"A 2 0 0", L"ab1", L"The selected field must contain only letters." },
        { L"A 4 0 0", L"12a", L"The selected field must contain only numbers." },
        { L"A 12 0 0", L"ab", L"The selected field must contain only numbers." },
        { L"A 6 0 0", L"ab12", nullptr },
        { L"A 6 0 0", L"ab 12", L"The selected field must contain only numbers and letters." },
        { L"A 40 0 0 a-z 0-9 \\ -'", L"o'neil 2-x", nullptr },
        { L"A 40 0 0 a-z 0-9 \\ -'", L"a_b", L"The character '_' is not allowable in name" },
        { L"A 40 0 0 a-z 0-9 \\ -'", L"\x0161",
          L"The character '\x0161' is not allowable in name" }, // low byte 'a'
    };
    for (const auto& c : cases)
    {
        // New for each case, so the number of boxes below belongs to this value alone.
        MessageBoxAnswers boxes;
        EXPECT_EQ(MakeConstraint(c.line).Check(c.value, L"name"), !c.message) << c.line << c.value;
        // ASSERT rather than EXPECT, because the lines below read the first box and need it to
        // exist.
        ASSERT_EQ(boxes.m_texts.size(), c.message ? 1u : 0u) << c.line << c.value;
        if (c.message)
        {
            EXPECT_EQ(boxes.m_texts[0], c.message);
            EXPECT_EQ(boxes.m_captions[0], c.caption);
        }
    }
}

TEST(Constraint, KnowsEmailAddresses)
{
    // An address needs exactly one '@' and a dot somewhere after it. No part between dots may be
    // empty on either side, and blanks are refused.
    Constraint email = MakeConstraint(L"EMAL 9 0 55");
    const QuietChecks quiet;
    for (const wchar_t* address : { L"a.b@c.d", L"a@b.c.de" })
        EXPECT_TRUE(email.Check(address, L"")) << address;
    for (const wchar_t* address : { L"@b.c", L"a@.b.c", L"a@b..c", L"a..b@c.d", L"a@b.c.", L"a b@c.d",
                                    L"a@b@c.d", L"a.b@c", L".a@b.c", L"a@", L"a.b" })
        EXPECT_FALSE(email.Check(address, L"")) << address;
}

TEST(Constraint, UsesTheScriptsTextsWhateverTheirPlaceholders)
{
    // The name replaces the first placeholder, %n stays as it is and %s becomes empty, which
    // leaves two spaces in the result. Text from a script must not be able to disturb the
    // formatting.
    GVStrStream stream(L"CNST ENGL\n2 Achtung\n18 %d %n %s eingeben!\n30 Genug!");
    StringTableMgr::Add(GVStringTable(stream));
    Constraint constraint = MakeConstraint(L"FNAM 1 0 25");
    // Two failures get the ordinary message, and the third gets text 30 from the table CNST.
    constraint.SetTries(2, "CNST", 30);

    MessageBoxAnswers boxes;
    {
        // A quiet failure shows no box and uses up no try; otherwise "Genug!" would come one check
        // sooner.
        const QuietChecks quiet;
        EXPECT_FALSE(constraint.Check(L"", L"Name"));
    }
    for (int i = 0; i < 3; ++i)
        EXPECT_FALSE(constraint.Check(L"", L"Name"));
    EXPECT_EQ(boxes.m_texts,
              (std::vector<std::wstring>{ L"Name %n  eingeben!", L"Name %n  eingeben!", L"Genug!" }));
    EXPECT_EQ(boxes.m_captions[2], L"Achtung");
}

TEST(Constraint, IsFoundByItsNameUntilTheScriptIsReadAgain)
{
    GVStrStream first(L"FNAM 1 0 25");
    GVStrStream second(L"FNAM 0 0 5");
    AddConstraint(std::make_unique<MFGRConstraint>());
    Constraint& added = AddConstraint(std::make_unique<Constraint>(first));
    // A second constraint of the same name does not displace the first, which is still the one
    // found. Names are compared by case.
    AddConstraint(std::make_unique<Constraint>(second));
    EXPECT_EQ(FindConstraint(L"FNAM").get(), &added);
    EXPECT_EQ(FindConstraint(L"fnam"), nullptr);
    // The first argument names flags to set, the second flags to clear, so Required from the
    // script line is gone.
    added.SetFlags(Constraint::Digits, Constraint::Required);
    EXPECT_EQ(added.GetFlags(), Constraint::Digits);
    ClearConstraints();
    EXPECT_EQ(FindConstraint(L"FNAM"), nullptr);
}

TEST(Constraint, MaskedValueIsWholeOrEmpty)
{
    // Blanks separate the words of the line, so S stands for a space in both mask and template.
    GVStrStream optionalLine(L"PHON 0 000S000-0000 ___S___-____");
    GVStrStream requiredLine(L"PHON 1 000S000-0000 ___S___-____");
    MaskConstraint optional(optionalLine);
    MaskConstraint required(requiredLine);
    EXPECT_EQ(optional.GetTemplate(), L"___ ___-____");

    MessageBoxAnswers boxes;
    EXPECT_TRUE(optional.Check(L"123 456-7890", L""));
    // An untouched template counts as empty: the optional field accepts it, the required one does
    // not. A partly filled value fails even where the field is optional.
    EXPECT_TRUE(optional.Check(L"___ ___-____", L""));
    EXPECT_FALSE(optional.Check(L"123 4__-____", L""));
    EXPECT_TRUE(required.Check(L"123 456-7890", L""));
    EXPECT_FALSE(required.Check(L"___ ___-____", L""));
    EXPECT_FALSE(required.Check(L"", L""));
    const std::wstring shape = L"The selected field should look like 000 000-0000.";
    EXPECT_EQ(
        boxes.m_texts,
        (std::vector<std::wstring>{
            L"The selected field must be completely filled out or not filled out at all.", shape, shape }));
}

TEST(KeyFilter, FindsTheFirstMismatch)
{
    // Here 0 takes a digit, A a letter of any script and & a letter or digit but no hyphen, while
    // braces list the characters for one position, even if left open. Only the length that mask
    // and text share is compared, so "12" passes both "000-0000" and "0".
    const struct
    {
        const wchar_t* mask;
        const wchar_t* text;
        int mismatch;
    } cases[] = {
        { L"000-0000", L"123-4567", -1 },
        { L"000-0000", L"12x-4567", 2 },
        { L"000-0000", L"12", -1 },
        { L"0", L"12", -1 },
        { L"A&{xyz} ",
          L"\x0416"
          L"1y ",
          -1 },
        { L"A&{xyz}", L"a-y", 1 },
        { L"{xyz}0", L"a1", 0 },
        { L"{xy", L"y", -1 },
        { L"(0", L"(1", 0 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(KeyFilter(c.mask).FindMismatch(c.text), c.mismatch) << c.mask << c.text;
    EXPECT_EQ(KeyFilter(std::wstring(60, L'0')).FindMismatch(std::wstring(59, L'1') + L"x"), 59);
}

TEST(KeyFilter, TypingPassesOverFixedCharacters)
{
    const KeyFilter filter(L"000-0 0");
    // The text already holds the typed character at index. In "1234_ _" the 4 lies on the hyphen's
    // place 3, so it moves to 4, the hyphen returns and the caret goes to 5. The caret stops at
    // the last place, 6. A character that does not fit gives no caret and leaves the text alone.
    const struct
    {
        const wchar_t* text;
        int index;
        std::optional<int> caret;
        const wchar_t* result;
    } cases[] = {
        { L"1__-_ _", 0, 1, L"1__-_ _" },
        { L"1234_ _", 3, 5, L"123-4 _" },
        { L"123-45_", 5, 6, L"123-4 5" },
        { L"123-4 6", 6, 6, L"123-4 6" },
        { L"12x-_ _", 2, std::nullopt, L"12x-_ _" },
        { L"123-_ _", 3, 4, L"123-_ _" },
    };
    for (const auto& c : cases)
    {
        std::wstring text = c.text;
        EXPECT_EQ(filter.AcceptTyped(text, c.index), c.caret) << c.text;
        EXPECT_EQ(text, c.result);
    }
}
