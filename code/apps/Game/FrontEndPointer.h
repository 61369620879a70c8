#pragma once

// The pointer of the menus: shown while it is allowed, a menu is up, and no pad was used last.
class FrontEndPointer
{
public:
    static void Allow(bool allowed);
    static void Update(); // before the front end's
    static void Forget(); // its screen went with the others
};
