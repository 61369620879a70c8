#pragma once

#include <gtest/gtest.h>
#include <stdexcept>
#include <string>

// What FatalHook throws while tests run, so that a test can look at the message.
struct FatalError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

// Expects that the statement ends in FatalHook with exactly this message.
#define EXPECT_FATAL(statement, message)                                                                     \
    do                                                                                                       \
    {                                                                                                        \
        try                                                                                                  \
        {                                                                                                    \
            statement;                                                                                       \
            ADD_FAILURE() << "no fatal error";                                                               \
        }                                                                                                    \
        catch (const FatalError& error)                                                                      \
        {                                                                                                    \
            EXPECT_STREQ(error.what(), message);                                                             \
        }                                                                                                    \
    } while (false)
