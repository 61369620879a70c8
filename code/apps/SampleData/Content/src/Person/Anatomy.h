#pragma once

// What the parts of the sample person agree on. Places are in its own axes, as in PersonPose.h.

#include "SampleData/Content/Person.h"

#include <string>

namespace Anatomy
{
// Between the own axes and model space, either way.
constexpr Vec3 Turned(const Vec3& v)
{
    return { -v.x, v.y, -v.z };
}

struct Side
{
    std::string m_name;
    float m_sign; // of x

    std::string operator+(const char* bone) const { return m_name + bone; }
    Vec3 operator()(const Vec3& onTheRight) const
    {
        return { m_sign * onTheRight.x, onTheRight.y, onTheRight.z };
    }
};
const Side Left = { "Left", -1 };
const Side Right = { "Right", 1 };

int GetBone(const std::string& name); // throws for an unknown one
Vec3 GetJoint(const std::string& name);
int GetBodyBoneCount(); // those of the face follow, then those of the cape

constexpr int CapeColumns = 4;
constexpr int CapeRows = 5;
std::string GetCapeBone(int column, int row);
Vec3 GetCapePoint(float across, float down); // both from 0 to 1

// Where the head's texture lies: over its front, from these places at its edges.
constexpr float FaceHalfWidth = 0.1f;
constexpr float FaceTop = 1.79f;
constexpr float FaceBottom = 1.47f;

void AddMesh(PackWriter& pack, const std::string& name, const PersonLook& look);
void AddCapeCloth(PackWriter& pack, const std::string& name);
void AddFaceAnimations(PackWriter& pack, const AnimStream& stream);
void AddWrinkleTextures(PackWriter& pack); // "person/face_wrinkles", "person/neck_wrinkles", "person/smooth"
}
