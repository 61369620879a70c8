#include "registration/wizard/AttachmentTypes.h"

#include "appkit/Text.h"
#include "registration/controls/GVCombo.h"
#include "registration/wizard/RegWind.h"

#include <algorithm>
#include <cwchar>
#include <map>
#include <regex>
#include <set>
#include <windows.h>

namespace
{
std::map<std::wstring, std::shared_ptr<Attachment>> s_attachments; // by name in lower case

int ToNumber(const std::wstring& text)
{
    return std::wcstol(text.c_str(), nullptr, 10);
}

std::wstring ReadResolvedToken(GVStrStream& stream)
{
    return ResolveTableRef(ReadScriptToken(stream));
}

// Shows the text in the control with the tag; without such a control it becomes a field of the list. A box
// that the user has unticked stays as it is: it may be his refusal of mail.
void SetControlOrField(RegWind& wizard, FourCharCode tag, const std::wstring& text, RegWind::ListKind list)
{
    if (wizard.IsRefused(tag))
        return;
    if (GVWind* control = wizard.FindByTag(tag))
    {
        control->SetTextAndRedraw(text);
        wizard.SetFieldValue(tag, text);
    }
    else
        wizard.GetListByKind(list).SetField(tag, text);
}

// An attachment that works on the wizard around its source, and lets the event pass when there is none.
class WizardAttachment : public Attachment
{
public:
    bool ExecuteSelf(Attachable& source, unsigned) override
    {
        auto* wizard = dynamic_cast<RegWind*>(GetRoot(dynamic_cast<GVWind*>(&source)));
        // Fields that follow each other would change for ever.
        if (!wizard || !m_running.insert(&source).second)
            return true;
        const bool isAllowed = Execute(*wizard);
        m_running.erase(&source);
        return isAllowed;
    }

protected:
    virtual bool Execute(RegWind& wizard) = 0;

private:
    std::set<const Attachable*> m_running; // the sources whose events it is at work on
};

class AgeCalculator : public WizardAttachment
{
public:
    explicit AgeCalculator(GVStrStream& stream)
        : m_source(ReadResolvedToken(stream)), m_target(ReadScriptTag(stream))
    {
    }

protected:
    bool Execute(RegWind& wizard) override
    {
        SYSTEMTIME now;
        GetLocalTime(&now);
        const std::optional<int> age =
            CalculateAge(wizard.SubstituteText(m_source, false), { now.wYear, now.wMonth, now.wDay });
        SetControlOrField(wizard, m_target, age ? std::to_wstring(*age) : L"", RegWind::SetFields);
        return true;
    }

private:
    std::wstring m_source;
    FourCharCode m_target;
};

class HideShow : public WizardAttachment
{
public:
    explicit HideShow(GVStrStream& stream)
    {
        m_test.Read(stream);
        m_hidden.ReadItems(stream);
        m_shown.ReadItems(stream);
        m_options = stream.ReadHexNumber();
    }

protected:
    bool Execute(RegWind& wizard) override
    {
        if (!m_test.Evaluate(wizard))
            return true;
        for (const std::wstring& tag : m_shown.m_items)
            Show(wizard, FourCharCode(tag), true);
        for (const std::wstring& tag : m_hidden.m_items)
        {
            Show(wizard, FourCharCode(tag), false);
            if (m_options & ClearsHidden)
                wizard.ClearField(FourCharCode(tag), true);
        }
        return true;
    }

private:
    static constexpr unsigned ClearsHidden = 0x1;
    static constexpr unsigned RequiresShown = 0x2;
    static constexpr unsigned SendsShown = 0x4;

    void Show(RegWind& wizard, FourCharCode tag, bool isShown) const
    {
        wizard.ShowChild(tag, isShown);
        if (m_options & RequiresShown)
            wizard.EnableConstraint(tag.Text(), isShown);
        if (m_options & SendsShown)
            wizard.SetFlagField(tag, !isShown);
    }

    FieldTest m_test;
    GVStringList m_hidden;
    GVStringList m_shown;
    unsigned m_options;
};

class ListSwap : public WizardAttachment
{
public:
    explicit ListSwap(GVStrStream& stream)
    {
        m_test.Read(stream);
        m_target = ReadScriptTag(stream);
        m_list = ReadScriptToken(stream);
    }

protected:
    bool Execute(RegWind& wizard) override
    {
        if (!m_test.Evaluate(wizard))
            return true;
        auto* combo = dynamic_cast<GVCombo*>(wizard.FindByTag(m_target));
        const GVStringList* list = wizard.FindList(m_list);
        if (!combo || !list)
            return true;
        const std::wstring text = combo->GetText();
        combo->FillFromList(*list);
        combo->SetTextAndRedraw(text);
        return true;
    }

private:
    FieldTest m_test;
    FourCharCode m_target;
    std::wstring m_list;
};

class SetFieldWithTest : public WizardAttachment
{
public:
    explicit SetFieldWithTest(GVStrStream& stream) : m_target(ReadScriptTag(stream))
    {
        m_test.Read(stream);
        m_trueText = ReadResolvedToken(stream);
        m_falseText = ReadResolvedToken(stream);
    }

protected:
    bool Execute(RegWind& wizard) override
    {
        const std::wstring& text = m_test.Evaluate(wizard) ? m_trueText : m_falseText;
        SetControlOrField(wizard, m_target, wizard.SubstituteText(text, false), RegWind::Headers);
        return true;
    }

private:
    FourCharCode m_target;
    FieldTest m_test;
    std::wstring m_trueText;
    std::wstring m_falseText;
};

class Validate : public WizardAttachment
{
public:
    explicit Validate(GVStrStream& stream)
    {
        m_test.Read(stream);
        m_caption = ReadResolvedToken(stream);
        m_message = ReadResolvedToken(stream);
    }

protected:
    bool Execute(RegWind& wizard) override
    {
        if (m_test.Evaluate(wizard))
            return true;
        // The page must not go while it is being checked.
        MessageBoxW(nullptr, m_message.c_str(), m_caption.c_str(), MB_ICONERROR | MB_TASKMODAL | MB_TOPMOST);
        return false;
    }

private:
    FieldTest m_test;
    std::wstring m_caption;
    std::wstring m_message;
};

template<class Type>
std::shared_ptr<Attachment> Make(GVStrStream& stream)
{
    return std::make_shared<Type>(stream);
}

constexpr struct
{
    const wchar_t* name;
    std::shared_ptr<Attachment> (*pfnMake)(GVStrStream&);
} AttachmentTypes[] = {
    { L"agecalculator", Make<AgeCalculator> }, { L"hideshow", Make<HideShow> },
    { L"listswap", Make<ListSwap> },           { L"setfieldwithtest", Make<SetFieldWithTest> },
    { L"validate", Make<Validate> },
};
}

void DefineAttachment(GVStrStream& stream)
{
    const std::wstring name = LowerCase(ReadScriptToken(stream));
    const std::wstring type = LowerCase(ReadScriptToken(stream));
    for (const auto& known : AttachmentTypes)
    {
        if (type == known.name)
            s_attachments[name] = known.pfnMake(stream);
    }
}

std::shared_ptr<Attachment> FindAttachment(const std::wstring& name)
{
    const auto found = s_attachments.find(LowerCase(name));
    return found == s_attachments.end() ? nullptr : found->second;
}

void FieldTest::Read(GVStrStream& stream)
{
    static constexpr struct
    {
        const wchar_t* name;
        Operation operation;
        bool isNegated;
    } operators[] = {
        { L"eq", Operation::Equal, false },
        { L"ne", Operation::Equal, true },
        { L"contains", Operation::Contains, false },
        { L"ncontains", Operation::Contains, true },
        { L"<", Operation::Less, false },
        { L"<=", Operation::Greater, true },
        { L">", Operation::Greater, false },
        { L">=", Operation::Less, true },
        { L"matches", Operation::Matches, false },
    };

    m_left = ReadScriptToken(stream);
    const std::wstring name = LowerCase(ReadScriptToken(stream));
    for (const auto& known : operators)
    {
        if (name == known.name)
        {
            m_operation = known.operation;
            m_isNegated = known.isNegated;
        }
    }
    m_values.ReadItems(stream);
}

bool FieldTest::Evaluate(RegWind& wizard) const
{
    const bool isField = m_left.size() == 4;
    const std::wstring left = wizard.SubstituteForComparison(isField ? L'<' + m_left + L'>' : m_left);
    const bool holds = std::ranges::any_of(m_values.m_items, [&](const std::wstring& value)
                                           { return Holds(left, wizard.SubstituteForComparison(value)); });
    return holds != m_isNegated;
}

bool FieldTest::Holds(const std::wstring& left, const std::wstring& value) const
{
    switch (m_operation)
    {
    case Operation::Equal:
        return left == value;
    case Operation::Contains:
        return left.find(value) != left.npos;
    case Operation::Less:
        return ToNumber(left) < ToNumber(value);
    case Operation::Greater:
        return ToNumber(left) > ToNumber(value);
    case Operation::Matches:
        try
        {
            return std::regex_search(left, std::wregex(value, std::wregex::ECMAScript | std::wregex::icase));
        }
        catch (const std::regex_error&)
        {
            return false; // the script's expression is no regular one
        }
    }
    return false;
}

std::optional<int> CalculateAge(const std::wstring& birthDate, const CalendarDay& today)
{
    const std::size_t firstSlash = std::min(birthDate.find(L'/'), birthDate.size());
    const std::size_t secondSlash = std::min(birthDate.find(L'/', firstSlash + 1), birthDate.size());
    const auto part = [&](std::size_t start, std::size_t length, int missing)
    {
        const int number = start < birthDate.size() ? ToNumber(birthDate.substr(start, length)) : 0;
        return number == 0 ? missing : number;
    };
    const int month = part(0, firstSlash, today.m_month);
    const int day = part(firstSlash + 1, secondSlash - firstSlash - 1, today.m_day);
    const int year = part(secondSlash + 1, 4, 0);
    if (year == 0)
        return std::nullopt;
    const bool isBeforeBirthday = today.m_month < month || (today.m_month == month && today.m_day < day);
    return today.m_year - year - isBeforeBirthday;
}
