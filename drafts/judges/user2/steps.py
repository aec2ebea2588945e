import sys,re,collections
def load(f):
    d={}
    for l in open(f):
        m=re.match(r'(\d+) (\S+) (.*)\| ?(.*)$',l)
        if m: d[int(m[1])]=(m[2]+' '+m[3],re.findall(r'(\S+?)\{(.*?)\}',m[4]))
        else: p=l.split(); d[int(p[0])]=('?',[('CRASH',' '.join(p[1:]))])
    return d
n,m=load(sys.argv[1]),load(sys.argv[2])
ex=int(sys.argv[3]) if len(sys.argv)>3 else 3
print('asked',len(n),len(m))
S=collections.defaultdict(lambda:[0,0,[],[]])
for q in sorted(set(n)|set(m)):
    a=dict(n.get(q,('',[]))[1]);b=dict(m.get(q,('',[]))[1])
    for k in set(a)|set(b):
        s=S[k]
        s[0]+=k in a;s[1]+=k in b
        nm=(n.get(q) or m.get(q))[0]
        if k in a and k not in b and q in m: s[2].append((q,nm,a[k]))
        if k in a and k in b: s[3].append((q,nm,a[k],'MAIN',b[k]))
for k,s in sorted(S.items(),key=lambda x:-x[1][0]):
    print('%-22s new %4d main %4d only new %d'%(k,s[0],s[1],len(s[2])))
    for e in s[2][:ex]: print('    W',*e)
    for e in s[3][:ex]: print('    B',*e)
