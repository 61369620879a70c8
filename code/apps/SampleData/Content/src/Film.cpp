/*
 * Paints a short film of a moonlit mere, pixel by pixel. A Night prepares its sky, halo, clouds,
 * land and a sorted list of thorn pieces when it is made. Paint then mixes these into a canvas for
 * one moment and darkens it where thorns have grown so far. MakeFilm asks for the frames in order
 * of time, on which the thorns rely. Chance comes from generators with a fixed seed, so each run
 * rolls the same numbers.
 */
#include "SampleData/Content/Film.h"

#include "SampleData/Formats/VideoWriter.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace
{
constexpr int Width = 640, Height = 368;
constexpr int Shore = 272; // the first row of the mere
constexpr float Seconds = 5;

constexpr float MoonX = 410, MoonY = 112, MoonRadius = 54;
constexpr Vec3 Moonlight = { 0.96f, 0.95f, 0.84f };
constexpr Vec3 Shadow = { 0.012f, 0.016f, 0.035f };
constexpr Vec3 Candle = { 1.0f, 0.72f, 0.28f };

// The engine starts from its default seed, so each new Dice gives the same series. Adding or
// removing a roll changes those that come after it.
class Dice
{
public:
    float Roll(float low, float high) { return low + (high - low) * float(m_engine() % 10'000) / 10'000; }

private:
    std::mt19937 m_engine;
};

// Soft blots from 0 to 1, about one to a unit, with finer ones on them.
class Blots
{
public:
    Blots()
    {
        Dice dice;
        for (float& value : m_lattice)
            value = dice.Roll(0, 1);
    }

    float operator()(float x, float y) const
    {
        // The weights add up to 1, which keeps the result in the range of the lattice.
        return 0.55f * GetSmooth(x, y) + 0.3f * GetSmooth(2.1f * x, 2.1f * y) +
               0.15f * GetSmooth(4.3f * x, 4.3f * y);
    }

private:
    float GetSmooth(float x, float y) const
    {
        // Neither x nor y may be negative, or the index below could fall under the array. The
        // lattice is a single run of values read with a stride of 37, so column 37 of row 0 is the
        // same value as column 0 of row 1.
        const int column = static_cast<int>(x), row = static_cast<int>(y);
        const auto at = [&](int right, int down)
        { return m_lattice[(column + right + 37 * (row + down)) % 1021]; };
        const float across = SmoothRamp(x - float(column), 0, 1);
        const float upper = at(0, 0) + (at(1, 0) - at(0, 0)) * across;
        const float lower = at(0, 1) + (at(1, 1) - at(0, 1)) * across;
        return upper + (lower - upper) * SmoothRamp(y - float(row), 0, 1);
    }

    float m_lattice[1021];
};

template<class Value>
class Layer
{
public:
    template<class Paint>
    Layer(int width, int height, Paint paint) : m_width(width), m_height(height)
    {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                m_values.push_back(paint(float(x), float(y)));
    }

    // No bounds are checked. Rows lie end to end, so callers can walk the whole layer from the
    // pointer to row 0.
    Value* operator[](int row) { return m_values.data() + row * m_width; }

    // Calls `touch` with each value in the square around a point, and with its distance from the point.
    template<class Touch>
    void Dab(float centreX, float centreY, float radius, Touch touch)
    {
        // Clipped to the layer, so a centre may lie outside. The 2 makes up for rounding down and
        // for the open end: 10.7 with a radius of 2.6 gives 13 + 2, so 14 is the last row. Corners
        // are further off than the radius, and touch has to cope with that.
        for (int y = std::max(int(centreY - radius), 0); y < std::min(int(centreY + radius) + 2, m_height);
             ++y)
            for (int x = std::max(int(centreX - radius), 0); x < std::min(int(centreX + radius) + 2, m_width);
                 ++x)
                touch((*this)[y][x], std::hypot(float(x) - centreX, float(y) - centreY));
    }

private:
    int m_width;
    int m_height;
    std::vector<Value> m_values;
};

void AddGlow(Layer<Vec3>& layer, float x, float y, float radius, const Vec3& colour)
{
    // Half-way out, an eighth of the colour is left. The maximum keeps the corners of the square,
    // beyond the radius, from being darkened.
    layer.Dab(x, y, radius,
              [&](Vec3& pixel, float distance)
              { pixel += colour * std::pow(std::max(1 - distance / radius, 0.0f), 3.0f); });
}

// ---- What stands still

float GetHalo(float x, float y)
{
    return std::exp(-std::max(std::hypot(x - MoonX, y - MoonY) - MoonRadius, 0.0f) / 85);
}

Layer<Vec3> PaintSky(const Blots& blots)
{
    Layer<Vec3> sky(Width, Shore,
                    [](float x, float y)
                    {
                        const Vec3 night = Lerp({ 0.02f, 0.03f, 0.11f }, { 0.13f, 0.17f, 0.34f }, y / Shore);
                        return night + Vec3{ 0.22f, 0.29f, 0.36f } * GetHalo(x, y);
                    });
    Dice dice;
    for (int star = 0; star < 170; ++star)
    {
        const float x = dice.Roll(0, Width), y = dice.Roll(0, Shore - 50);
        AddGlow(sky, x, y, 2.6f, Moonlight * (dice.Roll(0.2f, 1) * (1 - GetHalo(x, y))));
    }
    // Dab passes only a value and its distance, so the place of a pixel is worked out from its
    // offset to the first one. The extra 1 takes in the soft edge, from 53 to 55. Stars behind the
    // disc are painted over.
    sky.Dab(MoonX, MoonY, MoonRadius + 1,
            [&, first = sky[0]](Vec3& pixel, float distance)
            {
                const auto index = &pixel - first;
                const float seas =
                    SmoothRamp(blots(float(index % Width) / 24, float(index / Width) / 24), 0.42f, 0.7f);
                pixel = Lerp(Lerp(Moonlight, { 0.72f, 0.76f, 0.78f }, seas), pixel,
                             SmoothRamp(distance, MoonRadius - 1, MoonRadius + 1));
            });
    return sky;
}

// How much of a pixel the far shore covers: hills, and a keep with two pointed towers.
float GetLandCover(const Blots& blots, float x, float y)
{
    constexpr struct
    {
        float m_x, m_halfWidth, m_top, m_roofSlope;
    } Buildings[] = { { 150, 9, 132, 3.4f }, { 172, 22, 196, 0.7f }, { 196, 6, 168, 3.4f } };

    // Rows count downwards, so the minimum keeps what stands highest. The hills range from row
    // 278, which is below the shore and so unseen, up to 208. The tower at 150 starts at row 132,
    // and its roof has come down to 162.6 at the edge, 9 pixels away.
    float top = Shore + 6 - 36 * blots(x / 110, 3) - 34 * std::exp(-(x - 165) * (x - 165) / 7000);
    for (const auto& building : Buildings)
        if (const float away = std::abs(x - building.m_x); away <= building.m_halfWidth)
            top = std::min(top, building.m_top + away * building.m_roofSlope);
    return SmoothRamp(y, top - 1, top + 1);
}

// ---- Thorns

// A round piece of a bramble, which is there from some time on.
struct Growth
{
    float x;
    float y;
    float m_radius;
    float m_time;
};

struct Shoot
{
    Growth m_root;
    float m_angle; // from the right, downwards
    float m_length;
    float m_curl;
};

constexpr float PixelsPerSecond = 88;

void GrowThorn(std::vector<Growth>& growths, const Growth& root, float angle)
{
    // On a stem of radius 5 a thorn is 18 long, tapers from 3.4 to nothing and takes 0.6 seconds
    // to grow, starting 0.3 after the stem.
    const float length = 6 + 2.4f * root.m_radius;
    for (float along = 0; along < length; along += 0.5f)
        growths.push_back({ root.x + along * std::cos(angle), root.y + along * std::sin(angle),
                            (0.9f + 0.5f * root.m_radius) * (1 - along / length),
                            root.m_time + 0.3f + along / 30 });
}

void GrowShoot(std::vector<Growth>& growths, Dice& dice, const Shoot& shoot)
{
    Growth tip = shoot.m_root;
    float angle = shoot.m_angle, side = 1;
    const float phase = dice.Roll(0, 6);
    for (int step = 1; float(step) < shoot.m_length; ++step)
    {
        const float share = float(step) / shoot.m_length;
        // The bend is a quarter of the curl at first but 7.25 times the curl at the end, so the
        // tip rolls up. Over the whole shoot it adds up to about 1.25 * curl * length: -0.006 over
        // 410 steps gives -3.1, half a circle, apart from the slight waver.
        angle +=
            shoot.m_curl * (0.25f + 7 * std::pow(share, 6.0f)) + 0.011f * std::sin(phase + float(step) / 26);
        tip = { tip.x + std::cos(angle), tip.y + std::sin(angle), 0.6f + shoot.m_root.m_radius * (1 - share),
                tip.m_time + 1 / PixelsPerSecond };
        // The pieces at one point go from 0.2 of the radius to all of it within 0.4 seconds; the
        // later ones cover the earlier.
        for (const float age : { 0.0f, 0.08f, 0.16f, 0.24f, 0.32f, 0.4f }) // it thickens behind its point
            growths.push_back({ tip.x, tip.y, tip.m_radius * (0.2f + 2 * age), tip.m_time + age });
        if (step % 15 == 0)
            GrowThorn(growths, tip, angle + (side = -side) * dice.Roll(1.0f, 1.5f));
        // A branch starts with half the radius. With the shoots below, it has thinned to less than
        // 2 by its own step 82, so it doesn't branch again and the recursion ends.
        if (step % 82 == 0 && tip.m_radius > 2)
            GrowShoot(growths, dice,
                      { { tip.x, tip.y, 0.5f * tip.m_radius, tip.m_time + 0.2f },
                        angle + 0.8f * side,
                        dice.Roll(70, 120),
                        0.016f * side });
    }
}

// In the order of time.
std::vector<Growth> GrowThorns()
{
    // The roots lie outside the picture, and all but one start before time 0, so those have
    // already crept in when the film begins.
    constexpr Shoot Shoots[] = {
        { { 650, 300, 6.0f, -0.6f }, -2.35f, 410, -0.006f },
        { { 590, 378, 5.0f, -1.2f }, -1.55f, 330, -0.004f },
        { { 652, 20, 4.0f, 0.2f }, 2.9f, 250, -0.008f },
        { { -10, 345, 6.0f, -1.0f }, -0.55f, 330, 0.007f },
        { { 25, 378, 5.5f, -0.9f }, -1.65f, 370, 0.006f },
        { { 520, 378, 3.5f, -0.3f }, -2.5f, 170, -0.011f },
    };
    Dice dice;
    std::vector<Growth> growths;
    for (const Shoot& shoot : Shoots)
        GrowShoot(growths, dice, shoot);
    // GrowUntil stops at the first piece that is still to come. Thorns and branches are added out
    // of turn, so without sorting they would hold up others.
    std::ranges::sort(growths, {}, &Growth::m_time);
    return growths;
}

// ---- The moving picture

class Night
{
public:
    // The clouds are wider than the picture by the 75 pixels they drift in five seconds, and by 2
    // more because mixing reads one pixel ahead: at the very end that is column 715 of 717.
    Night()
        : m_sky(PaintSky(m_blots)), m_halo(Width, Shore, GetHalo),
          m_clouds(Width + int(CloudSpeed * Seconds) + 2, Shore,
                   [this](float x, float y)
                   { return 0.8f * SmoothRamp(m_blots(x / 170 + 5, y / 34 + 2), 0.5f, 0.85f); }),
          m_land(Width, Shore, [this](float x, float y) { return GetLandCover(m_blots, x, y); }),
          m_thorns(Width, Height, [](float, float) { return 0.0f; }),
          m_canvas(Width, Height, [](float, float) { return Vec3(); })
    {
    }

    // Time only goes forward.
    Picture Paint(float time)
    {
        // The order matters. Repainting the upper part clears the glows of the last frame. The
        // candle comes before the mere so that the water mirrors it, and the fireflies come after,
        // so they are not mirrored.
        PaintAboveShore(time);
        AddGlow(m_canvas, 150, 178, 7, Candle * (1.5f + 0.25f * std::sin(11 * time) * std::sin(4.3f * time)));
        PaintMere(time);
        PaintFireflies(time);
        GrowUntil(time);

        const float light = 255 * SmoothRamp(time, 0, 0.6f) * (1 - SmoothRamp(time, Seconds - 0.6f, Seconds));
        const auto toByte = [light](float value) { return std::uint32_t(std::min(value, 1.0f) * light); };
        return Picture(Width, Height,
                       [&, canvas = m_canvas[0], thorns = m_thorns[0]](int x, int y)
                       {
                           const Vec3 colour = Lerp(canvas[y * Width + x], Shadow, thorns[y * Width + x]);
                           return toByte(colour.x) << 16 | toByte(colour.y) << 8 | toByte(colour.z);
                       });
    }

private:
    static constexpr float CloudSpeed = 15;

    void PaintAboveShore(float time)
    {
        // Whole pixels move the start of the row and the rest is mixed from two neighbours, so
        // slow clouds glide instead of jumping. After 0.5 seconds they have gone 7.5 pixels: a
        // drift of 7, and half of the next.
        const int drift = static_cast<int>(CloudSpeed * time);
        const float between = CloudSpeed * time - float(drift);
        for (int y = 0; y < Shore; ++y)
        {
            const float *clouds = m_clouds[y] + drift, *halo = m_halo[y], *land = m_land[y];
            const Vec3* const sky = m_sky[y];
            Vec3* const out = m_canvas[y];
            for (int x = 0; x < Width; ++x)
            {
                const Vec3 cloud = Lerp({ 0.10f, 0.12f, 0.22f }, { 0.56f, 0.61f, 0.68f }, halo[x]);
                const Vec3 air = Lerp(sky[x], cloud, clouds[x] + (clouds[x + 1] - clouds[x]) * between);
                out[x] = Lerp(air, { 0.035f, 0.05f, 0.11f }, land[x]);
            }
        }
    }

    // Each row of water mirrors a row of the sky, which the ripples choose and shift.
    void PaintMere(float time)
    {
        for (int y = Shore; y < Height; ++y)
        {
            // The square root packs the ripples closely at the far shore and widens them towards
            // the viewer.
            const float near = float(y - Shore), wave = 9 * std::sqrt(near) - 2.6f * time;
            // Has to stay under 272, or the mirrored row would lie above the canvas. In the lowest
            // row near is 95, which gives at most 2.3 * 95 * 1.07, about 234.
            const float height = 2.3f * near * (1 + 0.07f * std::sin(0.6f * wave));
            const Vec3* const mirrored = m_canvas[Shore - 1 - static_cast<int>(height)];
            const int shift = static_cast<int>((1 + 0.12f * near) * std::sin(wave));
            Vec3* const out = m_canvas[y];
            for (int x = 0; x < Width; ++x)
                out[x] = Lerp(mirrored[std::clamp(x + shift, 0, Width - 1)], { 0.01f, 0.05f, 0.10f }, 0.48f);
        }
    }

    void PaintFireflies(float time)
    {
        // A new Dice in each frame repeats the same rolls, so each firefly keeps its place and
        // pace, and only time moves it.
        Dice dice;
        for (int firefly = 0; firefly < 16; ++firefly)
        {
            const float phase = dice.Roll(0, 6) + time * dice.Roll(0.5f, 1.1f);
            const float x = dice.Roll(30, Width - 30) + 22 * std::sin(phase);
            const float y = dice.Roll(235, Height - 15) + 7 * std::sin(1.7f * phase) - 4 * time;
            AddGlow(m_canvas, x, y, 6,
                    Vec3{ 0.9f, 1.0f, 0.4f } * SmoothRamp(std::sin(2.3f * phase), -0.5f, 1));
        }
    }

    void GrowUntil(float time)
    {
        // Each piece is painted once, as m_grown carries over to the next frame. Cover only rises,
        // so what has grown stays.
        for (; m_grown < m_growths.size() && m_growths[m_grown].m_time <= time; ++m_grown)
        {
            const Growth& growth = m_growths[m_grown];
            m_thorns.Dab(growth.x, growth.y, growth.m_radius + 1,
                         [&](float& cover, float distance)
                         { cover = std::max(cover, SmoothRamp(growth.m_radius - distance, -0.7f, 0.7f)); });
        }
    }

    // Has to stay first: members are built in this order, and the sky, clouds and land are painted
    // from it.
    Blots m_blots;
    Layer<Vec3> m_sky;
    Layer<float> m_halo;
    Layer<float> m_clouds; // how much of a pixel they cover, as the next two
    Layer<float> m_land;
    Layer<float> m_thorns;
    Layer<Vec3> m_canvas; // all but the thorns
    std::vector<Growth> m_growths = GrowThorns();
    std::size_t m_grown = 0;
};
}

VideoWriter MakeFilm()
{
    VideoWriter video(Width, Height);
    Night night;
    // The time stays below Seconds, for which the width of the clouds is made.
    for (int frame = 0; frame < Seconds * VideoWriter::FramesPerSecond; ++frame)
        video.AddFrame(night.Paint(float(frame) / VideoWriter::FramesPerSecond));
    return video;
}

void AddFilmLookup(LevelData& globalData)
{
    AddVideoSounds(globalData, { { FilmName, { { "Play_CS11", 0 } } } });
}
