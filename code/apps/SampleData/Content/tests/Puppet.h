#pragma once

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/tests/Figure.h"

#include <map>
#include <set>
#include <string>

// Plays a figure's layer set as its code does, and hears its events.
class Puppet : public Figure
{
public:
    Puppet(const char* figure, const char* layers) : Figure(figure)
    {
        m_pObject->BindAnimLayers(layers, nullptr);
        const NameTable& events = m_pObject->m_pCommonInfo->m_pInfo->m_eventNames;
        for (int i = 0; i < events.GetCount(); ++i)
            m_pObject->m_pCommonInfo->AddEventCallback(events.GetText(i), Hear, &m_heard[events.GetText(i)]);
    }

    // Since it last forgot. An event without a value has been heard with any.
    bool HasHeard(const std::string& event, const std::string& value = {}) const
    {
        const auto found = m_heard.find(event);
        return found != m_heard.end() && found->second.contains(value);
    }
    void Forget()
    {
        for (auto& [event, values] : m_heard)
            values.clear();
    }

    void Raise(const char* param)
    {
        if (param && std::string(param).ends_with("Weight"))
            m_pObject->SetParamValue(m_pObject->GetParamIndex(param), 1);
        else if (param)
            m_pObject->SetParamFlag(param);
    }

private:
    static void Hear(void* values, const char* value, const char*)
    {
        static_cast<std::set<std::string>*>(values)->insert({ "", value ? value : "" });
    }

    std::map<std::string, std::set<std::string>> m_heard; // its values, by event
};
