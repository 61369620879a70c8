// Bodies for what others call already, until the entities are here.
#include "Entity/AnimLocator.h"
#include "Entity/AnimLocatorMgr.h"
#include "Entity/HealthVignette.h"
#include "Entity/LUTControl.h"
#include "Entity/LogicController.h"
#include "Entity/Pickup.h"
#include "Entity/SlowMotionControl.h"
#include "Entity/SlowMotionControlMgr.h"

void AnimLocatorMgr::Init() {}
void AnimLocatorMgr::Term() {}
void LogicController::HandleEvent(const NameKey&, std::int32_t) {}
void Pickup::Launch(const Vec3&, const Vec3&) {}

HealthVignette* HealthVignette::GetCurrent()
{
    return nullptr;
}
void HealthVignette::UpdateScreenEffects() {}

void SlowMotionControlMgr::Init() {}
void SlowMotionControlMgr::Reset() {}
void SlowMotionControlMgr::Update() {}

// No level data makes these yet.
void AnimLocator::SetTransform(const Matrix44&, std::int32_t) {}
void SlowMotionControl::Activate() {}
void SlowMotionControl::Deactivate() {}
bool SlowMotionControl::IsActive() const
{
    return false;
}
void LUTControl::Activate() {}
void LUTControl::Deactivate() {}
bool LUTControl::IsActive() const
{
    return false;
}
