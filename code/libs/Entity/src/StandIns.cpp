// Bodies for what others call already, until the entities are here.
#include "Entity/AnimLocator.h"
#include "Entity/AnimLocatorMgr.h"
#include "Entity/LogicController.h"
#include "Entity/Pickup.h"

void AnimLocatorMgr::Init() {}
void AnimLocatorMgr::Term() {}
void LogicController::HandleEvent(const NameKey&, std::int32_t) {}
void Pickup::Launch(const Vec3&, const Vec3&) {}

// No level data makes these yet.
void AnimLocator::SetTransform(const Matrix44&, std::int32_t) {}
