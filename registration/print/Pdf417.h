#pragma once

#include <string>
#include <string_view>
#include <vector>

// A PDF417 symbol, as in ISO/IEC 15438, that holds the bytes with error correction of level 6. A row of text
// stands for each of its rows, with '1' for a module of a bar and '0' for one of a space. The symbol must be
// large enough: of its columns x rows codewords 130 are no data, and five codewords take six bytes.
std::vector<std::string> Pdf417Encode(std::string_view bytes, int columns, int rows);
