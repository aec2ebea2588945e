# by.py FILE: share of grave answers by variant, decimals, size
import sys,re,collections
t=collections.defaultdict(lambda:[0,0])
for l in open(sys.argv[1]):
    m=re.match(r'(\d+) (\S+) L(\S+) ([a-z-]+)(\d) off\S+ \S+ \| ?(.*)$',l)
    if not m: continue
    w=re.sub(r'pieces \S+|end off \S+|slow \S+|\d+ place\(s\) on line|place-as-line|gap \S+','',m[6]).strip()
    for k in ('variant '+m[4],'decimals %s %s'%(m[5],'turned' if 'turned' in m[4] else 'straight'),'size '+m[3]+(' typed' if 'typed' in m[4] else ' exact')):
        t[k][0]+=1;t[k][1]+=w!=''
for k in sorted(t): print('%-34s %5d wrong %4d  %.1f%%'%(k,*t[k],100*t[k][1]/t[k][0]))
