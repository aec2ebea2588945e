#!/usr/bin/env bash
# run.sh LIB NAME: asks user1's moved parts, parts typed in their own axes, and user2's moved sheets of a library
out=JUDGES/turned/$2; mkdir -p $out; export LD_PRELOAD_LIB=$1
cd JUDGES/user1
names=$(grep -oE '^ *\{"[a-z0-9-]+", \[' scenes.h | grep -oE '[a-z0-9-]{3,}' | sort -u)
( for i in $(seq 0 15); do echo "cd JUDGES/user2 && LD_PRELOAD=$1 timeout 200 bin/mv-new $((i*375)) $((i*375+375)) >$out/mv.$i"; done
  for n in $names; do echo "cd JUDGES/user1 && ONLY=moved LD_PRELOAD=$1 timeout 100 ./chain.new 2 $n: >$out/chain.$n; PLACED=1 LD_PRELOAD=$1 timeout 100 ./contacts.new 2 $n: >$out/placed.$n"; done
) | xargs -P ${JOBS:-3} -d '\n' -I{} bash -c '{}' 2>$out/errors
cat $out/mv.* | sort -n -u >$out/mv.txt; cat $out/chain.* | sort -u >$out/chain.txt; cat $out/placed.* | sort -u >$out/placed.txt
