// Bodies for what others call already, until the interactions are here.
#include "InteractionMgr/InteractionMgr.h"

void InteractionMgr::Init() {}
void InteractionMgr::Shutdown() {}
void InteractionMgr::UpdatePrompt() {}
void InteractionMgr::UnfocusCurrent() {}
void InteractionMgr::Unregister(const GDBHandle*) {}
void InteractionMgr::SetHero(const Vec3&, const Vec3&, const PhysObj*, bool) {}
void InteractionMgr::Update() {}
// Without a focus there is nothing to use, so a caller that asks first has no reason to activate.
bool InteractionMgr::HasUsableFocus()
{
    return false;
}
void InteractionMgr::ActivateCurrent() {}
void InteractionMgr::Register(const GDBHandle*, Interactable*) {}
// The same answer as for an unknown name, so callers need no special case.
InteractionType InteractionMgr::ParseType(const NameKey&)
{
    return IT_NONE;
}
