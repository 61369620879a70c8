#pragma once

#include "Base/Math.h"

struct GDBHandle;
struct NamedData;
struct PhysObjDyn;

// The body that a node's "PhysicsObjectType" describes, with its mass, not yet placed; the caller destroys
// it. `centreOffset` gets where its centre lies in the unscaled model. Null for an unknown type or missing
// data.
PhysObjDyn* CreatePhysicsObjectFromData(const NamedData& node, const char* name, const GDBHandle& owner,
                                        Vec3* centreOffset);
