#pragma once

#include "VideoPlayer/src/VP6/VP6BitReaders.h"

#include <cstdint>

// A Huffman code that stands in for one of the trees of boolean coding, made from that tree's probabilities.
class VP6HuffmanCode
{
public:
    static constexpr unsigned ZeroToken = 0;
    static constexpr unsigned EndToken = 11;
    static constexpr unsigned LongRun = 8; // any other symbol of a run is its length less 1

    void BuildForTokens(const std::uint8_t* probabilities);
    void BuildForRuns(const std::uint8_t* probabilities);

    unsigned Read(VP6BitReader& bits) const
    {
        const Shortcut shortcut = m_shortcuts[bits.Peek(ShortcutBits)];
        bits.Skip(shortcut.m_bitCount);
        unsigned branch = shortcut.m_branch;
        while (branch >= Node)
            branch = m_nodes[branch - Node][bits.Read(1)];
        return branch;
    }

private:
    // A branch leads to a symbol or, from Node on, to the node of that number.
    using Fork = std::uint8_t[2];
    static constexpr std::uint8_t Node = 16;
    static constexpr unsigned MaxSymbols = 12;
    static constexpr unsigned ShortcutBits = 6;

    struct Shortcut
    {
        std::uint8_t m_branch;
        std::uint8_t m_bitCount;
    };

    void Build(std::span<const Fork> booleanTree, const std::uint8_t* probabilities);
    void BuildHuffmanTree(std::span<const unsigned> symbolWeights);
    void AddShortcuts(std::uint8_t branch, unsigned code, std::uint8_t bitCount);

    Fork m_nodes[MaxSymbols - 1]; // the root first
    Shortcut m_shortcuts[1 << ShortcutBits];
};
