// Imgfile, the base of all writers of images: the list of the formats, the names of the files, and
// files of bare pixels.
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "projects/tools/images/images.hh"
#include "zolpa/widgets/choices.h"

using namespace zl;

ZL_CLASS(Imgfile, Root, IMGFILE);

IMGFILE_STATE g_imgfile_state = {nullptr, nullptr, -1};

namespace
{

std::vector<CLASS *> imgfile_classes;
CLASS *std_imgfile_class;
char *std_imgfile_filename;

bool exists(const std::string &name)
{
    struct stat status;
    return lstat(name.c_str(), &status) == 0;
}

bool open_next_file(IMGFILE *writer)
{
    if (!send(writer, "new-filename")) return false;
    writer->file = fopen(writer->file_name, "wxe");
    return writer->file || error("Can't open file");
}

// Half an image is of no use to anybody.
bool close_file(IMGFILE *writer)
{
    if (!writer->file) return true;
    const bool was_sound = !ferror(writer->file);
    if (fclose(std::exchange(writer->file, nullptr)) == 0 && was_sound) return true;
    if (writer->file_per_image) unlink(writer->file_name);
    return error(Report("imgfile: can't write %s", writer->file_name));
}

void grow_panel(GROUP *panel, double height)
{
    send(panel, "set-pref-size", panel->pref_size[0], panel->pref_size[1] + height);
}

void lay_out_around(GROUP *panel)
{
    if (GROUP *page = send(panel, "get-group")) {
        send(page, "calc-inter");
        send(page, "set-refresh", 1);
    }
}

} // namespace

// ---- the formats

/// A new format, which the user is offered under this name.
extern "C" void *imgfile_new_class(const char *name, int instance_size)
{
    ZL_RECEIVER(CLASS, on_class);
    CLASS *isa = send(self, "^new-class", name, instance_size);
    if (!isa) return self.done(nullptr);
    BUTTON_LABEL label = {int(imgfile_classes.size()), isa->name};
    imgfile_classes.push_back(isa);
    if (g_imgfile_state.selector) send(g_imgfile_state.selector, "add-label", &label);
    return self.done(isa);
}
ZL_METHOD(Imgfile, "new-class", imgfile_new_class, 0);

/// The class of the format that the user has chosen; at first the one made first.
extern "C" void *imgfile_get_std_class()
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(std_imgfile_class ? Reply(std_imgfile_class)
                                       : send(self, "switch-std-class", 0));
}
ZL_PROJECT_METHOD("images", Imgfile, "get-std-class", imgfile_get_std_class, 0);

/// Chooses a format: 0 is SGI RGB, 1 Targa, 2 PPM. Answers its class.
extern "C" void *imgfile_switch_std_class(int index)
{
    ZL_RECEIVER(CLASS, on_class);
    if (size_t(index) >= imgfile_classes.size()) return self.done(nullptr);
    GROUP *panel = g_imgfile_state.panel;
    if (panel && std_imgfile_class) send(std_imgfile_class, "end-configure", panel);
    std_imgfile_class = imgfile_classes[index];
    if (panel) send(std_imgfile_class, "start-configure", panel);
    if (g_imgfile_state.selector) send(g_imgfile_state.selector, "set-value", index);
    return self.done(std_imgfile_class);
}
ZL_PROJECT_METHOD("images", Imgfile, "switch-std-class", imgfile_switch_std_class, 0);

/// Chooses the next format, and shows its name on the button.
extern "C" void *button_switch_imgfile_class()
{
    ZL_RECEIVER(INSTANCE);
    const size_t next =
        std::ranges::find(imgfile_classes, std_imgfile_class) - imgfile_classes.begin() + 1;
    const CLASS *isa =
        send(Imgfile, "switch-std-class", next < imgfile_classes.size() ? int(next) : 0);
    send(self, "set-label", isa ? isa->name : "none");
    return self.done();
}
ZL_PROJECT_METHOD("images", Button, "switch-imgfile-class", button_switch_imgfile_class, 0);

std::vector<CLASS *> zl::images::formats()
{
    return imgfile_classes;
}

/// What the names of saved images begin with.
extern "C" void *imgfile_set_std_filename(const char *prefix)
{
    ZL_RECEIVER(INSTANCE, on_both);
    std_imgfile_filename = g_strchange(std_imgfile_filename, prefix);
    images::show_prefix(std_imgfile_filename);
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile, "set-std-filename", imgfile_set_std_filename, 0);

/// Stores a copy of what the names of saved images begin with, in the place of the text that is
/// there, or of NULL.
extern "C" void *imgfile_get_std_filename(char **prefix)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (!prefix) return self.fail("imgfile_get_std_filename: NULL argument");
    *prefix = g_strchange(*prefix, std_imgfile_filename);
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile, "get-std-filename", imgfile_get_std_filename, 0);

/// Replaces the caller's wish by the pixel type that the user has chosen, if he has.
extern "C" void *imgfile_select_pixel_type(int *type)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (!type) return self.fail("imgfile_select_pixel_type: NULL argument");
    if (g_imgfile_state.pixel_type != -1) *type = g_imgfile_state.pixel_type;
    if (*type != 2) *type = 1;
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile, "select-pixel-type", imgfile_select_pixel_type, 0);

/// Stores the order in which the format wants its pixels: IMGFILE_TOP_FIRST and so on.
extern "C" void *imgfile_get_direction(int *direction)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (direction) *direction = 0;
    return self.done_if(direction);
}
ZL_PROJECT_METHOD("images", Imgfile, "get-direction", imgfile_get_direction, 0);

// ---- the options of a format

/// A format puts its options into the panel, with "add-config-item".
extern "C" void *imgfile_start_configure(GROUP *)
{
    Self<CLASS> self(on_class);
    return self ? self.done() : self.refuse();
}
ZL_PROJECT_METHOD("images", Imgfile, "start-configure", imgfile_start_configure, 0);

/// A format takes its options out of the panel, with "rem-config-item".
extern "C" void *imgfile_end_configure(GROUP *)
{
    Self<CLASS> self(on_class);
    return self ? self.done() : self.refuse();
}
ZL_PROJECT_METHOD("images", Imgfile, "end-configure", imgfile_end_configure, 0);

/// Puts an item of a format into the panel, which grows. The item still belongs to the format.
extern "C" void *imgfile_add_config_item(GROUP *panel, ITEM *item)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!panel || !item || item->group) return self.done(nullptr);
    grow_panel(panel, item->pref_size[1]);
    lay_out_around(panel);
    send(panel, "add-inter", item);
    lay_out_around(panel);
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile, "add-config-item", imgfile_add_config_item, 0);

/// Takes an item of a format out of the panel, which shrinks.
extern "C" void *imgfile_rem_config_item(GROUP *panel, ITEM *item)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!panel || !item || !item->group) return self.done(nullptr);
    grow_panel(panel, -item->pref_size[1]);
    send(panel, "remove-inter", item);
    lay_out_around(panel);
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile, "rem-config-item", imgfile_rem_config_item, 0);

// ---- a writer

/// A writer, which the caller deletes. "open" comes next.
extern "C" void *imgfile_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    IMGFILE *writer = send(self, "^new-instance", name);
    if (writer) writer->file_per_image = 1;
    return self.done(writer);
}
ZL_METHOD(Imgfile, "new-instance", imgfile_new_instance, 0);

extern "C" void *imgfile_free()
{
    ZL_RECEIVER(IMGFILE);
    close_file(self);
    g_strfree(self->prefix);
    g_strfree(self->file_name);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Imgfile, "free", imgfile_free, 0);

/// Prepares for images of one size, whose files' names begin with the prefix.
extern "C" void *imgfile_open(const char *prefix, int pixel_type, int width, int height)
{
    ZL_RECEIVER(IMGFILE);
    if (pixel_type != 1 && pixel_type != 2) {
        fprintf(stderr, "imgfile_open: unknown type %d\n", pixel_type);
        return self.done(nullptr);
    }
    if (!prefix || width < 1 || height < 1) return self.fail("imgfile_open: no name or no size");
    close_file(self);
    self->prefix = g_strchange(self->prefix, prefix);
    self->extension = ".bil";
    self->counter = 0;
    self->pixel_type = self->bytes_per_channel = pixel_type;
    self->bytes_per_pixel = 4 * pixel_type;
    self->width = width;
    self->height = height;
    return self.done_if(self->file_per_image || open_next_file(self));
}
ZL_PROJECT_METHOD("images", Imgfile, "open", imgfile_open, 0);

/// Chooses the first name that no file has: prefix.ext, prefix.0001.ext and so on. With
/// ZOLPA_IMAGE_SYMLINK set, the first also gets a link prefix.0000.ext.
extern "C" void *imgfile_new_filename()
{
    ZL_RECEIVER(IMGFILE);
    if (!self->prefix) return self.fail("imgfile_new_filename: not open");
    const char *prefix = self->prefix, *extension = self->extension;
    auto numbered = [=](int number) { return format("%s.%04d%s", prefix, number, extension); };
    std::string name = format("%s%s", prefix, extension);
    const bool is_first = !exists(name);
    while (exists(name)) name = numbered(++self->counter);
    fprintf(stderr, "Opening %s for w.\n", name.c_str());
    self->file_name = g_strchange(self->file_name, name.c_str());
    if (is_first) self->counter = 0;
    if (is_first && getenv("ZOLPA_IMAGE_SYMLINK") &&
        symlink(name.substr(name.rfind('/') + 1).c_str(), numbered(0).c_str()) != 0)
        perror(numbered(0).c_str());
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile, "new-filename", imgfile_new_filename, 0);

/// Stores a copy of the name chosen last in the place of the text that is there, or of NULL.
extern "C" void *imgfile_query_filename(char **name)
{
    ZL_RECEIVER(IMGFILE);
    if (name) *name = g_strchange(*name, self->file_name);
    return self.done_if(name);
}
ZL_PROJECT_METHOD("images", Imgfile, "query-filename", imgfile_query_filename, 0);

/// Begins the next image.
extern "C" void *imgfile_start_image()
{
    ZL_RECEIVER(IMGFILE);
    if (!self->file_per_image) return self.done_if(self->file);
    if (self->file) return self.fail("File still open");
    return self.done_if(open_next_file(self));
}
ZL_PROJECT_METHOD("images", Imgfile, "start-image", imgfile_start_image, 0);

/// Writes a number of pixels: whole rows, in the order of "get-direction".
extern "C" void *imgfile_put_data(const void *pixels, int count)
{
    ZL_RECEIVER(IMGFILE);
    return self.done_if(self->file && pixels && count >= 0 &&
                        fwrite(pixels, self->bytes_per_pixel, count, self->file) == size_t(count));
}
ZL_PROJECT_METHOD("images", Imgfile, "put-data", imgfile_put_data, 0);

/// Ends an image. When any of it could not be written, its file is removed.
extern "C" void *imgfile_end_image()
{
    ZL_RECEIVER(IMGFILE);
    return self.done_if(!self->file_per_image || close_file(self));
}
ZL_PROJECT_METHOD("images", Imgfile, "end-image", imgfile_end_image, 0);

/// Undoes "open".
extern "C" void *imgfile_close()
{
    ZL_RECEIVER(IMGFILE);
    g_strfree(std::exchange(self->prefix, nullptr));
    return self.done_if(close_file(self));
}
ZL_PROJECT_METHOD("images", Imgfile, "close", imgfile_close, 0);
