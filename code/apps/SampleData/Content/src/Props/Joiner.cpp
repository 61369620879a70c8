/*
 * Gathers boxes and turned shapes into one mesh set and writes it to the pack under a name, with a
 * collision mesh if wanted. Begin has to come before Block, Turned and SetBone, which work on the
 * mesh it points m_pMesh to. The frame from Place holds for later pieces, across Begin too, until
 * it is set again. Painted textures go to the pack as soon as a material is first used, the meshes
 * only at Write. The free functions at the end add level nodes that refer to such meshes and
 * effects by name.
 */
#include "SampleData/Content/src/Props/Joiner.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/Picture.h"

namespace
{
struct Paint
{
    const char* m_pName;
    Vec3 m_dark;
    Vec3 m_light;
    int m_grain; // texels along which the colour stays alike
    const char* m_pSpecular;
};

// By Joiner::Stuff, after the planks.
constexpr Paint Paints[] = {
    { "props/timber", { 78, 50, 26 }, { 104, 70, 38 }, 16, "dull" },
    { "props/iron", { 38, 38, 42 }, { 54, 54, 60 }, 1, "dull" },
    { "props/stone", { 118, 112, 100 }, { 150, 143, 128 }, 1, "dull" },
    { "props/embers", { 30, 12, 8 }, { 255, 96, 16 }, 1, "dull" },
    { "props/gem", { 20, 150, 70 }, { 40, 190, 100 }, 64, "polished" },
};

MaterialData MakePaint(PackWriter& pack, const Paint& paint)
{
    const auto getTexel = [&](int x, int y)
    {
        // The whole-number division gives neighbouring rows the same noise: with a grain of 16,
        // rows 0 to 15 all ask for row 0, so the 64 rows hold 4 bands. A grain of 0 would divide
        // by zero.
        const Vec3 colour = paint.m_dark + (paint.m_light - paint.m_dark) * GetNoise(x, y / paint.m_grain);
        // Each part fills one byte below the opaque alpha, so the colours in Paints must stay
        // within 0 to 255 or they spill into the next byte.
        return 0xFF000000 | static_cast<int>(colour.x) << 16 | static_cast<int>(colour.y) << 8 |
               static_cast<int>(colour.z);
    };
    if (!pack.Has(RESTYPE_TEXTURE, paint.m_pName))
        AddTexture(pack, paint.m_pName, Picture(64, 64, getTexel));
    MaterialData material = MakeMaterial("metal"); // which has no relief
    material.m_textures["t_colour"] = paint.m_pName;
    material.m_textures["t_specular"] = paint.m_pSpecular;
    return material;
}
}

Joiner::Joiner(PackWriter& pack) : m_pack(pack) {}

int Joiner::GetMaterial(Stuff stuff)
{
    // Paints has no row for Planks, hence the offset: Stone is 3 and Timber 1, which gives row 2.
    // A new Stuff needs its row at the matching place.
    if (!m_materials.contains(stuff))
        m_materials[stuff] = m_set.AddMaterial(stuff == Planks ? MakeMaterial("planks")
                                                               : MakePaint(m_pack, Paints[stuff - Timber]));
    return m_materials[stuff];
}

Joiner& Joiner::Begin(const std::string& mesh)
{
    m_pMesh = &m_set.AddMesh(GFX_MESH_OPAQUE, mesh);
    return *this;
}

Joiner& Joiner::Block(Stuff stuff, const Vec3& centre, const Vec3& size, const Quat& turn)
{
    Matrix44 frame;
    MatrixFromQuatPos(&frame, turn, centre);
    // The piece's own frame stands before that of Place, so centre and turn count within the
    // placed frame.
    m_pMesh->AddBox({}, size, GetMaterial(stuff), frame * m_frame);
    return *this;
}

Joiner& Joiner::Turned(Stuff stuff, const std::vector<Ring>& outline, int sides, const Vec3& at)
{
    m_pMesh->AddTurned(at, outline, sides, GetMaterial(stuff), m_frame);
    return *this;
}

Joiner& Joiner::SetBone(int bone)
{
    m_pMesh->SetBone(bone);
    return *this;
}

Joiner& Joiner::Place(const Matrix44& frame)
{
    m_frame = frame;
    return *this;
}

void Joiner::Write(const std::string& name)
{
    m_set.Write(m_pack, name);
}

void Joiner::WriteSolid(const std::string& name, const char* material)
{
    Write(name);
    CollisionMeshData().AddMeshSet(m_set, { material }).Write(m_pack, name);
}

Quat TurnAbout(const Vec3& axis, float degrees)
{
    return QuatFromAxisAngle(axis, degrees * DegreesToRadians);
}

LevelData::Node& AddEntityNode(LevelData& level, const std::string& name, const char* type,
                               const Vec3& position, float degrees)
{
    return level.Add(name).Set("EntityType", type).Set("Creation", "Immediate").SetPlace(position, degrees);
}

void AddSolidNode(LevelData& level, const std::string& name, const std::string& mesh, const Vec3& position)
{
    AddEntityNode(level, name, "Terrain", position)
        .SetText("RenderMesh", mesh)
        .SetText("CollisionMesh", mesh);
}

std::string DefinePropEffect(PackWriter& pack, LevelData& level, const std::string& name, const char* effect,
                             const char* sound, bool playsOnce)
{
    AddEffects(pack);
    DefineEffect(level, name, effect, playsOnce).Set("DefaultState", "On").Set("AudioStartEvent", sound);
    return name;
}
