#include "BossModes.h"

namespace
{
// He does nothing by himself: a timeline or a script moves him.
class ModeBossTimeline : public BossMode
{
public:
    const char* GetName() const override { return "Timeline"; }
};
}

BossMode* BossModes::MakeTimeline()
{
    return Make<ModeBossTimeline>();
}
