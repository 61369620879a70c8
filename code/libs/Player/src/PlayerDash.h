#pragma once

struct Hero;

// What the hero and his manager ask of PlayerFlitstride.
namespace PlayerDash
{
void Init(); // with the defaults that missions begin with
void Shutdown();

// It begins late in the frame, when no pass of his is under way: the regions on its way may do anything.
void Request(Hero& hero);
void Abort(const Hero& hero); // nothing unless he dashes
}
