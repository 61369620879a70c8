#pragma once

struct GfxTexture;

// Lays particles that were drawn at half the size over the scene, behind what is nearer.
class GfxParticleComposite
{
public:
    static void Init();
    static void Term();
    // Into the current target, which has that size.
    static void Draw(float width, float height, GfxTexture* particles);
};
