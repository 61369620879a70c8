/*
 * Logs on to an X.25 network in a fixed dialogue over m_device, whose lines are string resources
 * numbered by Part. LogOn sends its lines with pauses between them and waits for the expected
 * answers; the first one that fails to come ends it with false.
 */
#include "registration/modem/X25.h"

#include "appkit/Text.h"
#include "registration/fields/TextEncodings.h"

namespace
{
constexpr UINT Dialogue = 803;

// Lines of the dialogue.
enum Part
{
    UserCommand = 1,
    User,
    Password,
    Profile,
    FirstSetting,
    SecondSetting,
    ServiceAddress = 9,
    Dots,
    NetworkName = 15,
    PasswordQuestion,
    ServiceAnswer,
    PasswordAnswer
};
}

void X25::Send(int part, char trailingCharacter, bool isSecret)
{
    m_device.SendResourceString(Dialogue, part, trailingCharacter, isSecret);
}

bool X25::WaitFor(int part, int timeoutHundredths)
{
    // Only 0 means that the text was found; a timeout or an abort gives false.
    return m_device.WaitForText(Narrow(GetCStringInd(Dialogue, part)), timeoutHundredths, 10) == 0;
}

bool X25::LogOn()
{
    m_device.Log(L"Starting X25 logon");
    m_device.Log(L"Modem ConnectStat is true");
    m_device.ShowDetail(L"Connected - Starting X25 Login");
    Send(Dots);
    m_device.Log(L"Dots are sent");
    DelayTenths(20);
    if (!WaitFor(NetworkName))
        return false;
    m_device.Log(L"Waiting for response");
    m_device.ShowDetail(L"Got Net Logon String");
    DelayTenths(20);

    // The space joins this to the user, and the carriage return after that ends the line.
    Send(UserCommand, ' ');
    Send(User, '\r', true);
    m_device.ShowDetail(L"Sending NUI's");
    DelayTenths(10);
    if (!WaitFor(PasswordQuestion))
        return false;
    Send(Password, '\r', true);
    if (!WaitFor(PasswordAnswer))
        return false;

    for (const int setting : { Profile, FirstSetting, SecondSetting })
    {
        Send(setting);
        DelayTenths(5);
        // The reply to a setting is not checked, only cleared away before the next line is sent.
        m_device.DiscardInput(1, 100);
    }
    Send(ServiceAddress);
    m_device.ShowDetail(L"Waiting for Final X25 Connected Msg");
    DelayTenths(10);
    // 1200 hundredths are 12 seconds.
    if (!WaitFor(ServiceAnswer, 1200))
        return false;
    m_device.ShowDetail(L"X25 Connected");
    return true;
}
