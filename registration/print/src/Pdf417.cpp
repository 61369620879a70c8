#include "registration/print/Pdf417.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstdint>
#include <set>

namespace
{
constexpr int Prime = 929; // codewords are numbers below it
constexpr int Pad = 900;
constexpr int ByteGroups = 924; // latches: the bytes behind them are a multiple of six, or any number
constexpr int AnyBytes = 901;

constexpr int CorrectionLevel = 6;
constexpr int CorrectionCount = 2 << CorrectionLevel;

constexpr char Start[] = "11111111010101000";
constexpr char Stop[] = "111111101000101001";

using Cluster = std::vector<std::string>; // the character of each codeword

// The characters that are in use, the first in the lowest bit.
constexpr std::uint64_t UsedCharacters[3][24] = {
    { 0xffa3c3fc0bfcb2ff, 0xbfeaffef3f8ffebe, 0xaa2affeaffbffebe, 0xfffbafcaff0bff82, 0xf04eb5f04b5d55f3,
      0x57cb579adeffff36, 0xdbcdbad7fffeef4f, 0x1495514adeafffeb, 0x77fff7d7fd5f7c00, 0x7ffdbcbd9f136e6b,
      0xf133cb275f56eb9f, 0x69aff7b3fff7d6ce, 0x5f677fb7ff5dbd5b, 0xfefec8000292a555, 0xffbb7ab75cfbefff,
      0xeedeadb4e6fbd5bf, 0xf3b9ceffb3bfddff, 0xaaaaaf777f6ff7ff, 0x7f55aff3eaab200a, 0x7f5dfddaedf75d7f,
      0x00007fffdf7777f7 },
    { 0x7fbfffffffffffff, 0xfff7ffffffffffff, 0xffffffffffffffff, 0xffffffffff3f7fff, 0xef57fbd9fbffff7f,
      0xdbfffef6f57fbd5f, 0xeff7fffdbfdbfdbf, 0xffffcfffffffeff7, 0x6ff6ff6fffffffff, 0xedff5ffdfffff6ff,
      0xffffffffffedfedf, 0xdfdfffffffffffff, 0xffffffffffffdfdf, 0xffffffff7fffffff, 0xffcfcfffffffffff,
      0x0000000ffeffffff },
    { 0x7ff7fffffeffe7ff, 0x7fffffffffffffff, 0xfffffffffffbffff, 0xdbffffffffdffbd5, 0xffffffffefffffff,
      0xffffffff6fffffff, 0xfff6fffffedfdeaf, 0xbffffbfffffff7ff, 0xbd5ffffffeefffff, 0xdfffffdbfffffdbf,
      0xfffbffffffcfffff, 0xfdbfbd5fffffedff, 0xfffc7ffbffff6fff, 0xfeffffbdfffeffff, 0xff7ffffffffffff6,
      0x00000000ffffffff }
};

// A character has four bars and four spaces, each up to six modules wide and seventeen together. The widths
// of the bars put it into one of nine clusters, of which the rows of a symbol use three in turn. The
// characters of a cluster are in the order of the distances between like edges.
Cluster MakeCluster(int index)
{
    std::set<std::pair<std::array<int, 6>, unsigned>> characters;
    for (unsigned modules = 0x10000; modules < 0x20000; modules += 2)
    {
        std::vector<int> widths;
        for (int i = 16; i >= 0; --i)
        {
            if (i == 16 || (modules >> i & 1) != (modules >> (i + 1) & 1))
                widths.push_back(0);
            ++widths.back();
        }
        if (widths.size() != 8 || std::ranges::max(widths) > 6 ||
            (widths[0] - widths[2] + widths[4] - widths[6] + 9) % 9 != 3 * index)
            continue;
        std::array<int, 6> distances;
        for (int i = 0; i < 6; ++i)
            distances[i] = widths[i + 1] + widths[i + 2];
        characters.emplace(distances, modules);
    }

    Cluster cluster;
    int position = 0;
    for (const auto& [distances, modules] : characters)
    {
        if (UsedCharacters[index][position / 64] >> position % 64 & 1)
            cluster.push_back(std::bitset<17>(modules).to_string());
        ++position;
    }
    return cluster;
}

// The codewords of the data, up to those of the error correction.
std::vector<int> Pdf417ByteCompaction(std::string_view bytes, int count)
{
    std::vector<int> codewords = { count, bytes.size() % 6 == 0 ? ByteGroups : AnyBytes };
    for (; bytes.size() >= 6; bytes.remove_prefix(6))
    {
        std::uint64_t group = 0;
        for (const char byte : bytes.substr(0, 6))
            group = group << 8 | static_cast<unsigned char>(byte);
        int digits[5];
        for (int i = 4; i >= 0; --i, group /= 900)
            digits[i] = static_cast<int>(group % 900);
        codewords.insert(codewords.end(), std::begin(digits), std::end(digits));
    }
    for (const char byte : bytes)
        codewords.push_back(static_cast<unsigned char>(byte));
    codewords.resize(count, Pad);
    return codewords;
}

// Reed and Solomon's: the negative remainder of the data, divided by the polynomial with the roots 3,
// 9, 27...
std::vector<int> Pdf417ErrorCorrection(const std::vector<int>& data)
{
    std::vector<int> divisor = { 1 };
    for (int i = 0, root = 3; i < CorrectionCount; ++i, root = root * 3 % Prime)
    {
        divisor.push_back(0);
        for (std::size_t k = divisor.size() - 1; k > 0; --k)
            divisor[k] = (divisor[k] + (Prime - root) * divisor[k - 1]) % Prime;
    }
    std::vector<int> remainder(CorrectionCount + 1);
    for (const int codeword : data)
    {
        const int factor = (remainder[0] + codeword) % Prime;
        for (int i = 0; i < CorrectionCount; ++i)
            remainder[i] = (remainder[i + 1] + (Prime - factor) * divisor[i + 1]) % Prime;
    }
    remainder.pop_back();
    for (int& codeword : remainder)
        codeword = (Prime - codeword) % Prime;
    return remainder;
}

// Each row tells on both sides where it stands and how large the symbol is.
std::vector<std::string> Pdf417Matrix(const std::vector<int>& codewords, int columns, int rows)
{
    static const Cluster s_clusters[] = { MakeCluster(0), MakeCluster(1), MakeCluster(2) };
    const int facts[] = { (rows - 1) / 3, 3 * CorrectionLevel + (rows - 1) % 3, columns - 1 };
    std::vector<std::string> matrix;
    for (int row = 0; row < rows; ++row)
    {
        const Cluster& cluster = s_clusters[row % 3];
        const int place = row / 3 * 30;
        std::string modules = Start + cluster[place + facts[row % 3]];
        for (int column = 0; column < columns; ++column)
            modules += cluster[codewords[row * columns + column]];
        matrix.push_back(modules + cluster[place + facts[(row + 2) % 3]] + Stop);
    }
    return matrix;
}
}

std::vector<std::string> Pdf417Encode(std::string_view bytes, int columns, int rows)
{
    std::vector<int> codewords = Pdf417ByteCompaction(bytes, columns * rows - CorrectionCount);
    const std::vector<int> correction = Pdf417ErrorCorrection(codewords);
    codewords.insert(codewords.end(), correction.begin(), correction.end());
    return Pdf417Matrix(codewords, columns, rows);
}
