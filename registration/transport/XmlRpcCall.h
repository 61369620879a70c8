#pragma once

#include "registration/transport/WinInet.h"

#include <map>
#include <memory>
#include <string>

struct _xmlrpc_request;
struct _xmlrpc_value;

// One call of an XML-RPC method over an HTTP connection: make it, add parameters, Call once, read the result.
class XmlRpcCall
{
public:
    // The connection stays the caller's and must outlive the call. `objectPath` is the path of the address,
    // with its query.
    XmlRpcCall(HINTERNET connection, const std::wstring& objectPath, const std::wstring& methodName,
               bool isSecure);
    ~XmlRpcCall();
    XmlRpcCall(const XmlRpcCall&) = delete;
    XmlRpcCall& operator=(const XmlRpcCall&) = delete;

    void AddStringParam(const std::wstring& text);
    void AddBase64Param(const std::wstring& text); // its UTF-8 bytes
    void AddIntParam(int value);

    // Takes over a value made with the XML-RPC library.
    void AddValueParam(_xmlrpc_value* value);

    void SetHeader(const std::wstring& name, const std::wstring& value);

    // On the window thread pass true: the windows stay alive during the call, and the user can cancel it.
    // Other threads pass false and simply wait.
    //
    // False when no answer came, and when the answer is a fault; error code and text say why. True also for
    // an answer without a value, such as a web page: look at the error code, which is then -3.
    bool Call(bool isWindowThread);

    // 0 after success, -1 to -3 for errors on this side, else the server's fault code.
    int GetErrorCode() const { return m_result.m_errorCode; }
    const std::wstring& GetErrorText() const { return m_result.m_errorText; }

    // Each is true only when the answer is of its type, and leaves `out` alone otherwise.
    bool GetStringResult(std::wstring& out) const;
    bool GetIntResult(int& out) const;
    bool GetBase64Result(std::string& out) const; // the decoded bytes

    // The struct's named members; those that are no strings are there with an empty text.
    bool GetStructResult(std::map<std::wstring, std::wstring>& out) const;

private:
    struct Result
    {
        bool m_isOk = false; // what Call returns
        int m_errorCode = 0;
        std::wstring m_errorText;
        int m_type = 0; // of the XML-RPC library
        int m_int = 0;
        std::wstring m_string;
        std::string m_bytes;
        std::map<std::wstring, std::wstring> m_struct;
    };
    struct Exchange;

    static Result Perform(Exchange& exchange);
    static Result ReadAnswer(const std::string& xml);

    HINTERNET m_connection;
    std::wstring m_objectPath;
    bool m_isSecure;
    std::map<std::wstring, std::wstring> m_headers;
    _xmlrpc_request* m_pRequest;
    _xmlrpc_value* m_pParams;
    Result m_result;
};
