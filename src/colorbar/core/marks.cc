// The marks on a MultiEditor, changed on behalf of their owner.
#include "colorbar/core/marks.hh"

#include "colorbar/core/items.hh"
#include "widgets/multi/multi.hh"

using namespace zl;

namespace
{

// The editor sends its owner nothing while one of these lives.
class Silence
{
public:
    explicit Silence(MULTIEDITOR *editor)
        : editor(editor), method(std::exchange(editor->method, nullptr))
    {
    }
    ~Silence() { editor->method = method; }
    Silence(const Silence &) = delete;
    Silence &operator=(const Silence &) = delete;

private:
    MULTIEDITOR *editor;
    char *method;
};

template <class... Arguments>
void send_silently(MULTIEDITOR *editor, Name method, const Arguments &...arguments)
{
    if (!editor) return;
    const Silence silence(editor);
    send(editor, method, arguments...);
}

const MR_DESCR *variable(const MULTIEDITOR *editor, int id)
{
    return editor ? variable_of(reinterpret_cast<const MULTIRULER *>(editor), id) : nullptr;
}

} // namespace

MULTIEDITOR *Marks::new_editor(const char *name, void *owner, const char *method)
{
    static const ME_CONSTRUCTOR doubles = {nullptr,         dfDouble, MRV_USUAL, g_eval_ident_fn,
                                           g_eval_ident_fn, nullptr,  nullptr};
    const WithoutWindow quiet;
    MULTIEDITOR *editor = send(MultiEditor, "new-instance", name);
    send(editor, "set-constructor", &doubles);
    send(editor, "set-instance", owner);
    send(editor, "set-method", method);
    send(editor, "set-pref-size", MENU_MAX_SIZE, 4.0);
    send(editor, "set-fill-mode", mfNorthWest);
    return editor;
}

bool Marks::has(int id) const
{
    return variable(editor, id);
}

std::vector<int> Marks::all() const
{
    std::vector<int> ids;
    if (editor)
        for (const MR_DESCR *known : objects_of<MR_DESCR>(editor->family)) ids.push_back(known->id);
    return ids;
}

int Marks::active() const
{
    return editor && editor->active_variable ? editor->active_variable->id : no_mark;
}

double Marks::value(int id) const
{
    return has(id) ? g_vhdl_get_double(variable(editor, id)->vhdl) : 0;
}

const char *Marks::name(int id) const
{
    return has(id) ? variable(editor, id)->name : nullptr;
}

int Marks::add(double value, const char *name) const
{
    int id = no_mark;
    send_silently(editor, "create-variable", &id);
    move(id, value);
    rename(id, name);
    return id;
}

void Marks::move(int id, double value) const
{
    send_silently(editor, "force-variable-value", id, value);
}

void Marks::rename(int id, const char *name) const
{
    send_silently(editor, "set-variable-name", id, name);
}

void Marks::remove(int id) const
{
    send_silently(editor, "delete-variable", id);
}
