#pragma once

struct NamedData;

// Tells the player of a magazine, newspaper or broadcast, by its info record; nothing for other types.
void ShowItemNotice(int type, const NamedData& info);
