# Sourced by ./test and ./example: makes sure that the tools are there, then configures and builds what is out of date.

top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
cd "$top"

missing=""
command -v g++ >/dev/null || missing="$missing g++"
command -v cmake >/dev/null || missing="$missing cmake"
command -v ninja >/dev/null || missing="$missing ninja-build"
[ -e /usr/include/gtest/gtest.h ] || [ -e /usr/local/include/gtest/gtest.h ] || missing="$missing libgtest-dev"
faster=""   # keep what was compiled, link at once: worth a try before the first build, not necessary
[ -e build ] || command -v ccache >/dev/null || faster="$faster ccache"
[ -e build ] || command -v mold >/dev/null || faster="$faster mold"

install() {
  [ "$(id -u)" = 0 ] && command -v apt-get >/dev/null || return 1
  echo "Installing$1"
  { apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -y -qq $1; } >/dev/null
}
if [ -n "$missing$faster" ] && ! install "$missing$faster" && [ -n "$missing" ] && ! install "$missing"; then
  echo "Please install what is missing first:  sudo apt-get install$missing" >&2
  exit 1
fi

# is_built PRESET TARGET...: whether nothing is out of date. A dry run stops at build.ninja, which is checked each time:
# that is updated first, and then read as a nameless file.
is_built() {
  local tree=build/$1
  shift
  ninja -C "$tree" build.ninja >/dev/null 2>&1 &&
    ninja -C "$tree" -n -f /dev/stdin "$@" <"$tree/build.ninja" 2>/dev/null | grep -q "no work to do"
}

# build PRESET TARGET...: configure once, then let the build tool decide what is out of date. With `strict` set, warnings
# are errors in a new tree, and with CI in any: a caller's compiler may warn of more than ours.
build() {
  local preset=$1
  shift
  local quiet=--quiet   # on a terminal the build shows its progress instead
  [ -t 1 ] && quiet=""
  ninja --quiet --version >/dev/null 2>&1 || quiet=""   # ninja before 1.11 always tells its progress
  [ -e "build/$preset/build.ninja" ] && [ -z "${CI:-}" ] ||
    cmake --preset "$preset" ${strict:+-DPELMORA_STRICT=ON} >/dev/null
  is_built "$preset" "$@" || cmake --build --preset "$preset" -- $quiet "$@"
}
