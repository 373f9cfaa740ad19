"""What the sources declare, for tools/reference and tools/answers: classes, add-ons and methods."""
import re
from collections import defaultdict
from dataclasses import dataclass, field, replace
from pathlib import Path

ROOT = Path(__file__).resolve().parent.parent
COMMENT = r"((?:^///.*\n)*)"
CLASS = re.compile(COMMENT + r"^ZL_(CLASS|ADDON)\(\s*(\w+),\s*(\w+),\s*([\w:]+)", re.M)
FUNCTION = re.compile(COMMENT + r'^(?:extern "C" |template <.*> )?void \*\s*(\w+)\(([^;{]*)\)\s*(\{.*\n.*)', re.M)
METHOD = re.compile(COMMENT + r'^ZL_(?:\w+_)?METHOD\(\s*(?:"([^"]+)",\s*)?(\w+),\s*"([^"]+)",\s*(\w+)', re.M)
# What the setup of a project declares.
PROJECT = re.compile(r'^ZL_PROJECT\("([^"]+)".*?^}', re.M | re.S)
NEW_CLASS = re.compile(r"((?:^ *///.*\n)*)^[^/\n]*new_class\((\w+), (\w+), [^;]*?(?:sizeof\((\w+)\)|instance_size)\)", re.M)
NEW_METHOD = re.compile(r'project\.method\((\w+),\s*"([^"]+)",\s*(?:hook\([^,]+,\s*|method_entry<)?(\w+)')
ADDON_USER = re.compile(r"^ZL_ADDON_USER\(\s*(\w+),\s*(\w+)", re.M)
# Other macros, which declare classes and methods by means of the above.
MACRO = re.compile(r"^#define (\w+)\(([^)]*)\)((?:.*\\\n)+.*)", re.M)
MACRO_USE = re.compile(COMMENT + r"^(?!ZL_(?:CLASS|ADDON|PROJECT|\w*METHOD))([A-Z]\w+)\(([^;]*)\);", re.M)
RECEIVERS = {"on_class": "Sent to the class.", "on_both": "Sent to the class or to an instance."}


@dataclass
class Function:
    place: str = ""  # file:line
    arguments: str = ""
    text: str = ""
    receiver: str = ""


@dataclass
class Method:
    name: str
    function_name: str
    function: Function
    project: str  # that must be in use, or ""


@dataclass
class Kind:
    """A class or an add-on."""
    about: str = ""
    record: str = ""
    superclass: str = ""
    is_addon: bool = False
    project: str = ""  # that makes the class
    addons: list = field(default_factory=list)
    methods: list = field(default_factory=list)


@dataclass
class Source:
    """A file, or what a macro makes in one of its lines."""
    path: Path
    text: str
    head: str  # the comment that the file begins with
    line: int = 0

    def line_of(self, position):
        return self.line or self.text.count("\n", 0, position) + 1


def prose(comment):
    return re.sub(r"^ *///? ?", "", comment, flags=re.M).strip()


def signature(arguments):
    """Unused arguments have their names in comments."""
    named = re.sub(r"/\* (\w+) \*/", r"\1", " ".join(arguments.split()))
    return re.sub(r"\* (?=\w)", "*", named)


def functions_in(source):
    functions = {}
    for match in FUNCTION.finditer(source.text):
        comment, name, arguments, first_line = match.groups()
        place = f"{source.path.relative_to(ROOT)}:{source.line_of(match.start(2))}"
        receiver = "".join(note for kind, note in RECEIVERS.items() if kind in first_line)
        functions[name] = Function(place, signature(arguments), prose(comment), receiver)
    return functions


# ---- macros

def macros_in(text):
    """Their parameters and texts. A comment /* ... */ in one describes a method, as /// does elsewhere."""
    macros = {}
    for name, parameters, body in MACRO.findall(text):
        body = re.sub(r" *\\\n(?: {4})?", "\n", body)
        macros[name] = parameters.split(", "), re.sub(r"^/\* (.*) \*/$", r"/// \1", body, flags=re.M)
    return macros


def arguments_in(text):
    """Commas inside brackets do not part them."""
    depth, arguments = 0, [""]
    for letter in " ".join(text.split()):
        depth += (letter in "(<{") - (letter in ")>}")
        if letter == "," and depth == 0:
            arguments.append("")
        else:
            arguments[-1] += letter
    return [argument.strip() for argument in arguments]


def expanded(parameters, body, arguments):
    """What the preprocessor makes of a macro."""
    values = dict(zip(parameters, arguments))

    def value(match):
        quoted, word = match[1], match[2]
        return match[0] if word not in values else f'"{values[word]}"' if quoted else values[word]

    text = re.sub(r'"[^"\n]*"|(#?)\b(\w+)\b', value, body.replace("##", "\0"))
    return text.replace("\0", "").replace('" "', "") + ";"


def made_by_macros(source, macros):
    """A comment above the use describes the class that the macro declares, or else its methods, also
    those that other macros make for it."""
    for use in MACRO_USE.finditer(source.text):
        comment, name, arguments = use.groups()
        if name not in macros:
            continue
        text = expanded(*macros[name], arguments_in(arguments))
        described = r"\w+_CLASS\(" if "_CLASS(" in text else r'extern "C"|(?!ZL_\w*METHOD)[A-Z]\w+\('
        text = re.sub(f"^(?={described})", lambda _: comment, text, flags=re.M)
        made = Source(source.path, text, source.head, source.line_of(use.start(2)))
        yield made
        yield from made_by_macros(made, macros)


def read_sources():
    headers = {}
    for header in ROOT.glob("src/**/*.hh"):
        headers |= macros_in(header.read_text())
    for path in sorted(ROOT.glob("src/**/*.cc")):
        text = path.read_text(errors="replace")
        source = Source(path, text, re.match(r"(?://.+\n)*", text)[0])
        yield source
        yield from made_by_macros(source, headers | macros_in(text))


# ---- classes and add-ons

def add_declarations(source, kinds, functions):
    for comment, declared, name, parent, record in CLASS.findall(source.text):
        kind = kinds[name]
        kind.about, kind.record, kind.is_addon = prose(comment or source.head), record, declared == "ADDON"
        kind.superclass = "" if kind.is_addon else parent
    for addon, user in ADDON_USER.findall(source.text):
        kinds[user].addons.append(addon)
    methods = METHOD.findall(source.text)
    for setup in PROJECT.finditer(source.text):
        for comment, parent, name, record in NEW_CLASS.findall(setup[0]):
            kind = kinds[name]
            kind.about, kind.record, kind.superclass = prose(comment or source.head), record, parent
            kind.project = setup[1]
        methods += [("", setup[1], *rest) for rest in NEW_METHOD.findall(setup[0])]
    functions = functions | functions_in(source)  # a project may add those of another file
    for comment, project, owner, name, function_name in methods:
        function = functions.get(function_name, Function())
        if comment:
            function = replace(function, text=prose(comment))
        kinds[owner].methods.append(Method(name, function_name, function, project))


def read_kinds():
    """All classes and add-ons by their names."""
    kinds = defaultdict(Kind)
    kinds["Root"] = Kind("The superclass of all classes.", "INSTANCE")
    sources = list(read_sources())
    functions = {}
    for source in sources:
        functions |= functions_in(source)
    for source in sources:
        add_declarations(source, kinds, functions)
    return kinds


def superclasses(name, kinds):
    """From the nearest to Root."""
    while name in kinds and (name := kinds[name].superclass):
        yield name
