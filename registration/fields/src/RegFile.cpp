#include "registration/fields/RegFile.h"

#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/fields/WizardNames.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <shlobj.h>

// The file is a sequence of records, all numbers little-endian:
//
//     type : u16 | size : u16, these four bytes included, at most 32767 | payload
//
// The records of a product's list stand between StartProduct and EndProduct, those of the main list after
// them.
namespace
{
enum RecordType : std::uint16_t
{
    Text8 = 1,        // tag, then a byte for each character
    Version = 2,      // u16
    StartProduct = 3, // manufacturer code, product code
    EndProduct = 4,
    LastProduct = 5, // product code, 16 zero bytes
    Text16 = 6       // tag, then UTF-16
};

constexpr std::size_t HeaderSize = 4;
constexpr std::size_t MaxRecordSize = 32767;

std::uint16_t Read16(std::string_view bytes)
{
    std::uint16_t number;
    std::memcpy(&number, bytes.data(), sizeof number);
    return number;
}

std::string_view Bytes(std::wstring_view text)
{
    return { reinterpret_cast<const char*>(text.data()), text.size() * sizeof(wchar_t) };
}

// A record that the file cannot hold is left out whole.
void WriteRecord(std::string& out, RecordType type, std::string_view payload)
{
    const std::uint16_t header[] = { type, static_cast<std::uint16_t>(HeaderSize + payload.size()) };
    if (HeaderSize + payload.size() > MaxRecordSize)
        return;
    out.append(reinterpret_cast<const char*>(header), sizeof header);
    out += payload;
}

void WriteFields(std::string& out, const FieldList& list)
{
    for (const Field& field : list)
    {
        if (IsPasswordTag(field.m_tag))
            continue;
        std::string payload(field.m_tag.Bytes());
        const bool isText8 = std::ranges::all_of(field.m_value, [](wchar_t c) { return c <= 0xff; });
        if (isText8)
            std::ranges::copy(field.m_value, std::back_inserter(payload));
        else
            payload += Bytes(field.m_value);
        WriteRecord(out, isText8 ? Text8 : Text16, payload);
    }
}

std::wstring DecodeText(RecordType type, std::string_view bytes)
{
    std::wstring text;
    if (type == Text8)
    {
        for (const char c : bytes)
            text += static_cast<unsigned char>(c);
    }
    else
    {
        text.resize(bytes.size() / sizeof(wchar_t));
        std::memcpy(text.data(), bytes.data(), text.size() * sizeof(wchar_t));
    }
    return text;
}

// Whether Write puts such a record there.
bool IsOurs(RecordType type, std::string_view payload, bool isInProduct)
{
    switch (type)
    {
    case Text8:
    case Text16:
        // A size that has grown takes the next record's header into the text.
        return payload.size() >= 4 &&
               std::ranges::none_of(DecodeText(type, payload.substr(4)), [](wchar_t c) { return c < L'\t'; });
    case Version:
        return payload.size() == 2;
    case StartProduct:
        return payload.size() == 8 && !isInProduct;
    case EndProduct:
        return payload.empty() && isInProduct;
    case LastProduct:
        return payload.size() == 20;
    }
    return false;
}
}

std::wstring GetDataFolder()
{
    wchar_t root[MAX_PATH];
    if (SHGetFolderPathW(nullptr, CSIDL_APPDATA | CSIDL_FLAG_CREATE, nullptr, SHGFP_TYPE_CURRENT, root) !=
        S_OK)
        return {};
    const std::wstring folder = std::wstring(root) + L'\\' + WizardFolder;
    SHCreateDirectoryExW(nullptr, folder.c_str(), nullptr);
    return folder;
}

RegFile::RegFile(const std::wstring& fileName)
{
    const std::wstring folder = GetDataFolder();
    if (folder.empty())
        return;
    m_path = folder + L'\\' + fileName;
    if (GetFileAttributesW(m_path.c_str()) == INVALID_FILE_ATTRIBUTES)
        WriteWholeFile(m_path, {});
}

void RegFile::ReadExistingFields()
{
    const std::optional<std::string> bytes = ReadWholeFile(m_path);
    m_readResult = ReadResult::Failed;
    if (!bytes)
        return;

    std::string_view rest = *bytes;
    FieldList* list = &m_mainList;
    bool isWhole = true;
    while (rest.size() >= HeaderSize)
    {
        const auto type = static_cast<RecordType>(Read16(rest));
        const std::size_t size = Read16(rest.substr(2));
        if (size < HeaderSize || size > MaxRecordSize || size > rest.size())
            break;
        const std::string_view payload = rest.substr(HeaderSize, size - HeaderSize);
        rest.remove_prefix(size);
        isWhole = isWhole && IsOurs(type, payload, list != &m_mainList);

        if ((type == Text8 || type == Text16) && payload.size() >= 4)
        {
            if (const FourCharCode tag(payload); !IsPasswordTag(tag))
                list->SetField(tag, DecodeText(type, payload.substr(4)));
        }
        else if (type == StartProduct && payload.size() >= 8)
            list = &GetPrefsList(FourCharCode(payload), FourCharCode(payload.substr(4)));
        else if (type == EndProduct)
            list = &m_mainList;
        else if (type == LastProduct && payload.size() >= 4)
            m_lastProduct = FourCharCode(payload);
    }
    isWhole = isWhole && rest.empty() && list == &m_mainList;
    m_readResult = isWhole ? ReadResult::Whole : ReadResult::Partial;
}

// Never over one that was kept before.
bool RegFile::SetFileAside() const
{
    for (int number = 1;; ++number)
    {
        if (CopyFileW(m_path.c_str(), Format(L"%s.damaged%d", m_path.c_str(), number).c_str(), TRUE))
            return true;
        if (GetLastError() != ERROR_FILE_EXISTS)
            return false;
    }
}

bool RegFile::Write()
{
    const DWORD attributes = GetFileAttributesW(m_path.c_str());
    if (m_readResult == ReadResult::Failed || attributes == INVALID_FILE_ATTRIBUTES ||
        (attributes & FILE_ATTRIBUTE_READONLY))
        return false;
    if (m_readResult == ReadResult::Partial && !SetFileAside())
        return false;
    m_readResult = ReadResult::Whole;

    std::string bytes;
    WriteRecord(bytes, Version, { "\0\1", 2 });
    WriteRecord(bytes, LastProduct, std::string(m_currentProduct.Bytes()) + std::string(16, '\0'));
    for (const FieldList& list : m_productLists)
    {
        const Field* manufacturer = list.Find("MFGR");
        const Field* product = list.Find("PROD");
        if (!manufacturer || !product)
            continue;
        WriteRecord(bytes, StartProduct,
                    std::string(FourCharCode(manufacturer->m_value).Bytes()) +
                        std::string(FourCharCode(product->m_value).Bytes()));
        WriteFields(bytes, list);
        WriteRecord(bytes, EndProduct, {});
    }
    WriteFields(bytes, m_mainList);
    return WriteWholeFile(m_path, bytes);
}

FieldList& RegFile::GetPrefsList(FourCharCode manufacturer, FourCharCode product)
{
    m_currentProduct = product;
    for (FieldList& list : m_productLists)
    {
        if (FourCharCode(list.GetValue("MFGR")) == manufacturer &&
            FourCharCode(list.GetValue("PROD")) == product)
            return list;
    }
    FieldList& list = m_productLists.emplace_back();
    list.SetField("MFGR", manufacturer.Text());
    list.SetField("PROD", product.Text());
    return list;
}

void RegFile::StoreFields(const FieldList& list)
{
    if (list.Find("MFGR") && list.Find("PROD"))
        GetPrefsList(FourCharCode(list.GetValue("MFGR")), FourCharCode(list.GetValue("PROD"))).Merge(list);
}

bool WritePrefFile(const std::wstring& name, const std::wstring& text)
{
    const std::wstring folder = GetDataFolder();
    return !folder.empty() && WriteWholeFile(folder + name, Bytes(text));
}
