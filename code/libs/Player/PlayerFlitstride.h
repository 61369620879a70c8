#pragma once

// The hero's teleport dash.
class PlayerFlitstride
{
public:
    static void Update();
};
