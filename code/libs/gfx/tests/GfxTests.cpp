#include "Base/Names.h"
#include "GameSys/GameTimer.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxVertexDecl.h"
#include "gfx/tests/GfxDeviceTest.h"
#include "gfx/tests/shaders/compiled/Constants.h"

#include <cstring>

namespace
{
struct Vertex
{
    float x, y, z;
    std::uint32_t colour;
};

// A ring whose quads cover the left half of the screen.
class Painter
{
public:
    Painter() { m_ring.Init("test", 4, 0, 4, 3); }
    ~Painter() { m_ring.Term(); }

    void Draw(std::uint32_t colour = 0xFFFFFFFF, float z = 0.5f, float right = 0)
    {
        const Vertex quad[] = {
            { -1, 1, z, colour }, { right, 1, z, colour }, { -1, -1, z, colour }, { right, -1, z, colour }
        };
        m_ring.WriteQuad(quad);
        Gfx::DrawPrimitive(m_ring.Bind(), GFX_PRIM_TRIANGLESTRIP, 0);
    }
    void DrawColoured(std::uint32_t colour, float z = 0.5f)
    {
        Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pVertexColourVS);
        Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
        Gfx::SetConst(Gfx::RegisterShaderConst("g_WorldViewProj", GFX_PARAM_FLOAT, 16), &MatrixIdentity);
        Draw(colour, z);
    }

private:
    GfxDB m_ring;
};

// A texture of one colour.
class PlainTexture
{
public:
    explicit PlainTexture(std::uint32_t colour)
    {
        IDirect3DTexture9* texture;
        Gfx::GetDevice()->CreateTexture(1, 1, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
        D3DLOCKED_RECT rect;
        texture->LockRect(0, &rect, nullptr, 0);
        memcpy(rect.pBits, &colour, 4);
        texture->UnlockRect(0);
        m_texture.m_pOs = texture;
    }
    ~PlainTexture() { m_texture.m_pOs->Release(); }

    GfxTexture m_texture = {};
};
}

TEST_F(GfxDeviceTest, DrawsWithTheStatesSetLast)
{
    Painter painter;
    RunFrame(
        [&]
        {
            painter.DrawColoured(0xFFFF0000);
            // Behind it, so hidden as long as the depth test is on.
            painter.DrawColoured(0xFF00FF00, 0.7f);
        },
        []
        {
            EXPECT_EQ(ReadPixel(10, 10), 0xFF0000u);
            EXPECT_EQ(ReadPixel(1270, 10), 0u);
        });
    RunFrame(
        [&]
        {
            painter.DrawColoured(0xFFFF0000);
            Gfx::SetState(0, r_depthTestEnable);
            Gfx::SetState(1, r_alphaBlendEnable);
            painter.DrawColoured(0x8000FF00, 0.7f);
        },
        [] { EXPECT_EQ(ReadPixel(10, 10), 0x7F8000u); });
    // Every frame begins with the defaults.
    RunFrame(
        [&]
        {
            EXPECT_EQ(Gfx::GetState(r_depthTestEnable), 1u);
            painter.DrawColoured(0x80FF0000);
        },
        [] { EXPECT_EQ(ReadPixel(10, 10), 0xFF0000u); });
}

TEST_F(GfxDeviceTest, ParametersReachBothShaders)
{
    Painter painter;
    GfxShader* const vertexShader = GfxShader::Create(Shaders::ConstantVS, GFX_SHADER_VERTEX);
    GfxShader* const pixelShader = GfxShader::Create(Shaders::ConstantPS, GFX_SHADER_PIXEL);
    const std::int32_t colour = Gfx::RegisterShaderConst("g_testColour", GFX_PARAM_FLOAT, 4);
    const auto draw = [&]
    {
        Gfx::SetVertexShader(vertexShader);
        Gfx::SetPixelShader(pixelShader);
        painter.Draw();
    };
    // Default values hold from the next frame on. Those of render states are Direct3D's, in whole numbers.
    RunFrame(
        [&]
        {
            EXPECT_EQ(Gfx::GetState(r_cullMode), GFX_CULL_NONE + 0u);
            Gfx::SetState(GFX_CULL_CCW, r_cullMode);
            draw();
        },
        [] { EXPECT_EQ(ReadPixel(10, 10), 0x00FF00u); });
    RunFrame(
        [&]
        {
            draw();
            const float yellow[] = { 1, 1, 0, 1 };
            Gfx::SetConst(colour, yellow);
            painter.Draw(0, 0.2f);
        },
        [] { EXPECT_EQ(ReadPixel(10, 10), 0xFFFF00u); });
    GfxShader::Destroy(pixelShader);
    GfxShader::Destroy(vertexShader);
}

TEST_F(GfxDeviceTest, TexturesAreLookedUpAtEveryDraw)
{
    Painter painter;
    PlainTexture red(0xFFFF0000);
    PlainTexture green(0xFF00FF00);
    PlainTexture blue(0xFF0000FF);
    GfxShader* const shader = GfxShader::Create(Shaders::TexturesPS, GFX_SHADER_PIXEL);
    GfxSamplerEntry first = {};
    GfxTexture::InitSamplerEntry(&first);
    GfxSamplerEntry second = first;
    first.m_pTexture = &red.m_texture;
    second.m_pTexture = &green.m_texture;
    const std::int32_t firstParam = Gfx::RegisterShaderConst("t_testFirst", GFX_PARAM_TEXTURE, 1);
    const std::int32_t secondParam = Gfx::RegisterShaderConst("t_testSecond", GFX_PARAM_TEXTURE, 1);
    RunFrame(
        [&]
        {
            Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
            Gfx::SetPixelShader(shader);
            Gfx::SetTexture(firstParam, &first);
            Gfx::SetTexture(secondParam, &second);
            painter.Draw();
            EXPECT_EQ(ReadPixel(10, 10), 0xFFFF00u);
            first.m_pTexture = &blue.m_texture;
            Gfx::SetTexture(firstParam, &first);
            painter.Draw(0, 0.2f);
        },
        [] { EXPECT_EQ(ReadPixel(10, 10), 0x00FFFFu); });
    GfxShader::Destroy(shader);
}

TEST_F(GfxDeviceTest, MatricesMoveWhatIsDrawn)
{
    Painter painter;
    Matrix44 half = MatrixIdentity; // to the right by half a screen
    half.SetTranslation({ 0.5f, 0, 0 });
    Matrix44 back = MatrixIdentity;
    back.SetTranslation({ -0.5f, 0, 0 });
    RunFrame(
        [&]
        {
            Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pObjectVS);
            Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
            Gfx::SetWorldMatrix(half);
            Gfx::SetViewMatrix(half);
            Gfx::SetProjectionMatrix(MatrixIdentity);
            painter.Draw(0xFFFF0000);
            EXPECT_EQ(ReadPixel(10, 10), 0u);
            EXPECT_EQ(ReadPixel(1270, 10), 0xFF0000u);

            // An instance's matrix lasts for its own draw only.
            EXPECT_TRUE(Gfx::UploadInstanceConsts(back, {}));
            Gfx::GetDevice()->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
            EXPECT_EQ(ReadPixel(10, 10), 0xFF0000u);
            painter.Draw(0xFF0000FF, 0.2f);
        },
        []
        {
            EXPECT_EQ(ReadPixel(10, 10), 0xFF0000u);
            EXPECT_EQ(ReadPixel(1270, 10), 0x0000FFu);
        });
}

TEST_F(GfxDeviceTest, RegistryKeepsTheSmallestSize)
{
    const std::int32_t first = Gfx::RegisterShaderConst("g_testSizes", GFX_PARAM_FLOAT, 12);
    const std::int32_t next = Gfx::RegisterShaderConst("t_testNext", GFX_PARAM_FLOAT, 4);
    EXPECT_EQ(next, first + 1);
    EXPECT_EQ(Gfx::RegisterShaderConst("g_testSizes", GFX_PARAM_FLOAT, 8, true), first);
    EXPECT_EQ(Gfx::RegisterShaderConst("g_testSizes", GFX_PARAM_FLOAT, 4), first);
    EXPECT_EQ(Gfx::GetParamInfo(first).m_size, 8u);
    EXPECT_EQ(Gfx::GetParamInfo(first).m_fromMaterial, 0u);
    EXPECT_EQ(Gfx::GetParamInfo(next).m_fromMaterial, 1u);
    EXPECT_EQ(Gfx::RegisterShaderConst("r_cullMode", GFX_PARAM_NONE, 0), r_cullMode);
    EXPECT_FATAL(Gfx::RegisterShaderConst("g_huge", GFX_PARAM_FLOAT, 5120),
                 "GFX:No room for shader constant g_huge");
}

TEST_F(GfxDeviceTest, AParameterThatNoShaderHasIsIgnored)
{
    const std::int32_t unknown = Gfx::FindShaderConst("g_unknown");
    ASSERT_EQ(unknown, -1);
    const auto getStates = []
    {
        std::vector<std::uint32_t> states;
        for (int id = 0; id < GfxRenderStateCount; ++id)
            states.push_back(Gfx::GetState(static_cast<GfxRenderState>(id)));
        return states;
    };
    const std::vector<std::uint32_t> before = getStates();
    Gfx::SetParam(unknown, nullptr, 4); // the value is not even read
    Gfx::SetConst(unknown, nullptr);
    EXPECT_EQ(getStates(), before);
}

TEST_F(GfxDeviceTest, SelectsTheFittingPass)
{
    NameTable names;
    names.Init("names", HEAP_MAIN, 64, 64, 4, 4);
    const char* const texts[] = { "Main", "Shadow", "Unsupported" };
    for (const char* text : texts)
        names.FindOrAdd(text);

    // Two passes for "Main", and one each for a variant of "Shadow" and for "Unsupported".
    GfxPass* const passes =
        static_cast<GfxPass*>(MemMgr::Alloc(16, 4 * sizeof(GfxPass), "passes", HEAP_MAIN));
    for (int i = 0; i < 4; ++i)
    {
        passes[i] = {};
        passes[i].m_vertex.m_kind = GFX_SHADER_VERTEX;
        passes[i].m_vertex.m_pBytecode = Shaders::ConstantVS;
        passes[i].m_pixel.m_kind = GFX_SHADER_PIXEL;
        passes[i].m_pixel.m_pBytecode = Shaders::ConstantPS;
    }
    GfxTechnique techniques[] = { { 2, &passes[0], -1, 0 },
                                  { 1, &passes[2], 3, 1 },
                                  { 1, &passes[3], -1, 2 } };
    GfxShaderSet set = {};
    set.m_techniqueCount = 3;
    set.m_pTechniques = techniques;
    set.Load(names, HEAP_MAIN);

    const struct
    {
        const char* technique;
        std::uint32_t pass;
        std::int32_t variant;
        int expected;
    } cases[] = {
        { "Main", 0, 0, 0 },   { "Main", 1, 7, 1 },   { "Main", 5, 0, 1 },
        { "Shadow", 0, 3, 2 }, { "Shadow", 0, 2, 3 }, { "Glow", 0, 0, 3 },
    };
    for (const auto& c : cases)
    {
        GfxShader::Select(&set, Gfx::GetTechniqueId(c.technique), c.pass, c.variant);
        EXPECT_EQ(Gfx::GetContext().m_pVertexShader, &passes[c.expected].m_vertex) << c.technique << c.pass;
        EXPECT_EQ(Gfx::GetContext().m_pPixelShader, &passes[c.expected].m_pixel) << c.technique << c.pass;
    }
    passes[0].m_pixel.Term(); // as if it had come without code
    set.m_pUnsupported = nullptr;
    for (const char* technique : { "Main", "Glow" })
    {
        GfxShader::Select(&set, Gfx::GetTechniqueId(technique), 0, 0);
        EXPECT_EQ(Gfx::GetContext().m_pPixelShader, Gfx::GetBuiltInShaders().m_pMaterialColourPS);
    }

    set.Term();
    MemMgr::Free(passes, HEAP_MAIN);
    names.Free();
}

TEST_F(GfxDeviceTest, RingTakesWhatFits)
{
    GfxDB ring;
    ring.Init("test", 3, 0, 4, 2);
    const Vec3 vertices[5] = {};
    EXPECT_EQ(ring.Bind(), 0u);
    EXPECT_TRUE(ring.Write(vertices, 3));
    EXPECT_FALSE(ring.Write(vertices, 2));
    EXPECT_TRUE(ring.Write(vertices, 1));
    EXPECT_EQ(ring.Bind(), 4u);
    EXPECT_FALSE(ring.Write(vertices, 5));
    EXPECT_TRUE(ring.Write(vertices, 4));
    ring.Term();
}

TEST_F(GfxDeviceTest, PrintsInTheNextFrame)
{
    GfxFont::SetCursor(10, 20);
    GfxFont::Print("\x84T\x87\n\tT", 6);
    int width;
    int height;
    GfxFont::GetTextExtent("ab\ncd", &width, &height);
    EXPECT_EQ(width, 18);
    EXPECT_EQ(height, 20);

    ++frameCounter;
    Gfx::SetClearValues(0xFF000080, 1);
    Gfx::BeginFrame(true);
    GfxFont::Flush();
    EXPECT_EQ(ReadPixel(12, 20), 0x00FF00u);
    EXPECT_EQ(ReadPixel(17, 21), 0x000000u); // its shadow
    EXPECT_EQ(ReadPixel(18, 20), 0x000080u);
    EXPECT_EQ(ReadPixel(38, 30), 0xFFFFFFu);
    Gfx::EndFrame();
}

TEST_F(GfxDeviceTest, ComesBackFromAReset)
{
    static int s_changes;
    Gfx::SetModeChangeCallback([] { ++s_changes; });
    Painter painter;
    GfxVB* const buffer = GfxVB::Create(16, true, "test");
    memcpy(buffer->m_pData, "fifteen letters", 16);
    buffer->Upload(16);
    const std::int32_t query = Gfx::CreateOcclusionQuery();
    ASSERT_NE(query, -1);

    const auto expectAllIsWell = [&]
    {
        EXPECT_EQ(Gfx::GetDeviceState(), DeviceState::Usable);
        EXPECT_NE(Gfx::GetOcclusionQuery(query), nullptr);
        EXPECT_STREQ(static_cast<const char*>(buffer->Lock()), "fifteen letters");
        buffer->Unlock();
        RunFrame([&] { painter.DrawColoured(0xFFFF0000); }, [] { EXPECT_EQ(ReadPixel(10, 10), 0xFF0000u); });
    };

    Gfx::RequestDisplayMode(Gfx::GetDisplayModeCount()); // the first
    Gfx::CheckDevice();
    EXPECT_EQ(s_changes, 1);
    expectAllIsWell();

    // A surface that nobody releases makes the reset fail.
    IDirect3DSurface9* obstacle;
    Gfx::GetDevice()->CreateRenderTarget(16, 16, D3DFMT_X8R8G8B8, D3DMULTISAMPLE_NONE, 0, FALSE, &obstacle,
                                         nullptr);
    Gfx::RequestDisplayMode(0);
    Gfx::CheckDevice();
    EXPECT_EQ(Gfx::GetDeviceState(), DeviceState::NeedsReset);
    EXPECT_EQ(Gfx::GetOcclusionQuery(query), nullptr);
    obstacle->Release();
    Gfx::CheckDevice();
    EXPECT_EQ(s_changes, 1);
    expectAllIsWell();

    Gfx::ReleaseOcclusionQuery(query);
    buffer->Free();
}

TEST_F(GfxDeviceTest, RestsWhileAnotherProgramIsUsed)
{
    g_realTimeClock.Init();
    g_realTimeClock.Resume();
    const HWND window = Gfx::GetWindow();
    SendMessageA(window, WM_ACTIVATE, WA_INACTIVE, 0);
    SendMessageA(window, WM_ACTIVATEAPP, FALSE, 0);
    for (int frame = 0; frame < 2; ++frame)
    {
        Gfx::CheckDevice();
        EXPECT_EQ(Gfx::GetDeviceState(), DeviceState::Lost);
        EXPECT_TRUE(g_realTimeClock.m_suspended);
    }

    ShowWindow(window, SW_RESTORE);
    SendMessageA(window, WM_ACTIVATEAPP, TRUE, 0);
    SendMessageA(window, WM_ACTIVATE, WA_ACTIVE, 0);
    Gfx::CheckDevice();
    EXPECT_EQ(Gfx::GetDeviceState(), DeviceState::Usable);
    EXPECT_FALSE(g_realTimeClock.m_suspended);
}
