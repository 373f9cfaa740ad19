// Questions to the user on the terminal.
#pragma once

namespace zl
{
// Waits for the answer to a question that was just printed: its first character, or EOF. What was
// typed before it, and the rest of its line, answer no question.
int read_typed_answer();
} // namespace zl
