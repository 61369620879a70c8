#pragma once

#include "appkit/CommandLine.h"
#include "registration/fields/FieldList.h"
#include "registration/fields/LangCode.h"

#include <map>
#include <set>
#include <string>
#include <vector>

// The value as one argument of a command line, in double quotes, whatever characters it holds.
std::wstring QuoteArgument(const std::wstring& value);

// What the wizard's shortcut asks for: header fields such as /MFGR="0100", the interface language, texts for
// the page script (/FLAGS=) and switches that choose a run mode.
class GVCommandLineInfo : public CommandLine
{
public:
    enum Switch
    {
        Remind,
        Uninstall,
        RegStatus
    };

    // The header fields go into the list.
    explicit GVCommandLineInfo(FieldList& headers);

    void ParseParam(const std::wstring& text, bool isFlag, bool isLast) override;

    const std::wstring& GetFlags() const { return m_flags; }
    LangCode GetLanguage() const { return m_language; }

    // The indexes of the switches found, in their order on the command line.
    const std::vector<int>& GetSwitches() const { return m_switches; }

    // Values of registered parameters, by their names in lower case.
    const std::map<std::wstring, std::wstring>& GetParameters() const { return m_parameters; }

    // The header fields as arguments again, for the reminder that starts the wizard later.
    const std::wstring& GetParameterText() const { return m_parameterText; }

    // Names are compared without regard to case.
    void RegisterSwitch(const std::wstring& name, int index);
    void RegisterParameter(const std::wstring& name);

private:
    FieldList& m_headers;
    std::wstring m_flags;
    std::wstring m_parameterText;
    LangCode m_language;
    std::vector<int> m_switches;
    std::map<std::wstring, std::wstring> m_parameters;
    std::map<std::wstring, int> m_switchNames;
    std::set<std::wstring> m_parameterNames;
};
