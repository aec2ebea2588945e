// Contacts of machine parts: contacts SEEDS [FILTER [v]]
#include "scenes.h"
#include "gap.h"
// Intersects the two surfaces of each scene, in each way of giving them and in both orders, and
// judges the result against the wanted contact. Each case is a function handed to Apart with an id
// made of scene, seed, way, world and order; it builds its own model and returns the verdict as
// text.
int main(int argc, char** argv) {
  const int seeds = argc > 1 ? atoi(argv[1]) : 1; const char* filter = argc > 2 ? argv[2] : ""; const bool verbose = argc > 3;
  struct rlimit l{6000000000ull, 6000000000ull}; setrlimit(RLIMIT_AS, &l);
  for (auto& [name, make] : scenes) for (int seed = 0; seed < seeds; ++seed) {
    const auto& hows = Hows();
    for (size_t h = 0; h < hows.size(); ++h) for (int x = 0; x < 2; ++x) {
      // every way of giving it; worlds by turns, all of them over the seeds
      const int w = (seed * 2 + x + (int)h) % 5;
      const std::string id = name + ":" + std::to_string(seed) + ":" + hows[h].name + ":w" + std::to_string(w) + (x ? ":swap" : "");
      if (*filter && id.find(filter) == std::string::npos) continue;
      Apart(id, [&] {
        // Seeding inside the case gives each way and order of one seed the same scene.
        Rng g(seed * 977 + 5); const Scene s = make(g); Model m; const Frame& f = Worlds()[w];
        VekSurface *a = m.Make(s.a, f, hows[h].a), *b = m.Make(s.b, f, hows[h].b);
        if (!a || !b) return std::string("NULL");
        const Found r = x ? Meet(m, b, a) : Meet(m, a, b);
        // Samples 0, 32 and 64 are the start, middle and end of a curve.
        if (verbose) Clearance(m, a, b, s.w, f); if (verbose) { for (size_t i = 0; i < r.curves.size(); ++i) { auto& c = r.curves[i]; auto q = [](P p) { char b[99]; snprintf(b, 99, "(%.4f %.4f %.4f)", p[0], p[1], p[2]); return std::string(b); };
            printf("  curve %s - %s - %s sign %d crossing %d length %.4f\n", q(c[0]).c_str(), q(c[32]).c_str(), q(c[64]).c_str(), r.sign[i], r.crossing[i], Length(c)); }
          for (auto& p : r.points) printf("  point (%.4f %.4f %.4f)\n", p[0], p[1], p[2]); fflush(stdout); }
        return Judge(r, s.w, f, hows[h].typed);
      });
    }
  }
}
