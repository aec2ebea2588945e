/*
 * Intersects two surfaces and compares the result with contacts known beforehand, giving one
 * verdict word and its figures. Meet runs the operator and turns curves, points and errors into a
 * Found; Judge moves the wanted contacts into the world frame and weighs both sets of polygons by
 * length. Hows and Worlds list the representations and placements to try, and Apart runs a case in
 * a child process so that a crash or a hang costs only that case. Environment variables read along
 * the way change which operators and representations are used.
 */
#pragma once
#include "kit.h"
struct Scene { Part a, b; Want w; };
// A small generator whose sequence is fixed by its seed, so cases can be repeated. The added
// constant keeps seed 0 from giving state 0, which the shifts and xors would never leave; two
// steps are thrown away to mix small seeds.
struct Rng { uint64_t s; explicit Rng(uint64_t x) : s(x * 0x9E3779B97F4A7C15ull + 12345) { next(); next(); }
  uint64_t next() { s ^= s << 13; s ^= s >> 7; s ^= s << 17; return s; }
  // Gives 0 to n - 1 and needs n > 0. The lowest 20 bits are dropped before the remainder is
  // taken.
  int in(int n) { return int((next() >> 20) % n); }
  // Takes one draw per call, so adding or reordering calls in a scene changes all its later sizes.
  // The list must not be empty.
  template <class T> T of(std::initializer_list<T> l) { return *(l.begin() + in((int)l.size())); } };

// A VekError ends up in the error text, so callers check that first; curves gathered before the
// throw stay in the result. Other exceptions pass through to the caller.
inline Found Meet(Model& md, VekSurface* a, VekSurface* b) {
  Found f; const auto t0 = std::chrono::steady_clock::now();
  try {
    const bool pa = a->IsATypeOf(VekPlane::kType), pb = b->IsATypeOf(VekPlane::kType); VekSoftwareConfiguration* const rules = getenv("OLD") ? nullptr : md.rules;
    // With PLN set and a plane among the two, the plane goes first whichever argument it was; if
    // both are planes, a takes that place.
    const std::unique_ptr<VekIntersectionSurSur> op(getenv("PLN") && (pa || pb) ? VekCreateIntersectionPlnSur(md.m, rules, (VekPlane*)(pa ? a : b), pa ? b : a, VekSkillRunNow) : VekCreateIntersection(md.m, rules, a, b, VekSkillRunNow));
    // The operator runs while it is created, so this time covers the intersection itself but not
    // the reading and sampling of its results.
    f.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - t0).count();
    while (op->NextCurve()) {
      // sign and crossing grow in step with curves, so one index serves all three.
      f.sign.push_back(op->GetSignatureOn(a)); f.crossing.push_back(op->GetCrossingOn(a));
      VekEdgeCurve* e = op->GetEdgeCurve();
      f.curves.push_back(Sample(e));
    }
    while (op->NextPoint()) { VekSurParam u, v; op->GetSurParam(u, v); f.points.push_back(a->EvalPoint(u)); }
    f.regions = op->GetNumberOfSurfaces();
  } catch (VekError::ThrowSmartPtr& e) { f.error = ErrorText(e); if (f.error.empty()) f.error = "error"; }
  // Results go back to the units of the scene, so the tolerances in Judge hold at any UNIT: with
  // 0.001 every coordinate is multiplied by 1000.
  if (Unit() != 1) { const double k = 1 / Unit(); for (auto& c : f.curves) for (auto& p : c) p = P(p[0] * k, p[1] * k, p[2] * k); for (auto& p : f.points) p = P(p[0] * k, p[1] * k, p[2] * k); }
  return f;
}

// One word, then numbers.
inline std::string Judge(const Found& f, const Want& w, const Frame& world, double typed /*error of the numbers*/) {
  char out[300];
  if (!f.error.empty()) return "ERROR " + f.error.substr(0, 80);
  double sag = 0;  // of the polygons that are compared
  // An eighth of the second difference is the height of an arc over its chord: a step of 1 on
  // radius 10 gives 0.1 / 8 = 0.0125.
  const auto bend = [&](const Poly& p) { for (size_t i = 2; i < p.size(); ++i) sag = std::max(sag, ((p[i] - p[i - 1]) - (p[i - 1] - p[i - 2])).Norm() / 8); };
  // Wanted and found polygons both cut their corners, so the worst sag of each is taken
  // separately, and their sum gets a margin of a fifth.
  for (auto& p : w.touch) bend(p); for (auto& p : w.cross) bend(p); double sag0 = sag; sag = 0; for (auto& p : f.curves) bend(p); sag = 1.2 * (sag + sag0);
  // Near a tangent contact a small error in the numbers moves the curve by its square root. With
  // typed = 1e-3 and bend = 10 the last term is 2·sqrt(0.03) = 0.35. The floor of 1e-4 leaves some
  // room for exact parts too.
  const double tol = 0.02 + sag + 2 * std::sqrt(2 * std::max(1.5 * typed, 1e-4) * w.bend);
  vector<Poly> touch, cross, all; vector<P> points;
  // Contacts and crossings are kept apart for the check of the crossing flag, while all holds both
  // for the lengths.
  for (auto* l : {&w.touch, &w.cross}) for (auto& p : *l) { Poly q; for (auto& x : p) q.push_back(world.at(x)); (l == &w.touch ? touch : cross).push_back(q); all.push_back(q); }
  for (auto& p : w.points) points.push_back(world.at(p));
  double wanted = 0, missing = 0, told = 0, extra = 0, asCrossing = 0;
  // A wanted segment counts as missing when its midpoint is farther than tol from every found
  // curve; with no curves at all the whole length is missing.
  for (auto& p : all) for (size_t i = 1; i < p.size(); ++i) {
    const double l = p[i].DistanceTo(p[i - 1]); wanted += l;
    if (f.curves.empty() || Dist(p[i - 1] + (p[i] - p[i - 1]) * .5, f.curves) > tol) missing += l; }
  for (size_t c = 0; c < f.curves.size(); ++c) { auto& p = f.curves[c]; const double l = Length(p); told += l;
    for (size_t i = 1; i < p.size(); ++i) { const P m = p[i] + (p[i - 1] - p[i]) * .5; const double s = p[i].DistanceTo(p[i - 1]);
      // An absent class gets a huge distance, so the other one alone decides.
      const double dt = touch.empty() ? 1e300 : Dist(m, touch), dc = cross.empty() ? 1e300 : Dist(m, cross);
      if (std::min(dt, dc) > tol) { double pd = 1e300; for (auto& q : points) pd = std::min(pd, q.DistanceTo(m)); extra += s; }
      else if (dt < dc && f.crossing[c] == VekIntersectionCrossingTrue) asCrossing += s; } }
  int lost = 0, twice = 0, stray = 0;
  // A wanted point is lost with no found point within 2·tol and told twice with more than one.
  for (auto& q : points) { int n = 0; for (auto& p : f.points) n += p.DistanceTo(q) < tol * 2; lost += n == 0; twice += n > 1; }
  for (auto& p : f.points) { double d = 1e300; for (auto& q : points) d = std::min(d, q.DistanceTo(p)); stray += d > tol * 2; }
  // With 100 wanted and tol = 0.05 the slack is 1 + 0.2 = 1.2.
  const double slack = 0.01 * wanted + 4 * tol;
  const char* word = "ok";
  // The first test that holds gives the word, so later faults show only in the numbers. Missing
  // length must exceed both half the slack and 2 % of the wanted length, and above 95 % it becomes
  // LOST.
  if (f.seconds > 2) word = "SLOW";
  else if (w.regions != f.regions) word = "REGIONS";
  else if (missing > slack * .5 && missing > 0.02 * wanted) word = missing > .95 * wanted ? "LOST" : "PART";
  else if (lost) word = "NOPOINT";
  else if (extra > 1e-2) word = "EXTRA";
  else if (told > wanted + slack) word = "TWICE";
  else if (twice || stray) word = "POINTS";
  else if (asCrossing > slack) word = "CROSSING";
  std::snprintf(out, sizeof out, "%s wanted %.2f told %.2f in %zu missing %.2f extra %.2f points %zu/%zu lost %d twice %d stray %d regions %d t %.2f", word, wanted, told, f.curves.size(), missing, extra, f.points.size(), points.size(), lost, twice, stray, f.regions, f.seconds);
  return out;
}

// The places are: unmoved, shifted only, axes exchanged, turned by 30° about z, and oblique to all
// axes. Callers pick one by index, so a new order changes what an id means.
inline const vector<Frame>& Worlds() {
  static const double c = cos(pi / 6), s = .5;
  static const Frame g = [] { Frame a = FZ(P(120, -45.5, 310), V(1, 2, 3), V(1, 0, 0)); return a; }();
  static const vector<Frame> w = {{}, {P(125, -40.5, 300)}, {P(0, 250, 0), V(0, 1, 0), V(0, 0, 1), V(1, 0, 0)}, {P(0, 0, 0), V(c, s, 0), V(-s, c, 0), V(0, 0, 1)}, g};
  return w;
}
// typed is the error expected from both parts together. Rounding to 3 digits is off by up to 5e-4
// per coordinate, so "t3x" has 5e-4 and "t3", with both sides rounded, 1e-3. The tolerances of the
// judges grow with it.
struct How { const char* name; Rep a, b; double typed; };
inline const vector<How>& Hows() {
  using R = Rep;
  static const vector<How> h = {
    {"exact", {R::Exact}, {R::Exact}, 0}, {"swept1", {R::Swept}, {R::Exact}, 0}, {"swept2", {R::Exact}, {R::Swept}, 0}, {"nurbs1", {R::Nurbs}, {R::Exact}, 0},
    {"nurbs2", {R::Exact}, {R::Nurbs}, 0}, {"nurbs", {R::Nurbs}, {R::Nurbs}, 0}, {"origin3", {R::ExactTyped, 3}, {R::ExactTyped, 3}, 5e-4},
    {"t3x", {R::Typed, 3}, {R::Exact}, 5e-4}, {"xt3", {R::Exact}, {R::Typed, 3}, 5e-4}, {"t3", {R::Typed, 3}, {R::Typed, 3}, 1e-3},
    {"t4", {R::Typed, 4}, {R::Typed, 4}, 1e-4}, {"t4x", {R::Typed, 4}, {R::Exact}, 5e-5}, {"xt5", {R::Exact}, {R::Typed, 5}, 5e-6}, {"t6", {R::Typed, 6}, {R::Typed, 6}, 1e-6}};
  static const vector<How> placed = {{"p3", {R::Placed, 3}, {R::Placed, 3}, 1e-3}, {"p3x", {R::Placed, 3}, {R::Exact}, 5e-4}, {"xp3", {R::Exact}, {R::Placed, 3}, 5e-4}, {"p4", {R::Placed, 4}, {R::Placed, 4}, 1e-4}, {"p5", {R::Placed, 5}, {R::Placed, 5}, 1e-5}, {"p3t3", {R::Placed, 3}, {R::Typed, 3}, 1e-3}, {"t3p3", {R::Typed, 3}, {R::Placed, 3}, 1e-3}};
  // PLACED swaps in the other list entirely; the index of an entry also chooses the world in the
  // fillet cases, so the pairings change as well.
  if (getenv("PLACED")) return placed;
  return h;
}
// Runs `work` in a process of its own; prints its line. A crash or 20 s are told.
inline void Apart(const std::string& name, const std::function<std::string()>& work) {
  // The flush comes before fork because the child would otherwise inherit pending output and print
  // it again at its own first flush.
  std::fflush(stdout); int fd[2]; if (pipe(fd)) return;
  const pid_t pid = fork();
  // The alarm kills a hanging child by SIGALRM, which the parent recognises below. An exception of
  // a type not caught here aborts the child and is told as a crash.
  if (!pid) { close(fd[0]); alarm(20); std::string s; try { s = work(); } catch (VekError::ThrowSmartPtr& e) { s = "ERROR " + ErrorText(e); } catch (std::exception& e) { s = std::string("ERROR std ") + e.what(); }
    // _exit leaves without running the exit handlers and static destructors copied from the
    // parent.
    if (write(fd[1], s.data(), s.size()) < 0) _exit(1); _exit(0); }
  // The parent must close its own write end, or read would never see the end of the data. It reads
  // everything before waiting, since a child blocked on a full pipe would never finish.
  close(fd[1]); std::string s; char b[4096]; ssize_t n; while ((n = read(fd[0], b, sizeof b)) > 0) s.append(b, n); close(fd[0]);
  int st = 0; waitpid(pid, &st, 0);
  // Death by a signal replaces whatever text had arrived.
  if (WIFSIGNALED(st)) s = WTERMSIG(st) == SIGALRM ? "HANG 20 s" : "CRASH signal " + std::to_string(WTERMSIG(st));
  std::printf("%s %s\n", name.c_str(), s.c_str());
}
