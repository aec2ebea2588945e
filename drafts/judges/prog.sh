#!/usr/bin/env bash
# prog.sh TREE FILE.cpp [ARGUMENTS]: builds a program with all headers and tests/support of a tree, and runs it there.
# The program is built once (build/progs); its library is that of the tree, so only ninja follows changes.
tree=$1 src=$(realpath "$2"); shift 2
cd "$tree"; name=$(echo "$src" | md5sum | cut -c1-6)-$(basename "$src" .cpp); at=$PWD/build/progs; mkdir -p "$at"
if [ -z "${NOBUILD:-}" ]; then ninja -C build/release -j "${JOBS:-4}" pelmora tests/libtests_support.a 2>&1 | grep -E 'error|FAILED' -A3 && exit 1; fi
h=$PWD/build/release/headers
[ "$at/$name" -nt "$src" ] || ccache g++ -std=c++20 -O1 -w -I$h/group -I$h/mathematics -I$h/streams -Ibuild/release/generated -I$h/solvers -I$h/geometry -I$h/model -I$h/processes -Iinclude -I$h/families -Itests/support -c "$src" -o "$at/$name.o" || exit 1
[ "$at/$name" -nt "$src" ] || g++ "$at/$name.o" build/release/tests/libtests_support.a -Lbuild/release -lpelmora -Wl,-rpath,$PWD/build/release -lgtest -o "$at/$name" || exit 1
exec "$at/$name" "$@"
