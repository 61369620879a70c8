#include "VideoPlayer/VP6Decoder.h"

#include "VideoPlayer/src/VP6/VP6Blocks.h"
#include "VideoPlayer/src/VP6/VP6Coefficients.h"
#include "VideoPlayer/src/VP6/VP6Model.h"

#include <memory>
#include <optional>

namespace
{
constexpr char Tag[] = "VP6";
constexpr int MacroblockSize = 16;
constexpr std::uint32_t MaxSide = 255 * MacroblockSize;

// A frame begins with plain bits, the highest first:
//
//     1 is inter, 6 quantizer, 1 unused
//     key frames only: 5 version, 2 profile, 1 is interlaced
//     16 where the second partition begins, in bytes from the start of the frame
//
// The first partition follows, in boolean coding: the rest of the header, the changes of the models and the
// motion of each macroblock. The second holds the coefficients.
struct FrameHeader
{
    bool m_isKeyFrame;
    unsigned m_quantizer;
    bool m_isInterlaced; // of key frames, and the next two
    int m_rows;          // of macroblocks
    int m_columns;
    bool m_becomesGolden;
    bool m_isHuffman;
    VP6BoolDecoder m_modes; // the rest of the first partition
    std::span<const std::uint8_t> m_coefficients;
};

std::optional<FrameHeader> ParseHeader(std::span<const std::uint8_t> frame)
{
    FrameHeader header = {};
    VP6BitReader bits(frame);
    header.m_isKeyFrame = bits.Read(1) == 0;
    header.m_quantizer = bits.Read(7) >> 1;
    header.m_isInterlaced = header.m_isKeyFrame && (bits.Read(8) & 1);
    const std::size_t secondPartition = bits.Read(16);
    const std::size_t firstPartition = header.m_isKeyFrame ? 4 : 3;
    if (firstPartition > frame.size() || secondPartition > frame.size())
        return {};
    header.m_coefficients = frame.subspan(secondPartition);

    VP6BoolDecoder& modes = header.m_modes = VP6BoolDecoder(frame.subspan(firstPartition));
    if (header.m_isKeyFrame)
    {
        header.m_rows = modes.ReadNumber(8);
        header.m_columns = modes.ReadNumber(8);
        modes.ReadNumber(8 + 8 + 2); // the size to show it in, and how to scale it
        if (header.m_rows == 0 || header.m_columns == 0)
            return {};
    }
    header.m_becomesGolden = header.m_isKeyFrame || modes.Read();
    header.m_isHuffman = modes.Read();
    return header;
}

// MemMgr ends the program where a heap is full, and a size in a damaged file must not do that, now or later:
// a quarter of what is free is left to the game, which goes on beside the video.
bool HasRoom(MemHeapId heap, std::size_t size)
{
    constexpr std::size_t Bookkeeping = 4096;
    return heap == HEAP_INTERNAL || MemMgr::GetLargestFreeBlock(heap) / 4 * 3 >= size + Bookkeeping;
}

class Decoder
{
public:
    explicit Decoder(MemHeapId heap) : m_heap(heap) {}
    ~Decoder() { FreeBuffers(); }

    MemHeapId GetHeap() const { return m_heap; }
    bool Resize(int rows, int columns);
    void DecodeFrame(std::span<const std::uint8_t> frame);
    VP6FrameInfo GetFrame() const;

private:
    int GetGridWidth() const { return m_columns + 2 * VP6MotionCell::Border; }
    template<class T>
    std::span<T> Allocate(std::size_t count);
    void FreeBuffers();

    void ParseModels(FrameHeader& header);
    const VP6Picture* GetUnusedPicture() const;
    void DecodeMacroblocks(FrameHeader& header, const VP6Picture* target);
    bool ReadFieldFlag(VP6BoolDecoder& bits, int column, bool wasFieldCoded) const;

    const MemHeapId m_heap;
    int m_rows = 0; // of macroblocks; 0 without buffers
    int m_columns = 0;
    VP6Picture m_pictures[3];
    const VP6Picture* m_pPrevious = m_pictures; // the last one decoded
    const VP6Picture* m_pGolden = m_pictures;
    std::span<VP6MotionCell> m_grid;
    std::span<VP6DcContext> m_dcContexts;

    bool m_hasKeyFrame = false; // without one there is no model
    bool m_isInterlaced = false;
    unsigned m_fieldProbability = 0;
    VP6Model m_model;
    VP6CoefficientReader m_coefficients;
};

Decoder* s_pDecoder;

template<class T>
std::span<T> Decoder::Allocate(std::size_t count)
{
    T* const items = static_cast<T*>(MemMgr::Alloc(VP6Picture::Alignment, count * sizeof(T), Tag, m_heap));
    std::uninitialized_default_construct_n(items, count);
    return { items, count };
}

bool Decoder::Resize(int rows, int columns)
{
    if (rows == m_rows && columns == m_columns)
        return true;
    FreeBuffers();

    const int width = columns * MacroblockSize, height = rows * MacroblockSize;
    const std::size_t pictureSize = VP6Picture::GetBufferSize(width, height);
    const std::size_t cells = (rows + VP6MotionCell::Border) * (columns + 2 * VP6MotionCell::Border);
    const std::size_t contexts = columns * VP6BlockDecoder::ContextsPerColumn;
    if (!HasRoom(m_heap, std::size(m_pictures) * pictureSize + cells * sizeof(VP6MotionCell) +
                             contexts * sizeof(VP6DcContext)))
        return false;

    m_rows = rows;
    m_columns = columns;
    for (VP6Picture& picture : m_pictures)
        picture.Init(Allocate<std::uint8_t>(pictureSize).data(), width, height);
    m_grid = Allocate<VP6MotionCell>(cells);
    m_dcContexts = Allocate<VP6DcContext>(contexts);
    return true;
}

void Decoder::FreeBuffers()
{
    if (m_rows == 0)
        return;
    for (VP6Picture& picture : m_pictures)
        MemMgr::Free(picture.m_pBuffer, m_heap);
    MemMgr::Free(m_grid.data(), m_heap);
    MemMgr::Free(m_dcContexts.data(), m_heap);
    m_rows = m_columns = 0;
}

void Decoder::DecodeFrame(std::span<const std::uint8_t> frame)
{
    std::optional<FrameHeader> header = ParseHeader(frame);
    if (!header)
        return;
    if (header->m_isKeyFrame)
        m_hasKeyFrame = Resize(header->m_rows, header->m_columns);
    if (!m_hasKeyFrame)
        return;

    ParseModels(*header);
    const VP6Picture* const target = GetUnusedPicture();
    DecodeMacroblocks(*header, target);
    m_pPrevious = target;
    if (header->m_becomesGolden)
        m_pGolden = target;
}

void Decoder::ParseModels(FrameHeader& header)
{
    if (header.m_isKeyFrame)
    {
        m_isInterlaced = header.m_isInterlaced;
        m_model.Reset(m_isInterlaced);
    }
    else
    {
        m_model.ParseMbTypeModels(header.m_modes);
        m_model.ParseVectorModels(header.m_modes);
    }
    m_model.ParseCoeffModels(header.m_modes, header.m_isKeyFrame);
    if (header.m_isInterlaced)
        m_fieldProbability = header.m_modes.ReadNumber(8);
}

const VP6Picture* Decoder::GetUnusedPicture() const
{
    const VP6Picture* picture = m_pictures;
    while (picture == m_pPrevious || picture == m_pGolden)
        ++picture;
    return picture;
}

void Decoder::DecodeMacroblocks(FrameHeader& header, const VP6Picture* target)
{
    const VP6Routines& routines = VP6Dispatch::Get();
    m_coefficients.BeginFrame(header.m_coefficients, header.m_isHuffman, m_model, routines);
    VP6BlockDecoder blocks(m_coefficients, routines, header.m_quantizer, { target, m_pPrevious, m_pGolden },
                           m_dcContexts);
    VP6MotionReader motion(header.m_modes, m_model, GetGridWidth());

    bool isFieldCoded = false;
    for (int row = 0; row < m_rows; ++row)
    {
        // Only cells that this frame has filled are searched, so the grid is never cleared.
        VP6MotionCell* const cells =
            &m_grid[(row + VP6MotionCell::Border) * GetGridWidth() + VP6MotionCell::Border];
        for (int column = 0; column < m_columns; ++column)
        {
            isFieldCoded = m_isInterlaced && ReadFieldFlag(header.m_modes, column, isFieldCoded);
            blocks.DecodeMacroblock(
                row, column, header.m_isKeyFrame ? VP6Motion() : motion.DecodeMacroblockMode(cells + column),
                isFieldCoded);
        }
        blocks.EndRow(row);
    }
}

// A macroblock is likely to be coded as the one to its left.
bool Decoder::ReadFieldFlag(VP6BoolDecoder& bits, int column, bool wasFieldCoded) const
{
    const unsigned base = m_fieldProbability;
    if (column == 0)
        return bits.Read(base);
    return bits.Read(wasFieldCoded ? base - base / 2 : base + (256 - base) / 2);
}

VP6FrameInfo Decoder::GetFrame() const
{
    VP6FrameInfo info = {};
    if (m_rows != 0)
        for (int i = 0; i < 3; ++i)
        {
            const VP6Plane& plane = m_pPrevious->m_planes[i];
            info.m_planes[i] = { plane.m_pOrigin, std::uint32_t(plane.m_width), std::uint32_t(plane.m_height),
                                 std::uint32_t(plane.m_stride) };
        }
    return info;
}

int CountMacroblocks(std::uint32_t pixels)
{
    return static_cast<int>((pixels + MacroblockSize - 1) / MacroblockSize);
}
}

bool VP6Decoder::Create(std::uint32_t width, std::uint32_t height, MemHeapId heap)
{
    Destroy();
    if (width > MaxSide || height > MaxSide || !HasRoom(heap, sizeof(Decoder)))
        return false;
    s_pDecoder = new (MemMgr::Alloc(16, sizeof(Decoder), Tag, heap)) Decoder(heap);
    if (width != 0 && height != 0 && !s_pDecoder->Resize(CountMacroblocks(height), CountMacroblocks(width)))
        Destroy();
    return s_pDecoder != nullptr;
}

void VP6Decoder::Destroy()
{
    if (!s_pDecoder)
        return;
    const MemHeapId heap = s_pDecoder->GetHeap();
    s_pDecoder->~Decoder();
    MemMgr::Free(s_pDecoder, heap);
    s_pDecoder = nullptr;
}

void VP6Decoder::DecodeFrame(std::span<const std::uint8_t> frame)
{
    s_pDecoder->DecodeFrame(frame);
}

void VP6Decoder::GetFrame(VP6FrameInfo* info)
{
    *info = s_pDecoder->GetFrame();
}
