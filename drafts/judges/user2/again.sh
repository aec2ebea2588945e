#!/bin/bash
# again.sh: asks the newest lib/new the same questions again; main's answers are kept
cd JUDGES/user2
V=$(basename $(readlink JUDGES/lib/new)); mkdir -p runs/$V
for p in u u2 u4 e g c big t; do ./mk.sh $p > /dev/null 2>&1; done
r() { timeout $4 bin/$1-new $2 $3 > runs/$V/$1.txt 2>/dev/null; }
(r u 0 19200 100; r g 3000 6000 30) & (r u2 0 3840 30; r u4 5400 12000 40; r big 0 2400 30; r e 2400 5400 40; r c 0 2560 60) & wait
for x in "u m1" "u2 m2" "u4 m4" "big bm" "e em" "g gm"; do set -- $x; echo "== $1"; python3 cmp.py runs/$V/$1.txt $2.txt 2 > runs/$V/$1.cmp; head -1 runs/$V/$1.cmp; done
python3 steps.py runs/$V/c.txt cm.txt 1 > runs/$V/c.cmp
