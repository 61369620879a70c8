// What the tracks of one frame ask of the game's characters.
#include "CeFrontEndLocal.h"

#include "AnimMgr/AnimObj.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/CeMath.h"

namespace
{
// If a request has one of these three low bits among its flags, it gets ApplyRootMotion as its
// callback.
constexpr std::uint32_t RootMotionMask = 7;

PooledList<AnimPoseOverride> s_lstAnimations;
PooledList<CeBoneRequest> s_lstBoneBindings;
PooledList<CeLookAtRequest> s_lstLookAts;

// At full weight an animation hides all those of its kind, body or face, before it.
void Chain(CeGameLink* model, const AnimPoseOverride& request)
{
    // Goes along the chain by the address of each link, so that the first request is unlinked like
    // the others. Unlinked requests stay in the pool until Clear.
    AnimPoseOverride* first = model->m_pAnimRequests;
    AnimPoseOverride** end = &first;
    while (AnimPoseOverride* const other = *end)
    {
        // Body requests have m_pAnim and face requests do not, which is how the kinds are told
        // apart. For a chain of body A and face F, a new body B at weight 1 leaves F, B; at weight
        // 0.5 it leaves A, F, B.
        if (request.m_weight == 1 && !other->m_pAnim == !request.m_pAnim)
            *end = other->m_pNext;
        else
            end = &other->m_pNext;
    }
    *end = s_lstAnimations.PushBack(request);
    (*end)->m_pModelObject = model;
    model->m_pAnimRequests = first;
}
}

void CeRequests::Init()
{
    InitFrontEndList(s_lstAnimations, "CeFrontEndMgr:AnimStackList", 32, 32);
    InitFrontEndList(s_lstBoneBindings, "CeFrontEndMgr:_AnimBindToBoneList", 96, 16);
    InitFrontEndList(s_lstLookAts, "CeFrontEndMgr:_LookAtBonePool", 16, 16);
}

void CeRequests::Shutdown()
{
    s_lstAnimations.Reset();
    s_lstBoneBindings.Reset();
    s_lstLookAts.Reset();
}

void CeRequests::Clear()
{
    // A model that was not drawn still has its chain.
    for (const AnimPoseOverride& request : s_lstAnimations)
        static_cast<CeGameLink*>(request.m_pModelObject)->m_pAnimRequests = nullptr;
    // The pool is emptied after the models have let go of their chains, which would otherwise
    // point to removed requests.
    s_lstAnimations.RemoveAll();
    s_lstBoneBindings.RemoveAll();
    s_lstLookAts.RemoveAll();
}

void CeFrontEndMgr::PostAnimStackClip(CeGameLink* model, AnimResource* anim, float weight, float phase,
                                      float secondPhase, bool loops, std::uint32_t rootMotionFlags)
{
    if (!g_frontEnd.m_inUpdate)
        return;
    // The changed pose flag is taken and cleared only when the weight is not 1. A request at full
    // weight leaves it set for a later one.
    Chain(model, { .m_pAnim = anim,
                   .m_weight = weight,
                   .m_phase = phase,
                   .m_secondPhase = secondPhase,
                   .m_loopMode = loops,
                   .m_flags = rootMotionFlags,
                   .m_rootFlag = weight != 1 && std::exchange(model->m_poseChanged, 0),
                   .m_rootRotation = model->m_rotation,
                   .m_pfnRootMotion = rootMotionFlags & RootMotionMask ? ApplyRootMotion : nullptr });
}

void CeFrontEndMgr::PostAnimStackPhase(CeGameLink* model, FacsAnimResource* anim, float weight, float phase,
                                       bool loops)
{
    // Without m_pAnim the request counts as a face animation in Chain, so it does not hide body
    // animations.
    if (g_frontEnd.m_inUpdate)
        Chain(model, { .m_pFacsAnim = anim, .m_weight = weight, .m_phase = phase, .m_loopMode = loops });
}

void CeFrontEndMgr::PostBindToBone(const CeBoneRequest& request)
{
    s_lstBoneBindings.PushBack(request);
}

void CeFrontEndMgr::PostLookAt(const CeLookAtRequest& request)
{
    s_lstLookAts.PushBack(request);
}

void CeFrontEndMgr::DrainRequests()
{
    // Both lists are handed over but not emptied, so a second call before Clear would pass on the
    // same requests again.
    if (const auto bind = g_frontEnd.m_hooks.m_pfnBindToBone)
        for (const CeBoneRequest& request : s_lstBoneBindings)
            bind(request);
    if (const auto lookAt = g_frontEnd.m_hooks.m_pfnLookAt)
        for (const CeLookAtRequest& request : s_lstLookAts)
            lookAt(request);
}

void CeFrontEndMgr::ApplyRootMotion(AnimPoseOverride* request, const Vec3& translation, const Quat& rotation)
{
    const auto apply = g_frontEnd.m_hooks.m_pfnApplyLink;
    if (!apply)
        return;
    // Chain stores the model here as a CeGameLink, which is why the cast holds.
    CeGameLink* const model = static_cast<CeGameLink*>(request->m_pModelObject);
    model->m_pAnimRequests = nullptr;
    // The translation is in the model's own space and needs the rotation from before this step. If
    // the rotation were updated first, the movement would be turned as well.
    model->m_position = CeMath::ToMatrix(*model).TransformPoint(translation);
    model->m_rotation = QuatMultiply(rotation, model->m_rotation);
    // The matrix is made after both changes, so the hook gets the new place.
    apply(model, CeFrontEndRender::LocalMatrix(model), 255);
}
