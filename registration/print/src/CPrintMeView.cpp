/*
 * Prints a registration on one page, as PDF417 symbols and as a readable list. Print checks the
 * room, lets the user choose a printer and hands OnPrint to it as the only page. OnPrint draws the
 * head for fax or mail, then the list, then the symbols. The positions of symbols and list both
 * follow from the length of m_text through GetTop and GetBottom, so the check for room and the
 * drawing agree.
 */
#include "registration/print/CPrintMeView.h"

#include "appkit/Gdi.h"
#include "appkit/Printing.h"
#include "appkit/Resources.h"
#include "appkit/Window.h"
#include "registration/fields/StringTables.h"
#include "registration/print/Pdf417.h"

#include <algorithm>

// Measures are hundredths of an inch, counted from the top left corner of what the printer reaches.
namespace
{
constexpr int PageHeight = 1050; // of the shortest paper in use

constexpr int SymbolColumns = 10;
constexpr int SymbolRows = 89;
// A symbol has 10 x 89 = 890 codewords, of which 760 are data. 910 bytes are 151 groups of six and
// 4 single bytes, and take 151 x 5 + 4 = 759 of them.
constexpr std::size_t BytesPerSymbol = 910;
// 89 rows of 28 thousandths are 2492 thousandths. Change it together with SymbolRows and
// RowHeight.
constexpr int SymbolHeight = 249;
constexpr int BandHeight = 291; // two symbols side by side, and the gap below them

std::wstring Text(const wchar_t* defaultText, int number)
{
    return StringTableMgr::GetText(defaultText, number, "PRVW");
}

// A negative height is that of the letters alone. The angle is in tenths of a degree.
Font MakeFont(int height, int weight, int width = 0, int angle = 0)
{
    LOGFONTW description = Describe(nullptr);
    description.lfHeight = height;
    description.lfWidth = width;
    description.lfWeight = weight;
    description.lfEscapement = description.lfOrientation = angle;
    return Font(CreateFontIndirectW(&description));
}

int TextWidth(HDC context, const Font& font, const std::wstring& text)
{
    const SelectedObject selected(context, font);
    SIZE size = {};
    GetTextExtentPoint32W(context, text.c_str(), static_cast<int>(text.size()), &size);
    return size.cx;
}

void DrawTextAt(HDC context, int x, int y, const std::wstring& text)
{
    TextOutW(context, x, -y, text.c_str(), static_cast<int>(text.size()));
}

void DrawFrame(HDC context, const RECT& frame)
{
    // Rectangle fills its inside with the current brush; the empty one keeps what is already
    // there.
    const SelectedObject inside(context, GetStockObject(NULL_BRUSH));
    Rectangle(context, frame.left, -frame.top, frame.right, -frame.bottom);
}

void DrawParagraph(HDC context, const RECT& area, const std::wstring& text, UINT format)
{
    // The map mode counts upwards, so the distances from the top become negative, here as in the
    // functions above. DT_NOPREFIX keeps an ampersand from underlining the next letter.
    RECT upwards = { area.left, -area.top, area.right, -area.bottom };
    DrawTextW(context, text.c_str(), -1, &upwards, format | DT_WORDBREAK | DT_NOPREFIX);
}
}

// The symbols hold the fields as they are now, while the list reads m_fields when it prints. A
// change in between would make the two differ.
CPrintMeView::CPrintMeView(const FieldList& fields, bool isMailForm)
    : m_fields(fields), m_isMailForm(isMailForm), m_text(MakeBase64Section(fields))
{
}

int CPrintMeView::GetTop() const
{
    // The head for fax has its last line at 66. For mail the symbols start below the first fold,
    // at 366, and so stay off the outside with the address.
    return m_isMailForm ? 406 : 102;
}

int CPrintMeView::GetBottom() const
{
    // Counted from 0, with two symbols to a band: 1820 bytes still fit the first band, 1821 need a
    // second.
    const int lastBand = static_cast<int>((m_text.size() - 1) / (2 * BytesPerSymbol));
    return GetTop() + lastBand * BandHeight + SymbolHeight;
}

bool CPrintMeView::HasRoom() const
{
    // By fax three bands fit, as 102 + 2 x 291 + 249 = 933, and by mail two, which end at 946. One
    // more would end beyond 1050 in both cases.
    return GetBottom() <= PageHeight;
}

bool CPrintMeView::Print(HWND owner) const
{
    Printer printer;
    // The order matters: without room the user is not even asked for a printer.
    return HasRoom() && printer.Choose(owner) &&
           printer.Print(WindowText(owner), 1, [this](HDC context, int) { OnPrint(context); });
}

void CPrintMeView::OnPrint(HDC context) const
{
    SetMapMode(context, MM_LOENGLISH); // counts upwards: see the functions above
    SetBkMode(context, TRANSPARENT);
    if (m_isMailForm)
        DrawMailBackPage(context);
    else
        DrawFaxHead(context);
    // The list comes before the symbols, because DrawSymbols leaves the context in thousandths of
    // an inch.
    ListFields(context);
    DrawSymbols(context);
}

void CPrintMeView::DrawFaxHead(HDC context) const
{
    constexpr int HeadWidth = 760;
    const struct
    {
        int m_y;
        std::wstring m_text;
    } lines[] = {
        { 30, Text(L"Please fax this form to 1-555-0142 from the US and Canada, or to +1-555-0143 from all "
                   L"other countries.",
                   4) },
        { 48, Text(L"Receiving is automated so please do not alter this in any way.", 5) },
        { 66, Text(L"Do not send a cover sheet or other correspondence to this number.", 6) },
    };
    SetTextAlign(context, TA_CENTER);
    for (const auto& line : lines)
    {
        // Some languages need more words for it than the page is wide.
        int height = 16;
        // Tries heights from 16 down to 8. At 8 the line is printed even if it is still too wide.
        while (height > 8 && TextWidth(context, MakeFont(height, FW_EXTRABOLD), line.m_text) > HeadWidth)
            --height;
        // Declared before the selection, so that the font is destroyed after it.
        const Font bold = MakeFont(height, FW_EXTRABOLD);
        const SelectedObject font(context, bold);
        DrawTextAt(context, 420, line.m_y, line.m_text);
    }
    // The other functions give the left end of their texts.
    SetTextAlign(context, TA_LEFT);
}

// What is outside when the letter is folded.
void CPrintMeView::DrawMailBackPage(HDC context) const
{
    const Font addressFont = MakeFont(-17, FW_BOLD);
    const Font markFont = MakeFont(-10, FW_SEMIBOLD);
    // 900 tenths are a quarter turn, for the labels in the tall frames at both sides.
    const Font turnedFont = MakeFont(-10, FW_SEMIBOLD, 0, 900);
    {
        const SelectedObject font(context, addressFont);
        DrawParagraph(context, { 300, 160, 700, 310 }, LoadText(2028), DT_LEFT);
        DrawFrame(context, { 650, 20, 725, 120 });
        DrawParagraph(context, { 652, 40, 723, 120 }, Text(L"Place Postage Here", 1), DT_CENTER);
        // Two folds divide a sheet of eleven inches into thirds. They are marked at the edges
        // only.
        for (const int fold : { 366, 732 })
        {
            for (const auto& [from, to] : { std::pair(0, 50), std::pair(700, 850) })
            {
                MoveToEx(context, from, -fold, nullptr);
                LineTo(context, to, -fold);
            }
            DrawTextAt(context, 700, fold + 5, Text(L"Fold", 2));
        }
    }
    const std::wstring tape = Text(L"Tape", 3);
    {
        const SelectedObject font(context, markFont);
        DrawFrame(context, { 375, 20, 475, 44 });
        DrawTextAt(context, 401, 26, tape);
    }
    const SelectedObject font(context, turnedFont);
    DrawFrame(context, { 20, 158, 44, 233 });
    DrawTextAt(context, 42, 183, tape);
    DrawFrame(context, { 786, 158, 810, 233 });
    DrawTextAt(context, 808, 183, tape);
}

void CPrintMeView::DrawSymbols(HDC context) const
{
    // Thousandths of an inch.
    constexpr int ModuleWidth = 14;
    constexpr int RowHeight = 28;

    SetMapMode(context, MM_HIENGLISH);
    const auto bar = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH));
    for (std::size_t start = 0; start < m_text.size(); start += BytesPerSymbol)
    {
        const int index = static_cast<int>(start / BytesPerSymbol);
        const int left = index % 2 ? 4500 : 520;
        // In thousandths and upwards: the fourth symbol of a fax has index 3, stands in the right
        // column and begins at -10 x (102 + 291) = -3930.
        int top = -10 * (GetTop() + index / 2 * BandHeight);
        for (const std::string& row :
             Pdf417Encode(m_text.substr(start, BytesPerSymbol), SymbolColumns, SymbolRows))
        {
            std::size_t end;
            for (std::size_t module = 0; (module = row.find('1', module)) != row.npos; module = end)
            {
                // Draws neighbouring modules as one bar: "1101" gives bars from 0 to 2 and from 3
                // to 4. When no '0' follows, find returns npos, and the end of the row limits the
                // bar.
                end = std::min(row.find('0', module), row.size());
                const RECT area = { left + static_cast<int>(module) * ModuleWidth, top,
                                    left + static_cast<int>(end) * ModuleWidth, top - RowHeight };
                FillRect(context, &area, bar);
            }
            top -= RowHeight;
        }
    }
}

// For people. What has no room here is in the symbols.
void CPrintMeView::ListFields(HDC context) const
{
    constexpr int LineHeight = 12;
    constexpr int ColumnWidth = 250;
    constexpr std::size_t ValuePerColumn = 16; // characters; longer values reach into the next column

    const int top = GetBottom() + 36;
    // One band on a fax leaves (1050 - 387) / 12 = 55 lines, cut to 48; three bands leave 6.
    const int lineCount = std::min(m_isMailForm ? 25 : 48, (PageHeight - top) / LineHeight);
    // Symbols that end near the bottom leave no line. The vector and the remainder below need at
    // least one.
    if (lineCount <= 0)
        return;

    const Font small = MakeFont(10, FW_EXTRABOLD, 4);
    const SelectedObject font(context, small);
    // For each line the first column that no earlier value reaches into.
    std::vector<int> firstFree(lineCount); // column
    int line = 0;
    int column = 0;
    const auto advance = [&]
    {
        // Goes down the lines, and from the last one to the top of the next column.
        line = (line + 1) % lineCount;
        column += line == 0;
    };
    for (const Field& field : m_fields)
    {
        if (IsInternalTag(field.m_tag))
            continue;
        // Skips places covered by a long value. It ends because the column grows with each round
        // through the lines.
        while (firstFree[line] > column)
            advance();
        DrawTextAt(context, 50 + column * ColumnWidth, top + line * LineHeight,
                   L'<' + field.m_tag.Text() + L">  " + field.m_value);
        // Rounds up: 16 characters take one column and 17 take two, so the next field on this line
        // starts two columns further. An empty value still takes one, for its tag.
        const std::size_t columns = (field.m_value.size() + ValuePerColumn - 1) / ValuePerColumn;
        firstFree[line] = column + std::max(static_cast<int>(columns), 1);
        advance();
    }
}
