// Bodies for what others call already, until the texts and lists of the screens are here.
#include "GameSys/ItemList.h"
#include "GameSys/OnScreenText.h"

void OnScreenText::Init() {}
void OnScreenText::Term() {}
void OnScreenText::HideAll() {}
void OnScreenText::ExpireTimed() {}
void OnScreenText::SetArgument(std::int32_t) {}

void CommonList::Init() {}
void CommonList::Term() {}
void CommonList::UpdateArrows() {}
void CommonList::Reset() {}
void SetCommonItemList(CeScreen*, ItemListCallback, bool) {}
