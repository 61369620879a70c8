// Makes the disc's package of the game, which installs all files of the disc's folder Game as they are:
//
//   MakePackage PACKAGE PROGRAM LOCALE=LANGUAGE...
//
// PROGRAM is the game's program in that folder, PACKAGE lies beside it. Each LOCALE of the disc gets a
// transform that installs the game in its language (a Windows language id); the first one is the package's
// own.

#include "appkit/Text.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <msi.h>
#include <msiquery.h>
#include <objbase.h>
#include <stdexcept>
#include <vector>

namespace
{
#ifdef _WIN64
constexpr const wchar_t* Platform = L"x64";
constexpr const wchar_t* ProgramsFolder = L"ProgramFiles64Folder";
constexpr const wchar_t* ComponentAttributes = L"256"; // its registry values belong to 64-bit programs
#else
constexpr const wchar_t* Platform = L"Intel";
constexpr const wchar_t* ProgramsFolder = L"ProgramFilesFolder";
constexpr const wchar_t* ComponentAttributes = L"0";
#endif

constexpr const wchar_t* ProductCode = L"{3F0B6D1C-7A44-4E58-9C1D-52E8B7A90F16}";
constexpr const wchar_t* UpgradeCode = L"{E51C9A70-6D2B-4F83-8E07-9B3A1D5C4F62}";

struct Locale
{
    std::wstring m_code;
    std::wstring m_language;

    // As the game reads it: "fr_fr".
    std::wstring StoredCode() const
    {
        std::wstring code = m_code;
        std::ranges::replace(code, L'-', L'_');
        return code;
    }
};

void Check(long result, const std::wstring& step)
{
    if (result != ERROR_SUCCESS)
        throw std::runtime_error(Narrow(step) + ": error " + std::to_string(result));
}

void Execute(MSIHANDLE database, const std::wstring& query, MSIHANDLE record = 0)
{
    PMSIHANDLE view;
    Check(MsiDatabaseOpenViewW(database, query.c_str(), &view), query);
    Check(MsiViewExecute(view, record), query);
}

// Creates a table from its columns in SQL, the first `keyCount` of them its key, and fills it. Rows hold
// texts; Windows Installer converts numbers.
void AddTable(MSIHANDLE database, const std::wstring& name, const std::vector<std::wstring>& columns,
              size_t keyCount, const std::vector<std::vector<std::wstring>>& rows)
{
    std::wstring definition, keys, names, marks;
    for (size_t i = 0; i < columns.size(); ++i)
    {
        const std::wstring column = columns[i].substr(0, columns[i].find(L' '));
        const std::wstring separator = i ? L", " : L"";
        definition += separator + L'`' + column + L'`' + columns[i].substr(column.size());
        names += separator + L'`' + column + L'`';
        marks += separator + L'?';
        if (i < keyCount)
            keys += separator + L'`' + column + L'`';
    }
    Execute(database, L"CREATE TABLE `" + name + L"` (" + definition + L" PRIMARY KEY " + keys + L")");
    for (const auto& row : rows)
    {
        PMSIHANDLE record = MsiCreateRecord(static_cast<UINT>(row.size()));
        for (size_t i = 0; i < row.size(); ++i)
            if (columns[i].find(L"CHAR") != std::wstring::npos)
                MsiRecordSetStringW(record, static_cast<UINT>(i + 1), row[i].c_str());
            else if (!row[i].empty())
                MsiRecordSetInteger(record, static_cast<UINT>(i + 1), std::stoi(row[i]));
        Execute(database, L"INSERT INTO `" + name + L"` (" + names + L") VALUES (" + marks + L")", record);
    }
}

void AddProperties(MSIHANDLE database, const Locale& locale, std::vector<std::vector<std::wstring>> more = {})
{
    more.push_back({ L"ProductLanguage", locale.m_language });
    more.push_back({ L"Locale", locale.StoredCode() });
    AddTable(database, L"Property", { L"Property CHAR(72) NOT NULL", L"Value CHAR(0) NOT NULL LOCALIZABLE" },
             1, more);
}

// Files and folders below Game, with a component for each folder.
void AddFiles(MSIHANDLE database, const std::filesystem::path& game)
{
    namespace fs = std::filesystem;
    std::vector<std::vector<std::wstring>> folders = {
        { L"TARGETDIR", L"", L"SourceDir" },
        { ProgramsFolder, L"TARGETDIR", L"." },
        { L"INSTALLLOCATION", ProgramsFolder, L"THORNMER|Thornmere:Game" },
    };
    std::vector<std::vector<std::wstring>> components, featureComponents, files;
    const auto addComponent = [&](const std::wstring& folder)
    {
        const std::wstring name = L"In" + folder;
        components.push_back(
            { name, Format(L"{6C1E7A52-93D4-4B0F-8A7E-%012X}", static_cast<unsigned>(components.size())),
              folder, ComponentAttributes, L"", L"" });
        featureComponents.push_back({ L"Game", name });
    };
    // Windows Installer wants a short name for each long one.
    const auto bothNames = [](const fs::path& path, size_t number)
    { return Format(L"F%07u.DAT|%s", static_cast<unsigned>(number), path.filename().c_str()); };

    std::vector<std::pair<fs::path, std::wstring>> open = { { game, L"INSTALLLOCATION" } };
    while (!open.empty())
    {
        const auto [path, name] = open.back();
        open.pop_back();
        addComponent(name);
        std::vector<fs::directory_entry> entries(fs::directory_iterator(path), {});
        std::ranges::sort(entries);
        for (const fs::directory_entry& entry : entries)
            if (entry.is_directory())
            {
                const std::wstring child = L"Folder" + std::to_wstring(folders.size());
                folders.push_back({ child, name, bothNames(entry.path(), folders.size()) });
                open.emplace_back(entry.path(), child);
            }
            else
            {
                const std::wstring number = std::to_wstring(files.size() + 1);
                files.push_back({ L"File" + number, L"In" + name, bothNames(entry.path(), files.size()),
                                  std::to_wstring(entry.file_size()), L"", L"", L"8192" /* not compressed */,
                                  number });
            }
    }

    AddTable(
        database, L"Directory",
        { L"Directory CHAR(72) NOT NULL", L"Directory_Parent CHAR(72)", L"DefaultDir CHAR(255) NOT NULL" }, 1,
        folders);
    AddTable(database, L"Component",
             { L"Component CHAR(72) NOT NULL", L"ComponentId CHAR(38)", L"Directory_ CHAR(72) NOT NULL",
               L"Attributes SHORT NOT NULL", L"Condition CHAR(255)", L"KeyPath CHAR(72)" },
             1, components);
    AddTable(database, L"Feature",
             { L"Feature CHAR(38) NOT NULL", L"Feature_Parent CHAR(38)", L"Title CHAR(64)",
               L"Description CHAR(255)", L"Display SHORT", L"Level SHORT NOT NULL", L"Directory_ CHAR(72)",
               L"Attributes SHORT NOT NULL" },
             1, { { L"Game", L"", L"Thornmere", L"", L"1", L"1", L"INSTALLLOCATION", L"0" } });
    AddTable(database, L"FeatureComponents",
             { L"Feature_ CHAR(38) NOT NULL", L"Component_ CHAR(72) NOT NULL" }, 2, featureComponents);
    AddTable(database, L"File",
             { L"File CHAR(72) NOT NULL", L"Component_ CHAR(72) NOT NULL", L"FileName CHAR(255) NOT NULL",
               L"FileSize LONG NOT NULL", L"Version CHAR(72)", L"Language CHAR(20)", L"Attributes SHORT",
               L"Sequence LONG NOT NULL" },
             1, files);
    AddTable(database, L"Media",
             { L"DiskId SHORT NOT NULL", L"LastSequence LONG NOT NULL", L"DiskPrompt CHAR(64)",
               L"Cabinet CHAR(255)", L"VolumeLabel CHAR(32)", L"Source CHAR(72)" },
             1, { { L"1", std::to_wstring(files.size()), L"", L"", L"", L"" } });
}

// What the disc's programs and the game look up later.
void AddRegistryValues(MSIHANDLE database, const std::wstring& program)
{
    const std::wstring uninstall = L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\[ProductCode]";
    const std::wstring product = L"SOFTWARE\\Tarsiel\\Thornmere";
    const std::wstring values[][3] = {
        { uninstall, L"GameLink", L"[INSTALLLOCATION]" + program },
        { uninstall, L"WorkingDirectory", L"[INSTALLLOCATION]" },
        { product, L"ProductName", L"[ProductName]" },
        { product, L"Install Dir", L"[INSTALLLOCATION]" },
        { product, L"Locale", L"[Locale]" },
        { product, L"Suppression Exe", program }, // nobody changes the game while it runs
    };
    std::vector<std::vector<std::wstring>> rows;
    for (const auto& [key, name, value] : values)
        rows.push_back({ L"Value" + std::to_wstring(rows.size()), L"2" /* HKEY_LOCAL_MACHINE */, key, name,
                         value, L"InINSTALLLOCATION" });
    AddTable(database, L"Registry",
             { L"Registry CHAR(72) NOT NULL", L"Root SHORT NOT NULL", L"Key CHAR(255) NOT NULL",
               L"Name CHAR(255)", L"Value CHAR(0)", L"Component_ CHAR(72) NOT NULL" },
             1, rows);
}

void AddSequence(MSIHANDLE database, const std::wstring& name,
                 const std::vector<std::pair<const wchar_t*, int>>& steps)
{
    std::vector<std::vector<std::wstring>> rows;
    for (const auto& [action, number] : steps)
        rows.push_back({ action, L"", std::to_wstring(number) });
    AddTable(database, name, { L"Action CHAR(72) NOT NULL", L"Condition CHAR(255)", L"Sequence SHORT" }, 1,
             rows);
}

void WriteSummary(MSIHANDLE database, const wchar_t* title, const std::wstring& platform,
                  const std::wstring& code, int wordCount)
{
    PMSIHANDLE summary;
    Check(MsiGetSummaryInformationW(database, nullptr, 8, &summary), L"summary");
    const std::pair<UINT, std::wstring> texts[] = { { 2, title }, { 7, platform }, { 9, code } };
    for (const auto& [id, text] : texts)
        Check(MsiSummaryInfoSetPropertyW(summary, id, VT_LPSTR, 0, nullptr, text.c_str()), L"summary");
    const std::pair<UINT, int> numbers[] = { { 14, 200 }, { 15, wordCount }, { 16, 0 } };
    for (const auto& [id, number] : numbers)
        Check(MsiSummaryInfoSetPropertyW(summary, id, VT_I4, number, nullptr, nullptr), L"summary");
    Check(MsiSummaryInfoPersist(summary), L"summary");
}

// Windows Installer packs two letters of a table's name into one character of its stream's name.
std::wstring StreamName(const std::wstring& table)
{
    const auto code = [](wchar_t letter) -> int
    {
        const std::wstring letters = L"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz._";
        return static_cast<int>(letters.find(letter));
    };
    std::wstring name = L"\x4840";
    for (size_t i = 0; i < table.size(); i += 2)
        name +=
            static_cast<wchar_t>(i + 1 < table.size() ? 0x3800 + code(table[i]) + (code(table[i + 1]) << 6)
                                                      : 0x4800 + code(table[i]));
    return name;
}

// A transform is stored like a small package whose tables hold changes. This one gives properties other
// values.
void MakeTransform(const std::wstring& path, const Locale& locale)
{
    {
        PMSIHANDLE database;
        Check(MsiOpenDatabaseW(path.c_str(), MSIDBOPEN_CREATE, &database), path);
        AddProperties(database, locale);
        WriteSummary(database, L"Transform", std::wstring(Platform) + L";" + locale.m_language,
                     ProductCode + (L"1.0.0;" + std::wstring(ProductCode)) + L"1.0.0;" + UpgradeCode, 0);
        Check(MsiDatabaseCommit(database), path);
    }

    IStorage* storage = nullptr;
    Check(StgOpenStorage(path.c_str(), nullptr, STGM_READWRITE | STGM_SHARE_EXCLUSIVE, nullptr, 0, &storage),
          path);
    constexpr CLSID transformClass = { 0xC1082, 0, 0, { 0xC0, 0, 0, 0, 0, 0, 0, 0x46 } };
    Check(storage->SetClass(transformClass), path);
    for (const wchar_t* const table : { L"_Tables", L"_Columns", L"_Validation" })
        storage->DestroyElement(StreamName(table).c_str());

    // A table holds its columns one after the other, a transform its rows, each behind a mask of what
    // changes.
    constexpr USHORT SecondColumn = 2;
    IStream* stream = nullptr;
    Check(storage->OpenStream(StreamName(L"Property").c_str(), nullptr, STGM_READWRITE | STGM_SHARE_EXCLUSIVE,
                              0, &stream),
          path);
    USHORT names[4]; // two names, two values
    ULONG size = 0;
    Check(stream->Read(names, sizeof names, &size), path);
    const USHORT changes[] = { SecondColumn, names[0], names[2], SecondColumn, names[1], names[3] };
    Check(stream->Seek({}, STREAM_SEEK_SET, nullptr), path);
    Check(stream->Write(changes, sizeof changes, &size), path);
    stream->Release();
    Check(storage->Commit(STGC_DEFAULT), path);
    storage->Release();
}

void MakePackage(const std::filesystem::path& path, const std::wstring& program,
                 const std::vector<Locale>& locales)
{
    PMSIHANDLE database;
    Check(MsiOpenDatabaseW(path.c_str(), MSIDBOPEN_CREATE, &database), path);
    WriteSummary(database, L"Thornmere", std::wstring(Platform) + L";" + locales.front().m_language,
                 L"{A8D25E37-1B6F-4C90-B3E2-0D4F7C6A9185}", 0);
    AddProperties(database, locales.front(),
                  {
                      { L"ProductCode", ProductCode },
                      { L"ProductName", L"Thornmere" },
                      { L"ProductVersion", L"1.0.0" },
                      { L"Manufacturer", L"Tarsiel" },
                      { L"UpgradeCode", UpgradeCode },
                      { L"ALLUSERS", L"1" },
                  });
    AddFiles(database, path.parent_path() / L"Game");
    AddRegistryValues(database, program);
    // Registered with the product, but not known before the user's choice of a folder.
    AddTable(database, L"CustomAction",
             { L"Action CHAR(72) NOT NULL", L"Type SHORT NOT NULL", L"Source CHAR(72)", L"Target CHAR(255)" },
             1, { { L"SetInstallLocation", L"51", L"ARPINSTALLLOCATION", L"[INSTALLLOCATION]" } });
    AddSequence(database, L"InstallUISequence", { { L"ExecuteAction", 1300 } });
    AddSequence(database, L"InstallExecuteSequence",
                {
                    { L"CostInitialize", 800 },
                    { L"FileCost", 900 },
                    { L"CostFinalize", 1000 },
                    { L"SetInstallLocation", 1010 },
                    { L"InstallValidate", 1400 },
                    { L"InstallInitialize", 1500 },
                    { L"ProcessComponents", 1600 },
                    { L"UnpublishFeatures", 1800 },
                    { L"RemoveRegistryValues", 2600 },
                    { L"RemoveFiles", 3500 },
                    { L"InstallFiles", 4000 },
                    { L"WriteRegistryValues", 5000 },
                    { L"RegisterUser", 6000 },
                    { L"RegisterProduct", 6100 },
                    { L"PublishFeatures", 6300 },
                    { L"PublishProduct", 6400 },
                    { L"InstallFinalize", 6600 },
                });
    for (const Locale& locale : locales)
    {
        const std::wstring transform = path.wstring() + L".mst";
        MakeTransform(transform, locale);
        {
            PMSIHANDLE record = MsiCreateRecord(2);
            MsiRecordSetStringW(record, 1, (locale.m_code + L".mst").c_str());
            Check(MsiRecordSetStreamW(record, 2, transform.c_str()), transform);
            Execute(database, L"INSERT INTO `_Storages` (`Name`, `Data`) VALUES (?, ?)", record);
        }
        std::filesystem::remove(transform);
    }
    Check(MsiDatabaseCommit(database), path);
}
}

int wmain(int count, wchar_t** arguments)
{
    std::vector<Locale> locales;
    for (int i = 3; i < count; ++i)
    {
        const std::wstring text = arguments[i];
        const size_t equals = std::min(text.find(L'='), text.size() - 1);
        locales.push_back({ text.substr(0, equals), text.substr(equals + 1) });
    }
    if (locales.empty())
    {
        fputs("usage: MakePackage PACKAGE PROGRAM LOCALE=LANGUAGE...\n", stderr);
        return 2;
    }
    try
    {
        MakePackage(arguments[1], arguments[2], locales);
        return 0;
    }
    catch (const std::exception& error)
    {
        fprintf(stderr, "MakePackage: %s\n", error.what());
        return 1;
    }
}
