/*
 * Defines the hero as a player entity, together with the move trees, layers and effects that he
 * plays. DefineHero runs the whole: it adds the person, builds the shared resources if the pack
 * lacks them, and then adds the entity that refers to them by name. The trees, the head tracking
 * and the layers are built over one AnimInfoData. Names tie the parts together, so a clip, tree or
 * effect renamed in one place must be renamed where it is used.
 */
#include "SampleData/Content/Hero.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/PersonPose.h"
#include "SampleData/Content/src/Figures/FighterMoves.h"
#include "SampleData/Formats/EffectData.h"
#include "SampleData/Formats/MoveTreeData.h"

namespace
{
constexpr char Layers[] = "hero/layers";
constexpr char LipFlap[] = "animation/ingame/wip/aldren_lipflap"; // what every speaker's lips do

// What he does with his legs while he keeps facing a foe.
MoveNode AddStrafes(PackWriter& pack, const std::string& name, Gait gait)
{
    // Both calls need the same prefix: "step" puts the clips under "hero/step_", and the blend
    // looks for them there.
    AddGaitAround(pack, "hero/" + name + "_", gait);
    return BlendHeadings("StrafeDirection", "hero/" + name + "_");
}

MoveNode AddStrafing(PackWriter& pack)
{
    const Gait stepping = { .m_speed = Person::StrafeSpeed,
                            .m_frames = 18,
                            .m_stance = 0.42f,
                            .m_lift = 0.11f,
                            .m_crouch = 0.07f,
                            .m_lean = 3 };
    const Gait running = { .m_speed = 2 * Person::StrafeSpeed,
                           .m_frames = 16,
                           .m_stance = 0.3f,
                           .m_lift = 0.22f,
                           .m_crouch = 0.08f,
                           .m_lean = 5 };
    // StrafeSpeed chooses between the two gaits, listed from slow to fast, and StrafeDirection
    // chooses the heading within each.
    return MoveNode::Blend("StrafeSpeed",
                           { AddStrafes(pack, "step", stepping), AddStrafes(pack, "run", running) });
}

void AddWrithing(PackWriter& pack)
{
    const PersonPose arched = PersonPose()
                                  .Hips({ 0, -0.12f, 0.06f })
                                  .Chest(-22)
                                  .Head(-25)
                                  .LeftArm(40, 45, 110)
                                  .RightArm(35, 50, 95);
    // arched is const, so Chest and Head give changed poses and leave it alone. The cycle thus
    // ends at 0.5 in the pose it began with, and closes without a jump.
    MakeCycle({ { 0, arched }, { 0.25f, arched.Chest(-14, 12, 6).Head(-15, -20) }, { 0.5f, arched } })
        .Write(pack, "hero/writhe");
}

void AddBodyTree(PackWriter& pack, AnimInfoData& info)
{
    MoveTreeData body(info);
    // Both feet raise a marker of the same name, at fixed moments taken from Person. A clip passed
    // here must set its feet down at those moments, or the markers come out of step with what is
    // seen.
    const auto addGait = [&](const char* state, MoveNode gait)
    {
        body.Loop(state, std::move(gait))
            .Marker("FootDown", Person::LeftFootDown)
            .Marker("FootDown", Person::RightFootDown);
    };
    body.Loop("Idle", "person/idle");
    addGait("Walk", "person/walk");
    addGait("Run", "person/run");
    addGait("Sprint", "person/sprint");
    addGait("Strafe", AddStrafing(pack));

    body.Loop("CoverLow", "person/crouch");
    addGait("CoverLowSlide", MoveNode("person/crouch_walk", 0.62f)); // at the speed of a slide
    body.Loop("CoverHigh", "person/cover_high");

    body.Once("GetHit", MoveNode("person/get_hit", 0.6f));
    body.Once("KnockDown", MoveNode("person/knock_down", 0.7f));
    body.Once("GetUp", MoveNode("person/get_up", 0.9f));
    body.Once("Death", "person/die");

    body.Once("SetExplosive", "person/pick_up")
        .Marker("ExplosivePicked", 0.1f)
        .Marker("ExplosivePlaced", Person::PickUpGrasp);
    AddWrithing(pack);
    body.Loop("PainGrab", "hero/writhe");
    body.Loop("Wand_Duel", "person/aim");
    // Unlike GetHit, this state names its successor, so that the duel pose is taken up again after
    // the hit.
    body.Once("Wand_Hit", "person/get_hit").Then("Wand_Duel");

    addGait("FCA_Sprint", "person/sprint");
    addGait("FCA_Cower", MoveNode("person/crouch_walk", 0.4f));
    body.Once("FCA_Stumble", "person/stumble");
    body.Write(pack, "hero/body");
}

void AddUpperBodyTree(PackWriter& pack, AnimInfoData& info)
{
    MoveTreeData arms(info);
    // The poses go from the lowest pitch to the highest, with the level aim in the middle.
    arms.Loop("Aim", MoveNode::Blend("AimPitch", { "person/aim_down", "person/aim", "person/aim_up" }));
    arms.Once("Cast", MoveNode("person/cast", 0.2f)).Marker("Cast_Release", Person::CastRelease);
    arms.Loop("Shield", "person/shield");
    arms.Once("Flinch", MoveNode("person/get_hit", 0.45f));
    arms.Write(pack, "hero/arms");
}

void AddLayers(PackWriter& pack, const std::string& skeletonName)
{
    AnimInfoData info("hero/info", skeletonName);
    AddBodyTree(pack, info);
    AddUpperBodyTree(pack, info);
    AddHeadTrackingTree(pack, info, "hero/head");

    const SkeletonData& skeleton = GetPersonSkeleton();
    AnimLayersWriter layers(info);
    // The masks narrow from layer to layer, starting at Root, then Spine, then Neck. Body has no
    // weight parameter, while the two others are weighted by theirs.
    layers.AddTree("Body", "hero/body", skeleton.GetMask("Root"));
    layers.AddTree("UpperBody", "hero/arms", skeleton.GetMask("Spine"),
                   { .m_weightParam = "UpperBodyWeight", .m_modelSpace = true });
    // Additive, so that the turn of the head comes on top of the body's pose instead of replacing
    // it.
    layers.AddTree("HeadTracking", "hero/head", skeleton.GetMask("Neck"),
                   { .m_weightParam = "HeadTrackingLayerWeight", .m_additive = true });
    layers.Write(pack, Layers);
    // This has to stay last: the trees, the head tracking and the layers were all handed info, and
    // it must be complete when it is written.
    info.Write(pack);
}

// clang-format off
// A column of mist and motes, which rises where he vanishes and falls where he appears.
EffectData MakeDashEffect(float rise)
{
    constexpr Vec3 Middle = { 0, 0.95f, 0 };
    EffectData dash;
    // The sign of rise turns the column round: 1.8 lifts puffs and sparks, -0.8 lets them sink.
    // The glow below has no velocity and stays where it is.
    dash.AddLayer("fx_puffs").InWorld().Flipbook(2, 2).Spin(3).Burst(14).Life(0.35f, 0.6f).Size(0.5f, 0.7f).Grow(0.8f)
        .At(Middle, { 0.15f, 0.75f, 0.15f }).Velocity({ 0, rise, 0 }, { 0.7f, 0.3f, 0.7f }).Drag(3)
        .Colour(0x7080B0FF).Fade(0, 0.2f).Soft(0.1f);
    dash.AddLayer("fx_spark").InWorld().Burst(40).Life(0.3f, 0.7f).Size(0.03f, 0.06f).Bright(1)
        .At(Middle, { 0.2f, 0.85f, 0.2f }).Velocity({ 0, rise, 0 }, { 1.6f, 1, 1.6f }).Drag(2)
        .Colour(0xFFC8E0FF).Fade(0, 0.4f);
    dash.AddLayer("fx_glow").Burst(1).Life(0.25f).Size(2).At(Middle).Colour(0x8090B8FF).Fade(0, 0).Soft(0.5f)
        .Light(PFX_LIGHT_OF_PARTICLE, 0xA0C0FF, 1.2f, 2);
    return dash;
}

EffectData MakeLuck()
{
    EffectData luck;
    // A Rate in place of the Burst of the dash layers, so sparks keep coming while the effect
    // runs.
    luck.AddLayer("fx_spark").Rate(24).Life(0.8f, 1.2f).Size(0.04f, 0.07f).At({ 0.45f, 0.8f, 0 }, { 0, 0.7f, 0 })
        .Orbit(4).Velocity({ 0, 0.4f, 0 }).Colour(0xFFFFD860).Fade(0.2f, 0.6f).Bright(1);
    return luck;
}
// clang-format on

void AddHeroEffects(PackWriter& pack, LevelData& level)
{
    AddEffects(pack);
    MakeDashEffect(1.8f).Write(pack, "dash_out");
    MakeDashEffect(-0.8f).Write(pack, "dash_in");
    MakeLuck().Write(pack, "luck");

    // Two names are at work: "dash_out" is the resource in the pack, "FX_DashOut" the entry in the
    // level. The take-off and landing entries below refer to the latter.
    DefineEffect(level, "FX_DashOut", "dash_out", true).Set("AudioStartEvent", "Play_Mist");
    DefineEffect(level, "FX_DashIn", "dash_in", true);
    level.Add("Flitstride_Take_Off").Set("FlitstrideEffect", "FX_DashOut");
    level.Add("Flitstride_Landing").Set("FlitstrideEffect", "FX_DashIn");
    DefineEffect(level, "FX_Luck", "luck");
    DefineEffect(level, "FX_LuckEnds", "sparks", true);
    DefineEffect(level, "FX_HeldCharge", "bolt", false, 0xFFFF8030);
}
}

LevelData::Node& DefineHero(PackWriter& pack, LevelData& level, const std::string& name,
                            const PersonLook& look)
{
    AddPerson(pack, name, look);
    // The layers double as the mark that the shared resources are in the pack. A second hero gets
    // just his person and his entity, and uses layers that were built with the name of the first
    // as their skeleton.
    if (!pack.Has(RESTYPE_ANIMMGR_LAYERS, Layers))
    {
        AddLayers(pack, name);
        AddHeroEffects(pack, level);
        MakeSpeech("Well, I had better have a look around, whatever may be waiting for me.", 5)
            .Write(pack, LipFlap);
    }
    // AnimFile and LayersName are the two halves of the path in Layers, "hero/layers", and must
    // change with it. The three effect names are those defined in AddHeroEffects.
    return level.Add(name)
        .Set("EntityType", "Player")
        .SetText("RenderMesh", name)
        .SetText("FacsPoses", Person::FacsPoses)
        .SetText("AnimFile", "hero")
        .SetText("LayersName", "layers")
        .Set("HealthRechargeRate", 40.0f)
        .Set("CombatMinDist", 2.0f)
        .Set("CombatMaxDist", 10.0f)
        .Set("IdleMinDist", 2.0f)
        .Set("IdleMaxDist", 5.0f)
        .Set("ChargeEffect", "FX_HeldCharge")
        .Set("TimedModeEffect", "FX_Luck")
        .Set("TimedModeEndEffect", "FX_LuckEnds");
}
