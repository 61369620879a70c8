/*
 * Replaces the names of screens by those of variants for narrow or low-resolution displays. Init
 * reads the variants from a data table and installs the lookup as a front-end hook; each lookup
 * then picks by the display's present width and shape.
 */
#include "ceFrontEnd/ScreenMapper.h"

#include "Base/HashDict.h"
#include "GameDB/NamedData.h"
#include "ceFrontEnd/CeFrontEndHooks.h"
#include "gfx/Gfx.h"

#include <string_view>

namespace
{
constexpr unsigned LowResolutionWidth = 1024;

// Any of these may be null, when the table has no row for that case.
struct Variants
{
    const char* m_pNarrow;
    const char* m_pNarrowLowResolution;
    const char* m_pLowResolution;
};

HashDict<Variants> s_variants;
}

void ScreenMapper::Init(const NamedData* table)
{
    s_variants.Clear();
    s_variants.Init("ScreenMapper", HEAP_MAIN, 32);
    CeFrontEndMgr::GetHooks().m_pfnRemapScreenName = RemapScreenName;
    // The hook is already set by now, so without a fitting table every name comes back unchanged.
    if (!table || !table->StringEquals("Type", "RemapScreens"))
        return;
    // Stops at the first missing index: with rows 0, 1 and 3, row 3 is not read.
    for (int i = 0; table->Has(NameKey::MakeIndexed("OrigName", i)); ++i)
    {
        const auto read = [&](const char* key) { return table->GetText(NameKey::MakeIndexed(key, i)); };
        const std::uint32_t hash = NameHash(read("OrigName"));
        // Rows with the same original name share an entry, each filling the field for its reason.
        // A reason other than the two named below counts as low resolution.
        Variants& variants = *s_variants.FindOrAdd(hash, hash);
        const std::string_view reason = read("Why");
        (reason == "4:3"         ? variants.m_pNarrow
         : reason == "LoDef-4:3" ? variants.m_pNarrowLowResolution
                                 : variants.m_pLowResolution) = read("NewName");
    }
}

void ScreenMapper::Shutdown()
{
    s_variants.Clear();
}

const char* ScreenMapper::RemapScreenName(const char* name)
{
    return RemapScreenName(name, Gfx::GetScreenWidth(), Gfx::IsWideScreen());
}

const char* ScreenMapper::RemapScreenName(const char* name, unsigned displayWidth, bool isWide)
{
    const std::uint32_t hash = NameHash(name);
    const Variants* const variants = s_variants.Find(hash, hash);
    if (!variants)
        return name;
    const bool isLow = displayWidth <= LowResolutionWidth;
    // The closest fit comes first. A narrow display 1024 wide tries all three in this order; a
    // wide one of 1280 tries none and keeps the name.
    for (const auto& [suits, variant] :
         { std::pair(!isWide && isLow, variants->m_pNarrowLowResolution),
           std::pair(!isWide, variants->m_pNarrow), std::pair(isLow, variants->m_pLowResolution) })
        if (suits && variant && *variant)
            return variant;
    return name;
}
