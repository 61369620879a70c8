#include "registration/modem/ModemRegistration.h"

#include "appkit/Backgrounder.h"
#include "registration/controls/StatusDialog.h"
#include "registration/fields/StringTables.h"
#include "registration/modem/PacketExchanger.h"
#include "registration/modem/TapiHayes.h"
#include "registration/modem/X25.h"
#include "registration/transport/Servers.h"

#include <algorithm>

namespace
{
std::wstring Message(const wchar_t* defaultText, int number)
{
    return StringTableMgr::GetText(defaultText, number, "RGWN");
}

std::wstring Digits(std::wstring number)
{
    std::erase_if(number, [](wchar_t c) { return c < L'0' || c > L'9'; });
    return number;
}

// The service's own numbers reach it directly, all others an access point of the network.
bool IsNetworkNumber(const std::wstring& number)
{
    const std::wstring digits = Digits(number);
    return digits.size() >= 8 && !digits.starts_with(L"1800") && !digits.starts_with(L"1888") &&
           digits != Digits(GetServers().m_directTelephone);
}

// Any line when the user has not chosen a modem.
DWORD LineDevice(const std::wstring& modem)
{
    wchar_t* end;
    const long device = std::wcstol(modem.c_str(), &end, 10);
    return end == modem.c_str() ? LINEMAPPER : static_cast<DWORD>(device);
}

// All that the modem does, for those who look for a fault.
struct ModemDump
{
    void Attach(CommDevice& modem)
    {
        modem.SetTraceDisplayer(&m_file);
        modem.SetDumper(&m_dumper);
        modem.SetShowDetails(true);
        MessageBeep(MB_OK);
    }

    FileDisplayer m_file{ L"ModemDump.txt" };
    Dumper m_dumper{ m_file };
};

// The service takes a second registration as an order.
bool s_hasRegistered = false;

// The whole conversation with the service. False when it breaks off.
bool Exchange(CommDevice& modem, const FieldList& product, const FieldList& fields, StatusDialog& dialog,
              Packet& reply)
{
    PacketExchanger exchanger(modem);
    Packet packet;
    const auto send = [&](const std::string& payload)
    {
        packet.Write(payload);
        packet.Finalize();
        const bool hasArrived = exchanger.SendPacket(packet);
        packet.Begin(); // the next one
        return hasArrived;
    };

    std::string type, productFields, userFields;
    Field{ "TYPE", s_hasRegistered ? L"Order" : L"Register" }.WritePacketForm(type);
    product.WriteToPacket(productFields);
    fields.WriteToPacket(userFields, FieldList::SkipUnderscore);

    if (!exchanger.Start() || !send(type))
        return false;
    dialog.StartIconAnimation(StatusDialog::FirstSendIcon, StatusDialog::LastSendIcon);
    modem.ShowStatus(Message(L"Sending product information.", 3));
    if (!send(productFields))
        return false;
    modem.ShowStatus(Message(L"Sending your information.", 4));
    if (!send(userFields))
        return false;
    dialog.StartIconAnimation(StatusDialog::FirstReceiveIcon, StatusDialog::LastReceiveIcon);
    modem.ShowStatus(Message(L"Receiving information.", 5));
    return exchanger.ReceivePacket(reply);
}
}

std::optional<std::vector<RemoteCommand>> RegisterByModem(const FieldList& product, const FieldList& fields,
                                                          StatusDialog& dialog)
{
    std::wstring number = fields.GetValue("_CAL");
    if (number.empty())
        number = GetServers().m_telephone;
    const std::wstring prefix = fields.GetValue("dlpr");
    if (Digits(prefix + number).starts_with(L"911"))
    {
        // The emergency services of North America.
        MessageBoxW(dialog.Handle(),
                    ExpandText(Message(L"%s is not a valid dialing prefix.", 15), { prefix }).c_str(),
                    nullptr, MB_ICONERROR);
        return {};
    }

    std::optional<ModemDump> dump; // longer than the modem
    TapiHayes modem(LineDevice(fields.GetValue("_MDM")));
    modem.SetStatusDisplayer(&dialog.GetStatusText());
    if (_wcsicmp(fields.GetValue("FNAM").c_str(), L"ModemDump") == 0)
        dump.emplace().Attach(modem);

    dialog.SetIcon(StatusDialog::RestIcon);
    modem.ShowStatus(Message(L"Checking for modem.", 1));
    Packet reply;
    bool hasArrived = modem.Connect(prefix + number);
    std::wstring failure = Message(L"Connection failed.", 6);
    if (hasArrived)
    {
        modem.DiscardInput(10, 100);
        if (IsNetworkNumber(number) && !X25(modem).LogOn())
        {
            failure = Message(L"X25 Connection failed.", 6);
            hasArrived = false;
        }
        hasArrived = hasArrived && Exchange(modem, product, fields, dialog, reply);
    }
    dialog.StopIconAnimation(StatusDialog::RestIcon);
    modem.HangUp();
    if (!hasArrived)
    {
        modem.ShowStatus(g_isCancelled ? Message(L"Connection cancelled.", 12) : failure);
        modem.ShowStatus({}); // once the user has read it
        return {};
    }

    s_hasRegistered = true;
    std::vector<RemoteCommand> commands;
    while (const std::optional<RemoteCommand> command = reply.NextRecord())
        commands.push_back(*command);
    return commands;
}
