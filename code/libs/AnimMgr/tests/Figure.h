/*
 * Puts an animated person into a test scene and plays the entity's part for him. A Figure creates
 * the animation object, registers itself for the callback after each animation update and runs
 * m_afterAnimation from there. Tests change m_world freely, but the object and the model learn of
 * it only through Present. Joints can be read in two ways: GetJoint asks the animation for the
 * current pose, while GetDrawnJoint takes the matrices handed to the renderer, which include what
 * cloth and face have done.
 */
#pragma once

#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "Entity/EntityMgr.h"
#include "GameUtils/LegIK.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "gfx/Gfx.h"

#include <functional>

// In model space, as the last frame handed it to the renderer. Between frames only.
inline Vec3 GetDrawnJoint(const AnimObj& object, const char* name)
{
    const int bone = object.GetBoneIndex(name);
    // There are two buffers, used in turn. Between frames the counter has already moved on, so the
    // last one is that of the other parity: with frameCounter at 6, buffer 1.
    const Matrix44& skinning = object.GetAnimOutput()->m_pWorldMatrices[~frameCounter & 1][bone];
    // A skinning matrix leads from the bind pose to the current one, so the joint's bind position
    // has to go through it.
    return skinning.TransformPoint(object.GetSkeleton()->m_pBones[bone].m_bindMatrix.GetTranslation());
}

// Somebody in a scene for whom the test does what an entity would. Bind him, then Dress him.
class Figure
{
public:
    explicit Figure(const char* name, const Vec3& position = {}, float degrees = 0)
        : m_pName(name), m_pObject(AnimMgr::CreateAnimObj(name))
    {
        MatrixFromQuatPos(&m_world, QuatFromAxisAngle(WorldUp, degrees * DegreesToRadians), position);
        Present();
        // The address is kept by the entity manager, so a Figure must stay where it was made.
        m_callbacks.m_pOwner = this;
        m_callbacks.m_pfnPostAnimUpdate = [](void* owner)
        { static_cast<Figure*>(owner)->m_afterAnimation(); };
        EntityMgr::Add(&m_pObject->m_handle, &m_callbacks);
    }
    ~Figure()
    {
        // Goes first, so that no callback can reach a figure whose object is already released.
        EntityMgr::Delete(&m_pObject->m_handle);
        m_pObject->Release();
        if (m_pModel)
            m_pModel->Release();
    }
    Figure(const Figure&) = delete;

    AnimObj* operator->() const { return m_pObject; }

    Skeleton* GetSkeleton() const { return GameDB::FindData<Skeleton>(RESTYPE_SKEL, m_pName); }

    // As one of the sample's people.
    void Dress()
    {
        m_pObject->BindCloth(m_pName, nullptr);
        m_pObject->BindFacs("person/face_add");
        m_pModel = RenderMgr::CreateModel(m_pName);
        m_pModel->SetMesh(m_pName);
        m_pModel->m_pAnimObj = m_pObject;
        m_pModel->m_alwaysVisible = true;
        m_pModel->SetWrinkleAnim(m_pName);
        // The model did not exist at the earlier calls and has no transform yet.
        Present();
    }

    // Call it once a frame, after the animation update: each call adds the frame's step again. The
    // step is in the figure's own space and is turned into the world's by his matrix. His heading
    // stays as it is.
    void FollowRootMotion()
    {
        Vec3 step;
        Quat turn;
        m_pObject->GetRootMotion(&step, &turn);
        m_world.SetTranslation(GetPoseFrame(m_world).TransformPoint(step));
        Present();
    }

    void Present()
    {
        m_pObject->SetWorldMatrix(GetPoseFrame(m_world));
        if (m_pModel)
            m_pModel->SetTransform(GetPoseFrame(m_world));
    }

    // In the world. After the frame's animation update only.
    Vec3 GetJoint(const char* bone) const
    {
        Matrix44 matrix;
        m_pObject->GetBoneMatrix(&matrix, m_pObject->GetBoneIndex(bone));
        return GetPoseFrame(m_world).TransformPoint(matrix.GetTranslation());
    }

    Vec3 GetDrawnJoint(const char* bone) const { return ::GetDrawnJoint(*m_pObject, bone); }

    Matrix44 m_world;
    const char* const m_pName;
    AnimObj* const m_pObject;
    RenderMgrModel* m_pModel = nullptr;
    // Does nothing by default, since calling an empty std::function would throw.
    std::function<void()> m_afterAnimation = [] {}; // in each frame

private:
    EntityCallbacks m_callbacks = {};
};

inline void LookAt(const Vec3& from, const Vec3& at, float fieldOfView = 0.8f)
{
    RenderMgr::SetProjection(fieldOfView, 16 / 9.0f, 0.1f, 100);
    RenderMgr::SetCameraMatrix(MakeFrame((at - from).Normalized(), from));
}
