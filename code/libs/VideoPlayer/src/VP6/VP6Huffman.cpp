/*
 * Derives Huffman codes from the probabilities of the boolean trees. Build pushes weights down the
 * fixed tree to its leaves, BuildHuffmanTree joins those symbols into a new tree by weight, and
 * AddShortcuts spreads that tree over a table indexed by the next bits.
 */
#include "VideoPlayer/src/VP6/VP6Huffman.h"

#include <algorithm>

void VP6HuffmanCode::BuildForTokens(const std::uint8_t* probabilities)
{
    static constexpr Fork Tree[] = {
        { Node + 1, Node + 2 },
        { EndToken, ZeroToken },
        { 1, Node + 3 },
        { Node + 4, Node + 6 },
        { 2, Node + 5 },
        { 3, 4 },
        { Node + 7, Node + 8 },
        { 5, 6 },
        { Node + 9, Node + 10 },
        { 7, 8 },
        { 9, 10 },
    };
    Build(Tree, probabilities);
}

void VP6HuffmanCode::BuildForRuns(const std::uint8_t* probabilities)
{
    static constexpr Fork Tree[] = {
        { Node + 1, Node + 4 }, { Node + 2, Node + 3 }, { 0, 1 }, { 2, 3 },
        { Node + 5, LongRun },  { Node + 6, Node + 7 }, { 4, 5 }, { 6, 7 },
    };
    Build(Tree, probabilities);
}

void VP6HuffmanCode::Build(std::span<const Fork> booleanTree, const std::uint8_t* probabilities)
{
    // By branch. Every node comes after the one that leads to it.
    unsigned weights[Node + MaxSymbols];
    weights[Node] = 256;
    for (std::size_t node = 0; node < booleanTree.size(); ++node)
    {
        const unsigned weight = weights[Node + node];
        // A root of 256 with probability 128 gives 128 and 127. At least 1 is kept, so no symbol's
        // weight drops to 0.
        weights[booleanTree[node][0]] = std::max(weight * probabilities[node] >> 8, 1u);
        weights[booleanTree[node][1]] = std::max(weight * (255 - probabilities[node]) >> 8, 1u);
    }
    // A binary tree has one leaf more than forks, so 11 forks give 12 symbols, and their weights
    // lie at the front of the array.
    BuildHuffmanTree({ weights, booleanTree.size() + 1 });
    AddShortcuts(Node, 0, 0);
}

void VP6HuffmanCode::BuildHuffmanTree(std::span<const unsigned> symbolWeights)
{
    // The lightest last. Of equal weights the newer counts as lighter: the writer's code depends on that.
    struct Subtree
    {
        unsigned m_weight;
        std::size_t m_branch;
    };
    Subtree sorted[MaxSymbols];
    std::size_t count = 0;
    const auto insert = [&](Subtree subtree)
    {
        std::size_t place = count++;
        for (; place > 0 && sorted[place - 1].m_weight < subtree.m_weight; --place)
            sorted[place] = sorted[place - 1];
        sorted[place] = subtree;
    };

    for (std::size_t symbol = 0; symbol < symbolWeights.size(); ++symbol)
        insert({ symbolWeights[symbol], symbol });
    while (count > 1)
    {
        // After both steps down, count is also the number of a free node: 12 symbols fill nodes 10
        // down to 0. The root is therefore node 0, where AddShortcuts starts.
        const Subtree lightest = sorted[--count];
        const Subtree next = sorted[--count];
        m_nodes[count][0] = static_cast<std::uint8_t>(lightest.m_branch);
        m_nodes[count][1] = static_cast<std::uint8_t>(next.m_branch);
        insert({ lightest.m_weight + next.m_weight, Node + count });
    }
}

// A symbol whose code is shorter than the index fills every entry that begins with it: with two
// bits free, four entries. Where the index is used up first, the entry holds the inner node
// reached so far.
void VP6HuffmanCode::AddShortcuts(std::uint8_t branch, unsigned code, std::uint8_t bitCount)
{
    const unsigned freeBits = ShortcutBits - bitCount;
    if (branch < Node || freeBits == 0)
        std::fill_n(m_shortcuts + (code << freeBits), 1 << freeBits, Shortcut{ branch, bitCount });
    else
        for (unsigned bit = 0; bit < 2; ++bit)
            AddShortcuts(m_nodes[branch - Node][bit], code << 1 | bit, bitCount + 1);
}
