#pragma once

// The highlights that run over things worth a look.
class GfxSheen
{
public:
    static void Update();
};
