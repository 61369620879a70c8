#pragma once

struct Hero;

// The icon that offers cover, and the look button.
namespace PlayerHud
{
void Update(Hero& hero);
}
