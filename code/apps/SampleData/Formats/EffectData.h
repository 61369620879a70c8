#pragma once

#include "Pfx/PfxDefinition.h"
#include "SampleData/Formats/MeshData.h"

#include <list>
#include <string>
#include <vector>

// How a layer's picture joins the scene.
enum class ParticleLook
{
    Glowing, // adds light
    Plain,   // covers by its alpha
    Lit,     // the same, in the location's light
    Decal,   // lies on a surface
    Warp,    // moves the image behind it; its texture needs PfxWarpTextureFlag
};

// Writes "EFFECTDEF:" resources, into a pack that has the particles' shaders and the textures named:
//
//     EffectData sparks;
//     sparks.AddLayer("spark").InWorld().Burst(30).Life(0.4f, 0.8f).Size(0.05f).Scatter(3).Gravity(1);
//     sparks.AddLight(0xFFC080, 2, 4);
//     sparks.Write(pack, "sparks");
//
// Times are seconds, colours ARGB. Where two values are given, each particle draws one between them.
class EffectData
{
public:
    // It begins as white quads of size 1 that face the camera and live for a second, none of which is born.
    class Layer
    {
    public:
        Layer(const std::string& texture, ParticleLook look);

        // When.
        Layer& Rate(float perSecond); // for as long as the effect plays
        Layer& Burst(int count);      // at once
        Layer& Limit(int count);      // of a rate
        Layer& During(float delay, float duration);
        Layer& Loop(float pause);
        Layer& Life(float least, float most = 0);

        // Where.
        Layer& InWorld() { return With(PFX_LAYER_WORLD_SPACE); }
        Layer& At(const Vec3& position, const Vec3& spread = {}); // to either side, as in the next
        Layer& Velocity(const Vec3& velocity, const Vec3& spread = {});
        Layer& Scatter(float speed) { return Velocity({}, { speed, speed, speed }); }
        Layer& Accelerate(const Vec3& acceleration);
        Layer& Gravity(float scale);
        Layer& Drag(float drag);
        Layer& Spin(float speed);   // either way, from any angle
        Layer& Tumble(float speed); // about all axes
        Layer& Turn(const Vec3& angles);
        Layer& Orbit(float speed); // about y, from any angle
        // On the bones of the "ANM:" and "SKL:" of that name.
        Layer& Follow(const std::string& animation, float framesPerSecond);

        // What.
        Layer& As(PfxRenderType type, int divisions = 16);
        Layer& Mesh(const std::string& mesh);
        Layer& Size(float least, float most = 0);
        Layer& Size(const Vec3& size);
        Layer& Grow(float speed);
        Layer& Grow(const Vec3& speed);
        Layer& Pivot(const Vec3& pivot);
        Layer& Colour(std::uint32_t colour);
        Layer& Colours(const std::vector<std::uint32_t>& colours); // up to four, evenly over its life
        Layer& Tinted();                                           // by the effect
        Layer& Fade(float inUntil, float outFrom);                 // fractions of its life
        Layer& Bright(float intensity);                            // so much more than its colour
        Layer& Flipbook(int columns, int rows);                    // once over its life, blended
        Layer& Soft(float distance);                               // into what is behind it
        Layer& OverScene();                                        // nothing hides it, not even fog
        Layer& AwayFrom(float distance); // the camera: nearer ones would fill the picture, and are left out
        Layer& With(std::uint32_t layerFlags);
        // `owner` is PFX_LIGHT_OF_EMITTER or PFX_LIGHT_OF_PARTICLE. The range is in sizes of its particles.
        Layer& Light(PfxLightFlags owner, std::uint32_t colour, float intensity, float range);

        // A copy of the last key, which the calls after it change: the effect's blend moves towards it.
        Layer& AddKey();
        // Each particle emits it. Returns the child.
        Layer& AddChild(const std::string& texture, ParticleLook look = ParticleLook::Glowing);

        // For all that has no call of its own.
        PfxLayerDefinition m_record = {};
        std::vector<PfxEmitterParams> m_keys;
        PfxEmitterParams& Key() { return m_keys.back(); }

    private:
        friend EffectData;

        MaterialData m_material;
        std::string m_mesh;
        std::string m_animation;
        std::list<Layer> m_children;
        struct LightData
        {
            PfxLightDefinition m_record;
            std::vector<PfxLightParams> m_keys;
        };
        std::vector<LightData> m_lights;
    };

    struct Flare
    {
        PfxLensFlareDefinition m_record;
        std::string m_texture;
        std::vector<PfxLensFlareElement> m_elements;

        // A round one on a wide screen; its size is a fraction of the screen's height. `place` is 1 at the
        // source and 0 at the centre.
        Flare& Add(float place, float size, std::uint32_t colour);
    };

    // Later layers are drawn first.
    Layer& AddLayer(const std::string& texture, ParticleLook look = ParticleLook::Glowing);
    // Shines while the effect plays.
    Layer::LightData& AddLight(std::uint32_t colour, float intensity, float range,
                               PfxLightKind kind = PFX_LIGHT_POINT);
    Flare& AddFlare(const std::string& texture);

    void Write(PackWriter& pack, const std::string& name) const;

    PfxEffectDefinition m_record = {};

private:
    class Writer;

    std::list<Layer> m_layers;
    std::vector<Layer::LightData> m_lights;
    std::list<Flare> m_flares;
};

// The shader sets of all the looks. Each pack with effects needs them, once.
void AddParticleShaders(PackWriter& pack);
