#!/usr/bin/env bash
# ask.sh NAME...: judges scenes in this tree; prints counts
for s in "$@"; do NOBUILD=1 timeout 200 JUDGES/prog.sh TREES/mender5 JUDGES/parts/parts.cpp 4 $s > JUDGES/mender5/now-$s.txt; grep '^all' JUDGES/mender5/now-$s.txt; grep -h computing JUDGES/mender5/now-$s.txt; done
