#pragma once

#include "registration/fields/FieldList.h"
#include "registration/fields/StringTables.h"

// Prints a registration as a form to be mailed or faxed. For the time being it has no printer.
class CPrintMeView
{
public:
    CPrintMeView(const FieldList&, const GVStringList&) {} // the fields, and the lines at the form's head

    // False when the user cancelled.
    bool Print(bool) { return false; } // mail form, else fax form
};
