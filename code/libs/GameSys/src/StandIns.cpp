/*
 * Supplies an OnScreenText::SetArgument that ignores its number and does nothing.
 */
#include "GameSys/OnScreenText.h"

void OnScreenText::SetArgument(std::int32_t) {}
