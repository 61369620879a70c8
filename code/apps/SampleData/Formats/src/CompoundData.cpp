/*
 * Builds a compound body from groups of boxes, spheres and cylinders, and writes it as one data
 * block. AddGroup opens a group, and the shape calls add parts to the latest one, each weighed by
 * its volume and the density of the current material. Join links two groups by name, so both must
 * exist by then. Write puts the header and group records in front, then parts and joints, and
 * links them by offsets.
 */
#include "SampleData/Formats/CompoundData.h"

#include "Physics/RigidBody.h"

#include <algorithm>
#include <stdexcept>

CompoundData& CompoundData::AddGroup(const std::string& name, bool fixed)
{
    m_groups.push_back({ name, fixed, {} });
    return *this;
}

CompoundData& CompoundData::AddBox(const Vec3& centre, const Vec3& size, const Quat& orientation)
{
    // Dimensions are stored as halves: a size of (2, 4, 6) becomes (1, 2, 3).
    return AddPart({ PRIM_BOX, { size.x / 2, size.y / 2, size.z / 2 }, centre, orientation });
}

CompoundData& CompoundData::AddSphere(const Vec3& centre, float radius)
{
    return AddPart({ PRIM_SPHERE, { radius }, centre, QuatIdentity });
}

CompoundData& CompoundData::AddCylinder(const Vec3& centre, float radius, float length,
                                        const Quat& orientation)
{
    return AddPart({ PRIM_CYLINDER, { radius, length / 2 }, centre, orientation });
}

CompoundData& CompoundData::AddPart(CompdObjPartData part)
{
    // This body serves only to work out the volume of the shape.
    RigidBody body;
    body.Reset();
    body.SetShape(part.m_shape, part.m_dimensions);
    float density;
    GetMaterialDensity(&density, m_material.c_str());
    part.m_mass = ComputeMassFromVolume(density, body.GetVolume());
    // Leaves the last byte untouched, as copy() adds no terminator; longer names are cut.
    m_material.copy(part.m_material, sizeof part.m_material - 1);
    // Without a group, size() - 1 wraps round to the largest value and at() throws.
    m_groups.at(m_groups.size() - 1).m_parts.push_back(part);
    return *this;
}

std::size_t CompoundData::FindGroup(const std::string& name) const
{
    const auto found = std::ranges::find(m_groups, name, &Group::m_name);
    if (found == m_groups.end())
        throw std::invalid_argument("a compound has no group " + name);
    return found - m_groups.begin();
}

CompoundData& CompoundData::Weigh(float kilograms)
{
    // Replaces the computed mass of the latest part, so the last group must already have one.
    m_groups.back().m_parts.back().m_mass = kilograms;
    return *this;
}

CompoundData& CompoundData::Join(const std::string& a, const std::string& b, const Vec3& position)
{
    m_joints.push_back({ { FindGroup(a), FindGroup(b) }, position });
    return *this;
}

void CompoundData::Write(PackWriter& pack, const std::string& name) const
{
    DataBlock& data = pack.Add(RESTYPE_COMPOUNDOBJECTCD, name);
    const Place<CompdObjCreationData> header = data.Add<CompdObjCreationData>();
    const Place<CompdObjGroupData> groups = data.Add<CompdObjGroupData>(m_groups.size());
    for (std::size_t i = 0; i < m_groups.size(); ++i)
    {
        const Place<CompdObjPartData> parts = data.AddCopy(m_groups[i].m_parts);
        // Looked up only after the parts are added, which may move the block's bytes.
        CompdObjGroupData& group = data[groups + i];
        group.m_partsOffset = parts.m_offset;
        group.m_partCount = m_groups[i].m_parts.size();
        group.m_fixed = m_groups[i].m_fixed;
        m_groups[i].m_name.copy(group.m_name, sizeof group.m_name - 1);
    }

    std::vector<CompdObjJointData> joints;
    for (const Joint& joint : m_joints)
        joints.push_back({ .m_position = joint.m_position,
                           .m_kind = CompdObjJointData::FracturePoint,
                           .m_groupOffsets = { (groups + joint.m_groups[0]).m_offset,
                                               (groups + joint.m_groups[1]).m_offset } });
    const Place<CompdObjJointData> fracturePoints = data.AddCopy(joints);

    CompdObjCreationData& stored = data[header];
    // Only now is everything in the block, so its size is final.
    stored.m_size = data.GetBytes().size();
    stored.m_groupsOffset = groups.m_offset;
    stored.m_groupCount = m_groups.size();
    stored.m_fracturePointsOffset = fracturePoints.m_offset;
    stored.m_fracturePointCount = joints.size();
}
