#!/usr/bin/env bash
# t.sh TREE [FILTER]: builds the tests of intersections there, and runs them.  JOBS: 4 by default; all=1: full list of failures
cd "$1"; filter=${2:-*}; jobs=${JOBS:-4}
ninja -C build/release -j "$jobs" test_pelmora_intersection >/tmp/t.$$.log 2>&1 || { grep -E 'error|FAILED' -A3 /tmp/t.$$.log | head -40; exit 1; }
out=$(mktemp -d)
for ((i = 0; i < 2 * jobs; ++i)); do echo $i; done | xargs -P "$jobs" -I '{}' bash -c \
  "GTEST_TOTAL_SHARDS=$((2 * jobs)) GTEST_SHARD_INDEX={} timeout 300 build/release/tests/test_pelmora_intersection --gtest_brief=0 '--gtest_filter=$filter' >$out/{} 2>&1 || echo 'shard {} failed' >>$out/{}"
grep -h 'FAILED  \]' "$out"/* | grep -v 'FAILED TEST' | sort -u | cut -c1-150 >"$out/failed"
grep -hE '^(shard|Segm|terminate)' "$out"/* | grep -v shard | head -5
cat "$out/failed" | head -${SHOW:-40}; echo "$(wc -l <"$out/failed") failed, $(grep -h 'tests ran' $out/* | awk '{n+=$2} END {print n}') ran; output in $out"
