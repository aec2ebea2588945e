#!/bin/bash
# Asks all scenes of the claims again with the newest lib/new
cd JUDGES/user2; readlink JUDGES/lib/new
one() { p=$1; shift; for q in "$@"; do timeout 20 bin/$p-new $q 2>/dev/null | grep -m1 ' | ' | sed "s/^/$p /"; done; }
one u 23424 390 23922 2124 204 8496 16256 1092 2682 8562 668 144 12048 2946 34434 10734 36636 2424 4506 8733 57 1548
one u2 150 2358 84 1710 1902
one u4 302 680 32 7580 6036 7128 5468 716
one g 8421 3009
for q in 3536 877; do echo "c $q"; bin/c-new $q | grep -E 'halves|box'; done
for q in 8699 635 1300 1872 295; do echo "e $q $(bin/e-new $q | tail -1)"; done
one u8 278 552 3210 2492 4364
one v 1588 1108 2268
one u7 10502 3710
one u9 308 272
one u5 3666
for q in 317 339 412; do echo "k1 $q $(timeout 5 bin/k1-new $q > /dev/null && echo ends || echo HANGS)"; done
