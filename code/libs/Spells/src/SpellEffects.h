#pragma once

#include "GameDB/GameDB.h"

struct NamedData;
struct NameKey;

// The effects that spells show: instances of the "BySpell" effects of the level data, kept by handle only,
// since each may end by itself. A name that no such effect has shows nothing, and a handle of none is taken
// everywhere.
class SpellEffects
{
public:
    static void Init();
    static void Shutdown();

    static void ForgetAll();
    static void Define(const NamedData* node); // replaces one of that name

    static GDBHandle Start(const NameKey& name, const Matrix44& place);
    static void Terminate(GDBHandle* effect); // leaves no handle

    static void PlayOnce(const NameKey& name, const Matrix44& place);
    static void TerminateEnding(); // all that fade or were played once
};

// At that position, with its forward row along a direction of length 1.
Matrix44 MakeFacing(const Vec3& position, const Vec3& forward);
