// Bodies for what others call already, until the spells are here.
#include "Spells/SpellsMgr.h"

void SpellsMgr::Init() {}
void SpellsMgr::Shutdown() {}
void SpellsMgr::Update() {}
void SpellsMgr::UpdateAfterMissions() {}
void SpellsMgr::LateUpdate() {}
void SpellsMgr::CreateBySpellEffects() {}
void SpellsMgr::OnLiveEdit(NamedData*) {}
int SpellsMgr::FindSpellData(const NameKey&, SpellType)
{
    return -1;
}
bool SpellsMgr::GetSpellCastValues(int, SpellType, float*, float*, float*)
{
    return false;
}
