/*
 * Takes a name from the keyboard and passes it to a callback. Open stores the callback, and until
 * it is cleared by Confirm or Cancel, each Update handles at most one key. Return is ignored while
 * the name is empty.
 */
#include "NameEntry.h"

#include "GameSys/Input.h"
#include "MenuTools.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <utility>

namespace
{
constexpr int MaxLength = 8;

struct Entry
{
    void (*m_pfnOnDone)(const wchar_t* name); // null while it is closed
    // The extra place holds the terminating zero: the array starts as zeros, and deleting writes
    // one back.
    wchar_t m_name[MaxLength + 1];
    int m_length;
} s_entry;

CeScreen* FindScreen()
{
    return CeFrontEndMgr::FindScreen("NAMEENTRY_SCN");
}

void Confirm()
{
    CeFrontEndMgr::SetScreenBool(FindScreen(), "FlashBox", false);
    CeFrontEndMgr::CloseScreen(FindScreen());
    // The callback is cleared before it is called, so that it may open the entry again without
    // losing the new callback.
    std::exchange(s_entry.m_pfnOnDone, nullptr)(s_entry.m_name);
}
}

void NameEntry::Init()
{
    s_entry = {};
}

void NameEntry::Open(void (*onDone)(const wchar_t* name))
{
    s_entry.m_pfnOnDone = onDone;
    CeFrontEndMgr::SetScreenWideString(FindScreen(), "Name", s_entry.m_name);
    CeFrontEndMgr::SetScreenBool(FindScreen(), "FlashBox", true);
    CeFrontEndMgr::DisplayScreen(FindScreen(), PRIORITY_NAME_ENTRY);
}

void NameEntry::Cancel()
{
    // The callback is dropped without being called, and the letters typed so far stay in the
    // entry.
    s_entry.m_pfnOnDone = nullptr;
}

void NameEntry::Update()
{
    if (!s_entry.m_pfnOnDone)
        return;
    if (Input::WasKeyReleased(VK_BACK))
    {
        if (s_entry.m_length > 0)
            s_entry.m_name[--s_entry.m_length] = L'\0';
    }
    else if (Input::WasKeyReleased(VK_RETURN))
    {
        if (s_entry.m_length > 0)
            Confirm();
    }
    else if (std::uint16_t typed; s_entry.m_length < MaxLength && Input::GetTypedChar(&typed))
        s_entry.m_name[s_entry.m_length++] = typed;
}
