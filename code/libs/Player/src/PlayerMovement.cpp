#include "AI/SensorInputMgr.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/ProbeRay.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/src/Hero.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float Acceleration = 4; // of Player::m_speed, per second
constexpr float Gravity = 20;
constexpr float DeepestStep = 0.5f; // downwards, without falling
constexpr float GroundProbeDepth = 50;
constexpr float LongestStride = 0.25f; // between two looks at the ground, so that a slope stays below them
constexpr float SteepestSlope = 0.55f; // the height of its normal
constexpr float Inset = 0.05f;         // of the rays that feel for walls, from the outline of his body
constexpr float Slack = 0.001f;

bool FindFooting(const Vec3& feet, float* height)
{
    return FindGround(feet + WorldUp * Player::BodyHeightOffset, GroundProbeDepth, height);
}

bool FindWall(const Vec3& start, const Vec3& delta, RayQueryResult* hit)
{
    return FindObstacle(start, delta, hit) && std::fabs(hit->m_normal.y) <= SteepestSlope;
}

// Takes from the step what would carry his body into a wall, and leaves what runs along it.
bool SlideAlongWall(const Vec3& feet, float height, Vec3* step)
{
    const float length = step->Length();
    const Vec3 start = feet + WorldUp * height;
    RayQueryResult hit;
    if (length < Slack || !FindWall(start, *step * (1 + Hero::Radius / length), &hit))
        return false;
    const Vec3 normal = Flattened(hit.m_normal).Normalized();
    const float room = std::max((start - hit.m_point).Dot(normal) - Hero::Radius, 0.0f);
    const float excess = -step->Dot(normal) - room;
    if (excess < Slack)
        return false;
    *step += normal * excess;
    return true;
}

// Cuts the step short of a corner that his flank would pass by, or it could take him through a slit.
Vec3 StopAtCorners(const Vec3& feet, Vec3 step)
{
    const Vec3 direction = GetLevelDirection(step, {});
    const Vec3 flank = WorldUp.Cross(direction) * (Hero::Radius - Inset);
    const Vec3 centre = feet + WorldUp * (Hero::Height / 2);
    for (const Vec3& start : { centre + flank, centre - flank })
        if (RayQueryResult hit; step.Length() > Slack && FindWall(start, step + direction * Inset, &hit))
            step = direction * std::max(Distance(start, hit.m_point) - Inset, 0.0f);
    return step;
}

// The physics step only pushes him out of what he overlaps: a long step would pass through.
Vec3 ClipStep(const Hero& hero, const Vec3& feet, Vec3 step)
{
    constexpr int MostWalls = 2; // with more, he stands in a corner
    const float heights[] = { Player::BodyHeightOffset + Inset, Hero::Height / 2,
                              (hero.IsCrouched() ? Hero::CrouchedHeight : Hero::Height) - Inset };
    const auto slide = [&](float height) { return SlideAlongWall(feet, height, &step); };
    for (int walls = 0; std::ranges::any_of(heights, slide); ++walls)
        if (walls == MostWalls)
            return {};
    return StopAtCorners(feet, step);
}

void Turn(Hero& hero)
{
    const Vec3 forward = GetLevelDirection(hero.GetForward(), hero.m_facing);
    const Vec3 facing = GetLevelDirection(hero.m_facing, forward);
    const float angle = std::atan2(forward.Cross(facing).y, forward.Dot(facing));
    const float most = hero.m_turnRate * DegreesToRadians * GetFrameSeconds();
    MatrixFromForward(&hero.m_worldMatrix, std::fabs(angle) <= most
                                               ? facing
                                               : RotateAboutVertical(forward, std::copysign(most, angle)));
}
}

bool FindObstacle(const Vec3& start, const Vec3& delta, RayQueryResult* hit)
{
    constexpr PhysFilter Things = PhysFilter::ExceptCharacters(COLLISION_INTANGIBLE);
    bool found = false;
    for (const PhysQueryKind kind : { PHYS_STATIC, PHYS_DYNAMIC, PHYS_BVH })
    {
        RayQueryResult result;
        if (!PhysIntersect::RayTest(&result, start, delta, CELL_ANY, kind, Things, TRIANGLE_NO_BODIES) ||
            !result.m_pObject->m_simulationEnabled || (found && result.m_fraction >= hit->m_fraction))
            continue;
        if (kind == PHYS_BVH && !static_cast<const BVHObj*>(result.m_pObject)->m_infiniteMass)
            continue;
        *hit = result;
        found = true;
    }
    return found;
}

bool FindGround(const Vec3& start, float depth, float* height)
{
    ProbeRayHit hit;
    if (!ProbeRay(start, WorldUp, -depth, CELL_ANY, &hit))
        return false;
    *height = hit.m_point.y;
    return true;
}

void PlayerMovement::ReadTuning(const NamedData& node)
{
    constexpr float Slowest = 0.1f;
    const auto read = [&](const char* key, float usual)
    { return std::max(node.GetFloatDefault(key, usual), Slowest); };
    m_walkSpeed = read("WalkSpeed", 1.6f);
    m_runSpeed = read("RunSpeed", 4.5f);
    m_sprintSpeed = read("SprintSpeed", 7);
}

void PlayerMovement::Term()
{
    SensorInputMgr::DestroySoundInput(&m_sprintNoise);
    m_sprintNoise = {};
}

PlayerLocomotion PlayerMovement::ChooseLocomotion(const Hero& hero) const
{
    constexpr float RunningTilt = 0.5f; // of the stick
    const PlayerOrders& orders = hero.m_orders;
    if (orders.m_move.IsZero())
        return LOCO_IDLE;
    if (orders.m_fleeing)
        return LOCO_SPRINT;
    if (!hero.m_permissions.m_run || orders.m_move.Length() < RunningTilt)
        return LOCO_WALK;
    return orders.m_sprint && !hero.m_casting.FacesView(hero) ? LOCO_SPRINT : LOCO_RUN;
}

float PlayerMovement::GetSpeedOf(const Hero& hero) const
{
    float speed = 0;
    if (hero.m_locomotion == LOCO_WALK)
        speed = m_walkSpeed;
    else if (hero.m_locomotion == LOCO_RUN)
        speed = hero.m_aiming || hero.IsShielding() ? AimingSpeed : m_runSpeed;
    else if (hero.m_locomotion == LOCO_SPRINT)
        speed = m_sprintSpeed;
    const bool isHampered = m_stumbleTime > 0 || (hero.m_orders.m_inChase && hero.m_chase.m_forceCower);
    return isHampered ? speed / 2 : speed;
}

void PlayerMovement::Walk(Hero& hero)
{
    const float seconds = GetFrameSeconds();
    hero.m_locomotion = ChooseLocomotion(hero);
    m_goalSpeed = GetSpeedOf(hero);
    hero.m_speed = Approach(hero.m_speed, m_goalSpeed / m_sprintSpeed, Acceleration * seconds);
    m_heading = GetLevelDirection(hero.m_orders.m_move, m_heading);
    m_step = m_heading * (hero.m_speed * m_sprintSpeed * seconds);

    if (hero.m_casting.FacesView(hero))
        hero.m_facing = GetPlayerFlatOrientation().GetRow(2);
    else if (hero.m_locomotion != LOCO_IDLE)
        hero.m_facing = m_heading;
}

void PlayerMovement::Stop(Hero& hero)
{
    hero.m_speed = m_goalSpeed = 0;
    hero.m_locomotion = LOCO_IDLE;
}

void PlayerMovement::Stumble(float blend)
{
    m_stumbleTime = 1;
    m_stumbleBlend = blend;
}

// He goes as far as there is ground, however deep below.
Vec3 PlayerMovement::FollowGround(Vec3 position, const Vec3& step) const
{
    const int strides = std::max(static_cast<int>(std::ceil(step.Length() / LongestStride)), 1);
    float ground;
    bool hadGround = FindFooting(position, &ground);
    for (int i = 0; i < strides; ++i)
    {
        const Vec3 next = position + step * (1.0f / strides);
        const bool found = FindFooting(next, &ground);
        if (hadGround && !found)
            break;
        hadGround = found;
        position = next;
        if (found && m_fallSpeed == 0 && ground >= position.y - DeepestStep)
            position.y = ground;
    }
    return position;
}

void PlayerMovement::Fall(Vec3* position)
{
    float ground;
    if (!FindFooting(*position, &ground))
    {
        m_fallSpeed = 0;
        return;
    }
    const float seconds = GetFrameSeconds();
    m_fallSpeed += Gravity * seconds;
    position->y -= m_fallSpeed * seconds;
    if (position->y <= ground + Slack)
    {
        position->y = ground;
        m_fallSpeed = 0;
    }
}

void PlayerMovement::Move(Hero& hero)
{
    m_stumbleTime = Approach(m_stumbleTime, 0, GetFrameSeconds());
    if (hero.m_timeline.m_active)
    {
        Stop(hero);
        hero.m_locomotion = LOCO_TIMELINE;
    }
    UpdateNoise(hero);
    if (hero.IsCarried() || hero.IsDashing())
    {
        m_step = {};
        return;
    }

    Turn(hero);
    const Vec3 step = ClipStep(hero, hero.GetPosition(), m_step);
    Vec3 position = hero.GetPosition() + step;
    if (Player::FollowsGround)
    {
        position = FollowGround(hero.GetPosition(), step);
        Fall(&position);
    }
    hero.m_worldMatrix.SetTranslation(position);
}

// To what the physics step has pushed his body out of, though not into a wall.
void PlayerMovement::GiveWay(Hero& hero) const
{
    const Vec3 before = hero.GetPosition();
    hero.SnapToCollisionBody();
    const Vec3 push = ClipStep(hero, before, Flattened(hero.GetPosition() - before));
    Vec3 position = before + push;
    if (Player::FollowsGround && !push.IsZero())
    {
        // Where that would be over the rim of the world, there was no room for his step.
        const Vec3 pushed = FollowGround(before, push);
        position = Flattened(pushed - position).Length() < Slack ? pushed : m_frameStart;
    }
    hero.m_worldMatrix.SetTranslation(position);
}

// The pushes are rough, and in a nook they would rock him to and fro: a step that ends up gaining nothing is
// not taken. What throws him back further than he stepped is moving itself.
void PlayerMovement::TakeBackVainStep(Hero& hero) const
{
    const Vec3 way = Flattened(hero.GetPosition() - m_frameStart);
    if (way.IsZero() || way.Dot(m_step) > 0 || way.Length() >= m_step.Length() || m_fallSpeed > 0)
        return;
    hero.m_worldMatrix.SetTranslation(m_frameStart);
}

void PlayerMovement::FollowBody(Hero& hero)
{
    constexpr float HeadwayRate = 8;
    if (!hero.IsCarried() && !hero.IsDashing())
    {
        GiveWay(hero);
        TakeBackVainStep(hero);
    }

    const float seconds = GetFrameSeconds();
    if (seconds <= 0)
        return;
    const Vec3 way = hero.GetPosition() - m_frameStart;
    m_frameStart = hero.GetPosition();
    hero.m_velocity = way * (1 / seconds);
    const float share = m_step.IsZero() ? 1 : std::min(Flattened(way).Length() / m_step.Length(), 1.0f);
    m_headway = Approach(m_headway, share, HeadwayRate * seconds);
}

void PlayerMovement::OnTeleported(const Hero& hero)
{
    m_fallSpeed = 0;
    if (!hero.IsCarried())
        m_frameStart = hero.GetPosition();
}

// An input that a sensor has taken stays spent, so each sprint makes its own.
void PlayerMovement::UpdateNoise(const Hero& hero)
{
    constexpr float Loudness = 6;
    constexpr std::uint32_t Channels = 1;
    if (hero.m_locomotion != LOCO_SPRINT)
    {
        Term();
        return;
    }
    if (m_sprintNoise.IsNone())
        SensorInputMgr::CreateSoundInput(&m_sprintNoise, "SensoryInput_PlayerSprint", &hero.m_handle,
                                         Channels);
    SensorInputMgr::UpdateSoundInput(&m_sprintNoise, hero.GetPosition(), Loudness);
}

bool Player::IsHeldUp() const
{
    constexpr float LeastHeadway = 0.2f;
    return static_cast<const Hero*>(this)->m_movement.m_headway < LeastHeadway;
}
