#pragma once

#include <stdexcept>

// What FatalHook throws while tests run, so that a test can look at the message.
struct FatalError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};
