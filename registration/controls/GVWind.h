#pragma once

#include "registration/fields/Attachment.h"
#include "registration/fields/FourCharCode.h"

#include <string>

// What the page script creates: a page, a group or a control, found by its field's tag. For the time being
// only what attachments ask of it.
class GVWind : public Attachable
{
public:
    // Null for the wizard window.
    virtual GVWind* GetParent() const = 0;

    // This object or the first one below it with the tag; null when there is none.
    virtual GVWind* FindByTag(FourCharCode tag) = 0;

    virtual void ShowChild(FourCharCode tag, bool isShown) = 0;
    virtual std::wstring GetText() const = 0;

    // Attachments for WindowEvent::Changed run afterwards.
    virtual void SetTextAndRedraw(const std::wstring& text) = 0;
};

// The outermost object around this one: the wizard window. Null stays null.
inline GVWind* GetRoot(GVWind* object)
{
    while (object && object->GetParent())
        object = object->GetParent();
    return object;
}
