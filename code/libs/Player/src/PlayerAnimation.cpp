/*
 * Picks animation states to match what the hero is doing, feeds the blend parameters, fits the
 * pose to the ground and reads bone positions back for his other code. Update belongs before the
 * animation advances, PlantFeet after it, and FollowBones last, because it places bones with the
 * root offset that PlantFeet leaves. Body and upper body are separate layers, each remembering its
 * last choice so that a state is not asked for again in every frame. Init registers a callback
 * that points into the hero himself, and Term takes it back.
 */
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "Camera/SplineCamera.h"
#include "Player/src/Hero.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <utility>

namespace
{
constexpr unsigned BlendMs = 200;
constexpr unsigned QuickBlendMs = 60;

// A plain move tree has a body only.
MoveTreeCtrl* GetTree(const Hero& hero, int layer)
{
    const AnimObj* const animation = hero.m_pAnimObj;
    // Layers above 0 exist only on an object of the layered type. Callers must cope with null.
    const bool hasLayer = animation && (layer == 0 || animation->m_type == ANIMOBJ_TYPE_LAYERS);
    return hasLayer ? animation->GetMoveTreeCtrl(layer) : nullptr;
}

// The fallback is returned untested, so trying more than one name takes nested calls.
const char* IfKnown(const Hero& hero, const char* state, const char* otherwise)
{
    const MoveTreeCtrl* const tree = GetTree(hero, 0);
    return tree && tree->FindState(state) >= 0 ? state : otherwise;
}

// By the speed that he really makes, so that his feet do not run on at a wall.
const char* ChooseGait(const Hero& hero)
{
    constexpr float Creeping = 0.5f;
    const PlayerMovement& movement = hero.m_movement;
    // A goal speed of 4 with a headway of 0.1 gives 0.4, which is below Creeping: he idles at the
    // wall.
    const float speed = movement.m_goalSpeed * movement.m_headway;
    if (movement.m_stumbleTime > 0)
        return "FCA_Stumble";
    // Tested before cowering and fleeing, so he idles when he makes no way, even in those cases.
    if (speed < Creeping)
        return "Idle";
    if (hero.m_orders.m_inChase && hero.m_chase.m_forceCower)
        return "FCA_Cower";
    if (hero.m_orders.m_fleeing)
        return IfKnown(hero, "FCA_Sprint", "Sprint");

    // The borders lie midway between the set speeds: with 2, 4 and 7 for walk, run and sprint, he
    // walks below 3 and sprints above 5.5.
    const char* const run = speed > (movement.m_runSpeed + movement.m_sprintSpeed) / 2 ? "Sprint" : "Run";
    const char* const gait = speed < (movement.m_walkSpeed + movement.m_runSpeed) / 2 ? "Walk" : run;
    // A tree without "Strafe" falls back to the plain gait, and one without that gait to "Run".
    return IfKnown(hero, hero.m_casting.FacesView(hero) ? "Strafe" : gait, IfKnown(hero, gait, "Run"));
}

const char* ChooseCoverPose(const Hero& hero)
{
    if (hero.IsInCoverSubState6To8() || hero.m_cover.m_subState >= COVER_LEAVE)
        return "Idle";
    // Sliding says only that the wall went on; headway adds that he really got along it.
    const bool slides = hero.m_coverMotion.m_sliding && hero.m_movement.m_headway > 0.5f;
    if (hero.m_cover.m_type == COVER_HIGH)
        return slides ? "Walk" : "CoverHigh";
    return slides ? IfKnown(hero, "CoverLowSlide", "CoverLow") : "CoverLow";
}

// Null in the states that play their own.
const char* ChooseBodyState(const Hero& hero)
{
    // With null, Update leaves the body layer alone, so what PlayBody or Request started plays on.
    switch (hero.GetState())
    {
    case PLR_STATE_MOVE:
        return ChooseGait(hero);
    case PLR_STATE_COVER2:
        return ChooseCoverPose(hero);
    case PLR_STATE_SNIPER:
    case PLR_STATE_RIDE:
        return "Idle";
    case PLR_STATE_PAIN_GRAB:
        return hero.m_action.m_index == PlayerAction::PainGrab ? "PainGrab" : "Idle";
    default:
        return nullptr;
    }
}

FootstepInfo DescribeFootstep(void* owner)
{
    constexpr std::uint32_t Walking = 1, Running = 3, Sprinting = 4;
    // The owner is the hero whom Init put into m_footsteps. The foot matrices are the ones that
    // FollowBones stored last.
    const Hero& hero = Hero::Of(owner);
    const std::uint32_t kind = hero.m_locomotion == LOCO_SPRINT ? Sprinting
                               : hero.m_locomotion == LOCO_RUN  ? Running
                                                                : Walking;
    return { kind, hero.GetPosition(), hero.m_animation.m_feet[0], hero.m_animation.m_feet[1] };
}

// His matrix takes a stair at once. His figure takes it by degrees, at the mean height of the ground a little
// before and behind him: on a plane that is his own.
float GetStairLead(const Hero& hero)
{
    // At a step 0.2 high each sample weighs 0.04. The lead grows to 0.08 before it; once his feet
    // are up, the two samples behind make it -0.08, so the figure stands at 0.12 and goes on to
    // 0.2.
    constexpr float Offsets[] = { -0.16f, -0.08f, 0, 0.08f, 0.16f };
    const float reach = Player::BodyHeightOffset;
    const Vec3 feet = hero.GetPosition();
    float sum = 0;
    for (const float offset : Offsets)
        if (float ground;
            offset != 0 &&
            FindGround(feet + hero.m_movement.m_heading * offset + WorldUp * reach, 2 * reach, &ground))
            sum += ground - feet.y;
    // The middle sample, and those that find no ground, count as zero but stay in the divisor.
    return sum / std::size(Offsets);
}

AnimCommonInfo* GetCommonInfo(const Hero& hero)
{
    return hero.m_pAnimObj ? hero.m_pAnimObj->m_pCommonInfo : nullptr;
}
}

void PlayerAnimation::Layer::Choose(Hero& hero, const char* state)
{
    // A fade that is cut short would jump back to the pose that it began with.
    MoveTreeCtrl* const tree = GetTree(hero, m_index);
    // A choice refused during a fade is not remembered, so the next frame's call tries again.
    if (!tree || (m_pChoice && strcmp(state, m_pChoice) == 0) || tree->GetNextState() >= 0)
        return;
    // Only the pointer is kept, so the string must outlive the choice, as a literal does.
    m_pChoice = state;
    tree->RequestState(tree->FindState(state), BlendMs, 0);
}

void PlayerAnimation::Layer::Play(Hero& hero, const char* state, unsigned blendMs)
{
    // Remembered here too, so that a later Choose of the same state does not start it anew.
    m_pChoice = state;
    if (MoveTreeCtrl* const tree = GetTree(hero, m_index))
        tree->BlendToStateByName(state, blendMs);
}

void PlayerAnimation::Init(Hero& hero)
{
    constexpr float DeepestFoothold = 0.4f; // at a ledge he does not reach down for the ground below it
    AnimObj* const animation = hero.m_pAnimObj;
    hero.m_lookAt.Init(animation, "HeadTracking");
    hero.InitLegIK(LEGIK_BIPED);
    // PlantFeet takes the same limit for the offset of the whole figure.
    hero.m_legIK.m_maxDrop = hero.m_legIK.m_maxRaise = DeepestFoothold;
    // The bone indices then stay at -1, and FollowBones falls back on fixed points.
    if (!animation)
        return;
    AnimMgr::SetDescribedObject(animation);
    m_wandBone = animation->GetBoneIndex("accesory01_end");
    m_headBone = animation->GetBoneIndex("Head");
    m_footBones[0] = animation->GetBoneIndex("LeftFoot");
    m_footBones[1] = animation->GetBoneIndex("RightFoot");

    // The callback gets the address of this member, so the hero must stay where he is in memory
    // until Term.
    hero.m_footsteps = { &hero.m_handle, DescribeFootstep, &hero, true };
    if (AnimCommonInfo* const info = GetCommonInfo(hero))
        info->AddEventCallback("FootDown", FootstepHandler::OnFootDown, &hero.m_footsteps);
}

void PlayerAnimation::Term(Hero& hero)
{
    // The animation object must still be there, or nothing is unregistered.
    if (AnimCommonInfo* const info = GetCommonInfo(hero))
        info->RemoveEventCallback("FootDown", FootstepHandler::OnFootDown);
}

void PlayerAnimation::PlayBody(Hero& hero, const char* state)
{
    // Ends a running gesture, so that the upper body layer does not go on covering the new state.
    m_gestureTime = 0;
    m_body.Play(hero, state, QuickBlendMs);
}

void PlayerAnimation::Request(Hero& hero, const char* state)
{
    // Goes round m_pChoice: Choose still compares with his own last choice and so does not replace
    // this state at once.
    if (MoveTreeCtrl* const tree = GetTree(hero, m_body.m_index))
        tree->RequestState(tree->FindState(state), BlendMs, 0);
}

void PlayerAnimation::PlayGesture(Hero& hero, const char* state, float seconds)
{
    // While this runs, UpdateUpperBody does not choose "Aim" or "Shield" over the gesture.
    m_gestureTime = seconds;
    m_upperBody.Play(hero, state, QuickBlendMs);
}

void PlayerAnimation::PlayCast(Hero& hero)
{
    PlayGesture(hero, "Cast", 0.2f);
}

// It never takes the wand off its mark.
void PlayerAnimation::PlayFlinch(Hero& hero)
{
    if (hero.m_castControl.m_state == CAST_IDLE)
        PlayGesture(hero, "Flinch", 0.3f);
}

void PlayerAnimation::UpdateUpperBody(Hero& hero)
{
    constexpr float RaiseSeconds = 0.08f; // in time for the quickest cast
    constexpr float LowerSeconds = 0.25f;
    const float seconds = GetFrameSeconds();
    m_gestureTime = Approach(m_gestureTime, 0, seconds);
    const bool holdsWandUp = hero.m_aiming || hero.m_casting.IsBusy(hero);
    // In a locked duel the layer keeps whatever state it was given, as the body does in Update.
    if (holdsWandUp && m_gestureTime == 0 && !(hero.m_duelStance && hero.m_cinematicLock))
        m_upperBody.Choose(hero, hero.IsShielding() ? "Shield" : "Aim");
    const bool isUsed = holdsWandUp || m_gestureTime > 0;
    // At 60 frames a second the weight rises in about 5 frames and sinks in 15. While it sinks
    // nothing new is chosen, so the last pose fades out.
    m_upperBodyWeight = Approach(m_upperBodyWeight, isUsed, seconds / (isUsed ? RaiseSeconds : LowerSeconds));
}

void PlayerAnimation::SetParameters(Hero& hero)
{
    constexpr float SteepestAim = Pi / 4;
    constexpr float StrafeTurnRate = 4 * Pi;
    const PlayerMovement& movement = hero.m_movement;
    const Vec3 forward = hero.GetForward();
    // The signed angle about the vertical from his forward to his heading.
    const float way = std::atan2(forward.Cross(movement.m_heading).y, forward.Dot(movement.m_heading));
    // The remainder makes him turn the short way: from 170 to -170 degrees is 20 degrees onward,
    // not 340 back. A half turn takes a quarter of a second.
    const float turn =
        Approach(0, std::remainder(way - m_strafeAngle, 2 * Pi), StrafeTurnRate * GetFrameSeconds());
    m_strafeAngle = std::remainder(m_strafeAngle + turn, 2 * Pi);
    const float speed = hero.m_speed * movement.m_sprintSpeed * movement.m_headway;
    // Rounding may take the height of a unit vector just past 1, where asin gives no number.
    const float pitch = std::asin(std::clamp(hero.m_casting.GetShot(hero).m_direction.y, -1.0f, 1.0f));
    const SplineCamera* const camera = hero.m_orders.m_inChase ? SplineCamera::GetActive() : nullptr;

    // Needs an animation object, which Update has made sure of. Clamping makes an aim steeper than
    // 45 degrees count as 45; a level one gives 0.5.
    const auto set = [animation = hero.m_pAnimObj](const char* name, float value)
    { animation->SetParamValue(animation->GetParamIndex(name), std::clamp(value, 0.0f, 1.0f)); };
    set("UpperBodyWeight", m_upperBodyWeight);
    set("AimPitch", (1 + pitch / SteepestAim) / 2);
    set("AimLeft", camera && camera->IsAimingLeft());
    set("StrafeDirection", (1 + m_strafeAngle / Pi) / 2);
    set("StrafeSpeed", speed / PlayerMovement::AimingSpeed - 1);
    set("Sniper", hero.m_sniperBlend);
    set("StumbleBlend", movement.m_stumbleBlend);
    set("ActionBlend", hero.m_action.m_blend);
}

void PlayerAnimation::Update(Hero& hero)
{
    hero.m_lookAt.Update();
    if (!GetCommonInfo(hero))
        return;
    if (const char* state = ChooseBodyState(hero); state && !(hero.m_duelStance && hero.m_cinematicLock))
        m_body.Choose(hero, state);
    // Must come before SetParameters, which passes on the weight set here.
    UpdateUpperBody(hero);
    SetParameters(hero);
}

// On a copy of his matrix: where he is stays the business of his movement.
void PlayerAnimation::PlantFeet(Hero& hero)
{
    const bool stands = !hero.IsCarried() && hero.m_movement.m_fallSpeed == 0 && !hero.m_dead &&
                        hero.m_knockDownPhase == KNOCK_DOWN_NONE;
    if (!stands || hero.m_legIkDisabled || hero.m_legIKKind != LEGIK_BIPED || !hero.m_legIK.m_legsEnabled)
    {
        // Both are cleared together, since the next lead is added as a difference from the stored
        // one.
        m_rootOffset = m_stairLead = 0;
        return;
    }
    const float lead = GetStairLead(hero);
    // The offset already holds the last lead, so only the change is added. If he steps up 0.2
    // while the lead goes from 0.08 to -0.08, the offset falls by 0.16 and the figure rises by
    // 0.04.
    m_rootOffset += lead - std::exchange(m_stairLead, lead);
    Matrix44 root = hero.m_worldMatrix;
    root.SetTranslation(hero.GetPosition() + WorldUp * m_rootOffset);
    hero.m_legIK.Update(CELL_ANY, &root);
    const float most = hero.m_legIK.m_maxDrop;
    // The leg solver may have moved the root; the height it left is kept as the start for the next
    // frame.
    m_rootOffset = std::clamp(root.GetTranslation().y - hero.GetPosition().y, -most, most);
}

Matrix44 PlayerAnimation::GetDisplayMatrix(const Hero& hero) const
{
    Matrix44 display = hero.GetDisplayMatrix();
    // Replaces the place in the hero's own display matrix and keeps the rest of it.
    display.SetTranslation(hero.GetPosition() + WorldUp * m_rootOffset);
    return display;
}

void PlayerAnimation::FollowBones(Hero& hero)
{
    constexpr float HeadHeight = 1.65f;
    // Without a pose, or without the bone, the points come from his world matrix, so wand, head
    // and feet still have a usable place.
    const bool isPosed = hero.m_pAnimObj && !hero.m_pAnimObj->m_initClocks;
    const auto locate = [&](int bone, const Vec3& otherwise)
    {
        if (Matrix44 pose; isPosed && bone >= 0 && hero.m_pAnimObj->GetBoneMatrix(&pose, bone))
            return pose * GetDisplayMatrix(hero);
        Matrix44 matrix = hero.m_worldMatrix;
        matrix.SetTranslation(hero.m_worldMatrix.TransformPoint(otherwise));
        return matrix;
    };
    hero.m_wandMatrix = locate(m_wandBone, { 0, Hero::WandHeight, Hero::WandReach });
    hero.m_headPosition = locate(m_headBone, { 0, HeadHeight, 0 }).GetTranslation();
    for (int foot = 0; foot < 2; ++foot)
        m_feet[foot] = locate(m_footBones[foot], {});
    if (isPosed)
        hero.m_ragdoll.Update();
}
