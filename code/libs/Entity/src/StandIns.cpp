// Bodies for what others call already, until the entities are here.
#include "Entity/AnimLocatorMgr.h"
#include "Entity/CrowdMgr.h"
#include "Entity/HealthVignette.h"
#include "Entity/SlowMotionControlMgr.h"

void AnimLocatorMgr::Init() {}
void AnimLocatorMgr::Term() {}

void CrowdMgr::Init() {}
void CrowdMgr::Shutdown() {}
void CrowdMgr::Update() {}
void CrowdMgr::OnPlayerCast() {}

HealthVignette* HealthVignette::GetCurrent()
{
    return nullptr;
}
void HealthVignette::UpdateScreenEffects() {}

void SlowMotionControlMgr::Init() {}
void SlowMotionControlMgr::Reset() {}
void SlowMotionControlMgr::Update() {}
