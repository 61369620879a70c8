// Regions that only mark a place, for others to look up.
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionTypes.h"
#include "Region/src/RegionLocal.h"

namespace
{
// For scripts, which ask for it by name.
struct PlainRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:BaseRegion", REGIONS_PLAIN,
                                         SERVES_IS_INSIDE | SERVES_HAS_LEFT | SERVES_CONTAINS_POINT |
                                             SERVES_FACE_DISTANCES | SERVES_SET_TRIGGER };
};

// One that goes when a message asks it to.
struct MarkerRegion : BaseRegion
{
    void Update()
    {
        BaseRegion::Update();
        if (IsAskedToGo(*this))
            Remove();
    }
};

// The hero's cover follows its axes and its height.
struct BalconyCoverRegion : MarkerRegion
{
    static constexpr RegionType Type = { "Entity:BalconyCoverRegion", REGIONS_BALCONY_COVER };

    bool Init(const NamedData&)
    {
        SetShape("Box");
        return true;
    }
};

// The hero takes no cover in the first; soldiers none in the second.
struct NoCoverRegion : MarkerRegion
{
    static constexpr RegionType Type = { "Entity:NoCoverRegion", REGIONS_NO_COVER };
};

struct NoCoverRegionAI : MarkerRegion
{
    static constexpr RegionType Type = { "Entity:NoCoverRegionAI", REGIONS_NO_COVER_AI };
};

struct SetObjectiveRegion : MarkerRegion
{
    static constexpr RegionType Type = { "Entity:SetObjectiveRegion", REGIONS_SET_OBJECTIVE };

    NameKey m_objective;

    bool Init(const NamedData& node)
    {
        m_objective = ReadName(node, "Objective");
        return !m_objective.IsNone();
    }
};

// Where a dash over a gap may land.
struct FlitstrideToRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:FlitstrideToRegion", REGIONS_PLAIN, SERVES_SET_TRIGGER };

    void Update()
    {
        BaseRegion::Update();
        if (PlayerMgr::GetCurrentPlayer())
            PlayerFlitstride::AddFlitstrideToRegion(this);
    }
    void Term() { PlayerFlitstride::RemoveFlitstrideToRegion(this); }
};

// No dash begins in it, or crosses it.
struct NoFlitstrideRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:NoFlitstrideRegion", REGIONS_PLAIN, SERVES_SET_TRIGGER };

    void Update()
    {
        BaseRegion::Update();
        if (!PlayerMgr::GetCurrentPlayer())
            return;
        if (m_inside)
            PlayerFlitstride::Forbidden = true;
        PlayerFlitstride::AddNoFlitstrideRegion(this);
    }
    void Term() { PlayerFlitstride::RemoveNoFlitstrideRegion(this); }
};
}

bool CreateRegionByFunction(const NamedData* node, GDBHandle* out)
{
    const NameKey type = ReadName(*node, "Function", "None");
    return type != "Region" && EntityFactory::CreateByType(node, type, out); // that would never end
}

bool CreatePlainRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<PlainRegion>(node, out);
}

bool CreateBalconyCoverRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<BalconyCoverRegion>(node, out);
}

bool CreateNoCoverRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<NoCoverRegion>(node, out);
}

bool CreateNoCoverRegionAI(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<NoCoverRegionAI>(node, out);
}

bool CreateSetObjectiveRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<SetObjectiveRegion>(node, out);
}

bool CreateFlitstrideToRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<FlitstrideToRegion>(node, out);
}

bool CreateNoFlitstrideRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<NoFlitstrideRegion>(node, out);
}
