#!/usr/bin/env bash
# builds the row, as soon as the CI run has ended
JUDGES/less/wait.sh
export CCACHE_BASEDIR=TREES CCACHE_NOHASHDIR=1
cd TREES/less && git checkout -q less || exit 1
cmake --preset release -DCMAKE_CXX_COMPILER_LAUNCHER=ccache >JUDGES/less/cmake.log 2>&1 || { tail -5 JUDGES/less/cmake.log; exit 1; }
ninja -C build/release -j 8 pelmora test_pelmora_intersection >JUDGES/less/build.log 2>&1 || { grep -E 'error|FAILED' -A4 JUDGES/less/build.log | head -60; exit 1; }
date
JOBS=8 JUDGES/t.sh TREES/less; date
