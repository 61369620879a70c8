#pragma once

#include <algorithm>
#include <span>

struct PciVendor
{
    unsigned m_id;
    const char* m_name; // UTF-8
};

// By ascending id.
std::span<const PciVendor> GetPciVendors();
