/*
 * Draws a star of debug rays around its position in each Update and shows by the colour at their
 * ends which of them hit something. A hit ends its line at the point struck, a miss is drawn at
 * full reach.
 */
#include "Entity/Probe.h"

#include "Entity/EntityRecord.h"
#include "GameUtils/DebugShapes.h"
#include "Physics/PhysIntersect.h"

#include <cmath>

namespace
{
constexpr int Directions = 8; // of pitch, and of yaw
constexpr float Reach = 100;
constexpr std::uint32_t StartColour = 0xFF0000FF;
constexpr std::uint32_t HitColour = 0xFFFF0000;
constexpr std::uint32_t MissColour = 0xFF00FF00;

void DrawRay(const Vec3& start, const Vec3& ray)
{
    RayQueryResult hit;
    if (PhysIntersect::RayTest(&hit, start, ray, CELL_ANY, PHYS_ANY))
        DrawDebugLine(start, hit.m_point, StartColour, HitColour);
    else
        DrawDebugLine(start, start + ray, StartColour, MissColour);
}

void Update(void* owner)
{
    const Vec3 position = static_cast<Probe*>(owner)->m_worldMatrix.GetTranslation();
    constexpr float Step = 360.0f / Directions * DegreesToRadians;
    for (int i = 0; i < Directions * Directions; ++i)
    {
        // The integer division comes first, so i splits into a row of pitch and a column of yaw,
        // in steps of 45 degrees. For 10 that is 45 and 90, a direction of about (0, 0.71, -0.71).
        // Pitch counts from straight up, so the eight rays of row 0 coincide.
        const float pitch = i / Directions * Step;
        const float yaw = i % Directions * Step;
        const float level = std::sin(pitch);
        DrawRay(position, Vec3{ std::cos(yaw) * level, std::cos(pitch), -std::sin(yaw) * level } * Reach);
    }
}
}

bool Probe::Create(const NamedData* node, GDBHandle* out)
{
    Probe* const probe = AllocEntity<Probe>("Entity:Probe");
    EntityFactory::AddEntity(node, probe, &probe->m_handle, Kind, Terminate);
    probe->m_worldMatrix = ReadPlacement(*node);
    probe->m_callbacks.m_pfnUpdate = Update;
    return FinishEntity(probe, out);
}

void Probe::Terminate(void* probe)
{
    FreeEntity(static_cast<Probe*>(probe));
}
