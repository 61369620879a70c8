# The registry key that the installer writes and the game reads, "SOFTWARE\\<studio>\\<game>": the same names as
# in installer/disc/localization.ini.
set(PRODUCT_STUDIO "Tarsiel")
set(PRODUCT_GAME "Thornmere")

option(TRAP_UNDEFINED_BEHAVIOUR "In the 64-bit build" ON)

# ProjectOptions: how every source file of our own is compiled.
add_library(ProjectOptions INTERFACE)
target_compile_definitions(ProjectOptions INTERFACE
    _WIN32_WINNT=0x0601 WINVER=0x0601 WIN32_LEAN_AND_MEAN NOMINMAX _CRT_SECURE_NO_WARNINGS
    "PRODUCT_STUDIO=\"${PRODUCT_STUDIO}\"" "PRODUCT_GAME=\"${PRODUCT_GAME}\"")
target_compile_options(ProjectOptions INTERFACE
    -Wall -Wextra -Wno-missing-field-initializers
    -fno-strict-aliasing # records are read in place from loaded packs
    -gdwarf-4            # what Wine's crash backtraces can read
    "-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=")

if(CMAKE_SYSTEM_PROCESSOR STREQUAL i686)
    # SSE, so that both builds calculate alike.
    target_compile_options(ProjectOptions INTERFACE -msse2 -mfpmath=sse)
    # 64-bit time_t, as in the other build: times beyond 2038 are stored. For the libraries' sources too.
    add_compile_definitions(__MINGW_USE_VC2005_COMPAT)
elseif(TRAP_UNDEFINED_BEHAVIOUR)
    # Undefined behaviour stops the program at the faulting line. Packs align records to 4 bytes only.
    target_compile_options(ProjectOptions INTERFACE
        -fsanitize=undefined -fno-sanitize=alignment,vptr -fsanitize-undefined-trap-on-error)
endif()

# TestOptions: after those, so that the tests themselves build fast.
add_library(TestOptions INTERFACE)
target_compile_options(TestOptions INTERFACE -O0 -fno-sanitize=all)

add_link_options(-static)
if(CMAKE_SYSTEM_PROCESSOR STREQUAL x86_64)
    # Addresses that stored records hold have 32 bits: functions and static data must lie low.
    add_link_options(-Wl,--image-base,0x10000000 -Wl,--disable-dynamicbase -Wl,--disable-high-entropy-va)
endif()
