// Bodies for what others call already, until rays and paths are here.
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/FootstepHandler.h"

// These bodies ignore their arguments: no bed is started, and AddEmitter keeps neither the handle
// nor the record.
void AmbienceMgr::Init() {}
void AmbienceMgr::Term() {}
void AmbienceMgr::Update() {}
void AmbienceMgr::StopAll() {}
void AmbienceMgr::Resume() {}
void AmbienceMgr::SetDefaultBed(AkUniqueID) {}
void AmbienceMgr::AddEmitter(const GDBHandle*, AmbienceEmitterRecord*) {}
void AmbienceMgr::AddPathEmitter(const GDBHandle*, Path*, const NamedData&, AmbienceEmitterRecord*) {}
void AmbienceMgr::RemoveEmitter(const GDBHandle*) {}

// With these bodies AddOccludable stores nothing, so the "Occludable" setting of characters and
// emitters has no effect. Their set-up and teardown can still make the calls in any order.
void EnvMgr::Init() {}
void EnvMgr::Term() {}
void EnvMgr::Update() {}
void EnvMgr::ReadMaterialDensities(const NamedData&) {}
void EnvMgr::SetDefaultEnvironment(AkUniqueID) {}
void EnvMgr::SetMaxAttenuationDistance(float) {}
void EnvMgr::AddEmitter(const GDBHandle*, EnvironmentRecord*) {}
void EnvMgr::RemoveEmitter(const GDBHandle*) {}
void EnvMgr::AddOccludable(const GDBHandle*) {}
void EnvMgr::RemoveOccludable(const GDBHandle*) {}

void FootstepHandler::OnFootDown(void*, const char*, const char*) {}
