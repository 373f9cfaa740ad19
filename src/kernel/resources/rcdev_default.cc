// The built-in resource text: the hot keys of the control window. The user's files come behind it
// and override it.
#include "kernel/resources/rcdev.hh"

const char zl::default_resources[] = R"(
Manager = {
    hotkey = { key = "A-x"; click = "/main/top-row/exit"; }
    hotkey = { key = "C-P"; item_send = "print-item-path"; }
    hotkey = { key = "F1"; item_send = "show-help-text"; }
    hotkey = { key = " "; send = "draw-once"; }
    hotkey = { key = "C-z"; send = "draw-once"; }
    hotkey = { key = "l"; click = "/main/top-row/light"; }
    hotkey = { key = "s"; click = "/main/top-row/surf"; }
    hotkey = { key = "t"; click = "/main/top-row/trans"; }
    hotkey = { key = "m"; click = "/main/top-row/manag"; }
    hotkey = { key = "o"; click = "/main/top-row/opts"; }
    hotkey = { key = "0"; click = "/main/top-row/opts", "/main/opts/opt-row/opt-0"; }
    hotkey = { key = "1"; click = "/main/top-row/opts", "/main/opts/opt-row/opt-1"; }
    hotkey = { key = "2"; click = "/main/top-row/opts", "/main/opts/opt-row/opt-2"; }
    hotkey = { key = "3"; click = "/main/top-row/opts", "/main/opts/opt-row/opt-3"; }
    hotkey = { key = "4"; click = "/main/top-row/opts", "/main/opts/opt-row/opt-4"; }
    hotkey = { key = "5"; click = "/main/top-row/opts", "/main/opts/opt-row/opt-5"; }
    hotkey = { key = "D"; click = "/main/opts/opt-0/disp"; }
    hotkey = { key = "d"; click = "/main/manag/misc/send-method"; }
    hotkey = { key = "+"; click = "/main/manag/animation/main-time/>"; }
    hotkey = { key = "-"; click = "/main/manag/animation/main-time/<"; }
    hotkey = { key = "w"; send = "fit2window", "draw-once"; }
    hotkey = { key = "c"; send = "pick-center", "draw-once"; }
    hotkey = { key = "r"; click = "/main/trans/object/mode/reset"; send = "draw-once"; }
    hotkey = {
        key = "R";
        click = "/main/trans/object/mode/reset";
        send = "fit2window", "draw-once";
    }
    hotkey = {
        key = "H";
        click = "/main/manag/misc/add-project";
        typein = "house";
        pressReturn;
    }
    hotkey = {
        key = "C-g";
        click = "/main/manag/misc/switches";
        click = "/switches/grid-patch/grid mode";
        click = "/switches/dismiss";
    }
    hotkey = {
        key = "C-p";
        click = "/main/manag/misc/switches";
        click = "/switches/grid-patch/patch mode";
        click = "/switches/dismiss";
    }
    hotkey = {
        key = "C-t";
        click = "/main/manag/misc/switches";
        click = "/switches/grid-patch/texture mode";
        click = "/switches/dismiss";
    }
    hotkey = {
        key = "C-b";
        click = "/main/manag/misc/switches";
        click = "/switches/doublebuffer";
        click = "/switches/dismiss";
    }
    hotkey = {
        key = "C-e";
        click = "/main/manag/misc/switches";
        click = "/switches/expert";
        click = "/switches/dismiss";
    }
    hotkey = {
        key = "C-s";
        click = "/main/manag/local/I";
        click = "/main/manag/local/time/E";
        click = "/time/Use";
        click = "/time/Done";
    }
    hotkey = {
        key = "A-z";
        click = "/main/manag/local/I";
        click = "/main/manag/local/time/E";
        click = "/time/Use";
        click = "/time/Done";
        click = "/main/manag/animation/main-time/input";
        typein = "1";
        pressReturn;
    }
    ask_on_exit;
}
)";
