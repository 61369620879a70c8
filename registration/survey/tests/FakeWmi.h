#pragma once

#include <map>
#include <string>
#include <vector>
#include <windows.h>

// Takes the place of Windows Management Instrumentation in this process for as long as it exists.
class FakeWmi
{
public:
    // A text, a number, or numbers in an array.
    struct Value
    {
        Value(const wchar_t* text) : m_text(text) {}
        Value(int number) : m_numbers{ number } {}
        Value(std::vector<int> numbers) : m_numbers(std::move(numbers)), m_isArray(true) {}

        const wchar_t* m_text = nullptr;
        std::vector<int> m_numbers;
        bool m_isArray = false;
    };
    using Object = std::map<std::wstring, Value>;

    FakeWmi();
    ~FakeWmi();

    // What is found for each query; other queries fail.
    std::map<std::wstring, std::vector<Object>> m_answers;

private:
    DWORD m_registration = 0;
};
