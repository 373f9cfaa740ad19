// Curves against the functions that they must reproduce, and files that come back or lie.
#include <cfloat>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <unistd.h>

#include "objects.hh"
#include "printed.hh"
#include "zolpa/math/spline.h"

using namespace zl;

namespace
{

double cubic(double x)
{
    return ((2 * x - 3) * x + 4) * x - 1; // rises everywhere
}
double cubic_slope(double x)
{
    return (6 * x - 6) * x + 4;
}

struct Splines : testing::Test {
    const std::string name = testing::TempDir() + "spline_" + std::to_string(getpid());
    const std::string path = name + ".sp";
    SPLINE1D *curve = send(Spline1d, "new-instance", "curve");

    ~Splines() override
    {
        send(curve, "delete");
        std::filesystem::remove(path);
    }
    // Nodes of the cubic at unequal distances.
    void make_cubic()
    {
        const double nodes[] = {-1, -0.4, 0, 1.5, 2};
        curve->degree = 3;
        ASSERT_TRUE(send(curve, "list-alloc", 5));
        curve->last = 4;
        for (int i = 0; i < 5; i++) {
            curve->x[i] = nodes[i];
            curve->y[i] = cubic(nodes[i]);
            curve->tangent[i] = cubic_slope(nodes[i]);
        }
        send(curve, "nodes2bezier");
    }
    void expect_cubic(const SPLINE1D *s)
    {
        for (double x = -1; x <= 2; x += 0.01) EXPECT_NEAR(g_spline1d_eval(s, x), cubic(x), 1e-9);
    }
    std::string text()
    {
        std::ostringstream content;
        content << std::ifstream(path).rdbuf();
        return content.str();
    }
    std::string read(const std::string &content)
    {
        std::ofstream(path) << content;
        bool done = false;
        std::string report = reported([&] { done = bool(send(curve, "read", name.c_str())); });
        EXPECT_EQ(done, report.empty());
        return report;
    }
};

} // namespace

TEST_F(Splines, ReproduceCubicsAndTheirInverse)
{
    make_cubic();
    expect_cubic(curve);
    for (double x = -1; x <= 2; x += 0.01)
        EXPECT_NEAR(g_spline1d_inv_eval(curve, cubic(x)), x, 2e-5); // near nodes: the node
    const double *y = send(curve, "eval", 0.7), *x = send(curve, "inv-eval", cubic(0.7));
    EXPECT_DOUBLE_EQ(*y, cubic(0.7));
    EXPECT_DOUBLE_EQ(*x, 0.7);
    EXPECT_EQ(g_spline1d_eval(curve, -7), cubic(-1));
    EXPECT_EQ(g_spline1d_eval(curve, 7), cubic(2));
    EXPECT_EQ(g_spline1d_inv_eval(curve, -1e9), -1);
    EXPECT_EQ(g_spline1d_inv_eval(curve, 1e9), 2);

    // The inverse is as exact for small values, and ends for large ones.
    for (double scale : {1e-7, 1e13}) {
        send(curve, "set-linear", 0.0, scale, 0.0, 1.0, 3, 1);
        EXPECT_NEAR(g_spline1d_inv_eval(curve, 0.3 * scale), 0.3, 1e-9);
    }
}

TEST_F(Splines, OfAnyDegreeMeetTheirNodes)
{
    for (int degree : {1, 2, 3, 4, 7}) {
        SCOPED_TRACE(degree);
        send(curve, "set-linear", 1.0, 5.0, 0.0, 2.0, degree, 16);
        EXPECT_NEAR(g_spline1d_eval(curve, 0.7), 2.4, 1e-12);
        ASSERT_TRUE(send(curve, "set-value-for", 1.0, 4.0, 0.0, 1));
        EXPECT_EQ(curve->last, 2);
        EXPECT_NEAR(curve->tangent[1], 2, 1e-12);
        for (double side : {-1e-7, 1e-7}) {
            const double y = g_spline1d_eval(curve, 1 + side);
            EXPECT_NEAR(y, 4, 1e-6);
            if (degree < 3) continue; // too few for the slopes
            EXPECT_NEAR((y - 4) / side, 2, 1e-5);
        }
    }
}

TEST_F(Splines, KnowTheirRange)
{
    double min = 0, max = 0;
    struct Case {
        double p[4], min, max;
    };
    const Case cases[] = {
        {{0, 1, 1, 0}, 0, 0.75},
        {{0, 0.1, 0.1 + 1e-17, 0}, 0, 0.075}, // nearly a parabola
        {{0, -1, 1, 0}, -0.28867513459481287, 0.28867513459481287},
        {{0, 1, 2, 3}, 0, 0},
        {{0, 0, 0, 0}, 0, 0},
    };
    for (const Case &c : cases) {
        min = max = 0;
        bezier_3_get_min_max(c.p, &min, &max);
        EXPECT_NEAR(min, c.min, 1e-15);
        EXPECT_NEAR(max, c.max, 1e-15);
    }
    send(curve, "set-linear", 0.0, 0.0, 0.0, 1.0, 3, 1);
    curve->tangent[0] = 3;
    curve->tangent[1] = -3;
    send(curve, "nodes2bezier");
    ASSERT_TRUE(send(curve, "get-min-max", &min, &max));
    EXPECT_EQ(min, 0);
    EXPECT_EQ(max, 0.75);
    send(curve, "set-spline-mode", 4);
    send(curve, "get-min-max", &min, &max);
    EXPECT_EQ(max, 0);
}

TEST_F(Splines, StayTheSameWhenNodesAreInserted)
{
    make_cubic();
    curve->mark[2] = 1;
    for (double x : {-0.9, 0.3, 1.9}) {
        ASSERT_TRUE(send(curve, "insert-point", x, cubic(x)));
        EXPECT_EQ(curve->last, curve->last_alloc); // it was full, and grew by one
    }
    EXPECT_EQ(curve->mark[3], 1);
    send(curve, "nodes2bezier");
    expect_cubic(curve);
    for (double x : {-2.0, -1.0, 0.3, 2.0, 2.4, double(NAN)})
        EXPECT_FALSE(send(curve, "insert-point", x, 0.0)) << x;
    EXPECT_EQ(curve->last, 7);

    send(curve, "delete-point", 0.3, cubic(0.3), 0.0);
    send(curve, "delete-point", 0.3, cubic(0.3) + 1, 0.5);
    EXPECT_EQ(curve->last, 7);
    send(curve, "delete-point", 0.31, cubic(0.3), 0.1);
    EXPECT_EQ(curve->last, 6);
    send(curve, "nodes2bezier");
    expect_cubic(curve);

    // A node in a linear curve has the slope of its segment.
    send(curve, "set-linear", 0.0, 3.0, 0.0, 1.0, 3, 1);
    send(curve, "set-spline-mode", 4);
    send(curve, "insert-point", 0.5, 2.0);
    EXPECT_EQ(curve->tangent[1], 3);
    send(curve, "nodes2bezier");
    EXPECT_EQ(g_spline1d_eval(curve, 0.25), 1);
    EXPECT_EQ(g_spline1d_eval(curve, 0.75), 2.5);
    EXPECT_EQ(g_spline1d_inv_eval(curve, 2.5), 0.75);
}

TEST_F(Splines, TakeAValue)
{
    send(curve, "set-linear", 0.0, 0.0, 0.0, 1.0, 3, 2);
    EXPECT_FALSE(send(curve, "set-value-for", 0.4, 1.0, 0.1, 0));
    EXPECT_FALSE(send(curve, "set-value-for", 1.2, 1.0, 0.1, 1)); // nothing can be inserted there
    EXPECT_FALSE(send(curve, "set-value-for", 1.7, 1.0, 0.1, 1));
    EXPECT_EQ(g_spline1d_eval(curve, 1), 0);
    EXPECT_TRUE(send(curve, "set-value-for", 0.95, 1.0, 0.1, 0));
    EXPECT_EQ(g_spline1d_eval(curve, 1), 1);
    EXPECT_TRUE(send(curve, "set-value-for", 0.5, 0.65, 0.0, 1));
    EXPECT_EQ(g_spline1d_eval(curve, 0.5), 0.65);
    EXPECT_EQ(curve->flags, SPLINE_CHANGED);
}

TEST_F(Splines, DegenerateNodesDoNoHarm)
{
    double min = 7, max = 7;
    EXPECT_EQ(g_spline1d_eval(curve, 1), 0);
    EXPECT_EQ(g_spline1d_inv_eval(curve, 1), 0);
    EXPECT_FALSE(send(curve, "get-min-max", &min, &max));
    EXPECT_FALSE(send(curve, "insert-point", 0.0, 0.0));
    EXPECT_FALSE(send(curve, "set-value-for", 0.0, 0.0, 0.0, 1));
    EXPECT_TRUE(send(curve, "delete-point", 0.0, 0.0, 1.0));
    EXPECT_TRUE(send(curve, "set-spline-mode", 0));
    EXPECT_EQ(reported([&] { send(curve, "list-alloc", 3); }),
              "spline1d_list_alloc: degree to small");

    curve->degree = 3;
    EXPECT_EQ(reported([&] { send(curve, "list-alloc", 0); }),
              "spline1d_list_alloc: length = 0 ???");
    send(curve, "list-alloc", 1);
    curve->y[0] = 5;
    send(curve, "nodes2bezier");
    send(curve, "delete-point", 0.0, 5.0, 1.0); // the only node
    EXPECT_FALSE(send(curve, "insert-point", 1.0, 1.0));
    for (double x : {-1.0, 0.0, 1.0}) EXPECT_EQ(g_spline1d_eval(curve, x), 5);
    EXPECT_TRUE(send(curve, "get-min-max", &min, &max));
    EXPECT_TRUE(min == 5 && max == 5);

    send(curve, "set-linear", 1.0, 2.0, 3.0, 3.0, 3, -1); // upright
    EXPECT_EQ(g_spline1d_eval(curve, 3), 1);
    const double numbers[] = {0, 0, 1, NAN, -1, INFINITY, 1e308, -1e308};
    send(curve, "list-alloc", 6);
    curve->last = 5;
    for (int i = 0; i < 8 * 8 * 8; i++) {
        for (int k = 0; k < 6; k++) {
            curve->x[k] = numbers[(i + k * (i / 8)) % 8];
            curve->y[k] = numbers[(i / 8 + k * (i / 64)) % 8];
        }
        send(curve, "set-spline-mode", i % 2 * 4);
        send(curve, "get-min-max", &min, &max);
        for (double x : numbers) {
            g_spline1d_eval(curve, x);
            g_spline1d_inv_eval(curve, x);
        }
    }
}

TEST_F(Splines, Copies)
{
    make_cubic();
    curve->mark[1] = 1;
    send(curve, "list-alloc", 9);
    send(curve, "set-spline-mode", 4);
    send(curve, "set-spline-mode", 0);
    SPLINE1D *copy = send(curve, "hardcopy");
    SPLINE1D *other = send(Spline1d, "new-instance", "other");
    EXPECT_EQ(send(other, "assign", other), other);
    EXPECT_EQ(send(curve, "softcopy", other), other);
    EXPECT_TRUE(send(curve, "assign", curve));
    send(curve, "set-linear", 0.0, 0.0, 0.0, 1.0, 3, 1);
    EXPECT_STREQ(copy->name, "curve");
    EXPECT_EQ(copy->flags, 0);
    EXPECT_EQ(copy->last_alloc, 8);
    for (SPLINE1D *s : {copy, other}) {
        EXPECT_EQ(s->mark[1], 1);
        expect_cubic(s);
    }
    send(copy, "delete");
    send(other, "delete");
}

TEST_F(Splines, TextFiles)
{
    send(curve, "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 16);
    ASSERT_TRUE(send(curve, "write", name.c_str()));
    const std::string line = "3 3\n 1 16\n"
                             "0.0000000000 0.0000000000 1.0000000000\n"
                             "1.0000000000 1.0000000000 1.0000000000\n";
    EXPECT_EQ(text(), line + "0\n");

    make_cubic();
    send(curve, "write", name.c_str());
    send(curve, "list-free");
    ASSERT_TRUE(send(curve, "read", name.c_str()));
    EXPECT_EQ(curve->flags, SPLINE_FROM_FILE);
    expect_cubic(curve);

    // What is wrong is refused, and the curve stays.
    const std::string nodes = "0 0 0\n1 1 0\n";
    const char *no_spline = "spline1d_read: this is no spline file";
    const char *impossible = "spline1d_read: impossible degree or number of nodes";
    const char *missing = "spline1d_read: nodes are missing";
    EXPECT_EQ(read(""), no_spline);
    EXPECT_EQ(read("3 3 one 1\n" + nodes), no_spline);
    for (const char *head : {"0 0 1 1\n", "3 3 1 0\n", "3 3 -1 1\n", "3 3 -2 -2\n", "3 2 1 1\n",
                             "3 3 1 2147483647\n", "2000000000 2000000000 1 1\n"})
        EXPECT_EQ(read(head + nodes), impossible) << head;
    EXPECT_EQ(read("3 3 2 2\n" + nodes), missing);
    EXPECT_EQ(read("3 3 700000000 700000000\n" + nodes), missing);
    EXPECT_EQ(read("3 3 2 2\n0 0 0\n1 0 0\n0.5 0 0\n"),
              "spline1d_read: the nodes are out of order");
    expect_cubic(curve);
    EXPECT_EQ(read("3 3 1 700000000\n" + nodes), ""); // nobody asks for so much room
    EXPECT_EQ(curve->last_alloc, 1);

    EXPECT_EQ(read(line), ""); // without a mode: cubic
    EXPECT_EQ(curve->flags, SPLINE_FROM_FILE);
    EXPECT_EQ(read(line + "4"), "");
    EXPECT_EQ(curve->flags, SPLINE_FROM_FILE | SPLINE_LINEAR);
    EXPECT_EQ(printed(1, [&] { EXPECT_FALSE(send(curve, "read", "/no/file")); }),
              "can't open inputfile: /no/file.sp\n");
    EXPECT_EQ(printed(1, [&] { EXPECT_FALSE(send(curve, "write", "/no/file")); }),
              "spline1d_write: can't open output file: /no/file.sp\n");
}

TEST_F(Splines, ObjectFiles)
{
    auto read = [&](SPLINE1D *s) {
        XDR *file = g_xdr_open_file(path.c_str(), omRead);
        if (file) g_xdr_instance_of(file, &s, Spline1d);
        if (file) g_xdr_close_file(file);
        return s;
    };
    EXPECT_TRUE(test::write_object(path, curve));
    SPLINE1D *other = read(nullptr);
    ASSERT_NE(other, nullptr);
    EXPECT_EQ(other->x, nullptr);

    make_cubic();
    send(curve, "list-alloc", 9);
    curve->mark[3] = 1;
    EXPECT_TRUE(test::write_object(path, curve));
    EXPECT_EQ(read(other), other);
    EXPECT_EQ(other->last_alloc, 8);
    EXPECT_EQ(other->mark[3], 1);
    EXPECT_EQ(other->flags, curve->flags);
    expect_cubic(other);

    send(other, "delete");

    // Wherever the file is damaged, what comes out can be used.
    const std::string whole = text();
    for (size_t i = 0; i < whole.size(); i += 5) {
        std::string damaged = whole;
        damaged[i] = char(damaged[i] ^ (i % 2 ? 0x81 : 0x7F));
        std::ofstream(path) << damaged;
        printed(2, [&] { printed(1, [&] { other = read(nullptr); }); });
        if (!other) continue;
        for (double x = -1; x < 2; x += 0.25) g_spline1d_eval(other, x);
        send(other, "delete");
    }
}
