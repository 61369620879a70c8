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
    static constexpr float FadeTime = 0.5f;

    static void Init();
    static void Shutdown();
    static void Update(float seconds);

    static void ForgetAll();
    static void Define(const NamedData* node); // replaces one of that name

    static GDBHandle Start(const NameKey& name, const Matrix44& place);
    static void Place(const GDBHandle& effect, const Matrix44& place);
    // These two leave no handle. A stopped effect has FadeTime for its last particles.
    static void Stop(GDBHandle* effect);
    static void Terminate(GDBHandle* effect);

    static void PlayOnce(const NameKey& name, const Matrix44& place);
    static void TerminateLingering(); // all that were stopped or played once
};

// At that position, with its forward row along a direction of length 1.
Matrix44 MakeFacing(const Vec3& position, const Vec3& forward);
