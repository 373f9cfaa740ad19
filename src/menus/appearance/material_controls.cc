// Controls that the page "surf" and the layer for a scene's material both have.
#include "menus/appearance/material_controls.hh"

#include "manager/standard.hh"

void zl::add_material_file_buttons(GROUP *group, void *target, const char *load, const char *save,
                                   double width)
{
    BUTTON *read = send(XList_Button, "new-for-filelist", load, target, "read pr", "get-files",
                        "*.pr", FILELIST_READ);
    BUTTON *write = send(XList_Button, "new-for-filelist", save, target, "write pr", "get-files",
                         "*.pr", FILELIST_WRITE);
    if (!read || !write) return;
    send(write, "share-path", read);
    for (BUTTON *button : {read, write}) {
        send(button, "set-pref-size", width, 1.0);
        send(button, "set-redraw-flag", 0);
        send(group, "add-inter", button);
    }
}

BUTTON *zl::new_layer_button(const char *name, const char *method, double width)
{
    return new_item(Button, I_Name, name, I_Self, I_Method, method, I_Size, width, 1, I_Redraw, 0,
                    I_AddAction, "add-layers", "remove-layers", I_End);
}

LAYER *zl::new_settings_layer(const char *name, double height, void *target, const char *method)
{
    LAYER *layer = new_item(Layer, I_Name, name, I_Size, 12, height, I_Pos, MENU_AUTO_POSITION,
                            MENU_AUTO_POSITION, I_End);
    if (!layer) return nullptr;
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Instance, target ? target : layer, I_Method, method,
                  I_Size, 3, 1, I_FillMode, mfSouthEast, I_Redraw, 0, I_End));
    return layer;
}

void zl::add_color_selector(LAYER *layer, const char *name, double *color, void *target,
                            const char *method)
{
    send(layer, "add-inter",
         new_item(Color_Sel, I_Name, name, I_Var, color, I_Size, MENU_MAX_SIZE, MENU_MAX_SIZE,
                  I_Instance, target, I_Method, method, I_End));
}

void zl::open_layer(LAYER *layer, BUTTON *button)
{
    if (standard_manager) send(standard_manager, "add-layer", layer);
    send(layer, "update");
    send(button, "layer-list-add", layer);
}

BAR1D *zl::new_shininess_slider(double *shininess)
{
    return new_item(Slider, I_Name, "shinyness", I_Var, shininess, dfDouble, I_MinMax, 0, 60,
                    I_Scale, 60, I_Offset, 0, I_SizeX, MENU_MAX_SIZE, I_FillMode, mfNorthWest,
                    I_End);
}

BAR1D *zl::new_opacity_slider(double *opacity)
{
    return new_item(Slider, I_Name, "opacity", I_Var, opacity, dfDouble, I_SizeX, MENU_MAX_SIZE,
                    I_FillMode, mfNorthWest, I_End);
}

BAR1D *zl::new_point_size_ruler(double *size, double width)
{
    return new_item(Ruler, I_Name, "point-size", I_Label, "point size", I_Var, size, dfDouble,
                    I_MinMax, 0.5, 20, I_Scale, 5, I_Offset, 0, I_SizeX, width, I_FillMode,
                    mfNorthWest, I_HelpText, "Size of points in pixels", I_End);
}
