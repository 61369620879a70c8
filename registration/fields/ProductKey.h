#pragma once

#include "appkit/Registry.h"
#include "registration/fields/FourCharCode.h"

#include <optional>
#include <string>

// The product that is being registered, and the registry key under HKEY_CURRENT_USER that keeps the state of
// its registration. One for the process; before OpenProductKey the key answers as an absent one.
struct RegisteredProduct
{
    FourCharCode m_manufacturer;
    FourCharCode m_product;
    std::wstring m_name;
    std::wstring m_keyPath;
    RegistryKey m_key;
};
RegisteredProduct& GetRegisteredProduct();

void OpenProductKey(FourCharCode manufacturer, FourCharCode product, const std::wstring& version,
                    const std::wstring& name);

// The value as text; the part of the path after its last backslash is the value's name. Numbers are decimal,
// or with flags bit 0 in the form 0x000000FF.
std::optional<std::wstring> ReadRegistryValue(HKEY root, const std::wstring& valuePath, unsigned flags);
