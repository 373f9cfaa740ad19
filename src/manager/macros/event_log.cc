// The records of events, and the log that the manager writes of all that the user does.
#include <cmath>
#include <cstdio>
#include <cstring>
#include <unistd.h>

#include "kernel/system/text.hh"
#include "manager/macros/recorded_events.hh"

using namespace zl;

int zl::log_events;

namespace
{

// ---- texts without blanks: "$20" stands for a blank, a single "$" for no text

std::string escaped(const char *text)
{
    if (g_strempty(text)) return "$";
    std::string result;
    for (; *text; text++)
        result +=
            strchr("\a\t\n\v\f\r \"$\\", *text) ? format("$%02x", *text) : std::string(1, *text);
    return result;
}

std::string unescaped(const std::string &word)
{
    std::string result;
    for (size_t i = 0; i < word.size(); i++) {
        if (word[i] != '$') {
            result += word[i];
        } else if (i + 2 < word.size()) {
            result += char(strtol(word.substr(i + 1, 2).c_str(), nullptr, 16));
            i += 2;
        }
    }
    return result;
}

// ---- numbers

class Fields
{
public:
    explicit Fields(std::istream &text) : text(text) {}
    bool are_sound = true;

    std::string word()
    {
        std::string result;
        are_sound &= bool(text >> result);
        return result;
    }
    unsigned long hexadecimal()
    {
        return number([](const char *start, char **end) { return strtoul(start, end, 16); });
    }
    double real()
    {
        const double value = number(parse_number);
        are_sound &= std::fabs(value) < 1e6; // no window is that large
        return value;
    }

private:
    template <class Parse> auto number(Parse parse) -> decltype(parse("", nullptr))
    {
        const std::string digits = word();
        char *end;
        const auto value = parse(digits.c_str(), &end);
        are_sound &= !*end;
        return value;
    }

    std::istream &text;
};

} // namespace

void EventRecord::find_item(MANAGER *manager)
{
    if (!(event.window & EV_CONTROL_WINDOW)) return;
    LAYER *layer = event.layer ? event.layer : send(manager, "get-layer", event.x, event.y);
    ITEM *item = layer ? send(layer, "get-item", event.x, event.y) : nullptr;
    if (!item) return;
    int state;
    g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    char *name = send(item, "get-item-path");
    path = name ? name : "";
    g_strfree(name);
}

std::string EventRecord::text() const
{
    if (event.type == EV_NONE) return format("0 %x 0 0 0 0 0 0 0 0 0 0 0 0 0\n", event.code);
    const DecimalPoint point;
    return format("%x %x %x %g %g %g %g %x %s\n\t%lx %g %g %g %g\n\t%s\n", event.type, event.code,
                  event.state, event.x, event.y, event.dx, event.dy, event.window,
                  escaped(static_cast<const char *>(event.text)).c_str(), delay, left, bottom,
                  right, top, escaped(path.c_str()).c_str());
}

// The event's own text is not played again.
std::optional<EventRecord> EventRecord::read(std::istream &text)
{
    Fields fields(text);
    EventRecord record;
    CTL_EVENT &event = record.event;
    for (int *field : {&event.type, &event.code, &event.state}) *field = int(fields.hexadecimal());
    for (double *field : {&event.x, &event.y, &event.dx, &event.dy}) *field = fields.real();
    event.window = int(fields.hexadecimal());
    fields.word();
    record.delay = fields.hexadecimal();
    for (double *field : {&record.left, &record.bottom, &record.right, &record.top})
        *field = fields.real();
    record.path = unescaped(fields.word());
    return fields.are_sound ? std::optional(record) : std::nullopt;
}

// ---- the log

namespace
{

std::string log_name;
int idle_polls; // since the last record
std::optional<unsigned> last_time;

} // namespace

// The file is closed after each record, so that it is complete whenever the program dies.
void zl::log_event(MANAGER *manager, const CTL_EVENT *event)
{
    if (!log_events || event->window & EV_REPLAYED) return;
    if (event->type == EV_NONE) {
        idle_polls++;
        return;
    }
    EventRecord idle, record;
    idle.event.code = idle_polls;
    record.event = *event;
    record.find_item(manager);
    const unsigned now = g_time_usec();
    record.delay = (now - last_time.value_or(now) + 999ul) / 1000;
    const std::string text = (idle_polls ? idle.text() : "") + record.text();
    last_time = now;
    idle_polls = 0;
    if (log_name.empty()) log_name = format("%s.%d.log", manager->name, getpid());
    if (FILE *file = fopen(log_name.c_str(), "a")) {
        fputs(text.c_str(), file);
        fclose(file);
    }
}

void zl::end_event_log(MANAGER *)
{
    if (log_events == 1 && !log_name.empty()) unlink(log_name.c_str());
}
