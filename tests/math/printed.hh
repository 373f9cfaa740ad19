// What a call prints on the standard output (1) or error stream (2).
#pragma once

#include <cstdio>
#include <gtest/gtest.h>
#include <string>

template <class Call> std::string printed(int stream, Call call)
{
    using namespace testing::internal;
    stream == 1 ? CaptureStdout() : CaptureStderr();
    call();
    fflush(nullptr);
    return stream == 1 ? GetCapturedStdout() : GetCapturedStderr();
}
