#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <wbemcli.h>

struct ReleaseCom
{
    void operator()(IUnknown* object) const { object->Release(); }
};
template<class Interface>
using ComPtr = std::unique_ptr<Interface, ReleaseCom>;

// Asks Windows Management Instrumentation about the machine, in its query language. Where it cannot be
// reached every question stays without an answer. Window thread only.
class WMIQuery
{
public:
    WMIQuery();

    // The objects found, one after the other; null when the query fails.
    ComPtr<IEnumWbemClassObject> ExecQuery(const std::wstring& query) const;

    // The property of the first object found, as text; empty when there is none.
    std::wstring GetProperty(const std::wstring& query, const wchar_t* property) const;

private:
    ComPtr<IWbemServices> m_services; // null when unusable
};

// Texts of the survey.
std::wstring GetMemorySize();        // in megabytes
std::wstring IsRaidInUse();          // "Yes" when a disk volume spans partitions, else "No"
std::wstring HasDedicatedGraphics(); // "Yes" or "No"

// In MHz; 0 when unknown.
std::uint32_t GetWmiClockSpeed();
