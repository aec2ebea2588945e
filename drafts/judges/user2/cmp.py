import sys,re,collections
def load(f):
    d={}
    for l in open(f):
        m=re.match(r'(\d+) (\S+) (.*)\| ?(.*)$',l)
        if m: d[int(m[1])]=(m[2],m[3],m[4].strip())
        else:
            p=l.split()
            d[int(p[0])]=('?',' '.join(p[1:]),' '.join(p[2:]) if len(p)>2 else 'X')
    return d
n,m=load(sys.argv[1]),load(sys.argv[2])
ex=int(sys.argv[3]) if len(sys.argv)>3 else 2
minor=('pieces','end off')
def bad(v):
    return v!=''
def grave(v): # without minor words
    w=re.sub(r'pieces \S+|end off \S+|slow \S+|\d+ place\(s\) on line|place-as-line|gap \S+','',v).strip()
    return w!=''
t=collections.defaultdict(lambda:[0,0,0,0,0,[],[]])
tot=[0]*7
for q in sorted(set(n)&set(m)):
    a=n.get(q,('?','?','X'));b=m.get(q,('?','?','X'))
    name=a[0] if a[0]!='?' else b[0]
    ty=(re.search(r'(typed|exact)\S*?(\d*) off',a[1]+b[1]) or [None,'?','?'])
    exact='exact' in a[1] or 'exact' in b[1]
    r=t[(name,'exact' if exact else 'typed')]
    r[0]+=1
    ga,gb=grave(a[2]),grave(b[2])
    r[1]+=ga;r[2]+=gb
    if ga and not gb: r[3]+=1;r[5].append((q,a[1].split('|')[0],'NEW:',a[2],'MAIN:',b[2]))
    if gb and not ga: r[4]+=1
    if ga and gb: r[6].append((q,a[1],'NEW:',a[2],'MAIN:',b[2]))
    for i,x in enumerate((1,ga,gb,ga and not gb,gb and not ga,bad(a[2]),bad(b[2]))): tot[i]+=x
print('asked %d grave new %d main %d worse %d better %d; any word new %d main %d'%tuple(tot))
for k,r in sorted(t.items(),key=lambda x:-x[1][3]*100-x[1][1]):
    if not(r[1] or r[2]): continue
    print('%-28s %-5s asked %5d new %4d main %4d worse %3d better %3d'%(k[0],k[1],*r[:5]))
    for e in r[5][:ex]: print('      W',*e)
    for e in r[6][:ex//2]: print('      B',*e)
