#pragma once

// Names under which the wizard keeps things on the user's machine.

inline constexpr wchar_t WizardFolder[] = L"Trellwick\\Enrolla";        // in the user's data folders
inline constexpr wchar_t WizardKey[] = L"Software\\Trellwick\\Enrolla"; // in HKEY_CURRENT_USER
inline constexpr wchar_t DefaultProductName[] = L"Untitled Registration App";

// The registry value, under the product's key, that names the folder of a downloaded page script.
inline constexpr wchar_t UpdatesValue[] = L"Updates";
