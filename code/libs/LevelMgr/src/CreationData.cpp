/*
 * Makes a loaded block of level data usable in place: the distances in it become pointers, and the
 * block is refused when one of them, or the index of a vector or quaternion, leads outside it.
 * Relocate checks the header before the nodes, because their values are measured against the
 * header's pools, and then reads the names that follow the fixed part. Free gives those names up
 * again.
 */
#include "LevelMgr/CreationData.h"

#include <algorithm>

namespace
{
// Turns stored distances into pointers, as long as they stay inside the data.
class Relocator
{
public:
    Relocator(void* data, std::size_t size) : m_pBegin(static_cast<std::byte*>(data)), m_size(size) {}

    template<class T>
    bool Relocate(Ptr32<T>& field, std::size_t count) const
    {
        field.Relocate();
        return field ? static_cast<std::int64_t>(count) <= GetRoom(field.Get()) : count == 0;
    }

    // How many records fit between that place and the end; -1 for a place outside.
    template<class T>
    std::int64_t GetRoom(const T* place) const
    {
        // A place before the block wraps round to a huge unsigned offset, so one comparison
        // catches both sides. With a size of 100, offset 84 leaves room for two records of 8
        // bytes, offset 96 for none.
        const std::size_t offset = reinterpret_cast<const std::byte*>(place) - m_pBegin;
        return offset <= m_size ? static_cast<std::int64_t>((m_size - offset) / sizeof(T)) : -1;
    }

private:
    std::byte* m_pBegin;
    std::size_t m_size;
};
}

bool CreationData::Relocate(std::size_t size)
{
    const Relocator data(this, size);
    const auto isSound = [&](const NamedDataElement& element)
    {
        if (element.m_type == NAMED_DATA_VECTOR)
            return element.m_value < data.GetRoom(m_header.m_pVectors.Get());
        if (element.m_type == NAMED_DATA_QUATERNION)
            return element.m_value < data.GetRoom(m_header.m_pQuaternions.Get());
        return true;
    };
    const auto relocateNode = [&](Ptr32<NamedData>& node)
    {
        // Each pointer is checked before anything is read through it. The node must also name this
        // block's own header.
        if (!data.Relocate(node, 1) || !data.Relocate(node->m_pHeader, 1) || node->m_pHeader != &m_header ||
            !data.Relocate(node->m_pElements, node->m_elementCount))
            return false;
        const NamedDataElement* const elements = node->m_pElements;
        return std::all_of(elements, elements + node->m_elementCount, isSound);
    };
    bool sound = size > sizeof *this && m_nodeCount >= 0 && data.Relocate(m_header.m_pVectors, 0) &&
                 data.Relocate(m_header.m_pQuaternions, 0) && data.Relocate(m_header.m_pNextVector, 0) &&
                 data.Relocate(m_header.m_pNextQuaternion, 0) && data.Relocate(m_header.m_pNextElement, 0) &&
                 data.Relocate(m_header.m_pElements, 0) && data.Relocate(m_pNodes, m_nodeCount);
    for (std::int32_t i = 0; sound && i < m_nodeCount; ++i)
        sound = relocateNode(m_pNodes[i]);
    if (!sound)
        return false;

    // A count above the size of the block is refused before it decides how large the table of
    // names is made.
    const std::uint32_t nameCount = *reinterpret_cast<const std::uint32_t*>(this + 1);
    if (nameCount > size)
        return false;
    m_header.m_names.Init("CreationData:Names", HEAP_LOCATION, 2048, 2048, nameCount + 1, 2048);
    if (m_header.m_names.Load(this + 1, size - sizeof *this) != 0)
        return true;
    Free();
    return false;
}

void CreationData::Free()
{
    m_header.m_names.Free();
}
