#include "appkit/Files.h"
#include "appkit/Registry.h"
#include "registration/transport/MAPIMailer.h"
#include "tests/support/MessageBoxAnswers.h"

#include <gtest/gtest.h>
#include <mapi.h>

namespace
{
// A mail program, registered on the machine as long as the object exists.
class MailProgram
{
public:
    MailProgram() : m_library(LoadLibraryW(Path().c_str()))
    {
        SetRegistered(true);
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients).SetString(nullptr, L"Test");
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients + L"\\Test").SetString(L"DLLPath", Path());
    }
    ~MailProgram()
    {
        SetRegistered(m_wasRegistered);
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients).DeleteValue(nullptr);
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients).DeleteSubKey(L"Test");
    }

    void SetRegistered(bool isRegistered) const
    {
        WriteProfileStringW(L"MAIL", L"MAPI", isRegistered ? L"1" : L"0");
    }
    void Answer(ULONG result) const { *Get<ULONG>("g_answer") = result; }
    std::string Message() const { return Get<const char>("g_message"); }

private:
    template<class Type>
    Type* Get(const char* name) const
    {
        return reinterpret_cast<Type*>(reinterpret_cast<void*>(GetProcAddress(m_library, name)));
    }

    static std::wstring Path() { return ProgramFolder() + L"\\MailProgram.dll"; }

    inline static const std::wstring Clients = L"Software\\Clients\\Mail";

    bool m_wasRegistered = GetProfileIntW(L"MAIL", L"MAPI", 0) != 0;
    HMODULE m_library;
};
}

TEST(MAPIMailer, NeedsAMailProgramAndAllAddresses)
{
    const MailProgram program;
    program.SetRegistered(false);
    MAPIMailer without;
    without.SetAddresses(L"Unknown", L"register@x", L"Unknown QV2X Registration");
    EXPECT_FALSE(without.IsAvailable());
    EXPECT_FALSE(without.Send());

    program.SetRegistered(true);
    MAPIMailer mailer;
    EXPECT_TRUE(mailer.IsAvailable());
    mailer.SetAddresses(L"Unknown", L"", L"Unknown QV2X Registration");
    EXPECT_FALSE(mailer.Send());
    EXPECT_EQ(program.Message(), "");
}

TEST(MAPIMailer, HandsTheMessageOver)
{
    const MailProgram program;
    MAPIMailer mailer;
    mailer.SetAddresses(L"Doe", L"register@x", L"Doe QV2X Registration");
    mailer.SetBody("[LNAM:0JY=]\n");
    EXPECT_TRUE(mailer.Send());
    EXPECT_EQ(program.Message(),
              "from Doe to register@x <SMTP:register@x> Doe QV2X Registration|IPM.Note|1|[LNAM:0JY=]\n");
}

TEST(MAPIMailer, TellsOfFailuresThatTheUserDoesNotKnow)
{
    const struct
    {
        ULONG result;
        bool isTold;
    } cases[] = { { MAPI_USER_ABORT, false }, { MAPI_E_LOGIN_FAILURE, false }, { MAPI_E_FAILURE, true } };
    const MailProgram program;
    MAPIMailer mailer;
    mailer.SetAddresses(L"Doe", L"register@x", L"Doe QV2X Registration");
    for (const auto& c : cases)
    {
        MessageBoxAnswers boxes;
        program.Answer(c.result);
        EXPECT_FALSE(mailer.Send());
        EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>(c.isTold, L"Email submission attempt failed."))
            << c.result;
    }
    program.Answer(SUCCESS_SUCCESS);
}
