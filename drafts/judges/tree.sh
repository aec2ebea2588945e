#!/usr/bin/env bash
# tree.sh NAME [COMMIT]: a worktree TREES/NAME on a new branch NAME, configured
cd TREES/main; git worktree add -q -b "$1" "TREES/$1" "${2:-main}" && cd "TREES/$1" &&
cmake --preset release -DCMAKE_CXX_COMPILER_LAUNCHER=ccache >/dev/null && echo "TREES/$1 is ready: ninja -C build/release -j4 pelmora"
