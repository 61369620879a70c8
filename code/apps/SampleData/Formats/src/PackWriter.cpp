/*
 * Collects named chunks and writes them out as one pack, either plain or compressed with zlib. Add
 * and AddPart return a block that the caller fills afterwards, so nothing is laid out until Write
 * runs. Write replaces names with string numbers, patches references and gathers the data into one
 * block for each heap. It patches copies, so the chunks stay as they were.
 */
#include "SampleData/Formats/PackWriter.h"

#include <algorithm>
#include <cstdio>
#include <zlib.h>

DataBlock& PackWriter::Add(GDBResType type, const std::string& name, const ChunkOptions& options)
{
    return Add(GameDB::GetPrefix(type) + name, options);
}

DataBlock& PackWriter::Add(const std::string& fullName, const ChunkOptions& options)
{
    m_chunks.push_back({ fullName, options, {} });
    // AddNavigation still uses its grid block in the statement that adds the cover chunk, so
    // m_chunks must keep its elements in place as it grows.
    return m_chunks.back().m_data;
}

const DataBlock* PackWriter::Find(GDBResType type, const std::string& name) const
{
    // Add does not refuse a name already in use; this finds the first chunk that has it.
    const auto found = std::ranges::find(m_chunks, GameDB::GetPrefix(type) + name, &Chunk::m_fullName);
    return found == m_chunks.end() ? nullptr : &found->m_data;
}

bool PackWriter::Has(GDBResType type, const std::string& name) const
{
    return Find(type, name) != nullptr;
}

PackPart PackWriter::AddPart(const std::string& owner, const ChunkOptions& options)
{
    // Parts are counted for each owner from 0, so the owner TEX/wall gets TEX/wall/0 and then
    // TEX/wall/1.
    const std::string name = owner + "/" + std::to_string(m_partCounts[owner]++);
    return { name, Add(name, options) };
}

void PackWriter::AddBasicName(const std::string& fullName)
{
    m_basicNames.push_back(fullName);
}

std::vector<std::byte> PackWriter::Write() const
{
    std::vector<std::string> strings;
    std::map<std::string, std::uint32_t> numbers;
    // A string's number is its position in `strings`, in order of first use. A text that comes up
    // again gets its old number.
    const auto getNumber = [&](const std::string& text)
    {
        const auto [entry, added] = numbers.try_emplace(text, static_cast<std::uint32_t>(strings.size()));
        if (added)
            strings.push_back(text);
        return entry->second;
    };

    std::vector<std::uint32_t> basic;
    std::vector<std::uint32_t> records;
    std::vector<std::uint32_t> relocations;
    std::map<MemHeapId, std::vector<std::byte>> blocks;
    for (const Chunk& chunk : m_chunks)
    {
        std::vector<std::byte> data = chunk.m_data.GetBytes();
        std::vector<std::byte>& block = blocks[chunk.m_options.m_heap];
        const std::uint32_t alignment = chunk.m_options.m_alignment;
        // The bytes needed to reach the next multiple of the alignment, which must be a power of
        // two: a block of 48 bytes aligned to 128 needs 80.
        const std::size_t gap = -block.size() & (alignment - 1);
        const std::uint32_t name = getNumber(chunk.m_fullName);
        const std::uint32_t secondName = chunk.m_options.m_secondName.empty()
                                             ? DataChunk::NoName
                                             : getNumber(chunk.m_options.m_secondName);
        // Each reference gets the number of its target's name in its four bytes. The offsets count
        // from the start of the chunk, and the count in the record tells how many of them belong
        // to it.
        for (const DataBlock::Reference& reference : chunk.m_data.GetReferences())
        {
            const std::uint32_t string = getNumber(reference.m_fullName);
            memcpy(&data[reference.m_offset], &string, 4);
            relocations.push_back(reference.m_offset);
        }
        // Ten words make a record and their order is the format. The size is that of the data
        // alone, without the gap or the padding.
        for (const std::size_t word :
             std::initializer_list<std::size_t>{ name, secondName, data.size(), alignment, gap,
                                                 static_cast<std::uint32_t>(chunk.m_options.m_heap),
                                                 chunk.m_data.GetReferences().size(), 0, 0, 0 })
            records.push_back(static_cast<std::uint32_t>(word));

        block.resize(block.size() + gap);
        block.insert(block.end(), data.begin(), data.end());
        // Pads the chunk to a multiple of 16 bytes: 20 bytes of data get 12 more.
        block.resize(block.size() + (-data.size() & 15));
    }
    // This can still add strings, so it has to come before the string block is built.
    for (const std::string& name : m_basicNames)
        basic.push_back(getNumber(name));

    DataBlock stringBlock;
    stringBlock.AddNames(strings);
    std::vector<std::byte> out;
    const auto append = [&](const auto& values)
    {
        const auto bytes = std::as_bytes(std::span(values));
        out.insert(out.end(), bytes.begin(), bytes.end());
    };
    const auto appendWord = [&](std::size_t value)
    { append(std::vector<std::uint32_t>{ static_cast<std::uint32_t>(value) }); };
    appendWord(stringBlock.GetBytes().size());
    append(stringBlock.GetBytes());
    appendWord(basic.size());
    append(basic);
    appendWord(m_chunks.size());
    append(records);
    // Relocations have no total of their own; it is the sum of the counts in the records.
    append(relocations);
    // The map is sorted, so the blocks follow in the order of their heap ids.
    for (const auto& [heap, block] : blocks)
        append(block);
    return out;
}

static bool WriteFile(const std::string& path, const void* data, std::size_t size)
{
    FILE* file = fopen(path.c_str(), "wb");
    if (!file)
        return false;
    const bool written = fwrite(data, 1, size, file) == size;
    // The file is closed even after a short write. The result of closing counts too, since
    // buffered bytes may fail only then.
    return fclose(file) == 0 && written;
}

bool PackWriter::Save(const std::string& path) const
{
    const std::vector<std::byte> pack = Write();
    return WriteFile(path, pack.data(), pack.size());
}

bool PackWriter::SaveCompressed(const std::string& path) const
{
    const std::vector<std::byte> pack = Write();
    uLongf size = compressBound(static_cast<uLong>(pack.size()));
    std::vector<Bytef> compressed(size);
    // `size` goes in as the room available and comes out as the bytes used, so the file gets
    // `size` bytes and not the whole buffer.
    return compress(compressed.data(), &size, reinterpret_cast<const Bytef*>(pack.data()),
                    static_cast<uLong>(pack.size())) == Z_OK &&
           WriteFile(path, compressed.data(), size);
}
