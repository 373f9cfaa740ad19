// The beginning of a PostScript file: options that the user can change there with a text editor,
// and the procedures that draw the lines of the file (ps_draw.cc).
#include "devices/postscript/latin_fonts.hh"
#include "devices/postscript/ps.hh"
#include "kernel/system/text.hh"

using namespace zl;
using namespace zl::ps;

namespace
{

// ---- options

struct Option {
    const char *comment;
    std::string value; // a heading has none
    const char *name;
    bool is_there = true;
};

void write_options(const PS_INFO &info, FILE *file)
{
    const bool cued = info.depthcue.type;
    const Option options[] = {
        {"****** Numerical options: *******************************", "", nullptr},
        {" edge-gray", "0", "edgegray"},
        {" halftone-frequency-factor", "1", "halftonefreq"},
        {" linewidth", format("%g", std::isfinite(info.linewidth) ? info.linewidth : 0),
         "baselinewidth"},
        {" fontsize", std::to_string(font_size), "fontsize"},
        {" Gouraud accuracy factor", "1", "gouraud_accuracy", info.gouraud != 0},
        {" Depthcue accuracy factor", "1", "depthcue_accuracy", cued},
        {"****** Boolean options: (true OR false) *****************", "", nullptr},
        {" Depthcue by width", "false", "depthcue_width", cued},
        {" anti white spot", "false", "extraline"},
        {" suppress edges", "false", "noedges"},
        {" suppress patches", "false", "nopatches"},
        {" suppress lines", "false", "nolines"},
        {" outline-mode", "false", "outlinemode"},
        {" redefine spot function (and alter halftone-freqency)", "false", "newhalftoneproc"},
        {" print boundingbox", "false", "print_boundingbox"},
        {" use edge-color-function and ignore edge-gray", "false", "autogray"},
        {"****** Functional options: ******************************", "", nullptr},
        {" edge-color-function (choose one of the 4 examples)",
         "{currentgray 2 div setgray}\n"
         "%{currentgray 1 exch sub setgray}\n"
         "%{currentgray .5 lt {1} {0} ifelse setgray}\n"
         "%{currentgray 180 mul cos setgray}",
         "edgegrayfunc"},
        {"****** End of options ***********************************", "", nullptr},
    };
    std::string bindings;
    for (const Option &option : options) {
        if (!option.is_there) continue;
        fprintf(file, "%%%s\n", option.comment);
        if (!option.name) continue;
        fprintf(file, "%s\n", option.value.c_str());
        bindings = format("/%s exch def\n", option.name) + bindings;
    }
    fputs(bindings.c_str(), file);
}

// ---- procedures

// sI begins to read a string. Then cd gives a coordinate, bt and ival a byte, val a byte as a
// number from 0 to 1. F fills and wd sets the width of the next line.
constexpr char basics[] = R"(/b {bind def} bind def
/c {exch def} b
/ld {load def} b
/sqr {dup mul} b
/max {2 copy lt {exch} if pop} b
/min {2 copy gt {exch} if pop} b
/sI {/str c /pos 0 def} b
/bt {str pos get /pos pos 1 add def} b
/cd {bt 256 mul bt add} b
/xy {cd cd} b
/val {bt 3.92157e-3 mul 1 min} b
/ival /bt ld
/pnt {currentpoint newpath ptsize pt 2 div 0 360 arc fill} b
/lwidth 1 def
/lty {/lwidth c} b
/wd {dup 0 lt {[4 pt dup]} {[]} ifelse 0 setdash
 abs 1 max baselinewidth mul pt setlinewidth} b
/F nopatches {{newpath}} {extraline
 {{gsave fill grestore 1 wd 0 setlinewidth stroke}} {{fill}} ifelse} ifelse b
)";

// A colour is an array, which rc reads and sc sets.
constexpr char in_color[] = R"(/col /setrgbcolor ld
/rc {[val val val]} b
)";
constexpr char in_grey[] = R"(/col /setgray ld
/rc {[val]} b
)";

constexpr char primitives[] = R"(/sc {aload pop col} b
/pc outlinemode {{pop 1 setgray}} {{sc}} ifelse b
/dot {ptcol sc moveto pnt} b
/m {sI xy dot} b
/M {sI /ptcol rc def xy /ptsize ival def dot} b
/seg {lncol sc lwidth wd xy moveto xy lineto stroke} b
/l {sI seg} b
/L {sI /lncol rc def seg} b
/S {sI rc sc xy moveto show newpath} b
/corners {/p0 [xy] def /p1 [xy] def /p2 [xy] def} b
/tri {corners trcol pc
 p0 aload pop moveto p1 aload pop lineto p2 aload pop lineto closepath F} b
/edge {flags and 0 ne {aload pop moveto aload pop lineto} {pop pop} ifelse} b
/edges noedges {{}} {{/flags ival def 1 wd autogray {edgegrayfunc} {eG setgray} ifelse
 p0 p1 1 edge p1 p2 2 edge p2 p0 4 edge stroke}} ifelse b
/t {sI tri} b
/T {sI /trcol rc def tri} b
/p {t edges} b
/P {T edges} b
)";

// cue takes intensity, x and y of both ends, and draws from the fainter end in pieces.
constexpr char depth_cue[] =
    R"(/ccue {/k c [lncol {1 exch sub k mul 1 exch sub} forall] sc stroke} b
/wcue {currentlinewidth dup 3 -1 roll mul setlinewidth stroke setlinewidth} b
/cuefunc depthcue_width {/wcue} {/ccue} ifelse ld
/cue {5 index 3 index gt {6 3 roll} if
 /y1 c /x1 c /k1 c /y0 c /x0 c /k0 c
 /dx x1 x0 sub def /dy y1 y0 sub def /dk k1 k0 sub def
 lncol sc lwidth wd x0 y0 moveto
 depthcue_accuracy 0 ne dk 1e-3 ge and {
  0.03 dx 16#ffff div sqr dy 16#ffff div sqr add sqrt sqrt dk mul depthcue_accuracy mul div
  dup 1 {/u c x0 dx u mul add y0 dy u mul add 2 copy lineto k0 dk u mul add cuefunc moveto} for
 } if
 x1 y1 lineto k1 cuefunc} b
/d {sI val xy val xy cue} b
/D {sI /lncol rc def val xy val xy cue} b
)";

// A vertex is an array of x, y and its colour. Triangles wait on the stack: three vertices, the
// values of their edges and the area. The edge with the highest value is halved until it is fine.
constexpr char gouraud[] = R"(/gouraud_color_eps 1 10 div def
/gouraud_side_eps 16#ffff 30 div def
/gouraud_eps gouraud_color_eps sqr gouraud_side_eps mul def
/GouDict 30 dict def GouDict begin
/eps gouraud_accuracy 0 eq {1e30} {gouraud_eps gouraud_accuracy div} ifelse def
/gap {dup va exch get vb 3 -1 roll get sub cvr sqr} b
/ev {/vb c /va c 0 gap 1 gap add sqrt sqrt 0 2 1 va length 1 sub {gap add} for mul} b
/half {[0 1 v0 length 1 sub {dup v0 exch get v1 3 -1 roll get add 2 div} for]} b
/mean {[2 1 v0 length 1 sub {/i c v0 i get v1 i get v2 i get add add 3 div} for]} b
/at {dup 0 get exch 1 get} b
/take {/e2 c /e1 c /e0 c /v2 c /v1 c /v0 c} b
/shade {/v2 c /v1 c /v0 c
 mark v0 v1 v2 v0 v1 ev v1 v2 ev v2 v0 ev
 v1 0 get v0 0 get sub cvr v2 1 get v0 1 get sub mul
 v1 1 get v0 1 get sub cvr v2 0 get v0 0 get sub mul sub abs 2 div
 {counttomark 0 eq {pop exit} if
  /area c take
  2 {e0 e1 e2 max lt {v1 v2 v0 e1 e2 e0 take} if} repeat
  e0 area sqrt mul eps gt {
   /vm half def /em vm v2 ev def /e0 e0 0.176777 mul def
   v0 vm v2 e0 em e2 area 2 div vm v1 v2 e0 e1 em area 2 div
  } {mean pc v0 at moveto v1 at lineto v2 at lineto closepath F} ifelse
 } loop} b
end
/g {sI corners [p0 p1 p2] {[exch aload pop rc aload pop]} forall GouDict begin shade end} b
/G {g edges} b
)";

constexpr char outlines[] = R"(/polygon {xy moveto 1 sub {xy lineto} repeat closepath
 gsave 1 setgray F grestore eG setgray 1 wd stroke} b
/h {sI ival polygon} b
/H {sI cd polygon} b
)";

constexpr char ending[] = R"(nolines {/l /pop ld /L /pop ld /d /pop ld /D /pop ld} if
/eG edgegray def
/box {/y1 c /x1 c /y0 c /x0 c
 x0 y0 moveto x1 y0 lineto x1 y1 lineto x0 y1 lineto closepath stroke} b
/pt {PT mul} b
newhalftoneproc {40 halftonefreq mul 45 {sqr exch sqr add 1 exch sub 0 max} setscreen}
 {halftonefreq 1 ne {currentscreen 3 -1 roll halftonefreq mul 3 1 roll setscreen} if} ifelse
)";

void write_color(const PS_INFO &info, const char *name, const Vec3 &rgb)
{
    fprintf(info.output->file, "/%s [", name);
    for (int byte : color_bytes(info, rgb)) fprintf(info.output->file, " %g", byte / 255.0);
    fputs(" ] def\n", info.output->file);
}

void write_page_setup(const PS_INFO &info, const Page &page, const std::string &box)
{
    FILE *file = info.output->file;
    fprintf(file,
            "end\n%%%%EndProlog\n\n%%%%Page: 1 1\nZOLPAdict begin\n"
            "print_boundingbox\n{gsave 5 setlinewidth %s box grestore}if\n",
            box.c_str());
    if (page.rotated) fprintf(file, "%d 0 translate 90 rotate\n", info.paper_width);
    fprintf(file, "%f %f translate\n%f 16#ffff div dup scale\n", page.shift[0], page.shift[1],
            2 * page.scale);
    fputs("/PT 1 0 matrix defaultmatrix dtransform matrix currentmatrix idtransform\n"
          " sqr exch sqr add sqrt def\n"
          "baselinewidth pt setlinewidth 1 setlinecap 1 setlinejoin\n"
          "/Times-Roman findfont latin fontsize pt scalefont setfont\n\n",
          file);
}

} // namespace

void zl::ps::write_prolog(const PS_INFO &info, const Page &page)
{
    FILE *file = info.output->file;
    const std::string box =
        format("%.0f %.0f %.0f %.0f", page.low[0], page.low[1], page.high[0], page.high[1]);
    fprintf(file,
            "%%!PS-Adobe-2.0%s\n%%%%Creator: ZOLPA PostScript Driver\n%%%%Title: Zolpa Output\n"
            "%%%%Pages: 1\n%%%%DocumentFonts: Times-Roman\n%%%%BoundingBox: %s\n%%%%EndComments\n"
            "/ZOLPAdict 100 dict def ZOLPAdict begin\n",
            info.eps ? " EPSF-1.2" : "", box.c_str());
    write_options(info, file);
    fputs(latin_fonts, file);
    fputs(basics, file);
    fputs(info.use_colors ? in_color : in_grey, file);
    write_color(info, "trcol", info.output->last_patch_color);
    write_color(info, "lncol", info.line_color);
    write_color(info, "ptcol", info.point_color);
    fprintf(file, "/ptsize %d def\n", info.output->last_point_size);
    fputs(primitives, file);
    if (info.depthcue.type) fputs(depth_cue, file);
    if (info.gouraud) fputs(gouraud, file);
    if (info.huge_patch_outline_mode) fputs(outlines, file);
    fputs(ending, file);
    write_page_setup(info, page, box);
}

void zl::ps::write_plain_prolog(FILE *file)
{
    fputs(R"(%!PS-Adobe-2.0
%%Creator: ZOLPA PostScript Driver
%%Title: Zolpa Output
%%Pages: 1 1
%%DocumentFonts: Helvetica
%%BoundingBox: 0 0 596 843
%%EndComments
/ZOLPAdict 20 dict def ZOLPAdict begin
% fill method: fillonly, filloutline or outline
/c {fillonly} def
/scfac 520 2 div 10000 div def
/mm {72 mul 25.4 div scfac div} def
/C {setrgbcolor} bind def
/m {newpath moveto} bind def
/l {lineto} bind def
/d {gsave 0 setgray m l stroke grestore} bind def
/g {1000 div setgray} bind def
/fillonly {closepath fill} bind def
/outline {closepath gsave 0 setgray stroke grestore newpath} bind def
/filloutline {closepath gsave fill grestore outline} bind def
)",
          file);
    fputs(latin_fonts, file);
    fputs(R"(%%EndProlog
%%Page: 1 1
596 2 div 843 2 div translate scfac dup scale
-10000 -14142 m 10000 -14142 l 10000 14142 l -10000 14142 l closepath clip newpath
0.125 mm setlinewidth 1 setlinejoin
/Helvetica findfont latin 4 mm scalefont setfont
)",
          file);
}
