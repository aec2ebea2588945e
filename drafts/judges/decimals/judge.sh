#!/usr/bin/env bash
# judge.sh [FIRST END [OPERATOR]]: joints of the tree's library judged by exact ones (those of main, which has the same)
out=/tmp/dec_joints; rm -rf $out; mkdir -p $out/old; L=TREES/main/build/compare/46b45ede8
for ((i=${1:-0}; i<${2:-100}; ++i)); do echo $i; done | LD_LIBRARY_PATH=TREES/decimals/build/release xargs -P 4 -I '{}' timeout 600 bash -c "$L/questions/ask_joints {} \$(({}+1)) $3 >$out/old/{} 2>/dev/null || true"
mkdir -p $out/new; for f in $out/old/*; do n=$(basename $f); if [ -n "$3" ]; then grep "^$3 " $L/answers-exact/joints/$n >$out/new/$n; else cp $L/answers-exact/joints/$n $out/new/$n; fi; done
python3 /tmp/diff_all.py $out/old $out/new exact | awk '/^operator/{t=1} /^$/{t=0} t&&($3>0){print} /newest rules, new/{print; getline; print; getline; print}'
