#!/usr/bin/env bash
# builds both judges against main's headers
cd TREES/main; h=$PWD/build/release/headers
for n in judge parts; do
  (ccache g++ -std=c++20 -O1 -w -I$h/group -I$h/mathematics -I$h/streams -Ibuild/release/generated -I$h/solvers -I$h/geometry -I$h/model -I$h/processes -Iinclude -I$h/families -Itests/support -c JUDGES/less/$n.cpp -o JUDGES/less/$n.o &&
  g++ JUDGES/less/$n.o build/release/tests/libtests_support.a -Lbuild/release -lpelmora -Wl,-rpath,$PWD/build/release -lgtest -o JUDGES/less/$n) &
done; wait
