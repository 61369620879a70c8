#pragma once

#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct NamedData;

// A place that a movie moves. It has no part in the entities' passes.
struct AnimLocator
{
    static constexpr int Kind = KIND_ANIM_LOCATOR;

    GDBHandle m_handle;
    std::int32_t m_trackValue; // of the track that moved it last
    Matrix44 m_worldMatrix;

    static bool Create(const NamedData* node, GDBHandle* out);

    void SetTransform(const Matrix44& matrix, std::int32_t trackValue); // turned half round
};
