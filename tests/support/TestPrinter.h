/*
 * Sets up a PostScript printer while the object lives, so that a test can read what the program
 * prints. The constructor registers a driver, writes its description into the driver folder and
 * adds a printer on top of both; its port sends each job to a file, which Printed reads. The
 * destructor removes the printer and the file.
 */
#pragma once

#include "appkit/Files.h"
#include "appkit/Text.h"

#include <gtest/gtest.h>
#include <windows.h>
#include <winspool.h>

// A printer for Wine, which has none of its own: letter paper, 300 dots an inch. It becomes the default
// printer and writes what is printed as PostScript into a file of the current folder. Link winspool.
class TestPrinter
{
public:
    TestPrinter()
    {
        wchar_t folder[MAX_PATH];
        DWORD size = 0;
        // The size is in bytes, not characters.
        EXPECT_TRUE(GetPrinterDriverDirectoryW(nullptr, nullptr, 1, reinterpret_cast<BYTE*>(folder),
                                               sizeof folder, &size));
        // The structures below take pointers to writable text, so the strings live in variables
        // until the calls are done.
        std::wstring driver = L"PS Driver", file = L"wineps.drv", abilities = L"test printer.ppd";
        // Sets the driver version, the first field, and zeroes the others. The same 3 names the
        // subfolder that the description is written to.
        DRIVER_INFO_3W driverInfo = { 3 };
        driverInfo.pName = driver.data();
        driverInfo.pDriverPath = driverInfo.pConfigFile = file.data();
        driverInfo.pDataFile = abilities.data();
        AddPrinterDriverExW(nullptr, 3, reinterpret_cast<BYTE*>(&driverInfo), APD_COPY_ALL_FILES);
        EXPECT_TRUE(WriteWholeFile(std::wstring(folder) + L"\\3\\" + abilities, Abilities));

        // Wine runs a port name that starts with a bar as a command and feeds it the job, here cat
        // into the file.
        std::wstring name = L"TestPrinter", port = L"|cat >" + Widen(File), processor = L"winprint",
                     type = L"RAW";
        PRINTER_INFO_2W printer = {};
        printer.pPrinterName = name.data();
        printer.pDriverName = driver.data();
        printer.pPortName = port.data();
        printer.pPrintProcessor = processor.data();
        printer.pDatatype = type.data();
        m_printer = AddPrinterW(nullptr, 2, reinterpret_cast<BYTE*>(&printer));
        EXPECT_TRUE(m_printer && SetDefaultPrinterW(name.data()));
    }

    TestPrinter(const TestPrinter&) = delete;

    ~TestPrinter()
    {
        // Needs the handle, so it comes before the close.
        DeletePrinter(m_printer);
        ClosePrinter(m_printer);
        remove(File);
    }

    // The printed document; empty when there was none.
    std::string Printed() const { return ReadWholeFile(Widen(File)).value_or(""); }

private:
    static constexpr char File[] = "printed.ps";
    // Describes the printer to the driver. Lengths are in points, 72 an inch: 612 by 792 is 8.5 by
    // 11 inches, and the printable area leaves 18 points, a quarter inch, on each side.
    static constexpr char Abilities[] = R"PPD(*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "TEST.PPD"
*Product: "(Test)"
*PSVersion: "(3010.000) 1"
*ModelName: "Test"
*NickName: "Test"
*ShortNickName: "Test"
*Manufacturer: "Test"
*LanguageLevel: "2"
*ColorDevice: True
*DefaultColorSpace: RGB
*DefaultResolution: 300dpi
*OpenUI *PageSize: PickOne
*DefaultPageSize: Letter
*PageSize Letter/US Letter: "<</PageSize[612 792]>>setpagedevice"
*CloseUI: *PageSize
*DefaultImageableArea: Letter
*ImageableArea Letter/US Letter: "18 18 594 774"
*DefaultPaperDimension: Letter
*PaperDimension Letter/US Letter: "612 792"
*DefaultFont: Courier
*Font Courier: Standard "(002.004S)" Standard ROM
)PPD";

    HANDLE m_printer;
};
