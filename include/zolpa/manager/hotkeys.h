/* Hot keys run macros. Users define them in their resource files,
 *
 *     Manager = { hotkey = { key = "F2"; click = "/main/top-row/trans"; send = "fit2window"; } }
 *
 * and programs with the manager's "add-hotkey" and "add-hot-action", or run one with "send-macro".
 */
#ifndef ZOLPA_MANAGER_HOTKEYS_H
#define ZOLPA_MANAGER_HOTKEYS_H

#include "zolpa/manager/manager.h"

ZL_BEGIN_C

/* The actions of a macro, with what they take. Times are in milliseconds. */
enum {
    G_HOT_SEND_METHOD,     /* text: sent with the ending "-send" to the current object */
    G_HOT_MOUSE_CLICK,     /* text: the path of an item; value: EV_PRESS, EV_RELEASE or both */
    G_HOT_PLAY_EVENTS,     /* text: records of the event log */
    G_HOT_PLAY_EVENT_FILE, /* text: a file of such records */
    G_HOT_ENTER_CHARS,     /* text */
    G_HOT_ENTER_CTL_KEY,   /* value: KEY_RETURN ...; count */
    G_HOT_SET_KEY_STATE,   /* value: the modifier keys of the events that follow */
    G_HOT_ITEM_METHOD,     /* text: sent with the ending "-send" to the item under the pointer */
    G_HOT_SET_MOUSE_STATE, /* value: the mouse buttons of the clicks that follow */
    G_HOT_COMMAND_DELAY,   /* value: the time after each click, text or key */
    G_HOT_CHAR_DELAY,      /* value: the time after each character */
    G_HOT_CLICK_DELAY,     /* value: the time between press and release */
    G_HOT_MOUSE_DELAY,     /* value: the pointer goes to items by this fraction of the way a step */
    G_HOT_REPLAY_DELAY,    /* value: the time between recorded events; 0: as recorded */
    G_HOT_REPLAY_SCALE,    /* value: a factor for those times, in thousandths */
    G_HOT_NO_ABORT,        /* value: whether the macro goes on after a failure */
    G_HOT_PAUSE,           /* value: before so many actions the user is asked whether to go on */
    G_HOT_MSGBOX,          /* text */
    G_HOT_MSGBOX_BUTTONS,  /* value: mbfOk ... */
    G_HOT_INFOBOX,         /* text */
    G_HOT_BOX_TITLE        /* text */
};

/* A method for the class Manager, should a client want to add it: prints all hot keys. */
void *manager_print_hotkeys_send(void);

/* Takes the next recorded event when its time has come; 0 when there is none. `*idle` tells that it
 * stands for a moment in which nothing happened. */
int get_playlist_event(MANAGER *manager, CTL_EVENT *event, int *idle);

/* Puts an event before (where = -1) or behind (1) the recorded ones that wait. */
void g_add_playlist_event(MANAGER *manager, const CTL_EVENT *event, int where);

ZL_END_C
#endif
