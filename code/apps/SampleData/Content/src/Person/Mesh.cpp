/*
 * Sculpts the mesh of a person in the bind pose, out of columns of rings, ovals, rods and sheets,
 * with sizes, colours and optional parts taken from a PersonLook. Tailor keeps one mesh and four
 * materials, and each Add method makes a Sculptor from a material and a skinning function, then
 * adds shapes through it. The skinning function maps a place to bone weights, so parts that
 * overlap bend together when theirs agree. AddMesh runs it all: Tailor::Write adds the parts that
 * the look asks for and writes the set last.
 */
#include "SampleData/Content/src/Person/Anatomy.h"

#include <algorithm>
#include <cmath>
#include <d3d9.h>

using namespace Anatomy;

namespace
{
// The front is laid flat across the texture, with x = 0 at 0.5 and FaceHalfWidth at 1. Places at
// the back all take the edge of their side, 0 or 1, so that the wrinkles of the face don't show
// again there. Downwards it runs from 0 at FaceTop to 1 at FaceBottom, to match AddWrinkles in
// Face.cpp.
Sculptor::TexturePlace GetFacePlace(const Vec3& place)
{
    return { place.z > 0 ? 0.5f + place.x / (2 * FaceHalfWidth) : place.x > 0,
             (FaceTop - place.y) / (FaceTop - FaceBottom) };
}

// Meant for one person and one call of Write, since the parts gather in a single mesh and a second
// call would add them all again.
class Tailor
{
public:
    explicit Tailor(const PersonLook& look) : m_look(look) {}

    void Write(PackWriter& pack, const std::string& name)
    {
        AddTorso();
        AddSkirt();
        AddHead();
        for (const Side& side : { Left, Right })
        {
            AddArm(side);
            AddLeg(side);
            if (m_look.m_pauldrons > 0)
                AddPauldron(side);
        }
        // A mask colour of 0 means no mask. A mask takes the place of the whole face, and with it
        // go the eyes, the mouth, the ears and the hair, even long hair.
        if (m_look.m_mask != 0)
            AddMask();
        else
            AddFace();
        if (m_look.m_hasHood)
            AddHood();
        if (m_look.m_hasFlasks)
            AddFlasks();
        if (m_look.m_hasCape)
            AddCape();
        if (m_look.m_hasWand)
            AddWand();
        m_set.Write(pack, name);
    }

private:
    // Every sculptor comes from here and adds to the same mesh, so parts differ only in material
    // and skinning.
    Sculptor Form(int material, SkinningAt skinning)
    {
        return { m_mesh, material, GetPersonSkeleton(), std::move(skinning), GetFacePlace };
    }
    Sculptor Solid(SkinningAt skinning) { return Form(m_solid, std::move(skinning)); }
    Sculptor Cloth(SkinningAt skinning) { return Form(m_cloth, std::move(skinning)); }
    Sculptor Glow(SkinningAt skinning) { return Form(m_glow, std::move(skinning)); }

    // Scales the rings about their own axis and leaves heights and forward shifts alone. It works
    // on its own copy of the rings.
    std::vector<Sculptor::Ring> Girded(std::vector<Sculptor::Ring> rings) const
    {
        for (Sculptor::Ring& ring : rings)
        {
            ring.m_halfWidth *= m_look.m_girth;
            ring.m_halfDepth *= m_look.m_girth;
        }
        return rings;
    }

    void AddTorso()
    {
        const std::uint32_t robe = m_look.m_robe, trim = m_look.m_trim, belt = m_look.m_leather;
        // Stack gets its bones from the lowest up, while Hang, for the limbs, gets them from the
        // highest down. Keep to that order when adding a bone.
        const Sculptor torso =
            Solid(Stack({ "Hips", "Spine", "Spine2", "Spine3", "Spine4", "Spine5" }, 0.06f));
        // The rings go from the collar down: height, half width, half depth, colour and, for some,
        // a shift forward. Two rings close together, such as 1.485 and 1.483, keep the change of
        // colour within a narrow band. The last ring has no size and so closes the column.
        torso.AddColumn(0,
                        Girded({ { 1.515f, 0.05f, 0.052f, trim },
                                 { 1.52f, 0.062f, 0.066f, trim },
                                 { 1.485f, 0.07f, 0.072f, trim },
                                 { 1.483f, 0.072f, 0.073f, robe },
                                 { 1.455f, 0.15f, 0.088f, robe },
                                 { 1.41f, 0.185f, 0.102f, robe },
                                 { 1.33f, 0.175f, 0.118f, robe, 0.006f },
                                 { 1.24f, 0.162f, 0.116f, robe, 0.006f },
                                 { 1.14f, 0.148f, 0.106f, robe },
                                 { 1.062f, 0.142f, 0.102f, Darken(robe, 0.75f) },
                                 { 1.06f, 0.148f, 0.108f, belt },
                                 { 1.005f, 0.154f, 0.113f, belt },
                                 { 1, 0.14f, 0.1f, belt },
                                 { 0.86f, 0.15f, 0.095f, m_look.m_trousers },
                                 { 0.82f, 0, 0, m_look.m_trousers } }),
                        18);
        torso.AddOval({ 0, 1.032f, 0.112f * m_look.m_girth }, { 0.032f, 0.03f, 0.01f }, trim);
        // Depth grows with the girth to keep the buttons on the robe. At a girth of 1.2 the one at
        // 1.31 sits at 0.124 * 1.2 = 0.149, and the ring at 1.33 reaches 0.118 * 1.2 + 0.006 =
        // 0.148.
        for (const Vec3& button :
             { Vec3{ 0, 1.39f, 0.108f }, { 0, 1.31f, 0.124f }, { 0, 1.23f, 0.121f }, { 0, 1.15f, 0.108f } })
            torso.AddOval({ 0, button.y, button.z * m_look.m_girth }, { 0.011f, 0.011f, 0.006f }, trim);
    }

    // Open at the front, each half going with its thigh.
    void AddSkirt()
    {
        constexpr int Columns = 29;
        static constexpr float Downs[] = { 0, 0.15f, 0.35f, 0.6f, 0.91f, 0.92f, 1 };
        const auto skinning = [](const Vec3& place)
        {
            // In front the weights change sides within 0.01 of the middle, where the opening is,
            // so the halves part cleanly. At the back the cloth is whole and needs a wide blend,
            // or it would crease between the legs.
            const float seam = place.z > 0 ? 0.01f : 0.09f;
            const Skinning thighs =
                Skinning("LeftUpLeg").Towards("RightUpLeg", SmoothRamp(place.x, -seam, seam));
            // Goes with the hips at a height of 1 and wholly with the thighs from 0.8 down in
            // front. The back lets go more slowly, down to 0.68.
            return Skinning("Hips").Towards(thighs, SmoothRamp(place.y, 1, place.z > 0 ? 0.8f : 0.68f));
        };
        Cloth(skinning).AddSheet(
            Columns, std::size(Downs),
            [&](int column, int row) -> Sculptor::Point
            {
                const float down = Downs[row];
                // The opening widens downwards, from 0.008 of a turn on each side of the front to
                // 0.043 at the hem.
                const float gap = 0.008f + 0.035f * down;
                const float edge = 0.012f; // the trim along the opening
                // The outermost columns lie on the opening, the next ones in from it by the width
                // of the trim, and the rest are spread evenly between those. At the hem, column 1
                // is at 0.043 + 0.012 = 0.055, column 14 at 0.5, which is the middle of the back,
                // and column 27 at 0.945.
                const float turns = column == 0             ? gap
                                    : column == Columns - 1 ? 1 - gap
                                                            : std::lerp(gap + edge, 1 - gap - edge,
                                                                        (column - 1.0f) / (Columns - 3));
                // Even columns are drawn in and darkened, more so further down, which makes the
                // pleats.
                const float fold = column % 2 ? 0 : down;
                const float flare = std::sqrt(down);
                const Vec3 out = GetAround(turns) * (1 - 0.05f * fold);
                // Rows 0.91 and 0.92 lie on either side of this limit, so that the hem begins with
                // a sharp edge.
                const bool isTrim = down > 0.915f || column == 0 || column == Columns - 1;
                return { { out.x * (0.15f + 0.085f * flare) * m_look.m_girth, 1.01f - 0.52f * down,
                           out.z * (0.109f + 0.06f * flare) * m_look.m_girth },
                         Darken(isTrim ? m_look.m_trim : m_look.m_robe, 1 - 0.15f * fold),
                         0.008f * down };
            });
    }

    void AddArm(const Side& side)
    {
        const std::uint32_t robe = m_look.m_robe, trim = m_look.m_trim, skin = m_look.m_skin;
        const float x = GetJoint(side + "Arm").x;
        // The arms hang straight down in the bind pose, so a sleeve is a column at the x of the
        // shoulder joint. After the cuff at 0.905 the last rings go up again, inside the sleeve,
        // and close it in a darker colour.
        Solid(Hang({ side + "Arm", side + "ForeArm" }, 0.05f))
            .AddColumn(x,
                       Girded({ { 1.452f, 0, 0, robe },
                                { 1.442f, 0.034f, 0.042f, robe },
                                { 1.4f, 0.056f, 0.064f, robe },
                                { 1.3f, 0.052f, 0.057f, robe },
                                { 1.18f, 0.048f, 0.052f, robe },
                                { 1.13f, 0.049f, 0.054f, robe },
                                { 1.08f, 0.05f, 0.054f, robe },
                                { 0.942f, 0.056f, 0.066f, robe },
                                { 0.94f, 0.057f, 0.067f, trim },
                                { 0.905f, 0.059f, 0.07f, trim },
                                { 0.91f, 0.052f, 0.062f, Darken(robe, 0.4f) },
                                { 0.96f, 0, 0, Darken(robe, 0.2f) } }),
                       12);
        // Begins at 0.96, up inside the sleeve, so that no gap shows at the cuff when the wrist
        // bends. The girth doesn't change hands.
        const Sculptor hand = Solid(Hang({ side + "ForeArm", side + "Hand" }, 0.02f));
        hand.AddColumn(x,
                       { { 0.96f, 0.022f, 0.027f, skin },
                         { 0.875f, 0.02f, 0.026f, skin },
                         { 0.835f, 0.026f, 0.043f, skin, 0.003f },
                         { 0.79f, 0.029f, 0.044f, skin, 0.003f },
                         { 0.765f, 0.02f, 0.032f, skin },
                         { 0.758f, 0, 0, skin } },
                       10);
        hand.AddOval({ x - side.m_sign * 0.018f, 0.815f, 0.04f }, { 0.013f, 0.034f, 0.014f }, skin);
    }

    void AddLeg(const Side& side)
    {
        const std::uint32_t trousers = m_look.m_trousers, boot = m_look.m_leather;
        const float x = GetJoint(side + "UpLeg").x;
        // From 0.385 the rings step back up to 0.39 and outwards, which sets the top of the boot
        // over the trousers.
        Solid(Hang({ "Hips", side + "UpLeg", side + "Leg", side + "Foot" }, 0.05f))
            .AddColumn(x,
                       { { 0.95f, 0.05f, 0.07f, trousers },
                         { 0.84f, 0.075f, 0.082f, trousers },
                         { 0.68f, 0.07f, 0.076f, trousers },
                         { 0.55f, 0.058f, 0.062f, trousers },
                         { 0.5f, 0.056f, 0.062f, trousers },
                         { 0.45f, 0.054f, 0.058f, trousers },
                         { 0.385f, 0.054f, 0.058f, trousers },
                         { 0.39f, 0.066f, 0.07f, boot },
                         { 0.33f, 0.062f, 0.067f, boot },
                         { 0.325f, 0.055f, 0.06f, Darken(boot, 0.7f) },
                         { 0.14f, 0.041f, 0.046f, boot },
                         { 0.05f, 0.042f, 0.05f, boot } },
                       12);
        // The front of the boot bends with the toes. The sole reaches 0.066 + 0.13 = 0.196
        // forward, well past 0.14, where the toe bone has taken over.
        const auto skinning = [&](const Vec3& place)
        { return Skinning(side + "Foot").Towards(side + "ToeBase", SmoothRamp(place.z, 0.09f, 0.14f)); };
        const std::uint32_t sole = Darken(boot, 0.45f);
        Solid(skinning).AddColumn(x, { { 0.115f, 0.03f, 0.04f, boot },
                                       { 0.08f, 0.043f, 0.075f, boot, 0.022f },
                                       { 0.055f, 0.048f, 0.115f, boot, 0.058f },
                                       { 0.02f, 0.052f, 0.128f, boot, 0.066f },
                                       { 0.018f, 0.054f, 0.13f, sole, 0.066f },
                                       { 0, 0.053f, 0.129f, sole, 0.066f },
                                       { 0, 0, 0, sole, 0.066f } });
    }

    void AddHead()
    {
        const std::uint32_t skin = m_look.m_skin;
        // A place goes with the jaw only if it is both low and in front, hence the product. The
        // front of the ring at 1.56 is at 0.036 + 0.054 = 0.09 and follows the jaw fully, while
        // the skull above 1.61 and the nape stay with the head.
        const auto skinning = [](const Vec3& place)
        {
            return Skinning("Head").Towards("Jaw", SmoothRamp(place.y, 1.61f, 1.585f) *
                                                       SmoothRamp(place.z, -0.02f, 0.04f));
        };
        Form(m_face, skinning)
            .AddColumn(0,
                       { { 1.775f, 0, 0, skin },
                         { 1.762f, 0.046f, 0.053f, skin },
                         { 1.735f, 0.072f, 0.084f, skin },
                         { 1.7f, 0.084f, 0.098f, skin, 0.003f },
                         { 1.665f, 0.085f, 0.098f, skin, 0.002f },
                         { 1.63f, 0.081f, 0.094f, skin, 0.006f },
                         { 1.61f, 0.076f, 0.087f, skin, 0.012f },
                         { 1.585f, 0.066f, 0.074f, skin, 0.02f },
                         { 1.56f, 0.044f, 0.054f, skin, 0.036f },
                         { 1.546f, 0, 0, skin, 0.055f } },
                       18);
        // The neck starts at 1.62, inside the wider rings of the head, so that turning the head
        // opens no gap. It has the face material too, for the wrinkles of the neck.
        Form(m_face, Stack({ "Spine5", "Neck", "Head" }, 0.03f))
            .AddColumn(0, { { 1.62f, 0.05f, 0.054f, skin },
                            { 1.56f, 0.044f, 0.048f, Darken(skin, 0.8f) },
                            { 1.52f, 0.045f, 0.048f, skin },
                            { 1.47f, 0.052f, 0.054f, skin } });
    }

    void AddFace()
    {
        const std::uint32_t skin = m_look.m_skin;
        // The nose and ears go with the head alone. The parts that move by themselves, such as
        // lids, brows and lips, get their own skinning in AddEye and AddMouth.
        const Sculptor features = Solid(Rigid("Head"));
        features.AddColumn(0,
                           { { 1.675f, 0.004f, 0.004f, skin, 0.096f },
                             { 1.638f, 0.012f, 0.017f, skin, 0.102f },
                             { 1.628f, 0.015f, 0.016f, skin, 0.101f },
                             { 1.622f, 0, 0, Darken(skin, 0.7f), 0.099f } },
                           8);
        for (const Side& side : { Left, Right })
        {
            features.AddOval(side({ 0.085f, 1.655f, 0 }), { 0.009f, 0.026f, 0.016f }, skin);
            AddEye(side);
        }
        AddMouth();
        AddHair();
    }

    // A beaked plate with two slits.
    void AddMask()
    {
        const std::uint32_t mask = m_look.m_mask;
        const Sculptor plate = Solid(Rigid("Head"));
        // The dark band from 1.685 to 1.655 lies 0.005 deeper than the plate in front, and the
        // glowing slits lie within it. Its front is at 0.1 + 0.006 = 0.106, where the slits begin.
        plate.AddColumn(0,
                        { { 1.765f, 0.04f, 0.05f, mask, 0.02f },
                          { 1.735f, 0.079f, 0.09f, mask, 0.006f },
                          { 1.69f, 0.09f, 0.105f, mask, 0.006f },
                          { 1.685f, 0.088f, 0.1f, Darken(mask, 0.6f), 0.006f },
                          { 1.655f, 0.088f, 0.1f, Darken(mask, 0.6f), 0.006f },
                          { 1.65f, 0.09f, 0.105f, mask, 0.006f },
                          { 1.6f, 0.077f, 0.094f, mask, 0.016f },
                          { 1.55f, 0.042f, 0.06f, mask, 0.044f },
                          { 1.53f, 0, 0, mask, 0.06f } },
                        18);
        plate.AddRod({ 0, 1.7f, 0.106f }, { 0, 1.565f, 0.136f }, 0.008f, 0.018f, mask);
        for (const Side& side : { Left, Right })
            Glow(Rigid("Head"))
                .AddRod(side({ 0.016f, 1.666f, 0.106f }), side({ 0.06f, 1.678f, 0.084f }), 0.011f, 0.008f,
                        m_look.m_glow);
    }

    void AddPauldron(const Side& side)
    {
        const float size = m_look.m_pauldrons;
        // Moves out with the girth, by 0.012 as a rule and by 0.032 at a girth of 1.2.
        const Vec3 shoulder = GetJoint(side + "Arm") + side({ 0.012f + 0.1f * (m_look.m_girth - 1), 0, 0 });
        // One blend for the whole plate, so it stays stiff and goes just over half the way with
        // the arm.
        const Sculptor plate =
            Solid([&](const Vec3&) { return Skinning("Spine5").Towards(side + "Arm", 0.55f); });
        // Two plates that overlap, the lower one larger. Each is an oval of trim with a slightly
        // narrower one of leather 0.012 above it, so that the trim shows as a rim.
        for (const auto& [drop, share] : { std::pair(0.05f, 1.0f), { 0, 0.86f } })
        {
            plate.AddOval(shoulder - WorldUp * drop, Vec3{ 0.098f, 0.1f, 0.112f } * (size * share),
                          m_look.m_trim, 0.5f);
            plate.AddOval(shoulder + WorldUp * (0.012f - drop), Vec3{ 0.095f, 0.1f, 0.109f } * (size * share),
                          m_look.m_leather, 0.46f);
        }
    }

    void AddFlasks()
    {
        const float depth = 0.118f * m_look.m_girth;
        const Vec3 top = { -0.15f, 1.42f, 0.8f * depth }, bottom = { 0.14f, 1.07f, depth };
        const SkinningAt skinning = Stack({ "Spine", "Spine2", "Spine3", "Spine4", "Spine5" }, 0.06f);
        const Sculptor strap = Solid(skinning);
        // The strap is in five pieces so that it can bend with the spine, and each piece has a
        // flask at its middle. For i = 2 the rod goes from 0.4 to 0.6 and the flask sits at 0.5.
        for (int i = 0; i < 5; ++i)
        {
            const auto at = [&](float share) {
                return top + (bottom - top) * share + Vec3{ 0, 0, 0.08f * depth };
            };
            strap.AddRod(at(0.2f * i), at(0.2f * (i + 1)), 0.017f, 0.017f, m_look.m_leather);
            const Vec3 flask = at(0.2f * i + 0.1f) + Vec3{ 0, -0.01f, 0.03f };
            Glow(skinning).AddOval(flask, { 0.026f, 0.034f, 0.026f }, m_look.m_glow);
            strap.AddRod(flask + WorldUp * 0.03f, flask + WorldUp * 0.055f, 0.012f, 0.014f, m_look.m_leather);
        }
    }

    // The lips, and the dark between them that shows when the jaw drops.
    void AddMouth()
    {
        constexpr int Columns = 7;
        const Vec3 corner = GetJoint("RightLip");
        // Takes red from a lighter shade of the skin than green and blue, which makes the lips
        // redder than the face.
        const std::uint32_t lip =
            (Darken(m_look.m_skin, 0.8f) & 0xFF0000) | (Darken(m_look.m_skin, 0.62f) & 0xFFFF);
        // Heights above and below the corner of the mouth. The dark rows are only 0.0016 apart, so
        // a shut mouth shows next to nothing of them.
        const std::pair<float, std::uint32_t> rows[] = { { 0.0055f, lip },      { 0.001f, lip },
                                                         { 0.0008f, 0x281010 }, { -0.0008f, 0x281010 },
                                                         { -0.001f, lip },      { -0.007f, lip } };
        const auto skinning = [&](const Vec3& place)
        {
            // What is above the corner goes with the head and what is below with the jaw, so the
            // dark strip between stretches open as the jaw drops. The corners go with the lip
            // bones, by the square of the way out: a quarter at half way and all of it at the end.
            // Upper and lower lip therefore stay joined there.
            return Skinning(place.y < corner.y ? "Jaw" : "Head")
                .Towards(place.x < 0 ? "LeftLip" : "RightLip", std::pow(place.x / corner.x, 2));
        };
        Solid(skinning).AddSheet(Columns, std::size(rows),
                                 [&](int column, int row) -> Sculptor::Point
                                 {
                                     const float across = 1 - 2.0f * column / (Columns - 1);
                                     // The lips are full in the middle and thin out to 0.15 at the
                                     // corners, both in height and in depth.
                                     const float fullness = 1 - 0.85f * across * across;
                                     return { { across * corner.x, corner.y + rows[row].first * fullness,
                                                0.0935f + 0.007f * fullness + 0.15f * rows[row].first },
                                              rows[row].second };
                                 });
    }

    void AddEye(const Side& side)
    {
        const Vec3 eye = GetJoint(side + "Lid");
        const Vec3 brow = GetJoint(side + "Brow");
        const Sculptor head = Solid(Rigid("Head"));
        head.AddOval(eye, { 0.017f, 0.0105f, 0.0105f }, 0xF4F0EC);
        // Stands out of the eyeball by 0.008 + 0.0035 - 0.0105 = 0.001, enough to be seen in front
        // of it.
        head.AddOval(eye + Vec3{ 0, 0, 0.008f }, { 0.0068f, 0.0068f, 0.0035f }, 0x2C3038);
        // The lid is a slightly larger shell around the same centre, which is also the joint of
        // its bone. Turning that bone for a blink slides the lid over the eye without cutting into
        // it.
        Solid(Rigid(side + "Lid"))
            .AddOval(eye, { 0.0185f, 0.0125f, 0.0125f }, Darken(m_look.m_skin, 0.88f), 0.36f);
        Solid(Rigid(side + "Brow"))
            .AddRod(brow + side({ -0.02f, -0.003f, 0.004f }), brow + side({ 0.021f, -0.001f, -0.014f }),
                    0.0045f, 0.003f, m_look.m_hair);
    }

    // A shell round the head. `getDepth` tells, for each way round from the front, how far down it reaches: a
    // half is to its middle.
    template<class GetDepth>
    void AddShell(const Sculptor& sculptor, const Vec3& centre, const Vec3& radii, std::uint32_t colour,
                  std::uint32_t edgeColour, float roughness, float peak, GetDepth getDepth)
    {
        // Must be even, so that the first and the last column, which meet at the front, both get a
        // strand of 0.
        constexpr int Sides = 28;
        constexpr int Bands = 8;
        sculptor.AddSheet(
            Sides + 1, Bands + 1,
            [&](int column, int row) -> Sculptor::Point
            {
                const float turns = float(column) / Sides;
                // Every other column reaches a little further down and out and is darker, which
                // gives tufts. A roughness of 0 leaves the shell smooth.
                const float strand = column % 2 * roughness;
                // The depth is taken by the shorter way round, 0 to 0.5, so both sides match.
                // Together with the strand it must not pass 1: beyond Pi the sine is negative, and
                // its power in the next line would not be a number.
                const float angle = Pi * (getDepth(std::min(turns, 1 - turns)) + strand) * row / Bands;
                const Vec3 out = GetAround(turns) * (std::pow(std::sin(angle), 0.8f) * (1 + strand));
                // The high power keeps the peak close to the crown, where it leans back by half
                // its height. The maximum stops it from coming back below the middle.
                const Vec3 tip =
                    Vec3{ 0, peak, -0.5f * peak } * std::pow(std::max(std::cos(angle), 0.0f), 5.0f);
                return { centre + tip + Vec3{ out.x * radii.x, std::cos(angle) * radii.y, out.z * radii.z },
                         Darken(row == Bands ? edgeColour : colour, 1 - 6 * strand) };
            });
    }

    void AddHair()
    {
        AddShell(Cloth(Rigid("Head")), { 0, 1.68f, -0.004f }, { 0.092f, 0.11f, 0.11f }, m_look.m_hair,
                 m_look.m_hair, 0.025f, 0,
                 [](float turns) {
                     // Leaves the face free at 0.31, reaches about the middle at the sides with
                     // 0.49, and goes down to 0.76 at the back.
                     return 0.31f + 0.18f * SmoothRamp(turns, 0.08f, 0.2f) +
                            0.27f * SmoothRamp(turns, 0.24f, 0.38f);
                 });
        if (!m_look.m_hasLongHair)
            return;
        // Down to between the shoulder blades.
        Cloth(Stack({ "Spine4", "Spine5", "Neck", "Head" }, 0.05f))
            .AddSheet(9, 6,
                      [&](int column, int row) -> Sculptor::Point
                      {
                          const float across = column / 4.0f - 1;
                          const float down = row / 5.0f;
                          const float strand = column % 2 * 0.012f;
                          // The root flattens towards the sides, from 1 to 0.5, so the hair curves
                          // round the neck. It hangs from 1.7 down to 1.3 in the middle and to
                          // 1.25 at the edges.
                          return { { across * (0.086f + 0.03f * down),
                                     1.7f - 0.4f * down - 0.05f * across * across * down,
                                     -0.055f - 0.075f * std::sqrt(1 - 0.75f * across * across) -
                                         0.02f * down - strand },
                                   Darken(m_look.m_hair, 1 - 8 * strand),
                                   0.012f * down };
                      });
    }

    void AddHood()
    {
        // Wider than the hair on all sides. It has the trim colour along its edge, and reaches its
        // full depth of 0.86 from a fifth of a turn on.
        AddShell(Cloth(Stack({ "Spine5", "Head" }, 0.05f)), { 0, 1.645f, -0.012f }, { 0.122f, 0.175f, 0.15f },
                 m_look.m_cape, m_look.m_trim, 0, m_look.m_peak,
                 [](float turns) { return 0.33f + 0.53f * SmoothRamp(turns, 0.04f, 0.2f); });
    }

    void AddCape()
    {
        constexpr int Columns = 13;
        // The rows at 0.955 and 0.96 lie on either side of the limit for the trim below, for a
        // sharp hem.
        static constexpr float Downs[] = { 0,      0.04f, 0.125f, 0.25f,  0.375f, 0.5f,
                                           0.625f, 0.75f, 0.875f, 0.955f, 0.96f,  1 };
        // Between the four bones around it.
        const auto skinning = [](const Vec3& place)
        {
            const float top = GetCapePoint(0, 0).y;
            // Works back from the height to the share of the way down that GetCapePoint was given.
            // This holds because the folds below move points only in z.
            const float down = std::clamp((top - place.y) / (top - GetCapePoint(0, 1).y), 0.0f, 1.0f);
            const auto getRow = [&](int row)
            {
                Skinning result = GetCapeBone(0, row);
                // Goes across from column to column, each step blending from the result so far to
                // the next bone. Past a bone's own place its step is complete, so just the two
                // nearest columns keep a weight.
                for (int column = 1; column < CapeColumns; ++column)
                    result = result.Towards(
                        GetCapeBone(column, row),
                        SmoothRamp(place.x, GetCapePoint((column - 1.0f) / (CapeColumns - 1), down).x,
                                   GetCapePoint(float(column) / (CapeColumns - 1), down).x));
                return result;
            };
            // Stops at the last row but one, so that row + 1 is still a bone at the very bottom.
            // There the ramp below gets 1 and gives the last row everything.
            const int row = std::min<int>(down * (CapeRows - 1), CapeRows - 2);
            // The upper bone keeps full hold for the first 0.3 of the way to the next row.
            return getRow(row).Towards(getRow(row + 1), SmoothRamp(down * (CapeRows - 1) - row, 0.3f, 1));
        };
        Cloth(skinning).AddSheet(
            Columns, std::size(Downs),
            [&](int column, int row) -> Sculptor::Point
            {
                const float down = Downs[row];
                // Odd columns stand out to the back and are lighter, the others lie in the shade
                // between them. At the top there are no folds yet.
                const float fold = column % 2 * std::sqrt(down);
                return { GetCapePoint(column / (Columns - 1.0f), down) - Vec3{ 0, 0, 0.025f * fold },
                         Darken(down > 0.957f ? m_look.m_trim : m_look.m_cape, 0.85f + 0.15f * fold),
                         0.02f * down };
            });
        // The short mantle that it hangs from.
        const std::uint32_t cape = m_look.m_cape;
        // Goes stiffly with the upper spine and reaches down to 1.375, over the place where the
        // cape begins. It is open below, which the cloth material allows, as it draws both sides.
        Cloth(Rigid("Spine5"))
            .AddColumn(0,
                       { { 1.497f, 0.07f, 0.073f, cape },
                         { 1.482f, 0.17f, 0.105f, cape, -0.008f },
                         { 1.452f, 0.238f, 0.128f, cape, -0.012f },
                         { 1.392f, 0.272f, 0.148f, cape, -0.016f },
                         { 1.39f, 0.272f, 0.148f, m_look.m_trim, -0.016f },
                         { 1.375f, 0.276f, 0.152f, m_look.m_trim, -0.016f } },
                       20);
    }

    void AddWand()
    {
        const Vec3 grip = GetJoint("accesory01");
        // Runs from the grip to the tip, and the sizes below are shares of its length. The two
        // joints must not coincide, since a staff needs its direction.
        const Vec3 along = GetJoint("accesory01_end") - grip;
        const Sculptor wand = Solid(Rigid("accesory01"));
        wand.AddRod(grip - along * 0.12f, grip + along * 0.25f, 0.011f, 0.01f, 0x3A2414);
        wand.AddRod(grip + along * 0.25f, grip + along, 0.008f, 0.0045f, 0x8A5C30);
        if (m_look.m_staff > 0)
        {
            // Unlike the shares above, m_staff is a length of its own, measured back from the
            // grip. The shaft is thicker than the wand and hides it up to 0.7, so the tip still
            // shows below the glowing ball.
            const Vec3 butt = grip - along.Normalized() * m_look.m_staff;
            wand.AddRod(butt, grip + along * 0.7f, 0.016f, 0.015f, m_look.m_leather);
            wand.AddOval(butt, { 0.028f, 0.028f, 0.028f }, m_look.m_trim);
            Glow(Rigid("accesory01")).AddOval(grip + along, { 0.022f, 0.022f, 0.022f }, m_look.m_glow);
        }
    }

    static MaterialData MakeGlow()
    {
        return { .m_shaders = "unlit", .m_textures = { { "t_colour", "white" } } };
    }

    // A reference, so the look has to outlive the Tailor.
    const PersonLook& m_look;
    // Has to stand before the materials and the mesh, since members are initialised in the order
    // of their declaration and those below call it.
    MeshSetData m_set;
    // All four materials have "white" as their t_colour, because the colours of the look go in
    // with the rings and points.
    const int m_solid = m_set.AddMaterial({ .m_textures = { { "t_colour", "white" } } });
    // Sheets have no thickness and are seen from both sides, hence no culling.
    const int m_cloth = m_set.AddMaterial({ .m_shaders = "flapping",
                                            .m_textures = { { "t_colour", "white" } },
                                            .m_states = { { "r_cullMode", D3DCULL_NONE } } });
    const int m_glow = m_set.AddMaterial(MakeGlow());
    // The names of the textures must be those that AddWrinkleTextures writes.
    const int m_face = m_set.AddMaterial({ .m_shaders = "wrinkled",
                                           .m_textures = { { "t_colour", "white" },
                                                           { "t_wrinkles", "person/neck_wrinkles" },
                                                           { "t_wrinkles0", "person/face_wrinkles" },
                                                           { "t_wrinkles1", "person/smooth" } } });
    // Bound to the mesh of this set for good: a copy of a Tailor would go on adding to the mesh of
    // the first.
    MeshSetData::Mesh& m_mesh = m_set.AddMesh();
};
}

void Anatomy::AddMesh(PackWriter& pack, const std::string& name, const PersonLook& look)
{
    Tailor(look).Write(pack, name);
}
