#include "SampleData/Content/src/ScreenEffects.h"

void AddReticules(PackWriter&, LevelData&) {}
void AddDamageEffects(PackWriter&, LevelData&) {}
