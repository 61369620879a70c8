/*
 * Builds a crate that breaks into panels and a barrel that rolls, and places them in a level as
 * compound objects. AddCrate and AddBarrel write the render mesh and the physics compound when the
 * pack does not have the mesh yet, so later calls add just nodes. Mesh and compound share one
 * name, which AddCompound sets for both. In the crate, each panel is a mesh of its own and a group
 * of its own, built from the same centre and turn so that sight and physics agree.
 */
#include "SampleData/Content/Props.h"
#include "SampleData/Content/src/Props/Joiner.h"
#include "SampleData/Formats/CompoundData.h"

#include <cmath>

namespace
{
constexpr char Crate[] = "props/crate";
constexpr char Barrel[] = "props/barrel";
constexpr float PanelThickness = 0.1f;

// Boards in a frame with a brace, upright in the plane of x and y.
void AddPanel(Joiner& joiner, float width, float height)
{
    constexpr float Batten = 0.1f;
    // The boards fill the space within the battens and are half as thick as the frame, so they lie
    // recessed on both faces.
    const Vec3 inner = { width - 2 * Batten, height - 2 * Batten, PanelThickness / 2 };
    joiner.Block(Joiner::Planks, {}, inner);
    for (const float side : { -0.5f, 0.5f })
    {
        // With side at a half, the batten's centre lies half a batten inside the edge: for a width
        // of 1 it is at 0.45 and its outer face at 0.5.
        joiner.Block(Joiner::Timber, { side * (width - Batten), 0, 0 }, { Batten, height, PanelThickness });
        joiner.Block(Joiner::Timber, { 0, side * (height - Batten), 0 }, { inner.x, Batten, PanelThickness });
    }
    // The brace is as long as the diagonal of the boards and leans from the upright by atan2(x,
    // y), 45 degrees for a square. At 0.085 thick it stands out from the boards (0.05) but stays
    // behind the frame (0.1), which hides its ends.
    joiner.Block(Joiner::Timber, {}, { Batten * 0.8f, std::hypot(inner.x, inner.y), PanelThickness * 0.85f },
                 QuatFromAxisAngle({ 0, 0, 1 }, std::atan2(inner.x, inner.y)));
}

// All its pieces are flat: the hero cannot push what lies in his way.
void WriteCrate(PackWriter& pack)
{
    // Puts a panel's outer face flush with the crate's side: for a crate 1 m wide, the centre is
    // at 0.45 and the face at 0.5.
    constexpr float Out = (CrateSize - PanelThickness) / 2;
    constexpr float Middle = CrateSize / 2;
    constexpr float Between = CrateSize - 2 * PanelThickness;
    constexpr float Loose = Between - 0.03f; // or a wall that is shot free stays wedged
    constexpr float Kilograms = 4;
    const Quat flat = TurnAbout({ 1, 0, 0 }, 90);
    const Quat sideways = TurnAbout(WorldUp, 90);
    // Each panel that is held names one further up the list, so its holder's group is already in
    // the body when Join is called. The lid hangs on the back alone.
    const struct
    {
        const char* m_pName;
        const char* m_pHeldBy;
        Vec3 m_centre;
        Quat m_turn;
        float m_width;
        float m_height;
        float m_solidSize;
    } panels[] = {
        { "bottom", nullptr, { 0, Middle - Out, 0 }, flat, CrateSize, CrateSize, CrateSize },
        { "front", "bottom", { 0, Middle, -Out }, QuatIdentity, CrateSize - 0.01f, Between, Loose },
        { "back", "bottom", { 0, Middle, Out }, QuatIdentity, CrateSize - 0.01f, Between, Loose },
        { "left", "bottom", { -Out, Middle, 0 }, sideways, Between, Between, Loose },
        { "right", "bottom", { Out, Middle, 0 }, sideways, Between, Between, Loose },
        { "lid", "back", { 0, Middle + Out, 0 }, flat, CrateSize, CrateSize, CrateSize },
    };

    Joiner joiner(pack);
    CompoundData body("COL_Wood");
    for (const auto& panel : panels)
    {
        Matrix44 frame;
        MatrixFromQuatPos(&frame, panel.m_turn, panel.m_centre);
        AddPanel(joiner.Begin(std::string("crate_") + panel.m_pName).Place(frame), panel.m_width,
                 panel.m_height);
        // The box takes its place from the panel's centre and turn directly, while the mesh takes
        // it from the frame made of the same two. Change both together.
        body.AddGroup(panel.m_pName)
            .AddBox(panel.m_centre, { panel.m_solidSize, panel.m_solidSize, PanelThickness }, panel.m_turn)
            .Weigh(Kilograms);
        if (panel.m_pHeldBy)
            body.Join(panel.m_pName, panel.m_pHeldBy, panel.m_centre);
    }
    joiner.Write(Crate);
    body.Write(pack, Crate);
}

void WriteBarrel(PackWriter& pack)
{
    constexpr float Height = 1;
    constexpr float Belly = 0.38f;
    // The radius shrinks with the square of the distance from mid-height: 0.38 at the belly, 0.38
    // - 0.3 * 0.25 = 0.305 at either end. The hoops use proud to lie just inside or outside the
    // staves.
    const auto getRing = [](float height, float proud = 0) {
        return Joiner::Ring{ Belly - 0.3f * (height - Height / 2) * (height - Height / 2) + proud, height };
    };

    const float lid = getRing(0).m_radius - 0.03f;
    // The outline starts at the axis on the sunken lid, climbs to the rim, runs down the staves in
    // nine rings and ends on the axis under the raised floor. That is the order from the top down
    // that Turned asks for.
    std::vector<Joiner::Ring> staves = { { 0, Height - 0.04f }, { lid, Height - 0.04f }, { lid, Height } };
    for (int eighth = 8; eighth >= 0; --eighth)
        staves.push_back(getRing(Height * eighth / 8));
    staves.insert(staves.end(), { { lid, 0 }, { lid, 0.04f }, { 0, 0.04f } });
    Joiner joiner(pack);
    joiner.Begin("barrel").Turned(Joiner::Planks, staves);
    // Each hoop is 0.06 high and reaches from 0.01 within the staves to 0.01 beyond them, so no
    // gap shows at its edges.
    for (const float low : { 0.04f, 0.27f, 0.67f, 0.9f })
        joiner.Turned(Joiner::Iron, { getRing(low + 0.06f, -0.01f), getRing(low + 0.06f, 0.01f),
                                      getRing(low, 0.01f), getRing(low, -0.01f) });
    joiner.Write(Barrel);

    // A compound, since only those are heard to roll.
    CompoundData("COL_Wood")
        .AddGroup("barrel")
        .AddCylinder({ 0, Height / 2, 0 }, Belly, Height, TurnAbout({ 1, 0, 0 }, 90))
        .Weigh(4) // empty: a blast throws it
        .Write(pack, Barrel);
}

LevelData::Node& AddCompound(LevelData& level, const std::string& name, const char* mesh,
                             const Vec3& position, float degrees)
{
    return AddEntityNode(level, name, "Clutter", position, degrees)
        .Set("PhysicsObjectType", "CompoundObject")
        .SetText("NoCollapseRenderMesh", mesh)
        .SetText("PhysicsMesh", mesh);
}
}

LevelData::Node& AddCrate(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position,
                          float degrees)
{
    if (!pack.Has(RESTYPE_MESH, Crate))
        WriteCrate(pack);
    // The effect takes its name from the crate's, so crates with different names get nodes of
    // their own for it.
    const std::string effect = DefinePropEffect(pack, level, name + "Splinters", "dust", "Play_Break");
    return AddCompound(level, name, Crate, position, degrees).Set("FractureEffect", effect);
}

LevelData::Node& AddBarrel(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position)
{
    if (!pack.Has(RESTYPE_MESH, Barrel))
        WriteBarrel(pack);
    return AddCompound(level, name, Barrel, position, 0);
}
