/*
 * Exercises the resource database through its public calls: adding and finding by name, types from
 * name prefixes, termination, the release of pools and the cost of lookups. Add fills a handle,
 * and the later calls go through that handle. The termination tests register Owner objects as the
 * resource's data, so that a callback, which receives only this pointer, can count its calls and
 * remove its own resource.
 */
#include "tests/support/DataTest.h"
#include "tests/support/TestSupport.h"

#include <string>

using GameDBTest = DataTest;

TEST_F(GameDBTest, FindsWhatIsRegistered)
{
    int first = 1;
    int second = 2;
    GDBHandle a, b, found;
    GameDB::Add(&a, RESTYPE_MESH, "MSH:door", &first);
    EXPECT_TRUE(GameDB::Find("MSH:door", &found));
    EXPECT_EQ(found.m_id, a.m_id);

    // The later one of a name is found, until either goes; the other stays reachable by its handle.
    GameDB::Add(&b, RESTYPE_MESH, "MSH:door", &second, 7);
    // The type with the bare name must lead to the same resource as the full "MSH:door".
    EXPECT_TRUE(GameDB::Find(RESTYPE_MESH, "door", &found));
    GDBResType type = RESTYPE_NONE;
    int subtype = 0;
    EXPECT_EQ(GameDB::GetData(&found, &type, &subtype), &second);
    EXPECT_EQ(type, RESTYPE_MESH);
    EXPECT_EQ(subtype, 7);
    EXPECT_STREQ(GameDB::GetName(&b), "MSH:door");
    GameDB::Remove(&a);
    EXPECT_FALSE(GameDB::Find("MSH:door", &found));
    // `found` still held the second door's handle, so this shows that a failed Find clears its
    // output.
    EXPECT_TRUE(found.IsNone());
    EXPECT_EQ(GameDB::GetData(&b), &second);

    // An id is never used again, though the entry is.
    GDBHandle c;
    GameDB::Add(&c, RESTYPE_MESH, "MSH:gate", &first);
    // The first handle still points at this entry, which now belongs to the gate. Only the
    // differing id makes the two calls below return null instead of the gate's data.
    EXPECT_EQ(GameDB::GetEntry(&c), a.m_pEntry);
    EXPECT_EQ(GameDB::GetData(&a), nullptr);
    EXPECT_EQ(GameDB::GetName(&a), nullptr);

    // Names that no resource was ever added under, and names that are too long, are not found.
    GameDB::GetNameId("MSH:mentioned");
    EXPECT_FALSE(GameDB::Find("MSH:mentioned", &found));
    EXPECT_FALSE(GameDB::Find(RESTYPE_MESH, std::string(300, 'x').c_str(), &found));
}

TEST_F(GameDBTest, KnowsTypesByPrefix)
{
    // The pairs lie close together on purpose: "NAVG:" must not be taken for "NAV:", "MSH" without
    // its colon has no type, and "COVER:" has one though no name follows.
    const struct
    {
        const char* name;
        int type;
    } cases[] = {
        { "NAVG:a", RESTYPE_NAVMESHGRID },
        { "NAV:a", RESTYPE_NAVMESH },
        { "SENSORINPUT_VIS1", 18 },
        { "COVER:", RESTYPE_COVER },
        { "MSH", RESTYPE_NONE },
        { "", RESTYPE_NONE },
        { "HAL9000:x", 41 },
        { "EFFECTDEF:", 34 },
    };
    for (const auto& c : cases)
        EXPECT_EQ(GameDB::GetResTypeOfName(c.name), c.type) << c.name;
}

namespace
{
struct Owner
{
    GDBHandle m_handle;
    int m_terminated = 0;
    GDBHandle m_successor;
};

void CountOnly(void* data)
{
    ++static_cast<Owner*>(data)->m_terminated;
}

// Frees its entry and fills it again while Terminate is still at work on it, which is the case
// that TerminatesOnce needs.
void RemoveAndAddAnother(void* data)
{
    Owner& owner = *static_cast<Owner*>(data);
    ++owner.m_terminated;
    GameDB::Remove(&owner.m_handle);
    GameDB::Add(&owner.m_successor, RESTYPE_ENTITY, "ENT:next", &owner, -1, CountOnly);
}
}

TEST_F(GameDBTest, TerminatesOnce)
{
    Owner stays;
    GameDB::Add(&stays.m_handle, RESTYPE_ENTITY, "ENT:a", &stays, -1, CountOnly);
    GameDB::Terminate(&stays.m_handle);
    EXPECT_EQ(stays.m_terminated, 1);
    EXPECT_FATAL(GameDB::Terminate(&stays.m_handle), "The resource has already been Terminated.");
    GameDB::Remove(&stays.m_handle);

    // The successor takes over the removed resource's entry, but not its end.
    Owner goes;
    GameDB::Add(&goes.m_handle, RESTYPE_ENTITY, "ENT:b", &goes, -1, RemoveAndAddAnother);
    GameDB::Terminate(&goes.m_handle);
    // If the entry were not reused, the next Terminate would prove nothing about a mark left
    // behind on it.
    ASSERT_EQ(goes.m_successor.m_pEntry, goes.m_handle.m_pEntry);
    GameDB::Terminate(&goes.m_successor);
    // Both resources carry the same Owner as data: one count comes from RemoveAndAddAnother, the
    // other from the successor's CountOnly.
    EXPECT_EQ(goes.m_terminated, 2);
}

TEST_F(GameDBTest, TerminatesMissionsThenAllEntities)
{
    // Static, so that the second lambda can call it without a capture and still convert to a plain
    // function pointer.
    static const auto remove = [](void* data)
    {
        ++static_cast<Owner*>(data)->m_terminated;
        GameDB::Remove(&static_cast<Owner*>(data)->m_handle);
    };
    static const auto removeWithNext = [](void* data)
    {
        remove(data);
        // Relies on the owners lying in one array, and must not be given to the last of them.
        GameDB::Terminate(&(static_cast<Owner*>(data) + 1)->m_handle);
    };
    Owner owners[5];
    // Owners 1 and 3 get subtype 86, the others 20. The two lambdas have different types, so one
    // is cast to give the conditional a common type.
    for (int i = 0; i < 5; ++i)
        GameDB::Add(&owners[i].m_handle, RESTYPE_ENTITY, "ENT:x", &owners[i], i % 2 ? 86 : 20,
                    i == 1 ? GameDB::TerminateFunction(removeWithNext) : remove);
    GameDB::TerminateMissions();
    // Owners 1 and 3 end by their subtype and 2 through the function of 1. The comparison with a
    // bool demands exactly one call for these and none for 0 and 4.
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(owners[i].m_terminated, i >= 1 && i <= 3) << i;
    GameDB::TerminateAllEntities();
    EXPECT_TRUE(GameDB::GetEntries(RESTYPE_ENTITY).IsEmpty());
}

TEST_F(GameDBTest, GivesEmptiedPoolsBack)
{
    GDBHandle lights[9], kept;
    const std::uint32_t before = MemMgr::GetUsed(HEAP_MAIN1);
    for (GDBHandle& light : lights)
        GameDB::Add(&light, RESTYPE_POINTLIGHT, "POINTLIGHT:x", &light);
    GameDB::Add(&kept, RESTYPE_MESH, "MSH:kept", &kept);
    EXPECT_GT(MemMgr::GetUsed(HEAP_MAIN1), before);
    for (GDBHandle& light : lights)
        GameDB::Remove(&light);
    GameDB::ReleaseUnusedPools();
    // `before` was taken ahead of the mesh as well, yet usage must return to it while the mesh
    // keeps its data.
    EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN1), before);
    EXPECT_EQ(GameDB::GetData(&kept), &kept);
}

static int s_allocations;

TEST_F(GameDBTest, LooksUpWithoutAllocating)
{
    // With heaps that take every allocation from here.
    DataTest::TearDown();
    // The heaps are taken down first and set up again afterwards, so that they are built on the
    // counting allocator. The lambda cannot capture, hence the static counter.
    MemMgr::UseGuardedAllocations(
        [](std::size_t size, std::size_t alignment)
        {
            ++s_allocations;
            return _aligned_malloc(size, alignment);
        },
        _aligned_free);
    DataTest::SetUp();

    GDBHandle handles[500], found;
    char name[32];
    for (int i = 0; i < 500; ++i)
    {
        snprintf(name, sizeof name, "MSH:mesh %d", i);
        GameDB::Add(&handles[i], RESTYPE_MESH, name, &handles[i]);
    }
    // Adding may allocate, so the count is taken only now. From here on it must stand still, for
    // the absent name at the end too.
    const int before = s_allocations;
    EXPECT_GT(before, 0);
    for (int i = 0; i < 500; ++i)
    {
        snprintf(name, sizeof name, "mesh %d", i);
        ASSERT_TRUE(GameDB::Find(RESTYPE_MESH, name, &found));
        ASSERT_EQ(GameDB::GetData(&found), &handles[i]);
        ASSERT_EQ(GameDB::GetEntry(&handles[i]), handles[i].m_pEntry);
    }
    GameDB::Find("MSH:absent", &found);
    EXPECT_EQ(s_allocations, before);
}
