#pragma once

#include <string>
#include <string_view>

// Addresses of the maker's servers, and what they expect. The file "Joinwell.ini" beside the program can name
// others:
//   [Servers]
//   Redirect=https://host/file.rpc      a file that holds the address of the registration server
//   Registration=https://host/xmlrpc    the registration server when there is no such file
//   Accounts=https://host/path          the account service
//   Updates=https://host/path           the server of newer page scripts
//   Mailbox=name@host                   takes registrations by e-mail
//   Telephone=number                    takes registrations by modem
//   DirectTelephone=number              the same without the network in between
//   IdKey=letters                       what the web pages read registration ids with (RegStatus.h)
// Accounts and Updates take http:// only for this machine.
struct Servers
{
    std::wstring m_redirect;
    std::wstring m_registration;
    std::wstring m_accounts;
    std::wstring m_updates;
    std::wstring m_mailbox;
    std::wstring m_telephone;
    std::wstring m_directTelephone;
    std::wstring m_idKey;
};

// Read at the first call.
Servers& GetServers();

// True for http:// and https://. What a server names is opened only then: the shell would also start
// programs.
bool IsWebAddress(std::wstring_view address);
