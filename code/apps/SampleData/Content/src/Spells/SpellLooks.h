#pragma once

class PackWriter;

// The effects "spell_...", on the textures of AddEffects. Those that fly do so along their -z; those that
// strike have their -z along the surface's normal. All but fire and stone take the tint.
void AddSpellLooks(PackWriter& pack);
