#!/usr/bin/env python3
import sys,collections
def rd(f):
    d={}
    for l in open(f):
        p=l.rstrip('\n').split(' ',1)
        if len(p)==2 and ':' in p[0]: d[p[0]]=p[1]
    return d
a,b=rd(sys.argv[1]),rd(sys.argv[2])
w=lambda s:s.split()[0]
print(len(a),len(b),'wrong main',sum(w(x)!='ok' for x in a.values()),'new',sum(w(x)!='ok' for x in b.values()))
g=collections.defaultdict(list)
for k in b:
    if k in a and (w(a[k])!='ok' or w(b[k])!='ok'):
        p=k.split(':'); g[(p[0] if len(p)<5 or p[4]=='swap' else p[4],w(a[k]),w(b[k]))].append(k)
only=sys.argv[3] if len(sys.argv)>3 else ''
for key,v in sorted(g.items(), key=lambda t:(t[0][1]!='ok' , t[0][2]=='ok', -len(t[1]))):
    if only=='new' and key[1]!='ok': continue
    hows=collections.Counter(k.split(':')[2] for k in v)
    print(f"{len(v):4} {key[0]}: main {key[1]} new {key[2]}  {dict(hows)}  e.g. {v[0]}")
