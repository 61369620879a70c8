/*
 * Turns the Windows shortcuts for sticky, toggle and filter keys off and puts the saved settings
 * back. SaveAccessibilityKeys has to run first: it reads the three structures into the objects
 * below, and both switching off and restoring write from those copies. Until a read has succeeded,
 * nothing is written.
 */
#include "GameSys/SystemSettings.h"

#include "GameSys/Input.h"

namespace
{
// What the three structures have in common.
template<class Keys>
class KeysSetting
{
public:
    constexpr KeysSetting(UINT get, UINT set, DWORD on, DWORD hotKey)
        : m_get(get), m_set(set), m_on(on), m_hotKey(hotKey)
    {
    }

    void Save()
    {
        m_saved = {};
        m_saved.cbSize = sizeof m_saved;
        // Write depends on this result: after a failed read the copy holds zero flags, and writing
        // them would wipe the user's settings.
        m_isSaved = SystemParametersInfoA(m_get, sizeof m_saved, &m_saved, 0);
    }
    void Restore() { Write(m_saved); }
    void DisableHotKey()
    {
        // A feature that was on when it was saved keeps its shortcut, so its user can still switch
        // it.
        if (m_saved.dwFlags & m_on)
            return;
        // The change goes into a copy, so that Restore still has the flags as they were saved.
        Keys keys = m_saved;
        keys.dwFlags &= ~m_hotKey;
        Write(keys);
    }

private:
    void Write(Keys keys)
    {
        if (m_isSaved)
            SystemParametersInfoA(m_set, sizeof keys, &keys, 0);
    }

    UINT m_get;
    UINT m_set;
    DWORD m_on;
    DWORD m_hotKey; // the shortcut and its question
    Keys m_saved = {};
    bool m_isSaved = false;
};

KeysSetting<STICKYKEYS> s_stickyKeys(SPI_GETSTICKYKEYS, SPI_SETSTICKYKEYS, SKF_STICKYKEYSON,
                                     SKF_HOTKEYACTIVE | SKF_CONFIRMHOTKEY);
KeysSetting<TOGGLEKEYS> s_toggleKeys(SPI_GETTOGGLEKEYS, SPI_SETTOGGLEKEYS, TKF_TOGGLEKEYSON,
                                     TKF_HOTKEYACTIVE | TKF_CONFIRMHOTKEY);
KeysSetting<FILTERKEYS> s_filterKeys(SPI_GETFILTERKEYS, SPI_SETFILTERKEYS, FKF_FILTERKEYSON,
                                     FKF_HOTKEYACTIVE | FKF_CONFIRMHOTKEY);
}

void SaveAccessibilityKeys()
{
    s_stickyKeys.Save();
    s_toggleKeys.Save();
    s_filterKeys.Save();
}

void SetAccessibilityKeysAllowed(bool allowed)
{
    if (allowed)
    {
        s_stickyKeys.Restore();
        s_toggleKeys.Restore();
        s_filterKeys.Restore();
    }
    else
    {
        s_stickyKeys.DisableHotKey();
        s_toggleKeys.DisableHotKey();
        s_filterKeys.DisableHotKey();
    }
}

void RestoreSystemSettings()
{
    SetAccessibilityKeysAllowed(true);
    Input::RestoreMouseSonar();
}
