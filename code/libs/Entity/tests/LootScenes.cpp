/*
 * Plays scenes in which the hero finds pickups and chests, and checks prompts, inventory, sounds
 * and what is left standing. The fixture lays out a yard with a hero, a box mesh and a glow
 * effect. A test describes items with Info, puts them in the yard with Place or a chest helper,
 * and only then enters. After that it moves the hero, presses the key or calls the entity
 * directly, and lets time pass before it looks. Data nodes refer to one another by name, so an
 * item's name must match in both places.
 */
#include "AnimMgr/AnimObj.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/Chest.h"
#include "Entity/Pickup.h"
#include "Game/FrontEnd.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "InteractionMgr/InteractionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/InventoryMgr.h"
#include "Player/tests/HeroSceneTest.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Things.h"

namespace
{
class LootScene : public HeroSceneTest
{
protected:
    LootScene()
    {
        m_yard.Floor(40, 40).Hero({});
        // Pickups and chests borrow this mesh by its name, Box. The size is the full one, so the
        // half extents are 0.1, 0.2 and 0.3; some tests rely on them.
        AddProp(m_yard.m_pack, m_yard.m_level, "Box", "planks", { 0.2f, 0.4f, 0.6f }, { 15, 0, 15 });
        AddEffects(m_yard.m_pack);
        DefineEffect(m_yard.m_level, "Glow", "bolt").Set("DefaultState", "On");
        m_yard.Add("Reward").Set("EntityType", "Locator");
        // A pickup with CreateOnPickup set to Rewards brings Reward into being, which shows that
        // the list was carried out.
        m_yard.Add("Rewards").Set("Type", "CreationList").SetItems("Entity", { "Reward" });
    }

    LevelData::Node& Info(const std::string& name, const char* type)
    {
        // The prompt text derives from the name: Tonic is offered as Tonic_STR.
        return m_yard.Add(name).Set("PickupType", type).Set("PickupStr", name + "_STR");
    }
    LevelData::Node& Place(const char* name, const char* info, const Vec3& position, bool automatic = true)
    {
        // An automatic pickup is taken once the hero is within 1.5 units; otherwise it is offered
        // at a prompt.
        return m_yard.Entity(name, "Pickup", position)
            .Set("Pickup", info)
            .SetText("RenderMesh", "Box")
            .Set("Autopickup", automatic)
            .Set("Proximity", 1.5f)
            .Set("GlowEffect", "Glow");
    }
    LevelData::Node& PlaceChest(const char* name, const Vec3& position)
    {
        return m_yard.Entity(name, "Chest", position).SetText("PhysicsSkinMesh", "Box");
    }

    static Chest* FindChest() // its name finds the lid
    {
        // A reference to an entity of another type gives null, so the first real chest is
        // returned. With several chests the caller must not count on which one that is.
        for (const EntityMgrNode& entity : EntityMgr::GetEntities())
            if (Chest* const chest = EntityRef<Chest>(*entity.m_pHandle).Get())
                return chest;
        return nullptr;
    }
    static int Count(int type, const char* name)
    {
        return InventoryMgr::GetItemCount(type, name, Hero().m_pInventory);
    }
    static std::string Prompt()
    {
        const char* const text = InteractionMgr::GetPromptText();
        // A std::string must not be built from null, so a missing prompt becomes a word that tests
        // can compare.
        return text ? text : "none";
    }
    static void Use()
    {
        Press(VK_SPACE);
        Run(0.5f);
    }

    Location m_yard;
};
}

TEST_F(LootScene, APotionTurnsAtItsPromptAndIsDrunk)
{
    Info("Tonic", "Potion").Set("EntityType", "VigourTonic").Set("Value", 30.0f);
    Place("Bottle", "Tonic", { 0, 0.5f, 4 }, false);
    Enter(m_yard);
    Pickup& bottle = *Find<Pickup>("Bottle");
    // Kept apart from the bottle, which is gone once it is drunk, while the glow is still asked
    // whether it plays.
    const EntityRef<GameEffect> glow = bottle.m_glow;
    Step(2);
    // Half the width and half the depth of the box: 0.1 + 0.3 = 0.4.
    EXPECT_EQ(bottle.m_bodyHalfExtents.x + bottle.m_bodyHalfExtents.z, 0.4f);
    EXPECT_EQ(glow.Get()->m_tint, 0xFFBB4343);
    EXPECT_EQ(bottle.m_spinAngle, 0);

    PutAt({ 0, 0, 3 });
    EXPECT_EQ(Prompt(), "Tonic_STR");
    EXPECT_GT(bottle.m_spinAngle, 0);
    // Low enough for the whole value of 30 to count: 10 + 30 = 40, with no recharging to blur the
    // sum.
    Hero().m_health = 10;
    Hero().m_healthRechargeRate = 0;
    Use();
    EXPECT_FALSE(Exists("Bottle") || glow.Get()->m_playing);
    EXPECT_EQ(Hero().m_health, 40);
    EXPECT_EQ(CountHeard("Play_ItemPotion"), 1);
    EXPECT_EQ(Prompt(), "none");
}

TEST_F(LootScene, WithAFullCollectionNothingHappensUntilThereIsRoomAndThenOnlyOnce)
{
    Info("Tune", "MusicTrack");
    Place("Record", "Tune", { 0.8f, 0.5f, 5 })
        .Set("CreateOnPickup", "Rewards")
        .Set("LinkedData", "Finds")
        .Set("OnPickupAudioEvent", "Play_ItemPickup");
    Enter(m_yard);
    PersistentDataChunk& global = *PersistentDataMgr::GetGlobalChunk();
    const auto countFinds = [&, variable = global.AddS32("Finds")]
    {
        // Starts at -1, so a read that fails cannot pass for a count of 0.
        std::int32_t finds = -1;
        global.GetS32(variable, &finds);
        return finds;
    };
    // Fills the collection with made-up names, which leaves no room for Tune.
    for (int i = 0; i < GameSettings::PickupCount; ++i)
        g_gameSettings.MarkPickupFound(std::to_string(i).c_str());

    PutAt({ 0, 0, 4 });
    // He stands within reach for five seconds, yet the notice may sound only once.
    Run(5);
    const ScreenPicture full = TakePicture("loot-full");
    EXPECT_LT(full.At(0.15f, 0.39f) & 0xFF, 0x60u) << "the dark ground of the notice hides the sky";
    EXPECT_TRUE(Exists("Record"));
    EXPECT_FALSE(Exists("Reward"));
    EXPECT_EQ(countFinds(), 0);
    EXPECT_EQ(CountHeard("Play_ItemInvFull"), 1);

    // Frees one entry while he is still beside the record, so it is taken without another step.
    g_gameSettings.m_pickups[GameSettings::PickupCount - 1] = 0;
    Run(2);
    TakePicture("loot-found");
    EXPECT_FALSE(Exists("Record"));
    EXPECT_TRUE(Exists("Reward"));
    EXPECT_EQ(countFinds(), 1);
    EXPECT_EQ(CountHeard("Play_ItemPickup"), 1);

    // The found track is remembered beyond the restart, so neither the record nor its reward comes
    // back.
    Restart();
    Enter();
    EXPECT_FALSE(Exists("Record") || Exists("Reward"));
}

TEST_F(LootScene, AHerbGrowsBackInItsTimeButNotInSight)
{
    Info("Herb", "Farmable").Set("RegrowTime", 100.0f);
    Place("Patch", "Herb", { 0, 0, 5 }).Set("RegrowTimeOverride", 3.0f);
    Enter(m_yard);
    Pickup& patch = *Find<Pickup>("Patch");

    for (const float z : { 0.0f, 15.0f }) // he looks at it; it lies behind the camera
    {
        patch.Collect();
        // The second call finds nothing to take. In the second round the herb has not regrown
        // either, so the count stays 1 throughout.
        patch.Collect();
        PutAt({ 0, 0, z });
        EXPECT_FALSE(z == 0 && patch.m_pModel->m_visible);
        // Longer than the override of 3 seconds but far short of the 100 in the item, so a regrown
        // herb proves that the override counts.
        Run(4);
        EXPECT_EQ(patch.m_pModel->m_visible, z != 0);
        EXPECT_EQ(Count(ITEM_FARMABLE, "Herb"), 1);
    }
}

TEST_F(LootScene, ARewardIsDrawnThrownAndExpires)
{
    Info("Tonic", "Potion");
    // With a single item in the bag, the draw can only give a potion.
    m_yard.Add("Bag").SetText("RenderMesh", "Box").SetItems("Pickup", { "Tonic" });
    m_yard.Entity("Drop", "Pickup", { 5, 1, 5 })
        .Set("PickupType", "Inventory")
        .Set("InventoryName", "Bag")
        .Set("LifeTime", 5.0f);
    m_yard.Entity("Bare", "Pickup").Set("Pickup", "Unknown");
    Enter(m_yard);
    Pickup& drop = *Find<Pickup>("Drop");
    EXPECT_EQ(drop.m_itemType, ITEM_POTION);

    // Thrown once from above its landing height of 1 and once from below; both flights must rise
    // first and end exactly at the target.
    for (const float height : { 2.0f, 0.0f })
    {
        drop.Launch({ 2, height, 5 }, drop.m_position);
        Run(0.3f);
        EXPECT_TRUE(drop.m_launching);
        EXPECT_GT(drop.m_pModel->m_world.GetTranslation().y, height);
        Run(1.5f);
        EXPECT_EQ(drop.m_pModel->m_world.GetTranslation(), (Vec3{ 5, 1, 5 }));
    }
    // The two flights took 2 * 1.8 = 3.6 seconds, so this makes 5.1 and passes the LifeTime of 5.
    // Bare has none and stays.
    Run(1.5f);
    EXPECT_FALSE(Exists("Drop"));
    EXPECT_TRUE(Exists("Bare"));
}

TEST_F(LootScene, APickupIsHitWhereItIsAndMayGoInFlightAtItsPromptOrWhileItRegrows)
{
    Info("Tonic", "Potion");
    Info("Herb", "Farmable").Set("RegrowDistance", 50.0f);
    Place("Thrown", "Tonic", { 8, 1, 5 }).Set("OnPickupAudioEvent", "Play_ItemPickup");
    Place("Offered", "Tonic", { 0, 0.5f, 1 }, false);
    Place("Patch", "Herb", { -8, 1, 5 });
    Enter(m_yard);
    const auto isHitAt = [](float x)
    {
        // The ray runs from z = 3 to z = 7, through the pickups at z = 5. The box reaches 0.1 to
        // either side, so it is hit at -8.05 and missed at -8.15.
        RayQueryResult hit;
        return PhysIntersect::RayTest(&hit, { x, 1.1f, 3 }, { 0, 0, 4 }, CELL_ANY, PHYS_BVH);
    };

    Run(0.3f);
    EXPECT_TRUE(isHitAt(-8.05f) && isHitAt(8) && !isHitAt(-8.15f));
    EXPECT_EQ(Prompt(), "Tonic_STR");
    Find<Pickup>("Patch")->Collect();
    Find<Pickup>("Thrown")->Launch({ 4, 1, 5 }, { 8, 1, 5 });
    Run(0.2f);
    // The herb has been collected and the thrown potion is still on its way, so neither may stop a
    // ray at its resting place.
    EXPECT_FALSE(isHitAt(-8) || isHitAt(8));

    // Removes one in flight, one at its prompt and one regrowing; the key press after it must not
    // drink the potion that was on offer.
    for (const char* name : { "Thrown", "Offered", "Patch" })
        KillEntity(false, name);
    Use();
    EXPECT_EQ(Prompt(), "none");
    EXPECT_EQ(CountHeard("Play_ItemPotion"), 0);
}

TEST_F(LootScene, AChestThatWasEmptiedBeforeASaveStandsOpenAfterARestart)
{
    Info("Paper", "DailyAugurist");
    Info("Note", "Hoofnote");
    AddChest(m_yard.m_pack, m_yard.m_level, "Taken", "Paper", { 0, 0, 1.5f });
    AddChest(m_yard.m_pack, m_yard.m_level, "Left", "Note", { 4, 0, 1.5f });
    Enter(m_yard);
    // The chest's name leads to its lid, whose animation state tells whether it is open. Making a
    // std::string compares the text instead of the pointers.
    const auto isOpen = [](const char* lid)
    { return std::string(Find<AnimPhysObj>(lid)->m_pAnimObj->GetCurrentStateName(0)) == "Open"; };

    Run(0.3f);
    Use();
    TakePicture("loot-chest-open");
    EXPECT_TRUE(isOpen("Taken"));
    // The first use opened the lid; this one takes the paper, so the checkpoint holds an emptied
    // chest.
    Use();
    MissionMgr::SaveCheckpoint(true);
    Run(1);

    Restart();
    g_missionRequests.m_loadSave = true; // what "Continue" does
    FrontEnd::LeaveForGame();
    // The checks below dereference what they find, so the test has to stop here if the level never
    // appears.
    ASSERT_TRUE(RunUntil([] { return Exists("Taken"); }));
    Run(2);
    TakePicture("loot-chest-restored");
    EXPECT_TRUE(isOpen("Taken") && !isOpen("Left"));
    EXPECT_EQ(Prompt(), "none");
    // One paper, from the save: it is neither lost nor handed out again.
    EXPECT_EQ(Count(ITEM_NEWSPAPER, "Paper"), 1);

    PutAt({ 4, 0, 0 });
    EXPECT_EQ(Prompt(), "GSBP_p_OPN_chest");
    Press(VK_SPACE);
    // Counts on a terminated chest no longer being found, so the second turn gets the other one.
    // The lids must go along with their chests.
    for (int i = 0; i < 2; ++i) // one of them with its lid on the way and its effect alight
        GameDB::Terminate(&FindChest()->m_handle);
    Run(0.5f);
    EXPECT_FALSE(Exists("Left") || Exists("Taken"));
}

TEST_F(LootScene, AChestIsOpenedAndThenEmptied)
{
    Info("Paper", "DailyAugurist");
    PlaceChest("Chest", { 0, 0, 1.5f })
        .Set("Pickup", "Paper")
        .Set("PickupCount", 2.7f)
        .Set("ChestEffect", "Glow");
    Enter(m_yard);
    Chest& chest = *FindChest();

    Run(0.3f);
    EXPECT_EQ(Prompt(), "GSBP_p_OPN_chest");
    EXPECT_FALSE(chest.m_effect.m_playing);
    Use();
    EXPECT_EQ(Prompt(), "Paper_STR");
    EXPECT_TRUE(chest.m_effect.m_playing);
    Use();
    // The count of 2.7 is cut to 2, not rounded to 3, so after this use the chest is empty, its
    // effect stops and the prompt goes.
    Use();
    EXPECT_EQ(Prompt(), "none");
    EXPECT_FALSE(chest.m_effect.m_playing);
    EXPECT_EQ(Count(ITEM_NEWSPAPER, "Paper"), 2);
}

TEST_F(LootScene, AChestOutlivesItsLidAndItsEffectAndMayBeEmpty)
{
    PlaceChest("Chest", { 0, 0, 1.5f }).Set("ChestEffect", "Glow");
    Enter(m_yard);

    // The name leads to the lid, so the chest itself lives on and must still be usable without lid
    // or effect.
    KillEntity(false, "Chest");
    KillEntityByHandle(FindChest()->m_effect.m_handle);
    Run(0.3f);
    Use();
    Use();
    // No Pickup was set, so even after two uses there is nothing on offer.
    EXPECT_EQ(FindChest()->m_offer.m_type, IT_NONE);
    GameDB::Terminate(&FindChest()->m_handle);
    Step();
}
