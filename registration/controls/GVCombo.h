#pragma once

#include "registration/controls/GVWind.h"

struct GVStringList;

// A drop-down list. For the time being only what attachments ask of it.
class GVCombo : public GVWind
{
public:
    // Replaces all entries and selects the first.
    virtual void FillFromList(const GVStringList& list) = 0;
};
