// Bodies for what others call already, until the costumes are here.
#include "WardrobeMgr/WardrobeMgr.h"

void WardrobeMgr::Init() {}
void WardrobeMgr::Shutdown() {}
void WardrobeMgr::LoadLevelCostumes() {}
