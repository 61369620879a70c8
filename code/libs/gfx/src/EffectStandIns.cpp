// Bodies for what others call already, until the screen effects are here.
#include "gfx/GfxLUT.h"
#include "gfx/GfxMB.h"
#include "gfx/GfxSheen.h"

void GfxLUT::SetBaseLUTFromParam() {}
void GfxLUT::ClearActiveLUT() {}
void GfxLUT::SetBlendTarget(float, float) {}
void GfxSheen::Update() {}
void GfxMB::InitDeferredLists() {}
void GfxMB::TermDeferredLists() {}
void GfxMB::RecycleDeferredLists() {}
