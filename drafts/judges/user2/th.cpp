// The same questions from two threads at once, on shared surfaces.
#include "scenes9.h"
#include <thread>
// Two threads put the same question about the same two surfaces, then it is asked once more alone
// as the reference. Each run has its own rules and its own slot in x, so the runs share only the
// factory and the surfaces.
static string one(int q, bool) {
  static vector<Make> all; if (all.empty()) for (auto* l : {&kScenes, &kScenes2, &kScenes3, &kScenes5, &kScenes6}) for (Make m : *l) if (m != crater) all.push_back(m);
  Rng r(q + 1); const double L = r.of({20.0, 350.0, 5000.0});
  Scene s = all[q % all.size()](r, L);
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSurface *a = build(f, s.a, Motion(), 3), *c = build(f, s.b, Motion(), 3);
  Answer x[3];
  auto run = [&](int i) { VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration(); x[i] = ask(f, rules, a, c); VekSoftwareConfigurationRelease(rules, nullptr); };
  // Both joins must come before run(2), or the reference wouldn't be computed alone.
  std::thread t(run, 0), u(run, 1); t.join(), u.join(); run(2);
  string j;
  for (int i = 0; i < 2; ++i) {
    double p = 0, o = 0; for (auto& k : x[i].curves) p += k.length; for (auto& k : x[2].curves) o += k.length;
    // Only the counts, the error text and the total length are compared: a total of 5000 may
    // differ by about 0.005.
    if (x[i].curves.size() != x[2].curves.size() || x[i].points.size() != x[2].points.size() || std::fabs(p - o) > 1e-6 * (1 + o) || x[i].error != x[2].error) j = "EXTRA differs between threads";
  }
  VekCloseOzmContainer(f);
  char b[200]; snprintf(b, 200, "%d %s L%g typed3 off0 0s | ", q, s.name.c_str(), L);
  return b + j;
}
int main(int n, char** v) { runAll(atoi(v[1]), atoi(v[2]), 1, [](int q) { return one(q, false); }, 5); }
