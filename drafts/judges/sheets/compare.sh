#!/usr/bin/env bash
# compare.sh TREE [JOBS]: asks a tree (NOBUILD=1: as it was built last), and tells what main has right and the tree wrong,
# the most frequent kinds first, each with its plainest scene. All answers stay in /tmp/sheets.NAME.txt.
here=JUDGES/sheets out=/tmp/sheets.$(basename "$1").txt
[ $here/forms.h -nt $here/judge.cpp ] && touch $here/judge.cpp
if [ -z "${NOBUILD:-}" ]; then ninja -C "$1/build/release" -j "${JOBS:-2}" pelmora | grep -E 'error|FAILED' -A3 && exit 1; fi
export NOBUILD=1 CCACHE_BASEDIR=TREES CCACHE_NOHASHDIR=1
lib=/tmp/sheets.$(basename "$1").so  # a copy, so that a build beside it changes nothing
cp "$1/build/release/libpelmora.so.0.2.0" "$lib.new" && mv "$lib.new" "$lib" || exit 1
JUDGES/prog.sh TREES/main $here/judge.cpp 1 none >/dev/null || exit 1
LD_PRELOAD=$lib timeout 300 JUDGES/prog.sh TREES/main $here/judge.cpp "${2:-4}" all >"$out" 2>&1 || { tail -5 "$out"; exit 1; }
sed '/^Alone/,$d' "$out"
python3 - $here/main.txt "$out" <<'END'
import sys
def read(path):
    lines = open(path).read().split('Alone: ')[1].splitlines()[1:]
    return dict(line.split(': ', 1) for line in lines)
old, new = map(read, sys.argv[1:])
def show(title, these, others):
    kinds = {}
    for name, fault in these.items():
        if name not in others: kinds.setdefault((name.split(':')[0], name.split(':')[-1]), []).append((name, fault))
    print(f'\n{title}: {sum(map(len, kinds.values()))}')
    rank = ['plane', 'slant', '', 'pipe', 'cone', 'ball', 'ring', 'neck']
    plain = lambda x: (rank.index(x[0].split(':')[-3]), abs(float(x[0].split(':')[-2]) - 10), len(x[0]))
    for (family, way), scenes in sorted(kinds.items(), key=lambda x: -len(x[1])):
        name, fault = min(scenes, key=plain)
        print(f'{len(scenes):5} {family}, {way}: {name}: {fault}')
show('right in main, wrong here', new, old)
if len(sys.argv) > 2: show('wrong in main, right here', old, new)
END
