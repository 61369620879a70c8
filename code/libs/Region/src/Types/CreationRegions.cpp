// Regions that fill a location only where the hero is about to look.
#include "Base/Log.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "Region/RegionTypes.h"
#include "Region/src/RegionLocal.h"

namespace
{
// Makes the entities whose "Creation" is "InRegion" and that name it.
struct CreationRegion : BaseRegion
{
    // This name is tied to REGIONS_CREATION, while the two regions below use types of their own.
    static constexpr RegionType Type = { "Entity:CreationRegion", REGIONS_CREATION };
    static constexpr int MaxNodes = 64;

    // While this is false, Update skips BaseRegion::Update, so no new entry is noticed, but a
    // request to go is still honoured.
    bool m_enabled = false;
    int m_nodeCount = 0;
    // These point at named data that the region does not free. The data must outlive the region,
    // since each entry and the final kill read it again.
    const NamedData* m_nodes[MaxNodes] = {};

    // The link is stored on the entities, so the region searches all active named data for items
    // equal to its own name. The search runs once, so data that becomes active later is not picked
    // up.
    bool Init(const NamedData& node)
    {
        m_enabled = ReadStartEnabled(node);
        for (const NamedData* const other : LevelMgr::GetActiveNamedData())
            if (other->StringEquals("Creation", "InRegion"))
                for (int i = 0, count = CountItems(*other, "CreationRegion"); i < count; ++i)
                    if (ReadItem(*other, "CreationRegion", i) == m_name)
                        AddNode(other);
        return true;
    }

    void AddNode(const NamedData* node)
    {
        // The test comes before the write: 64 nodes fill slots 0 to 63, and a 65th ends up here
        // instead of past the array.
        if (m_nodeCount == MaxNodes)
            FATAL("Can't create more than %d in the region called %s", MaxNodes, m_name.GetText());
        m_nodes[m_nodeCount++] = node;
    }

    void Update()
    {
        const std::span nodes(m_nodes, m_nodeCount);
        if (m_enabled)
            BaseRegion::Update();
        // An entity that is still there is skipped, so coming back makes only those that are gone.
        if (m_entered)
            for (const NamedData* const node : nodes)
                if (!FindEntity(node->GetText("Name")))
                    EntityFactory::Create(node, nullptr);
        // The nodes must be killed before Remove, while the region still holds their names.
        if (!IsAskedToGo(*this))
            return;
        for (const NamedData* const node : nodes)
            KillEntity(false, ReadName(*node, "Name"));
        Remove();
    }
};

// Makes the entities of one creation list.
struct CreationListRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:CreationListRegion", REGIONS_CREATION_LIST };

    bool m_enabled = false;
    // Without this the list's entities stay when the hero leaves.
    bool m_killOnExit = false;
    NameKey m_list;

    bool Init(const NamedData& node)
    {
        m_enabled = ReadStartEnabled(node);
        m_killOnExit = node.GetBool("KillOnExit");
        m_list = ReadName(node, "EntityList");
        return true;
    }

    // A request to go removes only the region. Unlike CreationRegion, it does not kill what the
    // region made.
    void Update()
    {
        if (m_enabled)
            BaseRegion::Update();
        if (m_entered)
            CreateEntityList(m_list);
        else if (m_left && m_killOnExit)
            KillEntityList(false, m_list);
        if (IsAskedToGo(*this))
            Remove();
    }
};

struct KillObjectsRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:KillObjectsRegion", REGIONS_KILL_OBJECTS };
    static constexpr int MaxEntries = 32;

    enum class KillKind
    {
        Entity,
        CreationList,
        SpawnerMembers, // nothing is done about them
    };
    // One row, put together from three item lists of the node that share an index.
    struct KillEntry
    {
        KillKind m_kind = KillKind::Entity;
        NameKey m_target;
        bool m_letExit = false;
    };

    int m_entryCount = 0;
    KillEntry m_entries[MaxEntries];

    // Text other than the two known names counts as Entity.
    static KillKind ParseKind(const NameKey& name)
    {
        if (name == "CreationList")
            return KillKind::CreationList;
        return name == "SpawnerMembers" ? KillKind::SpawnerMembers : KillKind::Entity;
    }

    bool Init(const NamedData& node)
    {
        // "ObjectType" sets the number of rows, so the other two lists must keep the same order
        // and length.
        m_entryCount = CountItems(node, "ObjectType");
        // Checked before the loop fills the fixed array: 32 rows fit, 33 do not.
        if (m_entryCount > MaxEntries)
            FATAL("Can't kill more than %d in the region called %s", MaxEntries, m_name.GetText());
        for (int i = 0; i < m_entryCount; ++i)
            m_entries[i] = { ParseKind(ReadItem(node, "ObjectType", i)), ReadItem(node, "ObjectToKill", i),
                             ReadItem(node, "Disflitstride", i) == "TRUE" };
        return true;
    }

    // It finishes its list even when it is on it.
    void Update()
    {
        // There is no enabled flag here, so entry is tested at each update.
        BaseRegion::Update();
        if (!m_entered)
            return;
        // The whole list runs again at each entry, since rows are not marked as done.
        for (const KillEntry& entry : std::span(m_entries, m_entryCount))
            if (entry.m_kind == KillKind::Entity)
                KillEntity(entry.m_letExit, entry.m_target);
            else if (entry.m_kind == KillKind::CreationList)
                KillEntityList(entry.m_letExit, entry.m_target);
    }
};
}

bool CreateCreationRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<CreationRegion>(node, out);
}

bool CreateCreationListRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<CreationListRegion>(node, out);
}

bool CreateKillObjectsRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<KillObjectsRegion>(node, out);
}
