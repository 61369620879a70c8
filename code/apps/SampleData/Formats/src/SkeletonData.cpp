/*
 * Collects the bones of a skeleton and writes them as a pack resource. Add stores each bind matrix
 * relative to the model, and the rest pose is derived from it when needed. A parent has to be
 * added before its children, since GetMask and Write depend on that order.
 */
#include "SampleData/Formats/SkeletonData.h"

#include "AnimMgr/Skeleton.h"

#include <algorithm>

SkeletonData& SkeletonData::Add(const std::string& name, const std::string& parent, const Vec3& position,
                                const Quat& axes)
{
    // A parent name that is not found gives -1, which marks a root.
    Bone bone = { name, Find(parent) };
    MatrixFromQuatPos(&bone.m_bind, axes, position);
    m_bones.push_back(bone);
    return *this;
}

int SkeletonData::Find(const std::string& name) const
{
    const auto found = std::ranges::find(m_bones, name, &Bone::m_name);
    return found == m_bones.end() ? -1 : found - m_bones.begin();
}

// Multiplies by the inverse of the parent's bind matrix. Without rotation, a parent at height 1
// and a child at 1.5 give an offset of 0.5. The inverse used holds only for matrices without
// scale.
Matrix44 SkeletonData::GetRestTransform(const Bone& bone) const
{
    Matrix44 toParent = MatrixIdentity;
    if (bone.m_parent >= 0)
        MatrixInvertOrthonormal(&toParent, m_bones[bone.m_parent].m_bind);
    return bone.m_bind * toParent;
}

std::vector<BoneLocal> SkeletonData::GetRestPose() const
{
    std::vector<BoneLocal> pose(m_bones.size());
    for (std::size_t i = 0; i < pose.size(); ++i)
        QuatFromMatrix(GetRestTransform(m_bones[i]), &pose[i].m_rotation);
    return pose;
}

std::vector<float> SkeletonData::GetMask(const std::string& branch) const
{
    std::vector<float> mask;
    // One pass is enough because the parent's entry is already there. For a chain of spine, arm
    // and hand, the branch "arm" gives 0, 1, 1; an unknown branch gives zeros.
    for (const Bone& bone : m_bones)
        mask.push_back(bone.m_name == branch || (bone.m_parent >= 0 && mask[bone.m_parent] > 0));
    return mask;
}

void SkeletonData::Write(PackWriter& pack, const std::string& name) const
{
    std::vector<SkeletonBone> records(m_bones.size(), { .m_nextSibling = -1, .m_firstChild = -1 });
    // Backwards, so that each becomes the first child in its turn.
    for (int i = m_bones.size(); i-- > 0;)
    {
        const Bone& bone = m_bones[i];
        SkeletonBone& record = records[i];
        record.m_bindMatrix = bone.m_bind;
        MatrixInvertOrthonormal(&record.m_inverseBind, bone.m_bind);
        QuatFromMatrix(GetRestTransform(bone), &record.m_restRotation);
        record.m_restOffset = GetRestTransform(bone).GetTranslation();
        // copy() adds no terminator; the last byte is left as the zero it was initialised with,
        // and longer names are cut.
        bone.m_name.copy(record.m_name, sizeof record.m_name - 1);
        record.m_parent = bone.m_parent;
        record.m_renderIndex = i;
        if (bone.m_parent >= 0)
            record.m_nextSibling = std::exchange(records[bone.m_parent].m_firstChild, i);
    }
    PackPart bones = pack.AddPart("SKL/" + name);
    bones.m_data.AddCopy(records);

    DataBlock& data = pack.Add(RESTYPE_SKEL, name);
    Skeleton& skeleton = data[data.Add<Skeleton>()];
    skeleton.m_boneCount = records.size();
    skeleton.m_translationScale = m_translationScale;
    skeleton.m_extraBoneCount = m_extraBoneCount;
    data.Refer(skeleton.m_pBones, bones.m_name);
}
