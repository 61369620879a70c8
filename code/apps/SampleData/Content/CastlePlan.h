#pragma once

#include "SampleData/Content/Masonry.h"

// To take cover at: along x, around that middle.
struct LowWall
{
    Vec3 m_middle;
    float m_length;

    // Where one takes cover from whoever is farther into the castle, and from whoever comes after him; `x` is
    // the way to the side of the middle.
    constexpr Vec3 Behind(float x = 0) const { return m_middle + Vec3{ x, 0, -0.9f }; }
    constexpr Vec3 Beyond(float x = 0) const { return m_middle + Vec3{ x, 0, 0.9f }; }
};

// Where the castle's rooms and low walls lie: for whoever builds it, and whoever walks through it.
struct CastlePlan
{
    static constexpr RoomPlan Gatehouse = { "gatehouse", 0, 20, 9, 5, true, "cobbles", false };
    static constexpr RoomPlan Storeroom = { "storeroom", 20, 38, 15, 5, true, "planks" };
    static constexpr RoomPlan Corridor = { "corridor", 38, 90, 14, 6, true, "tiles" };
    static constexpr RoomPlan Ramparts = { "ramparts", 90, 130, 24, 6.5f, false, nullptr };
    static constexpr RoomPlan Court = { "court", 130, 158, 28, 6.5f, false, "cobbles" };
    static constexpr RoomPlan Keep = { "keep", 158, 170, 9, 5, true, "tiles" };
    static constexpr RoomPlan Rooms[] = { Gatehouse, Storeroom, Corridor, Ramparts, Court, Keep };

    // The first to try cover at; the second is the hero's in the first fight, the others are the soldiers'.
    static constexpr LowWall CorridorWalls[] = { { Corridor.At(0, 10), 5 },
                                                 { Corridor.At(0, 28.4f), 5 },
                                                 { Corridor.At(-3.6f, 37), 3.4f },
                                                 { Corridor.At(3.6f, 37), 3.4f } };
    // Four before the moat, and four beyond it.
    static constexpr LowWall RampartsWalls[] = {
        { Ramparts.At(-3.2f, 4.5f), 4 }, { Ramparts.At(5, 8), 4 },      { Ramparts.At(-6, 12), 4 },
        { Ramparts.At(5.5f, 13.5f), 4 }, { Ramparts.At(-2, 30.5f), 4 }, { Ramparts.At(4.5f, 29.8f), 4 },
        { Ramparts.At(-5, 34.3f), 4 },   { Ramparts.At(5, 35), 4 }
    };
    // By the entrance, two for the soldiers, and three from which the door is held.
    static constexpr LowWall CourtWalls[] = { { Court.At(-3.5f, 4), 4 }, { Court.At(-7, 10.5f), 4 },
                                              { Court.At(7, 10.5f), 4 }, { Court.At(-6, 20), 4 },
                                              { Court.At(0, 18.3f), 3 }, { Court.At(6, 20), 4 } };
};
