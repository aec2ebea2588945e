#!/usr/bin/env bash
for s in "$@"; do NOBUILD=1 timeout 200 JUDGES/prog.sh TREES/mender5 JUDGES/mender5/more.cpp 4 $s > JUDGES/mender5/now-$s.txt; grep '^all' JUDGES/mender5/now-$s.txt; grep -h computing JUDGES/mender5/now-$s.txt; done
