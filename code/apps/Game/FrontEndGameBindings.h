#pragma once

// Ties the front end's movies and commands to the things of the game.
class FrontEndGameBindings
{
public:
    static void RegisterCommands();
};
