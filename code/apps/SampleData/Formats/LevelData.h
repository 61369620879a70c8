#pragma once

#include "GameDB/NamedData.h"
#include "SampleData/Formats/DataBlock.h"

#include <list>
#include <string>
#include <vector>

// Writes level data, the creation data of entities among it:
//
//     LevelData room;
//     room.Add("Gate").Set("EntityType", "Door").Set("Position", Vec3{ 0, 0, 5 }).Set("Locked", true);
//     room.Write(pack.Add(RESTYPE_CREATIONDATA, "world/room"));
class LevelData
{
public:
    class Node
    {
    public:
        // The items of arrays have keys of NameKey::MakeIndexed.
        Node& Set(const NameKey& key, const char* name);
        Node& Set(const NameKey& key, const std::string& name) { return Set(key, name.c_str()); }
        Node& Set(const NameKey& key, float value);
        Node& Set(const NameKey& key, int value);
        Node& Set(const NameKey& key, bool value);
        Node& Set(const NameKey& key, const Vec3& v);
        Node& Set(const NameKey& key, const Quat& q);
        Node& SetText(const NameKey& key, const std::string& text); // file paths and the like
        Node& Change(const char* key, const char* name); // of a key that is set twice the first counts
        Node& SetItems(const char* key, const std::vector<std::string>& names);
        Node& SetPlace(const Vec3& position, float degrees); // "Position" and "Rotation", about the vertical
        // Set adds, and readers find the first of a key: this takes the place of those before.
        template<class Value>
        Node& Change(const NameKey& key, const Value& value)
        {
            return Unset(key).Set(key, value);
        }
        Node& Unset(const NameKey& key);

        // For writers that work from what a location holds. Empty and zero when the key is not set.
        bool Has(const NameKey& key) const { return Find(key) != nullptr; }
        std::string GetText(const char* key) const;
        Vec3 GetVector(const char* key) const;

    private:
        friend LevelData;
        const NamedDataElement* Find(const NameKey& key) const;
        explicit Node(LevelData& data) : m_data(data) {}
        Node& Add(const NameKey& key, NamedDataType type, std::uint32_t value);

        LevelData& m_data;
        std::vector<NamedDataElement> m_elements;
    };

    // A node; an empty name gives it none.
    Node& Add(const std::string& name);
    const std::list<Node>& GetNodes() const { return m_nodes; }
    std::list<Node>& GetNodes() { return m_nodes; }

    void Write(DataBlock& out) const;

private:
    std::uint32_t GetName(const char* text);

    std::vector<std::string> m_names = { "" };
    std::vector<Vec4> m_vectors;
    std::vector<Quat> m_quaternions;
    std::list<Node> m_nodes;
};
