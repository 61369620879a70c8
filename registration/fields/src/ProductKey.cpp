#include "registration/fields/ProductKey.h"

#include "appkit/Text.h"
#include "registration/fields/TextEncodings.h"
#include "registration/fields/WizardNames.h"

#include <cstring>

RegisteredProduct& GetRegisteredProduct()
{
    static RegisteredProduct product{ .m_name = DefaultProductName,
                                      .m_keyPath = std::wstring(WizardKey) + L'\\' + DefaultProductName };
    return product;
}

void OpenProductKey(FourCharCode manufacturer, FourCharCode product, const std::wstring& version,
                    const std::wstring& name)
{
    const std::wstring path = std::wstring(WizardKey) + L'\\' + manufacturer.Text() + L'\\' + product.Text() +
                              L'\\' + name + L'\\' + version;
    GetRegisteredProduct() = { manufacturer, product, name, path,
                               RegistryKey::Create(HKEY_CURRENT_USER, path, KEY_READ | KEY_WRITE) };
}

std::optional<std::wstring> ReadRegistryValue(HKEY root, const std::wstring& valuePath, unsigned flags)
{
    const std::size_t split = valuePath.rfind(L'\\');
    const std::wstring path = split == valuePath.npos ? L"" : valuePath.substr(0, split);
    const std::wstring name = split == valuePath.npos ? valuePath : valuePath.substr(split + 1);
    const std::optional<RegistryKey::Value> value = RegistryKey::Open(root, path).GetValue(name.c_str());
    if (!value)
        return std::nullopt;
    if (value->m_type != REG_DWORD && value->m_type != REG_DWORD_BIG_ENDIAN)
        return value->Text();

    std::uint32_t number = 0;
    std::memcpy(&number, value->m_bytes.data(), std::min(sizeof number, value->m_bytes.size()));
    if (value->m_type == REG_DWORD_BIG_ENDIAN)
        number = SwapBytes32(number);
    return Format(flags & 1 ? L"0x%08X" : L"%d", number);
}
