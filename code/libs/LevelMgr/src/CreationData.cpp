#include "LevelMgr/CreationData.h"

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
        if (!field)
            return count == 0;
        const std::size_t offset = reinterpret_cast<std::byte*>(field.Get()) - m_pBegin;
        return offset <= m_size && count <= (m_size - offset) / sizeof(T);
    }

private:
    std::byte* m_pBegin;
    std::size_t m_size;
};
}

bool CreationData::Relocate(std::size_t size)
{
    const Relocator data(this, size);
    const auto relocateNode = [&](Ptr32<NamedData>& node)
    {
        return data.Relocate(node, 1) && data.Relocate(node->m_pHeader, 1) &&
               data.Relocate(node->m_pElements, node->m_elementCount);
    };
    bool sound = size > sizeof *this && m_nodeCount >= 0 && data.Relocate(m_header.m_pVectors, 0) &&
                 data.Relocate(m_header.m_pQuaternions, 0) && data.Relocate(m_header.m_pNextVector, 0) &&
                 data.Relocate(m_header.m_pNextQuaternion, 0) && data.Relocate(m_header.m_pNextElement, 0) &&
                 data.Relocate(m_header.m_pElements, 0) && data.Relocate(m_pNodes, m_nodeCount);
    for (std::int32_t i = 0; sound && i < m_nodeCount; ++i)
        sound = relocateNode(m_pNodes[i]);
    if (!sound)
        return false;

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
