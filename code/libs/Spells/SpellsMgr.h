#pragma once

#include "Spells/SpellType.h"

struct GDBHandle;
struct HitMessage;
struct NameKey;
struct NamedData;

// The tuning of all spells, and the spells that fly.
class SpellsMgr
{
public:
    static void Init(); // the last of the world managers
    static void Shutdown();

    // The three passes of a frame.
    static void Update();
    static void UpdateAfterMissions();
    static void LateUpdate();

    static void CreateBySpellEffects(); // of the location's data
    static void OnLiveEdit(NamedData* node);

    static bool AbsorbHit(const GDBHandle* owner, const HitMessage& hit); // true: his shield has taken it

    static int FindSpellData(const NameKey& name, SpellType type); // -1 when there is none
    // False, and the outputs untouched, for types without such values.
    static bool GetSpellCastValues(int descriptor, SpellType type, float* first, float* second, float* third);
};
