/*
 * Has the shared duel mode play Sevrine, by the villain and the name it gives the base.
 */
#include "BossModes.h"
#include "ModeSevrineGorvathShared.h"

namespace
{
class ModeSevrine : public ModeSevrineGorvathShared
{
public:
    ModeSevrine() : ModeSevrineGorvathShared(SEVRINE) {}
    const char* GetName() const override { return "Sevrine"; }
};
}

BossMode* BossModes::MakeSevrine()
{
    return Make<ModeSevrine>();
}
