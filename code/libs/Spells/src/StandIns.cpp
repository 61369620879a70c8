// Bodies for what others call already, until the spells are here.
#include "Spells/AreaDamage.h"
#include "Spells/SpellCastControl.h"
#include "Spells/SpellSelect.h"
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
    // An index that a cast refuses, so no name leads to a spell.
    return -1;
}
bool SpellsMgr::GetSpellCastValues(int, SpellType, float*, float*, float*)
{
    // The three outputs stay as they were, so a caller must look at the result before reading
    // them.
    return false;
}

void SpellLoadout::Clear() {}
bool SpellLoadout::HasSpell(SpellType) const
{
    // Holds even after SetSpell or AddSpell, since neither keeps what it is given.
    return false;
}
void SpellLoadout::SetSpell(SpellType, int) {}
void SpellLoadout::SetSpellByName(SpellType, const NameKey&) {}
void SpellLoadout::AddSpell(SpellType, const NameKey&, bool) {}
void SpellLoadout::RemoveSpell(SpellType) {}
void SpellLoadout::SelectSpell(SpellType, bool) {}
void SpellLoadout::GiveAllPlayerSpells() {}

void SpellCastControl::Init(const GDBHandle&, AnimObj*, int) {}
void SpellCastControl::Shutdown() {}
bool SpellCastControl::Cast(const SpellCastRequest&)
{
    // Every request is refused, so there is nothing for Release or CancelCurrentSpell to act on.
    return false;
}
void SpellCastControl::Release() {}
void SpellCastControl::CancelCurrentSpell() {}
void SpellCastControl::Update(float, float) {}
void SpellCastControl::UpdateSpells(const SpellAim&) {}
bool SpellCastControl::IsReloading(SpellType) const
{
    // Doesn't mean that a cast would succeed, as Cast refuses regardless.
    return false;
}
float SpellCastControl::GetHeat(SpellType) const
{
    return 0;
}
float SpellCastControl::GetSpread(const SpellSlot&) const
{
    // The same as the least spread below, so a spread never appears to have grown.
    return 0;
}
float SpellCastControl::GetMinSpread(const SpellSlot&) const
{
    return 0;
}

bool SpellsMgr::AbsorbHit(const GDBHandle*, const HitMessage&)
{
    return false;
}
void SpellSelect::Update(SpellLoadout*) {}

SpellType SpellTypeByName(const NameKey&)
{
    // The same answer that the lookup by table gives for an unknown name.
    return SPELL_MELEE;
}
void ApplyAreaDamage(const AreaDamageRequest&, TargetCategory, const GDBHandle*) {}
LiveSpell* SpellsMgr::FindSpell(const GDBHandle*)
{
    // Callers have to expect null anyway, for a spell that has ended.
    return nullptr;
}
void SpellSelect::CloseRadialScreen(SpellLoadout*) {}
void SpellSelect::CloseScreen() {}
