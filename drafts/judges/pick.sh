#!/usr/bin/env bash
# pick.sh: what menders have since their branches left contacts-are-bands
cd TREES/main
for b in digits fast mender3 mender4 mender5 ${MORE:-}; do git rev-parse -q --verify $b >/dev/null || continue
  n=$(git cherry contacts-are-bands $b | grep -c '^+'); echo "$b: $n ahead: $(git log --format='%h %s' -4 contacts-are-bands..$b | tr '\n' '|' | cut -c1-400)"; done
