#pragma once

#include "registration/fields/FieldList.h"
#include "registration/transport/ServerConnection.h"

// Looks up and creates accounts at the maker's account service. Connect, one call, then Close. Window thread
// only; the windows stay alive and the user can cancel.
class HubwellClient : public ServerConnection
{
public:
    HubwellClient(Displayer* displayer, const std::wstring& url);

    bool Connect();

    // The account's BDOB, PLNG, CTRY, NEMA, YSNL and HBID. When the service refuses, the single field EROR
    // with a text for the user; empty when there was no usable answer.
    FieldList GetUserInfo(const std::wstring& email, const std::wstring& password);

    // Needs EMAL, PASS, BDOB (month/day/year), CTRY, PLNG, NEMA and YSNL. The new account's HBID; else as
    // above.
    FieldList CreateUser(const FieldList& fields);

    using ServerConnection::ShowStatus;
    void ShowStatus(int index) { ShowStatus(GetText(index)); }

    // An entry of the string table "HUBW".
    static std::wstring GetText(int index);

private:
    std::optional<WebUrl> m_url;
};
