// Fits: parts that miss each other by a little, or interfere by a little: near SEEDS [FILTER [v]]
#include "scenes.h"
// Runs one case for each part, seed, gap and entry of Hows(). Apart gets a lambda that shifts part
// a by the gap, intersects the pair and returns one line with a verdict word.
int main(int argc, char** argv) {
  const int seeds = argc > 1 ? atoi(argv[1]) : 1; const char* filter = argc > 2 ? argv[2] : ""; const bool verbose = argc > 3;
  struct rlimit l{6000000000ull, 6000000000ull}; setrlimit(RLIMIT_AS, &l);
  const char* names[] = {"shaft-in-bore", "roller-on-plate", "pipes-side-by-side", "pipes-crossing-on-top", "ball-on-plate", "ball-in-wider-pipe", "taper-roller-on-plate", "barrel-on-plate", "wheel-on-rail",
    "cam-flat-follower", "cam-ball-follower", "pipe-on-saddle", "slot-mill-in-slot", "slot-mill-at-flank", "half-round-on-plate", "balls-in-a-row", "ring-on-plate", "ball-in-race", "square-tube-corner-on-tube"};
  const double gaps[] = {.003, .005, .01, .02, .05, .1, .5, -.003, -.005, -.01, -.02, -.05, -.1, -.5};
  for (auto name : names) for (int seed = 0; seed < seeds; ++seed) for (size_t gi = 0; gi < 14; ++gi) for (size_t h = 0; h < Hows().size(); ++h) {
    const double gap = gaps[gi]; const auto& how = Hows()[h];
    // Gaps of +-.003 are left out where typed exceeds 4e-4; from .005 on no entry is skipped.
    if (std::fabs(gap) < .004 && how.typed > 4e-4) continue;
    // World and argument order come from one sum, which saves two more loops: seed 0, gi 7, h 0
    // give w 2 and x 1, so the id ends in :w2:swap.
    const int w = (seed + gi + h) % 5, x = (seed + gi + h) / 5 % 2; char id[200];
    snprintf(id, 200, "%s:%d:%s:gap%g:w%d%s", name, seed, how.name, gap, w, x ? ":swap" : "");
    if (*filter && !strstr(id, filter)) continue;
    Apart(id, [&] {
      // The generator depends on seed alone, so one seed gives the same dimensions at each gap.
      Rng g(seed * 977 + 5); Scene s = scenes.at(name)(g); const Frame& f = Worlds()[w];
      { Model m; VekSurface* a = m.Make(s.a, {}, {Rep::Exact}); const P c = s.w.points.empty() ? s.w.touch[0][s.w.touch[0].size() / 2] : s.w.points[0];
        VekSurParam q; if (!a->InvertPoint(c, q)) return std::string("NOPLACE");
        V n; a->EvalNormal(q, n); double u, v; q.GetParams(u, v); double side = 0; const double e = .05;
        // Points .05 away in u and v show which way the face bends. On a shaft with outward normal
        // they fall behind n, side is negative, and a positive gap moves a against n, away from b.
        for (double du : {-e, e}) side += (a->EvalPoint(a->CreateParam(u + du, v)) - c) * n;
        for (double dv : {-e, e}) side += (a->EvalPoint(a->CreateParam(u, v + dv)) - c) * n;
        s.a.f.o = s.a.f.o + n * (side > 0 ? gap : -gap); }
      Model m; VekSurface *a = m.Make(s.a, f, how.a), *b = m.Make(s.b, f, how.b);
      if (!a || !b) return std::string("NULL");
      const Found r = x ? Meet(m, b, a) : Meet(m, a, b);
      if (verbose) for (size_t i = 0; i < r.curves.size(); ++i) printf("  curve of %g, sign %d, crossing %d, from (%.4f %.4f %.4f)\n", Length(r.curves[i]), r.sign[i], r.crossing[i], r.curves[i][0][0], r.curves[i][0][1], r.curves[i][0][2]), fflush(stdout);
      // An overlap turns a touch line into two crossing lines, hence twice its length.
      char out[200]; double told = 0, want = 0; for (auto& c : r.curves) told += Length(c); for (auto& t : s.w.touch) want += 2 * Length(t);
      // Half width of the overlap: gap -.02 and bend 100 give d = 2, so the length may differ by
      // 2% plus 16.
      const char* word = "ok"; const double d = std::sqrt(2 * std::fabs(gap) * s.w.bend);
      if (!r.error.empty()) return "ERROR " + r.error;
      if (r.seconds > 2) word = "SLOW"; else if (gap > 0) word = r.curves.size() + r.points.size() + r.regions ? "MEETS" : "ok";
      else if (r.regions) word = "REGION"; else if (r.curves.empty()) word = r.points.empty() ? "LOST" : "POINT";
      else if (r.points.size()) word = "POINTS";
      else if (want > 0 && std::fabs(told - want) > .02 * want + 8 * d) word = told < want ? "PART" : "MORE";
      else { int c = 0; for (int k : r.crossing) c += k != VekIntersectionCrossingTrue; if (c) word = "TOUCH"; }
      snprintf(out, 200, "%s told %.3f in %zu, points %zu, regions %d, about %.3f, t %.2f", word, told, r.curves.size(), r.points.size(), r.regions, want, r.seconds); return std::string(out);
    });
  }
}
