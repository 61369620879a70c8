#pragma once

// Between the files of AudioDataLoader.

constexpr int BankSlotCount = 4; // for the enemies' spells, and as many for footsteps

void InitBankSlots();
void TermBankSlots();
void ResetTauntSettings();
