// The walk over the object trees that records what a frame shows.
#include "CeFrontEndLocal.h"

#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeMath.h"
#include "ceFrontEnd/CeTrack.h"

#include <algorithm>

namespace
{
constexpr float Opaque = 255;
constexpr float Invisible = 0.0001f;

// Raised once per frame. A package that bears this number has had its tree walked in this frame,
// however many movies and screens share it.
std::uint64_t s_walkNumber;

float Fade(float alpha, std::uint32_t colour)
{
    return static_cast<float>(colour >> 24) * alpha / Opaque;
}

// By frames, not by time.
float StepAlpha(float alpha, float target)
{
    // Falls by 16 a frame down to 128 and by 8 below that: from 255 it reaches 127 in 8 frames and
    // 0 in 16 more. The rise covers a fifth of the remaining gap each frame, 0 to 51 to 91.8.
    if (alpha > target)
        alpha = std::max(target, alpha - (alpha < 128 ? 8 : 16));
    else
        alpha += (target - alpha) * 0.2f;
    return alpha < 0.1f ? 0 : alpha;
}

const void* GetFirstTexture(const CeDrawable& object)
{
    if (!object.m_pTextures || object.m_pTextures->m_count == 0)
        return nullptr;
    const CeTextureRef* const reference = object.m_pTextures->begin()->m_pReference;
    return reference ? reference->m_pTexture.Get() : nullptr;
}

// Carries one layer through a tree. Matrices and alpha pass down as arguments, so siblings can't
// affect each other; each object's own alpha multiplies into that of its children.
class Walk
{
public:
    Walk(const CeLayer& layer, bool recordsButtons) : m_layer(layer), m_recordsButtons(recordsButtons) {}

    void VisitAll(CeObject* first, const Matrix44& parent, float alpha) const
    {
        for (CeObject* object = first; object; object = object->m_pSibling)
            Visit(object, parent, alpha);
    }

    void Visit(CeObject* object, const Matrix44& parent, float alpha) const
    {
        // Leaves out the children as well, so one hidden object hides its whole subtree.
        if (object->m_type == CE_OBJECT_HIDDEN)
            return;
        const Matrix44 world = CeFrontEndRender::LocalMatrix(object) * parent;
        // Draw runs first, as an argument, so an object is recorded before its children.
        VisitAll(object->m_pChild, world, Draw(object, world, alpha));
    }

private:
    // These return the alpha of the object's children.
    float Draw(CeObject* object, const Matrix44& world, float alpha) const
    {
        switch (object->m_type)
        {
        case CE_OBJECT_BUTTON:
            return DrawButton(static_cast<CeButton*>(object), world, alpha);
        case CE_OBJECT_SCREEN:
            // Package trees are walked with an empty layer, so a screen found in one has no camera
            // here.
            if (!m_layer.m_pCamera)
                LogHook("Screen %s is parented to a CutSceneCamera set it to NONE\n",
                        static_cast<CeScreen*>(object)->GetName());
            [[fallthrough]];
        case CE_OBJECT_SPRITE:
            return DrawQuad(*static_cast<CeDrawable*>(object), world, alpha);
        case CE_OBJECT_TEXT:
            return DrawLabel(static_cast<CeText*>(object), world, alpha);
        case CE_OBJECT_MODEL:
            return DrawModel(static_cast<CeGameLink*>(object), world, alpha);
        case CE_OBJECT_INSTANCE:
            return DrawInstance(*static_cast<CeInstance*>(object), world, alpha);
        default:
            return alpha;
        }
    }

    float DrawQuad(const CeDrawable& object, const Matrix44& world, float alpha) const
    {
        // Done even for an object without m_pParams: it emits no quad, yet its colour still fades
        // its children.
        alpha = Fade(alpha, object.m_colour);
        if (object.m_pParams && alpha > Invisible)
            CeFrontEndRender::EmitQuad(
                object,
                CeFrontEndRender::AddItem(m_layer, world, object.m_drawOrder, GetFirstTexture(object)),
                alpha);
        return alpha;
    }

    float DrawButton(CeButton* button, const Matrix44& world, float alpha) const
    {
        alpha = DrawQuad(*button, world, alpha);
        // Only WalkScreen asks for buttons to be recorded, and it supplies the camera that is
        // dereferenced here. A faded-out button is not recorded.
        if (m_recordsButtons && button->m_focusable && alpha > Invisible)
            CeFrontEndRender::RecordButton(button, *m_layer.m_pCamera, world);
        return alpha;
    }

    float DrawLabel(CeText* text, const Matrix44& world, float alpha) const
    {
        alpha = Fade(alpha, text->m_colour);
        // Has to come before the test of m_pFont below.
        CeFrontEndRender::BindFont(text);
        if (text->m_pFont && alpha > Invisible)
            BmpFontMgr::DrawTextObject(
                CeFrontEndRender::AddItem(m_layer, world, text->m_drawOrder, text->m_pFont), text, alpha);
        return alpha;
    }

    static float DrawModel(CeGameLink* link, const Matrix44& world, float alpha)
    {
        // During a load the game's objects are the loading thread's.
        if (const auto apply = g_frontEnd.m_hooks.m_pfnApplyLink; apply && !g_frontEnd.m_busy)
            apply(link, world, alpha);
        // Dropped even if the hook was not called, so requests made during a load are not applied
        // in a later frame.
        link->m_pAnimRequests = nullptr;
        return alpha;
    }

    float DrawInstance(const CeInstance& instance, const Matrix44& world, float alpha) const
    {
        alpha = Fade(alpha, instance.m_colour);
        CeNodeSet* const set = instance.m_pSet;
        // An index past the end of the set shows no node, but the instance's own children are
        // still visited.
        if (alpha <= Invisible || !set || instance.m_index >= set->m_count)
            return alpha;
        if (CeObject* const node = set->begin()[instance.m_index])
        {
            // The order is written into the node itself just before its visit, so two instances of
            // one node each record it with their own.
            if (node->m_type == CE_OBJECT_BUTTON || node->m_type == CE_OBJECT_SPRITE)
                static_cast<CeDrawable*>(node)->m_drawOrder = instance.m_drawOrder;
            // Visits the node and its children but not its siblings.
            Visit(node, world, alpha);
        }
        return alpha;
    }

    CeLayer m_layer;
    bool m_recordsButtons;
};

void WalkPackageOnce(CePackage* package)
{
    // The exchange stamps the package and tells whether it was stamped before in this frame.
    // Without the hook the tree is not walked at all.
    if (g_frontEnd.m_hooks.m_pfnApplyLink &&
        std::exchange(package->m_walkStamp, s_walkNumber) != s_walkNumber)
        Walk({}, false).VisitAll(package->m_pTree, MatrixIdentity, Opaque);
}

void WalkScreen(CeScreen* screen, int priority, float alpha, bool takesInput)
{
    // The camera's placement is inverted to get the view matrix.
    const Matrix44 view = CeMath::Invert(CeFrontEndRender::LocalMatrix(screen->m_pCameraPlace));
    const CeLayer layer = { screen, CeFrontEndRender::FindOrAddCamera(screen->m_pCamera, view), priority };
    Walk(layer, takesInput).Visit(screen, MatrixIdentity, alpha);
    WalkPackageOnce(screen->GetPackage());
}
}

void CeFrontEndMgr::DrawScreens()
{
    // Must come before the first walk, or the stamps of the last frame would still match and the
    // packages would be skipped.
    ++s_walkNumber;
    CeFrontEndRender::BeginFrame();
    for (PooledList<CePlayingMovie>& pool : CeMovies::GetPools())
        for (const CePlayingMovie& playing : pool)
            if (!playing.HasEnded())
                WalkPackageOnce(playing.m_pMovie->m_pPackage);

    const CeScreen* const inputScreen = FindTopInputScreen();
    // Stays true from the bottom of the stack up to the input screen. With A, B and C from the
    // bottom and input at B, A fades out while B and C rise to 255. Without an input screen none
    // fades.
    bool isBelowInput = inputScreen;
    int priority = 0;
    for (CeActiveScreen& entry : CeScreens::GetActive())
    {
        CeScreen* const screen = entry.m_pScreen;
        isBelowInput = isBelowInput && screen != inputScreen;
        const bool fadesOut = isBelowInput && !(screen->m_flags & CeScreen::STAYS_VISIBLE);
        entry.m_alpha = StepAlpha(entry.m_alpha, fadesOut ? 0 : Opaque);
        // Hidden screens are still walked, with alpha 0: their game links go on being applied and
        // their own fades continue. The layer gets the position in the stack, not the entry's
        // m_priority.
        WalkScreen(screen, priority++, g_frontEnd.m_screensHidden ? 0 : entry.m_alpha, screen == inputScreen);
    }
    CeFrontEndRender::EndFrame();
}
