#!/bin/bash
cd JUDGES/user2
for p in u u2 u4 u5 u7 u8 u9 u11 e g gg ge c k1 v t; do ./mk.sh $p >/dev/null 2>&1; done
