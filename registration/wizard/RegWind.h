#pragma once

#include "registration/controls/GVWind.h"
#include "registration/fields/FieldList.h"

#include <string>

struct GVStringList;

// The wizard window: pages, and the fields that travel from page to page. For the time being only what
// attachments and controls ask of it.
class RegWind : public GVWind
{
public:
    enum ListKind
    {
        SetFields, // what is sent: the values of all pages and of the script
        Headers,   // product, manufacturer, versions, language
        Presets,   // what controls start with
        Alternatives,
        Blanks,
        External,
        Derived
    };
    virtual FieldList& GetListByKind(ListKind kind) = 0;

    // A list of the page script; null when there is none.
    virtual const GVStringList* FindList(const std::wstring& name) = 0;

    // The text with the values of its references, such as "<EMAL>".
    virtual std::wstring SubstituteText(const std::wstring& text, bool isUrlEncoded) = 0;

    // The same for references to fields only, with the values that have been collected so far.
    virtual void SubstituteFieldsInPlace(std::wstring& text, bool isUrlEncoded) = 0;

    // Changes the value in the lists that have the field.
    virtual void SetFieldValue(FourCharCode tag, const std::wstring& text) = 0;

    // Empties the control and, when asked, takes the field out of all lists.
    virtual void ClearField(FourCharCode tag, bool isRemoved) = 0;

    // Fields that are set are neither checked nor sent.
    virtual void SetFlagField(FourCharCode tag, bool isSet) = 0;

    virtual void EnableConstraint(const std::wstring& name, bool isRequired) = 0;
};
