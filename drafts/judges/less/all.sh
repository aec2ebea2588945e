#!/usr/bin/env bash
# all.sh [STRIDE]: every try alone, against every 7th question of both judges, 8 at once; then what each one costs
cd JUDGES/less; lib=JUDGES/less/try.so; s=${1:-7}
./one.sh $lib 0 0 $s 8
seq 1 74 | xargs -P 8 -I '{}' ./one.sh $lib '{}' '{}' $s 1
python3 cmp.py $(seq 0 74)
