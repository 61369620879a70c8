#pragma once

// Defines what other files get when they call the function of that linker name; Real<Name> is the function
// itself. CMakeLists.txt here finds each use and tells the linker.
#define WRAP(Result, Name, symbol, ...)                                                                      \
    Result Real##Name(__VA_ARGS__) asm("__real_" symbol);                                                    \
    Result Wrapped##Name(__VA_ARGS__) asm("__wrap_" symbol);                                                 \
    Result Wrapped##Name(__VA_ARGS__)
