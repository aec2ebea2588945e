#!/usr/bin/env bash
until tail -1 JUDGES/ci.log | grep -q '^exit'; do sleep 1; done; date; tail -1 JUDGES/ci.log
