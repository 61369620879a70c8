#pragma once

// The platform header for all engine code. It takes back the macros that would rename our own functions.
// Include it before every other platform header.
#define OpenFile PlatformOpenFile // an old function in the way of a type of ours
#include <windows.h>
#undef OpenFile

#undef CreateMutex
#undef CreateSemaphore
#undef DrawText
#undef FindFirstFile
#undef FindNextFile
#undef GetMessage
#undef GetObject
#undef LoadImage
#undef PlaySound
#undef SearchPath
#undef SendMessage

#undef near
#undef far
#undef NEAR
#undef FAR
#define NEAR
#define FAR
