#!/usr/bin/env bash
# try.sh [ARGUMENTS]: builds try.cpp against the installed library, and runs it with that of main and of the tree
L=TREES/main/build/compare/46b45ede8 S=TREES/main/tests/support; cd JUDGES/decimals
ls $S/TestModel.cpp >/dev/null 2>&1 && extra=$S/TestModel.cpp
[ try -nt try.cpp ] || g++ -w -O1 -std=gnu++20 -I$S -isystem $L/library/include -isystem $L/library/include/pelmora/platform try.cpp $extra -o try -Wl,-rpath,$L/library/lib $L/library/lib/libpelmora.so.0.2.0 -lgtest -lpthread || exit 1
for l in $L/library/lib TREES/decimals/build/release; do echo "== $l"; LD_LIBRARY_PATH=$l timeout 300 ./try --gtest_brief=1 "$@" 2>&1 | grep -vE '^$|^(try.cpp|Expected|  )' | cut -c1-150 | sort | uniq -c | sort -rn | head -${SHOW:-20}; done
