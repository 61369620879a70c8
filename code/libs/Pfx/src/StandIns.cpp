// Bodies for what others call already, until the particles are here.
#include "Pfx/Pfx.h"

void Pfx::SetFadeAmount(float) {}
void Pfx::PrepareLensFlares(std::uint64_t) {}
void Pfx::RenderLensFlares() {}
void Pfx::DebugDrawBounds() {}
