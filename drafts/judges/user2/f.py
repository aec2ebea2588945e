s=open('f.cpp').read()
a=s.index("  // which side of a is outside")
b=s.index("int main() {}")
s=s[:a]+'''  const VekSurParam mid = a->CreateParam(u0 + 0.3 * (u1 - u0), v0 + 0.4 * (v1 - v0));
  V3 n; a->EvalNormal(mid, n);
  const P at = a->EvalPoint(mid);
  // outside: away from the axis, centre or tube
  P inner = m(P(0, 0, R));
  if (kind == 0) inner = inner + m.turn(V3(1, 0, 0)) * ((at - inner) * m.turn(V3(1, 0, 0)));
  if (kind == 2) { V3 e = at - inner; const V3 z = m.turn(V3(0, 0, 1)); e = e - z * (e * z); e.Normalize(); inner = inner + e * (0.4 * L); }
  const int out = (at - inner) * n > 0 ? 1 : -1;
  string j; char b[300]; int pieces = 0; double all = 0;
  const auto t0 = std::chrono::steady_clock::now();
  try {
    VekConstantFilletTool tool(rules, q2);
    auto* itf = static_cast<VekIPGMConnectTool*>(VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    const std::unique_ptr<VekConnect> blend(v == 2 ? CreateConnect(f, rules, a, out, c, 1, itf, VekSkillRunNow) : CreateConnect(f, rules, c, 1, a, out, itf, VekSkillRunNow));
    itf->Release();
    const int plate = v == 2 ? 1 : 0;
    for (blend->Beginning(); blend->Next();) {
      ++pieces;
      VekCurve* g = blend->GetPiece()->GetGuide(plate);
      if (!g) { j += "no guide "; continue; }
      const double l = std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(g))->GetLength();
      all += l;
      if (show) printf("  guide of %.5f\\n", l);
    }
  } catch (const VekError::ThrowSmartPtr& e) { j += string("error ") + e->GetMessageText().ConvertToChar(); }
  const double t = std::chrono::duration<double>(std::chrono::steady_clock::now() - t0).count();
  // rings: the inner guide is smaller by as much as the outer one is larger
  if (std::fabs(all - want) > 0.005 * want) { snprintf(b, 300, "%s %.5g for %.5g in %d pieces ", all < want ? "MISSING" : "EXTRA", all, want, pieces); j += b; }
  if (t > 2) j += "slow ";
  snprintf(b, 300, "%d %s L%g %s%d off%d %.3fs | ", q, s.name.c_str(), L, kNames[v], v ? d : 0, 0, t);
  if (show) printf("%s%s\\n", b, j.c_str());
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(f);
  return string(b) + j;
}
int main(int n, char** v) {
  struct rlimit lim = {6000000000ul, 6000000000ul};
  setrlimit(RLIMIT_AS, &lim);
  if (n == 2) { one(atoi(v[1]), true); return 0; }
  runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); });
}
'''
open('f.cpp','w').write(s)
