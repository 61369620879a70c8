#pragma once

// The pointer of the menus.
class FrontEndPointer
{
public:
    static void Update();
    static void Forget(); // its screen went with the others
};
