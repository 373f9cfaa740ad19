// The dispatcher: finds the method that answers a message, keeps the frames of the running methods,
// and gives every method its receiver.
#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/method_table.hh"
#include "kernel/objects/startup.hh"
#include "kernel/system/kept_report.hh"
#include "kernel/system/text.hh"
#include "zolpa/kernel/inode.h"

// Sends nest, so that frames come and go at one end. Most of them lie in a row, which is faster
// than links; only deeper ones are allocated. Below the frames of all methods lies one without a
// method.
struct FramePool {
    static constexpr int size = 100;
    CALL_FRAME frames[size + 1] = {};
    constexpr FramePool()
    {
        frames[0].started = 1;
        for (int i = 0; i <= size; i++) {
            frames[i].next = i ? &frames[i - 1] : nullptr;
            frames[i].pooled = 1;
            frames[i].followed = i < size;
        }
    }
};
static constinit FramePool pool;
static CALL_FRAME &bottom_frame = pool.frames[0];
CALL_FRAME *zolpa_stack = pool.frames;

int g_trace;
int g_inode_trace;
int g_const_meth_hashing = 1;
int zolpa_universal_mode = 1;
CLASS_CAST g_class_cast_descriptor;

namespace
{

bool started;
void *forwarded_result; // of the last message that went to "universal"

char error_name[] = "ERROR";
INSTANCE error_receiver = {nullptr, error_name, nullptr, nullptr, nullptr, 0};

void *failed_send()
{
    start_method(zl::on_both);
    end_method(nullptr);
    return nullptr;
}

METHOD error_method = {
    nullptr, nullptr,       0, error_name, nullptr, reinterpret_cast<ZL_CODE>(failed_send),
    5,       METHOD_STATIC, 0, 0,          nullptr};

void *forwarded_send()
{
    if (g_trace) printf("empty method executed\n");
    return forwarded_result;
}

// ---- call frames

CALL_FRAME *new_frame()
{
    auto *frame = static_cast<CALL_FRAME *>(g_mem_alloc(sizeof(CALL_FRAME)));
    if (!frame) throw std::bad_alloc();
    frame->next = zolpa_stack;
    frame->pooled = frame->followed = 0;
    return frame;
}

inline void push_frame(INSTANCE *receiver, METHOD *method)
{
    CALL_FRAME *frame = zolpa_stack->followed ? zolpa_stack + 1 : new_frame();
    frame->receiver = receiver;
    frame->method = method;
    frame->started = 0;
    frame->update_failed = 0;
    zolpa_stack = frame;
}

void pop_frame()
{
    CALL_FRAME *frame = zolpa_stack;
    zolpa_stack = frame->next;
    if (!frame->pooled) g_mem_free(frame, sizeof *frame);
}

// The answer to a message that there was no memory for. It has no frame.
void *no_answer()
{
    return nullptr;
}

template <class Work> ZL_CODE or_no_answer(const Work &find)
{
    const CALL_FRAME *before = zolpa_stack;
    if (ZL_CODE method = zl::guarded("zolpa", find)) return method;
    while (zolpa_stack != before) pop_frame();
    return reinterpret_cast<ZL_CODE>(no_answer);
}

ZL_CODE fail()
{
    push_frame(&error_receiver, &error_method);
    return error_method.function;
}

// ---- reports

const char *or_null(const char *text)
{
    return text ? text : "NULL";
}
const char *name_of(const CLASS *isa)
{
    return or_null(isa ? isa->name : nullptr);
}
const char *active()
{
    return g_active_method_info(0);
}

ZL_CODE fail_null_receiver(const char *name)
{
    fprintf(stderr, "ZOLPA: NULL object for method %s\n%s", or_null(g_strip_method(name)),
            active());
    return fail();
}

ZL_CODE fail_null_name(const INSTANCE *receiver)
{
    fprintf(stderr, "ZOLPA: NULL method for Object (address=%p, name=%s) ", (const void *)receiver,
            or_null(receiver->name));
    if (receiver->isa && receiver->isa->name)
        fprintf(stderr, "of Class %s\n", receiver->isa->name);
    else
        fprintf(stderr, "of NULL class (address=%p)\n", (void *)receiver->isa);
    fprintf(stderr, "%s", active());
    return fail();
}

std::string class_text(const CLASS *isa)
{
    if (isa && isa->name) return zl::format("class \"%s\"\n", isa->name);
    return zl::format("NULL class (%p)\n%s", (const void *)isa, active());
}

// ---- what a message is sent to

struct Message {
    INSTANCE *receiver;
    CLASS *start;     // where the search begins
    const char *name; // behind the prefixes and the code
    int code;         // 0 when the method is searched by name
    const char *text; // with the prefixes, behind the code
};

bool is_modifier(char c)
{
    return c == '^' || c == '=' || c == '~';
}

// A message to the class cast descriptor goes to an object as an instance of one of its
// superclasses.
bool resolve_cast(Message &message, const char *name)
{
    const CLASS_CAST &cast = g_class_cast_descriptor;
    if (!cast.object) {
        fprintf(stderr, "ZOLPA: class cast for NULL object. Class = %s.\n       Method = %s\n%s",
                name_of(cast.isa), or_null(g_strip_method(name)), active());
        return false;
    }
    if (!cast.isa || !g_is_subclass_of(cast.object->isa, cast.isa)) {
        fprintf(stderr,
                "ZOLPA: Invalid class cast. %s is not superclass of %s.\n       Method = %s\n%s",
                name_of(cast.isa), name_of(cast.object->isa), or_null(g_strip_method(name)),
                active());
        return false;
    }
    message.receiver = cast.object;
    message.start = cast.isa;
    return true;
}

CLASS *superclass_named(CLASS *start, std::string_view name)
{
    for (CLASS *isa = start; isa; isa = isa->superclass)
        if (isa->name && name == isa->name) return isa;
    return nullptr;
}

// The class that defines the method now running for this receiver. Frames whose method has not
// begun yet belong to sends whose arguments are still being computed.
CLASS *running_class(const INSTANCE *receiver)
{
    CALL_FRAME *frame = zolpa_stack;
    while (frame && !frame->started) frame = frame->next;
    return frame && frame->receiver == receiver ? frame->method->isa : nullptr;
}

enum class Prefix { good, invalid, unanswered };

// Reads "@Class:" and then one kind of "^", "=" or "~", which move the start of the search.
Prefix read_prefixes(Message &message)
{
    const char *name = message.name;
    if (name[0] == '@') {
        const char *end = name + 1 + strcspn(name + 1, ":");
        CLASS *isa = superclass_named(message.start, {name + 1, size_t(end - name - 1)});
        bool goes_on = *end && (end[1] == '@' || is_modifier(end[1]));
        if (!isa) return goes_on ? Prefix::invalid : Prefix::unanswered;
        message.start = isa;
        name = *end ? end + 1 : end;
    }
    if (is_modifier(name[0])) {
        char kind = name[0];
        CLASS *start = kind == '~' ? message.start : running_class(message.receiver);
        for (; *name == kind; name++)
            if (kind != '=') start = start ? start->superclass : nullptr;
        if (!start) return Prefix::invalid;
        message.start = start;
    }
    message.name = name;
    return *name ? Prefix::good : Prefix::unanswered;
}

METHOD *look_up(const Message &message)
{
    return message.code ? zl::find_by_code(message.start, message.code, message.name)
                        : g_find_method(message.start, message.name);
}

// ---- the send

void trace_send(const METHOD *method, const INSTANCE *receiver, const char *forwarded)
{
    if (!g_trace || receiver->isa->flags & CLASS_UNTRACED) return;
    if (forwarded)
        fprintf(stderr,
                "\n*** ZOLPA ***\nMethod 'universal'(arg \"%s\", on class \"%s\") sent to \"%s\"\n",
                forwarded, method->isa->name, receiver->name);
    else
        fprintf(stderr, "\n*** ZOLPA ***\nMethod \"%s\" (on for class \"%s\") sent to \"%s\"\n",
                method->name, method->isa->name, receiver->name);
}

void trace_inode(const char *format, const INSTANCE *receiver, const METHOD *method)
{
    if (!g_inode_trace) return;
    fprintf(stderr, format, receiver->isa->name, receiver->name, method->isa->name, method->name);
}

void update_receiver(INSTANCE *receiver, const METHOD *method)
{
    if (receiver->inode->flags & (INODE_UP_TO_DATE | INODE_UPDATING)) return;
    if (receiver->refcount == zl::deletion_mark) return; // parts of it may be gone
    if (!(receiver->isa->flags & CLASS_INODE_UNTRACED))
        trace_inode("zolpa: update %s \"%s\" before %s \"%s\"\n", receiver, method);
    if (g_do_update_instance(receiver) || !zolpa_stack->receiver) return;
    zolpa_stack->update_failed = 1;
    trace_inode("zolpa: update of %s \"%s\" before %s \"%s\" FAILED\n", receiver, method);
}

inline void begin(INSTANCE *receiver, METHOD *method)
{
    push_frame(receiver, method);
    if (!zl::is_class(receiver) && receiver->inode && method->flags & METHOD_UPDATES)
        update_receiver(receiver, method);
}

// A class that answers "universal" gets the name of every message that nobody else answers.
ZL_CODE forward(const Message &message)
{
    if (!zolpa_universal_mode) {
        fprintf(stderr, "ZOLPA: universal mode OFF: No method \"%s\" on %s", message.text,
                class_text(message.start).c_str());
        return fail();
    }
    static const int universal_code = zl::code_of("universal");
    METHOD *method = zl::find_by_code(message.start, universal_code, "universal");
    if (!method) {
        fprintf(stderr, "ZOLPA: No method \"%s\" on %s", message.name,
                class_text(message.start).c_str());
        if (message.start && message.start->name)
            zl::keep_report("No method \"%s\" on %s", message.name, message.start->name);
        return fail();
    }
    trace_send(method, message.receiver, message.name);
    begin(message.receiver, method);
    forwarded_result = reinterpret_cast<void *(*)(const char *)>(method->function)(message.name);
    return reinterpret_cast<ZL_CODE>(forwarded_send);
}

std::string arguments_text(unsigned signature)
{
    std::string text;
    for (; signature > 1; signature >>= 1)
        text = (signature & 1 ? "double" : "word") + std::string(text.empty() ? "" : ", ") + text;
    return "(" + text + ")";
}

ZL_CODE fail_signature(const METHOD *method, unsigned given)
{
    fprintf(stderr, "ZOLPA: method \"%s\" of class \"%s\" takes %s, called with %s\n%s",
            method->name, method->isa->name, arguments_text(method->signature).c_str(),
            arguments_text(given).c_str(), active());
    return fail();
}

// A message that goes to objects of several classes may carry more than one of them takes.
bool fits(unsigned given, unsigned taken)
{
    int surplus = std::countl_zero(taken) - std::countl_zero(given);
    return !given || !taken || (surplus >= 0 && given >> surplus == taken);
}

inline ZL_CODE run(const Message &message, METHOD *method, unsigned signature)
{
    if (!fits(signature, method->signature)) return fail_signature(method, signature);
    if (g_trace) trace_send(method, message.receiver, nullptr);
    begin(message.receiver, method);
    return method->function;
}

// ---- what literal names found last

// A literal name is known by its address. Most sends are answered from here.
struct Sent {
    const CLASS *isa;
    const char *name;
    METHOD *method;
};
constexpr size_t sent_size = 2048;
Sent sent[sent_size];

inline Sent &sent_to(const CLASS *isa, const char *name)
{
    size_t key =
        reinterpret_cast<size_t>(isa) / alignof(CLASS) * 31 + reinterpret_cast<size_t>(name);
    return sent[key % sent_size];
}

// The way of a message that is not remembered.
ZL_CODE search(const void *object, const char *name, int form, unsigned signature)
{
    if (!started) {
        started = true;
        init_zolpa();
    }
    auto *receiver = static_cast<INSTANCE *>(const_cast<void *>(object));
    if (!receiver) return fail_null_receiver(name);
    if (!name) return fail_null_name(receiver);
    Message message = {receiver, receiver->isa, name, 0, g_strip_method(name)};
    if (object == &g_class_cast_descriptor) {
        if (!resolve_cast(message, name)) return fail();
    } else if (!message.start) {
        fprintf(stderr, "ZOLPA: object \"%s\" has NULL class\n%s", or_null(receiver->name),
                active());
        return fail();
    }

    bool literal = form == '"' && g_const_meth_hashing;
    if (literal || zl::has_code(name)) message.code = zl::code_of(name);
    if (zl::has_code(name)) message.name += zl::code_length;

    if (message.name[0] == '@' || is_modifier(message.name[0])) {
        Prefix prefix = read_prefixes(message);
        if (prefix == Prefix::unanswered) return forward(message);
        if (prefix == Prefix::invalid) {
            fprintf(stderr, "ZOLPA: Invalid method prefix: object \"%s\" method \"%s\"\n%s",
                    or_null(receiver->name), name, active());
            return fail();
        }
    }
    METHOD *method = look_up(message);
    if (!method) return forward(message);
    if (literal && message.name == name && object == receiver)
        sent_to(message.start, name) = {message.start, name, method};
    return run(message, method, signature);
}

// These two may throw inside. They stand apart from the common case, which then needs no registers
// of its own.
[[gnu::noinline]] ZL_CODE begin_fully(INSTANCE *receiver, METHOD *method)
{
    return or_no_answer([=] {
        begin(receiver, method);
        return method->function;
    });
}

[[gnu::noinline]] ZL_CODE dispatch(const void *object, const char *name, int form,
                                   unsigned signature)
{
    return or_no_answer([=] { return search(object, name, form, signature); });
}

} // namespace

ZL_CODE zolpa_checked(const void *object, const char *name, int form, unsigned signature)
{
    auto *receiver = static_cast<INSTANCE *>(const_cast<void *>(object));
    if (receiver && form == '"' && !g_trace) {
        const Sent &known = sent_to(receiver->isa, name);
        METHOD *method = known.method;
        bool fits = known.isa == receiver->isa && known.name == name &&
                    (signature == method->signature || !signature || !method->signature);
        if (fits && object != &g_class_cast_descriptor) {
            // A class has its next sibling in place of the dependency node.
            if (receiver->inode || !zolpa_stack->followed) return begin_fully(receiver, method);
            push_frame(receiver, method);
            return method->function;
        }
    }
    return dispatch(object, name, form, signature);
}

void g_flush_const_method_cache(void)
{
    std::fill_n(sent, sent_size, Sent());
}

ZL_CODE zolpa(const void *receiver, const char *name, int form)
{
    return zolpa_checked(receiver, name, form, 0);
}

METHOD *_find_method(CLASS *isa, CLASS *start, const char *name)
try {
    if (!name || !start) return nullptr;
    Message message = {reinterpret_cast<INSTANCE *>(isa), start, name, 0, name};
    if (zl::has_code(name)) {
        message.code = zl::read_code(name);
        message.name += zl::code_length;
    }
    const char *behind_class = message.name[0] == '@' ? strchr(message.name, ':') : nullptr;
    char modifier = behind_class ? behind_class[1] : message.name[0];
    if (modifier == '^' || modifier == '=') return nullptr;
    if (message.name[0] == '@' || modifier == '~')
        if (read_prefixes(message) != Prefix::good) return nullptr;
    return look_up(message);
} catch (...) {
    return zl::without_memory(__func__);
}

// ---- the frame of a method

void *start_method(int kinds)
{
    CALL_FRAME *frame = zolpa_stack;
    if (frame->started) {
        fprintf(stderr, "ERROR! START_METHOD called more than once.\n%s", active());
        return nullptr;
    }
    frame->started = 1;
    INSTANCE *receiver = frame->receiver;
    if (!receiver) return nullptr; // freed while the arguments were computed
    bool on_class = zl::is_class(receiver);
    if (!(kinds & (on_class ? zl::on_class : zl::on_instance))) {
        const char *kind = kinds & zl::on_class ? "a CLASS" : "an INSTANCE";
        printf("ERROR !\n%s: This is %s method!\n\"%s\" is not %s!\n", frame->method->name, kind,
               receiver->name, kind);
        return nullptr;
    }
    if (g_trace && receiver->isa && !(receiver->isa->flags & CLASS_UNTRACED)) {
        printf("*** %s (%p): START *** Object: ", frame->method->name, (void *)frame->method);
        if (receiver->name) printf(" \"%s\",", receiver->name);
        printf("(%p)\n", (void *)receiver);
    }
    return receiver;
}

static int outdate_dependents(INSTANCE *receiver, const CALL_FRAME *frame)
{
    const METHOD *method = frame->method;
    INODE *inode = receiver->inode;
    if (method->flags & METHOD_OUTDATES) {
        bool changes = (inode->flags & (INODE_UP_TO_DATE | INODE_UPDATING)) == INODE_UP_TO_DATE;
        if (changes && !(receiver->isa->flags & CLASS_INODE_UNTRACED))
            trace_inode("zolpa: outdate %s \"%s\" after %s \"%s\"\n", receiver, method);
        if (!g_do_outdate_instance(receiver))
            trace_inode("zolpa: outdate of %s \"%s\" after %s \"%s\" FAILED\n", receiver, method);
    }
    // After a failed update the object stays out of date, so that the next send tries again.
    bool is_whole = !(inode->flags & (INODE_UPDATING | INODE_DELETING)) && !frame->update_failed;
    if (method->flags & METHOD_UPDATES && is_whole) inode->flags |= INODE_UP_TO_DATE;
    return 1;
}

void end_method(const void *result)
{
    CALL_FRAME *frame = zolpa_stack;
    if (frame == &bottom_frame) return; // somebody called the function instead of sending
    INSTANCE *receiver = frame->receiver;
    if (g_trace && (!receiver || !receiver->isa || !(receiver->isa->flags & CLASS_UNTRACED))) {
        if (!result) printf("*** ERROR ***\n");
        printf("*** %s : END ***\n", frame->method->name);
    }
    if (!frame->started)
        fprintf(stderr, "ERROR! START_METHOD called less than once.\n%s", active());
    if (receiver && !zl::is_class(receiver) && receiver->inode)
        zl::guarded("end_method", [&] { return outdate_dependents(receiver, frame); });
    pop_frame();
}

void zolpa_stack_invalid_object(const void *object)
{
    for (CALL_FRAME *frame = zolpa_stack; frame; frame = frame->next)
        if (frame->receiver == object) frame->receiver = nullptr;
}

void zl::forget_running(const METHOD *method)
{
    static char deleted_name[] = "-- deleted --";
    static METHOD deleted = {nullptr,       nullptr, 0, deleted_name, nullptr, nullptr, 13,
                             METHOD_STATIC, 0,       0, nullptr};
    for (CALL_FRAME *frame = zolpa_stack; frame; frame = frame->next)
        if (frame->method == method) frame->method = &deleted;
}

const char *g_active_method_info(int depth)
{
    static char text[256];
    CALL_FRAME *frame = zolpa_stack;
    for (int level = depth; frame && level > 0; level--) frame = frame->next;
    if (!frame || !frame->method) return "";

    // Also shown when there is no memory: it takes none.
    struct Shown {
        char line[40] = {};
        explicit Shown(const char *part)
        {
            if (part) strncpy(line, part, sizeof line - 1);
            std::replace(line, std::end(line), '\n', '.');
        }
    };
    const METHOD *method = frame->method;
    const INSTANCE *receiver = frame->receiver;
    const CLASS *isa = receiver ? receiver->isa : nullptr;
    snprintf(
        text, sizeof text, "\tActive Method : \"%s\" (%s)\t[%d]\n\t       Object : \"%s\" (%s)\n",
        Shown(method->name).line, Shown(method->isa ? method->isa->name : "").line, depth,
        Shown(receiver ? receiver->name : "-- invalid --").line, Shown(isa ? isa->name : "").line);
    return text;
}

void g_method_error_hook(void) {}

// ---- messages about messages

/// Returns the METHOD that a message of this name would run, or NULL when there is none.
extern "C" void *root_find_method(const char *name)
{
    ZL_RECEIVER(INSTANCE, zl::on_both);
    return self.done(_find_method(self->isa, self->isa, name));
}
ZL_METHOD(Root, "find-method", root_find_method, METHOD_UPDATES);

/// Takes back "unset-universal-send". Returns NULL.
extern "C" void *root_set_universal_send()
{
    zl::Self<INSTANCE> self(zl::on_both);
    zolpa_universal_mode = 1;
    return self.done(nullptr);
}
ZL_METHOD(Root, "set-universal-send", root_set_universal_send, zl::changes);

/// Keeps classes such as Scene and List_Of_Inst from passing on what they do not answer themselves,
/// by their method "universal". Such messages are reported instead. Returns NULL.
extern "C" void *root_unset_universal_send()
{
    zl::Self<INSTANCE> self(zl::on_both);
    zolpa_universal_mode = 0;
    return self.done(nullptr);
}
ZL_METHOD(Root, "unset-universal-send", root_unset_universal_send, zl::changes);
