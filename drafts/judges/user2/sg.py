import re
u=open('u.cpp').read()
u=u.replace('"scenes.h"','"scenes6.h"\nstatic const vector<Make> kPick{hullOnSlip, hullOnBlock, bentCrest, slantValley, pleats, bottle, crater, vault, panelOn, saddle, collar, lens, ballInBowl, handle, corrugated, gutter, hose, bellows, flatBottomOnSlip, stiffener, ballOnRing, halfPipe, ringOnRing, openingValley};').replace('kScenes','kPick')
u=u.replace("const string j = judge(x, w);","""string j = judge(x, w);
  if (j.find("MISS") == string::npos && j.find("TWICE") == string::npos && j.find("EXTRA") == string::npos) {
    int wrong = 0, n = 0; double len = 0, all = 0;
    for (const Told& t : x.curves) if (!t.border && t.length > 0.02 * L) { ++n; all += t.length; if (std::abs(t.sign) == 1 || t.crossing == 1) ++wrong, len += t.length; }
    j = wrong ? "EXTRA sign: crosses " + std::to_string(wrong) + " of " + std::to_string(n) : "";
  } else j = "";""")
u=u.replace("return one(q, false); });","return one(q, false); }, 3);")
open('s.cpp','w').write(u)
