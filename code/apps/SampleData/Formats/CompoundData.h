#pragma once

#include "Physics/CompdObjCreationData.h"
#include "SampleData/Formats/PackWriter.h"

#include <string>
#include <vector>

// Writes a "COMPDOBJCD:" resource. A part goes to the group that was added last:
//
//     CompoundData table("wood");
//     table.AddGroup("top").AddBox({ 0, 1, 0 }, { 2, 0.1f, 1 });
//     table.AddGroup("leg").AddBox({ 0, 0.5f, 0 }, { 0.2f, 0.9f, 0.2f });
//     table.Join("top", "leg", { 0, 0.95f, 0 }).Write(pack, "table");
class CompoundData
{
public:
    // The parts are of this material, and as heavy as single bodies of it would be.
    explicit CompoundData(const std::string& material = {}) : m_material(material) {}

    // A prop shows the mesh whose name holds the group's; a door's group follows the bone in "name|bone|".
    CompoundData& AddGroup(const std::string& name, bool fixed = false);
    CompoundData& AddBox(const Vec3& centre, const Vec3& size, const Quat& orientation = QuatIdentity);
    CompoundData& AddSphere(const Vec3& centre, float radius);
    CompoundData& AddCylinder(const Vec3& centre, float radius, float length,
                              const Quat& orientation = QuatIdentity); // along z

    CompoundData& Weigh(float kilograms); // the part that was added last

    // By a fracture point.
    CompoundData& Join(const std::string& a, const std::string& b, const Vec3& position);

    void Write(PackWriter& pack, const std::string& name) const;

private:
    struct Group
    {
        std::string m_name;
        bool m_fixed;
        std::vector<CompdObjPartData> m_parts;
    };
    struct Joint
    {
        std::size_t m_groups[2];
        Vec3 m_position;
    };

    CompoundData& AddPart(CompdObjPartData part);
    std::size_t FindGroup(const std::string& name) const;

    std::string m_material;
    std::vector<Group> m_groups;
    std::vector<Joint> m_joints;
};
