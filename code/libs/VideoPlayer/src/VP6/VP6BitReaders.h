#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>

// Plain bits, the highest of each byte first. Beyond the data come zeros.
class VP6BitReader
{
public:
    using Window = std::size_t;
    static constexpr unsigned WindowBits = 8 * sizeof(Window);

    VP6BitReader() = default;
    explicit VP6BitReader(std::span<const std::uint8_t> data)
        : m_pNext(data.data()), m_pEnd(data.data() + data.size())
    {
    }

    // From 1 to 24 bits.
    unsigned Peek(unsigned count)
    {
        Require(count);
        return static_cast<unsigned>(m_window >> (WindowBits - count));
    }
    void Skip(unsigned count) // no more than were looked at
    {
        m_window <<= count % WindowBits;
        m_count -= count;
    }
    unsigned Read(unsigned count)
    {
        const unsigned bits = Peek(count);
        Skip(count);
        return bits;
    }

private:
    friend class VP6BoolDecoder;

    void Require(unsigned count)
    {
        if (m_count >= count) [[likely]]
            return;
        for (; m_count <= WindowBits - 8; m_count += 8)
            if (m_pNext != m_pEnd)
                m_window |= Window(*m_pNext++) << (WindowBits - 8 - m_count);
    }

    const std::uint8_t* m_pNext = nullptr;
    const std::uint8_t* m_pEnd = nullptr;
    Window m_window = 0;  // the next bit is its highest
    unsigned m_count = 0; // of the bits in it
};

// Arithmetic coding: each bit takes the part of a range that its probability gives it.
class VP6BoolDecoder
{
public:
    VP6BoolDecoder() = default;
    explicit VP6BoolDecoder(std::span<const std::uint8_t> data) : m_bits(data) {}

    // The probability is that of a 0, in 256ths.
    [[gnu::always_inline]] bool Read(unsigned probability = 128)
    {
        m_bits.Require(8);
        const unsigned split = 1 + ((m_range - 1) * probability >> 8);
        const auto threshold = VP6BitReader::Window(split) << (VP6BitReader::WindowBits - 8);
        const bool bit = m_bits.m_window >= threshold;
        if (bit)
        {
            m_bits.m_window -= threshold;
            m_range -= split;
        }
        else
            m_range = split;

        const unsigned shift = std::countl_zero(m_range) & 7; // until the range is at least 128 again
        m_range <<= shift;
        m_bits.Skip(shift);
        return bit;
    }

    unsigned ReadNumber(int bitCount)
    {
        unsigned number = 0;
        while (bitCount-- > 0)
            number = number << 1 | Read();
        return number;
    }

private:
    VP6BitReader m_bits;
    unsigned m_range = 255;
};
