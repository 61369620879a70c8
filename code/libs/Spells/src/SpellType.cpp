/*
 * Turns a spell's name into its type, and a type into the traits a cast needs: the operations that
 * drive it, the kind of its entity, its first flags and, for some, the names of its sound and
 * visual inputs. Cast in SpellsMgr takes operations, kind and flags from here, so what is chosen
 * below decides how the live spell behaves.
 */
#include "Spells/SpellType.h"

#include "Behaviours.h"
#include "GameUtils/StaticTables.h"
#include "Spells/HitMessage.h"

SpellType SpellTypeByName(const NameKey& name)
{
    // The index in g_spellNames is the enum's value, so the two must keep the same order.
    for (int type = 0; type < SPELL_COUNT; ++type)
        if (name == g_spellNames[type])
            return static_cast<SpellType>(type);
    // Any other unknown name counts as melee, without an error.
    return name == "SnakeWhip" ? SPELL_SNAKEWHIP : SPELL_MELEE; // as the bosses' data spells it
}

SpellTraits GetSpellTraits(SpellType type)
{
    // Settled before the switch, so thrown types need no case of their own.
    if (IsThrown(type))
        return { &ThrownOps, SPELL_KIND_THROWN, 0, "ThrownPotion_SoundInput", "ThrownPotion_VisualInput" };
    switch (type)
    {
    case SPELL_TORPEX:
        return { &BoltOps, SPELL_KIND_TORPEX, 0, "SensoryInput_TorpexSound", "SensoryInput_TorpexVisual" };
    case SPELL_DISARMIS:
        return { &BoltOps, SPELL_KIND_DISARMIS, SPELL_FLAG_FORCE_REACTION };
    case SPELL_IGNIVEX:
        return { &BoltOps, SPELL_KIND_IGNIVEX };
    case SPELL_DOLORIX:
        return { &StreamOps, SPELL_KIND_DOLORIX, 0, "SensoryInput_DolorixSound",
                 "SensoryInput_DolorixVisual" };
    case SPELL_TARDIVIA:
        return { &BoltOps, SPELL_KIND_TARDIVIA, SPELL_FLAG_FORCE_REACTION, "SensoryInput_TardiviaSound",
                 "SensoryInput_TardiviaVisual" };
    case SPELL_SAXIFEX:
        return { &BoltOps, SPELL_KIND_SAXIFEX };
    case SPELL_GLIMMEN:
        return { &GlowOps, SPELL_KIND_GLIMMEN };
    case SPELL_WARDLIGHT:
        return { &StreamOps, SPELL_KIND_WARDLIGHT };
    case SPELL_AEGISCA:
        return { &ShieldOps, SPELL_KIND_AEGISCA };
    case SPELL_RESERAVO:
        return { &GlowOps, SPELL_KIND_RESERAVO };
    case SPELL_SNAKEWHIP:
        return { &BoltOps, SPELL_KIND_SNAKEWHIP };
    default:
        // No operations, which Cast takes as a reason to refuse.
        return {};
    }
}
