/*
 * Declares the makers that turn a node of level data into a region and hand back its handle. All
 * share one signature, node in, handle out and a bool for the result, so the code that builds
 * entities can choose among them without seeing a region's record.
 */
#pragma once

// Forward declarations are enough, as only pointers to the two types occur here. Code that looks
// into a node or a handle has to include their headers itself.
struct GDBHandle;
struct NamedData;

// For the entity factory: the types of regions whose records are nobody else's business. Each is described
// at its record, in src/Types.

bool CreateRegionByFunction(const NamedData* node, GDBHandle* out); // of the type that "Function" names
bool CreatePlainRegion(const NamedData* node, GDBHandle* out);
bool CreateBalconyCoverRegion(const NamedData* node, GDBHandle* out);
bool CreateNoCoverRegion(const NamedData* node, GDBHandle* out);
bool CreateNoCoverRegionAI(const NamedData* node, GDBHandle* out);
bool CreateFlitstrideToRegion(const NamedData* node, GDBHandle* out);
bool CreateNoFlitstrideRegion(const NamedData* node, GDBHandle* out);

bool CreateCreationRegion(const NamedData* node, GDBHandle* out);
bool CreateCreationListRegion(const NamedData* node, GDBHandle* out);
bool CreateKillObjectsRegion(const NamedData* node, GDBHandle* out);

bool CreateGameEventRegion(const NamedData* node, GDBHandle* out);
bool CreateTargetableRegion(const NamedData* node, GDBHandle* out);
bool CreateObjectiveTextRegion(const NamedData* node, GDBHandle* out);
bool CreateSetObjectiveRegion(const NamedData* node, GDBHandle* out);
bool CreateNPCGotoRegion(const NamedData* node, GDBHandle* out);
bool CreateAnimPhysObjControlRegion(const NamedData* node, GDBHandle* out);

bool CreateAudioTriggerRegion(const NamedData* node, GDBHandle* out);
bool CreatePlayMovieRegion(const NamedData* node, GDBHandle* out);
bool CreateGameEffectTriggerRegion(const NamedData* node, GDBHandle* out);
bool CreateLUTRegion(const NamedData* node, GDBHandle* out);
bool CreateSwitchRenderInfoRegion(const NamedData* node, GDBHandle* out);
