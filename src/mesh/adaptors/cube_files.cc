// The files of data on a structured grid. As text or as raw numbers, they hold: a double that means
// nothing; 1; the values for each point; the number of parts; for each part its first component and
// its name; the three sizes. Then the text has coordinates and values point by point, and the
// binary form all coordinates before all values.
#include <climits>

#include "kernel/files/replace_file.hh"
#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "mesh/adaptors/cubes.hh"
#include "mesh/adaptors/keep_with.hh"

using namespace zl;
using namespace zl::cubes;

namespace
{

constexpr int name_size = 100;

// Arrays grow with what has been read, so that a wrong count cannot ask for more than the file
// holds.
class Reader
{
public:
    Reader(FILE *file, bool is_text) : file(file), is_text(is_text) {}

    // Reports what is wrong.
    bool read(Grid &grid, std::vector<double> &values)
    {
        double reserved;
        int has_geometry = 0;
        if (get(reserved) && get(has_geometry) && has_geometry != 1)
            return printf("ERROR : no geometry in file\n"), false;
        if (!has_geometry || !read_parts(grid) || !read_sizes(grid) || !read_points(grid, values))
            return error("cube_read_geom: damaged file");
        return true;
    }

private:
    template <class Number> bool get(Number &number)
    {
        if (!is_text) return fread(&number, sizeof number, 1, file) == 1;
        return fscanf(file, std::is_same_v<Number, int> ? "%10d" : "%lf", &number) == 1;
    }

    bool get(std::string &name)
    {
        char text[name_size] = "";
        if (is_text ? fscanf(file, "%99s%*[^ \t\r\n]", text) != 1
                    : fread(text, name_size, 1, file) != 1)
            return false;
        name.assign(text, strnlen(text, name_size - 1));
        return true;
    }

    bool append(std::vector<double> &numbers, long count)
    {
        for (; count > 0; count--)
            if (!get(numbers.emplace_back())) return false;
        return true;
    }

    bool read_parts(Grid &grid)
    {
        int count = 0;
        if (!get(grid.gdim) || !get(count) || count < 1) return false;
        for (int least = 0; count > 0; count--) {
            Part &part = grid.parts.emplace_back();
            if (!get(part.first) || !get(part.name) || part.first < least ||
                part.first >= grid.gdim)
                return false;
            least = part.first + 1;
        }
        return true;
    }

    bool read_sizes(Grid &grid)
    {
        double points = 1;
        for (int &size : grid.size) {
            if (!get(size) || size < 1) return false;
            points *= size;
        }
        printf("%d %d %d\n", grid.size[0], grid.size[1], grid.size[2]);
        return points <= INT_MAX;
    }

    bool read_points(Grid &grid, std::vector<double> &values)
    {
        const long together = is_text ? 1 : grid.points();
        for (long done = 0; done < grid.points(); done += together)
            if (!append(grid.coordinates, 3 * together) || !append(values, grid.gdim * together))
                return false;
        return true;
    }

    FILE *file;
    bool is_text;
    DecimalPoint decimal_point;
};

void *read_mesh(const char *name, const char *path, bool is_text)
{
    Self<CLASS> self(on_class);
    if (!self)
        return self.fail(is_text ? "brenna-aread : can't manage instances"
                                 : "read binary : can't manage instances");
    FILE *file = path ? fopen(path, "r") : nullptr;
    if (!file)
        return self.fail(is_text ? "cube_read_geom: can not open input files"
                                 : "read-binary-fdiff : can not open geom file");
    Grid grid = {};
    std::vector<double> values;
    const bool is_read = Reader(file, is_text).read(grid, values);
    fclose(file);
    if (!is_read || !use_grid(std::move(grid))) return self.done(nullptr);
    MESH3D *mesh = send(self, "build-fdiff", name, values.data());
    if (!mesh) return self.fail("cannot create fdiff instance");
    keep_with(mesh, std::move(values));
    return self.done(mesh);
}

void write_binary(FILE *file, const Grid &grid, const void *values)
{
    auto put = [file](const auto &number) { fwrite(&number, sizeof number, 1, file); };
    put(0.0);
    put(1);
    put(grid.gdim);
    put(int(grid.parts.size()));
    for (const Part &part : grid.parts) {
        char name[name_size] = "";
        part.name.copy(name, name_size - 1);
        put(part.first);
        put(name);
    }
    put(grid.size);
    fwrite(grid.coordinates.data(), sizeof(double), grid.coordinates.size(), file);
    fwrite(values, sizeof(double), grid.points() * grid.gdim, file);
}

} // namespace

/// Returns a new mesh of that name with the cells and functions of a text file, or NULL after a
/// report. All files of a process must have the same sizes. At first every tenth grid line is
/// shown; the slider "data resolution" changes that.
extern "C" void *mesh3d_read_ascii_fdiff(const char *name, const char *path)
{
    return read_mesh(name, path, true);
}
ZL_METHOD(Mesh3d, "read-ascii-fdiff", mesh3d_read_ascii_fdiff, 0);

/// Like "read-ascii-fdiff", for a binary file.
extern "C" void *mesh3d_read_binary_fdiff(const char *name, const char *path)
{
    return read_mesh(name, path, false);
}
ZL_METHOD(Mesh3d, "read-binary-fdiff", mesh3d_read_binary_fdiff, 0);

/// Writes a mesh of "read-ascii-fdiff" or "read-binary-fdiff" as a binary file, at its full
/// resolution.
extern "C" void *mesh3d_write_binary_fdiff(const char *path)
{
    Self<MESH3D> self(on_instance);
    if (!self) return self.fail("write binary : can't manage instances");
    const Grid *grid = grid_of(self);
    if (!grid || !path) return self.fail("can not open binary file");
    ReplacedFile file(path);
    if (file) write_binary(file, *grid, self->user_data);
    return file && file.finish() ? self.done() : self.fail("can not open binary file");
}
ZL_METHOD(Mesh3d, "write-binary-fdiff", mesh3d_write_binary_fdiff, METHOD_UPDATES);
