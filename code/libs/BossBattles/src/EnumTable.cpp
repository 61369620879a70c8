/*
 * Turns a text into the value of the first entry that equals it, case included; null gives -1.
 */
#include "BossBattles/EnumTable.h"

#include <cstring>

int EnumTable::Find(const char* text) const
{
    for (const Entry& entry : m_entries)
        if (text && strcmp(entry.m_pText, text) == 0)
            return entry.m_value;
    return -1;
}
