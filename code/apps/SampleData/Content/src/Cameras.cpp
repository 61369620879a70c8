/*
 * Adds the cameras and the effects on the whole view to a level, each as an entity that is created
 * at once. Most functions return the node, so that a caller can set further keys or replace the
 * values given here. A spline camera is made of three entities: two curves, and the camera that
 * refers to them by name. A colour look also paints a texture into the pack, and its node names
 * it.
 */
#include "SampleData/Content/Cameras.h"

#include "SampleData/Content/src/ScreenEffects.h"
#include "SampleData/Formats/Picture.h"

#include <algorithm>

namespace
{
// Shared by the follow camera's ordinary view and the spline cameras, so that both show the same
// angle.
constexpr float FieldOfView = 75;

LevelData::Node& AddEntity(LevelData& level, const std::string& name, const char* type)
{
    return level.Add(name).Set("EntityType", type).Set("Creation", "Immediate");
}

// Over the right shoulder of a figure of 1.8 m. The side distance keeps the reticule clear of him; the less
// of it, the less a wall at that shoulder pushes the camera in. A wall behind him pushes it towards the base
// height: above his head, or that would hide whom he fights. From the close heights he is below the picture.
void AddFollowCamera(LevelData& level)
{
    AddEntity(level, "FollowCamera", "FollowCamera")
        .Set("FOV", FieldOfView)
        .Set("SprintFOV", 85.0f)
        .Set("AimFOV", 50.0f)
        .Set("SniperFOV", 30.0f)
        .Set("Distance", 3.8f)
        .Set("DistanceSprinting", 4.1f)
        .Set("BaseHeight", 1.9f)
        .Set("BaseHeightSprinting", 1.55f)
        .Set("BaseHeightHighCover", 1.7f)
        .Set("BaseHeightLowCover", 1.3f)
        .Set("BaseHeightAroundLowCover", 1.9f)
        .Set("CloseHeight", 2.3f)
        .Set("CloseHeightHighCover", 2.3f)
        .Set("CloseHeightLowCover", 1.8f)
        .Set("CloseHeightAroundLowCover", 2.3f)
        .Set("SideDistance", 0.5f)
        .Set("SideDistanceSprinting", 0.3f)
        .Set("SideDistanceExtended", 1.0f)
        .Set("MinVerticalRotation", -45.0f)
        .Set("MaxVerticalRotation", 60.0f)
        .Set("ReticuleVerticalOffset", 0.0f);
}

// A smooth curve through the points.
void AddCurve(LevelData& level, const std::string& name, const std::vector<Vec3>& points)
{
    LevelData::Node& curve = AddEntity(level, name, "CubicBezier");
    // Without points this is -1, and the curve gets no keys.
    const int last = static_cast<int>(points.size()) - 1;
    for (int i = 0; i <= last; ++i)
    {
        const int before = std::max(i - 1, 0);
        const int after = std::min(i + 1, last);
        // A third of the slope between the neighbours, counted per step. For x at 0, 3 and 9 the
        // middle handle is 9 / 6 = 1.5, which puts its controls at 1.5 and 4.5. An end has one
        // neighbour and divides by 3; a lone point has none, and the max keeps the divisor from
        // being 0.
        const Vec3 handle = (points[after] - points[before]) * (1.0f / (3 * std::max(after - before, 1)));
        // Both controls lie equally far from the point on opposite sides, so the curve passes
        // through it without a kink.
        curve.Set(NameKey::MakeIndexed("Position", i), points[i])
            .Set(NameKey::MakeIndexed("InControl", i), points[i] - handle)
            .Set(NameKey::MakeIndexed("OutControl", i), points[i] + handle);
    }
}
}

// Once for each level: the names are fixed, and a second call would add the same entities again.
void AddHeroView(PackWriter& pack, LevelData& level)
{
    AddFollowCamera(level);
    AddEntity(level, "ShotCamera", "ShotCamera").Set("FOV", 55.0f);
    AddEntity(level, "HealthVignette", "HealthVignette");
    AddReticules(pack, level);
    AddDamageEffects(pack, level);
}

LevelData::Node& AddSplineCamera(LevelData& level, const std::string& name, const std::vector<Vec3>& track,
                                 const std::vector<Vec3>& targets, float blendSeconds)
{
    AddCurve(level, name + "Track", track);
    AddCurve(level, name + "Targets", targets);
    // The track needs at least one point, as the camera starts at its first. The targets may
    // differ from it in number.
    return AddEntity(level, name, "SplineCamera")
        .Set("CameraSpline", name + "Track")
        .Set("TargetSpline", name + "Targets")
        .Set("Position", track.front())
        .Set("FOV", FieldOfView)
        .Set("TargetDamping", 0.7f)
        .Set("CameraDamping", 0.8f)
        .Set("BlendInTime", blendSeconds)
        .Set("BlendOutTime", blendSeconds);
}

LevelData::Node& AddZoomCamera(LevelData& level, const std::string& name, const std::string& target,
                               float seconds)
{
    // The seconds are those of each stage, not of the whole: with 2, blending in, zooming in and
    // holding are given 2 each, and zooming out 1.
    return AddEntity(level, name, "ZoomToEntityCamera")
        .Set("Target", target)
        .Set("FOV", 60.0f)
        .Set("StopProximity", 3.0f)
        .Set("FocusHeight", 1.0f)
        .Set("BlendInDuration", seconds)
        .Set("ZoomInDuration", seconds)
        .Set("HoldDuration", seconds)
        .Set("ZoomOutDuration", seconds / 2);
}

LevelData::Node& AddDuelCamera(LevelData& level, const std::string& name)
{
    return AddEntity(level, name, "WandDuelCamera");
}

LevelData::Node& AddSlowMotion(LevelData& level, const std::string& name, float timeFactor)
{
    return AddEntity(level, name, "SlowMotionControl")
        .Set("SlowMotionTimeFactor", timeFactor)
        .Set("SlowMotionTimeIn", 0.25f)
        .Set("SlowMotionTimeOut", 0.25f)
        .Set("FilmGrainAmount", 0.2f)
        .Set("EnableMotionBlur", true)
        .Set("BlurAmount", 0.5f);
}

LevelData::Node& AddColourLook(PackWriter& pack, LevelData& level, const std::string& name,
                               std::uint32_t colour, float amount)
{
    constexpr int Size = 32;
    std::vector<Picture> layers;
    // One layer for each step of blue, with red across and green down: the table holds an output
    // colour for each of 32 x 32 x 32 input colours.
    for (int blue = 0; blue < Size; ++blue)
        layers.emplace_back(Size, Size,
                            [=](int red, int green)
                            {
                                // Green counts most and blue least, as they do to the eye. The
                                // weights add up to 10, so white gives 10 * 31 = 310, the divisor
                                // below.
                                const int brightness = 3 * red + 6 * green + blue;
                                const auto shade = [&](int shift) {
                                    // Scales one channel of the colour by the brightness and puts
                                    // it back in its place. White yields the colour itself and
                                    // black stays black; full green has 186 of 310, which turns a
                                    // channel of 255 into 153. The division comes before the
                                    // shift, and no result exceeds 255, so channels never run into
                                    // each other.
                                    return (colour >> shift & 0xFF) * brightness / (10 * (Size - 1)) << shift;
                                };
                                return 0xFF000000u | shade(16) | shade(8) | shade(0);
                            });
    AddVolumeTexture(pack, "look_" + name, layers);
    return AddEntity(level, name, "LUTControl")
        .SetText("Texture", "look_" + name)
        .Set("LutAmount", amount)
        .Set("TimeIn", 0.5f)
        .Set("TimeOut", 0.5f);
}
