#!/bin/bash
# mk.sh NAME: builds NAME.cpp against both libraries: bin/NAME-new, bin/NAME-main (they follow the links lib/new, lib/main)
cd JUDGES/user2; mkdir -p bin
for v in new main; do
  L=JUDGES/lib/$v
  (timeout 300 g++ -std=c++20 -O1 $1.cpp -I $L/include/pelmora/platform -I $L/include -L $L/lib -lpelmora -pthread -Wl,-rpath,$L/lib -o bin/$1-$v && echo "$v: $(readlink -f $L)") &
done; wait
