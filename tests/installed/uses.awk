# awk -v to=FOLDER -f uses.awk HEADERS: writes the lines of use in each header as a source of its own, which also tells
# whether callers know enough of what functions hand over to let go of it. "..." stands for whatever a caller does, and
# "see X.h" for what he includes, too. Sketches of code within the library stand farther in.
function End() {
  if (isInFunction) text = text "};\n"
  isWithin = isInFunction = 0
}

function Finish() {
  End()
  if (text != "") printf "%susing namespace caller;\n%s", includes, text > (to "/" name ".cpp")
}

FNR == 1 {
  Finish()
  name = FILENAME
  sub(/.*\//, "", name)
  includes = "#include \"" name "\"\n"
  text = ""
  uses = 0
}

/^ *\/\/   [^ ]/ || (isWithin && /^ *\/\/   /) {
  line = $0
  sub(/^ *\/\/   /, "", line)
  if (!isWithin) {
    isWithin = 1
    isInFunction = line !~ /^(struct|extern|inline|int main)/
    if (isInFunction) text = text "auto use" ++uses " = [] {\n"
    text = text "#line " FNR " \"" name "\"\n"
  }
  if (match(line, /see [A-Za-z]+\.h/)) includes = includes "#include \"" substr(line, RSTART + 4, RLENGTH - 4) "\"\n"
  gsub(/\.\.\./, "{}", line)
  text = text line "\n"
  next
}

{ End() }

match($0, /std::unique_ptr<(Zav|Qel)[A-Za-z0-9_]*> [A-Za-z0-9_]+\(/) {
  split(substr($0, RSTART), parts, /[<>]/)
  text = text "static_assert(sizeof(" parts[2] ") > 0);\n"
}

END { Finish() }
