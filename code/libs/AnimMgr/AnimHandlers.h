#pragma once

#include "GameDB/GameDB.h"

// The load and unload callbacks of the animation resources: each prepares the record in its pack and enters
// it into the database, or takes it out again. On the thread that loads the pack.
namespace AnimHandlers
{
void OnAnimLoad(GDBResType type, const char* name, void* data, int heap);
void OnAnimUnload(GDBResType type, const char* name, void* data, int heap);
void OnSkeletonLoad(GDBResType type, const char* name, void* data, int heap);
void OnSkeletonUnload(GDBResType type, const char* name, void* data, int heap);
void OnMoveTreeLoad(GDBResType type, const char* name, void* data, int heap);
void OnMoveTreeUnload(GDBResType type, const char* name, void* data, int heap);
void OnAnimLayersLoad(GDBResType type, const char* name, void* data, int heap);
void OnAnimLayersUnload(GDBResType type, const char* name, void* data, int heap);
void OnAnimInfoLoad(GDBResType type, const char* name, void* data, int heap);
void OnAnimInfoUnload(GDBResType type, const char* name, void* data, int heap);
void OnClothLoad(GDBResType type, const char* name, void* data, int heap);
void OnClothUnload(GDBResType type, const char* name, void* data, int heap);
void OnWrinkleAnimLoad(GDBResType type, const char* name, void* data, int heap);
void OnWrinkleAnimUnload(GDBResType type, const char* name, void* data, int heap);
void OnFacsAnimLoad(GDBResType type, const char* name, void* data, int heap);
void OnFacsAnimUnload(GDBResType type, const char* name, void* data, int heap);
}
