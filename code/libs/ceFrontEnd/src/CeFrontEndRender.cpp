/*
 * Records what the front end shows as items, cameras and vertices in one of two frames, and draws
 * that frame when frameCounter has moved on by one. Between BeginFrame and EndFrame the main
 * thread adds items and emits quads or glyphs for them; Draw later sorts the items, copies the
 * vertices to a ring and lets a Painter walk the list. The items point to the objects of their
 * package, which therefore must stay loaded until they are drawn. The bind functions at the end
 * prepare a package's textures and fonts, and need the parameter ids that Init registers.
 */
#include "ceFrontEnd/CeFrontEndRender.h"

#include "CeFrontEndLocal.h"
#include "RenderMgr/GfxVfxRenderCallback.h"
#include "Text/GlyphQuads.h"
#include "ceFrontEnd/CeMath.h"
#include "gfx/Gfx.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"

#include <algorithm>
#include <tuple>

namespace
{
constexpr std::uint32_t VertexFormat = 17;
constexpr CeCamera DefaultCamera = { {}, 0.1f, 1000, 75 };

struct Vertex
{
    Vec3 m_position;
    std::uint32_t m_colour; // ARGB
    float m_u;
    float m_v;
    // For a sprite these equal m_u and m_v. For a glyph, whose m_u and m_v lie in the font's
    // texture, they are distances in pixels over twice the font's size.
    float m_localU; // within the sprite or glyph
    float m_localV;
};

// The vertices wait here for the drawing side, so that the main thread never has to wait for the device.
struct Frame
{
    PooledList<CeRenderItem> m_lstItems;
    PooledList<CeRenderCamera> m_lstCameras;
    PooledList<CeRecordedButton> m_lstButtons;
    Vertex m_vertices[CeFrontEndRender::MaxVertices];
    std::uint32_t m_vertexCount;
    float m_brightness;
};

Frame s_frames[2];
GfxDB s_rings[3];
BmpFontMgr::GlyphEmitter s_formerEmitter;
float s_brightness;
std::int32_t s_mainTechnique;
std::int32_t s_colourParam;
std::int32_t s_brightnessParam;
GfxSamplerEntry s_samplers[GfxContext::MaxParams]; // by texture parameter; the drawing side's

// The parity of frameCounter keeps the two sides apart: in frame 7 the main thread fills
// s_frames[1], while s_frames[0], filled in frame 6, is drawn.
Frame& GetFillFrame()
{
    return s_frames[frameCounter & 1];
}

Frame& GetDrawFrame()
{
    return s_frames[(frameCounter - 1) & 1];
}

// The corners clockwise. False when the frame is full.
bool AddQuad(const Vertex& a, const Vertex& b, const Vertex& c, const Vertex& d)
{
    Frame& frame = GetFillFrame();
    // Tested before anything is written, so a full frame never holds half a quad.
    if (frame.m_vertexCount + 6 > CeFrontEndRender::MaxVertices)
        return false;
    // Two triangles that share the diagonal from a to c, since items are drawn as triangle lists
    // without indices.
    for (const Vertex* corner : { &a, &b, &c, &a, &c, &d })
        frame.m_vertices[frame.m_vertexCount++] = *corner;
    return true;
}

// Priority decides first, then the order within it; the address of the batch key only brings items
// together that share state, so that the Painter has less to change.
int CompareItems(const CeRenderItem& a, const CeRenderItem& b)
{
    const auto key = [](const CeRenderItem& item)
    { return std::tuple(item.m_layer.m_priority, item.m_order, item.m_pBatchKey.GetAddress()); };
    return key(a) < key(b) ? -1 : 0;
}

// Effects that belong to a screen have its address as their group, or the negative of it to lie behind it.
int GetEffectGroup(const CeScreen* screen)
{
    return static_cast<int>(Ptr32(screen).GetAddress());
}

// A package can name any parameter, and the value of a texture's is an address.
bool IsTextureParam(std::int32_t param)
{
    return Gfx::GetParamInfo(param).m_kind == GFX_PARAM_TEXTURE;
}

void SetTexture(std::int32_t param, GfxTexture* texture)
{
    if (!IsTextureParam(param))
        return;
    // One entry for each parameter, as Gfx gets its address: binding a texture to one parameter
    // leaves the entries of the others as they are.
    GfxSamplerEntry& entry = s_samplers[param];
    GfxTexture::InitSamplerEntry(&entry);
    std::ranges::fill(entry.m_sampler.m_address, GFX_ADDRESS_CLAMP);
    entry.m_param = param;
    entry.m_pTexture = texture;
    Gfx::SetTexture(param, &entry);
}

// Draws sorted items, and changes between them only what differs.
class Painter
{
public:
    Painter(GfxDB& ring, float brightness) : m_ring(ring), m_brightness(brightness) { SetStates(); }

    // Draws the effects that lie between two screens: those in front of the former and those
    // behind the new one. For items of screens A, A and B it acts at the first A, at B, and at
    // Draw's closing call with null, which brings the effects in front of B.
    void ChangeScreen(const CeScreen* screen, iGfxVfxRenderCallback* effects)
    {
        const CeScreen* const former = std::exchange(m_pScreen, screen);
        if (former == screen || !effects ||
            !effects->RenderGroups(GetEffectGroup(former), -GetEffectGroup(screen)))
            return;
        // The effects have used the device for themselves, so the states and the vertex buffer
        // must be set again before the next item.
        SetStates();
        m_ring.Reattach();
    }

    void Draw(const CeRenderItem& item)
    {
        // Set even for an item without vertices, so that later items without a camera of their own
        // get this one.
        SetCamera(item.m_layer.m_pCamera);
        if (item.m_vertexCount == 0)
            return;
        Gfx::SetWorldMatrix(item.m_world);
        if (item.m_pObject)
            ApplyObject(*item.m_pObject);
        // After the object's own bindings, so that the item's texture wins where both set the
        // colour texture.
        if (item.m_pTexture)
            SetTexture(s_colourParam, item.m_pTexture);
        // An item that names no shader is drawn with the one selected before it; until there is
        // one, nothing can be drawn.
        if (m_pShader)
            Gfx::DrawPrimitive(item.m_vertexCount, GFX_PRIM_TRIANGLELIST, item.m_firstVertex);
    }

private:
    // Puts the device into a known state and forgets what the Painter believes to be set. The
    // constructor relies on it to give the cached pointers their first value.
    void SetStates()
    {
        constexpr GfxStateValue States[] = {
            { r_blendSrcAlpha, GFX_BLEND_SRCALPHA },
            { r_blendDstAlpha, GFX_BLEND_INVSRCALPHA },
            { r_blendSrcColor, GFX_BLEND_SRCALPHA },
            { r_blendDstColor, GFX_BLEND_INVSRCALPHA },
            { r_blendOpColor, GFX_BLENDOP_ADD },
            { r_blendOpAlpha, GFX_BLENDOP_ADD },
            { r_alphaBlendEnable, 1 },
            { r_alphaTestEnable, 1 },
            { r_alphaFuncRef, 1 },
            { r_alphaRef, 1 },
            { r_depthFunc, GFX_CMP_ALWAYS },
            { r_polygonMode, GFX_FILL_SOLID },
            { r_shadeMode, 1 },
            { r_cullMode, GFX_CULL_NONE },
        };
        Gfx::ResetDefaultRenderStates();
        for (const GfxStateValue& state : States)
            Gfx::SetState(state.m_value, state.m_state);
        Gfx::SetConst(s_brightnessParam, Vec4{ 0, 0, 0, m_brightness });
        Gfx::ForgetShaderSelection();
        // Null makes the next item send its camera, parameters and shader again, even if they are
        // the same as before.
        m_pCamera = nullptr;
        m_pParams = nullptr;
        m_pShader = nullptr;
    }

    void SetCamera(const CeRenderCamera* camera)
    {
        // Comparing addresses is enough, because FindOrAddCamera returns the same camera for equal
        // matrices within a frame.
        if (!camera || std::exchange(m_pCamera, camera) == camera)
            return;
        Gfx::SetProjectionMatrix(camera->m_projection);
        Gfx::SetViewMatrix(camera->m_view);
        Gfx::SetViewInverseMatrix(CeMath::Invert(camera->m_view));
    }

    // The second block comes after the first, so its values win where both set a parameter. Only
    // the last block applied is remembered; for two objects that share both blocks, both are sent
    // again, which keeps that order.
    void ApplyObject(const CeDrawable& object)
    {
        ApplyParams(object.m_pParams);
        ApplyParams(object.m_pMoreParams);
        if (object.m_pTextures)
            for (const CeTextureBindings::Entry& binding : *object.m_pTextures)
                if (binding.m_pReference)
                    SetTexture(binding.m_param, binding.m_pReference->m_pTexture);
    }

    void ApplyParams(CeShaderParams* params)
    {
        if (!params || std::exchange(m_pParams, params) == params)
            return;
        // A block without a shader keeps the current one and changes only parameters.
        if (params->m_pShader && std::exchange(m_pShader, params->m_pShader) != params->m_pShader)
            GfxShader::Select(params->m_pShader, s_mainTechnique, 0, -1);
        CeShaderParams::Entry* entry = params->GetFirstEntry();
        for (std::uint32_t i = 0; i < params->m_entryCount; ++i, entry = entry->GetNext())
            if (entry->m_valueCount > 0 && !IsTextureParam(entry->m_param))
                Gfx::SetParam(entry->m_param, entry->GetValues(), entry->m_valueCount);
    }

    GfxDB& m_ring;
    float m_brightness;
    const CeScreen* m_pScreen = nullptr;
    const CeRenderCamera* m_pCamera;
    const CeShaderParams* m_pParams;
    const GfxShaderSet* m_pShader;
};

// Turns each binding's parameter from a name of the package into a shader parameter's id, in
// place. It must run only once for an object, as a second run would look up the id as if it were a
// name.
void BindTextures(CeDrawable& object, const NameTable& names)
{
    if (!object.m_pTextures)
        return;
    for (CeTextureBindings::Entry& binding : *object.m_pTextures)
    {
        const char* const name = names.GetText(binding.m_param);
        // A binding whose name has no text stands for the colour texture.
        binding.m_param = name ? Gfx::RegisterShaderConst(name, GFX_PARAM_TEXTURE, 1) : s_colourParam;
        // The default texture takes the place of a missing one, so that the Painter has something
        // to bind.
        if (binding.m_pReference && !binding.m_pReference->m_pTexture)
            binding.m_pReference->m_pTexture = Gfx::GetDefaultSamplerEntry().m_pTexture;
    }
}

// "menu.fnt_22_plain" asks for 22.
float GetSizeOfFontName(const char* name)
{
    const char* const dot = strrchr(name, '.');
    int size;
    // Five characters are skipped from the last dot on, the length of ".fnt_". Reading at most
    // nine keeps the number within an int. A name without a dot, without a number there or with
    // one below 1 counts as size 14, so the callers can divide by the result.
    return dot && strlen(dot) > 5 && sscanf(dot + 5, "%9d", &size) == 1 && size > 0 ? static_cast<float>(size)
                                                                                    : 14;
}
}

void CeFrontEndRender::Init()
{
    InitFrontEndList(s_frames[0].m_lstItems, "CeFrontEndRender:RenderList1", 256, 64);
    InitFrontEndList(s_frames[1].m_lstItems, "CeFrontEndRender:RenderList2", 256, 64);
    InitFrontEndList(s_frames[0].m_lstCameras, "CeFrontEndRender:CameraList1", 8, 8);
    InitFrontEndList(s_frames[1].m_lstCameras, "CeFrontEndRender:CameraList2", 8, 8);
    for (Frame& frame : s_frames)
        InitFrontEndList(frame.m_lstButtons, "CeFrontEndRender:RecoredButtons", 64, 64);
    for (GfxDB& ring : s_rings)
        ring.Init("CeFrontEndRender", VertexFormat, 0, MaxVertices, 2);
    s_mainTechnique = Gfx::GetTechniqueId("Main");
    s_colourParam = Gfx::RegisterShaderConst("t_colour", GFX_PARAM_TEXTURE, 1);
    s_brightnessParam = Gfx::RegisterShaderConst("g_videobrightness", GFX_PARAM_FLOAT, 4);
    s_brightness = 0;
}

void CeFrontEndRender::Shutdown()
{
    for (Frame& frame : s_frames)
    {
        frame.m_lstItems.Reset();
        frame.m_lstCameras.Reset();
        frame.m_lstButtons.Reset();
    }
    for (GfxDB& ring : s_rings)
        ring.Term();
}

// Empties the frame to fill and redirects all text drawing into it. EndFrame must follow before
// the next call, or EmitGlyphs itself would be kept as the former emitter.
void CeFrontEndRender::BeginFrame()
{
    s_formerEmitter = BmpFontMgr::SetGlyphEmitter(EmitGlyphs);
    Frame& frame = GetFillFrame();
    frame.m_lstItems.RemoveAll();
    frame.m_lstCameras.RemoveAll();
    frame.m_lstButtons.RemoveAll();
    frame.m_vertexCount = 0;
    // Copied, so that a later SetBrightness does not change a frame that is already recorded.
    frame.m_brightness = s_brightness;
}

void CeFrontEndRender::EndFrame()
{
    BmpFontMgr::SetGlyphEmitter(s_formerEmitter);
}

void CeFrontEndRender::Reset()
{
    const std::optional<GameDBLock> lock = KeepLoadOut();
    for (Frame& frame : s_frames)
    {
        // Draw takes the same lock while the front end is busy, so with the lock held both lists
        // can be emptied. Without it the drawing side may be walking its own list, and only the
        // one being filled can go. Draw does not touch the buttons, so they go in either case.
        if (lock || &frame == &GetFillFrame())
            frame.m_lstItems.RemoveAll();
        frame.m_lstButtons.RemoveAll();
    }
}

// Returns one camera of the frame for each distinct pair of matrices. A null camera means the
// default lens; a given one also keeps the projection, which follows the aspect ratio of the
// moment.
const CeRenderCamera* CeFrontEndRender::FindOrAddCamera(CeCamera* camera, const Matrix44& view)
{
    const CeCamera& lens = camera ? *camera : DefaultCamera;
    Matrix44 projection;
    MatrixPerspective(&projection, lens.m_fieldOfView * DegreesToRadians, Gfx::GetAspectRatio(), lens.m_near,
                      lens.m_far);
    if (camera)
        camera->m_projection = projection;

    PooledList<CeRenderCamera>& cameras = GetFillFrame().m_lstCameras;
    for (const CeRenderCamera& known : cameras)
        if (known.m_view == view && known.m_projection == projection)
            return &known;
    return cameras.PushBack({ view, projection });
}

CeRenderItem* CeFrontEndRender::AddItem(const CeLayer& layer, const Matrix44& world, std::int32_t order,
                                        const void* batchKey)
{
    return GetFillFrame().m_lstItems.PushBack({ layer, world, order, batchKey });
}

CeRenderItem* CeFrontEndRender::AddItemCopy(const CeRenderItem& item)
{
    CeRenderItem* const copy = GetFillFrame().m_lstItems.PushBack(item);
    // The copy keeps layer, object and texture but starts with no vertices; otherwise those of the
    // original would be drawn twice. The caller gives it a range of its own.
    copy->m_firstVertex = copy->m_vertexCount = 0;
    return copy;
}

// EmitGlyphs reports no range, so the count before and after it tells which vertices a text has
// got.
std::uint32_t CeFrontEndRender::GetVertexCount()
{
    return GetFillFrame().m_vertexCount;
}

// Swaps the lowest and the third byte and puts alpha in place of the top one: 0x00332211 with an
// alpha of 254.6 becomes 0xFF112233. Alpha must lie between 0 and 255; from 255.5 on it would
// round to 256, be shifted out and leave the colour transparent.
std::uint32_t CeFrontEndRender::ToVertexColour(std::uint32_t colour, float alpha)
{
    // A fade that comes ever closer to 255 must get there.
    return static_cast<std::uint32_t>(alpha + 0.5f) << 24 | (colour & 0xFF) << 16 | (colour & 0xFF00) |
           (colour >> 16 & 0xFF);
}

void CeFrontEndRender::EmitQuad(const CeDrawable& object, CeRenderItem* item, float alpha)
{
    const std::uint32_t colour = ToVertexColour(object.m_colour, alpha);
    const auto corner = [&](float u, float v) -> Vertex {
        // Centred on the object, with y up while v runs down: for a size of 100 by 40, corner(1,
        // 0) lies at (50, 20) and corner(0, 1) at (-50, -20).
        return { { (u - 0.5f) * object.m_size.x, (0.5f - v) * object.m_size.y, 0 }, colour, u, v, u, v };
    };
    item->m_pObject = &object;
    // Read before AddQuad moves the count on. If the frame is full, the item stays in the list
    // with no vertices and the Painter skips its drawing.
    item->m_firstVertex = GetVertexCount();
    item->m_vertexCount = AddQuad(corner(1, 0), corner(1, 1), corner(0, 1), corner(0, 0)) ? 6 : 0;
}

void CeFrontEndRender::EmitGlyphs(std::wstring_view line, float x, float y, float xScale, float yScale,
                                  const TextStyle& style)
{
    // Makes the local coordinates independent of the font's size: with a size of 32, a glyph 16
    // pixels wide runs from -0.125 to 0.125.
    const float localScale = 0.5f / style.m_pFont->m_size;
    ForEachGlyphQuad(line, x, y, style,
                     [&](const GlyphQuad& quad)
                     {
                         const BmpFontGlyph& glyph = quad.m_glyph;
                         const auto corner = [&](int right, int bottom) -> Vertex
                         {
                             // The scales are divided out to get back to the units of the text
                             // object, and y is negated because lines run down while the object's
                             // y points up.
                             return { { quad.m_x[right] / xScale, -quad.m_y[bottom] / yScale, 0 },
                                      quad.m_colour,
                                      quad.m_u[right],
                                      quad.m_v[bottom],
                                      (right - 0.5f) * glyph.m_width * localScale,
                                      (bottom * glyph.m_height - glyph.m_yOffset) * localScale };
                         };
                         // Once the frame is full the remaining glyphs are left out, while those
                         // already added stay.
                         AddQuad(corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1));
                     });
}

// Projects the button's corners to pixels of the back buffer, for finding what a point on the
// screen hits. They come as right top, right bottom, left top and left bottom, so they do not run
// around the edge.
void CeFrontEndRender::RecordButton(CeButton* button, const CeRenderCamera& camera, const Matrix44& world)
{
    const Matrix44 toClip = world * camera.m_view * camera.m_projection;
    CeRecordedButton shown = { button };
    for (int i = 0; i < 4; ++i)
    {
        const Vec4 clip = toClip.Transform({ (i < 2 ? 0.5f : -0.5f) * button->m_size.x,
                                             (i % 2 == 0 ? 0.5f : -0.5f) * button->m_size.y, 0, 1 });
        if (clip.w <= 0)
            return; // behind the camera
        // From -1 to 1 with y up to pixels with y down: on 1280 by 720, a point at (0.5, 0.5)
        // after the division lands at (960, 180).
        shown.m_corners[i] = { (1 + clip.x / clip.w) * Gfx::GetBackBufferWidth() / 2,
                               (1 - clip.y / clip.w) * Gfx::GetBackBufferHeight() / 2 };
    }
    // Every point would lie within the edges of one without a size.
    if (button->m_size.x != 0 && button->m_size.y != 0)
        GetFillFrame().m_lstButtons.PushBack(shown);
}

// The buttons of the frame recorded before this one, since the current frame's list is still being
// filled.
PooledList<CeRecordedButton>& CeFrontEndRender::GetShownButtons()
{
    return GetDrawFrame().m_lstButtons;
}

void CeFrontEndRender::Draw(iGfxVfxRenderCallback* effects)
{
    const std::optional<GameDBLock> lock = KeepLoadOut();
    Frame& frame = GetDrawFrame();
    if (frame.m_lstItems.IsEmpty())
        return;
    const GfxPerfScope scope("Front end");
    frame.m_lstItems.Sort<CompareItems>();
    // A ring is used again only after three frames, so the vertices of the two frames before stay
    // untouched.
    GfxDB& ring = s_rings[(frameCounter - 1) % std::size(s_rings)];
    if (ring.Write(frame.m_vertices, frame.m_vertexCount) && ring.Bind())
    {
        Painter painter(ring, frame.m_brightness);
        for (const CeRenderItem& item : frame.m_lstItems)
        {
            painter.ChangeScreen(item.m_layer.m_pScreen, effects);
            painter.Draw(item);
        }
        // No item follows the last screen, so its front effects need this call.
        painter.ChangeScreen(nullptr, effects);
    }
    // Done even if the ring could not be written. A second Draw in the same frame then finds
    // nothing, and no pointers into packages stay behind.
    frame.m_lstItems.RemoveAll();
}

void CeFrontEndRender::SetBrightness(float offset)
{
    s_brightness = offset;
}

Matrix44 CeFrontEndRender::LocalMatrix(const CeObject* object)
{
    if (!object)
        return MatrixIdentity;
    Matrix44 matrix = CeMath::ToMatrix(*object);
    const CeObjectType type = object->m_type;
    // For these types the size is a scale. EmitQuad already puts the size of sprites and buttons
    // into their vertices, so scaling here would count it twice.
    if (type == CE_OBJECT_TEXT || type == CE_OBJECT_MODEL || type == CE_OBJECT_SCALED_GROUP)
    {
        // Only the three axis rows are scaled; the position in the last row stays.
        matrix.SetRow(0, matrix.GetRow(0) * object->m_size.x);
        matrix.SetRow(1, matrix.GetRow(1) * object->m_size.y);
        matrix.SetRow(2, matrix.GetRow(2) * object->m_size.z);
    }
    return matrix;
}

Matrix44 CeFrontEndRender::WorldMatrix(const CeObject* object)
{
    const CeObject* const parent = object ? object->m_pParent.Get() : nullptr;
    const Matrix44 local = LocalMatrix(object);
    // The object's own matrix comes first, as vectors are rows here. The climb ends below the
    // root, whose transform does not count, and the chain of parents must not form a loop.
    return parent && parent->m_type != CE_OBJECT_ROOT ? local * WorldMatrix(parent) : local;
}

// Covers the screen and all its drawables, whose bindings use the screen's name table. It must run
// before any of them is drawn, because the Painter takes the bindings' parameters as ids.
void CeFrontEndRender::BindObjectTextures(CeScreen* screen)
{
    const NameTable& names = *screen->m_pNames;
    BindTextures(*screen, names);
    for (CeDrawable& button : CeList(screen->m_pButtons))
        BindTextures(button, names);
    for (CeDrawable& sprite : CeList(screen->m_pSprites))
        BindTextures(sprite, names);
    for (CeDrawable& text : CeList(screen->m_pTexts))
        BindTextures(text, names);
}

// Picks a font once for the current display width and keeps it; a call for a text that has one
// changes nothing. If no font is found, the next call tries again.
void CeFrontEndRender::BindFont(CeText* text)
{
    constexpr float AuthoredWidth = 1280;
    constexpr float SmallestLegibleSize = 14;

    const char* const name = text->m_pFont ? nullptr : text->GetNames().GetText(text->m_fontName);
    if (!name)
        return;
    const float size = GetSizeOfFontName(name);
    const float displayScale = static_cast<float>(Gfx::GetScreenWidth()) / AuthoredWidth;
    // On a display narrower than 1280 the font is not asked for below 14. At a width of 640 a font
    // of 22 would shrink by 0.5 to 11, so the scale becomes 14 / 22, about 0.64.
    const float scale = displayScale < 1 ? std::max(displayScale, SmallestLegibleSize / size) : displayScale;
    text->m_pFont = BmpFontMgr::FindFont(scale, name, size);
    // The last factor takes back what legibility added: a font of 14 found in that example gives
    // 14 / 22 * (0.5 / 0.64), so the text still takes half its authored size.
    if (text->m_pFont)
        text->m_textScale = text->m_pFont->m_size / size * (displayScale / scale);
}
