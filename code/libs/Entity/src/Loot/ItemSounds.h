#pragma once

// The sound with which an item of that InventoryItemType is taken. Most types have none.
void PlayItemSound(int itemType);
