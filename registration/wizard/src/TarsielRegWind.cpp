#include "registration/wizard/TarsielRegWind.h"

#include "appkit/Backgrounder.h"
#include "registration/controls/GVControl.h"
#include "registration/controls/GVRegPage.h"
#include "registration/controls/StatusDialog.h"
#include "registration/fields/StringTables.h"
#include "registration/transport/Servers.h"

namespace
{
constexpr int LogInCommand = 2050;
constexpr int CreateAccountCommand = 2051;

constexpr FourCharCode RegisterPage = "-RRG";
constexpr FourCharCode RegisterButton = "-RGN";
}

// The start page is chosen later. Where the user logs in and registers on one page, he does it in this order.
void TarsielRegWind::ScriptFinished()
{
    if (FirstPage())
        FirstPage()->EnableChild(RegisterButton, false);
}

void TarsielRegWind::ExcludeFields(FieldList& list) const
{
    list = WithoutPasswords(list);
}

void TarsielRegWind::Notify(GVWind& sender, int code, LPARAM argument)
{
    if (code == LogInCommand)
        LogIn();
    else if (code == CreateAccountCommand)
        CreateAccount();
    else
        RegWind::Notify(sender, code, argument);
}

void TarsielRegWind::LogIn()
{
    const FieldList account = AskService(
        [this](HubwellClient& client)
        {
            client.ShowStatus(5);
            const FieldList fields = MergedFields();
            return client.GetUserInfo(fields.GetValue("EMAL"), fields.GetValue("PASS"));
        },
        6, true);
    if (account.IsEmpty())
        return;

    for (const Field& field : account)
        StoreField(field.m_tag, field.m_value);
    // The confirmed address too, if he has looked at the page for a new account: it may be another's.
    SetFieldValue("CMAL", MergedFields().GetValue("EMAL"));
    if (GVWind* const birthDate = FindByTag("BDOB")) // on whatever page: it has the age reckoned
        birthDate->SetTextAndRedraw(account.GetValue("BDOB"));
    RefreshSubstitutedTexts(*CurrentPage());
    ShowChild("-NCL", true);
    for (const FourCharCode tag :
         { FourCharCode("EMAL"), FourCharCode("PASS"), FourCharCode("-LGI"), FourCharCode("-NAC") })
        EnableChild(tag, false);
    if (auto* const button = dynamic_cast<GVControl*>(CurrentPage()->FindByTag(RegisterButton)))
    {
        button->Enable(true);
        button->FocusAndSelect(0, 0);
        CurrentPage()->SetDefaultButton(*button);
    }
    GoToPageByTag(RegisterPage);
}

void TarsielRegWind::CreateAccount()
{
    const FieldList account = AskService(
        [this](HubwellClient& client)
        {
            client.ShowStatus(16);
            return client.CreateUser(MergedFields());
        },
        17, false);
    if (account.IsEmpty())
        return;
    StoreField("HBID", account.GetValue("HBID"));
    GoToPageByTag(RegisterPage);
}

// The account's fields. Empty when there is none: the user knows by then. He can take a log-in back until the
// dialog closes, since nothing has changed at the service; a new account is there to stay.
FieldList TarsielRegWind::AskService(const std::function<FieldList(HubwellClient&)>& ask, int successStatus,
                                     bool canBeTakenBack)
{
    if (!SavePage(true))
        return {};
    FieldList answer;
    bool isFound;
    {
        StatusDialog status(Handle());
        status.SetIcon(StatusDialog::InternetIcon);
        HubwellClient client(&status.GetStatusText(), GetServers().m_accounts);
        if (client.Connect())
            answer = ask(client);
        isFound = answer.GetCount() > 1 || !answer.GetValue("HBID").empty();
        if (isFound)
        {
            client.ShowStatus(successStatus);
            client.ShowStatus(7);
            client.ShowStatus(L"");
            // Nobody has heard his clicks while the lines were to be read.
            if (canBeTakenBack && Backgrounder::Pump())
                return {};
        }
        else
            client.ShowStatus(8);
    }
    if (isFound)
        return answer;
    if (!g_isCancelled)
    {
        const Field* const error = answer.Find("EROR");
        const std::wstring text =
            ExpandText(HubwellClient::GetText(12), { error ? error->m_value : HubwellClient::GetText(13) });
        MessageBoxW(Handle(), text.c_str(), HubwellClient::GetText(9).c_str(), MB_ICONERROR);
    }
    return {};
}
