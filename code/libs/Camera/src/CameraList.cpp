/*
 * Keeps the register of cameras and picks which activated one should have the view. Activations
 * are counted: the first reference puts a camera at the end of the activated list and the last
 * release takes it off. The choice goes by rank, which joins the priority of the type with that of
 * the single spline camera.
 */
#include "Camera/src/CameraList.h"

#include "Camera/SplineCamera.h"

#include <iterator>
#include <utility>

namespace
{
// Indexed by CameraType, so the rows must keep the order of that enumeration; the assert below
// checks only their number.
constexpr CameraTypeInfo Types[] = {
    { "Follow Player", 0, false, false }, { "Shot", 1, false, false },   { "Cut Scene", 5, true, false },
    { "Zoom To Entity", 3, true, false }, { "Spline", 2, false, false }, { "Wand Duel", 4, false, false },
    { "Debug", 6, false, true },          { "Orbex", 7, false, true },
};
static_assert(std::size(Types) == CAMERA_TYPE_COUNT);

// Pairs compare by the first number and then the second. A spline camera of priority 9 has { 2, 9
// } and still loses to Zoom To Entity with { 3, 0 }.
std::pair<int, int> GetRank(const CameraContext& context)
{
    const CameraInterface& camera = *context.m_pInterface;
    return { Types[camera.m_type].m_priority,
             camera.m_type == CAMERA_SPLINE ? static_cast<SplineCamera*>(camera.m_pOwner)->m_priority : 0 };
}
}

const CameraTypeInfo& GetCameraTypeInfo(CameraType type)
{
    return Types[type];
}

void CameraList::Init()
{
    m_lstAll.Init("CameraMgr:Cameras_LST", HEAP_MISSION, 16, 8);
    m_lstActivated.Init("CameraMgr:ActiveCameraList", HEAP_MISSION, 16, 8);
}

void CameraList::Reset()
{
    m_lstActivated.Reset();
    m_lstAll.Reset();
}

CameraContext* CameraList::FindByType(CameraType type)
{
    return Find([&](const CameraContext& context) { return context.m_pInterface->m_type == type; });
}

CameraContext* CameraList::FindByHandle(const GDBHandle* handle)
{
    return Find([&](const CameraContext& context) { return context.m_pHandle->m_id == handle->m_id; });
}

void CameraList::Remove(CameraContext* context)
{
    Unlist(context);
    m_lstAll.Remove(context);
}

void CameraList::AddReference(CameraContext* context)
{
    if (context->m_references++ == 0)
        m_lstActivated.PushBack(context);
}

void CameraList::ReleaseReference(CameraContext* context)
{
    if (--context->m_references == 0)
        Unlist(context);
}

CameraContext* CameraList::ChooseBest(CameraContext* current)
{
    // A current camera whose last reference is gone has no claim to stay.
    CameraContext* best = current && current->m_references > 0 ? current : nullptr;
    for (CameraContext* context : m_lstActivated)
        if (!best || GetRank(*context) > GetRank(*best))
            best = context;
    return best;
}

void CameraList::Unlist(CameraContext* context)
{
    for (CameraContext*& activated : m_lstActivated)
        if (activated == context)
            m_lstActivated.Remove(&activated);
}
