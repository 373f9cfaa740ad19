// The standard operations of text devices. Whichever device's slot they are called through, they
// work on the file of the standard text device.
#include <climits>
#include <cstdint>
#include <cstring>

#include "zolpa/kernel/textdev.h"

namespace
{

bool write_raw(const void *data, size_t length)
{
    FILE *file = the_standard_fp();
    return file && fwrite(data, 1, length, file) == length;
}

bool read_raw(void *buffer, size_t length)
{
    FILE *file = the_standard_fp();
    return file && fread(buffer, 1, length, file) == length;
}

template <class Stored> bool write_value(Stored value)
{
    return write_raw(&value, sizeof value);
}

// A short read leaves the variable as it was.
template <class Stored, class Value> bool read_value(Value *variable)
{
    Stored value;
    if (!variable || !read_raw(&value, sizeof value)) return false;
    *variable = value;
    return true;
}

} // namespace

int return_error()
{
    return 0;
}

int txt_seek(long offset, int whence)
{
    FILE *file = the_standard_fp();
    return file && fseek(file, offset, whence) == 0;
}

int txt_tell(int *position)
{
    FILE *file = the_standard_fp();
    long offset = file ? ftell(file) : -1;
    if (offset < 0 || offset > INT_MAX) return 0;
    *position = static_cast<int>(offset);
    return 1;
}

int txt_write_char(int character)
{
    return write_value(static_cast<char>(character));
}
int txt_write_bytes(long length, const void *data)
{
    return length >= 0 && write_raw(data, length);
}
int txt_write_string(const char *text)
{
    return text && write_raw(text, strlen(text) + 1);
}
int txt_write_short(int value)
{
    return write_value(static_cast<int16_t>(value));
}
int txt_write_int(int value)
{
    return write_value(value);
}
// A value that 4 bytes cannot hold is refused: it would be read back as another one.
int txt_write_long(long value)
{
    return value == static_cast<int32_t>(value) && write_value(static_cast<int32_t>(value));
}
int txt_write_float(double value)
{
    return write_value(static_cast<float>(value));
}
int txt_write_double(double value)
{
    return write_value(value);
}

int txt_read_char(char *character)
{
    return read_value<char>(character);
}
int txt_read_bytes(long length, void *buffer)
{
    return length >= 0 && read_raw(buffer, length);
}
int txt_read_short(short *value)
{
    return read_value<int16_t>(value);
}
int txt_read_int(int *value)
{
    return read_value<int32_t>(value);
}
int txt_read_long(long *value)
{
    return read_value<int32_t>(value);
}
int txt_read_float(float *value)
{
    return read_value<float>(value);
}
int txt_read_double(double *value)
{
    return read_value<double>(value);
}

// A string too long for the buffer is read to its end, so that the next value can still be found.
int txt_read_string(char *buffer)
{
    FILE *file = the_standard_fp();
    int length = 0, c = EOF;
    while (file && (c = getc(file)) != EOF && c != '\0') {
        if (length < TEXTDEVICE_STRING_SIZE - 1) buffer[length] = static_cast<char>(c);
        length++;
    }
    bool fits = length < TEXTDEVICE_STRING_SIZE;
    buffer[fits ? length : TEXTDEVICE_STRING_SIZE - 1] = '\0';
    return c == '\0' && fits;
}
