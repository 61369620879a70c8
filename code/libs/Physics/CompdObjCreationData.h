#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "Physics/CollisionTypes.h"

#include <cstddef>
#include <cstdint>
#include <span>

// A "COMPDOBJCD:" resource. It is only read: each compound is built from it. Offsets count from the start of
// the CompdObjCreationData; positions are in the frame of the model.

struct CompdObjPartData
{
    PrimShape m_shape;
    float m_dimensions[3];
    Vec3 m_position;
    Quat m_orientation;
    float m_mass;
    char m_material[32]; // empty: none
};
static_assert(sizeof(CompdObjPartData) == 80);

struct CompdObjGroupData
{
    static constexpr int NameSize = 64;

    std::uint32_t m_partsOffset;
    std::uint32_t m_partCount;
    std::uint32_t m_fixed;
    char m_name[NameSize];
};
static_assert(sizeof(CompdObjGroupData) == 76);

struct CompdObjJointData
{
    static constexpr std::uint32_t FracturePoint = 0; // any other kind is a constraint, of the first group

    std::uint32_t m_unused0;
    Vec3 m_position;
    std::uint32_t m_kind;
    std::uint32_t m_groupOffsets[2];
    std::uint32_t m_unused1[2];
};
static_assert(sizeof(CompdObjJointData) == 36);

struct CompdObjCreationData
{
    std::uint32_t m_size; // with all that follows
    std::uint32_t m_groupsOffset;
    std::uint32_t m_groupCount;
    std::uint32_t m_fracturePointsOffset;
    std::uint32_t m_fracturePointCount;
    std::uint32_t m_constraintsOffset;
    std::uint32_t m_constraintCount;
    std::uint8_t m_unused[0x2FC];
    GDBHandle m_handle;

    template<class Record>
    std::span<const Record> GetArray(std::uint32_t offset, std::uint32_t count) const
    {
        return { reinterpret_cast<const Record*>(reinterpret_cast<const char*>(this) + offset), count };
    }
};
static_assert(offsetof(CompdObjCreationData, m_handle) == 0x318);
