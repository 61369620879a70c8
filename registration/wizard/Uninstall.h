#pragma once

#include <string>

// How the wizard removes itself. Steps that fail are passed over.

// The program's file, which goes as soon as it can, and the folder of downloaded page scripts.
void RemoveProgram();

// The registry key of the registered product, and of the keys above it those that are left with nothing in
// them.
void DeleteRegistryKeys();

// The data file, unless it holds other products too.
void PurgeDataFile(const std::wstring& fileName);

// A folder of downloaded scripts with its files, and of the folders above it those of the wizard that are
// left empty. Nothing happens to a folder that is none of the wizard's.
void DeleteUpdateFolder(std::wstring folder);

// The file "WININIT.INI" of Windows 95, 98 and Me, which names the files that go at the next start, with one
// more.
std::string AddFileToDelete(std::string wininit, const std::string& shortPath);
