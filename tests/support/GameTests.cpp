#include "Base/Log.h"
#include "tests/support/TestSupport.h"

namespace
{
[[noreturn]] void ThrowFatal(const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    throw FatalError(text);
}

class GameEnvironment : public testing::Environment
{
    void SetUp() override { FatalHook = ThrowFatal; }
};

const auto* const s_environment = testing::AddGlobalTestEnvironment(new GameEnvironment);
}
