// Bodies for what others call already, until the entities are here.
#include "Entity/AnimLocatorMgr.h"
#include "Entity/CrowdMgr.h"
#include "Entity/GameEffect.h"
#include "Entity/HealthVignette.h"
#include "Entity/SlowMotionControlMgr.h"

void AnimLocatorMgr::Init() {}
void AnimLocatorMgr::Term() {}

void CrowdMgr::Init() {}
void CrowdMgr::Shutdown() {}
void CrowdMgr::Update() {}

bool GameEffect::Start()
{
    return false;
}
void GameEffect::Stop(bool) {}
bool GameEffect::IsPlaying() const
{
    return false;
}
void GameEffect::SetTransform(const Matrix44&) {}
void GameEffect::ApplyScale() {}
void GameEffectDef::Init(const NamedData*) {}
void GameEffect::Init(const Matrix44&, const GameEffectDef*) {}
void GameEffect::Term() {}
void GameEffect::Recreate() {}
void GameEffect::StopSound() {}
bool GameEffect::IsRunning() const
{
    return false;
}
void GameEffect::SetMatrix(const Matrix44&) {}
void GameEffect::SetPosition(const Vec3&) {}
void GameEffect::GetPosition(Vec3*) const {}
void GameEffect::SetBlend(float) {}
void GameEffect::SetTint(std::uint32_t) {}
void GameEffect::SetBezierPath(const PfxBezierPath*) {}
void GameEffect::HandleEvent(const NameKey&) {}
void GameEffect::Drive(const Matrix44*, float, std::uint32_t, bool, const PfxBezierPath*) {}

HealthVignette* HealthVignette::GetCurrent()
{
    return nullptr;
}
void HealthVignette::UpdateScreenEffects() {}

void SlowMotionControlMgr::Init() {}
void SlowMotionControlMgr::Reset() {}
void SlowMotionControlMgr::Update() {}
