/*
 * Defines the one skeleton that all people share and answers questions about it: bone numbers,
 * joint places, skinning weights and the shape of the cape. MakeSkeleton fixes the places and the
 * order of the bones; the lookups go by name, so a joint moved there also moves the skinning that
 * follows it. AddPerson brings it together for a pack, adding the shared animations and textures
 * once, and the skeleton, mesh and wrinkles for each name.
 */
#include "SampleData/Content/src/Person/Anatomy.h"

#include "SampleData/Formats/ShaderData.h"

#include <cmath>
#include <stdexcept>

using namespace Anatomy;

namespace
{
// A limb's bone has its hinge as y, which leg IK bends it about. Its z runs down a left limb and up a right
// one, where the bodies that follow limbs expect it.
Quat GetLimbAxes(const Side& side)
{
    const Vec3 hinge = { 1, 0, 0 };
    const Vec3 along = { 0, side.m_sign, 0 };
    Matrix44 axes = MatrixIdentity;
    // The x axis is y cross z, so either sign gives a true rotation, which a quaternion can hold,
    // and not a mirrored one.
    axes.SetRow(0, hinge.Cross(along));
    axes.SetRow(1, hinge);
    axes.SetRow(2, along);
    Quat rotation;
    QuatFromMatrix(axes, &rotation);
    return rotation;
}

SkeletonData MakeSkeleton()
{
    // Parents come before their children, and the 25 bones of the body before those of the face:
    // GetBodyBoneCount relies on that order.
    SkeletonData skeleton;
    const auto add = [&](const std::string& name, const std::string& parent, const Vec3& joint,
                         const Quat& axes = QuatIdentity)
    { skeleton.Add(name, parent, Turned(joint), axes); };
    add("Root", "", { 0, 0, 0 });
    add("Hips", "Root", { 0, 0.96f, 0 });
    add("Spine", "Hips", { 0, 1.04f, 0 });
    add("Spine2", "Spine", { 0, 1.14f, 0 });
    add("Spine3", "Spine2", { 0, 1.24f, 0 });
    add("Spine4", "Spine3", { 0, 1.34f, 0 });
    add("Spine5", "Spine4", { 0, 1.42f, 0 });
    add("Neck", "Spine5", { 0, 1.49f, 0 });
    add("Head", "Neck", { 0, 1.58f, 0 });
    for (const Side& side : { Left, Right })
    {
        const Quat limb = GetLimbAxes(side);
        add(side + "Arm", "Spine5", side({ 0.19f, 1.41f, 0 }), limb);
        add(side + "ForeArm", side + "Arm", side({ 0.19f, 1.13f, 0 }), limb);
        add(side + "Hand", side + "ForeArm", side({ 0.19f, 0.87f, 0 }), limb);
        add(side + "UpLeg", "Hips", side({ 0.09f, 0.92f, 0 }), limb);
        add(side + "Leg", side + "UpLeg", side({ 0.09f, 0.5f, 0 }), limb);
        add(side + "Foot", side + "Leg", side({ 0.09f, 0.08f, 0 }));
        add(side + "ToeBase", side + "Foot", side({ 0.09f, 0.02f, 0.12f }));
    }
    add("accesory01", "RightHand", { 0.185f, 0.81f, 0.015f });
    add("accesory01_end", "accesory01", { 0.185f, 0.533f, 0.175f });

    add("FACs_joints_parent", "Head", { 0, 1.66f, 0 });
    add("Jaw", "FACs_joints_parent", { 0, 1.63f, 0 });
    for (const Side& side : { Left, Right })
    {
        add(side + "Brow", "FACs_joints_parent", side({ 0.037f, 1.695f, 0.096f }));
        add(side + "Lid", "FACs_joints_parent", side({ 0.036f, 1.668f, 0.086f }));
        add(side + "Lip", "FACs_joints_parent", side({ 0.024f, 1.597f, 0.085f }));
    }

    // Each column is a chain: its top bone hangs from Spine5, each further one from the row above.
    // The divisions map columns 0 to 3 and rows 0 to 4 onto 0 to 1.
    for (int column = 0; column < CapeColumns; ++column)
        for (int row = 0; row < CapeRows; ++row)
            add(GetCapeBone(column, row), row == 0 ? "Spine5" : GetCapeBone(column, row - 1),
                GetCapePoint(column / (CapeColumns - 1.0f), row / (CapeRows - 1.0f)));
    return skeleton;
}
}

const SkeletonData& GetPersonSkeleton()
{
    static const SkeletonData skeleton = MakeSkeleton();
    return skeleton;
}

int Anatomy::GetBone(const std::string& name)
{
    const int bone = GetPersonSkeleton().Find(name);
    if (bone < 0)
        throw std::invalid_argument("A person has no bone " + name);
    return bone;
}

Vec3 Anatomy::GetJoint(const std::string& name)
{
    // The skeleton holds turned places; the same half turn once more gives back the person's own
    // axes.
    return Turned(GetPersonSkeleton().GetBones()[GetBone(name)].m_bind.GetTranslation());
}

SkinningAt Anatomy::Stack(const std::vector<std::string>& bones, float softness)
{
    std::vector<std::pair<Skinning, float>> joints;
    for (const std::string& bone : bones)
        joints.emplace_back(bone, GetJoint(bone).y);
    // Needs at least one bone. Going up, each joint takes over from those below: with a joint at
    // 1.14 and a softness of 0.05, its bone has no share at 1.09 and all of it at 1.19. The list
    // is captured by copy, as the function outlives this call.
    return [joints, softness](const Vec3& place)
    {
        Skinning skinning = joints[0].first;
        for (const auto& [bone, height] : joints)
            if (const float share = SmoothRamp(place.y, height - softness, height + softness); share > 0)
                skinning = skinning.Towards(bone, share);
        return skinning;
    };
}

SkinningAt Anatomy::Hang(const std::vector<std::string>& bones, float softness)
{
    // The negative softness swaps the ends of the ramp, so that a share grows downwards: for a
    // joint at 0.5 and a softness of 0.05, from 0.55 to 0.45.
    return Stack(bones, -softness);
}

int Anatomy::GetBodyBoneCount()
{
    return GetBone("FACs_joints_parent");
}

std::string Anatomy::GetCapeBone(int column, int row)
{
    return "Cape" + std::to_string(column) + "_" + std::to_string(row);
}

// It hangs from the shoulders, curves round the back and widens.
Vec3 Anatomy::GetCapePoint(float across, float down)
{
    const float angle = (2 * across - 1) * 1.05f;
    const float flare = std::sqrt(down);
    return { std::sin(angle) * (0.19f + 0.15f * flare), 1.45f - 1.02f * down,
             -std::cos(angle) * (0.085f + 0.1f * flare) - 0.025f - 0.07f * flare };
}

void AddPerson(PackWriter& pack, const std::string& name, const PersonLook& look)
{
    // One name stands for the whole set: while person/idle is in the pack, the animations are not
    // written again.
    if (!pack.Has(RESTYPE_ANIM, "person/idle"))
        AddPersonAnimations(pack);
    if (!pack.Has(RESTYPE_TEXTURE, "person/smooth"))
        AddWrinkleTextures(pack);
    AddMaterialShaders(pack, { "wrinkled", "flapping" });
    GetPersonSkeleton().Write(pack, name);
    AddMesh(pack, name, look);
    AddWrinkleAnim(pack, name, { {} }, GetBone("Head"));
    if (look.m_hasCape)
        AddCapeCloth(pack, name);
}
