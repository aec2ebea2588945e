# cmp.py BASE NAME...: newly wrong and newly right answers; -v: names
import sys, re
o = 'JUDGES/less/out/'
verbose = '-v' in sys.argv; names = [a for a in sys.argv[1:] if a != '-v']
def read(n):
    s, p = {}, {}
    text = open(o + n + '.s').read()
    if 'Alone: ' not in text: return None
    for line in text.split('Alone: ')[1].splitlines()[1:]:
        a, _, b = line.partition(': '); s[a] = b
    rank = {'TWO': 1, 'HALF': 2, 'WRONG': 3}
    text = open(o + n + '.p').read()
    if 'wrong by scene' not in text: return None
    for line in text.splitlines():
        r, _, rest = line.partition(' ')
        if r in rank: p[rest.split(':')[0].split(' ')[0]] = rank[r]
    sec = [float(x) for x in re.findall(r'(\d+) s of (?:work|computing)', open(o + n + '.s').read() + text)]
    return s, p, sec
base = read(names[0])
rows = []
for n in names[1:]:
    r = read(n)
    if not r: print(n, 'NO ANSWER'); continue
    sw = [q for q in r[0] if q not in base[0]]; sr = [q for q in base[0] if q not in r[0]]
    pw = [q for q in r[1] if r[1][q] > base[1].get(q, 0)]; pr = [q for q in base[1] if base[1][q] > r[1].get(q, 0)]
    rows.append((len(sw) + len(pw) - len(sr) - len(pr), n, len(sw), len(sr), len(pw), len(pr), r[2], sw + pw))
for total, n, sw, sr, pw, pr, sec, wrong in sorted(rows):
    print(f'{n:8} {total:+5}   sheets {sw} worse {sr} better   parts {pw} worse {pr} better   {sec}', ' '.join(wrong[:3]) if total > 0 else '')
    if verbose: print('\n'.join('    ' + w for w in wrong))
print('base', len(base[0]), len(base[1]), base[2])
