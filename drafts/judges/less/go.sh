#!/usr/bin/env bash
# builds the toggled library and both judges
export CCACHE_BASEDIR=TREES CCACHE_NOHASHDIR=1
cd TREES/less && git checkout -q --detach less-try || exit 1
JUDGES/less/mk.sh >JUDGES/less/mk.log 2>&1 &
cmake --preset release -DCMAKE_CXX_COMPILER_LAUNCHER=ccache >JUDGES/less/cmake.log 2>&1 || { tail -5 JUDGES/less/cmake.log; exit 1; }
date
ninja -C build/release -j 8 pelmora >JUDGES/less/build.log 2>&1 || { grep -E 'error|FAILED' -A4 JUDGES/less/build.log | head -40; }
date; cp build/release/libpelmora.so.0.2.0 JUDGES/less/try.so; wait; ls -la JUDGES/less/*.so JUDGES/less/judge JUDGES/less/parts; cat JUDGES/less/mk.log
