#pragma once

#include <cstdint>
#include <string_view>

// The NameHash of a name that stands within a wide text; of each character the low byte counts.
std::int32_t NameHash(std::wstring_view text);
