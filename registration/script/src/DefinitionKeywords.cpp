#include "registration/script/src/Keywords.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/controls/ScriptDefaults.h"
#include "registration/fields/Constraint.h"
#include "registration/fields/StringTables.h"
#include "registration/wizard/AttachmentTypes.h"
#include "registration/wizard/Reminder.h"

namespace
{
template<void (ScriptDefaults::*Set)(int red, int green, int blue)>
void SetColour(GVStrStream& stream)
{
    const int red = stream.ReadNumber();
    const int green = stream.ReadNumber();
    const int blue = stream.ReadNumber();
    (g_scriptDefaults.*Set)(red, green, blue);
}

template<class Rule>
void DefineConstraint(GVStrStream& stream)
{
    AddConstraint(std::make_unique<Rule>(stream));
}

void SetConstraintTries(GVStrStream& stream)
{
    const std::shared_ptr<Constraint> constraint = FindConstraint(ReadScriptWord(stream));
    const int limit = stream.ReadNumber();
    const FourCharCode table = ReadScriptTag(stream);
    const int message = stream.ReadNumber();
    if (constraint)
        constraint->SetTries(limit, table, message);
}

void SetPageBackground(GVStrStream& stream)
{
    g_scriptDefaults.m_pageBackground = ReadScriptToken(stream);
    g_scriptDefaults.m_pageBackgroundMode = stream.ReadHexNumber();
}
}

const std::map<std::wstring_view, DefinitionKeyword> g_definitionKeywords = {
    { L"ACCESSIBILITY", [](GVStrStream& stream) { DisplaySettings::Instance().ApplyOptions(stream); } },
    { L"ATTACHMENT", DefineAttachment },
    { L"CONSTRAINT", DefineConstraint<Constraint> },
    { L"DEFAULTFLAG", [](GVStrStream& stream) { g_scriptDefaults.m_windowFlags = stream.ReadHexNumber(); } },
    { L"MASK", DefineConstraint<MaskConstraint> },
    { L"MFGRCONSTRAINT", [](GVStrStream&) { AddConstraint(std::make_unique<MFGRConstraint>()); } },
    { L"REMINDFLAGS", [](GVStrStream& stream) { g_reminderFlags = stream.ReadHexNumber(); } },
    { L"SETCONSTRAINTTRIES", SetConstraintTries },
    { L"SETFONTCOLOR", SetColour<&ScriptDefaults::SetFontColour> },
    { L"SETFONTWEIGHT", [](GVStrStream& stream) { g_scriptDefaults.m_fontWeight = stream.ReadNumber(); } },
    { L"SETPAGEBACKGROUND", SetPageBackground },
    { L"SETPAGECOLOR", SetColour<&ScriptDefaults::SetPageColour> },
    { L"SETRADIOCOLOR", SetColour<&ScriptDefaults::SetSharedColour> },
    { L"STRINGTABLE", [](GVStrStream& stream) { StringTableMgr::Add(GVStringTable(stream)); } },
};
