#pragma once

#include "Base/Math.h"
#include "Physics/CollisionTypes.h"
#include "Physics/Matrix33.h"

#include <cstdint>

struct CompdObj;
struct RigidBodyContactEntry;

// Slows by m_linear * speed + m_square * speed * speed.
struct Drag
{
    float m_linear;
    float m_square;
};

// A simulated body, or a part of a compound. Its position is its centre of mass. Main thread only.
struct RigidBody
{
    static constexpr Vec3 DefaultGravity = { 0, -9.8f, 0 };
    static constexpr float DefaultRestitution = 0.6f;

    Vec3 m_position;
    Quat m_orientation;
    Vec3 m_velocity;
    Vec3 m_angularVelocity;
    Vec3 m_acceleration; // of the last step

    // UpdateDerived makes these from the position and orientation.
    Matrix44 m_worldMatrix;
    Matrix44 m_inverseWorldMatrix;
    Matrix33 m_inverseInertia;

    float m_inverseMass; // 0: no push moves it. Call ComputeInertia after a change
    Matrix33 m_localInverseInertia;
    float m_restitution;
    Vec3 m_gravity;

    // These last for one step.
    Vec3 m_force;
    Vec3 m_torque;
    Drag m_linearDrag;
    Drag m_angularDrag;

    PrimShape m_shape;
    float m_dimensions[3];
    float m_unscaledDimensions[3];
    float m_boundingRadius;
    Vec3 m_scale;
    std::int32_t m_material; // index of its name in the database, -1: none

    bool m_immovable; // contacts do not push it
    bool m_awake;
    bool m_hasContact; // it has touched something since it was made
    bool m_touched;    // something has come within its bounding sphere
    float m_motionAverage;

    CompdObj* m_pCompound;              // of a part, and of a compound's main body
    RigidBodyContactEntry* m_pContacts; // null for a part

    // A box of 2 m and 1 kg at the origin, awake and without gravity.
    void Reset();
    // Resets it and gives it a place among the contacts, until TermSimulation.
    void InitSimulation();
    void TermSimulation();

    void SetShape(PrimShape shape, const float* dimensions);
    void SetScale(const Vec3& scale); // of the shape and the position
    void SetOrientation(const Quat& orientation);
    void ComputeInertia(); // takes effect at the next UpdateDerived
    void ComputeBoundingRadius();
    void UpdateDerived();

    Matrix33 GetLocalInertia() const;
    float GetVolume() const;

    void Integrate(float seconds);
    float UpdateSleepState(); // returns the motion average
    void SetAwake(bool awake);
    void Wake(); // for the next few steps, also when it was about to fall asleep

    // At a point of the world. A sleeping body wakes in the next step, if the push was strong enough.
    void ApplyImpulse(const Vec3& impulse, const Vec3& point, Vec3* linearChange = nullptr,
                      Vec3* angularChange = nullptr);
    void GetImpulseResponse(const Vec3& impulse, const Vec3& point, Vec3* linearChange,
                            Vec3* angularChange) const;
    Vec3 GetPointVelocity(const Vec3& point, const Vec3& linear, const Vec3& angular) const
    {
        return angular.Cross(point - m_position) + linear;
    }
};

// In kg per cubic metre, by a keyword in the material's name. False, with the density of wood, without one.
bool GetMaterialDensity(float* density, const char* material);
// Large things count as much lighter than solid ones, small things as heavier.
float ComputeMassFromVolume(float density, float volume);
