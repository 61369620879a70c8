#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "Camera/CameraMgr.h"
#include "Entity/AnimatedObject.h"
#include "Entity/GameEffect.h"
#include "Entity/LightEntity.h"
#include "Game/src/GameLocal.h"
#include "Pfx/PfxPath.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/GameEventManager.h"
#include "gfx/Gfx.h"
#include "tests/scene/SceneTest.h"

namespace
{
class FrontEndBindingsScene : public SceneTest
{
protected:
    FrontEndBindingsScene() { m_yard.Floor(20, 20).Hero({ 1, 0, 2 }); }

    void EnterYard()
    {
        m_package.Write(m_yard.m_pack, "scene");
        Enter(m_yard);
    }
    static void Play(const char* name = "Scene")
    {
        CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovieAndBind(name), CE_PLAY_ONCE, 0, false, nullptr);
        Step(2);
    }
    template<class Data>
    Data& AddLink(CeLinkKind kind)
    {
        return m_package.AddGameLink(kind, "")->GetData<Data>();
    }

    Location m_yard;
    FrontEndPackage m_package;
    MovieWriter m_movie = MovieWriter(m_package, "Scene").Length(2);
};
}

TEST_F(FrontEndBindingsScene, ALampFollowsTheHeroUntilItsScreenOrItselfGoes)
{
    AddLamp(m_yard.m_level, "Lamp", 0xFFFFFF, {}, 1);
    ScreenWriter screen(m_package, "Lantern");
    CeGameLink* const lamp = screen.AddGameLink(CE_LINK_LIGHT, "Lamp");
    lamp->GetData<LightTrackValues>() = { 0x0000FF, 6, 3 };
    screen.AddGameLink(CE_LINK_CLUTTER, "Lamp"); // of another type
    auto* const beside = screen.OnShow().AddTrack<CeLocalTransformTrack>(CE_TRACK_LOCAL_TRANSFORM, lamp);
    m_package.Point(beside->m_reference, beside, m_package.AddGameLink(CE_LINK_FOLLOWER, "Player"));
    beside->m_flags = beside->WritesPosition;
    EnterYard();

    CeScreen* const lantern = CeFrontEndMgr::FindScreen("Lantern");
    const PointLightValues& light = *Find<LightEntity>("Lamp")->m_pPoint;
    CeFrontEndMgr::DisplayScreen(lantern, 0);
    Step(2);
    EXPECT_NEAR(light.m_position.x, 1, 0.01);
    EXPECT_NEAR(light.m_position.z, -2, 0.01);
    EXPECT_EQ(light.m_colour, (Vec3{ 1, 0, 0 }));
    EXPECT_EQ(light.m_outerRadius, 6);
    CeFrontEndMgr::RemoveScreen(lantern);
    EXPECT_EQ(light.m_colour, Vec3{});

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
    AddLink<CeToneMappingLink>(
        CE_LINK_TONE_MAPPING) = { .m_minScalar = 0.25f, .m_maxScalar = 99, .m_used = 4 };
    AddLink<CeBloomLink>(
        CE_LINK_BLOOM) = { .m_mipFactors = { 0, 0, 0, 3 }, .m_tint = 0x04030201, .m_used = 0x180 };
    AddLink<CeFogLink>(CE_LINK_FOG) = { 0xFF, { 1, 2, 3, 4 } };
    AddLink<CeColourGradingLink>(CE_LINK_COLOUR_GRADING) = { 1, 0.5f, 0.75f };
    CeLensVignetteLink& vignette = AddLink<CeLensVignetteLink>(CE_LINK_LENS_VIGNETTE);
    vignette = { .m_tessellation = 8, .m_colour = 0x04030201, .m_enabled = 1 };
    m_package.Refer(vignette.m_pTexture, "TEX:gradient");
    CeGameLink* const sun = m_package.AddGameLink(CE_LINK_KEY_LIGHT, "");
    sun->m_rotation = QuatFromAxisAngle({ 1, 0, 0 }, 90 * DegreesToRadians);
    sun->GetData<CeKeyLightLink>() = { .m_colour = 0xFF00, .m_intensity = 2 };
    m_movie.At(1).LoadRenderParameters("FILE:missing").LoadRenderParameters("FILE:late");
    EnterYard();

    const RenderSettings& settings = RenderMgr::GetSettings();
    const RenderSettings before = settings;
    Play();
    EXPECT_EQ(std::tuple(settings.m_dof.m_enabled, settings.m_dof.m_focalDistance, settings.m_dof.m_amount),
              std::tuple(true, 5, 0.5f));
    EXPECT_EQ(std::tuple(settings.m_hdr.m_minScalar, settings.m_hdr.m_maxScalar),
              std::tuple(0.25f, before.m_hdr.m_maxScalar));
    EXPECT_EQ(
        std::tuple(settings.m_bloom.m_mipFactors[3], settings.m_bloom.m_tint[0], settings.m_bloom.m_power),
        std::tuple(3, 1, before.m_bloom.m_power));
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
    RenderMgr::GetSettings() = {};
}

TEST_F(FrontEndBindingsScene, AMovieHoldsTheCutSceneCameraUntilItGivesItBackOrEnds)
{
    CeGameLink* const camera = m_package.AddGameLink(CE_LINK_CAMERA, "");
    camera->m_position = { 0, 9, 0 };
    camera->GetData<CeCameraLink>().m_fieldOfView = 45;
    m_movie.Fire("ActivateCutCam").Fire("ActivateCutCam", "soon").At(0.5f).Fire("DeactivateCutCam", "0");
    m_movie.At(1);
    for (int i = 0; i < 20; ++i)
        m_movie.Fire("ActivateCutCam");
    EnterYard();
    const auto isCutScene = [] { return CameraMgr::GetActiveCameraType() == CAMERA_CUT_SCENE; };
    GameEventManager::Fire("ActivateCutCam", nullptr);
    Step();
    EXPECT_FALSE(isCutScene());
    Play();
    EXPECT_EQ(RenderMgr::GetCamera().m_world.GetTranslation().y, 9);
    EXPECT_FLOAT_EQ(RenderMgr::GetCamera().m_fieldOfView, 45 * DegreesToRadians);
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
    const char* const name = strchr(GameDB::GetName(&hero.m_handle), ':') + 1;
    GameEventManager::Fire("HideObject", name);
    EXPECT_FALSE(hero.m_visible);
    GameEventManager::Fire("ShowObject", name);
    EXPECT_TRUE(hero.m_visible);
    hero.m_pAnimObj->m_initClocks = false;
    GameEventManager::Fire("ClearAnim", name);
    EXPECT_TRUE(hero.m_pAnimObj->m_initClocks);
    GameEventManager::Fire("FadeOut", "2");
    EXPECT_EQ(std::tuple(g_game.m_fade.m_duration, g_game.m_fade.m_end), std::tuple(2, 1));
    GameEventManager::Fire("FadeIn", "slowly");
    EXPECT_EQ(std::tuple(g_game.m_fade.m_duration, g_game.m_fade.m_end), std::tuple(0.5f, 0));

    for (const char* command :
         { "PressButton", "ShowObject", "HideObject", "ClearAnim", "LipFlap", "FadeIn", "DynamoReset",
           "DynamoResetBindpose", "GameEffectKill", "GameEffectSetBezier" })
        for (const char* data : { "Nobody", name, static_cast<const char*>(nullptr) })
            GameEventManager::Fire(command, data);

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

    CeGameLink* const figure = m_package.AddGameLink(CE_LINK_ANIMATED_OBJECT, "Actor");
    figure->GetData<CePlacedLink>() = { 1, 1 };
    figure->m_position = { 2, 0, 3 };
    CeAnimClipTrack* const clip = m_movie.AddTrack<CeAnimClipTrack>(CE_TRACK_ANIM_CLIP);
    m_package.Refer(clip->m_pAnim, "ANM:person/wave");
    m_package.Point(clip->m_model, clip, figure);
    CeLookAtTrack* const look = m_movie.AddTrack<CeLookAtTrack>(CE_TRACK_LOOK_AT_BONE);
    m_package.Point(look->m_model, look, figure);
    look->m_boneNames[0] = m_package.GetName("Head");
    look->m_start = 1;
    CeLookAtKey* const key = m_movie.AddKey<CeLookAtKey>(look, 0);
    key->m_position = { 100, 1.6f, -3 };
    key->m_rotation = QuatIdentity;

    CeGameLink* const flame = m_package.AddGameLink(CE_LINK_EFFECT, "Flame");
    flame->GetData<CeEffectLink>() = { .m_tint = 0xFFFFFFFF, .m_plays = 1 };
    CeObject* const marker = m_package.AddLocator("Marker", {});
    for (CeObject* attached : { static_cast<CeObject*>(flame), marker })
    {
        CeBoneAttachTrack* const attach = m_movie.AddTrack<CeBoneAttachTrack>(CE_TRACK_BONE_ATTACH);
        m_package.Point(attach->m_model, attach, figure);
        m_package.Point(attach->m_attached, attach, attached);
        attach->m_boneName = m_package.GetName("LeftHand");
    }
    m_package.AddSpline("Arc", { {}, { 0, 1, 0 }, { 1, 1, 0 }, { 1, 0, 0 } });
    MovieWriter(m_package, "Bend").Fire("GameEffectSetBezier", "Arc", "Flame").Fire("HideObject", "Actor");
    m_movie.Switch(&flame->GetData<CeEffectLink>().m_plays, { { 0, 1 }, { 1.8f, 0 } });
    EnterYard();

    const AnimatedObject& actor = *Find<AnimatedObject>("Actor");
    const GameEffect& effect = *Find<GameEffect>("Flame");
    const CeObject& loadedMarker = *CeFrontEndMgr::FindMovie("Scene")->m_pPackage->m_pNamedObjects;
    EXPECT_FALSE(actor.m_visible);
    Play();
    Run(0.8f);
    EXPECT_TRUE(actor.m_visible && effect.IsRunning());
    Vec3 hand;
    effect.GetPosition(&hand);
    EXPECT_GT(hand.y, 1.4f);
    EXPECT_LT(Distance(Flattened(hand), { 2, 0, 3 }), 1);
    EXPECT_LT(Distance(loadedMarker.m_position, { hand.x, hand.y, -hand.z }), 0.1f);
    const int head = actor.m_pAnimObj->GetBoneIndex("Head");
    const auto getHeadAxis = [&]
    { return actor.m_pAnimObj->GetAnimOutput()->m_pWorldMatrices[frameParity ^ 1][head].GetRow(2); };
    EXPECT_GT(getHeadAxis().z, 0.8f);
    TakePicture("staged figure");
    Run(0.4f);
    EXPECT_GT(getHeadAxis().x, 0.99f);
    Run(1);
    EXPECT_FALSE(effect.IsRunning());

    CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovie("Bend"), CE_PLAY_ONCE, 0, false, nullptr);
    EXPECT_FALSE(actor.m_visible);
    ASSERT_NE(effect.m_pBezierPath, nullptr);
    EXPECT_EQ(effect.m_pBezierPath->m_pSegments[1].m_start.x, 1);
}
