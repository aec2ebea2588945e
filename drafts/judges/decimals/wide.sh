#!/usr/bin/env bash
# wide.sh FIRST END [TREE]: joints judged by exact ones of the same library, for any rounds
out=/tmp/dec_wide$4; rm -rf $out; mkdir -p $out/old $out/new; L=TREES/main/build/compare/46b45ede8
for ((i=$1; i<$2; ++i)); do echo $i; done | LD_LIBRARY_PATH=${3:-TREES/decimals}/build/release xargs -P ${JOBS:-3} -I '{}' timeout 900 bash -c "$L/questions/ask_joints {} \$(({}+1)) >$out/old/{} 2>/dev/null || true; SCENE=exact $L/questions/ask_joints {} \$(({}+1)) >$out/new/{} 2>/dev/null || true"
python3 JUDGES/decimals/diff_all.py $out/old $out/new exact | awk '/^operator/{t=1} /^$/{t=0} t&&($3>0){print} /newest rules, new/{print; getline; print; getline; print}' | cut -c1-170
