#!/usr/bin/env bash
# snap.sh TREE: judges a copy of the library as it is built there now, so that a build beside it changes nothing
cd JUDGES/parts; name=$(basename "$1"); lib=/tmp/parts-$name-$(date +%H%M).so
cp "$1"/build/release/libpelmora.so.0.2.0 "$lib" && LD_PRELOAD=$lib JUDGES/prog.sh TREES/main "$PWD/parts.cpp" 1 check >/dev/null || exit 1
sed "s#^timeout 300 JUDGES/prog.sh \"\$1\"#LD_PRELOAD=$lib NOBUILD=1 timeout 300 JUDGES/prog.sh TREES/main#" compare.sh >/tmp/parts-compare.sh
bash /tmp/parts-compare.sh "$@"; echo "library: $lib"
