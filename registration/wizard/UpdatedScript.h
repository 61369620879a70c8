#pragma once

#include "registration/fields/FieldList.h"

#include <optional>
#include <string>

// A page script that an update brought, kept for the registered product (ProductKey.h) and the interface
// language. It takes the place of the built-in one at the next start.

// A script can start programs, and every user can make folders where it is kept: one that another user
// owns, or in whose folder it lies, counts as none.
std::optional<std::wstring> ReadUpdatedScript();

// The fields PROD and BlVr name the folder that is made for the first script. False when it cannot be
// written.
bool StoreUpdatedScript(const std::wstring& script, const FieldList& fields);
