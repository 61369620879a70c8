/*
 * Exercises the life of entities: finding them by type, making and ending them singly, by list or
 * by timer, and updating them while the set changes. Most tests describe a Location, enter it and
 * then act through CreateEntity, KillEntity and EntityMgr, stepping the scene where an update has
 * to run. Entities that a test wants to make itself are added as bare level data and do not exist
 * until something creates them. The last test needs no location, since it works on the message
 * system alone.
 */
#include "Entity/EntityMgr.h"

#include "Entity/AnimatedObject.h"
#include "Entity/EntityTimer.h"
#include "Entity/GameEffect.h"
#include "Entity/Locator.h"
#include "Entity/Probe.h"
#include "GameUtils/GameUtils.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Effects.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

namespace
{
class EntityMgrScene : public SceneTest
{
protected:
    // Adds the description without making the entity, so that CreateEntity, a list or a timer can
    // make it later under this name.
    static LevelData::Node& AddLater(Location& location, const char* name, const char* type = "Locator")
    {
        return location.Add(name).Set("EntityType", type);
    }

    // Counts instead of merely finding, because several living entities can share a name, as those
    // made by a timer do. Names are entered with the prefix "ENT:".
    static int Count(const char* name)
    {
        int count = 0;
        for (const EntityMgrNode& entity : EntityMgr::GetEntities())
            count += GameDB::GetName(entity.m_pHandle) == std::string("ENT:") + name;
        return count;
    }
};
}

TEST_F(EntityMgrScene, AReferenceFindsOnlyALivingEntityOfItsType)
{
    Location yard;
    yard.Floor(10, 10).Hero({});
    yard.Entity("Timer", "EntityTimer");
    yard.Entity("Probe", "Probe", { 0, 1, 0 });
    yard.Entity("Place", "Locator", { 1, 2, 3 });
    Enter(yard);

    EXPECT_TRUE(Find<Probe>("Probe"));
    EXPECT_FALSE(Find<Locator>("Probe"));
    EXPECT_TRUE(Find<EntityTimer>("Timer"));
    // A reference can be built from a handle of another type, here the hero's, but yields null
    // when asked for its entity.
    EXPECT_FALSE(EntityRef<EntityTimer>(PlayerMgr::GetCurrentPlayer()->m_handle).Get()); // of the same kind

    const auto place = EntityRef<Locator>::Find("Place");
    EXPECT_EQ(place.Get()->m_worldMatrix.GetTranslation(), (Vec3{ 1, 2, 3 }));
    // Row 2 is the forward direction: an entity that is not turned looks along negative z.
    EXPECT_NEAR(place.Get()->m_worldMatrix.GetRow(2).z, -1, 1e-6f);
    KillEntity(false, "Place");
    CreateEntity("Place"); // likely in the same memory
    // The reference holds on to the entity that it found and not to the name, so the newcomer
    // called "Place" is not returned.
    EXPECT_FALSE(place.Get());

    TakePicture("probe");
    KillEntity(false, "Probe");
    Step();
}

TEST_F(EntityMgrScene, AnUpdateMayEndItselfAndTheNextAndMakeAnother)
{
    Location yard;
    for (const char* name : { "First", "Second", "Third", "Made" })
        AddLater(yard, name);
    Enter(yard);

    // Both are static because an update callback is a plain function pointer: the lambdas cannot
    // capture, yet have to reach the text and Visit.
    static std::string s_visited;
    static constexpr auto Visit = [](void* owner)
    { s_visited += static_cast<Locator*>(owner)->m_name.GetText(); };
    for (const char* name : { "First", "Second", "Third" })
    {
        CreateEntity(name);
        Find<Locator>(name)->m_callbacks.m_pfnUpdate = Visit;
    }
    // Replaces Visit, so "First" leaves no name behind. It ends itself during its own update
    // together with the entity that is due next, and the walk must still go on to "Third".
    Find<Locator>("First")->m_callbacks.m_pfnUpdate = [](void*)
    {
        EntityMgr::DeleteByName("First");
        EntityMgr::DeleteByName("Second");
    };
    Find<Locator>("Third")->m_callbacks.m_pfnUpdate = [](void* owner)
    {
        Visit(owner);
        CreateEntity("Made");
        Find<Locator>("Made")->m_callbacks.m_pfnUpdate = Visit;
    };
    Step();
    // "Second" was ended before its turn and is missing. "Made" was created during this step and
    // is still updated in it.
    EXPECT_EQ(s_visited, "ThirdMade");
    KillEntity(false, "Third");
}

TEST_F(EntityMgrScene, StunImpactsMoveWithAHeroWhoRidesAndWithNobodyElse)
{
    Location yard;
    yard.Floor(40, 40).Hero({ 10, 0, 0 });
    AddEffects(yard.m_pack);
    for (const char* name : { "FX_TorpexImpact", "Fire" })
        PlaceEffect(yard.m_level, name, "torch", { 10, 1, 0 });
    Enter(yard);
    const auto getX = [](const char* name)
    {
        Vec3 position = {};
        Find<GameEffect>(name)->GetPosition(&position);
        return position.x;
    };

    // The expected place is the same in both rounds. In the first the hero moves from 10 to 12 and
    // takes the impact along. In the second he goes on to 14 and it stays at 12. The fire never
    // leaves 10.
    for (const bool rides : { true, false })
    {
        EntityMgr::SetEffectsFollowPlayer(rides);
        Step(2);
        Matrix44& hero = PlayerMgr::GetCurrentPlayer()->m_worldMatrix;
        hero.SetTranslation(hero.GetTranslation() + Vec3{ 2, 0, 0 });
        Step(3);
        EXPECT_NEAR(getX("FX_TorpexImpact"), 12, 0.01f);
        EXPECT_EQ(getX("Fire"), 10);
    }
}

TEST_F(EntityMgrScene, ListsMakeWhatIsMissingAndEndIt)
{
    Location yard;
    AddLater(yard, "One");
    AddLater(yard, "Two");
    // The unknown name stands in the middle, so the list has to pass over it and still reach
    // "Two".
    yard.Add("Both").Set("Type", "CreationList").SetItems("Entity", { "One", "Unknown", "Two" });
    yard.Add("NoList").SetItems("Entity", { "Two" });
    Enter(yard);

    // Without the type "CreationList" the node is not taken for a list, and nothing is made.
    CreateEntityList("NoList");
    CreateEntity("One");
    EXPECT_FALSE(Exists("Two"));
    EXPECT_FATAL(CreateEntity("One"), "Trying to CreateEntity One - already exists!");
    CreateEntityList("Both");
    // "One" already existed. The list leaves it alone, where CreateEntity ends the program, and
    // adds only "Two".
    EXPECT_EQ(Count("One") + Count("Two"), 2);
    KillEntityList(true, "Both");
    EXPECT_FALSE(Exists("One") || Exists("Two"));
}

TEST_F(EntityMgrScene, ATimerMakesEachEntityByItsProbability)
{
    Location yard;
    for (const char* name : { "Always", "Never", "Sometimes" })
        AddLater(yard, name);
    LevelData::Node& timer =
        yard.Entity("Timer", "EntityTimer").Set("MinDelay", 0.09f).Set("MaxDelay", 0.09f);
    timer.SetItems("Entity", { "Always", "Unknown", "Never", "Sometimes" });
    // Probabilities belong to entities by index: 100 for "Always" and "Unknown", 0 for "Never" and
    // 25 for "Sometimes". The unknown entity keeps its place, or the later ones would get the
    // wrong value.
    for (int i = 0; const float percent : { 100.0f, 100.0f, 0.0f, 25.0f })
        timer.Set(NameKey::MakeIndexed("Probability", i++), percent);
    Enter(yard);

    Run(20);
    // 200 in 20 seconds is one every 0.1 seconds. The bare delay of 0.09 would give 222.
    EXPECT_NEAR(Count("Always"), 200, 1);
    EXPECT_EQ(Count("Never"), 0);
    // A quarter of 200 is 50. The standard deviation is about 6, so a margin of 20 allows for more
    // than three of them.
    EXPECT_NEAR(Count("Sometimes"), 50, 20);
    const int made = Count("Always");
    // Ending the timer stops the supply but leaves what it has made.
    KillEntity(false, "Timer");
    Run(1);
    EXPECT_EQ(Count("Always"), made);
}

TEST_F(EntityMgrScene, AnAnimatedObjectWearsItsCostumeAndIsHiddenUnlessTold)
{
    Location yard;
    yard.Floor(10, 10).Wall({}, { 1, 1, 1 }).Wall({}, { 1, 2, 1 });
    // Equal bounds leave nothing of the scale to chance, so the height row can be compared
    // exactly.
    yard.Add("Masonry")
        .Set("Type", "Costume")
        .Set("MinScale", 2.0f)
        .Set("MaxScale", 2.0f)
        .SetItems("Mesh", { "Wall1", "Wall0" });
    yard.Entity("Dressed", "AnimatedObject")
        .SetText("RenderMesh", "Wall0")
        .Set("Costume", "Masonry")
        .Set("Visible", 1);
    yard.Entity("Hidden", "AnimatedObject").SetText("RenderMesh", "Wall0");
    yard.Entity("Bare", "AnimatedObject").Set("Visible", 1);
    Enter(yard);

    AnimatedObject* const dressed = Find<AnimatedObject>("Dressed");
    // The costume lists two meshes, but just one part is worn.
    ASSERT_TRUE(dressed->m_pParts[0] && !dressed->m_pParts[1]);
    EXPECT_EQ(dressed->m_pParts[0]->m_world.GetRow(1), (Vec3{ 0, 2, 0 }));
    EXPECT_TRUE(dressed->m_pParts[0]->m_visible);
    EXPECT_FALSE(Find<AnimatedObject>("Hidden")->m_pModel->m_visible);

    Matrix44 elsewhere = MatrixIdentity;
    elsewhere.SetTranslation({ 3, 0, 0 });
    dressed->Place(elsewhere, true, false);
    // "Bare" has neither mesh nor costume, and Place has to cope with having nothing to move.
    Find<AnimatedObject>("Bare")->Place(elsewhere, true, false);
    // Place sets the matrix as given, so the costume's scale of 2 is gone from the part.
    EXPECT_EQ(dressed->m_pParts[0]->m_world, elsewhere);
    EXPECT_FALSE(dressed->m_pParts[0]->m_visible);
}

TEST_F(EntityMgrScene, HitsArePickedOutOfAMailbox)
{
    // No entity has this handle. Messages are kept for the handle's value alone.
    const GDBHandle receiver = { 4711 };
    const EventSysMessage other = { MESSAGE_HIT + 1, sizeof other };
    HitMessage hit;
    hit.m_bodyDamage = 7;
    // The other message is sent first, so the hit has to be found behind it.
    EventSys::Send(&receiver, &other);
    EventSys::Send(&receiver, &hit);

    HitMessage received;
    EXPECT_TRUE(ReceiveHit(&receiver, &received));
    EXPECT_EQ(received.m_bodyDamage, 7);
    // Receiving a hit removes it, so the second call finds none.
    EXPECT_FALSE(ReceiveHit(&receiver, &received));
}
