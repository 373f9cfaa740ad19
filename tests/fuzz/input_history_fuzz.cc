// Fuzzer for the history file of text fields: whatever it holds, the user can recall it.
#include <cstdio>
#include <cstdlib>
#include <unistd.h>

#include "fuzz/start.hh"
#include "widgets/text/input.hh"
#include "widgets/text/input_history.hh"

using namespace zl;

static INPUT *make_field()
{
    char folder[] = "/dev/shm/input-history-XXXXXX";
    if (!mkdtemp(folder) || chdir(folder) != 0) abort();
    static double variable;
    return send(Input, "new-instance", &variable, "f", dfDouble, 8);
}

extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    test::start_fuzzing();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *data, size_t size)
{
    static INPUT *const field = make_field();
    FILE *file = fopen(".zolpa_input_history", "w");
    fwrite(data, 1, size, file);
    fclose(file);
    input_history::read();
    for (int i = 0; i < 5; i++) {
        const std::string *text =
            input_history::recall(field, input_history::Direction::older, i % 2);
        if (text) set_text(field, *text);
        send(field, "default-eval");
    }
    input_history::write();
    return 0;
}
