#!/usr/bin/env bash
# families.sh FIRST END FAMILY...: what the tree's library answers otherwise than that of main
a=$1 e=$2; shift 2; L=TREES/main/build/compare/46b45ede8; Q=JUDGES/decimals/questions
for f in "$@"; do out=/tmp/dec_fam/$f; rm -rf $out; mkdir -p $out/old/$f $out/new/$f
for ((i=a; i<e; ++i)); do echo $i; done | xargs -P ${JOBS:-4} -I '{}' bash -c "LD_LIBRARY_PATH=$L/library/lib timeout 300 $Q/ask_$f {} \$(({}+1)) >$out/old/$f/{} 2>/dev/null || true; LD_LIBRARY_PATH=TREES/decimals/build/release timeout 300 $Q/ask_$f {} \$(({}+1)) >$out/new/$f/{} 2>/dev/null || true"
echo "== $f"; sed 's/^SHOWN = 300/SHOWN = 6/' JUDGES/decimals/diff_all.py > /tmp/diff6.py; python3 /tmp/diff6.py $out/old/$f $out/new/$f | awk '/^operator/{t=1} /^$/{t=0} t{if ($3>0 || /SLOWER/) print; next} {print}' | cut -c1-330; done
