#include "registration/transport/MAPIMailer.h"
#include "registration/transport/tests/MailProgram.h"
#include "tests/support/MessageBoxAnswers.h"

#include <gtest/gtest.h>
#include <mapi.h>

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
