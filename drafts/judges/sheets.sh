#!/usr/bin/env bash
# sheets.sh TREE: the 594 sheets of contacts. Wanted: 0, 3 and 8 wrong at most; main: 0, 13, 28
p=JUDGES/prog.sh s=SHARED/proposals/contacts
$p "$1" $s/crossed.cpp 9 >/dev/null || exit 1; $p "$1" $s/crossed_valley.cpp 9 >/dev/null
for h in 0 1e-4 3.33e-4; do for f in crossed crossed_valley; do NOBUILD=1 $p "$1" $s/$f.cpp $h | sed "s/^/$h $f: /" & done; done; wait
