/*
 * Checks how pictures are loaded and painted, how a dialog swaps placeholders for pictures, and
 * how the status dialog treats its owner, a cancel and stray keys. Bmp and Header put together
 * picture files in memory byte by byte, so that a case can be one byte short. The dialog tests use
 * real windows: the modal one is measured while it starts and then closes itself, and the status
 * dialogs live in inner scopes so that the effects of their destructors can be checked.
 */
#include "appkit/Backgrounder.h"
#include "appkit/Controls.h"
#include "registration/controls/BetterDialog.h"
#include "registration/controls/StatusDialog.h"

#include <gtest/gtest.h>

namespace
{
// A bitmap file under construction. Add and Fill return the object itself, so a case can be
// written as one chain.
struct Bmp
{
    // Apart from the letters BM the file header stays zero, including the file size and the offset
    // of the pixels. The cases that load therefore show that LoadImage gets by without either.
    std::vector<unsigned char> m_bytes = std::vector<unsigned char>(sizeof(BITMAPFILEHEADER));

    Bmp() { m_bytes[0] = 'B', m_bytes[1] = 'M'; }

    template<class Part>
    Bmp& Add(const Part& part)
    {
        // Copies the part as it lies in memory, so it has to be a plain structure without pointers
        // or padding that matters.
        const auto* bytes = reinterpret_cast<const unsigned char*>(&part);
        m_bytes.insert(m_bytes.end(), bytes, bytes + sizeof part);
        return *this;
    }
    Bmp& Fill(std::size_t count, unsigned char value = 0)
    {
        m_bytes.insert(m_bytes.end(), count, value);
        return *this;
    }
};

BITMAPINFOHEADER Header(LONG width, LONG height, WORD bitCount, DWORD colours = 0, DWORD compression = BI_RGB)
{
    // 40 is the size of a BITMAPINFOHEADER and 1 the number of planes. The image size stays 0, so
    // a reader must work it out, and 0 colours stands for the full palette of the bit depth.
    return { 40, width, height, 1, bitCount, compression, 0, 0, 0, colours, 0 };
}
}

TEST(CDIB, TakesOnlyWholePictures)
{
    // Rows are padded to 4 bytes: 3 pixels of 24 bits take 9 bytes, padded to 12, so two rows need
    // 24. A row of 33 pixels of 1 bit takes 8 bytes, after a palette of 2 * 4. The old header has
    // palette entries of 3 bytes: 16 * 3 = 48, then one row of 4.
    const struct
    {
        const char* what;
        Bmp file;
        // Several false cases aim at the arithmetic. 0x40000000 colours of 4 bytes wrap to 0 in 32
        // bits, the greatest width and height overflow when multiplied, and the height 0x80000000
        // has no positive counterpart in a LONG.
        bool isWhole;
    } cases[] = {
        { "24 bits", Bmp().Add(Header(3, 2, 24)).Fill(24), true },
        { "a row too few", Bmp().Add(Header(3, 2, 24)).Fill(23), false },
        { "top row first", Bmp().Add(Header(3, -2, 24)).Fill(24), true },
        { "1 bit", Bmp().Add(Header(33, 1, 1)).Fill(8 + 8), true },
        { "colours cut off", Bmp().Add(Header(1, 1, 8)).Fill(100), false },
        { "few colours", Bmp().Add(Header(1, 1, 8, 3)).Fill(12 + 4), true },
        { "more colours than there can be", Bmp().Add(Header(1, 1, 8, 0x40000000)).Fill(2000), false },
        { "old header", Bmp().Add(BITMAPCOREHEADER{ 12, 1, 1, 1, 4 }).Fill(48 + 4), true },
        { "old header, colours cut off", Bmp().Add(BITMAPCOREHEADER{ 12, 1, 1, 1, 4 }).Fill(48 + 3), false },
        { "size overflows", Bmp().Add(Header(0x7FFFFFFF, 0x7FFFFFFF, 24)).Fill(100), false },
        { "least height", Bmp().Add(Header(1, static_cast<LONG>(0x80000000), 24)).Fill(100), false },
        { "no width", Bmp().Add(Header(0, 1, 24)).Fill(100), false },
        { "16 bits", Bmp().Add(Header(1, 1, 16)).Fill(100), false },
        { "compressed", Bmp().Add(Header(1, 1, 8, 0, BI_RLE8)).Fill(2000), false },
        { "header cut off", Bmp().Fill(30, 40), false },
        { "nothing", Bmp(), false },
    };
    for (const auto& c : cases)
    {
        // A new object for each case, so that a size left by an earlier picture can't pass for
        // this one's.
        CDIB picture;
        EXPECT_EQ(picture.LoadImage(c.file.m_bytes), c.isWhole) << c.what;
        EXPECT_EQ(picture.GetSize().cx > 0, c.isWhole) << c.what;
    }
}

TEST(CDIB, IsTransparentWhereItsMaskIsWhite)
{
    CDIB picture;
    EXPECT_FALSE(picture.LoadResource(L"MASKEDX"));
    ASSERT_TRUE(picture.LoadResource(L"MASKED")); // red; its mask is black on the left, white on the right
    const WindowContext screen(nullptr);
    const MemoryContext memory(screen);
    // Made compatible with the screen because a new memory context holds a monochrome bitmap, and
    // a canvas compatible with that would have no colours.
    const Bitmap canvas(CreateCompatibleBitmap(screen, 8, 4));
    // Declared after the canvas and so destroyed before it; GDI doesn't delete a bitmap that is
    // still selected.
    const SelectedObject selected(memory, canvas);
    FillArea(memory, { 0, 0, 8, 4 }, RGB(0, 0, 255));
    picture.Paint(memory, 8, 4);
    EXPECT_EQ(GetPixel(memory, 1, 1), RGB(255, 0, 0));
    EXPECT_EQ(GetPixel(memory, 6, 1), RGB(0, 0, 255));
}

TEST(BetterDialog, PutsPicturesInTheirPlaces)
{
    class Probe : public BetterDialog
    {
    public:
        using BetterDialog::BetterDialog;

        bool OnInitDialog() override
        {
            // The base puts the pictures in place, so it has to run before anything is measured.
            BetterDialog::OnInitDialog();
            const HWND placeholder = GetDlgItem(Handle(), 101);
            const HWND picture = GetWindow(placeholder, GW_HWNDNEXT);
            // The style bit is read because IsWindowVisible also asks the parents, and the dialog
            // itself may not be shown yet. Control 101 must be hidden behind its picture, while
            // 102 stays visible.
            m_isReplaced = !(GetWindowLongW(placeholder, GWL_STYLE) & WS_VISIBLE) &&
                           GetWindowLongW(GetDlgItem(Handle(), 102), GWL_STYLE) & WS_VISIBLE;
            m_place = RectangleInParent(placeholder);
            m_picturePlace = RectangleInParent(picture);
            // Posted and not sent, so that the click arrives when the modal loop is running. It
            // ends the dialog with 4, the button's id, and without it RunModal would wait for a
            // user.
            PostMessageW(GetDlgItem(Handle(), 4), BM_CLICK, 0, 0);
            return true;
        }

        bool m_isReplaced = false;
        RECT m_place = {};
        RECT m_picturePlace = {};
    };
    Probe dialog(60901, nullptr);
    EXPECT_EQ(dialog.RunModal(), 4);
    EXPECT_TRUE(dialog.m_isReplaced);
    EXPECT_TRUE(EqualRect(&dialog.m_place, &dialog.m_picturePlace));
}

TEST(StatusDialog, EndsWithACancelAndGivesItsOwnerBack)
{
    Window owner;
    ASSERT_TRUE(owner.Create({}, WS_POPUP, 0, { 0, 0, 300, 200 }, nullptr));
    g_isCancelled = true; // by an earlier one
    {
        StatusDialog dialog(owner.Handle());
        dialog.GetStatusText().WriteText(L"Sending", true);
        EXPECT_EQ(WindowText(GetDlgItem(dialog.Handle(), 2012)), L"Sending");
        EXPECT_FALSE(IsWindowEnabled(owner.Handle()));
        // Pump returns true once the work is cancelled. False here means that the new dialog
        // cleared the flag left over from above.
        EXPECT_FALSE(Backgrounder::Pump());

        SendMessageW(GetDlgItem(dialog.Handle(), IDCANCEL), BM_CLICK, 0, 0);
        EXPECT_TRUE(Backgrounder::Pump());
        dialog.GetStatusText().WriteText(L"Sent", true);
        // After the cancel "Sent" doesn't appear; the status line is empty instead.
        EXPECT_EQ(WindowText(GetDlgItem(dialog.Handle(), 2012)), L"");
        EXPECT_FALSE(IsWindowEnabled(owner.Handle())); // the work has yet to stop
    }
    EXPECT_TRUE(IsWindowEnabled(owner.Handle()));
    // The cancel outlives the dialog, so code that asks after its end still learns of it.
    EXPECT_TRUE(Backgrounder::Pump());
}

TEST(StatusDialog, LeavesNoKeyForThePageBehindIt)
{
    const auto hasKey = []
    {
        MSG message;
        // PM_NOREMOVE only looks, so asking doesn't take away the key that the dialog is expected
        // to discard.
        return PeekMessageW(&message, nullptr, WM_KEYFIRST, WM_KEYLAST, PM_NOREMOVE) != FALSE;
    };
    Window owner;
    ASSERT_TRUE(owner.Create({}, WS_POPUP, 0, { 0, 0, 300, 200 }, nullptr));
    {
        const StatusDialog dialog(owner.Handle());
        for (const DWORD flags : { DWORD(0), DWORD(KEYEVENTF_KEYUP) })
            keybd_event(VK_RETURN, 0, flags, 0);
        // Shows that the keys did reach this thread; otherwise the last check would pass without
        // anything having been discarded.
        EXPECT_TRUE(hasKey());
    }
    EXPECT_FALSE(hasKey());
}
