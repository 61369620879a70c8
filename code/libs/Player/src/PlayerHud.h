#pragma once

struct Hero;

// The icon that offers cover, and the button that shows where to go and what for.
namespace PlayerHud
{
void Update(Hero& hero);
}
