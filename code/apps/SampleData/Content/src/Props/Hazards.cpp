/*
 * Builds two hazards, a brazier and a floating turret, and places them in a level. Each is split
 * in two: a solid, fixed part standing at the given position, and an entity raised above it by the
 * hazard's height, which carries the behaviour. The meshes are turned profiles with iron parts
 * repeated around the vertical; they are written to a pack once, and later calls only add nodes
 * and effects.
 */
#include "SampleData/Content/Props.h"
#include "SampleData/Content/src/Props/Joiner.h"

namespace
{
constexpr char Bowl[] = "props/brazier";
constexpr char Pillar[] = "props/turret_pillar";
constexpr char Orb[] = "props/turret";

// So many alike, around the vertical.
template<class Add>
void AddAround(Joiner& joiner, int count, Add add)
{
    // Three copies are placed at 0, 120 and 240 degrees. The frame stays set on the joiner, so it
    // has to be put back at the end, or whatever is added later would be turned as well.
    for (int i = 0; i < count; ++i)
    {
        Matrix44 frame;
        MatrixRotationY(&frame, 360.0f * i / count * DegreesToRadians);
        joiner.Place(frame);
        add();
    }
    joiner.Place(MatrixIdentity);
}

void WriteBowl(PackWriter& pack)
{
    // The entity sits at BrazierHeight, so the rim lies 0.15 below it and the top of the embers
    // 0.11.
    constexpr float Rim = BrazierHeight - 0.15f;
    Joiner joiner(pack);
    // Each pair is a radius and a height. The embers end at 0.38 and Rim - 0.04, exactly where the
    // iron begins, so no gap shows between them.
    joiner.Begin()
        .Turned(Joiner::Embers, { { 0, Rim + 0.04f }, { 0.2f, Rim + 0.02f }, { 0.38f, Rim - 0.04f } }, 12)
        .Turned(Joiner::Iron,
                { { 0.38f, Rim - 0.04f },
                  { 0.4f, Rim },
                  { 0.46f, Rim },
                  { 0.46f, Rim - 0.04f },
                  { 0.4f, Rim - 0.07f },
                  { 0.3f, Rim - 0.22f },
                  { 0.12f, Rim - 0.31f },
                  { 0, Rim - 0.32f } },
                12)
        .Turned(Joiner::Iron, { { 0, 0.5f }, { 0.26f, 0.5f }, { 0.26f, 0.46f }, { 0, 0.46f } }, 12)
        .Turned(Joiner::Stone, { { 0, 0.12f }, { 0.48f, 0.12f }, { 0.55f, 0 } }, 12);
    AddAround(joiner, 3,
              [&] {
                  joiner.Block(Joiner::Iron, { 0, 0.5f, 0.27f }, { 0.06f, 0.86f, 0.05f },
                               TurnAbout({ 1, 0, 0 }, -12));
              });
    joiner.WriteSolid(Bowl, "COL_Metal");
}

// The orb floats: its shots must clear the pillar.
void WriteTurret(PackWriter& pack)
{
    Joiner pillar(pack);
    pillar.Begin().Turned(Joiner::Stone,
                          { { 0, 1.45f },
                            { 0.34f, 1.45f },
                            { 0.34f, 1.33f },
                            { 0.2f, 1.2f },
                            { 0.27f, 0.35f },
                            { 0.42f, 0.22f },
                            { 0.42f, 0 } },
                          8);
    pillar.WriteSolid(Pillar, "COL_Stone");

    // Modelled around its own origin, from -0.36 to 0.36, because the entity carries it at
    // TurretHeight. Unlike the pillar it is written without collision.
    Joiner orb(pack);
    orb.Begin().Turned(Joiner::Gem, { { 0, 0.36f }, { 0.19f, 0.1f }, { 0.19f, -0.1f }, { 0, -0.36f } }, 6);
    AddAround(orb, 4,
              [&]
              {
                  orb.Block(Joiner::Iron, { 0, -0.45f, 0.29f }, { 0.07f, 0.46f, 0.04f },
                            TurnAbout({ 1, 0, 0 }, 22));
                  orb.Block(Joiner::Iron, { 0, -0.08f, 0.33f }, { 0.05f, 0.36f, 0.035f },
                            TurnAbout({ 1, 0, 0 }, -15));
              });
    orb.Write(Orb);
}
}

LevelData::Node& AddBrazier(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position)
{
    // One mesh serves every brazier in the pack, but the effects below are made for each one.
    if (!pack.Has(RESTYPE_MESH, Bowl))
        WriteBowl(pack);
    AddSolidNode(level, name + "Bowl", Bowl, position);
    // The names of the effects derive from the brazier's, so that name must be unique in the
    // level. They are defined first because the entity needs what DefinePropEffect returns.
    const std::string flame = DefinePropEffect(pack, level, name + "Flame", "bonfire", "Play_Fire", false);
    const std::string smoke = DefinePropEffect(pack, level, name + "Smoke", "smoke", "", false);
    const std::string blast = DefinePropEffect(pack, level, name + "Blast", "blast", "Play_Explosion");
    return AddEntityNode(level, name, "ExplodingBrazier", position + WorldUp * BrazierHeight)
        .Set("FlameEffect", flame)
        .Set("BurntOutEffect", smoke)
        .Set("ExplodeEffect", blast)
        .Set("CollisionRadius", 0.5f)
        .Set("CoreDamage", 40.0f)
        .Set("BurstRadius", 4.0f)
        .Set("RechargeTime", 8.0f);
}

LevelData::Node& AddTurret(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position,
                           const std::string& target, const char* spell)
{
    // The orb stands for the pillar too, as WriteTurret writes both.
    if (!pack.Has(RESTYPE_MESH, Orb))
        WriteTurret(pack);
    AddSolidNode(level, name + "Pillar", Pillar, position);
    // The orb is drawn by the entity itself through RenderMesh, so only the pillar needs a node of
    // its own.
    return AddEntityNode(level, name, "Turret", position + WorldUp * TurretHeight)
        .SetText("RenderMesh", Orb)
        .Set("Target", target)
        .Set("ScriptedSpell", spell)
        .Set("StartEnabled", true)
        .Set("NumberOfShots", -1)
        .Set("ShotRepeatTime", 2.0f)
        .Set("StartShotsToHit", 2)
        .Set("CoverShotsToHit", 1)
        .Set("ShotHorizontalRange", 0.2f)
        .Set("ShotHeightRange", 0.2f);
}
