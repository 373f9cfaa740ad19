// Trace, the path of a particle with its times, and StreakLine, those of a row of particles.
#include <climits>
#include <rpc/xdr.h>
#include <span>

#include "devices/common/device_state.hh"
#include "kernel/files/binary_record.hh"
#include "kernel/files/object_file.hh"
#include "kernel/objects/class.hh"
#include "math/linear/box.hh"
#include "scene/tracks/polyline.hh"
#include "triang/display/pipe.hh"
#include "triang/storage/point_data.hh"
#include "triang/storage/storage.hh"
#include "widgets/display_panel.hh"
#include "zolpa/math/matrices.h"
#include "zolpa/scene/tracks.h"

using namespace zl;
using namespace zl::tracks;
using triang::free_array;
using triang::resize_array;

/// The path of a particle, with the time at each point.
ZL_CLASS(Trace, Triang1d, TRACE);
/// The places of particles that start one after the other, at a number of times.
ZL_CLASS(StreakLine, Trace, STREAKLINE);

double g_tracing_disp_stime = 0, g_tracing_disp_etime = 2.5;

namespace
{

// The entry after which a time lies among times that rise or fall, and how far towards the next
// one.
struct Bracket {
    int low, high;
    double weight;

    Bracket(const double *t, int last, double time)
    {
        const double sign = t[last] < t[0] ? -1 : 1;
        auto is_before = [&](double each) { return sign * each <= sign * time; };
        high = std::clamp(int(std::partition_point(t, t + last, is_before) - t), std::min(last, 1),
                          last);
        low = std::max(high - 1, 0);
        const double part = (time - t[low]) / (t[high] - t[low]);
        weight = part > 0 ? std::min(part, 1.0) : t[high] == t[low] && time == t[low];
    }
};

Vec3 point_at(const TRACE *trace, double time)
{
    const Bracket at(trace->t, trace->number_of_points - 1, time);
    return blend(point_of(trace, at.low), point_of(trace, at.high), at.weight);
}

// The arrays of a streak line have another shape.
bool is_path(const TRACE *trace)
{
    return trace->t && !g_has_superclass(trace, StreakLine);
}

// The counts and the name at the head of a record.
template <size_t size> bool read_head(TEXTDEVICE *file, char *name, int (&counts)[size])
{
    return file->read_string(name) && file->read_bytes(sizeof counts, counts) &&
           std::ranges::min(counts) >= 0 && counts[0] <= counts[1];
}

TEXTDEVICE *at_record(const char *kind)
{
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    return file && g_position(kind, file) > 0 ? file : nullptr;
}

template <size_t size>
bool write_record(const void *object, const char *kind, const int (&counts)[size],
                  std::initializer_list<std::span<const double>> blocks)
{
    TEXTDEVICE *file = send(TextDevice, "get-stddev");
    if (!file) return false;
    int position;
    g_make_header(object, kind, file, &position);
    bool written = file->write_bytes(sizeof counts, counts);
    for (auto block : blocks)
        written = written && file->write_bytes(long(block.size_bytes()), block.data());
    g_make_bottom(file, position);
    return written;
}

} // namespace

// ---- Trace: storage

/// Makes room for so many points and their times.
extern "C" void *trace_list_alloc(int maximum)
{
    ZL_RECEIVER(TRACE);
    const int number = self->number_of_points, before = self->max_number_of_points;
    if (maximum == before || maximum < number) return self.done();
    if (!resize_array(self->t, number, before, maximum))
        return self.fail("Couldn't allocate memory for t");
    send(self, "^list-alloc", maximum);
    if (self->max_number_of_points == maximum) return self.done();
    resize_array(self->t, number, maximum, before);
    return self.done(nullptr);
}
ZL_METHOD(Trace, "list-alloc", trace_list_alloc, changes);

/// Frees all points and times.
extern "C" void *trace_list_free()
{
    ZL_RECEIVER(TRACE);
    free_array(self->t, self->max_number_of_points);
    return self.done(send(self, "^list-free"));
}
ZL_METHOD(Trace, "list-free", trace_list_free, changes);

extern "C" void *trace_free()
{
    ZL_RECEIVER(TRACE);
    send(self, "list-free");
    return self.done(send(self, "^free"));
}
ZL_METHOD(Trace, "free", trace_free, 0);

/// Copies the path with its times into `target`, or for NULL into a new trace that the caller owns.
extern "C" void *trace_softcopy(TRACE *target)
{
    ZL_RECEIVER(TRACE);
    if (g_has_superclass(target, StreakLine)) return self.fail("trace_softcopy: wrong target");
    TRACE *copy = send(self, "^softcopy", target);
    if (copy != self && g_has_superclass(copy, Trace))
        std::copy_n(self->t, self->number_of_points, copy->t);
    return self.done(copy);
}
ZL_METHOD(Trace, "softcopy", trace_softcopy, METHOD_UPDATES);

/// Returns a new trace with the same points and times, and this name. The caller owns it.
extern "C" void *trace_copy(const char *name)
{
    ZL_RECEIVER(TRACE);
    TRACE *copy = send(self, "softcopy", nullptr);
    if (copy) send(copy, "set-name", name ? name : "");
    return self.done(copy);
}
ZL_METHOD(Trace, "copy", trace_copy, METHOD_UPDATES);

extern "C" void *trace_hardcopy()
{
    Self<TRACE> self(on_instance);
    return self ? self.done(send(self, "copy", "hardcopy")) : self.refuse();
}
ZL_METHOD(Trace, "hardcopy", trace_hardcopy, METHOD_UPDATES);

extern "C" void *trace_xdr(XDR *xdrs)
{
    ZL_RECEIVER(TRACE);
    int version = 1;
    if (g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
        triang::code_array(xdrs, self->t, self->number_of_points, self->max_number_of_points,
                           "double") &&
        (self->t || !self->number_of_points))
        return self.done();
    if (!xdr::writes(xdrs)) send(self, "list-free");
    return self.done(nullptr);
}
ZL_METHOD(Trace, "xdr", trace_xdr, changes);

/// Writes the trace as binary records to the standard text device.
extern "C" void *trace_write()
{
    Self<TRACE> self(on_instance);
    if (!self) return self.fail("write-trace: no trace to write");
    const int n = self->number_of_points;
    if (n < 1) return self.fail("write-trace : the trace has no points");
    return self.done_if(
        write_record(self, "Trace", {n, self->max_number_of_points}, {{self->t, size_t(n)}}) &&
        send(self, "^write"));
}
ZL_METHOD(Trace, "write", trace_write, METHOD_UPDATES);

/// Reads the next trace from the standard text device. The class returns a new trace.
extern "C" void *trace_read()
{
    Self<TRACE> self(on_both);
    if (!self) return self.fail("read-trace: no class or instance");
    TEXTDEVICE *file = at_record("Trace");
    if (!file) return self.fail("read : can't find Trace instance");
    char name[TEXTDEVICE_STRING_SIZE];
    int counts[2];
    std::vector<double> times;
    TRIANG1D *line = nullptr;
    if (read_head(file, name, counts) && read_values(file, times, counts[0]))
        line = send(Triang1d, "read");
    TRACE *trace = nullptr;
    if (line && line->number_of_points == counts[0])
        trace = self.is_class() ? send(self, "new-instance", name) : Reply(self);
    const bool is_filled = trace && send(line, "softcopy", trace);
    if (line) send(line, "delete");
    if (!is_filled) return self.fail("read-trace : can't read data");
    std::ranges::copy(times, trace->t);
    return self.done(trace);
}
ZL_METHOD(Trace, "read", trace_read, changes);

// ---- Trace: time

/// Writes the times of the first and the last point.
extern "C" void *trace_get_times(double *first, double *last)
{
    ZL_RECEIVER(TRACE);
    if (self->number_of_points < 1) return self.fail("get-times : no points");
    *first = self->t[0];
    *last = self->t[self->number_of_points - 1];
    return self.done();
}
ZL_METHOD(Trace, "get-times", trace_get_times, METHOD_UPDATES);

/// Puts the target, or a new Triang0d, where the particle is at that time, or at the nearer end.
extern "C" void *trace_get_object(TRIANG0D *target, double time)
{
    Self<TRACE> self(on_instance);
    if (!self) return self.fail("get-object : can't handle classes\n");
    if (self->number_of_points < 1 || (target && !g_has_superclass(target, Triang0d)) ||
        !triang::has_places(triang::points_of<TRACE>(self)))
        return self.done(nullptr);
    if (!target) target = send(Triang0d, "new-instance", "trace-point");
    const Vec3 point = point_at(self, time);
    target->x = point[0];
    target->y = point[1];
    target->z = point[2];
    return self.done(target);
}
ZL_METHOD(Trace, "get-object", trace_get_object, METHOD_UPDATES);

/// Drops the points that are nearer to the last one kept than `factor` times the root of the sum of
/// the squared steps. The ends stay.
extern "C" void *trace_shorting(double factor)
{
    ZL_RECEIVER(TRACE);
    TRACE *trace = self;
    const int n = trace->number_of_points;
    if (n < 2 || !trace->z || !is_path(trace)) return self.done();
    auto squared_distance = [&](int i, int j) {
        const Vec3 step = point_of(trace, i) - point_of(trace, j);
        return dot(step, step);
    };
    double sum = 0;
    for (int i = 1; i < n; i++) sum += squared_distance(i, i - 1);
    int kept = 0;
    for (int i = 1; i < n; i++)
        if (i == n - 1 || squared_distance(i, kept) > factor * factor * sum) {
            set_point(trace, ++kept, point_of(trace, i));
            trace->t[kept] = trace->t[i];
        }
    trace->number_of_points = kept + 1;
    return self.done();
}
ZL_METHOD(Trace, "shorting", trace_shorting, changes);

// ---- Trace: its times follow its points

extern "C" void *trace_mix_point(int point, const triang::Share *shares, int count)
{
    ZL_RECEIVER(TRACE);
    if (!is_path(self)) return self.done();
    double time = 0;
    for (const triang::Share &share : std::span(shares, count))
        time += share.weight * self->t[share.point];
    self->t[point] = time;
    return self.done();
}
ZL_METHOD(Trace, "mix-point", trace_mix_point, 0);

/// Appends the path of another trace, which must begin where the receiver ends. Returns the
/// receiver, or NULL.
extern "C" void *trace_merge(const TRACE *other)
{
    ZL_RECEIVER(TRACE);
    if (g_has_superclass(self, StreakLine) ||
        (other && !(g_has_superclass(other, Trace) && is_path(other))))
        return self.fail("merge : only two paths with their times can be joined");
    const int number = self->number_of_points;
    if (!send(self, "^merge", other)) return self.done(nullptr);
    if (number) std::copy_n(other->t + 1, self->number_of_points - number, self->t + number);
    return self.done();
}
ZL_METHOD(Trace, "merge", trace_merge, changes);

/// Makes the receiver the state between two traces, as "interpol" of Triang1d does.
extern "C" void *trace_interpol(const TRACE *a, const TRACE *b, double factor)
{
    ZL_RECEIVER(TRACE);
    if (!send(self, "^interpol", a, b, factor)) return self.done(nullptr);
    if (!g_has_superclass(a, Trace) || !is_path(a)) return self.done();
    const int number = self->number_of_points;
    const bool fits = g_has_superclass(b, Trace) && is_path(b) && b->number_of_points == number;
    for (int i = 0; i < number; i++)
        self->t[i] = fits ? (1 - factor) * a->t[i] + factor * b->t[i] : a->t[i];
    return self.done();
}
ZL_METHOD(Trace, "interpol", trace_interpol, changes);

// ---- Trace: display

/// Draws the path: as a line in wire-frame mode, else as a pipe with an arrow at its last point.
extern "C" void *trace_display()
{
    Self<TRACE> self(on_instance);
    if (!self) return self.fail("display : can't manage classes");
    const GRAPHICDEVICE *device = graphic_device();
    if (!device || device->grid_patch == G_GRID || self->number_of_points < 2)
        return self.done_if(device && send(self, "^display"));
    static double log_radius = -4.5, tenth_of_sides = 0.6, log_epsilon = -10;
    show_panel(trace_display, [] {
        return Panel{send(Ruler, "new-instance", &log_radius, "ln(scal pipe)", dfDouble),
                     send(Ruler, "new-instance", &tenth_of_sides, "discr pipe /10", dfDouble),
                     send(Ruler, "new-instance", &log_epsilon, "ln(epsilon pipe)", dfDouble)};
    });
    const double sides = 10 * tenth_of_sides, of_other_pipes = pipe::log_epsilon;
    pipe::log_epsilon = log_epsilon;
    send(self, "pipe", pipe::arrow, pipe::ellipse, pipe::ball, exp(log_radius),
         sides > 2 ? int(std::min(sides, 1000.0)) : 2);
    pipe::log_epsilon = of_other_pipes;
    return self.done();
}
ZL_METHOD(Trace, "display", trace_display, METHOD_UPDATES);

/// Draws only the part between two times. Returns NULL when t0 > t1, or without a segment.
extern "C" void *trace_tracing(double t0, double t1)
{
    Self<TRACE> self(on_instance);
    if (!self) return self.fail("tracing : can't manage classes");
    const TRACE *whole = self;
    const int n = whole->number_of_points;
    if (n < 2 || !(t0 <= t1) || !is_path(whole) || !triang::has_places(triang::points_of(whole)))
        return self.done(nullptr);
    const auto [earliest, latest] = std::minmax(whole->t[0], whole->t[n - 1]);
    t0 = std::max(t0, earliest);
    t1 = std::min(t1, latest);
    if (t0 >= t1) return self.done();

    TRACE *part = send(Trace, "new-instance", "tracing");
    if (send(part, "list-alloc", n + 2)) {
        const bool rises = whole->t[0] == earliest;
        set_point(part, part->number_of_points++, point_at(whole, rises ? t0 : t1));
        for (int i = 0; i < n; i++)
            if (t0 < whole->t[i] && whole->t[i] < t1)
                set_point(part, part->number_of_points++, point_of(whole, i));
        set_point(part, part->number_of_points++, point_at(whole, rises ? t1 : t0));
        send(part, "display");
    }
    send(part, "delete");
    return self.done();
}
ZL_METHOD(Trace, "tracing", trace_tracing, METHOD_UPDATES);

/// Draws the part between g_tracing_disp_stime and g_tracing_disp_etime.
extern "C" void *trace_tracing_disp()
{
    Self<TRACE> self(on_instance);
    if (!self) return self.fail("tracing : can't manage classes");
    send(self, "tracing", g_tracing_disp_stime, g_tracing_disp_etime);
    return self.done();
}
ZL_METHOD(Trace, "tracing-disp", trace_tracing_disp, METHOD_UPDATES);

// ---- StreakLine

namespace
{

int entries_of(const STREAKLINE *line)
{
    return line->max_number_of_points * (line->max_steps + 1);
}

// All that a streak line holds.
struct Streaks {
    int counts[4]; // particles and their maximum, steps and theirs
    std::vector<double> arrays[4];

    long entries() const { return counts[1] * (counts[3] + 1L); }
    bool has_sound_counts() const
    {
        return std::ranges::min(counts) >= 0 && counts[0] <= counts[1] && counts[2] <= counts[3] &&
               counts[3] < INT_MAX && entries() <= INT_MAX;
    }

    // The times are filled up to the size of the others.
    static Streaks of(const STREAKLINE *line)
    {
        Streaks all = {
            {line->number_of_points, line->max_number_of_points, line->steps, line->max_steps}, {}};
        if (!all.entries()) return all;
        all.arrays[0].assign(line->t, line->t + line->max_steps + 1);
        all.arrays[0].resize(all.entries());
        for (int i = 1; const double *array : {line->x, line->y, line->z})
            all.arrays[i++].assign(array, array + all.entries());
        return all;
    }

    bool copy_to(STREAKLINE *line) const
    {
        send(line, "list-free");
        if (!entries()) return true;
        if (!send(line, "list-alloc", counts[1], counts[3])) return false;
        std::copy_n(arrays[0].begin(), counts[3] + 1, line->t);
        for (int i = 1; double *array : {line->x, line->y, line->z})
            std::ranges::copy(arrays[i++], array);
        line->number_of_points = counts[0];
        line->steps = counts[2];
        return true;
    }
};

} // namespace

/// Makes room for at least so many particles and steps. What it held is lost when it has to grow.
extern "C" void *streakline_list_alloc(int particles, int steps)
{
    ZL_RECEIVER(STREAKLINE);
    if (particles <= self->max_number_of_points && steps <= self->max_steps) return self.done();
    constexpr const char *failure = "Couldn't allocate memory for t";
    if (particles < 1 || !Streaks{{0, particles, 0, steps}, {}}.has_sound_counts())
        return self.fail(failure);
    send(self, "list-free");
    self->max_number_of_points = particles;
    self->max_steps = steps;
    for (double **array : {&self->t, &self->x, &self->y, &self->z}) {
        const int size = array == &self->t ? steps + 1 : entries_of(self);
        if (!resize_array(*array, 0, 0, size)) return send(self, "list-free"), self.fail(failure);
        std::fill_n(*array, size, 0.0);
    }
    return self.done();
}
ZL_METHOD(StreakLine, "list-alloc", streakline_list_alloc, changes);

/// Frees all particles and levels.
extern "C" void *streakline_list_free()
{
    ZL_RECEIVER(STREAKLINE);
    free_array(self->t, self->max_steps + 1);
    for (double **array : {&self->x, &self->y, &self->z}) free_array(*array, entries_of(self));
    self->number_of_points = self->max_number_of_points = self->steps = self->max_steps = 0;
    return self.done();
}
ZL_METHOD(StreakLine, "list-free", streakline_list_free, changes);

/// Copies all particles and levels into `target`, or for NULL into a new streak line that the
/// caller owns.
extern "C" void *streakline_softcopy(STREAKLINE *target)
{
    ZL_RECEIVER(STREAKLINE);
    if (target && !g_has_superclass(target, StreakLine))
        return self.fail("trace_softcopy: wrong target");
    if (!triang::has_places(triang::points_of<STREAKLINE>(self), self->max_number_of_points))
        return self.done(nullptr);
    if (!target) target = send(self->isa, "new-instance", "softcopy");
    return self.done(target && Streaks::of(self).copy_to(target) ? target : nullptr);
}
ZL_METHOD(StreakLine, "softcopy", streakline_softcopy, METHOD_UPDATES);

/// Makes the receiver a copy of the nearer of the two. They are not mixed, since they may differ in
/// the numbers of their particles and levels. Returns the receiver, or NULL.
extern "C" void *streakline_interpol(const STREAKLINE *before, const STREAKLINE *after,
                                     double factor)
{
    ZL_RECEIVER(STREAKLINE);
    return self.done(send(after && factor > 0.5 ? after : before, "softcopy", self));
}
ZL_METHOD(StreakLine, "interpol", streakline_interpol, changes);

// The map has moved the places where the particles start. They go on from there.
extern "C" void *streakline_follow_map(const MATRIX44 m)
{
    ZL_RECEIVER(STREAKLINE);
    STREAKLINE *line = self;
    for (int i = line->number_of_points; i < entries_of(line); i++) {
        Vec3 point = point_of(line, i);
        g_matrix44_mult_vec3_1(point, m, point);
        set_point(line, i, point);
    }
    return self.done();
}
ZL_METHOD(StreakLine, "follow-map", streakline_follow_map, 0);

// The record of a Trace would hold only the first row of the arrays.
extern "C" void *streakline_xdr(XDR *xdrs)
{
    ZL_RECEIVER(STREAKLINE);
    int version = 1;
    Streaks all = xdr::writes(xdrs) ? Streaks::of(self) : Streaks{};
    if (!g_xdr_version(xdrs, &version) || !g_xdr_int4(xdrs, all.counts) || !all.has_sound_counts())
        return self.done(nullptr);
    for (std::vector<double> &array : all.arrays)
        for (size_t i = 0; i < size_t(all.entries()); i++)
            if (!xdr_double(xdrs, i < array.size() ? &array[i] : &array.emplace_back()))
                return self.done(nullptr);
    return self.done_if(xdr::writes(xdrs) || all.copy_to(self));
}
ZL_METHOD(StreakLine, "xdr", streakline_xdr, changes);

/// Writes the streak line as a binary record to the standard text device.
extern "C" void *streakline_write()
{
    Self<STREAKLINE> self(on_instance);
    if (!self) return self.fail("write-streakline: no streak to write");
    if (self->number_of_points < 1) return self.fail("write-streakline : the streak has no points");
    if (!triang::has_places(triang::points_of<STREAKLINE>(self))) return self.done(nullptr);
    const auto &[counts, arrays] = Streaks::of(self);
    return self.done_if(
        write_record(self, "StreakLine", counts, {arrays[0], arrays[1], arrays[2], arrays[3]}));
}
ZL_METHOD(StreakLine, "write", streakline_write, METHOD_UPDATES);

/// Reads the next streak line from the standard text device. The class returns a new one.
extern "C" void *streakline_read()
{
    Self<STREAKLINE> self(on_both);
    if (!self) return self.fail("read-streakline: no class or instance");
    TEXTDEVICE *file = at_record("StreakLine");
    if (!file) return self.fail("read : can't find Trace instance");
    char name[TEXTDEVICE_STRING_SIZE];
    Streaks all = {};
    bool is_read = read_head(file, name, all.counts) && all.has_sound_counts();
    for (auto &array : all.arrays) is_read = is_read && read_values(file, array, all.entries());
    if (!is_read) return self.fail("read-streakline : can't read data");
    STREAKLINE *line = self.is_class() ? send(self, "new-instance", name) : Reply(self);
    return self.done(line && all.copy_to(line) ? line : nullptr);
}
ZL_METHOD(StreakLine, "read", streakline_read, changes);

/// Writes the times of the first and the last level.
extern "C" void *streakline_get_times(double *first, double *last)
{
    ZL_RECEIVER(STREAKLINE);
    if (self->number_of_points < 1) return self.fail("get-times : no points");
    *first = self->t[0];
    *last = self->t[self->steps];
    return self.done();
}
ZL_METHOD(StreakLine, "get-times", streakline_get_times, METHOD_UPDATES);

// Particles that are nearer to each other than 0.001, or that part of a small line, are one.
static void draw_through(TRIANG1D *line, const std::vector<Vec3> &points)
{
    Box box;
    for (const Vec3 &point : points) box.add(point);
    const double least_distance = 1e-3 * box.reduction();
    for (const Vec3 &point : points) {
        int &count = line->number_of_points;
        if (!count || length(point - point_of(line, count - 1)) > least_distance)
            set_point(line, count++, point);
    }
}

/// Makes the target, or a new Triang1d, the line through the particles at that time, the youngest
/// first.
extern "C" void *streakline_get_object(TRIANG1D *target, double time)
{
    Self<STREAKLINE> self(on_instance);
    if (!self) return self.fail("get-object : can't handle classes\n");
    const STREAKLINE *streak = self;
    const int n = streak->number_of_points;
    if ((target && (!g_has_superclass(target, Triang1d) || g_has_superclass(target, StreakLine))) ||
        !triang::has_places(triang::points_of(streak)))
        return self.done(nullptr);
    if (!target) target = send(Triang1d, "new-instance", "streak-line");
    target->number_of_points = 0;
    if (n < 1 || !send(target, "list-growto", streak->max_number_of_points))
        return self.done(target);

    Bracket at(streak->t, streak->steps, time);
    if (time < streak->t[0]) at.weight = 0.0001;
    if (time > streak->t[streak->steps]) at.weight = 0.9999;
    auto particle = [&](int k, int level) {
        return point_of(streak, k <= level ? k + long(n) * (level - k) : k - 1);
    };
    std::vector<Vec3> points;
    for (int k = std::min(at.low + 1, n - 1); k >= 0; k--)
        points.push_back(blend(particle(k, at.low), particle(k, at.high), at.weight));
    draw_through(target, points);
    return self.done(target);
}
ZL_METHOD(StreakLine, "get-object", streakline_get_object, METHOD_UPDATES);
