#include "Game/RunApplication.h"

int RunApplication()
{
    return 0;
}
