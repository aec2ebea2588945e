import sys,re,collections
def load(f):
    d={}
    for l in open(f):
        m=re.match(r'(\d+) (\S+) .* (\S+)s \|',l)
        if m: d[int(m[1])]=(m[2],float(m[3]))
    return d
n,m=load(sys.argv[1]),load(sys.argv[2])
t=collections.defaultdict(lambda:[0,0,0,0,None])
for q in n:
    if q in m:
        r=t[n[q][0]]; r[0]+=n[q][1]; r[1]+=m[q][1]
        if n[q][1]>r[2]: r[2]=n[q][1]; r[4]=q
        r[3]=max(r[3],m[q][1])
S=sorted(t.items(),key=lambda x:-x[1][0]/(x[1][1]+.05))
print('all',sum(r[0] for r in t.values()),sum(r[1] for r in t.values()))
for k,r in S[:8]+sorted(t.items(),key=lambda x:-x[1][2])[:6]: print('%-28s new %.2f main %.2f  longest new %.2f (%s) main %.2f'%(k,r[0],r[1],r[2],r[4],r[3]))
