/*
 * Paints the pictures of the screens in code and adds them to the pack, along with the menu font
 * in four sizes. NightPainter makes the large night scene in layers from back to front on one
 * canvas; the small helpers after it make soft patches, filled shapes, a vine and a pointer.
 * Places are in units with the origin in the middle of the picture and y upwards, whatever the
 * number of texels. Hashed noise gives sky, moon, hills and water their texture, and a random
 * generator kept by the painter scatters stars, windows and brambles.
 */
#include "Artwork.h"

#include "Canvas.h"
#include "SampleData/Formats/FontData.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace
{
constexpr char FontFamily[] = "menu";
constexpr Paint White = { { 1, 1, 1 } };

// Hashes the four corners of the cell around the point and blends them, first along x on both
// edges, then along y. The same point gives the same value each time, from 0 to 1.
float GetNoise(float x, float y)
{
    const auto getCorner = [](int column, int row)
    {
        std::uint32_t hash = column * 0x9E3779B1u ^ row * 0x85EBCA77u;
        hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
        // The upper 16 bits are at most 65535, so the result includes both 0 and 1.
        return static_cast<float>(hash >> 16) / 65535;
    };
    constexpr float Origin = 1024; // keeps the cells' numbers positive
    // The cast cuts towards zero, so without the shift -0.5 and 0.5 would fall into the same cell.
    // With it, -0.5 becomes 1023.5: column 1023, and 0.5 of the way across. This holds for
    // coordinates above -1024.
    const int column = static_cast<int>(x += Origin);
    const int row = static_cast<int>(y += Origin);
    const float right = SmoothRamp(x - column, 0, 1);
    const auto getEdge = [&](int edge)
    { return getCorner(column, edge) * (1 - right) + getCorner(column + 1, edge) * right; };
    const float lower = getEdge(row);
    return lower + (getEdge(row + 1) - lower) * SmoothRamp(y - row, 0, 1);
}

// Billows, from 0 to 1.
float GetClouds(float x, float y)
{
    // The weights add up to 1, which keeps the sum in range. The finer layers use uneven scales,
    // so that their cells do not line up with the coarse ones.
    return 0.57f * GetNoise(x, y) + 0.29f * GetNoise(2.1f * x, 2.1f * y) +
           0.14f * GetNoise(4.7f * x, 4.7f * y);
}

float GetDistance(ScreenPoint a, ScreenPoint b)
{
    return std::sqrt((a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y));
}

// An angle of 0 points right and Pi / 2 points up.
ScreenPoint Advance(ScreenPoint from, float angle, float distance)
{
    return { from.x + std::cos(angle) * distance, from.y + std::sin(angle) * distance };
}

class NightPainter
{
public:
    // Each layer covers what lies behind it, so the order counts: the near hills hide the foot of
    // the castle, the mere hides the foot of the hills, and the thicket goes over everything.
    Picture PaintAll()
    {
        PaintSky();
        PaintStars();
        PaintMoon();
        PaintClouds();
        PaintHills(-1.15f, 0.9f, 0.45f, { 0.085f, 0.125f, 0.22f });
        PaintCastle({ 3.75f, -1.35f });
        PaintHills(-2.0f, 0.7f, 0.3f, Castle);
        PaintMere();
        PaintThicket();
        return m_canvas.ToPicture();
    }

private:
    static constexpr float MoonRadius = 1.15f;
    static constexpr float Shore = -2.15f;
    // Half the width, so x runs from -Edge to Edge; likewise y runs from Bottom to -Bottom.
    static constexpr float Edge = Art::NightSize.x / 2;
    static constexpr float Bottom = -Art::NightSize.y / 2;
    static constexpr Vec3 MoonColour = { 0.95f, 0.95f, 0.86f };
    static constexpr Vec3 Castle = { 0.035f, 0.055f, 0.11f };
    static constexpr Paint Bramble = { { 0.006f, 0.01f, 0.022f } };

    float Roll(float from, float to)
    {
        // Moves in steps of a 1024th of the range and stops one step short of its end. All layers
        // draw from the same generator, so one more roll in an early layer changes all that is
        // rolled after it.
        return from + (to - from) * static_cast<float>(m_random() % 1024) / 1024;
    }

    void PaintSky()
    {
        m_canvas.Wash(
            [](ScreenPoint point)
            {
                // The glow falls off with the square of the distance: full at the moon's centre,
                // and 1 / (1 + 0.55 * 4), about 0.31, two units away.
                const float distance = GetDistance(point, Art::MoonPlace);
                return Paint{ Vec3{ 0.015f, 0.025f, 0.075f } +
                              Vec3{ 0.07f, 0.11f, 0.17f } * SmoothRamp(point.y, 4, -2) +
                              Vec3{ 0.3f, 0.37f, 0.45f } * (1 / (1 + 0.55f * distance * distance)) };
            });
    }

    void PaintStars()
    {
        for (int star = 0; star < 420; ++star)
        {
            const ScreenPoint place = { Roll(-Edge, Edge), Roll(-0.8f, -Bottom) };
            // Cubed below, so that large stars are rare: a roll of 0.5 gives a radius of about
            // 0.0064, while the largest come near 0.016.
            const float size = Roll(0, 1);
            // Stars fade out towards the moon: none show within 1.5 units of its centre, and from
            // 4 units on they have their full strength.
            m_canvas.Dot(place, 0.005f + 0.011f * size * size * size,
                         { { 0.85f, 0.9f, 1 },
                           Roll(0.3f, 0.9f) * SmoothRamp(GetDistance(place, Art::MoonPlace), 1.5f, 4) });
        }
    }

    void PaintMoon()
    {
        const auto [x, y] = Art::MoonPlace;
        m_canvas.Wash(
            { x - MoonRadius, y - MoonRadius }, { x + MoonRadius, y + MoonRadius },
            [this](ScreenPoint point)
            {
                // Mixing x and y turns the noise, so its square cells do not show as upright
                // blocks on the disc.
                const float seas =
                    SmoothRamp(GetClouds(1.5f * point.x + point.y, 1.5f * point.y - point.x), 0.35f, 0.75f);
                const float grain = GetClouds(7 * point.x - 5 * point.y, 7 * point.y + 5 * point.x);
                return Paint{ MoonColour - Vec3{ 0.2f, 0.18f, 0.1f } * (seas + 0.25f * grain),
                              m_canvas.GetCoverage(MoonRadius - GetDistance(point, Art::MoonPlace)) };
            });
    }

    void PaintClouds()
    {
        m_canvas.Wash({ -Edge, -1.5f }, { Edge, 2.5f },
                      [](ScreenPoint point)
                      {
                          const float light = 1 / (1 + 0.3f * GetDistance(point, Art::MoonPlace));
                          // The noise runs 5.5 times as fast along y as along x, which draws the
                          // billows out into flat streaks.
                          const float density =
                              SmoothRamp(GetClouds(0.4f * point.x + 7, 2.2f * point.y), 0.5f, 0.8f);
                          // The last ramp reaches zero 2 units from y = 0.5, just where the washed
                          // area ends at -1.5 and 2.5, so no hard edge shows.
                          return Paint{ Vec3{ 0.3f, 0.36f, 0.52f } * light,
                                        0.8f * density * SmoothRamp(std::abs(point.y - 0.5f), 2, 0.6f) };
                      });
    }

    void PaintHills(float foot, float height, float frequency, const Vec3& colour)
    {
        // The ridge rises at most 1.5 * height above the foot, half from the clouds and one from
        // the castle's hill, so the area always holds it.
        m_canvas.Wash({ -Edge, Shore }, { Edge, foot + 2 * height },
                      [&](ScreenPoint point)
                      {
                          const float castleHill = SmoothRamp(std::abs(point.x - 3.9f), 3.2f, 0.8f);
                          // foot * 9 picks another row of noise for each range, so their outlines
                          // differ. Only the near range, with its foot at -2, gets the castle's
                          // hill; there the ridge is at least -2 + 0.7 * 0.5 = -1.65 at the hill's
                          // middle, above the lower end of the towers at -1.85.
                          const float ridge = foot + height * (GetClouds(frequency * 2 * point.x, foot * 9) -
                                                               0.5f + castleHill * (foot < -1.5f));
                          const float haze = SmoothRamp(point.y, ridge, Shore - 0.4f);
                          return Paint{ colour + Vec3{ 0.04f, 0.06f, 0.08f } * haze,
                                        m_canvas.GetCoverage(ridge - point.y) };
                      });
    }

    void PaintCastle(ScreenPoint gate)
    {
        constexpr struct
        {
            float m_x;
            float m_halfWidth;
            float m_height;
            float m_roof;
        } Towers[] = { { -1.25f, 0.13f, 0.85f, 0.45f }, { -0.7f, 0.45f, 0.55f, 0.2f },
                       { -0.55f, 0.15f, 1.45f, 0.6f },  { 0, 0.24f, 1.9f, 0.95f },
                       { 0.3f, 0.08f, 1.65f, 0.4f },    { 0.55f, 0.55f, 0.8f, 0.3f },
                       { 0.85f, 0.14f, 1.3f, 0.55f },   { 1.35f, 0.16f, 0.7f, 0.45f } };
        for (const auto& [offset, half, height, roof] : Towers)
        {
            const float x = gate.x + offset;
            const float eaves = gate.y + height;
            // Each tower is one outline: walls, eaves that jut out by 0.05, and a roof that curves
            // inwards, being only 0.4 of the half width at 0.45 of its height.
            m_canvas.Polygon({ { x - half, gate.y - 0.5f },
                               { x - half, eaves },
                               { x - half - 0.05f, eaves },
                               { x - half * 0.4f, eaves + roof * 0.45f },
                               { x, eaves + roof },
                               { x + half * 0.4f, eaves + roof * 0.45f },
                               { x + half + 0.05f, eaves },
                               { x + half, eaves },
                               { x + half, gate.y - 0.5f } },
                             { Castle });
        }
        // A second pass, since the towers overlap and a later one would paint over windows already
        // lit. Even the lowest tower starts at 0.55 - 0.25 = 0.3 above the gate, over the limit of
        // 0.2, so each gets at least one.
        for (const auto& [offset, half, height, roof] : Towers)
            for (float y = gate.y + height - 0.25f; y > gate.y + 0.2f; y -= Roll(0.45f, 0.9f))
            {
                const float x = gate.x + offset + Roll(-0.4f, 0.4f) * half;
                m_canvas.Stroke({ x, y }, { x, y + 0.055f }, 0.018f, 0.016f,
                                { { 1, 0.75f, 0.35f }, Roll(0.4f, 1) });
            }
    }

    void PaintMere()
    {
        m_canvas.Wash({ -Edge, Bottom }, { Edge, Shore },
                      [](ScreenPoint point)
                      {
                          const float depth = Shore - point.y;
                          // Much finer along y than along x, so the ripples lie flat.
                          const float ripples = GetNoise(2.5f * point.x, 26 * point.y);
                          // The moon's path is centred 0.6 to the left of the moon and widens
                          // towards the viewer: its half width is 0.7 at the shore and 1.4 one
                          // unit below it. Further down it is broken up, as only ripples above
                          // 0.45 catch the light.
                          const float path =
                              SmoothRamp(std::abs(point.x - Art::MoonPlace.x + 0.6f), 0.7f + 0.7f * depth, 0);
                          return Paint{ Vec3{ 0.02f, 0.035f, 0.07f } +
                                        Vec3{ 0.06f, 0.09f, 0.13f } *
                                            (SmoothRamp(depth, 1.4f, 0) * (0.7f + 0.3f * ripples)) +
                                        Vec3{ 0.36f, 0.4f, 0.42f } * (path * SmoothRamp(ripples, 0.45f, 1) *
                                                                      SmoothRamp(depth, 0, 0.3f)) };
                      });
    }

    void PaintThicket()
    {
        m_canvas.Wash({ -Edge, Bottom }, { Edge, -3 },
                      [](ScreenPoint point) {
                          return Paint{ Bramble.m_colour, SmoothRamp(point.y, -3, -3.6f) };
                      });
        // The stems get longer with the square of the distance from the middle, by 1.26 at x = 6,
        // so they frame the picture and leave its centre open.
        for (float x = -Edge; x < Edge; x += Roll(0.3f, 0.6f))
            Grow({ x, -3.8f }, Pi / 2 + Roll(-0.9f, 0.9f), Roll(1, 1.7f) + 0.035f * x * x, 0.045f,
                 Roll(-1.3f, 1.3f));
        Grow({ 6.5f, -2.6f }, 1.85f, 5.2f, 0.1f, -0.1f);
        Grow({ 6.7f, 2.2f }, 2.5f, 4.6f, 0.085f, 0.3f);
        Grow({ 5.6f, 4.4f }, 3.8f, 3.6f, 0.07f, -0.1f);
        Grow({ -6.6f, -2.8f }, 1.35f, 4.4f, 0.09f, 0.1f);
    }

    // A stem that thins, curls ever more tightly, and bears thorns and shoots.
    void Grow(ScreenPoint place, float angle, float length, float radius, float bend)
    {
        constexpr float Step = 0.06f;
        const float phase = Roll(0, 2 * Pi);
        float side = 1;
        // The length is walked in steps of 0.06, so a stem of 1.2 has about 20 strokes, each
        // starting where the last one ended.
        for (int step = 0; step * Step < length; ++step)
        {
            const float grown = step * Step / length;
            const float thickness = radius * (1 - 0.88f * grown);
            // The bend is per unit of length, hence the factor Step. The curl goes the way of bend
            // and grows with the sixth power: 5 / 64, about 0.08, half way along, and nearly 5 at
            // the tip.
            angle += Step * (bend + 0.8f * std::sin(phase + 0.17f * step) +
                             std::copysign(5, bend) * std::pow(grown, 6.0f));
            const ScreenPoint next = Advance(place, angle, Step);
            m_canvas.Stroke(place, next, thickness, thickness, Bramble);
            // Every third step bears a thorn. Flipping side here sets them left and right in turn,
            // and also decides to which side the next shoot below will grow.
            if (step % 3 == 2)
                m_canvas.Stroke(
                    place,
                    Advance(place, angle + (side = -side) * Roll(1.7f, 2.1f), 0.06f + 2.4f * thickness),
                    0.008f + 0.5f * thickness, 0, Bramble);
            // The thickness ends the recursion: a shoot has at most 0.6 of its parent's, so from a
            // stem of 0.1 come shoots of up to 0.06, then 0.036, then 0.0216, which bear none.
            if (thickness > 0.032f && step % 14 == 9)
                Grow(place, angle + side * 0.9f, length * Roll(0.25f, 0.4f), thickness * 0.6f,
                     side * Roll(0.3f, 1));
            place = next;
        }
    }

    Canvas m_canvas = { 1024, 1024, Art::NightSize };
    std::minstd_rand m_random;
};

// From -1 to 1 both ways.
Canvas MakeSquare(int size = 64)
{
    return { size, size, { 2, 2 } };
}

// getOpacity is asked with positive coordinates only, so it describes one quarter and the other
// three mirror it. Being a plain function pointer, it takes only lambdas that capture nothing.
Picture PaintSoftly(const Vec3& colour, float (*getOpacity)(float x, float y))
{
    Canvas canvas = MakeSquare();
    canvas.Wash(
        [&](ScreenPoint point) {
            return Paint{ colour, std::max(getOpacity(std::abs(point.x), std::abs(point.y)), 0.001f) };
        });
    return canvas.ToPicture();
}

Picture PaintShape(const std::vector<ScreenPoint>& corners)
{
    Canvas canvas = MakeSquare();
    canvas.Polygon(corners, White);
    return canvas.ToPicture();
}

Picture PaintStar()
{
    std::vector<ScreenPoint> corners;
    // Ten corners, 36 degrees apart and starting at the top: even ones are tips at 0.95, odd ones
    // notches at 0.4.
    for (int corner = 0; corner < 10; ++corner)
        corners.push_back(Advance({}, Pi / 2 + corner * Pi / 5, corner % 2 ? 0.4f : 0.95f));
    return PaintShape(corners);
}

Picture PaintVine()
{
    Canvas canvas(512, 32, { 16, 1 });
    for (const float side : { -1.0f, 1.0f })
    {
        const auto getPlace = [side](float x) {
            return ScreenPoint{ side * x, 0.11f * std::sin(2.2f * (x - 0.5f)) };
        };
        for (int step = 0; step < 72; ++step)
        {
            const float x = 0.5f + 0.1f * step;
            // Thins to about 0.008 at the last step, where x is 7.6. The tendril ends at 7.7,
            // inside the picture's edge at 8; past x = 9 the radius would turn negative.
            const float radius = 0.05f - 0.0055f * x;
            const ScreenPoint place = getPlace(x);
            canvas.Stroke(place, getPlace(x + 0.1f), radius, radius, White);
            // Seven is odd, so the leaves at steps 4, 11, 18 and so on point down and up in turn.
            // They get shorter as the stem thins.
            if (step % 7 == 4)
                canvas.Stroke(place,
                              { place.x + side * 0.2f, place.y + (step % 2 ? 1 : -1) * (0.33f - 0.02f * x) },
                              1.3f * radius, 0, White);
        }
    }
    canvas.Polygon({ { -0.3f, 0 }, { 0, 0.3f }, { 0.3f, 0 }, { 0, -0.3f } }, White);
    return canvas.ToPicture();
}

Picture PaintPointer()
{
    Canvas canvas = MakeSquare();
    // The dark shape goes first and sticks out around the light one, which makes a rim. The tip
    // lies close to the middle of the picture, not in its corner.
    canvas.Polygon({ { -0.04f, 0.08f }, { 0.76f, -0.56f }, { 0.34f, -0.6f }, { 0.08f, -0.95f } },
                   { { 0.03f, 0.03f, 0.06f } });
    canvas.Polygon({ { 0.02f, -0.04f }, { 0.6f, -0.51f }, { 0.3f, -0.54f }, { 0.12f, -0.79f } },
                   { { 1, 0.87f, 0.58f } });
    return canvas.ToPicture();
}
}

std::string Art::Font(FontSize size)
{
    // The family has to be the one AddArtwork registers the fonts under, or the name leads to no
    // font.
    return GetFontName(FontFamily, size);
}

void AddArtwork(PackWriter& pack)
{
    using namespace Art;
    for (const FontSize size : { SMALL, NORMAL, HEADING, TITLE })
        AddFont(pack, FontFamily, RasteriseFont("Times New Roman", size));

    const auto add = [&](const char* name, const Picture& picture) { AddScreenTexture(pack, name, picture); };
    add(Night, NightPainter().PaintAll());
    // Depends on x alone: full across the middle fifth, then fading to nothing at the left and
    // right ends.
    add(Band, PaintSoftly(White.m_colour, [](float x, float) { return SmoothRamp(x, 1, 0.2f); }));
    add(Shade,
        PaintSoftly({}, [](float x, float y) { return SmoothRamp(x, 1, 0.6f) * SmoothRamp(y, 1, 0.4f); }));
    // Squaring the ramp draws the light in towards the centre: where the ramp is 0.5, the opacity
    // is 0.25.
    add(Glow, PaintSoftly(White.m_colour, [](float x, float y)
                          { return std::pow(SmoothRamp(std::hypot(x, y), 1, 0), 2.0f); }));
    add(Vine, PaintVine());
    add(Thorn, PaintShape({ { 0.9f, 0 },
                            { -0.1f, 0.25f },
                            { -0.8f, 0.7f },
                            { -0.5f, 0 },
                            { -0.8f, -0.7f },
                            { -0.1f, -0.25f } }));
    add(Star, PaintStar());
    add(Shield, PaintShape({ { 0, 0.92f },
                             { 0.35f, 0.74f },
                             { 0.75f, 0.68f },
                             { 0.72f, -0.05f },
                             { 0.48f, -0.55f },
                             { 0, -0.94f },
                             { -0.48f, -0.55f },
                             { -0.72f, -0.05f },
                             { -0.75f, 0.68f },
                             { -0.35f, 0.74f } }));
    add(Pointer, PaintPointer());
}
