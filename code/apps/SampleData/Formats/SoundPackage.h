#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

// Writes one package of banks and streamed sounds.
class SoundPackage
{
public:
    // The language is named like its folder, without the separator; without one, the file is of all
    // languages.
    void AddBank(std::uint32_t id, std::vector<std::byte> bytes, const std::string& language = "");
    void AddStream(std::uint32_t id, std::vector<std::byte> bytes, const std::string& language = "");

    std::vector<std::byte> GetBytes() const;

private:
    // By id and language.
    using Files = std::map<std::pair<std::uint32_t, std::uint32_t>, std::vector<std::byte>>;

    std::uint32_t GetLanguageId(const std::string& language);

    std::map<std::u16string, std::uint32_t> m_languages;
    Files m_banks;
    Files m_streams;
};
