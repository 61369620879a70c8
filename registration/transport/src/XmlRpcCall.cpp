#include "registration/transport/XmlRpcCall.h"

#include "appkit/Text.h"
#include "registration/transport/HttpRequest.h"

#include <cstring>
#include <expat.h>
#include <xmlrpc.h>

namespace
{
constexpr DWORD MaxAnswerLength = 16 * 1024 * 1024;

std::wstring FromUtf8(const char* text)
{
    return text ? Widen(text, CP_UTF8) : std::wstring();
}

// What the library does not tell: it takes any XML for an answer, and a fault for one when it cannot read the
// fault's value.
struct Shape
{
    bool m_isResponse = true; // well-formed, and an XML-RPC answer at all
    bool m_isFault = false;
    int m_depth = 0;
    int m_count = 0; // of elements and attributes
};

Shape& ShapeOf(void* parser)
{
    return *static_cast<Shape*>(XML_GetUserData(static_cast<XML_Parser>(parser)));
}

void OnElement(void* parser, const XML_Char* name, const XML_Char** attributes)
{
    constexpr int MaxDepth = 100;   // the library reads nested elements by recursion
    constexpr int MaxCount = 10000; // and keeps some hundred bytes for each
    Shape& shape = ShapeOf(parser);
    if (shape.m_depth == 0 && std::strcmp(name, "methodResponse") != 0)
        shape.m_isResponse = false;
    if (shape.m_depth == 1 && std::strcmp(name, "fault") == 0)
        shape.m_isFault = true;
    ++shape.m_count;
    for (; *attributes; attributes += 2)
        ++shape.m_count;
    if (++shape.m_depth > MaxDepth || shape.m_count > MaxCount)
        XML_StopParser(static_cast<XML_Parser>(parser), XML_FALSE);
}

// No answer needs a document type, whose entities can make gigabytes of a short text.
void OnDocumentType(void* parser, const XML_Char*, const XML_Char*, const XML_Char*, int)
{
    XML_StopParser(static_cast<XML_Parser>(parser), XML_FALSE);
}

Shape GetShape(const std::string& xml)
{
    Shape shape;
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate(nullptr),
                                                                              XML_ParserFree);
    XML_SetUserData(parser.get(), &shape);
    XML_UseParserAsHandlerArg(parser.get());
    XML_SetElementHandler(parser.get(), OnElement,
                          [](void* parser, const XML_Char*) { --ShapeOf(parser).m_depth; });
    XML_SetStartDoctypeDeclHandler(parser.get(), OnDocumentType);
    if (XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), XML_TRUE) != XML_STATUS_OK)
        shape.m_isResponse = false;
    return shape;
}
}

// What the thread that talks to the server works on. It may outlive the call.
struct XmlRpcCall::Exchange
{
    Exchange(HINTERNET connection, const std::wstring& path, const wchar_t** acceptedTypes, DWORD flags)
        : m_request(connection, L"POST", path, acceptedTypes, flags)
    {
    }

    HttpRequest m_request;
    std::wstring m_headers;
    std::string m_xml;
    Result m_result;
};

XmlRpcCall::XmlRpcCall(HINTERNET connection, const std::wstring& objectPath, const std::wstring& methodName,
                       bool isSecure)
    : m_connection(connection), m_objectPath(objectPath), m_isSecure(isSecure),
      m_pRequest(XMLRPC_RequestNew()), m_pParams(XMLRPC_CreateVector(nullptr, xmlrpc_vector_array))
{
    LoadWinInet();
    XMLRPC_RequestSetRequestType(m_pRequest, xmlrpc_request_call);
    XMLRPC_RequestSetMethodName(m_pRequest, Narrow(methodName).c_str());
    STRUCT_XMLRPC_REQUEST_OUTPUT_OPTIONS options = {};
    options.version = xmlrpc_version_1_0;
    options.xml_elem_opts.verbosity = xml_elem_no_white_space;
    options.xml_elem_opts.escaping = xml_elem_markup_escaping;
    XMLRPC_RequestSetOutputOptions(m_pRequest, &options);
    XMLRPC_RequestSetData(m_pRequest, m_pParams);
}

XmlRpcCall::~XmlRpcCall()
{
    XMLRPC_RequestFree(m_pRequest, true);
}

void XmlRpcCall::AddStringParam(const std::wstring& text)
{
    AddValueParam(XMLRPC_CreateValueString(nullptr, Narrow(text, CP_UTF8).c_str(), 0));
}

void XmlRpcCall::AddBase64Param(const std::wstring& text)
{
    const std::string bytes = Narrow(text, CP_UTF8);
    AddValueParam(XMLRPC_CreateValueBase64(nullptr, bytes.data(), static_cast<int>(bytes.size())));
}

void XmlRpcCall::AddIntParam(int value)
{
    AddValueParam(XMLRPC_CreateValueInt(nullptr, value));
}

void XmlRpcCall::AddValueParam(_xmlrpc_value* value)
{
    XMLRPC_AddValueToVector(m_pParams, value);
}

void XmlRpcCall::SetHeader(const std::wstring& name, const std::wstring& value)
{
    m_headers[name] = value;
}

bool XmlRpcCall::Call(bool isWindowThread)
{
    const auto fail = [this](int code, const wchar_t* text)
    {
        m_result = { false, code, text };
        return false;
    };

    int length = 0;
    char* const xml = XMLRPC_REQUEST_ToXML(m_pRequest, &length);
    if (!xml)
        return fail(-1, L"Unable to create XML");
    std::wstring headers = L"Content-Type: text/xml\r\n";
    for (const auto& [name, value] : m_headers)
        if (!name.empty() && !value.empty())
            headers += name + L": " + value + L"\r\n";

    // A redirect is an error here: it would take personal data to a server that nobody chose.
    const DWORD flags = INTERNET_FLAG_NO_CACHE_WRITE | INTERNET_FLAG_PRAGMA_NOCACHE |
                        INTERNET_FLAG_NO_AUTO_REDIRECT | (m_isSecure ? INTERNET_FLAG_SECURE : 0);
    const wchar_t* acceptedTypes[] = { L"text/xml", nullptr };
    const auto exchange = std::make_shared<Exchange>(m_connection, m_objectPath, acceptedTypes, flags);
    exchange->m_headers = std::move(headers);
    exchange->m_xml.assign(xml, length);
    XMLRPC_Free(xml);

    if (!isWindowThread)
        exchange->m_result = Perform(*exchange);
    else if (!RunInBackground([exchange] { exchange->m_result = Perform(*exchange); }))
    {
        exchange->m_request.Close();
        return fail(-2, L"Cancelled by user.");
    }
    m_result = std::move(exchange->m_result);
    return m_result.m_isOk;
}

XmlRpcCall::Result XmlRpcCall::Perform(Exchange& exchange)
{
    HttpRequest& request = exchange.m_request;
    DWORD status;
    if (!request.Send(exchange.m_headers, exchange.m_xml) ||
        !request.QueryNumber(HTTP_QUERY_STATUS_CODE, status))
        return { false, -2, L"Unable to send request" };
    if (status != HTTP_STATUS_OK)
        return { false, -2, Format(L"Invalid return code %d from server", status) };

    DWORD length;
    if (!request.QueryNumber(HTTP_QUERY_CONTENT_LENGTH, length) || length > MaxAnswerLength)
        return { false, -2, L"Invalid Content-Length from server" };
    if (length == 0)
        return { false, -3, L"Empty response from server" };

    std::string answer;
    if (!request.Read(answer, length) || answer.size() < length)
        return { false, -2, L"Unable to read response from server" };
    return ReadAnswer(answer);
}

XmlRpcCall::Result XmlRpcCall::ReadAnswer(const std::string& xml)
{
    const Shape shape = GetShape(xml);
    const Result invalid = { !shape.m_isFault, -3, L"Invalid server response" };
    if (!shape.m_isResponse)
        return invalid;
    const std::unique_ptr<_xmlrpc_request, void (*)(XMLRPC_REQUEST)> response(
        XMLRPC_REQUEST_FromXML(xml.data(), static_cast<int>(xml.size()), nullptr),
        [](XMLRPC_REQUEST request) { XMLRPC_RequestFree(request, true); });
    const XMLRPC_VALUE value = XMLRPC_RequestGetData(response.get());

    // A fault's code and text replace these.
    Result result = shape.m_isFault ? invalid : Result{ true };
    result.m_type = XMLRPC_GetValueTypeEasy(value);
    if (shape.m_isFault && result.m_type != xmlrpc_type_struct)
        return invalid;
    switch (result.m_type)
    {
    case xmlrpc_type_none:
    case xmlrpc_type_empty:
        return invalid;
    case xmlrpc_type_base64:
        result.m_bytes.assign(XMLRPC_GetValueBase64(value), XMLRPC_GetValueStringLen(value));
        break;
    case xmlrpc_type_int:
        result.m_int = XMLRPC_GetValueInt(value);
        break;
    case xmlrpc_type_string:
        result.m_string = FromUtf8(XMLRPC_GetValueString(value));
        break;
    case xmlrpc_type_struct:
        for (XMLRPC_VALUE member = XMLRPC_VectorRewind(value); member; member = XMLRPC_VectorNext(value))
        {
            const std::wstring name = FromUtf8(XMLRPC_GetValueID(member));
            const std::wstring text = FromUtf8(XMLRPC_GetValueString(member));
            if (name == L"faultCode")
                result.m_errorCode = XMLRPC_GetValueInt(member);
            else if (name == L"faultString")
                result.m_errorText = text;
            else if (!name.empty())
                result.m_struct[name] = text;
            if (name == L"faultCode" || name == L"faultString")
                result.m_isOk = false;
        }
        if (!result.m_isOk)
            result.m_struct.clear();
        break;
    default:
        break;
    }
    return result;
}

bool XmlRpcCall::GetStringResult(std::wstring& out) const
{
    if (m_result.m_type != xmlrpc_type_string)
        return false;
    out = m_result.m_string;
    return true;
}

bool XmlRpcCall::GetIntResult(int& out) const
{
    if (m_result.m_type != xmlrpc_type_int)
        return false;
    out = m_result.m_int;
    return true;
}

bool XmlRpcCall::GetBase64Result(std::string& out) const
{
    if (m_result.m_type != xmlrpc_type_base64)
        return false;
    out = m_result.m_bytes;
    return true;
}

bool XmlRpcCall::GetStructResult(std::map<std::wstring, std::wstring>& out) const
{
    if (m_result.m_type != xmlrpc_type_struct)
        return false;
    out = m_result.m_struct;
    return true;
}
