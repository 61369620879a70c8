#pragma once

// What the parts of the sample person agree on. Places are in its own axes, as in PersonPose.h.

#include "SampleData/Content/Person.h"
#include "SampleData/Content/src/Sculptor.h"

#include <string>

namespace Anatomy
{
int GetBone(const std::string& name); // throws for an unknown one
Vec3 GetJoint(const std::string& name);
// Skinning for bones that stand on each other, the lowest first; they melt into each other so far from their
// joints.
SkinningAt Stack(const std::vector<std::string>& bones, float softness);
// The same for those that hang from each other, the highest first.
SkinningAt Hang(const std::vector<std::string>& bones, float softness);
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
