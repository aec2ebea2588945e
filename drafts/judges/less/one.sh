#!/usr/bin/env bash
# one.sh LIB NAME TRY [STRIDE] [JOBS]: both judges with a library; answers in out/NAME.s and out/NAME.p
cd TREES/main; o=JUDGES/less/out; mkdir -p $o; export STRIDE=${4:-1} TRY=$3; jobs=${5:-1}
timeout 200 env LD_PRELOAD=$1 JUDGES/less/judge $jobs all >$o/$2.s 2>&1
timeout 200 env LD_PRELOAD=$1 JUDGES/less/parts $jobs wrong >$o/$2.p 2>&1
