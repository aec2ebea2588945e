# Sourced by ./test and ./example: makes sure that the tools are there, then configures and builds what is out of date.

top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
cd "$top"

packages="g++ cmake ninja-build libgtest-dev"
missing=""
command -v g++ >/dev/null || missing="$missing g++"
command -v cmake >/dev/null || missing="$missing cmake"
command -v ninja >/dev/null || missing="$missing ninja-build"
[ -e /usr/include/gtest/gtest.h ] || [ -e /usr/local/include/gtest/gtest.h ] || missing="$missing libgtest-dev"
if [ -n "$missing" ]; then
  if [ "$(id -u)" = 0 ] && command -v apt-get >/dev/null; then
    echo "Installing$missing"
    { apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -y -qq $missing; } >/dev/null
  else
    echo "Please install what is missing first:  sudo apt-get install$missing" >&2
    exit 1
  fi
fi

# build PRESET TARGET...: configure once, then let the build tool decide what is out of date.
build() {
  local preset=$1
  shift
  local quiet=--quiet
  ninja --quiet --version >/dev/null 2>&1 || quiet=""   # ninja before 1.11 always tells its progress
  [ -e "build/$preset/build.ninja" ] || cmake --preset "$preset" >/dev/null
  cmake --build --preset "$preset" -- $quiet "$@"
}
