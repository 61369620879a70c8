// The effects work on small pictures of plain rectangles, in the real render targets.
#include "gfx/GfxBloom.h"
#include "gfx/GfxDOF.h"
#include "gfx/GfxFilmGrain.h"
#include "gfx/GfxHDR.h"
#include "gfx/GfxLensVignetteEffect.h"
#include "gfx/GfxMotionBlur.h"
#include "gfx/GfxParticleComposite.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxPreLight.h"
#include "gfx/GfxScreenState.h"
#include "gfx/GfxShadow.h"
#include "gfx/GfxUtils.h"
#include "gfx/RenderLight.h"
#include "gfx/RenderTargets.h"
#include "gfx/tests/GfxDeviceTest.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{
// Takes a packed colour apart so that tests can compare channels. The fields are signed, so
// differences can go below zero; alpha is dropped.
struct Colour
{
    // Shifts bind tighter than the mask: 0xFFC08040 >> 16 is 0xFFC0, and & 255 leaves 0xC0, which
    // is 192. Green becomes 128 and blue 64.
    explicit Colour(std::uint32_t rgb) : r(rgb >> 16 & 255), g(rgb >> 8 & 255), b(rgb & 255) {}
    int r;
    int g;
    int b;
};

// A texture of that many texels, each made from its place.
class TestTexture
{
public:
    // Makes a strip one texel high with one mip level. As there is a single row, the pitch is not
    // needed to find a texel. The managed pool allows the lock without a staging texture.
    template<class GetTexel>
    TestTexture(int width, GetTexel getTexel)
    {
        IDirect3DTexture9* texture;
        Gfx::GetDevice()->CreateTexture(width, 1, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
        D3DLOCKED_RECT rect;
        texture->LockRect(0, &rect, nullptr, 0);
        for (int x = 0; x < width; ++x)
            static_cast<std::uint32_t*>(rect.pBits)[x] = getTexel(x);
        texture->UnlockRect(0);
        m_texture.m_pOs = texture;
    }
    // A look: from red, green and blue, each from 0 to 255, to the new colour.
    template<class Turn>
    explicit TestTexture(Turn turn)
    {
        // With 32 steps per axis the table does not hold each of the 256 byte values; colours in
        // between depend on filtering when it is sampled.
        constexpr int Size = 32;
        IDirect3DVolumeTexture9* texture;
        Gfx::GetDevice()->CreateVolumeTexture(Size, Size, Size, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED,
                                              &texture, nullptr);
        D3DLOCKED_BOX box;
        texture->LockBox(0, &box, nullptr, 0);
        // One counter walks the cube, red fastest and blue slowest. For i = 1058, red is 1058 % 32
        // = 2, green is 33 % 32 = 1 and blue is 1058 / 1024 = 1.
        for (int i = 0; i < Size * Size * Size; ++i)
        {
            const int red = i % Size;
            const int green = i / Size % Size;
            const int blue = i / Size / Size;
            // The pitches are in bytes and may be larger than the texels need, so the row is found
            // through a char pointer and only then indexed by texel.
            char* const row = static_cast<char*>(box.pBits) + blue * box.SlicePitch + green * box.RowPitch;
            // Spreads the steps over the whole byte range, so both ends are exact: 0 gives 0, 16
            // gives 131 (rounded down), 31 gives 255.
            const auto getByte = [](int step) { return static_cast<std::uint32_t>(step * 255 / (Size - 1)); };
            reinterpret_cast<std::uint32_t*>(row)[red] = turn(getByte(red), getByte(green), getByte(blue));
        }
        texture->UnlockBox(0);
        m_texture.m_pOs = texture;
    }
    // Gives back the one reference from the constructor. The object has to outlive the use of what
    // Get returns, and must not be copied, since both copies would release the same texture.
    ~TestTexture() { m_texture.m_pOs->Release(); }

    GfxTexture* Get() { return &m_texture; }

private:
    GfxTexture m_texture = {};
};

// Adds the render targets, the post-process set-up and a fixed camera to the device that the suite
// shares. Tests fill targets with rectangles, run an effect and read single pixels back, all
// inside one frame.
class GfxEffectDeviceTest : public GfxDeviceTest
{
protected:
    static constexpr float Near = 0.5f;
    static constexpr float Far = 100;

    static void SetUpTestSuite()
    {
        // The hooks and the choice of optional targets come before the base set-up, which calls
        // Gfx::Init. What follows it can rely on the device.
        RenderTargets::InstallHooks();
        RenderTargets::SetOptionalTargets(true, true);
        GfxDeviceTest::SetUpTestSuite();
        GfxPostProcess::Init();
        GfxUtils::InitShapes();
        // The angle is 90 degrees across the width: at distance d the view is 2 * d wide and 2 * d
        // * 9 / 16 high. The light and cascade tests calculate with this.
        MatrixPerspective(&s_projection, 1.5707964f, 16.0f / 9, Near, Far);
    }
    static void TearDownTestSuite()
    {
        // Ends things in the reverse order of the set-up, while the device still exists; the base
        // then checks that the heaps are empty.
        GfxUtils::TermShapes();
        GfxPostProcess::Term();
        GfxDeviceTest::TearDownTestSuite();
    }

    template<class Draw>
    static void Run(Draw draw)
    {
        // The check step stays empty because tests read pixels between passes, within draw.
        // Projection and view are set anew for each frame, so a view that one test changed does
        // not reach the next.
        RunFrame(
            [&]
            {
                Gfx::SetProjectionMatrix(s_projection);
                Gfx::SetViewMatrix(MatrixIdentity);
                draw();
            },
            [] {});
    }

    static void Fill(RenderTargetSlot target, std::uint32_t colour, const D3DRECT& rect = { 0, 0, 1280, 720 })
    {
        Gfx::BeginTarget(target);
        // Clears colour only, so the depth and stencil arguments have no effect. The rectangle is
        // in the target's own pixels: half-size targets need half the coordinates.
        Gfx::GetDevice()->Clear(1, &rect, D3DCLEAR_TARGET, colour, 1, 0);
        Gfx::EndTarget(target);
    }
    // The left half black, the right half white.
    static void FillScene()
    {
        Fill(RT_SCENE, 0xFF000000);
        Fill(RT_SCENE, 0xFFFFFFFF, { 640, 0, 1280, 720 });
    }
    // Depth targets are filled in steps of 1 / 255.
    static void FillDepth(RenderTargetSlot target, int step, const D3DRECT& rect = { 0, 0, 1280, 720 })
    {
        // The step lands in the red channel: 241 becomes 0xF10000, which reads as 241 / 255 =
        // 0.945.
        Fill(target, step << 16, rect);
    }
    static float GetDistance(int step)
    {
        // Turns the projection round. Stored depth is m[2][2] + m[3][2] / distance, so step 241
        // lies about 8.4 units away and step 252 about 30. Steps grow coarse with distance; 255
        // would be the far plane.
        return s_projection.m[3][2] / (step / 255.0f - s_projection.m[2][2]);
    }

    static Colour Read(std::int32_t target, int x, int y)
    {
        // ReadPixel takes no target, so the wanted one is made current around the read. Code that
        // already has its target open calls ReadPixel directly.
        Gfx::BeginTarget(target);
        const Colour colour(ReadPixel(x, y));
        Gfx::EndTarget(target);
        return colour;
    }
    static GfxTexture* GetTarget(RenderTargetSlot target) { return RenderTargets::GetRecord(target); }

    // Filled once in SetUpTestSuite, after which the tests only read it.
    inline static Matrix44 s_projection;
};
}

TEST_F(GfxEffectDeviceTest, BrightPartsGlow)
{
    // Both lists run from quarter to sixteenth size and must keep the same order, so that a result
    // and its work target have equal sizes.
    constexpr std::int32_t Results[] = { RT_QUARTER_B, RT_EIGHTH_B, RT_SIXTEENTH_B };
    constexpr std::int32_t Work[] = { RT_QUARTER_A, RT_EIGHTH_A, RT_SIXTEENTH_A };
    GfxBloom::Init(Results, Work);
    Run(
        []
        {
            Fill(RT_SCENE, 0xFF000000);
            Fill(RT_SCENE, 0xFFFFFFFF, { 600, 320, 680, 400 });
            Fill(RT_SCENE, 0xFF505050, { 100, 320, 180, 400 });
            GfxBloomSettings settings;
            // Without being enabled the effect hands back its input, not the target offered to it.
            // Callers must go on with the returned texture.
            EXPECT_EQ(GfxBloom::Render(settings, 0, GetTarget(RT_SCENE), RT_FULL_A), GetTarget(RT_SCENE));

            settings.m_enabled = true;
            settings.m_tint[2] = 0;
            EXPECT_EQ(GfxBloom::Render(settings, 0.1f, GetTarget(RT_SCENE), RT_FULL_A), GetTarget(RT_FULL_A));
            // Ten pixels left of the white square, where the scene itself is black. What is read
            // here is glow plus the added brightness, 0.1 * 255 = 25.5.
            const Colour beside = Read(RT_FULL_A, 590, 360);
            EXPECT_GT(beside.r, 80);
            EXPECT_NEAR(beside.b, 25, 1); // the tint has no blue; the brightness is added everywhere
            // Also ten pixels outside, but beside the grey square of 0x50: it is too dark to glow,
            // so little more than the added brightness remains.
            EXPECT_NEAR(Read(RT_FULL_A, 90, 360).r, 25, 3);
            EXPECT_NEAR(Read(RT_FULL_A, 1200, 100).r, 25, 1);
        });
    GfxBloom::Term();
}

TEST_F(GfxEffectDeviceTest, WhatIsOutOfFocusIsBlurred)
{
    GfxDOF::Init();
    Run(
        []
        {
            // In focus above, far behind it below.
            FillScene();
            FillDepth(RT_PERSP_DEPTH, 241);
            FillDepth(RT_PERSP_DEPTH, 252, { 0, 360, 1280, 720 });
            const auto render = [](const GfxDOFSettings& settings, float screenBlur) {
                return GfxDOF::Render(settings, screenBlur, GetTarget(RT_SCENE), GetTarget(RT_PERSP_DEPTH),
                                      RT_FULL_A);
            };
            // No blur is asked for in either call, by amount or by the switch, so the scene comes
            // back untouched. The switch wins even over a screen blur of 0.5.
            EXPECT_EQ(render({ .m_enabled = true, .m_amount = 0 }, 0), GetTarget(RT_SCENE));
            EXPECT_EQ(render({ .m_enabled = false }, 0.5f), GetTarget(RT_SCENE));

            // The focal distance comes from the same step as the upper half's depth, so that half
            // is exactly in focus.
            const GfxDOFSettings settings = { .m_enabled = true, .m_focalDistance = GetDistance(241) };
            EXPECT_EQ(render(settings, 0), GetTarget(RT_FULL_A));
            // Four pixels left of the black and white edge. Black stays 0 unless white is spread
            // over the edge, as it is in the lower half.
            EXPECT_EQ(Read(RT_FULL_A, 636, 200).r, 0);
            EXPECT_GT(Read(RT_FULL_A, 636, 500).r, 30);
            // Menus blur everything.
            render({ .m_enabled = true, .m_amount = 0 }, 1);
            // The same spot in the upper half that was 0 before: the screen blur works without
            // regard to depth and with an amount of 0.
            EXPECT_GT(Read(RT_FULL_A, 636, 200).r, 30);
        });
    GfxDOF::Term();
}

TEST_F(GfxEffectDeviceTest, MotionBlurFollowsTheCameraEvenWhileItWasOff)
{
    GfxMotionBlur::Init();
    Run(
        []
        {
            FillScene();
            FillDepth(RT_PERSP_DEPTH, 230);
            const auto render = [](bool enabled, float cameraX)
            {
                Matrix44 view = MatrixIdentity;
                // A view matrix moves the world against the camera, hence the minus.
                view.SetTranslation({ -cameraX, 0, 0 });
                Gfx::SetViewMatrix(view);
                GfxMotionBlur::Render({ enabled, 1, 0 }, GetTarget(RT_SCENE), GetTarget(RT_PERSP_DEPTH),
                                      RT_FULL_A);
                return Read(RT_FULL_A, 630, 360).r;
            };
            render(false, 0);
            render(false, 5);
            // The two calls before this were switched off, yet had to record the view. If the
            // effect still remembered the camera at 0, this would show a move of 5 and not black.
            EXPECT_EQ(render(true, 5), 0);
            // Step 230 is about 4.9 units away, so a move of 0.5 shifts the picture by roughly 0.5
            // / 4.9 * 640 = 65 pixels. That is ample to carry white over the ten pixels from the
            // edge.
            EXPECT_GT(render(true, 5.5f), 50);
        });
    GfxMotionBlur::Term();
}

TEST_F(GfxEffectDeviceTest, FilmGrainIsNewInEveryFrame)
{
    GfxFilmGrain::Init();
    Run(
        []
        {
            Fill(RT_SCENE, 0xFF808080);
            int values[8];
            for (int& value : values)
            {
                // Same scene, same settings and same pixel each time, so a difference can only
                // come from the grain.
                GfxFilmGrain::Render({ true, 0.5f }, GetTarget(RT_SCENE), RT_FULL_A);
                value = Read(RT_FULL_A, 777, 333).r;
                EXPECT_NEAR(value, 128, 17);
            }
            // Asks only that the eight values are not all equal, since two frames may give one
            // pixel the same grain by chance.
            EXPECT_NE(*std::min_element(values, values + 8), *std::max_element(values, values + 8));
        });
    GfxFilmGrain::Term();
}

TEST_F(GfxEffectDeviceTest, LooksTurnColours)
{
    GfxLUT::Init();
    // Leaves colours as they are, which shows that the table's axes and the lookup agree.
    TestTexture same([](std::uint32_t r, std::uint32_t g, std::uint32_t b) { return r << 16 | g << 8 | b; });
    TestTexture swapped([](std::uint32_t r, std::uint32_t g, std::uint32_t b)
                        { return b << 16 | g << 8 | r; });
    TestTexture white([](std::uint32_t, std::uint32_t, std::uint32_t) { return 0xFFFFFFu; });
    struct Slot
    {
        int m_index;
        // A reference, because a texture has one owner; the looks above have to outlive the cases.
        TestTexture& m_look;
        float m_weight;
        bool m_override;
    };
    // Weights mix results: half of swapped gives red (192 + 64) / 2 = 128, and blue likewise. Two
    // looks of weight 1 are averaged: swapped 0x4080C0 with white gives (64 + 255) / 2, about 160,
    // which is 0xA0.
    const struct
    {
        std::vector<Slot> m_slots;
        std::uint32_t m_expected; // of 0xC08040
    } cases[] = {
        { {}, 0xC08040 },
        { { { 0, same, 1, false } }, 0xC08040 },
        { { { 2, swapped, 1, false } }, 0x4080C0 },
        { { { 2, swapped, 0.5f, false } }, 0x808080 },
        { { { 4, swapped, 1, false } }, 0xC08040 }, // only the first four show
        { { { 0, swapped, 1, false }, { 1, white, 1, false } }, 0xA0C0E0 },
        // One that covers the other, whichever comes first.
        { { { 0, swapped, 1, false }, { 1, white, 1, true } }, 0xFFFFFF },
        { { { 0, white, 1, true }, { 1, swapped, 1, false } }, 0xFFFFFF },
    };
    Run(
        [&]
        {
            Fill(RT_SCENE, 0xFFC08040);
            for (const auto& c : cases)
            {
                // A new state for each case, so slots of the case before do not linger.
                GfxLUTState state;
                for (const Slot& slot : c.m_slots)
                    state.m_slots[slot.m_index] = { slot.m_look.Get(), slot.m_weight, 0, slot.m_override };
                GfxLUT::Render({ .m_enabled = true }, state, 0, 0, GetTarget(RT_SCENE), RT_FULL_A);
                const Colour result = Read(RT_FULL_A, 640, 360);
                const Colour expected(c.m_expected);
                // The case's place in the array, shown when a check fails.
                const auto index = &c - cases;
                EXPECT_NEAR(result.r, expected.r, 2) << index;
                EXPECT_NEAR(result.g, expected.g, 2) << index;
                EXPECT_NEAR(result.b, expected.b, 2) << index;
            }
        });
    GfxLUT::Term();
}

TEST_F(GfxEffectDeviceTest, VignettesTintTheBorder)
{
    GfxLensVignetteEffect vignette;
    vignette.Init();
    // Alpha grows from the inner ellipse to the outer one.
    TestTexture gradient(64, [](int x) { return static_cast<std::uint32_t>(x * 4) << 24 | 0xFFFFFF; });
    Run(
        [&]
        {
            // Neither very small nor very large counts may change the picture; the same checks
            // hold for each.
            for (const int tessellation : { 0, 5, 1000 })
            {
                // The vignette is drawn over what the target holds, so the grey has to be restored
                // before each round.
                Fill(RT_FULL_A, 0xFF808080);
                GfxLensVignetteSettings settings = { .m_pTexture = gradient.Get(),
                                                     .m_tessellation = tessellation };
                std::fill_n(settings.m_colours, 9, 0xFFFF0000);
                settings.m_colours[2] = 0xFF00FF00; // the corner at the top right
                vignette.SetParams(settings);
                vignette.Render(RT_FULL_A);
                const Colour centre = Read(RT_FULL_A, 640, 360);
                // Inside the inner ellipse the gradient is transparent, and the grey 0x80 must
                // come through unchanged.
                EXPECT_EQ(centre.r, 128) << tessellation;
                EXPECT_EQ(centre.g, 128) << tessellation;
                for (const auto& [x, y] : { std::pair(2, 2), std::pair(2, 717), std::pair(1277, 717) })
                {
                    const Colour corner = Read(RT_FULL_A, x, y);
                    EXPECT_GT(corner.r, 120) << tessellation;
                    // The border is red without green, so nearly nothing may be left of the grey's
                    // 128.
                    EXPECT_LT(corner.g, 6) << tessellation;
                }
                const Colour green = Read(RT_FULL_A, 1277, 2);
                EXPECT_LT(green.r, 6) << tessellation;
                EXPECT_GT(green.g, 120) << tessellation;
            }
        });
    vignette.Term();
}

TEST_F(GfxEffectDeviceTest, ExposureAdaptsToTheBrightnessOfTheScene)
{
    GfxHDR::Init();
    Run(
        []
        {
            // A quarter at 0.251, the rest black.
            Fill(RT_SCENE, 0xFF000000);
            // 320 of 1280 columns are a quarter, and 0x40 / 255 is 0.251.
            Fill(RT_SCENE, 0xFF404040, { 0, 0, 320, 720 });
            GfxHDRSettings settings = { .m_minScalar = 0.01f, .m_maxScalar = 100 };
            // The first 32 calls fill the histogram with long frames. The last two pass no time,
            // so the scalar stays at 1 even once there are counts to follow.
            for (int i = 0; i < 34; ++i)
            {
                // Nothing follows from a histogram that is not full yet, however long the frames are.
                GfxHDR::Render(settings, GetTarget(RT_SCENE), i < 32 ? 1000 : 0);
                EXPECT_EQ(GfxHDR::GetTonemapScalar(), 1);
                if (i % 10 == 0)
                    Read(RT_SCENE, 0, 0); // waits until all is drawn
            }
            // Two percent are brighter than 0.2846, half of the image is brighter than 0.0104.
            const auto adapt = [&]
            {
                GfxHDR::Render(settings, GetTarget(RT_SCENE), 1000);
                return GfxHDR::GetTonemapScalar();
            };
            // 0.03 / 0.0104 is about 2.88. The frame time of 1000 is long enough for the scalar to
            // arrive at its goal in one call.
            EXPECT_NEAR(adapt(), 0.03f / 0.0104f, 0.02f);
            settings.m_maxScalar = 2;
            // The goal of 2.88 lies above the new limit, so the limit itself is the result.
            EXPECT_EQ(adapt(), 2);
            // Without a scene, and for as long as its counts may be in use, nothing changes.
            settings.m_maxScalar = 100;
            GfxHDR::Render(settings, nullptr, 1000);
            // With the limit back at 100, an adaptation would show 2.88 here. That it is still 2
            // proves that the call without a scene held it back.
            EXPECT_EQ(adapt(), 2);
            settings.m_maxScalar = 1.5f; // but for the limits
            EXPECT_EQ(adapt(), 1.5f);
            settings.m_enabled = false;
            // Switching off gives the neutral scalar at once, whatever was adapted before.
            EXPECT_EQ(adapt(), 1);
        });
    GfxHDR::Term();
}

TEST_F(GfxEffectDeviceTest, SmallParticlesEndWhereTheThingsBeforeThemDo)
{
    GfxParticleComposite::Init();
    Run(
        []
        {
            // Something near on the left; the edge lies between two pixels of the small images. Behind it are
            // red particles that leave half of the scene.
            Fill(RT_SCENE, 0xFF000080);
            FillDepth(RT_PERSP_DEPTH, 254);
            // Pixel 640 is the last near one. Half-size pixel 320 covers 640 and 641 but is filled
            // as far, so plain enlarging would put red on the near thing.
            FillDepth(RT_PERSP_DEPTH, 128, { 0, 0, 641, 720 });
            FillDepth(RT_HALF_DEPTH, 254, { 0, 0, 640, 360 });
            FillDepth(RT_HALF_DEPTH, 128, { 0, 0, 320, 360 });
            // Alpha is the share of the scene that stays: 0x80 / 255 of the blue 128 gives 64, or
            // 0x40, and red 0x60 is added. On the left, alpha 0xFF with black changes nothing.
            Fill(RT_HALF_PARTICLES, 0x80600000, { 0, 0, 640, 360 });
            Fill(RT_HALF_PARTICLES, 0xFF000000, { 0, 0, 320, 360 });
            Gfx::BeginTarget(RT_SCENE);
            GfxParticleComposite::Draw(1280, 720, GetTarget(RT_HALF_PARTICLES));
            Gfx::EndTarget(RT_SCENE);
            EXPECT_LT(Read(RT_SCENE, 640, 360).r, 4);
            EXPECT_GT(Read(RT_SCENE, 641, 360).r, 0x5C);
            EXPECT_NEAR(Read(RT_SCENE, 900, 360).b, 0x40, 1);
            // The draw has to leave blending switched off behind it.
            EXPECT_EQ(Gfx::GetState(r_alphaBlendEnable), 0u);
        });
    GfxParticleComposite::Term();
}

TEST_F(GfxEffectDeviceTest, LightsShineOnWhatIsBeforeThem)
{
    GfxPreLight::Init();
    FrustumPlane frustum[6];
    // The view is the identity in this test, so planes from the projection alone fit the lights'
    // positions.
    Intersect::FrustumFromMatrix(s_projection, frustum);
    // A wall across the view that faces the camera. The screen is 2 * distance wide there.
    constexpr int WallStep = 240;
    const float wall = GetDistance(WallStep);
    Run(
        [&]
        {
            Gfx::BeginTarget(RT_NORMALS);
            // The depth buffer gets the same wall as RT_LIGHT_DEPTH below, so the depth test and
            // the depth that is sampled agree.
            Gfx::GetDevice()->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0x808000,
                                    WallStep / 255.0f, 0);
            Gfx::EndTarget(RT_NORMALS);
            FillDepth(RT_LIGHT_DEPTH, WallStep);
            // Projects a point on the wall to its pixel; y turns round because rows count
            // downwards. With the wall about 7.87 away, x = -3 lands on 640 - 244 = 396.
            const auto readWall = [&](float x, float y) {
                return Colour(ReadPixel(static_cast<int>(640 + x * 640 / wall),
                                        static_cast<int>(360 - y * 640 / wall)));
            };
            // Each group of lights starts from a dark target. The later checks rely on it: they
            // expect 0.4 of the first light, not 1.4.
            const auto begin = [&] {
                GfxPreLight::BeginLights(s_projection, GetTarget(RT_NORMALS), GetTarget(RT_LIGHT_DEPTH),
                                         MatrixIdentity);
            };
            Gfx::BeginTarget(RT_LIGHT);

            begin();
            // One unit before the wall with radius 2, the light reaches sqrt(4 - 1) = 1.73 along
            // it, from x = -3 to about -1.27. So -0.9 is dark.
            PointLightValues point = { { -3, 1, wall - 1, 0 }, 2, 0.1f, { 1, 0, 0 } };
            GfxPreLight::DrawPoint(point, frustum, {}, 1000);
            GfxPreLight::EndLights();
            EXPECT_GT(readWall(-3, 1).r, 80);
            EXPECT_EQ(readWall(-3, 1).g, 0);
            EXPECT_EQ(readWall(-0.9f, 1).r, 0);
            const int unfaded = readWall(-3, 1).r;

            // The last quarter of the fade distance takes light away; the light's radius counts.
            begin();
            const float distance = Vec3{ -3, 1, wall - 1 }.Length() + 2;
            // The far side of the light lies at 0.9 of the fade distance. The fade runs from 0.75
            // to 1, so (1 - 0.9) / 0.25 = 0.4 of the light is left.
            GfxPreLight::DrawPoint(point, frustum, {}, distance / 0.9f);
            EXPECT_NEAR(readWall(-3, 1).r, unfaded * 0.4f, 2);
            // Here the far side lies exactly at the fade distance, so the light adds nothing. The
            // check after EndLights covers this one and the two behind the wall together.
            GfxPreLight::DrawPoint(point, frustum, {}, distance);
            point.m_position.z = wall + 1; // shines on the wall's back
            GfxPreLight::DrawPoint(point, frustum, {}, 1000);
            point = { { 0, 0, Far - 1, 0 }, 200, 100, { 1, 1, 1 } }; // crosses the far plane
            GfxPreLight::DrawPoint(point, frustum, {}, 1000);
            GfxPreLight::EndLights();
            EXPECT_NEAR(readWall(-3, 1).r, unfaded * 0.4f, 2);
            EXPECT_EQ(readWall(0, 0).r, 0);

            // Lamps that shine down, up and to the right.
            const Vec3 directions[] = { { 0, -1, 0 }, { 0, 1, 0 }, { 1, 0, 0 } };
            for (const Vec3& direction : directions)
            {
                begin();
                // The lamp hangs half a unit before the wall and shines along it. Each direction
                // must light its own spot 1.5 units away and leave the other two at exactly 0.
                GfxPreLight::DrawSpot({ { 0, 0, wall - 0.5f, 0 },
                                        { direction.x, direction.y, direction.z, 0 },
                                        4,
                                        1,
                                        0.7f,
                                        0.8f,
                                        { 0, 1, 0, 0 } },
                                      frustum, {}, 1000);
                GfxPreLight::EndLights();
                for (const Vec3& other : directions)
                    if (other == direction)
                        EXPECT_GT(readWall(other.x * 1.5f, other.y * 1.5f).g, 20);
                    else
                        EXPECT_EQ(readWall(other.x * 1.5f, other.y * 1.5f).g, 0);
            }

            // A strip lights both of its ends and, by its radius, what lies beyond them.
            begin();
            GfxPreLight::DrawStrip({ { 0, 0, wall - 0.5f, 0 }, { 1, 0, 0, 0 }, 2, 0.5f, 1, { 0, 0, 1 } },
                                   frustum, {}, 1000);
            // Red only, so the blue checks below see the strip alone. Its direction has length 2,
            // not 1, and it reaches (3, 3), far from the strip.
            GfxPreLight::DrawDirectional({ { 0, 0, 2, 0 }, { 0.5f, 0, 0 } });
            GfxPreLight::EndLights();
            EXPECT_GT(readWall(0.5f, 0).b, 100);
            EXPECT_GT(readWall(-1.7f, 0).b, 20);
            EXPECT_EQ(readWall(0, 2.1f).b, 0);
            EXPECT_NEAR(readWall(3, 3).r, 64, 1);
            Gfx::EndTarget(RT_LIGHT);
        });
    GfxPreLight::Term();
}

TEST_F(GfxEffectDeviceTest, CascadesLieSideBySideAndHoldTheirPartOfTheView)
{
    GfxShadow::Init();
    // Four bounds make three cascades: cascade i runs from Splits[i] to Splits[i + 1], so
    // neighbours share a bound.
    constexpr float Splits[] = { 0.5f, 2.5f, 8.5f, 38.5f };
    GfxShadow::SetSplits(Splits, 3);
    Matrix44 camera;
    MatrixRotationY(&camera, 0.7f);
    // Turned and far from the origin, so that mixing up view and camera, or losing precision,
    // would show.
    camera.SetTranslation({ 10, 2, -700 });
    Matrix44 view;
    MatrixInvertOrthonormal(&view, camera);
    // The second light shines along the camera's own right axis, straight across the view.
    for (const Vec3& direction : { Vec3{ -0.5f, -0.7f, 0.2f }, camera.GetRow(0) })
    {
        Matrix44 light;
        Matrix44 projections[GfxShadow::MaxCascades];
        GfxShadow::SetupCascades({ Near, Far, 1.5707964f, 16.0f / 9 }, direction, view, camera, &light,
                                 projections);
        Matrix44 lightView;
        // SetupCascades gives the light's place in the world; its inverse takes world points into
        // the light's space.
        MatrixInvertOrthonormal(&lightView, light);
        for (int i = 0; i < 3; ++i)
            for (const float z : { Splits[i], Splits[i + 1] })
            {
                // The upper right corner of the view at depth z, by the 90 degree angle: for z =
                // 8.5 it is (8.5, 4.78, 8.5) before the camera moves it.
                const Vec3 corner = camera.TransformPoint({ z, z * 9 / 16, z });
                // Itself, and what stands far before it in the light.
                for (const float towardsLight : { 0.0f, 499.0f })
                {
                    // Casters up to 499 units towards the light must stay within the depth range,
                    // or their shadows would be cut off. The limits of 1.001 leave room for
                    // rounding.
                    const Vec3 place = (lightView * projections[i])
                                           .TransformPoint(corner - direction.Normalized() * towardsLight);
                    EXPECT_LE(std::abs(place.x), 1.001f);
                    EXPECT_LE(std::abs(place.y), 1.001f);
                    EXPECT_GE(place.z, 0);
                    EXPECT_LE(place.z, 1.001f);
                }
            }
    }
    Run(
        []
        {
            GfxShadow::BeginShadowMap();
            GfxShadow::SetCascade(MatrixIdentity, 1, 2, 0.01f);
            const GfxViewport& viewport = Gfx::GetContext().m_viewport;
            // Cascade 2 starts after two squares of 1216 pixels: 2 * 1216 = 2432.
            EXPECT_EQ(viewport.m_x, 2432u);
            EXPECT_EQ(viewport.m_width, 1216u);
            EXPECT_EQ(viewport.m_height, 1216u);
            // The identity that was passed in has 0 here, so the offset in depth comes from
            // SetCascade.
            EXPECT_FLOAT_EQ(Gfx::GetContext().m_projection.m[3][2], 0.05f);
            Gfx::EndTarget(RT_SHADOW_MAP);
        });
    GfxShadow::Term();
}

TEST_F(GfxEffectDeviceTest, BlobShadowsFadeWithTheHeight)
{
    GfxShadowSimple::Init();
    TestTexture black(1, [](int) { return 0xFF000000; });
    GfxShadowSimple::SetTexture(black.Get());
    // From above.
    const Matrix44 view = { { { 1, 0, 0, 0 }, { 0, 0, -1, 0 }, { 0, 1, 0, 0 }, { 0, 0, 1, 1 } } };
    const struct
    {
        Vec3 m_groundNormal;
        float m_height;
        // The red that is left of a white ground: 0 under a full shadow, 128 under half of one,
        // 255 where it has faded away.
        int m_expected;
    } cases[] = {
        { { 0, 1, 0 }, 0, 0 },
        { { 0, 1, 0 }, 0.15f, 128 },
        { { 0, 1, 0 }, 0.5f, 255 },
        { { 1, 1, 0 }, 0, 0 },
    };
    Run(
        [&]
        {
            // The shadow's fading needs blending with the ground, so it is switched on before the
            // draws.
            Gfx::SetState(1, r_alphaBlendEnable);
            Gfx::BeginTarget(RT_SCENE);
            for (const auto& c : cases)
            {
                Gfx::SetClearValues(0xFFFFFFFF, 1);
                // Wipes colour and depth, so the shadow of the case before neither darkens nor
                // hides this one.
                Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
                GfxShadowSimple::Draw(view, s_projection, { 0, 0, 0 }, c.m_groundNormal, c.m_height);
                EXPECT_NEAR(Colour(ReadPixel(640, 360)).r, c.m_expected, 1);
                // On a slope it looks narrower from above.
                EXPECT_EQ(Colour(ReadPixel(790, 360)).r == 255,
                          c.m_expected == 255 || c.m_groundNormal.x > 0);
            }
            Gfx::EndTarget(RT_SCENE);
        });
    GfxShadowSimple::Term();
}
