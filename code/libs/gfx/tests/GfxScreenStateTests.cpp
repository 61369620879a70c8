#include "GameSys/GameTimer.h"
#include "gfx/GfxScreenState.h"
#include "tests/support/TestSupport.h"

TEST(GfxLUT, MenusBlurTheScreenInHalfASecond)
{
    const GfxLUTState& state = Gfx::GetScreenState().m_lut;
    EXPECT_EQ(state.GetScreenBlur(100), 0);
    GfxLUT::SetBlendTarget(1.7f, 10);
    EXPECT_FLOAT_EQ(state.GetScreenBlur(10.25f), 0.5f);
    GfxLUT::SetBlendTarget(1, 10.3f); // the same target: nothing changes
    EXPECT_FLOAT_EQ(state.GetScreenBlur(10.375f), 0.75f);
    // From where it is.
    GfxLUT::SetBlendTarget(0.25f, 10.375f);
    EXPECT_FLOAT_EQ(state.GetScreenBlur(10.5f), 0.5f);
    EXPECT_EQ(state.GetScreenBlur(20), 0.25f);
}

TEST(GfxLUT, SevenLooksBesideTheLocationsOwn)
{
    GfxTexture* const texture = reinterpret_cast<GfxTexture*>(16);
    EXPECT_EQ(GfxLUT::AddLUT(false, texture, 1, true), 0);
    for (int slot = 1; slot <= 7; ++slot)
        EXPECT_EQ(GfxLUT::AddLUT(true, texture, 1, false), slot);
    EXPECT_EQ(GfxLUT::AddLUT(true, texture, 1, false), -1);
    GfxLUT::SetWeight(3, 1);
    GfxLUT::RemoveLUT(3);
    EXPECT_EQ(GfxLUT::AddLUT(true, texture, 1, false), 3);
    EXPECT_EQ(Gfx::GetScreenState().m_lut.m_slots[3].m_weight, 0);
    EXPECT_EQ(GfxLUT::ClearActiveLUT(), -1);
}

TEST(GfxSheen, RisesFadesAndEnds)
{
    const GfxSheenHandle handle = GfxSheen::RegisterSheenObject(0xFFFFFFFF, 2, 1, 0);
    const GfxSheenObject& object = Gfx::GetScreenState().m_sheen.m_objects[handle];
    g_gameClock.m_totalSeconds = 10;
    GfxSheen::Start(handle);
    const struct
    {
        float m_time;
        float m_pulse;
        float m_fade;
    } cases[] = { { 10.4f, 0.4f, 0.8f }, { 11, 1, 1 }, { 11.8f, 0.2f, 0.4f } };
    for (const auto& c : cases)
    {
        g_gameClock.m_totalSeconds = c.m_time;
        GfxSheen::Start(handle); // goes on as it is
        GfxSheen::Update();
        EXPECT_TRUE(GfxSheen::IsActive(handle));
        EXPECT_NEAR(object.m_pulse, c.m_pulse, 1e-5f);
        EXPECT_NEAR(object.m_fade, c.m_fade, 1e-5f);
    }
    g_gameClock.m_totalSeconds = 12;
    GfxSheen::Update();
    EXPECT_FALSE(GfxSheen::IsActive(handle));
}

TEST(GfxSheen, SlotsRunOutUntilTheyAreFreed)
{
    GfxSheen::UnregisterAll();
    EXPECT_EQ(GfxSheen::RegisterSheenObject(0, 1, 1, 0), -1);
    EXPECT_EQ(GfxSheen::RegisterSheenObject(1, 0, 1, 0), -1);
    EXPECT_EQ(GfxSheen::RegisterSheenObject(1, 1, 0, 0), -1);
    for (int i = 0; i < GfxSheenState::MaxObjects; ++i)
        EXPECT_EQ(GfxSheen::RegisterSheenObject(1, 1, 1, 0), i);
    EXPECT_EQ(GfxSheen::RegisterSheenObject(1, 1, 1, 0), -1);
    // Owners start whatever they got.
    GfxSheen::Start(-1);
    GfxSheen::Stop(GfxSheenState::MaxObjects);
    EXPECT_FALSE(GfxSheen::IsActive(-1));
    EXPECT_TRUE(Gfx::GetScreenState().m_sheen.m_active.none());

    GfxSheen::Start(5);
    GfxSheen::UnregisterAll();
    EXPECT_FALSE(GfxSheen::IsActive(5));
    EXPECT_EQ(GfxSheen::RegisterSheenObject(1, 1, 1, 0), 0);
}
