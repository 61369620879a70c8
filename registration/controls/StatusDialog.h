#pragma once

#include "appkit/Dialog.h"
#include "registration/transport/Displayer.h"

// Shows how a registration gets on. It is on the screen as long as the object lives, or until the user
// cancels (g_isCancelled); its owner is switched off meanwhile.
class StatusDialog : public Dialog
{
public:
    explicit StatusDialog(HWND owner);
    ~StatusDialog() override;

    // Shows the latest line. It may be used after a cancel, and lasts as long as the dialog's object.
    Displayer& GetStatusText() { return m_statusText; }

    // Icons are resources of the program.
    void SetIcon(int iconId);

    // AnimateIcon, which Backgrounder may call as often as it likes, shows the next icon every two seconds.
    void StartIconAnimation(int firstIcon, int lastIcon);
    void AnimateIcon();
    void StopIconAnimation(int iconId); // shows this one; 0 leaves the last

protected:
    bool OnCommand(int id, int notification) override;

private:
    void Close();

    HWND m_owner;
    DialogStaticDisplayer m_statusText;
    int m_firstIcon = 0; // 0: no animation
    int m_lastIcon = 0;
    int m_icon = 0;
    ULONGLONG m_lastChange = 0; // in milliseconds
};
