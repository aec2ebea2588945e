#!/bin/bash
# again2.sh: the newest lib/new on the main sets, shorter
cd JUDGES/user2
V=$(basename $(readlink JUDGES/lib/new)); mkdir -p runs/$V
for p in u u2 u4 u8 v e; do ./mk.sh $p > /dev/null 2>&1; done
r() { timeout $4 bin/$1-new $2 $3 > runs/$V/$1.txt 2>/dev/null; }
(r u 0 9600 60; r u8 0 4200 40) & (r u2 0 3840 30; r u4 5400 9000 30; r v 0 1500 30; r e 0 1500 30) & wait
for x in "u m1" "u2 m2" "u4 m4" "u8 m8" "v vm" "e em0"; do set -- $x; [ -f $2.txt ] || continue; echo "== $1"; python3 cmp.py runs/$V/$1.txt $2.txt 2 > runs/$V/$1.cmp; head -1 runs/$V/$1.cmp; grep -B1 -A1 ' W ' runs/$V/$1.cmp | head -${1:+12}; done
