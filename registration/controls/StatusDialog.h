#pragma once

#include "appkit/Dialog.h"
#include "registration/transport/Displayer.h"

// Shows how a registration gets on, from the object's creation to its end. When the user cancels it sets
// g_isCancelled, which it clears at first. Its owner is switched off all the time: the cancelled work has yet
// to stop, and must not be begun again inside itself. It needs Backgrounder to be pumped.
class StatusDialog : public Dialog
{
public:
    static constexpr int InternetIcon = 2042;

    // Of a modem. The ranges are animations.
    static constexpr int RestIcon = 2014;
    static constexpr int FirstSendIcon = 2017;
    static constexpr int LastSendIcon = 2018;
    static constexpr int FirstReceiveIcon = 2019;
    static constexpr int LastReceiveIcon = 2020;

    explicit StatusDialog(HWND owner);
    ~StatusDialog() override;

    // Shows the latest line; after a cancel nothing.
    Displayer& GetStatusText() { return m_statusText; }

    // Icons are resources of the program. An animation shows the next one every two seconds.
    void SetIcon(int iconId);
    void StartIconAnimation(int firstIcon, int lastIcon);
    void StopIconAnimation(int iconId); // shows this one; 0 leaves the last

protected:
    bool OnCommand(int id, int notification) override;

private:
    void AnimateIcon();

    HWND m_owner;
    DialogStaticDisplayer m_statusText;
    int m_firstIcon = 0; // 0: no animation
    int m_lastIcon = 0;
    int m_icon = 0;
    ULONGLONG m_lastChange = 0; // in milliseconds
};
