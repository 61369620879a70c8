#include "SoundEngine/SoundEngine.h"
#include "tests/support/TestSupport.h"

// The ids that the game and its banks hold in place of names.
TEST(SoundEngine, MakesTheIdsThatTheBanksKnow)
{
    const struct
    {
        const char* name;
        AkUniqueID id;
    } cases[] = {
        { "Init", 0x50C63A23 },
        { "Pause_All", 0xE6517101 },
        { "Resume_All", 0xDB54B788 },
        { "fe_speech", 0xEF174293 },
        { "FE_SFX", 0x51D65F5E },
        { "", 0 },
        { nullptr, 0 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(AK::SoundEngine::GetIDFromString(c.name), c.id) << (c.name ? c.name : "null");
}
