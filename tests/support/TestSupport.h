#pragma once

#include "tests/support/FatalError.h"

#include <gtest/gtest.h>
#include <string>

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
