// A corrugated wire touches a plate, a pipe, a ball: curves against surfaces
#include "scenes.h"
#include <pelmora/intersection/VekIntersectionCrvSur.h>
#include <pelmora/intersection/VekIntersectionCrvCrv.h>
// Counts the touches between a wave of half circles and a flat plate, then between the same wave
// and a straight line. The troughs reach down to height 0, where plate and line lie, so the
// printed points can be held against n.
int main(int argc, char** argv) { 
  // For n = 2 the half circles are centred at 10, 14, 18 and 22, alternately lower and upper.
  for (int n : {2, 3, 4, 6}) for (int how = 0; how < 3; ++how) { Model m; const double r = 2; Profile p; for (int i = 0; i < n; ++i) { p.arc(10 + 4 * r * i, r, r, pi, 2 * pi); p.arc(10 + 4 * r * i + 2 * r, r, r, pi, 0); }
    Part q{kRevolve, {}, p, 0, 1}; VekCurve* c = m.MakeProfile(q, {}); VekSurface* s = m.Make(Plane({}, -100, -100, 100, 100), {}, how ? Rep{Rep::Nurbs} : Rep{Rep::Exact});
    VekCurve* line = m.m->CreateLine(P(-100, 0, 0), P(100, 0, 0));
    const std::unique_ptr<VekIntersectionCrvSur> o(VekCreateIntersection(m.m, m.rules, c, s, VekSkillRunNow)); const std::unique_ptr<VekIntersectionCrvCrv> l(VekCreateIntersection(m.m, m.rules, c, line, VekSkillRunNow));
    printf("n %d, %s plate: %d points, %d stretches; line: %d points\n", n, how ? "NURBS" : "exact", o->GetNumberOfPoints(), o->GetNumberOfCurves(), l->GetNumberOfPoints()); if (how == 1) break; } }
