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

// The message of the first internal error that a call reports, or an empty text.
template <class Call> std::string reported(Call call)
{
    constexpr std::string_view title = "ZOLPA ERROR: ";
    std::string output = printed(1, call);
    size_t start = output.find(title);
    if (start == std::string::npos) return "";
    start += title.size();
    return output.substr(start, output.find('\n', start) - start);
}
