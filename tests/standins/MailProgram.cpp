#include <windows.h>

#include <mapi.h>
#include <string>

// A mail program that keeps the last message as text and answers as it is told.
extern "C"
{
    __declspec(dllexport) ULONG g_answer = SUCCESS_SUCCESS;
    __declspec(dllexport) char g_message[4096] = "";

    __declspec(dllexport) ULONG WINAPI
        MAPISendMail(LHANDLE, ULONG_PTR, lpMapiMessage message, FLAGS flags, ULONG)
    {
        const MapiRecipDesc& to = message->lpRecips[0];
        const std::string text = std::string("from ") + message->lpOriginator->lpszName + " to " +
                                 to.lpszName + " <" + to.lpszAddress + "> " + message->lpszSubject + "|" +
                                 message->lpszMessageType + "|" + std::to_string(flags) + "|" +
                                 message->lpszNoteText;
        g_message[text.copy(g_message, sizeof g_message - 1)] = 0;
        return g_answer;
    }
}
