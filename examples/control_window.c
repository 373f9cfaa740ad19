/* Draws into the control window under two clip rectangles and prints what the user does there,
 * until he types "q". */
#include <stdio.h>

#include <zolpa.h>

static void draw(CONTROLDEVICE *device)
{
    device->clear();
    GRECT_LIST *clip = grect_list_append(NULL, grect_alloc(1, 1, 5, 9));
    clip = grect_list_append(clip, grect_alloc(6, 3, 11, 7));
    device->set_clip_rects(clip);
    grect_list_free(clip);
    device->set_color(RED_COLOR);
    device->rectangle(0, 2, 12, 4);
    device->set_color(YELLOW_COLOR);
    device->circle(5.5, 6, 2);
    device->draw_string(2, 3, "Two rectangles cut this text.");
    device->set_clip_rects(NULL);
    device->draw_string(1, 12, "Press Insert to paste, q to end.");
    device->update();
}

int main(void)
{
    CONTROLDEVICE *device = ZOLPA(ControlDevice, "get-stddev")();
    if (!device) return 1;
    CTL_EVENT event;
    while (device->handle_events(&event, 1)) {
        if (event.type == EV_CHAR && event.code == 'q') break;
        if (event.type == EV_HELD) continue;
        printf("type %d, code %d, state %d, at %.2f %.2f, way %.2f %.2f, window %d\n", event.type,
               event.code, event.state, event.x, event.y, event.dx, event.dy, event.window);
        fflush(stdout);
        grect_list_free(event.rects);
        if (event.type & (EV_REFRESH | EV_RESIZE)) draw(device);
    }
    return 0;
}
