#pragma once

#include "registration/fields/StringTables.h"

// The telephone line of a modem. For the time being it finds none.
class ComLineMgr
{
public:
    // "Name^number" of each line that a modem is on.
    GVStringList EnumerateModems()
    {
        GVStringList modems;
        modems.m_items.push_back(StringTableMgr::GetText(L"No Modem Available^-1", 30, "CMGR"));
        return modems;
    }
};
