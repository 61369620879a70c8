/*
 * Keeps a directory in the system's temporary folder while the object lives, and writes and reads
 * whole files there, byte for byte.
 */
#pragma once

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <span>
#include <string>

// A folder of the running test's own, gone when the test ends.
class TestFolder
{
public:
    TestFolder()
    {
        // There is no current test outside a running one, so create this in a test or its fixture.
        // Two in one test would share a path, and the second would empty the first.
        const auto* test = testing::UnitTest::GetInstance()->current_test_info();
        m_path = std::filesystem::temp_directory_path() /
                 (std::string(test->test_suite_name()) + "." + test->name());
        // Clears what an interrupted run left behind.
        std::filesystem::remove_all(m_path);
        std::filesystem::create_directories(m_path);
    }
    ~TestFolder()
    {
        // With an error code the removal reports failure without throwing, as a destructor needs.
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    std::string operator/(const std::string& name) const { return (m_path / name).string(); }

    std::string Write(const std::string& name, std::span<const std::byte> bytes) const
    {
        // The temporary stream closes the file at the end of the statement, so the caller can open
        // it at once.
        std::ofstream(m_path / name, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
        return *this / name;
    }
    std::string Write(const std::string& name, const std::string& text) const
    {
        return Write(name, std::as_bytes(std::span(text)));
    }
    std::string Read(const std::string& name) const
    {
        // A missing file reads as an empty string.
        std::ifstream file(m_path / name, std::ios::binary);
        return { std::istreambuf_iterator<char>(file), {} };
    }

private:
    std::filesystem::path m_path;
};
