/*
 * Holds the nodes of a level as lists of named elements and writes them as one block. An element
 * has a name, a type, a tag and one 32-bit value, which is either the number itself or an index
 * into the names, vectors or quaternions. These tables belong to the level and are shared by its
 * nodes. The setters append and return the node, so calls can be chained. Write joins the elements
 * of the nodes into one array and gives each node its stretch of it.
 */
#include "SampleData/Formats/LevelData.h"

#include "LevelMgr/CreationData.h"

#include <algorithm>

LevelData::Node& LevelData::Add(const std::string& name)
{
    m_nodes.push_back(Node(*this));
    Node& node = m_nodes.back();
    return name.empty() ? node : node.Set("Name", name);
}

std::uint32_t LevelData::GetName(const char* text)
{
    // A known text keeps its index, so elements can share names. The search is linear.
    const auto found = std::find(m_names.begin(), m_names.end(), text);
    if (found != m_names.end())
        return static_cast<std::uint32_t>(found - m_names.begin());
    m_names.push_back(text);
    return static_cast<std::uint32_t>(m_names.size() - 1);
}

// Appends without looking for the key, so setting a key twice leaves two elements, of which Find
// returns the first. The name index has to fit into 16 bits.
LevelData::Node& LevelData::Node::Add(const NameKey& key, NamedDataType type, std::uint32_t value)
{
    const auto name = static_cast<std::uint16_t>(m_data.GetName(key.GetText()));
    m_elements.push_back({ name, type, 0, key.m_tag, value });
    return *this;
}

// Both tag and text must match. The pointer leads into m_elements and is no longer valid once an
// element is added or removed.
const NamedDataElement* LevelData::Node::Find(const NameKey& key) const
{
    for (const NamedDataElement& element : m_elements)
        if (element.m_tag == key.m_tag && m_data.m_names[element.m_name] == key.GetText())
            return &element;
    return nullptr;
}

LevelData::Node& LevelData::Node::Unset(const NameKey& key)
{
    // Repeats because a key may occur more than once. Vectors and quaternions of removed elements
    // stay in their tables.
    while (const NamedDataElement* const element = Find(key))
        m_elements.erase(m_elements.begin() + (element - m_elements.data()));
    return *this;
}

std::string LevelData::Node::GetText(const char* key) const
{
    const NamedDataElement* const element = Find(key);
    // Both types hold an index into the names. Other types and absent keys give an empty text.
    const bool isText =
        element && (element->m_type == NAMED_DATA_STRING || element->m_type == NAMED_DATA_NAME);
    return isText ? m_data.m_names[element->m_value] : "";
}

Vec3 LevelData::Node::GetVector(const char* key) const
{
    const NamedDataElement* const element = Find(key);
    if (!element || element->m_type != NAMED_DATA_VECTOR)
        return {};
    // The value is an index here, which is why the type is checked first.
    const Vec4& v = m_data.m_vectors[element->m_value];
    return { v.x, v.y, v.z };
}

LevelData::Node& LevelData::Node::Set(const NameKey& key, const char* name)
{
    return Add(key, NAMED_DATA_NAME, m_data.GetName(name));
}

LevelData::Node& LevelData::Node::SetText(const NameKey& key, const std::string& text)
{
    return Add(key, NAMED_DATA_STRING, m_data.GetName(text.c_str()));
}

LevelData::Node& LevelData::Node::Change(const char* key, const char* name)
{
    // Removes the first match, and the new element goes to the end, so the order of the elements
    // changes.
    if (const NamedDataElement* const element = Find(key))
        m_elements.erase(m_elements.begin() + (element - m_elements.data()));
    return Set(key, name);
}

LevelData::Node& LevelData::Node::SetItems(const char* key, const std::vector<std::string>& names)
{
    // The keys are numbered from 0. Items of an earlier call are not removed.
    for (std::size_t i = 0; i < names.size(); ++i)
        Set(NameKey::MakeIndexed(key, static_cast<int>(i)), names[i]);
    return *this;
}

// Replaces both values, so it can be called again. The angle turns about the vertical axis.
LevelData::Node& LevelData::Node::SetPlace(const Vec3& position, float degrees)
{
    return Change("Position", position)
        .Change("Rotation", QuatFromAxisAngle({ 0, 1, 0 }, degrees * DegreesToRadians));
}

LevelData::Node& LevelData::Node::Set(const NameKey& key, float value)
{
    // Keeps the bits instead of converting the number: 1.0 is stored as 0x3F800000.
    return Add(key, NAMED_DATA_FLOAT, std::bit_cast<std::uint32_t>(value));
}

LevelData::Node& LevelData::Node::Set(const NameKey& key, int value)
{
    // A negative number keeps its two's complement bits: -1 becomes 0xFFFFFFFF.
    return Add(key, NAMED_DATA_INT, value);
}

LevelData::Node& LevelData::Node::Set(const NameKey& key, bool value)
{
    return Add(key, NAMED_DATA_BOOL, value);
}

LevelData::Node& LevelData::Node::Set(const NameKey& key, const Vec3& v)
{
    // The vector must be in the table before its index is taken from the size.
    m_data.m_vectors.push_back(ToVec4(v));
    return Add(key, NAMED_DATA_VECTOR, static_cast<std::uint32_t>(m_data.m_vectors.size() - 1));
}

LevelData::Node& LevelData::Node::Set(const NameKey& key, const Quat& q)
{
    m_data.m_quaternions.push_back(q);
    return Add(key, NAMED_DATA_QUATERNION, static_cast<std::uint32_t>(m_data.m_quaternions.size() - 1));
}

void LevelData::Write(DataBlock& out) const
{
    const Place<CreationData> data = out.Add<CreationData>();
    out.AddNames(m_names); // right behind the record, where the load expects them

    const Place<Vec4> vectors = out.AddCopy(m_vectors);
    const Place<Quat> quaternions = out.AddCopy(m_quaternions);
    std::vector<NamedDataElement> elements;
    // Joined in the order of the nodes, which the last loop relies on.
    for (const Node& node : m_nodes)
        elements.insert(elements.end(), node.m_elements.begin(), node.m_elements.end());
    Place<NamedDataElement> element = out.AddCopy(elements);

    // Looks the header up on each use instead of holding a reference to it.
    const auto header = [&]() -> NamedDataHeader& { return out[data].m_header; };
    out.Point(header().m_pVectors, vectors);
    // The next pointers lead one past the last item: with 3 vectors, to vectors + 3.
    out.Point(header().m_pNextVector, vectors + m_vectors.size());
    out.Point(header().m_pQuaternions, quaternions);
    out.Point(header().m_pNextQuaternion, quaternions + m_quaternions.size());
    out.Point(header().m_pElements, element);
    out.Point(header().m_pNextElement, element + elements.size());

    // A table of pointers comes before the records, and the level refers to the table.
    const Place<Ptr32<NamedData>> pointers = out.Add<Ptr32<NamedData>>(m_nodes.size());
    const Place<NamedData> records = out.Add<NamedData>(m_nodes.size());
    out[data].m_nodeCount = static_cast<std::int32_t>(m_nodes.size());
    out.Point(out[data].m_pNodes, pointers);
    std::size_t i = 0;
    for (const Node& node : m_nodes)
    {
        NamedData& record = out[records + i];
        record.m_elementCount = static_cast<std::uint32_t>(node.m_elements.size());
        out.Point(out[pointers + i], records + i);
        // Uses the offset of the whole record, so the header has to be its first member.
        out.Point(record.m_pHeader, Place<NamedDataHeader>{ data.m_offset });
        out.Point(record.m_pElements, element);
        // With nodes of 3 and 2 elements, the first begins at element 0 and the second at 3.
        element = element + node.m_elements.size();
        ++i;
    }
}
