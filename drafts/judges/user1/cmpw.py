import sys,collections
sys.argv
def rd(f):
    d={}
    for l in open(f):
        p=l.rstrip('\n').split(' ',1)
        if len(p)==2 and ':' in p[0]: d[p[0]]=p[1]
    return d
a,b=rd(sys.argv[1]),rd(sys.argv[2]); w=lambda s:s.split()[0]
g=collections.Counter((w(a[k]),w(b[k])) for k in b if k in a)
for k,v in g.most_common(): print(v,'main',*k[:1],'new',k[1])
sev={'ok':0,'CROSSING':1,'TWICE':2,'NOPOINT':2,'POINTS':1,'EXTRA':2}
print('--- worse in new')
for k in b:
    if k in a and sev.get(w(b[k]),3)>sev.get(w(a[k]),3): print(k,'| main',a[k][:60],'| new',b[k][:110])
