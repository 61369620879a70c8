/*
 * Plays small movies and screens, built by each test, in a yard and checks what their links,
 * tracks and commands do to entities, the camera, the render settings and the hero. A test fills
 * the yard and the package first; EnterYard then writes the package into the yard's pack and
 * enters, so whatever the movie needs must be added before that. Play starts the movie by name,
 * and Run carries it past the moments of interest. Expectations read the live entities, bone
 * matrices or pictures of the screen.
 */
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "Base/StreamMgr.h"
#include "Camera/CameraMgr.h"
#include "Entity/AnimLocator.h"
#include "Entity/AnimatedObject.h"
#include "Entity/Clutter.h"
#include "Entity/DestructableCover.h"
#include "Entity/GameEffect.h"
#include "Entity/HitBox.h"
#include "Entity/LUTControl.h"
#include "Entity/LightEntity.h"
#include "Entity/SlowMotionControl.h"
#include "Game/src/GameLocal.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Npc/BramholdBikeNPC.h"
#include "Pfx/PfxPath.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/People.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/EffectData.h"
#include "SampleData/Formats/FontData.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/GameEventManager.h"
#include "gfx/Gfx.h"
#include "tests/scene/Machine.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>
#include <atomic>

namespace
{
// The fixture holds one location, one package and one movie called "Scene" that lasts 2 unless a
// test changes its length. The tests count on the hero's place at { 1, 0, 2 } as well.
class FrontEndBindingsScene : public SceneTest
{
protected:
    FrontEndBindingsScene() { m_yard.Floor(20, 20).Hero({ 1, 0, 2 }); }

    void EnterYard()
    {
        // The package has to be in the pack before the yard is entered, since entering is what
        // loads it.
        m_package.Write(m_yard.m_pack, "scene");
        Enter(m_yard);
    }
    static void Play(const char* name = "Scene")
    {
        // The movie is looked up and bound in one go, so the entities that its links name should
        // exist by now. The two steps let its first values arrive before a test looks.
        CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovieAndBind(name), CE_PLAY_ONCE, 0, false, nullptr);
        Step(2);
    }
    template<class Data>
    Data& AddLink(CeLinkKind kind)
    {
        // The link names no entity. The caller fills in its data through the reference that comes
        // back.
        return m_package.AddGameLink(kind, "")->GetData<Data>();
    }
    // One that places its entity.
    CeGameLink* AddPlacingLink(CeLinkKind kind, const char* entity, const Vec3& position)
    {
        CeGameLink* const link = m_package.AddGameLink(kind, entity);
        link->GetData<CePlacedLink>() = { 1, 1 };
        link->m_position = position;
        return link;
    }
    void AddClip(CeGameLink* model, const char* animation)
    {
        CeAnimClipTrack* const clip = m_movie.AddTrack<CeAnimClipTrack>(CE_TRACK_ANIM_CLIP);
        m_package.Refer(clip->m_pAnim, animation);
        // Refer names an animation to be loaded, while Point ties the track to an object of the
        // same package, here the link whose figure plays the clip.
        m_package.Point(clip->m_model, clip, model);
    }
    void Attach(CeObject* attached, CeGameLink* model, const char* bone)
    {
        CeBoneAttachTrack* const attach = m_movie.AddTrack<CeBoneAttachTrack>(CE_TRACK_BONE_ATTACH);
        // The model is the figure that owns the bone; the attached object is the one that is
        // carried along. Both belong to the same track.
        m_package.Point(attach->m_model, attach, model);
        m_package.Point(attach->m_attached, attach, attached);
        attach->m_boneName = m_package.GetName(bone);
    }
    // From the south, for as long as the movie plays.
    void AddCamera()
    {
        CeGameLink* const camera = m_package.AddGameLink(CE_LINK_CAMERA, "");
        camera->m_position = { 0, 2, -6 };
        camera->GetData<CeCameraLink>().m_fieldOfView = 90;
        // The link alone does not take over the view: the movie has to ask for the camera with
        // this command.
        m_movie.Fire("ActivateCutCam");
    }
    static Player& GetHero() { return *PlayerMgr::GetCurrentPlayer(); }

    Location m_yard;
    FrontEndPackage m_package;
    // It is built from m_package and so must be declared after it, as members are initialized in
    // the order of their declaration.
    MovieWriter m_movie = MovieWriter(m_package, "Scene").Length(2);
};
}

TEST_F(FrontEndBindingsScene, ALampFollowsTheHeroUntilItsScreenOrItselfGoes)
{
    AddLamp(m_yard.m_level, "Lamp", 0xFFFFFF, {}, 1);
    ScreenWriter screen(m_package, "Lantern");
    CeGameLink* const lamp = screen.AddGameLink(CE_LINK_LIGHT, "Lamp");
    // The low byte is red here: 0x0000FF is expected below as the colour { 1, 0, 0 }. The 6 comes
    // back as the outer radius.
    lamp->GetData<LightTrackValues>() = { 0x0000FF, 6, 3 };
    screen.AddGameLink(CE_LINK_CLUTTER, "Lamp"); // of another type
    auto* const beside = screen.OnShow().AddTrack<CeLocalTransformTrack>(CE_TRACK_LOCAL_TRANSFORM, lamp);
    // The reference is a second link that follows the player, so the lamp's link takes its place
    // from the hero. The flag below limits the track to the position.
    m_package.Point(beside->m_reference, beside, m_package.AddGameLink(CE_LINK_FOLLOWER, "Player"));
    beside->m_flags = beside->WritesPosition;
    EnterYard();

    CeScreen* const lantern = CeFrontEndMgr::FindScreen("Lantern");
    const PointLightValues& light = *Find<LightEntity>("Lamp")->m_pPoint;
    CeFrontEndMgr::DisplayScreen(lantern, 0);
    Step(2);
    EXPECT_NEAR(light.m_position.x, 1, 0.01);
    // The hero stands at z 2 and the lamp is expected at -2: the sign of z changes between the
    // follower and the lamp.
    EXPECT_NEAR(light.m_position.z, -2, 0.01);
    EXPECT_EQ(light.m_colour, (Vec3{ 1, 0, 0 }));
    EXPECT_EQ(light.m_outerRadius, 6);
    CeFrontEndMgr::RemoveScreen(lantern);
    EXPECT_EQ(light.m_colour, Vec3{});

    // Shown again so that the lamp ends while its link is bound. The link must let go of it, and
    // the last step then runs the screen with nothing left to light.
    CeFrontEndMgr::DisplayScreen(lantern, 0);
    GameDB::Terminate(&Find<LightEntity>("Lamp")->m_handle);
    EXPECT_EQ(lantern->m_pGameLinks->m_pBound, nullptr);
    Step();
}

TEST_F(FrontEndBindingsScene, AMovieSetsTheRenderParametersThatItNames)
{
    AddTexture(m_yard.m_pack, "gradient", Picture(0x80FFFFFF));
    m_yard.m_pack.Add(RESTYPE_FILE, "late").AddText("BLOOM_power float 7\n");
    AddLink<CeDepthOfFieldLink>(CE_LINK_DEPTH_OF_FIELD) = { 1, 5, 0.5f, 2, 8 };
    // m_used chooses the fields that count. With 4 the minimum of 0.25 arrives, while the maximum
    // keeps its former value in spite of the 99.
    AddLink<CeToneMappingLink>(
        CE_LINK_TONE_MAPPING) = { .m_minScalar = 0.25f, .m_maxScalar = 99, .m_used = 4 };
    // The mip factors and the tint arrive and the power stays as it was. The first component of
    // the tint is the third byte from below, so 0x04030201 gives 3.
    AddLink<CeBloomLink>(
        CE_LINK_BLOOM) = { .m_mipFactors = { 0, 0, 0, 3 }, .m_tint = 0x04030201, .m_used = 0x180 };
    AddLink<CeFogLink>(CE_LINK_FOG) = { 0xFF, { 1, 2, 3, 4 } };
    AddLink<CeColourGradingLink>(CE_LINK_COLOUR_GRADING) = { 1, 0.5f, 0.75f };
    CeLensVignetteLink& vignette = AddLink<CeLensVignetteLink>(CE_LINK_LENS_VIGNETTE);
    // The colour is expected as 0x04010203: the top byte stays where it is and the lower three
    // change their order.
    vignette = { .m_tessellation = 8, .m_colour = 0x04030201, .m_enabled = 1 };
    m_package.Refer(vignette.m_pTexture, "TEX:gradient");
    CeGameLink* const sun = m_package.AddGameLink(CE_LINK_KEY_LIGHT, "");
    sun->m_rotation = QuatFromAxisAngle({ 1, 0, 0 }, 90 * DegreesToRadians);
    // 0xFF00 is full green, and the intensity of 2 multiplies it, so the y of the light's colour
    // becomes 1 * 2 = 2.
    sun->GetData<CeKeyLightLink>() = { .m_colour = 0xFF00, .m_intensity = 2 };
    // The missing file comes first on purpose: the one behind it must still be loaded and set the
    // power to 7.
    m_movie.At(1).LoadRenderParameters("FILE:missing").LoadRenderParameters("FILE:late");
    EnterYard();

    // The reference shows each later change, while the copy keeps the values from before the movie
    // for the fields that must not move.
    const RenderSettings& settings = RenderMgr::GetSettings();
    const RenderSettings before = settings;
    Play();
    EXPECT_EQ(std::tuple(settings.m_dof.m_enabled, settings.m_dof.m_focalDistance, settings.m_dof.m_amount),
              std::tuple(true, 5, 0.5f));
    EXPECT_EQ(std::tuple(settings.m_hdr.m_minScalar, settings.m_hdr.m_maxScalar),
              std::tuple(0.25f, before.m_hdr.m_maxScalar));
    EXPECT_EQ(
        std::tuple(settings.m_bloom.m_mipFactors[3], settings.m_bloom.m_tint[0], settings.m_bloom.m_power),
        std::tuple(3, 3, before.m_bloom.m_power));
    EXPECT_EQ(std::tuple(settings.m_fogColour.x, settings.m_fogKonst.w, settings.m_lut.m_blend),
              std::tuple(1, 4, 0.75f));
    EXPECT_EQ(settings.m_lensVignettes[0].m_colours[8], 0x04010203u);
    EXPECT_NE(settings.m_lensVignettes[0].m_pTexture, nullptr);
    EXPECT_NEAR(settings.m_keyLightDir.y, 1, 1e-5);
    EXPECT_EQ(settings.m_keyLightColour.y, 2);
    Run(1.1f);
    EXPECT_EQ(settings.m_bloom.m_power, 7);
    Leave();
    EXPECT_EQ(settings.m_lensVignettes[0].m_pTexture, nullptr);
    // The settings outlive the scene, so they go back to their defaults lest the next test start
    // with this movie's values.
    RenderMgr::GetSettings() = {};
}

TEST_F(FrontEndBindingsScene, AMovieHoldsTheCutSceneCameraUntilItGivesItBackOrEnds)
{
    CeGameLink* const camera = m_package.AddGameLink(CE_LINK_CAMERA, "");
    camera->m_position = { 0, 9, 0 };
    camera->GetData<CeCameraLink>().m_fieldOfView = 45;
    // The request with "soon", which is no number, comes on top of a plain one and must not
    // disturb it. At 0.5 the camera is given back.
    m_movie.Fire("ActivateCutCam").Fire("ActivateCutCam", "soon").At(0.5f).Fire("DeactivateCutCam", "0");
    m_movie.At(1);
    // Twenty requests at one moment are more than the 16 that the log message speaks of. The
    // camera must be held all the same and let go at the end.
    for (int i = 0; i < 20; ++i)
        m_movie.Fire("ActivateCutCam");
    EnterYard();
    const auto isCutScene = [] { return CameraMgr::GetActiveCameraType() == CAMERA_CUT_SCENE; };
    // No movie is playing yet, so the same command must leave the camera alone.
    GameEventManager::Fire("ActivateCutCam", nullptr);
    Step();
    EXPECT_FALSE(isCutScene());
    Play();
    EXPECT_EQ(RenderMgr::GetCamera().m_world.GetTranslation().y, 9);
    EXPECT_FLOAT_EQ(RenderMgr::GetCamera().m_fieldOfView, 45 * DegreesToRadians);
    // The waits add up to 0.6, 1.2 and 2.2: after the camera is given back at 0.5, after the burst
    // at 1, and after the movie's end at 2.
    Run(0.6f);
    EXPECT_FALSE(isCutScene());
    Run(0.6f);
    EXPECT_TRUE(isCutScene());
    EXPECT_TRUE(WasLogged("More than 16 requests"));
    Run(1);
    EXPECT_FALSE(isCutScene());
}

TEST_F(FrontEndBindingsScene, CommandsSteerTheSceneAndTakeMissingData)
{
    ScreenWriter(m_package, "Hint").OnIntro().At(0.2f).Fire("PressButton");
    EnterYard();
    Player& hero = *PlayerMgr::GetCurrentPlayer();
    // The commands take the name without its prefix, so the part after the colon is passed on.
    const char* const name = strchr(GameDB::GetName(&hero.m_handle), ':') + 1;
    GameEventManager::Fire("HideObject", name);
    EXPECT_FALSE(hero.m_visible);
    GameEventManager::Fire("ShowObject", name);
    EXPECT_TRUE(hero.m_visible);
    // Cleared first, so that the expectation can tell that the command has set it.
    hero.m_pAnimObj->m_initClocks = false;
    GameEventManager::Fire("ClearAnim", name);
    EXPECT_TRUE(hero.m_pAnimObj->m_initClocks);
    GameEventManager::Fire("FadeOut", "2");
    EXPECT_EQ(std::tuple(g_game.m_fade.m_duration, g_game.m_fade.m_end), std::tuple(2, 1));
    // Data that is no number falls back to a duration of 0.5. The end is 0 for fading in and 1 for
    // fading out.
    GameEventManager::Fire("FadeIn", "slowly");
    EXPECT_EQ(std::tuple(g_game.m_fade.m_duration, g_game.m_fade.m_end), std::tuple(0.5f, 0));

    // Ten commands, each with an unknown name, the hero's name and null, make 30 calls. Nothing is
    // expected of them but that the scene goes on.
    for (const char* command :
         { "PressButton", "ShowObject", "HideObject", "ClearAnim", "LipFlap", "FadeIn", "DynamoReset",
           "DynamoResetBindpose", "GameEffectKill", "GameEffectSetBezier" })
        for (const char* data : { "Nobody", name, static_cast<const char*>(nullptr) })
            GameEventManager::Fire(command, data);

    // The screen's own intro presses the button at 0.2, so by 0.3 the screen must have closed
    // itself.
    CeScreen* const hint = CeFrontEndMgr::FindScreen("Hint");
    CeFrontEndMgr::DisplayScreen(hint, 0);
    Run(0.3f);
    EXPECT_FALSE(CeFrontEndMgr::IsScreenActive(hint));
}

TEST_F(FrontEndBindingsScene, AMovieStagesAFigureWithAnEffectInItsHand)
{
    AddPerson(m_yard.m_pack, "actor");
    AddEffects(m_yard.m_pack);
    m_yard.Entity("Actor", "AnimatedObject")
        .SetText("SkinMesh", "actor")
        .SetText("AnimatedGFF", "person/idle");
    PlaceEffect(m_yard.m_level, "Flame", "torch", {});

    CeGameLink* const figure = AddPlacingLink(CE_LINK_ANIMATED_OBJECT, "Actor", { 2, 0, 3 });
    AddClip(figure, "ANM:person/wave");
    CeLookAtTrack* const look = m_movie.AddTrack<CeLookAtTrack>(CE_TRACK_LOOK_AT_BONE);
    m_package.Point(look->m_model, look, figure);
    look->m_boneNames[0] = m_package.GetName("Head");
    // The look starts at 1, which lets the test see the head before and after. Its target lies far
    // off at x 100, so the head's axis should swing from z to almost pure x.
    look->m_start = 1;
    CeLookAtKey* const key = m_movie.AddKey<CeLookAtKey>(look, 0);
    key->m_position = { 100, 1.6f, -3 };
    key->m_rotation = QuatIdentity;

    CeGameLink* const flame = m_package.AddGameLink(CE_LINK_EFFECT, "Flame");
    flame->GetData<CeEffectLink>() = { .m_tint = 0xFFFFFFFF, .m_plays = 1 };
    // The marker rides on the same hand as the flame, so the place of one can be checked against
    // that of the other.
    CeObject* const marker = m_package.AddLocator("Marker", {});
    Attach(flame, figure, "LeftHand");
    Attach(marker, figure, "LeftHand");
    m_package.AddSpline("Arc", { {}, { 0, 1, 0 }, { 1, 1, 0 }, { 1, 0, 0 } });
    MovieWriter(m_package, "Bend").Fire("GameEffectSetBezier", "Arc", "Flame").Fire("HideObject", "Actor");
    // The flame plays from the start and is switched off at 1.8, before the last check at about
    // 2.2.
    m_movie.Switch(&flame->GetData<CeEffectLink>().m_plays, { { 0, 1 }, { 1.8f, 0 } });
    EnterYard();

    const AnimatedObject& actor = *Find<AnimatedObject>("Actor");
    const GameEffect& effect = *Find<GameEffect>("Flame");
    // The pointer above belongs to the package being written. This is the loaded counterpart, the
    // first named object of the movie's package.
    const CeObject& loadedMarker = *CeFrontEndMgr::FindMovie("Scene")->m_pPackage->m_pNamedObjects;
    EXPECT_FALSE(actor.m_visible);
    Play();
    Run(0.8f);
    EXPECT_TRUE(actor.m_visible && effect.IsRunning());
    Vec3 hand;
    effect.GetPosition(&hand);
    EXPECT_GT(hand.y, 1.4f);
    EXPECT_LT(Distance(Flattened(hand), { 2, 0, 3 }), 1);
    // The marker's z has the opposite sign to the world's, hence the -hand.z.
    EXPECT_LT(Distance(loadedMarker.m_position, { hand.x, hand.y, -hand.z }), 0.1f);
    const int head = actor.m_pAnimObj->GetBoneIndex("Head");
    // frameParity ^ 1 picks the pose buffer of the other parity, not the one of the current frame.
    const auto getHeadAxis = [&]
    { return actor.m_pAnimObj->GetAnimOutput()->m_pWorldMatrices[frameParity ^ 1][head].GetRow(2); };
    EXPECT_GT(getHeadAxis().z, 0.8f);
    TakePicture("staged figure");
    Run(0.4f);
    EXPECT_GT(getHeadAxis().x, 0.99f);
    Run(1);
    EXPECT_FALSE(effect.IsRunning());

    // Nothing is stepped between this call and the checks: commands at the start of a movie are
    // carried out as it begins to play.
    CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovie("Bend"), CE_PLAY_ONCE, 0, false, nullptr);
    EXPECT_FALSE(actor.m_visible);
    ASSERT_NE(effect.m_pBezierPath, nullptr);
    EXPECT_EQ(effect.m_pBezierPath->m_pSegments[1].m_start.x, 1);
}

TEST_F(FrontEndBindingsScene, LinksCarryTheirEntitiesAndLetGoWhenThoseEnd)
{
    AddProp(m_yard.m_pack, m_yard.m_level, "Block", "planks", { 1, 1, 1 }, { 8, 0, 8 });
    m_yard.Entity("Prop", "Clutter").SetText("RenderMesh", "Block");
    // Only this wall may be moved by a movie. "Fixed" lacks the setting, and its link at the
    // origin must leave it at z 9.
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Wall", { -8, 0, 8 }).Set("CutSceneControlled", true);
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Fixed", { 0, 0, 9 });
    AddCharacter(m_yard.m_pack, m_yard.m_level, "Rider", "BramholdBikeNPC", {}, { 8, 0, 0 });
    m_yard.Entity("Box", "HitBox").Set("Size", Vec3{ 1, 1, 1 });
    m_yard.Entity("Mark", "AnimLocator");
    const struct
    {
        CeLinkKind kind;
        const char* name;
        Vec3 place;
        // A function and not a reference, because the entities do not exist until the yard has
        // been entered.
        const Matrix44& (*getMatrix)();
        float forward; // 1 as its link, -1 turned half round
    } cases[] = { { CE_LINK_CLUTTER, "Prop", { -1, 2, 1 },
                    []() -> auto const& { return Find<Clutter>("Prop")->m_worldMatrix;
}
, 1
}
, { CE_LINK_HIT_BOX, "Box", { 5, 5, 5 }, []() -> auto const& { return Find<HitBox>("Box")->m_matrix;
}
, 1
}
, { CE_LINK_ANIM_LOCATOR, "Mark", { 1, 2, 3 },
    []() -> auto const& { return Find<AnimLocator>("Mark")->m_worldMatrix;
}
, -1
}
, { CE_LINK_COVER, "Wall", { -4, 1, 2 },
    []() -> auto const& { return Find<DestructableCover>("Wall")->m_matrix;
}
, -1
}
, { CE_LINK_BIKE_RIDER, "Rider", { 3, 1, 0 }, []() -> auto const& { return Find<NPC>("Rider")->m_worldMatrix;
}
, -1
}
,
}
;
// The links are added in the order of the table, and the last loop of the test relies on it when
// it walks the package's list in step with the cases.
for (const auto& c : cases)
    if (CeGameLink* const link = AddPlacingLink(c.kind, c.name, c.place); c.kind == CE_LINK_BIKE_RIDER)
    {
        AddClip(link, "ANM:person/wave");
        Attach(m_package.AddLocator("Hand", {}), link, "LeftHand");
    }
AddPlacingLink(CE_LINK_COVER, "Fixed", {});
AddCamera();
EnterYard();

const CePackage& package = *CeFrontEndMgr::FindMovie("Scene")->m_pPackage;
Play();
Run(0.8f);
for (const auto& c : cases)
{
    EXPECT_LT(Distance(c.getMatrix().GetTranslation(), c.place), 0.05f) << c.name;
    EXPECT_NEAR(c.getMatrix().GetRow(2).z, c.forward, 0.01f) << c.name;
}
EXPECT_EQ(Find<DestructableCover>("Fixed")->m_matrix.GetTranslation().z, 9);
// The first named object is "Hand", which rides on the rider's left hand. With the rider placed at
// height 1, the wave has to lift it above 2.4.
EXPECT_GT(package.m_pNamedObjects->m_position.y, 2.4f); // raised
EXPECT_NEAR(package.m_pNamedObjects->m_position.x, 3, 0.8f);
const ScreenPicture staged = TakePicture("staged things");
GameEventManager::Fire("HideObject", "Prop");
EXPECT_GT(TakePicture("staged things, one hidden").GetDifference(staged), 0.002f);

// Each entity is ended while its link is bound, and the link must forget it at once. The steps at
// the end then run with those links empty.
const CeGameLink* link = package.m_pGameLinks;
for (const auto& c : cases)
{
    GDBHandle entity;
    FindEntity(c.name, &entity, nullptr);
    GameDB::Terminate(&entity);
    EXPECT_EQ(link->m_pBound, nullptr) << c.name;
    link = static_cast<const CeGameLink*>(link->m_pNext.Get());
}
Step(2);
}

TEST_F(FrontEndBindingsScene, AMovieWalksTheHeroWithHisAnimationAndGivesHimBack)
{
    CeGameLink* const link = AddPlacingLink(CE_LINK_PLAYER, "Aldren", {});
    // He goes from x -2 to 2 in a time of 2. At about 0.8, which is 0.76 and the two steps of
    // Play, he should be at -2 + 4 * 0.8 / 2 = -0.4.
    m_movie.Animate(&link->m_position, { { 0, { -2, 0, -2 } }, { 2, { 2, 0, -2 } } });
    AddClip(link, "ANM:person/wave");
    AddCamera();
    EnterYard();
    const int hand = GetHero().m_pAnimObj->GetBoneIndex("LeftHand");
    const auto getHandHeight = [hand] {
        return GetHero()
            .m_pAnimObj->GetAnimOutput()
            ->m_pWorldMatrices[frameParity ^ 1][hand]
            .GetTranslation()
            .y;
    };

    Play();
    Run(0.76f);
    EXPECT_LT(Distance(GetHero().m_worldMatrix.GetTranslation(), { -0.4f, 0, -2 }), 0.1f);
    EXPECT_NEAR(GetHero().m_worldMatrix.GetRow(2).z, -1, 0.01f);
    EXPECT_GT(getHandHeight(), 1.4f);
    TakePicture("staged hero");
    // Well past the end the arm is down and the camera free, but he stays where the movie left
    // him. Holding W then shows that he obeys the keys again.
    Run(2);
    EXPECT_LT(getHandHeight(), 1.2f);
    EXPECT_NE(CameraMgr::GetActiveCameraType(), CAMERA_CUT_SCENE);
    const Vec3 left = GetHero().m_worldMatrix.GetTranslation();
    EXPECT_LT(Distance(left, { 2, 0, -2 }), 0.2f);
    Hold('W');
    Run(1);
    EXPECT_GT(Distance(GetHero().m_worldMatrix.GetTranslation(), left), 1);
}

TEST_F(FrontEndBindingsScene, ThingsRideOnABoneOfASpeakingFigure)
{
    AddPerson(m_yard.m_pack, "actor");
    m_yard.Entity("Actor", "AnimatedObject")
        .SetText("SkinMesh", "actor")
        .SetText("AnimatedGFF", "person/idle")
        .SetText("FacsPoses", Person::FacsPoses);
    m_yard.Entity("Prop", "Clutter");
    m_yard.Entity("Box", "HitBox").Set("Size", Vec3{ 0.1f, 0.1f, 0.1f });
    m_yard.Entity("Hat", "AnimatedObject");
    AddLamp(m_yard.m_level, "Lamp", 0xFFFFFF, {}, 1);
    CeGameLink* const figure = AddPlacingLink(CE_LINK_ANIMATED_OBJECT, "Actor", { -3, 0, 4 });
    // The first entry spells out the pair so that the type of the list can be deduced. The camera
    // names no entity, as its link drives the view itself.
    for (const auto& [kind, name] : { std::pair(CE_LINK_CLUTTER, "Prop"),
                                      { CE_LINK_HIT_BOX, "Box" },
                                      { CE_LINK_ANIMATED_OBJECT, "Hat" },
                                      { CE_LINK_LIGHT, "Lamp" },
                                      { CE_LINK_CAMERA, "" } })
        Attach(m_package.AddGameLink(kind, name), figure, "Head");
    CeAnimPhaseTrack* const speech =
        m_movie.Fire("ActivateCutCam").AddTrack<CeAnimPhaseTrack>(CE_TRACK_ANIM_PHASE);
    m_package.Refer(speech->m_pAnim, GameDB::GetPrefix(RESTYPE_FACSANIM) + std::string("person/talk"));
    m_package.Point(speech->m_model, speech, figure);
    EnterYard();

    const AnimObj& actor = *Find<AnimatedObject>("Actor")->m_pAnimObj;
    // The mouth counts as open when the axes of jaw and head differ by more than about 3.6
    // degrees, whose cosine is 0.998.
    const auto isMouthOpen = [&]
    {
        const Matrix44* const bones = actor.GetAnimOutput()->m_pWorldMatrices[frameParity ^ 1];
        return bones[actor.GetBoneIndex("Jaw")].GetRow(2).Dot(bones[actor.GetBoneIndex("Head")].GetRow(2)) <
               0.998f;
    };
    // Without the movie the mouth must stay shut, which proves that the speech is what opens it
    // later.
    EXPECT_FALSE(RunUntil(isMouthOpen, 1));
    Play();
    EXPECT_TRUE(RunUntil(isMouthOpen, 1.5f));
    const Vec4& lamp = Find<LightEntity>("Lamp")->m_pPoint->m_position;
    // The places stand in the order in which the things were attached, so the index printed on a
    // failure tells which one is off. All should be near the figure's { -3, 0, 4 }, raised to the
    // height of the head.
    const Vec3 places[] = { Find<Clutter>("Prop")->m_worldMatrix.GetTranslation(),
                            Find<HitBox>("Box")->m_matrix.GetTranslation(),
                            Find<AnimatedObject>("Hat")->m_matrix.GetTranslation(),
                            { lamp.x, lamp.y, lamp.z },
                            RenderMgr::GetCamera().m_world.GetTranslation() };
    for (const Vec3& place : places)
        EXPECT_LT(Distance(place, { -3, 1.6f, 4 }), 0.15f) << &place - places;
}

TEST_F(FrontEndBindingsScene, AMovieDrivesTheSideCar)
{
    m_yard.Add("Passenger").Set("EntityType", "PlayerSidecar").SetText("RenderMesh", "Aldren");
    AddPlacingLink(CE_LINK_SIDE_CAR, "Passenger", { 3, 5, 0 });
    EnterYard();
    // The handle is copied first, because it is still needed once the player has been removed from
    // PlayerMgr.
    const GDBHandle walker = GetHero().m_handle;
    PlayerMgr::RemovePlayer(walker);
    GameDB::Terminate(&walker);
    // The passenger is created before Play, so that the movie finds somebody to bind its link to.
    CreateEntity("Passenger");
    Play();
    const Player& passenger = *static_cast<Player*>(FindEntity("Passenger"));
    EXPECT_EQ(passenger.m_worldMatrix.GetTranslation(), (Vec3{ 3, 5, 0 }));
}

TEST_F(FrontEndBindingsScene, AMovieSlowsTheClockAndGradesThePicture)
{
    // "Slow" takes its amount straight from the movie. "Own" has no such setting, so the 0.5 of
    // its link must not make it active.
    AddSlowMotion(m_yard.m_level, "Slow", 0.1f).Set("SlowMotionDrivenDirectly", true);
    AddSlowMotion(m_yard.m_level, "Own", 0.1f);
    AddColourLook(m_yard.m_pack, m_yard.m_level, "Red", 0xFF0000).Set("DrivenByTimeLine", true);
    const auto addAmount = [this](CeLinkKind kind, const char* name)
    { return &m_package.AddGameLink(kind, name)->GetData<CeAmountLink>().m_amount; };
    // Both amounts hold until 1 and reach their resting values by 1.1: full speed for the clock,
    // no grading for the picture. After that neither control may be active.
    m_movie.Animate(addAmount(CE_LINK_SLOW_MOTION, "Slow"), { { 1, 0.5f }, { 1.1f, 1 } })
        .Animate(addAmount(CE_LINK_LUT_CONTROL, "Red"), { { 1, 1 }, { 1.1f, 0 } });
    *addAmount(CE_LINK_SLOW_MOTION, "Own") = 0.5f;
    EnterYard();
    // The red must beat twice the green by more than 20: beside a green of 50 it has to be above
    // 120.
    const auto isRed = [](int red, int green, int) { return red > 2 * green + 20; };

    Play();
    Run(0.7f);
    EXPECT_FLOAT_EQ(g_gameClock.m_scaledStepSeconds, g_gameClock.m_stepSeconds / 2);
    EXPECT_FALSE(Find<SlowMotionControl>("Own")->IsActive());
    RenderMgr::GetSettings().m_lut.m_enabled = true;
    EXPECT_GT(TakePicture("graded by a movie").GetShare(isRed), 0.5f);
    Run(1.2f);
    EXPECT_FLOAT_EQ(g_gameClock.m_scaledStepSeconds, g_gameClock.m_stepSeconds);
    EXPECT_FALSE(Find<SlowMotionControl>("Slow")->IsActive() || Find<LUTControl>("Red")->IsActive());
}

TEST_F(FrontEndBindingsScene, EffectsLieOnAndBehindTheirScreen)
{
    AddEffects(m_yard.m_pack);
    EffectData disc;
    // The one burst lives for 100, far longer than the test, so the discs are there whenever a
    // picture is taken.
    disc.AddLayer("fx_glow", ParticleLook::Plain).Burst(4).Life(100).Size(2).Tinted().OverScene();
    disc.Write(m_yard.m_pack, "disc");
    PlaceEffect(m_yard.m_level, "Over", "disc", { -1.5f, 2, 0 }, 0xFFFF0000)
        .Set("FrontendEffect", true)
        .Set("OnScreen", "Card");
    PlaceEffect(m_yard.m_level, "Under", "disc", { 1.5f, 2, 0 }, 0xFF00FF00)
        .Set("FrontendEffect", true)
        .Set("OnScreen", "Card")
        .Set("BehindScreen", true);
    // The card reaches from 0 to 3.6 in height, so one edge crosses the middle of the picture. The
    // camera, at height 2, sees the discs there, and the edge cuts the green one in half.
    ScreenWriter(m_package, "Card").Sprite({ 0, 1.8f }, { 12.8f, 3.6f }).Colour(ScreenColour(0x000060));
    ScreenWriter(m_package, "Below").Sprite({}, ScreenWriter::FullSize).Colour(ScreenColour(0x202020));
    AddCamera(); // they stand in the world all the same
    EnterYard();
    Play();
    const auto isRed = [](int red, int green, int) { return red > green + 30; };
    const auto isGreen = [](int red, int green, int) { return green > red + 30; };

    // With another screen up and "Card" not shown, its effects must not be drawn.
    CeFrontEndMgr::DisplayScreen(CeFrontEndMgr::FindScreen("Below"), 0);
    Run(0.2f);
    EXPECT_EQ(TakePicture("effects without their screen").GetShare(isRed), 0);
    CeFrontEndMgr::DisplayScreen(CeFrontEndMgr::FindScreen("Card"), 1);
    const ScreenPicture picture = TakePicture("effects of a screen");
    EXPECT_GT(picture.GetShare(isGreen), 0.0005f);
    // The red disc lies over the card and is seen whole, the green one lies behind it and is half
    // hidden, so the shares should be about 2 to 1.
    EXPECT_NEAR(picture.GetShare(isRed) / picture.GetShare(isGreen), 2, 0.4f); // the card hides half of one
}

TEST_F(FrontEndBindingsScene, ParticlesFollowASplineUntilTheirEffectIsKilled)
{
    AddEffects(m_yard.m_pack);
    EffectData beads;
    beads.AddLayer("fx_glow", ParticleLook::Plain)
        .Rate(30)
        .Life(1)
        .Size(0.5f)
        .Colour(0xFFFF0000)
        .m_record.m_boneEmission = 1;
    beads.Write(m_yard.m_pack, "beads");
    PlaceEffect(m_yard.m_level, "Beads", "beads", {}).Set("FollowPath", true).Set("BezierPath", "Low");
    m_package.AddSpline("Low", { { -4, 0.5f, 0 }, { -1, 0.5f, 0 }, { 1, 0.5f, 0 }, { 4, 0.5f, 0 } });
    // The middle of this curve is at (0.5 + 3 * 5 + 3 * 5 + 0.5) / 8 = 3.875, the height that is
    // looked for below. On the flat line it is 0.5.
    m_package.AddSpline("Arch", { { -4, 0.5f, 0 }, { -2, 5, 0 }, { 2, 5, 0 }, { 4, 0.5f, 0 } });
    AddCamera();
    // The movie is made longer so that its camera holds through all three pictures.
    m_movie.At(1.5f).Fire("GameEffectSetBezier", "Arch", "Beads").Length(9);
    EnterYard();
    const auto isRedAt = [](const ScreenPicture& picture, float height)
    {
        // The camera stands 6 away at height 2 with a field of view of 90 degrees, so the picture
        // is 12 wide there. At 16 to 9 a height of 3.875 lies at 0.5 - 1.875 / 12 * 16 / 9, or
        // about 0.22 from the top.
        const std::uint32_t colour =
            picture.At(0.5f, 0.5f - (height - 2) / 12 * picture.m_width / picture.m_height);
        return int(colour >> 16) > int(colour >> 8 & 255) + 60;
    };

    Play();
    Run(1.2f);
    const ScreenPicture low = TakePicture("particles on a line");
    EXPECT_TRUE(isRedAt(low, 0.5f) && !isRedAt(low, 3.875f));
    // This is 1.2 after the change of path, longer than the life of 1, so no particle born on the
    // line is left.
    Run(1.5f);
    const ScreenPicture arch = TakePicture("particles on an arch");
    EXPECT_TRUE(!isRedAt(arch, 0.5f) && isRedAt(arch, 3.875f));
    GameEventManager::Fire("GameEffectKill", "Beads");
    EXPECT_FALSE(isRedAt(TakePicture("particles killed"), 3.875f));
}

TEST_F(FrontEndBindingsScene, TheClothCommandsPutACapeBackInItsPlace)
{
    AddPerson(m_yard.m_pack, "actor");
    m_yard.Entity("Actor", "AnimatedObject")
        .SetText("SkinMesh", "actor")
        .SetText("AnimatedGFF", "person/idle");
    CeGameLink* const figure = AddPlacingLink(CE_LINK_ANIMATED_OBJECT, "Actor", {});
    // The figure glides along z at 6 per unit of time, which keeps the cape streaming out behind
    // it.
    m_movie.Animate(&figure->m_position, { { 0, {} }, { 20, { 0, 0, -120 } } });
    EnterYard();
    const AnimObj& actor = *Find<AnimatedObject>("Actor")->m_pAnimObj;
    const auto getTrail = [&]
    {
        const AnimOutput& pose = *actor.GetAnimOutput();
        float hindmost = 0;
        // The trail is the greatest z of any bone, and never less than 0.
        for (int bone = 0; bone < pose.m_pSkeleton->m_boneCount; ++bone)
            hindmost = std::max(hindmost, pose.m_pWorldMatrices[frameParity ^ 1][bone].GetTranslation().z);
        return hindmost;
    };
    Play();
    for (const char* command : { "DynamoReset", "DynamoResetBindpose" })
        for (const char* data : { "Actor", "all others" })
        {
            // The cape needs this time to stream out again after the reset before, or there would
            // be nothing to shorten.
            Run(1);
            const float trail = getTrail();
            GameEventManager::Fire(command, data);
            Step();
            EXPECT_LT(getTrail(), trail - 0.05f) << command << ' ' << data;
        }
}

TEST_F(FrontEndBindingsScene, TheLoadingScreenIsDrawnWhileTheLocationLoads)
{
    m_package.Write(m_yard.m_pack, "scene");
    // The steps of EnterYard are taken one by one here, because the callback has to be registered
    // before loading starts.
    Provide(m_yard, 0);
    const StreamMgr::Callback watch = [](GDBResType, const char*, void*, int)
    {
        const std::uint32_t first = frameCounter;
        Machine::SetDrawing(true);
        // The load is held up until four frames have been counted or the front end is no longer
        // busy. The counter is read atomically because it advances on another thread meanwhile,
        // and the unsigned difference stays right if it wraps.
        while (CeFrontEndMgr::IsBusy() && std::atomic_ref(frameCounter) - first < 4)
            Sleep(5);
        Machine::SetDrawing(false);
    };
    StreamMgr::RegisterLoadCallback(RESTYPE_FRONTEND, watch);
    Enter();
    // Taken off again, or later loads of front-end data would be held up as well.
    StreamMgr::UnregisterLoadCallback(RESTYPE_FRONTEND, watch);
    const auto isText = [](int red, int green, int blue) { return std::min({ red, green, blue }) > 170; };
    EXPECT_GT(KeepLastPicture("loading screen").GetShare(isText), 0.001f);
    EXPECT_FALSE(CeFrontEndMgr::IsScreenActive(CeFrontEndMgr::FindScreen("LOAD_SCN")));
}

TEST_F(FrontEndBindingsScene, ThePicturesOfTheMouseButtonsChangePlacesWithTheButtons)
{
    using Set = BmpButtonImageSet;
    // The two pictures differ in width, 4 for the left button and 8 for the right, so the width
    // alone tells which one a glyph shows.
    AddButtonImages(m_yard.m_pack, "mouse",
                    { { Set::LeftMouseButton, 99, Picture(4, 4, [](int, int) { return ~0u; }) },
                      { Set::RightMouseButton, 99, Picture(8, 8, [](int, int) { return ~0u; }) } });
    EnterYard();
    const BmpFont& font = *BmpFontMgr::FindFont(1, "BMPFONT:any", 20);
    // Swapping is a setting of Windows that affects the whole desktop, so the round with false
    // comes last and leaves the buttons unswapped.
    for (const bool swapped : { true, false })
    {
        SwapMouseButton(swapped);
        EXPECT_EQ(BmpFontMgr::FindGlyph(font, Set::LeftMouseButton)->m_width, swapped ? 8 : 4);
        EXPECT_EQ(BmpFontMgr::FindGlyph(font, Set::RightMouseButton)->m_width, swapped ? 4 : 8);
    }
}
