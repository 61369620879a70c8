#pragma once

struct GfxTexture;

// Lets the front end draw effects between its own layers.
class iGfxVfxRenderCallback
{
public:
    virtual ~iGfxVfxRenderCallback() = default;
    // Draws the effects of two groups. False when there are none; otherwise the render states have changed.
    virtual bool RenderGroups(int groupA, int groupB) = 0;
};

class GfxVfxRenderCallback : public iGfxVfxRenderCallback
{
public:
    explicit GfxVfxRenderCallback(GfxTexture* depth) : m_pDepth(depth) {}
    bool RenderGroups(int groupA, int groupB) override;

private:
    GfxTexture* m_pDepth; // for soft blending; null for none
};
