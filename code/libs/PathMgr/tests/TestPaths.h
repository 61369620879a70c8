#pragma once

#include "SampleData/Formats/PathData.h"
