/* Sending messages from C++: zl::send (receiver, "name", arguments ...).
 *
 * Every integer, enumeration and pointer travels as one machine word and every float as a double,
 * so that a literal 0 is a good NULL. The library knows which arguments a method takes and reports
 * a call that does not fit instead of running it. */
#ifndef ZOLPA_SEND_H
#define ZOLPA_SEND_H

#include <cstdint>
#include <type_traits>

#include "zolpa/kernel/object.h"

extern "C" ZL_CODE zolpa_checked(const void *receiver, const char *name, int form,
                                 unsigned signature);

namespace zl
{

/* The name of a message. Literal names are known by their address, others are read: only from
 * C++20 on can the compiler tell the two apart. */
class Name
{
public:
#if defined(__cpp_consteval)
    template <size_t length> consteval Name(const char (&literal)[length]) : Name(literal, '"') {}
    template <class Text, class = std::enable_if_t<std::is_convertible_v<Text, const char *> &&
                                                   !std::is_array_v<Text>>>
    Name(const Text &computed) : Name(computed, 'n')
    {
    }
    template <size_t length> Name(char (&buffer)[length]) : Name(buffer, 'n') {}
#else
    Name(const char *name) : Name(name, 'n') {}
#endif
    const char *text;
    char form;

private:
    constexpr Name(const char *text, char form) : text(text), form(form) {}
};

/* What a method returned: converts to the pointer type that it is assigned to. */
class Reply
{
public:
    explicit Reply(void *value) : value(value) {}
    Reply(std::nullptr_t) : value(nullptr) {}
    template <class Record> operator Record *() const { return static_cast<Record *>(value); }
    explicit operator bool() const { return value != nullptr; }
    template <class Record> bool operator==(Record *other) const { return value == other; }
    bool operator==(std::nullptr_t) const { return !value; }
#if __cplusplus < 202002L /* later, the compiler derives these from the two above */
    template <class Other> bool operator!=(const Other &other) const
    {
        return !(*this == other);
    }
    template <class Other, class = std::enable_if_t<!std::is_same_v<Other, Reply>>>
    friend auto operator==(const Other &other, const Reply &reply) -> decltype(reply == other)
    {
        return reply == other;
    }
    template <class Other, class = std::enable_if_t<!std::is_same_v<Other, Reply>>>
    friend auto operator!=(const Other &other, const Reply &reply) -> decltype(reply == other)
    {
        return !(reply == other);
    }
#endif
    /* For the few methods that answer a number. */
    int number() const
    {
        return static_cast<int>(reinterpret_cast<intptr_t>(value));
    }

private:
    void *value;
};

template <class Argument> constexpr bool is_real = std::is_floating_point_v<Argument>;

template <class Argument> auto as_word(const Argument &argument)
{
    if constexpr (is_real<Argument>)
        return static_cast<double>(argument);
    else if constexpr (std::is_integral_v<Argument> || std::is_enum_v<Argument>)
        return static_cast<intptr_t>(argument);
    else if constexpr (std::is_function_v<Argument>)
        return reinterpret_cast<intptr_t>(&argument);
    else if constexpr (std::is_pointer_v<Argument>)
        return reinterpret_cast<intptr_t>(argument);
    else
        return reinterpret_cast<intptr_t>(static_cast<const void *>(argument));
}

/* One bit for each argument, set for a double, behind a leading 1 that tells their number. */
template <class... Arguments> constexpr unsigned signature_of()
{
    static_assert(sizeof...(Arguments) < 32, "a method takes at most 31 arguments");
    unsigned signature = 1;
    ((signature = signature << 1 | is_real<std::decay_t<Arguments>>), ...);
    return signature;
}

template <class... Arguments>
Reply send(const void *receiver, Name name, const Arguments &...arguments)
{
    /* Methods whose arguments end with "..." must be told whether there are doubles: only a call
     * that is variadic, too, does so. All others take it as well. */
    auto code = zolpa_checked(receiver, name.text, name.form, signature_of<Arguments...>());
    return Reply(reinterpret_cast<ZL_ANY_CODE>(code)(as_word(arguments)...));
}

/* Adds a method at run time together with what it takes, so that sends to it are checked. */
template <class... Arguments>
METHOD *add_method(CLASS *isa, const char *name, void *(*function)(Arguments...))
{
    METHOD *method = send(isa, "add-method", name, function);
    if (method) method->signature = signature_of<Arguments...>();
    return method;
}

} // namespace zl
#endif
