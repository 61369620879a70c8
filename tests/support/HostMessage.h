#pragma once

#include "Base/CommsMessageData.h"

#include <initializer_list>
#include <string>
#include <utility>

// A message of texts, as the development host would send it.
class HostMessage : public CommsMessageData
{
public:
    HostMessage(std::initializer_list<std::pair<const char*, std::string>> fields = {})
        : CommsMessageData(m_memory, sizeof m_memory)
    {
        for (const auto& [name, text] : fields)
            AddText(name, text.c_str());
    }
    HostMessage(const HostMessage&) = delete;

    // To the handlers that are registered with that data. False when there is none.
    bool SendTo(const void* data) const
    {
        bool isTaken = false;
        for (int i = 0; i < MessageHandlerTable::GetCount(); ++i)
            if (const MessageHandlerTable::Entry& entry = MessageHandlerTable::GetEntry(i);
                entry.m_pData == data)
            {
                entry.m_pfnHandler(*this, entry.m_pData);
                isTaken = true;
            }
        return isTaken;
    }

private:
    std::uint8_t m_memory[16384];
};
