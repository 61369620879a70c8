/*
 * Collects text and textured quads in memory and draws them one frame later. Three slots, each
 * with its own buffers, batches, cursor, colour and character size, take turns by frameCounter:
 * Print and AddQuad fill the current one, while Flush draws and empties the one before it. Print
 * turns a character into two quads, a shadow and the glyph, and AddQuad groups quads in a row by
 * texture. Init has to run first, as it creates the buffers, the shaders and the font texture.
 */
#include "gfx/GfxFont.h"

#include "gfx/Gfx.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/Font.h"
#include "gfx/src/GfxFontGlyphs.h"

#include <algorithm>
#include <cstring>
#include <d3dx9.h>
#include <iterator>
#include <span>

namespace
{
constexpr int SlotCount = 3;
constexpr std::uint32_t MaxVertices = 24576;
// A quad has 4 vertices and 6 indices, so 24576 vertices need 36864 indices. AddQuad can therefore
// check the vertices alone.
constexpr std::uint32_t MaxIndices = MaxVertices / 4 * 6;
constexpr std::uint32_t VertexFormat = 5;
constexpr int MaxBatches = 64;

constexpr int TextureSize = 128;
// Sixteen cells of 8 texels fill the texture's width of 128. The glyph rows start at texel row 1.
constexpr int CellWidth = 8;
constexpr int CellHeight = 9;
constexpr int FirstChar = 0x20;

// Text wider than this wraps when it is measured.
constexpr int ExtentWidth = 2048;

struct Vertex
{
    float x, y, z;
    std::uint32_t colour; // ARGB
    float u, v;
};

// Quads in a row that have one texture.
struct Batch
{
    GfxTexture* m_pTexture;
    std::uint32_t m_indexCount;
};

struct GfxFontState
{
    GfxVB* m_pVertices;
    GfxIB* m_pIndices;
    std::uint32_t m_vertexCount;
    std::uint32_t m_indexCount;
    Batch m_batches[MaxBatches];
    int m_batchCount;
    int m_x;
    int m_y;
    int m_charWidth;
    int m_charHeight;
    std::uint32_t m_colour; // ARGB
};

GfxFontState s_states[SlotCount];
GfxTexture s_texture;
GfxSamplerEntry s_textureEntry;
GfxSamplerEntry s_batchEntry;
GfxShader* s_vertexShader;
GfxShader* s_pixelShader;

// The slot of the current frame. Cursor, colour and size belong to it, so settings made in one
// frame do not carry over to the next.
GfxFontState& GetWritten()
{
    return s_states[frameCounter % SlotCount];
}

enum class CharKind
{
    Printable,
    NewLine,
    Tab,
    Blank,
    Colour,
    Ignored,
};

CharKind Classify(std::uint8_t c)
{
    // Ignoring the top bit makes 0x20 to 0x7F and 0xA0 to 0xFF printable. Of the rest, 0x80 to
    // 0x87 choose a colour and 0x88 to 0x9F do nothing.
    if ((c & 0x7F) > 31)
        return CharKind::Printable;
    if (c == '\n')
        return CharKind::NewLine;
    if (c == '\t')
        return CharKind::Tab;
    if (c < 0x80)
        return CharKind::Blank;
    return c < 0x88 ? CharKind::Colour : CharKind::Ignored;
}

// How far a character moves the cursor within its line.
int GetAdvance(const GfxFontState& state, CharKind kind)
{
    switch (kind)
    {
    case CharKind::Printable:
    case CharKind::Blank:
        return state.m_charWidth + 1;
    case CharKind::Tab:
        // Four character steps from where the cursor is, not a move to the next tab stop.
        return 4 * state.m_charWidth + 4;
    default:
        return 0;
    }
}

void AddCharacter(const GfxFontState& state, int x, int y, std::uint8_t c, std::uint32_t colour)
{
    // 'A', 0x41, lies in column 1 and row 2 of the cells, so its corner is at texel 8, 19. The
    // column can use the code itself because FirstChar is a multiple of 16.
    constexpr float texel = 1.0f / TextureSize;
    // Pixels are sampled at whole coordinates, so their edges lie half a pixel before.
    GfxFont::AddQuad(&s_texture, { x - 0.5f, y - 0.5f, float(state.m_charWidth), float(state.m_charHeight) },
                     { c % 16 * CellWidth * texel, (1 + (c - FirstChar) / 16 * CellHeight) * texel,
                       CellWidth * texel, CellHeight * texel },
                     colour);
}

void CreateTexture()
{
    s_texture = {
        .m_format = GFX_FORMAT_A8R8G8B8, .m_mipCount = 1, .m_width = TextureSize, .m_height = TextureSize
    };
    // The entry is completed before the texture is created, since others get it from
    // GetDefaultSamplerEntry even if the creation fails.
    GfxTexture::InitSamplerEntry(&s_textureEntry);
    s_textureEntry.m_param = Gfx::RegisterShaderConst("g_FontTex", GFX_PARAM_TEXTURE, 1);
    s_textureEntry.m_pTexture = &s_texture;
    s_textureEntry.m_sampler.m_minFilter = s_textureEntry.m_sampler.m_magFilter = GFX_FILTER_POINT;
    s_textureEntry.m_sampler.m_mipFilter = GFX_FILTER_NONE;

    IDirect3DTexture9* texture = nullptr;
    D3DXCreateTexture(Gfx::GetDevice(), TextureSize, TextureSize, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED,
                      &texture);
    s_texture.m_pOs = texture;
    D3DLOCKED_RECT rect;
    if (!texture || FAILED(texture->LockRect(0, &rect, nullptr, 0)))
        return;
    char* const texels = static_cast<char*>(rect.pBits);
    // Cleared row by row because the pitch may be larger than the 512 bytes of a row.
    for (int y = 0; y < TextureSize; ++y)
        memset(texels + y * rect.Pitch, 0, TextureSize * 4);
    for (int c = 0; c < int(std::size(FontGlyphs)); ++c)
        for (int y = 0; y < CellHeight; ++y)
        {
            char* const row = texels + (1 + c / 16 * CellHeight + y) * rect.Pitch + c % 16 * CellWidth * 4;
            // The highest bit is the leftmost texel. A set bit becomes opaque white and a clear
            // one fully transparent, so the vertex colour can tint the glyph.
            for (int x = 0; x < CellWidth; ++x)
                memset(row + x * 4, FontGlyphs[c][y] >> (CellWidth - 1 - x) & 1 ? 0xFF : 0, 4);
        }
    texture->UnlockRect(0);
}

// Blends by alpha over the picture without a depth test. Flush does not put the earlier states
// back, so later drawing has to set its own.
void SetRenderStates()
{
    Gfx::SetState(GFX_BLEND_SRCALPHA, r_blendSrcAlpha);
    Gfx::SetState(GFX_BLEND_INVSRCALPHA, r_blendDstAlpha);
    Gfx::SetState(GFX_BLEND_SRCALPHA, r_blendSrcColor);
    Gfx::SetState(GFX_BLEND_INVSRCALPHA, r_blendDstColor);
    Gfx::SetState(GFX_BLENDOP_ADD, r_blendOpColor);
    Gfx::SetState(GFX_BLENDOP_ADD, r_blendOpAlpha);
    Gfx::SetState(1, r_alphaBlendEnable);
    Gfx::SetState(1, r_alphaFuncRef);
    Gfx::SetState(30, r_alphaRef);
    Gfx::SetState(GFX_FILL_SOLID, r_polygonMode);
    Gfx::SetState(1, r_shadeMode);
    Gfx::SetState(GFX_CULL_CCW, r_cullMode);
    Gfx::SetState(0, r_depthTestEnable);
}
}

void GfxFont::Init()
{
    for (GfxFontState& state : s_states)
    {
        // Resets the whole slot, so the buffers have to be created after it.
        state = { .m_charWidth = CellWidth, .m_charHeight = CellHeight, .m_colour = 0xFFFFFFFF };
        state.m_pVertices = GfxVB::Create(MaxVertices * sizeof(Vertex), true, "GfxFontVB");
        state.m_pIndices = GfxIB::Create(MaxIndices, "GfxFontIB");
    }
    s_pixelShader = GfxShader::Create(Shaders::FontPS, GFX_SHADER_PIXEL);
    s_vertexShader = GfxShader::Create(Shaders::FontVS, GFX_SHADER_VERTEX);
    CreateTexture();
}

// Expects Init to have run. Afterwards the slots have no buffers, which makes Print and AddQuad do
// nothing.
void GfxFont::Term()
{
    if (s_texture.m_pOs)
        s_texture.m_pOs->Release();
    s_texture = {};
    for (GfxFontState& state : s_states)
    {
        state.m_pVertices->Free();
        state.m_pIndices->Free();
        state = {};
    }
    GfxShader::Destroy(s_pixelShader);
    GfxShader::Destroy(s_vertexShader);
    s_pixelShader = s_vertexShader = nullptr;
}

const GfxSamplerEntry& Gfx::GetDefaultSamplerEntry()
{
    return s_textureEntry;
}

void GfxFont::SetCursor(int x, int y)
{
    GetWritten().m_x = x;
    GetWritten().m_y = y;
}

void GfxFont::SetColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::uint8_t alpha)
{
    GetWritten().m_colour = std::uint32_t(alpha) << 24 | red << 16 | green << 8 | blue;
}

void GfxFont::SetCharSize(int width, int height)
{
    GetWritten().m_charWidth = width;
    GetWritten().m_charHeight = height;
}

void GfxFont::Printf(const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    const int length = vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // The length returned is that of the full text, even when it was cut, so it is limited to the
    // 1023 characters that are there. An error is negative and prints nothing.
    if (length > 0)
        Print(text, std::min<std::size_t>(length, sizeof text - 1));
}

void GfxFont::Print(const char* text, std::size_t length)
{
    constexpr std::uint32_t Colours[] = { 0x000000, 0x0000FF, 0xFF0000, 0xFF00FF,
                                          0x00FF00, 0x00FFFF, 0xFFFF00, 0xFFFFFF };

    GfxFontState& state = GetWritten();
    // A printable character takes two quads, or 8 vertices, so an empty slot has room for 3072.
    // Text that might not fit is left out as a whole.
    if (!state.m_pVertices || length > (MaxVertices - state.m_vertexCount) / 8)
        return;
    for (std::size_t i = 0; i < length; ++i)
    {
        const std::uint8_t c = text[i];
        const CharKind kind = Classify(c);
        if (kind == CharKind::Printable)
        {
            // The shadow has to be added first so that the glyph covers it. It is black with the
            // text's alpha.
            AddCharacter(state, state.m_x + 1, state.m_y + 1, c, state.m_colour & 0xFF000000);
            AddCharacter(state, state.m_x, state.m_y, c, state.m_colour);
        }
        else if (kind == CharKind::Colour)
            state.m_colour = (state.m_colour & 0xFF000000) | Colours[c - 0x80];

        state.m_x += GetAdvance(state, kind);
        // Wraps as soon as the next character would reach the right edge. A new line starts at 0,
        // not at the column given to SetCursor.
        if (kind == CharKind::NewLine || state.m_x + state.m_charWidth + 1 >= int(Gfx::GetBackBufferWidth()))
        {
            state.m_x = 0;
            state.m_y += state.m_charHeight + 1;
        }
    }
}

// Place is in pixels and part in fractions of the texture. A quad is dropped silently if the
// vertices are used up or it would need a 65th batch.
void GfxFont::AddQuad(GfxTexture* texture, const GfxRect& place, const GfxRect& part, std::uint32_t colour)
{
    GfxFontState& state = GetWritten();
    const bool startsBatch =
        state.m_batchCount == 0 || state.m_batches[state.m_batchCount - 1].m_pTexture != texture;
    if (!state.m_pVertices || state.m_vertexCount == MaxVertices ||
        (startsBatch && state.m_batchCount == MaxBatches))
        return;
    if (startsBatch)
        state.m_batches[state.m_batchCount++] = { texture, 0 };

    const float halfWidth = Gfx::GetBackBufferWidth() * 0.5f;
    const float halfHeight = Gfx::GetBackBufferHeight() * 0.5f;
    const auto corner = [&](int right, int bottom) -> Vertex
    {
        // Turns pixels into clip space, from -1 to 1 with y pointing up. On a width of 1280, x =
        // 320 gives (320 - 640) / 640 = -0.5.
        return { (place.x + right * place.width - halfWidth) / halfWidth,
                 -(place.y + bottom * place.height - halfHeight) / halfHeight,
                 0,
                 colour,
                 part.x + right * part.width,
                 part.y + bottom * part.height };
    };
    const Vertex quad[] = { corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1) };
    memcpy(static_cast<Vertex*>(state.m_pVertices->m_pData.Get()) + state.m_vertexCount, quad, sizeof quad);
    std::uint32_t* const indices = static_cast<std::uint32_t*>(state.m_pIndices->m_pData.Get());
    // Two triangles that share the diagonal from corner 0 to 2. The indices count from the start
    // of the slot, which is why Flush can draw with base vertex 0.
    for (const std::uint32_t index : { 0, 1, 2, 0, 2, 3 })
        indices[state.m_indexCount++] = state.m_vertexCount + index;
    state.m_vertexCount += 4;
    state.m_batches[state.m_batchCount - 1].m_indexCount += 6;
}

// Measures from column 0 with the slot's character size, and wraps at ExtentWidth rather than at
// the screen's edge. The width includes the gap after the last character: two characters of width
// 8 give 18.
void GfxFont::GetTextExtent(const char* text, int* width, int* height)
{
    const GfxFontState& state = GetWritten();
    *width = *height = 0;
    int x = 0;
    bool lineHasText = false;
    for (; *text; ++text)
    {
        const CharKind kind = Classify(*text);
        // A line adds its height at its first printable character, so empty lines count for
        // nothing.
        if (kind == CharKind::Printable && !lineHasText)
        {
            lineHasText = true;
            *height += state.m_charHeight + 1;
        }
        x += GetAdvance(state, kind);
        *width = std::max(*width, x);
        if (kind == CharKind::NewLine || x + state.m_charWidth + 1 >= ExtentWidth)
        {
            x = 0;
            lineHasText = false;
        }
    }
}

static GfxFontState& GetDrawState()
{
    // Adding SlotCount - 1 steps one slot back without going below 0: in frame 7 this is slot 0,
    // which frame 6 wrote.
    return s_states[(frameCounter + SlotCount - 1) % SlotCount];
}

// Also for frames whose text is not wanted. Cursor, colour and size stay.
void GfxFont::Discard()
{
    GfxFontState& state = GetDrawState();
    state.m_vertexCount = state.m_indexCount = state.m_batchCount = 0;
}

void GfxFont::Flush()
{
    GfxFontState& state = GetDrawState();
    if (state.m_vertexCount == 0)
        return;
    state.m_pVertices->Upload(state.m_vertexCount * sizeof(Vertex));
    state.m_pIndices->Upload(state.m_indexCount * 4);
    SetRenderStates();
    Gfx::SetVertexDecl(VertexFormat);
    Gfx::SetVertexStream(0, state.m_pVertices, 0);
    Gfx::SetIndexBuffer(state.m_pIndices);
    Gfx::SetPixelShader(s_pixelShader);
    Gfx::SetVertexShader(s_vertexShader);
    std::uint32_t firstIndex = 0;
    for (const Batch& batch : std::span(state.m_batches, state.m_batchCount))
    {
        // The same entry serves each batch at the same address. This works because a commit does
        // not take a texture parameter as already applied, so the new contents are uploaded.
        s_batchEntry = s_textureEntry;
        s_batchEntry.m_pTexture = batch.m_pTexture;
        Gfx::SetTexture(s_batchEntry.m_param, &s_batchEntry);
        Gfx::DrawIndexedPrimitive(GFX_PRIM_TRIANGLELIST, 0, firstIndex, batch.m_indexCount,
                                  state.m_vertexCount);
        firstIndex += batch.m_indexCount;
    }
    // Points the parameter back at the font's own entry, so that it does not keep the last batch's
    // texture.
    Gfx::SetTexture(s_textureEntry.m_param, &s_textureEntry);
    Discard();
}
