#!/usr/bin/env bash
# one.sh ROUND NAME: what the tree's library answers to one joint, with its edges (DUMP) and shapes (DBG)
export DUMP=1 DBG=1 LD_LIBRARY_PATH=TREES/decimals/build/release
JUDGES/decimals/ask_dump $1 $(($1+1)) $2 2>&1 >/dev/null | awk '/^[A-Z]/{c[$0]++; cur=$0} {if (c[cur]<=1) print}' 
