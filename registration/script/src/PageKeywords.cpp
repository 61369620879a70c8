#include "registration/script/src/Keywords.h"

#include "registration/controls/GVCombo.h"
#include "registration/controls/GVDateField.h"
#include "registration/controls/GVEdit.h"
#include "registration/controls/GVPictures.h"
#include "registration/controls/GVStatics.h"
#include "registration/fields/Constraint.h"
#include "registration/modem/CountryDialer.h"
#include "registration/wizard/RegWind.h"

#include <algorithm>

namespace
{
template<class Control, auto... Arguments>
GVWind* Make(GVStrStream& stream, GVWind& parent)
{
    return new Control(stream, parent, Arguments...);
}

template<class Control>
GVWind* MakeEdit(GVStrStream& stream, GVWind& parent)
{
    const bool isFirst = std::ranges::none_of(parent.GetChildren(), [](const GVWind* child)
                                              { return dynamic_cast<const GVEdit*>(child); });
    return new Control(stream, parent, isFirst);
}

GVWind* MakePushButton(GVStrStream& stream, GVWind& parent)
{
    auto* const button = new GVPushButton(stream, parent);
    if (GVRegPage* const page = FindPageOf(parent); page && (button->GetFlags() & GVPushButton::IsDefault))
        page->SetDefaultButton(*button);
    return button;
}

const GVStringList* FindListFor(GVWind& parent, const std::wstring& name)
{
    const auto* const wizard = dynamic_cast<RegWind*>(GetRoot(&parent));
    return wizard ? wizard->FindList(name) : nullptr;
}

GVWind* MakePopup(GVStrStream& stream, GVWind& parent)
{
    const GVStringList* const list = FindListFor(parent, ReadScriptWord(stream));
    if (!list)
        return nullptr;
    auto* const popup = new GVPopup(stream, parent);
    popup->FillFromList(*list);
    return popup;
}

GVWind* MakeCombo(GVStrStream& stream, GVWind& parent)
{
    const GVStringList* const list = FindListFor(parent, ReadScriptToken(stream));
    return list ? new GVCombo(stream, parent, *list) : nullptr;
}

GVWind* MakeDateField(GVStrStream& stream, GVWind& parent)
{
    const GVStringList* const months = FindListFor(parent, ReadScriptWord(stream));
    const GVStringList* const years = FindListFor(parent, ReadScriptWord(stream));
    auto* const date = new GVDateField(stream, parent);
    if (months && years)
        date->FillFromLists(*months, *years);
    return date;
}

// Several pages may have a field with the tag: the first one and that of the current page get it.
GVWind* SetConstraint(GVStrStream& stream, GVWind& parent)
{
    const FourCharCode tag = ReadScriptTag(stream);
    const std::shared_ptr<Constraint> constraint = FindConstraint(ReadScriptRest(stream));
    for (GVWind* const tree : { GetRoot(&parent), static_cast<GVWind*>(FindPageOf(parent)) })
    {
        GVWind* const control = tree ? tree->FindByTag(tag) : nullptr;
        if (control && constraint)
            control->SetConstraint(constraint);
    }
    return nullptr;
}

GVWind* SetErrorHandler(GVStrStream& stream, GVWind& parent)
{
    const FourCharCode target(ReadScriptToken(stream));
    const std::wstring code = ReadScriptToken(stream);
    if (GVRegPage* const page = FindPageOf(parent))
        page->SetErrorHandler(target, code[0]);
    return nullptr;
}

GVWind* AddRule(GVStrStream& stream, GVWind& parent)
{
    const std::wstring rule = ReadScriptLine(stream);
    if (GVRegPage* const page = FindPageOf(parent))
        page->AddRule(rule);
    return nullptr;
}
}

GVRegPage* FindPageOf(GVWind& object)
{
    GVWind* ancestor = &object;
    while (ancestor && !dynamic_cast<GVRegPage*>(ancestor))
        ancestor = ancestor->GetParent();
    return dynamic_cast<GVRegPage*>(ancestor);
}

const std::map<std::wstring_view, PageKeyword> g_pageKeywords = {
    { L"BASICGROUP", { Make<GVBasicGroup> } },
    { L"BOX", { Make<GVBox> } },
    { L"CAPTION", { Make<GVCaption>, true } },
    { L"CHECKBOX", { Make<GVStateButton, GVStateButton::Kind::CheckBox>, true } },
    { L"CHECKGROUP", { Make<GVChkGroupWindow> } },
    { L"CLEARBUTTON", { Make<GVClearButton>, true } },
    { L"COMBO", { MakeCombo, true } },
    { L"COUNTRYDIALER", { Make<CtryDialerWind>, true } },
    { L"DATAHOLDER", { Make<GVDataHolder> } },
    { L"DATEFIELD", { MakeDateField, true } },
    { L"EDIT", { MakeEdit<GVEdit>, true } },
    { L"GRAPHIC", { Make<GVDibWind> } },
    { L"GRAPHICBUTTON", { Make<GVGraphicButton> } },
    { L"GROUP", { Make<GVGroupWindow> } },
    { L"HORIZRULE", { Make<GVHorizRule> } },
    { L"HOVERBUTTON", { Make<CHoverButton> } },
    { L"HYPERLINK", { Make<GVHyperLink>, true } },
    { L"MASKEDIT", { MakeEdit<GVMaskEdit>, true } },
    { L"MULTIGROUP", { Make<GVMultiGroup> } },
    { L"POPUP", { MakePopup, true } },
    { L"PUSHBUTTON", { MakePushButton, true } },
    { L"RADIOBUTTON", { Make<GVStateButton, GVStateButton::Kind::RadioButton>, true } },
    { L"RULE", { AddRule } },
    { L"SETCONSTRAINT", { SetConstraint } },
    { L"SETERRORHANDLER", { SetErrorHandler } },
    { L"SUBCAPTION", { Make<GVCaption, true>, true } },
    { L"TOGGLEBUTTON", { Make<GVToggleButton> } },
};
