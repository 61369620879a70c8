/*
 * Creates, updates and frees the animation objects, which are found through their entries in
 * GameDB. Update comes first in a frame, then UpdateTransforms, then BuildSkinMatrices: cloth and
 * skinning both need the fresh pose that Update leaves, and the last of the three marks it as
 * used.
 */
#include "AnimMgr/AnimMgr.h"

#include "AnimMgr/AnimObj.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/src/AnimMemory.h"
#include "AnimMgr/src/AnimOverlay.h"
#include "Base/CommsMessageData.h"
#include "gfx/Gfx.h"

static bool s_stepKey;

// The visitor may free the object that it is given.
template<class Visit>
static void ForEachObject(Visit visit)
{
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_OBJ))
        visit(*static_cast<AnimObj*>(entry.m_pData));
}

void AnimMgr::Init()
{
    s_stepKey = false;
    AnimOverlay::Init();
    MoveTreeCtrl::InitAnimOutputStack();
    MessageHandlerTable::Register(HandleMoveTreeLiveTweak, nullptr);
    MessageHandlerTable::Register(HandleBoneMaskTweak, nullptr);
}

void AnimMgr::Shutdown()
{
    // No further update will count these objects down, so they go now, whatever is left of their
    // count.
    FreeReleased();
    MoveTreeCtrl::FreeAnimOutputStack();
}

AnimObj* AnimMgr::CreateAnimObj(const char* name)
{
    AnimObj* const object = AnimAlloc<AnimObj>("AnimMgr::AnimObj");
    char fullName[GameDB::MaxName];
    GameDB::MakeResourceName(RESTYPE_ANIMMGR_OBJ, fullName, sizeof fullName, name);
    GameDB::Add(&object->m_handle, RESTYPE_ANIMMGR_OBJ, fullName, object);
    return object;
}

void AnimMgr::Free(AnimObj* object)
{
    // The handle lies inside the object, so the entry must go before the memory does.
    GameDB::Remove(&object->m_handle);
    object->Term();
    AnimFree(object);
}

void AnimMgr::Update(std::int64_t total, std::int64_t scaledStep, std::int64_t scaledTotal)
{
    AnimOverlay::SetClock(total);
    ForEachObject(
        [=](AnimObj& object)
        {
            object.Update(total, scaledStep, scaledTotal);
            // A count of 0 means not released. An object released with a count of 2 outlives one
            // update and is freed at the end of the second.
            if (object.m_releaseCount > 0 && --object.m_releaseCount == 0)
                Free(&object);
        });
}

void AnimMgr::UpdateTransforms(std::int64_t total)
{
    ForEachObject(
        [total](AnimObj& object)
        {
            object.UpdateCloth(total);
            // Even frames write slot 0 and odd ones slot 1, so the matrix of the frame before
            // stays readable.
            object.m_renderMatrix[frameCounter & 1] = object.m_worldMatrix;
        });
}

void AnimMgr::BuildSkinMatrices()
{
    ForEachObject(
        [](AnimObj& object)
        {
            // Any other pose holds skinning matrices already, or none.
            if (object.HasFreshPose())
                object.GetAnimOutput()->BuildSkinMatrices();
            object.m_isPosed = false;
        });
}

void AnimMgr::SetStepKey(bool stepped)
{
    s_stepKey = stepped;
}

bool AnimMgr::IsStepKey()
{
    return s_stepKey;
}

void AnimMgr::ResetAllCloth()
{
    ForEachObject([](AnimObj& object) { object.ResetCloth(); });
}

void AnimMgr::FreeReleased()
{
    ForEachObject(
        [](AnimObj& object)
        {
            if (object.m_releaseCount > 0)
                Free(&object);
        });
}
