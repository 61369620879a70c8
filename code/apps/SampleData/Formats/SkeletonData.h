#pragma once

#include "AnimMgr/AnimOutput.h"
#include "SampleData/Formats/PackWriter.h"

#include <string>
#include <vector>

// Writes "SKL:" resources:
//
//     SkeletonData skeleton;
//     skeleton.Add("Root", "", { 0, 0, 0 }).Add("Hips", "Root", { 0, 1, 0 });
//     skeleton.Write(pack, "walker");
//
// A bone's index is also its place in a mesh's palette.
class SkeletonData
{
public:
    struct Bone
    {
        std::string m_name;
        int m_parent;
        Matrix44 m_bind; // in model space
    };

    // Position and axes are in model space. A bone without a parent must lie in the origin, unturned.
    SkeletonData& Add(const std::string& name, const std::string& parent, const Vec3& position,
                      const Quat& axes = QuatIdentity);

    const std::vector<Bone>& GetBones() const { return m_bones; }
    int Find(const std::string& name) const; // -1 when there is none
    std::vector<BoneLocal> GetRestPose() const;
    // For a layer: 1 for that bone and all below it, else 0.
    std::vector<float> GetMask(const std::string& branch) const;

    void Write(PackWriter& pack, const std::string& name) const;

    float m_translationScale = 1;
    int m_extraBoneCount = 0;

private:
    Matrix44 GetRestTransform(const Bone& bone) const; // relative to its parent

    std::vector<Bone> m_bones;
};
