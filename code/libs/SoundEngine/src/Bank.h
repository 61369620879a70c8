#pragma once

#include "Memory.h"
#include "SoundEngine/BankFormat.h"

#include <span>

namespace AK::Internal
{
// The bytes of a bank. Shared with the voices and markers that use them, which may outlast its unloading.
class Bank
{
public:
    Bank(AkUniqueID id, std::uint32_t size) : m_id(id), m_bytes(size) {}

    AkUniqueID GetId() const { return m_id; }
    std::uint32_t GetSize() const { return static_cast<std::uint32_t>(m_bytes.size()); }
    void* GetBuffer() { return m_bytes.data(); }

    // What is wrong with the bytes; null when nothing is. Everything below relies on that.
    const char* FindDamage() const;

    std::span<const BankBus> GetBuses() const { return GetTable<BankBus>(GetHeader().m_buses); }

    // Null when absent.
    const BankSound* FindSound(AkUniqueID id) const;
    const BankChoice* FindChoice(AkUniqueID id) const;
    const BankEvent* FindEvent(AkUniqueID id) const;

    std::span<const BankAction> GetActions(const BankEvent& event) const;
    std::span<const BankRow> GetRows(const BankChoice& choice) const;
    std::span<const BankMarker> GetMarkers(const BankSound& sound) const;
    std::span<const std::byte> GetWave(const BankSound& sound) const;
    const char* GetLabel(const BankMarker& marker) const;

private:
    const BankHeader& GetHeader() const { return *reinterpret_cast<const BankHeader*>(m_bytes.data()); }

    template<class Record>
    std::span<const Record> GetTable(const BankTable& table) const
    {
        return { reinterpret_cast<const Record*>(m_bytes.data() + table.m_offset), table.m_count };
    }
    template<class Record>
    bool Holds(const BankTable& table) const;
    bool IsWhole(const BankSound& sound) const;
    bool IsWhole(const BankMarker& marker) const;

    AkUniqueID m_id;
    Vector<std::byte> m_bytes;
};

// A record, and the bank that it lies in.
template<class Record>
struct InBank
{
    std::shared_ptr<const Bank> m_pBank;
    const Record* m_pRecord = nullptr;

    explicit operator bool() const { return m_pRecord != nullptr; }
    const Record* operator->() const { return m_pRecord; }
    const Record& operator*() const { return *m_pRecord; }
};
}
