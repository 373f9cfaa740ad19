// STAND-IN until the rulers stand.
#include "colorbar/core/marks.hh"
#include "colorbar/core/bar.hh"

using namespace zl;

bool Marks::has(int) const
{
    return editor;
}
std::vector<int> Marks::all() const
{
    return {};
}
int Marks::active() const
{
    return no_mark;
}
double Marks::value(int) const
{
    return 0;
}
const char *Marks::name(int) const
{
    return nullptr;
}
int Marks::add(double, const char *) const
{
    return no_mark;
}
void Marks::move(int, double) const {}
void Marks::remove(int) const {}
void zl::release_editor(COLORBAR *) {}
void zl::update_editor(COLORBAR *) {}
