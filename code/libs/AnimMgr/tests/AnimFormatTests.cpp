// The stored forms by their offsets, so that writers and readers cannot agree on a mistake, and damaged ones.
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/WrinkleAnim.h"
#include "AnimMgr/tests/AnimTest.h"
#include "SampleData/Formats/ClothData.h"
#include "SampleData/Formats/MoveTreeData.h"

#include <array>
#include <utility>

namespace
{
// Loaded memory.
struct Bytes
{
    // The offset is in bytes and is not checked against the size of the resource.
    template<class T>
    T Get(int offset) const
    {
        return *reinterpret_cast<const T*>(m_pStart + offset);
    }
    int Int(int offset) const { return Get<std::int32_t>(offset); }
    float Float(int offset) const { return Get<float>(offset); }
    std::string Text(int offset) const { return m_pStart + offset; }
    // The load has already turned the stored references into 32-bit addresses, so following one is
    // a plain read.
    Bytes Follow(int offset) const { return { Get<Ptr32<const char>>(offset) }; }

    const char* m_pStart;
};

class AnimFormats : public AnimTest
{
protected:
    // A resource that is not found gives a null start, which the test of unloading relies on.
    static Bytes Get(GDBResType type, const char* name) { return { Find<char>(type, name) }; }

    // Builds one tree with both kinds of state, nested nodes, a curve, a marker and a link. The
    // format test checks its bytes, and the damage test breaks them.
    void AddTree(AnimInfoData& info)
    {
        MoveTreeData tree(info);
        tree.Loop("Idle", "walk");
        tree.Once("Mixed",
                  MoveNode::Blend(
                      MoveSource("Speed").Through({ { 0, 0 }, { 0.5f, 0.25f }, { 1, 1 } }),
                      { MoveNode("walk", 2, 3), MoveNode::Select(MoveSource::Random(), { "walk" }) }))
            .Marker("Audio", 0.75f, "Play_Step");
        // Nearly every option gets a value of its own, so that two swapped fields would show.
        tree.Link("Mixed", "Idle",
                  { .m_milliseconds = 150,
                    .m_unless = "Busy",
                    .m_from = 0.5f,
                    .m_window = 0.25f,
                    .m_startPhase = 0.125f,
                    .m_inSync = true,
                    .m_eventOnExit = "Done" });
        tree.Write(m_pack, "tree");
    }
};
}

TEST_F(AnimFormats, SkeletonAndAnimation)
{
    m_rig.Add("Other", "Root", { 3, 0, 0 }).m_translationScale = 2;
    AnimData walk = MakeWalk(3);
    // Keys of this format take 6 bytes, which is where the 3 * 6 in the rotation check below comes
    // from.
    walk.m_format = ANIMKEY_XYZ_48;
    // Only this bone in this frame is scaled, so frame 1 should hold a single scale key, for bone
    // 2.
    walk.m_frames[1][TIP].m_scale.y = 5;
    PackWriter stream;
    // The 8 asks for blocks of eight keys and comes back at offset 116. Blocks after the first go
    // to the separate stream pack.
    walk.Write(m_pack, "walk", { &stream, 8 });
    Load();

    const Bytes skeleton = Get(RESTYPE_SKEL, "rig"), bones = skeleton.Follow(4);
    EXPECT_EQ(skeleton.Int(0), 4);
    EXPECT_EQ(skeleton.Float(16), 2);
    EXPECT_EQ(bones.Text(2 * 240 + 160), "Tip");
    // A bone record takes 240 bytes, so 480 is bone 2. The two matrices, 64 bytes apart, hold
    // opposite translations.
    EXPECT_EQ((Vec3{ bones.Float(480 + 52), bones.Float(480 + 64 + 52), bones.Float(480 + 148) }),
              (Vec3{ 2, -2, 1 }));
    // Parent, sibling, child, slot.
    EXPECT_EQ((bones.Get<std::array<int, 4>>(240 + 224)), (std::array{ 0, 3, 2, 1 }));

    const Bytes anim = Get(RESTYPE_ANIM, "walk"), blocks = anim.Follow(120);
    EXPECT_EQ(anim.Float(32), 3);
    EXPECT_EQ((std::array{ anim.Int(64), anim.Int(72), anim.Int(76), anim.Int(96), anim.Int(104),
                           anim.Int(112), anim.Int(116) }),
              (std::array{ 0, 30, 4, 4, 1, 4, 8 }));
    EXPECT_EQ(anim.Text(124), "walk");
    // Block records take 24 bytes. The first block is ready after the load; the second has index 1
    // and is still absent.
    EXPECT_EQ((std::array{ blocks.Int(8), blocks.Int(24 + 4), blocks.Int(24 + 8) }), (std::array{ 1, 1, 0 }));
    // Offset 20 leads to the block's frame table, and 4 is its second slot, hence frame 1.
    const Bytes frame = blocks.Follow(20).Follow(4);
    // Frames lie back to back, so the second starts where the size at the head of the first one
    // ends.
    EXPECT_EQ(frame.m_pStart, blocks.Follow(16).m_pStart + blocks.Follow(16).Int(0));
    EXPECT_EQ(frame.Get<std::uint16_t>(32 + 3 * 6), 0x4000);
    EXPECT_EQ((std::array{ frame.Int(4), frame.Int(8), frame.Follow(12).Int(16) }), (std::array{ 1, 1, 2 }));
    EXPECT_EQ(frame.Follow(12).Float(4), 5);
    EXPECT_EQ(frame.Follow(16).Get<std::uint16_t>(2), 0x8000);
    EXPECT_EQ(frame.Follow(20).Float(0), 0.1f);
}

TEST_F(AnimFormats, MoveTreeLayersAndInfo)
{
    MakeWalk(1).Write(m_pack, "walk");
    AnimInfoData info("info", "rig", "a|b");
    AddTree(info);
    AnimLayersWriter layers(info);
    layers.AddAnim("Base", "walk", { 1 });
    layers.AddTree("Top", "tree", { 0, 0.5f }, { "Weight", ANIMLAYER_RESTARTS, false, true });
    layers.Write(m_pack, "layers");
    // The tree and the layers add their names to the info, so it is written after them.
    info.Write(m_pack);
    Load();

    const Bytes names = Get(RESTYPE_ANIMMGR_INFO, "info");
    // References between resources must lead to the very chunk that a lookup by name finds.
    EXPECT_EQ(names.Follow(0).m_pStart, Get(RESTYPE_SKEL, "rig").m_pStart);
    EXPECT_EQ(names.Text(4), "a|b");
    EXPECT_EQ(names.Int(220), 3);
    // This name appears only as the condition of the tree's link, so the tree must have put it
    // into the info.
    EXPECT_EQ(names.Text(228), "Busy");

    // State records take 64 bytes, so this is the second one, "Mixed".
    const Bytes tree = Get(RESTYPE_ANIMMGR_MOVETREE, "tree"), state = { tree.Follow(52).m_pStart + 64 };
    EXPECT_EQ(tree.Follow(0).m_pStart, names.m_pStart);
    EXPECT_EQ(tree.Text(88), "Idle");
    EXPECT_EQ((tree.Follow(68).Get<std::array<int, 4>>(0)), (std::array{ -1, -1, 0, -1 }));
    EXPECT_EQ((std::array{ state.Int(0), state.Int(4), state.Int(12), state.Int(20), state.Int(28),
                           state.Int(36), state.Int(40), state.Int(52), state.Int(56), state.Int(60) }),
              (std::array{ 1, 0, 2, 1, 1, 1, 1, 1, 0, 1 }));
    const Bytes anim = state.Follow(8), blend = state.Follow(16), select = state.Follow(24),
                curve = state.Follow(32);
    EXPECT_EQ(anim.Follow(4).m_pStart, Get(RESTYPE_ANIM, "walk").m_pStart);
    // The node was made with 2 and 3, which are stored in the other order: 3 as an integer at 8,
    // then 2 as a float at 12.
    EXPECT_EQ((std::array{ anim.Int(0), anim.Int(8), int(anim.Float(12)) }), (std::array{ 1, 3, 2 }));
    EXPECT_EQ((std::array{ blend.Int(8), blend.Int(72), blend.Int(76), select.Int(8), select.Int(76),
                           select.Int(80) }),
              (std::array{ 2, 2, 4, 1, 1, 5 }));
    EXPECT_EQ((std::array{ curve.Int(4), curve.Int(8), curve.Int(12) }), (std::array{ 3, 3, 1 }));
    // Points take 12 bytes, so this is the middle one of the three, which begins with the 0.5 and
    // 0.25 given above.
    EXPECT_EQ(curve.Follow(0).Get<Vec3>(12), (Vec3{ 0.5f, 0.25f, 3 }));
    EXPECT_EQ(state.Follow(48).Float(8), 0.75f);
    const Bytes transition = tree.Follow(60);
    EXPECT_EQ((transition.Get<std::array<int, 4>>(0)), (std::array{ 1, 0, 3, 0 }));
    // The start, the window and the start phase of the link follow one another as floats.
    EXPECT_EQ(transition.Get<Vec3>(16), (Vec3{ 0.5f, 0.25f, 0.125f }));
    EXPECT_EQ((transition.Get<std::array<int, 7>>(28)), (std::array{ 150, 1, 1, 1, 0, -1, 1 }));

    // Layer records take 36 bytes, so this is the second one, "Top", which refers to the tree.
    const Bytes set = Get(RESTYPE_ANIMMGR_LAYERS, "layers"), layer = { set.Follow(48).m_pStart + 36 };
    EXPECT_EQ(set.Text(120), "Base");
    EXPECT_EQ(layer.Int(0), 1);
    EXPECT_EQ(layer.Follow(4).m_pStart, tree.m_pStart);
    EXPECT_EQ(layer.Follow(8).Float(4), 0.5f);
    EXPECT_EQ((layer.Get<std::array<int, 6>>(12)), (std::array{ 2, 1, 0, 1, 3, 2 }));

    StreamMgr::Unload(m_pLoaded);
    // Unloading must also take the names out of the database, not just free the memory.
    EXPECT_FALSE(Get(RESTYPE_ANIMMGR_MOVETREE, "tree").m_pStart);
}

TEST_F(AnimFormats, FaceWrinklesAndCloth)
{
    // The weights are given with 7 before 2, to show that the writer sorts them.
    FacsAnimData{ { { { { 7, 0.5f }, { 2, 1 } }, { 0, 0.25f } } }, 24, 500 }.Write(m_pack, "face");
    AddWrinkleAnim(m_pack, "wrinkles", { { 1 }, { 2 } });
    ClothData cloth = {
        .m_particles = { { 1, 2, 3 }, { 4, 5, 6 } },
        .m_distances = { { 0, 1, 2, 3, 4 } },
        .m_angles = { { 0, 1, 0, 7, 8 } },
        .m_shapes = { { { CLOTH_SHAPE_CYLINDER, 0.5f, -1, 0, { 9 }, { 10 }, { 11 } }, { 0, 1 }, { 0 } } },
        .m_links = { { 0, 1 } }
    };
    // Distinct values for the two wind settings tell their offsets apart.
    cloth.m_settings.m_windStrength = 12;
    cloth.m_settings.m_windGain = 13;
    cloth.Write(m_pack, "cloth");
    Load();

    const Bytes face = Get(RESTYPE_FACSANIM, "face"), frame = face.Follow(28).Follow(16);
    EXPECT_EQ(
        (std::array{ face.Int(4), face.Int(12), face.Int(16), face.Int(20), frame.Int(0), frame.Int(4) }),
        (std::array{ 1, 24, 500, 1, 48, 2 }));
    EXPECT_EQ(frame.Float(12), 0.25f);
    // The lower half is the entry for 2 with 1.0 as a half float, 0x3C00, and the upper half the
    // one for 7 with 0.5, 0x3800. These two entries of 4 bytes after the first 40 make up the
    // frame size of 48.
    EXPECT_EQ(frame.Get<std::uint64_t>(40), 0x3800'0007'3C00'0002u);
    // A frame is twelve floats, or 48 bytes, so this is the first value of the second frame.
    EXPECT_EQ(Get(RESTYPE_WRINKLEANIM, "wrinkles").Follow(12).Float(48), 2);

    const Bytes c = Get(RESTYPE_CLOTH, "cloth"), shape = c.Follow(56);
    EXPECT_EQ((std::array{ c.Int(12), c.Int(24), c.Int(28), c.Int(36), c.Int(48), c.Int(60),
                           c.Follow(20).Int(20), c.Follow(32).Int(16), c.Follow(64).Int(4), shape.Int(8),
                           shape.Int(64), shape.Follow(68).Int(4), shape.Int(72) }),
              (std::array{ 2, 1, 4, 1, 1, 1, 6, 4, 1, -1, 2, 1, 1 }));
    // The test does not set 0.9 and -9.81, so they check the defaults of the settings.
    EXPECT_EQ((std::array{ c.Float(16), c.Float(84), c.Float(112), c.Float(160), c.Follow(44).Float(16),
                           shape.Float(16), shape.Float(32), shape.Float(48) }),
              (std::array<float, 8>{ 0.9f, -9.81f, 12, 13, 8, 9, 10, 11 }));
}

// Each word of each resource in turn gets a wrong value, before the game's own handler sees it.
TEST_F(AnimFormats, DamagedResourcesAreRefusedOrHarmless)
{
    // The pack below must hold a resource of each of these types. Without one, s_inRange would
    // stay true and the loop over the words would not end.
    constexpr GDBResType Types[] = { RESTYPE_ANIM,           RESTYPE_SKEL,         RESTYPE_ANIMMGR_MOVETREE,
                                     RESTYPE_ANIMMGR_LAYERS, RESTYPE_ANIMMGR_INFO, RESTYPE_CLOTH,
                                     RESTYPE_WRINKLEANIM,    RESTYPE_FACSANIM };
    // The callback is a plain function pointer and cannot capture, so what it needs has to be
    // static.
    static GDBResType s_type;
    static std::uint32_t s_word;
    static std::int32_t s_value;
    static bool s_inRange;
    const StreamMgr::Callback damage = [](GDBResType type, const char* name, void* data, int)
    {
        // The range is looked at only for the type in turn. With a chunk of 40 bytes, words 0 to 9
        // are changed, and word 10 clears s_inRange.
        if (type == s_type && (s_inRange = s_word < GameDB::GetDataMgr().GetChunkSize(name) / 4))
            static_cast<std::int32_t*>(data)[s_word] = s_value;
    };
    // A fresh start lets the damage be registered ahead of the handlers, so they are given the
    // changed words.
    StreamMgr::Shutdown();
    StreamMgr::Init();
    for (const GDBResType type : Types)
        StreamMgr::RegisterLoadCallback(type, damage);
    AnimHandlers::Register();
    // Refused resources may log on each of the many loads; the hook is put back at the end.
    const auto log = std::exchange(LogHook, NullFunc);

    m_rig.Add("FACs_joints_parent", "Tip", { 0, 2, 0 });
    MakeWalk(1).Write(m_pack, "walk");
    AnimInfoData info("info", "rig");
    AddTree(info);
    AnimLayersWriter layers(info);
    layers.AddTree("Base", "tree", { 1, 1, 1 });
    layers.AddAnim("Top", "walk", { 0, 0.5f });
    layers.Write(m_pack, "layers");
    info.Write(m_pack);
    FacsAnimData{ { 3, { { { 2, 1 } } } } }.Write(m_pack, "face");
    AddWrinkleAnim(m_pack, "wrinkles", { { 1 }, { 2 } }, TIP);
    ClothData{
        .m_particles = { { 1, 0, BODY }, { 0, 1, TIP } },
        .m_distances = { { 0, 1, 1, 1, 2 } },
        .m_angles = { { 0, 1, 0, 1, 0 } },
        .m_shapes = { { { CLOTH_SHAPE_ELLIPSOID, 0, ROOT, 0, { 1, 1, 1 } }, { 1 }, { 0 } } },
        .m_links = { { 0, 1 } }
    }.Write(m_pack, "cloth");
    m_rig.Write(m_pack, "rig");
    // The file is written once and loaded anew for every value, so each run has just one wrong
    // word.
    const std::string path = m_folder.Write("test.bin", m_pack.Write());

    // Takes a figure through its whole life with whatever was loaded. There is nothing to expect:
    // the test passes if every run comes to its end.
    const auto play = [&]
    {
        StreamPack* const pack = StreamMgr::LoadFile(path.c_str(), 0, HEAP_LOCATION_BIN);
        AnimObj* const object = AnimMgr::CreateAnimObj("walker");
        object->BindAnimLayers("layers", nullptr);
        object->BindCloth("cloth", nullptr);
        object->BindFacs("walk");
        object->PlayFacsAnim("face", true, 0);
        object->ForceState(0, "Mixed");
        // The object is forced into one state and asked for the other, so the link between them is
        // used as well.
        object->RequestState(0, "Idle", 100, 0);
        WrinkleSample wrinkles = { object->GetAnimOutput(),
                                   Find<WrinkleAnim>(RESTYPE_WRINKLEANIM, "wrinkles") };
        for (int frame = 0; frame < 4; ++frame)
        {
            object->SetParamValue(object->GetParamIndex("Speed"), 0.7f);
            Step(450);
            // A damaged wrinkle animation may not be found, and SampleAtTime reads through the
            // pointer without a check.
            if (!wrinkles.m_pAnim)
                continue;
            WrinkleAnim::SampleAtTime(&wrinkles, m_time);
            wrinkles.GetWeight();
        }
        object->Release();
        // This frees the object without waiting for its countdown. It refers to the pack's
        // resources, so it has to be gone before the unload.
        AnimMgr::FreeReleased();
        StreamMgr::Unload(pack);
    };
    for (const GDBResType type : Types)
        for (s_type = type, s_word = 0, s_inRange = true; s_inRange; ++s_word)
            for (const std::int32_t value : { -2, 1, 2, 1000, 0x7FFFFFFF })
            {
                s_value = value;
                play();
            }
    LogHook = log;
}
