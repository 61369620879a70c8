#pragma once

#include "Base/Math.h"
#include "Base/PooledList.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeScreen.h"

#include <cstdint>

class iGfxVfxRenderCallback;

struct CeRenderCamera
{
    Matrix44 m_view;
    Matrix44 m_projection;
};

// What the objects of one screen share.
struct CeLayer
{
    const CeScreen* m_pScreen;       // null for a package's own tree, as the camera
    const CeRenderCamera* m_pCamera; // null: that of what was drawn before
    int m_priority;
};

// One draw call.
struct CeRenderItem
{
    CeLayer m_layer;
    Matrix44 m_world;
    std::int32_t m_order;
    Ptr32<const void> m_pBatchKey; // items of one order are sorted by it
    std::uint32_t m_firstVertex;
    std::uint32_t m_vertexCount;
    const CeDrawable* m_pObject; // whose parameters apply; may be null, as the texture
    GfxTexture* m_pTexture;
};

// Where a button was drawn, in pixels: upper right, lower right, upper left and lower left corner.
struct CeRecordedButton
{
    CeButton* m_pButton;
    struct
    {
        float x;
        float y;
    } m_corners[4];
};

// The main thread records what a frame shows while the drawing side draws the frame before; the frame
// counter keeps them apart.
class CeFrontEndRender
{
public:
    static constexpr std::uint32_t MaxVertices = 6000; // of a frame; what finds no room is not drawn

    static void Init();
    static void Shutdown();

    // Between these two, texts are laid out into the frame.
    static void BeginFrame();
    static void EndFrame();
    // Forgets what was recorded, as far as it is not being drawn: its packages and fonts may go.
    static void Reset();

    static const CeRenderCamera* FindOrAddCamera(CeCamera* camera, const Matrix44& view); // null: 75 degrees
    static CeRenderItem* AddItem(const CeLayer& layer, const Matrix44& world, std::int32_t order,
                                 const void* batchKey);
    static CeRenderItem* AddItemCopy(const CeRenderItem& item);
    static void EmitQuad(const CeDrawable& object, CeRenderItem* item, float alpha);
    static void EmitGlyphs(std::wstring_view line, float x, float y, float xScale, float yScale,
                           const TextStyle& style);
    static std::uint32_t GetVertexCount();

    static void RecordButton(CeButton* button, const CeRenderCamera& camera, const Matrix44& world);
    static PooledList<CeRecordedButton>& GetShownButtons(); // those of the frame before

    // On the drawing side. The callback, which may be null, draws effects between the screens.
    static void Draw(iGfxVfxRenderCallback* effects);
    static void SetBrightness(float offset);

    static Matrix44 LocalMatrix(const CeObject* object);
    static Matrix44 WorldMatrix(const CeObject* object);
    static void BindObjectTextures(CeScreen* screen); // at its load
    static void BindFont(CeText* text);               // unless it has one
    static std::uint32_t ToVertexColour(std::uint32_t colour, float alpha);
};
