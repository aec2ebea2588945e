#!/usr/bin/env bash
# compare.sh TREE [JOBS]: asks all questions there, and tells what got worse and better than main's answers (main.txt)
cd JUDGES/parts; jobs=${2:-4}; name=$(basename "$1")
timeout 300 JUDGES/prog.sh "$1" "$PWD/parts.cpp" "$jobs" wrong >"$name.txt" || exit 1
python3 - main.txt "$name.txt" <<'PY'
import sys, collections
def read(path):
    told = {}
    for line in open(path):
        rank, _, rest = line.partition(' ')
        if rank in ('WRONG', 'HALF', 'TWO'):
            told[rest.split(':')[0].split(' ')[0]] = (rank, rest.strip().partition(': ')[2])
    return told
old, new = read(sys.argv[1]), read(sys.argv[2])
ranks = {'RIGHT': 0, 'TWO': 1, 'HALF': 2, 'WRONG': 3}
right = ('RIGHT', '')
scenes = collections.OrderedDict()
for q in sorted(set(old) | set(new)):
    a, b = old.get(q, right), new.get(q, right)
    s = scenes.setdefault(q.split('/')[0], [[], []])
    if ranks[b[0]] > ranks[a[0]]: s[0].append((q, a, b))
    if ranks[b[0]] < ranks[a[0]]: s[1].append((q, a, b))
def size(item):  # the plainest way first
    q = item[0].split('/')
    return (-ranks[item[2][0]], 'typed' in q[1] or 'origins' in q[1], 'far' in q[1], q[1], abs(int(q[2]) - 10), q[3:])
print('%-28s %6s %6s  %s' % ('scene', 'worse', 'better', 'the plainest of those that got worse'))
for s, (worse, better) in sorted(scenes.items(), key=lambda x: -len(x[1][0])):
    if worse or better:
        first = min(worse, key=size) if worse else None
        print('%-28s %6d %6d  %s' % (s, len(worse), len(better), first and '%s: %s -> %s %s' % (first[0], first[1][0], first[2][0], first[2][1]) or ''))
for name, told in (('main', old), (sys.argv[2][:-4], new)):
    print(name, collections.Counter(r for r, _ in told.values()))
PY
sed -n '/^wrong by/,$p' "$name.txt"
