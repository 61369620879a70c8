/*
 * Finds bones by name and checks that a loaded skeleton's links form a proper tree, so that code
 * walking it needs no checks.
 */
#include "AnimMgr/Skeleton.h"

#include "AnimMgr/src/Resources/PackReferences.h"

#include <cstring>

int Skeleton::FindBone(const char* name) const
{
    for (int bone = 0; bone < m_boneCount; ++bone)
        if (strncmp(m_pBones[bone].m_name, name, sizeof m_pBones[bone].m_name) == 0)
            return bone;
    return -1;
}

bool Skeleton::IsSound() const
{
    if (m_extraBoneCount < 0 || m_extraBoneCount > m_boneCount ||
        !PackReferences::IsArray(m_pBones, m_boneCount))
        return false;
    const auto hasParent = [&](int bone, int parent)
    { return bone >= 0 && bone < m_boneCount && m_pBones[bone].m_parent == parent; };
    for (int i = 0; i < m_boneCount; ++i)
    {
        const SkeletonBone& bone = m_pBones[i];
        // Parents come before their children, so one pass in index order can build on finished
        // parents. Bone 0 can only be a root.
        if (bone.m_parent < -1 || bone.m_parent >= i)
            return false;
        int children = 0;
        // The link is checked before it is used as an index. A bone has at most m_boneCount - 1
        // children, so reaching m_boneCount means that the siblings form a loop.
        for (int child = bone.m_firstChild; child != -1; child = m_pBones[child].m_nextSibling)
            if (!hasParent(child, i) || ++children == m_boneCount)
                return false;
    }
    return true;
}
