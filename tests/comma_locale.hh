// A client that speaks German, where numbers have a comma.
#pragma once

#include <clocale>
#include <cstdlib>

namespace zl::test
{

// Machines have few languages ready, but can make them: this one in the working directory.
class CommaLocale
{
public:
    CommaLocale()
    {
        setenv("LOCPATH", ".", 1);
        is_set = system("localedef --no-archive -i de_DE -f UTF-8 ./de_DE.UTF-8") == 0 &&
                 setlocale(LC_NUMERIC, "de_DE.UTF-8");
    }
    ~CommaLocale() { setlocale(LC_NUMERIC, "C"); }
    CommaLocale(const CommaLocale &) = delete;
    CommaLocale &operator=(const CommaLocale &) = delete;

    explicit operator bool() const { return is_set; }

private:
    bool is_set = false;
};

} // namespace zl::test
