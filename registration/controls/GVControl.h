#pragma once

#include "registration/controls/GVWind.h"

// A control that is on or off, has a choice, or sends a command when it is clicked.
class GVControl : public GVWind
{
public:
    static constexpr unsigned IsStateControl = 0x2; // the value is the text while it is on, else empty
    static constexpr unsigned IsHidden = 0x100000;  // at first

    explicit GVControl(GVWind& parent, FourCharCode tag, unsigned flags = 0, int command = 0)
        : GVWind(&parent), m_command(command)
    {
        SetTag(tag);
        SetFlags(flags);
    }

    // 0 or 1; of a list the index of the chosen entry.
    virtual int GetState() const { return m_state; }

    // Tells those around it before the new state holds. Returns the state before.
    virtual int SetState(int state);
    void SetStateFromText(const std::wstring& text);

    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;
    ValueAndAlt GetValueAndAlt() override;

protected:
    // The user clicked.
    void SendCommand() { Broadcast(m_command, 0); }

    int m_command;
    int m_state = 0;
};
