/*
 * Maps an item's type to a Wwise event and posts that event on the global audio object; a type
 * without a case yields 0, and for 0 nothing is posted.
 */
#include "ItemSounds.h"

#include "Audio/AudioManager.h"
#include "Player/InventoryMgr.h"

static AkUniqueID GetItemSound(int itemType)
{
    switch (itemType)
    {
    case ITEM_SYMBOL:
        return 0x93ADC947;
    case ITEM_MAGAZINE:
    case ITEM_NEWSPAPER:
        return 0x10EDC728;
    case ITEM_BROADCAST:
        return 0xADD512F8;
    case ITEM_POTION:
        return 0xFCFE6D3E;
    case ITEM_SPELL_INSTRUCTIONS:
        return 0x1FE5E023;
    default:
        return 0;
    }
}

void PlayItemSound(int itemType)
{
    if (const AkUniqueID event = GetItemSound(itemType))
        AK::SoundEngine::PostEvent(event, AudioManager::GetGlobalObject());
}
