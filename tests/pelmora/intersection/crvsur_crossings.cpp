// Where a curve meets a surface, against a dense search on random curves and surfaces of all kinds that were moved so
// that they do meet. PELMORA_LONG_RUN=1000 tries that many of each pair of kinds and prints what was missed;
// PELMORA_KIND=torus those with that kind alone.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <map>
#include <sstream>

#include "DenseMeeting.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCurve.h"
#include "VekError.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathTransformation.h"
#include "VekSurface.h"
#include "VekTransfoManager.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

namespace {

// Check fills one of these for a single run, and Add joins them into rows: counts, seconds and
// evaluations are summed, while `worst` keeps the longest single run.
struct Tally {
  int tried = 0, meetings = 0, missed = 0, twice = 0, apart = 0, failed = 0;
  double time = 0, worst = 0;
  long evaluations = 0;
  void Add(const Tally& t) {
    tried += t.tried, meetings += t.meetings, missed += t.missed, twice += t.twice, apart += t.apart;
    failed += t.failed, time += t.time, evaluations += t.evaluations, worst = std::max(worst, t.worst);
  }
};

// `notes` tells the faults.
Tally Check(const TestModel& model, RandomSurfaces& random, VekCurve* curve, VekSurface* surface,
            const VekSurLimits& area, std::ostream& notes) {
  // The resolution of the model's factory is the yardstick for every distance below. The
  // operator's answers are judged in two directions: what it reports must be a true meeting told
  // once, and what the dense search finds must be among its answers.
  const double tolerance = model.factory->GetResolution();
  Tally tally;
  tally.tried = 1;
  VekIntersectionCrvSurCx2 op(model.factory, model.newest, curve, surface);
  VekCrvLimits limits = curve->GetLimits();
  // On a draw of 0 the curve is cut to a random stretch. `limits` has to follow, since the
  // operator, the dense search and the containment test must all speak of the same stretch.
  if (random.Integer(0, 3) == 0) {
    VekCrvParam ends[2];
    for (VekCrvParam& end : ends) end.SetParam(random.Number(0, 1), curve->GetLimits());
    limits = VekCrvLimits(ends[0], ends[1], 1);
    op.SetCurveLimits(limits);
  }
  op.SetSurfaceLimits(area);
  // Only Run lies between the two clock readings, so neither the setup nor the dense search counts
  // towards the time.
  const auto start = std::chrono::steady_clock::now();
  try {
    op.Run();
  } catch (const VekError::ThrowSmartPtr& error) {
    // A failed run still counts as tried, but it adds no time, evaluations or meetings, since
    // there are no results to compare.
    tally.failed = 1;
    notes << "error " << error->GetMsgId() << ", " << error->GetParameter(1) << "\n";
    return tally;
  }
  tally.worst = tally.time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  tally.evaluations = op.GetNumberOfEvaluations();
  const DenseMeetings dense(curve, limits, surface, area);
  using Place = DenseMeetings::Place;
  std::vector<Place> points;
  while (op.NextPoint()) {
    const VekCrvParam w = op.GetCurveParam();
    const VekSurParam uv = op.GetSurfaceParam();
    const double apart = curve->EvalPoint(w).DistanceTo(surface->EvalPoint(uv));
    // The point is kept before it is judged, so even one that is reported as apart takes part in
    // the later search for duplicates and misses.
    points.push_back({w.GetParam(), uv.GetParamU(), uv.GetParamV(), apart});
    // The slack of 1e-5 leaves room for rounding right at the tolerance. A point that is close
    // enough but outside the curve limits or the area also counts as apart.
    if (apart <= tolerance * (1 + 1e-5) && limits.IsContaining(w, 1e-9) && area.IsContaining(uv, 1e-9)) continue;
    ++tally.apart;
    notes << apart << " apart at " << w.GetParam() << ", " << uv.GetParamU() << ", " << uv.GetParamV() << "\n";
  }
  // Both sides of a seam are told.
  const auto areTwins = [&](const Place& a, const Place& b) {
    // Two points are twins if their u or v differ by nearly the whole extent of the area. With u
    // from 0 to 6.28, values of 0.01 and 6.27 differ by 6.26, more than 0.99 * 6.28 = 6.22, and so
    // may both be reported.
    double low[2], high[2];
    area.GetExtremities(low[0], low[1], high[0], high[1]);
    return std::fabs(a.u - b.u) > 0.99 * (high[0] - low[0]) || std::fabs(a.v - b.v) > 0.99 * (high[1] - low[1]);
  };
  for (size_t i = 0; i < points.size(); ++i)
    for (size_t k = 0; k < i; ++k) {
      const Place &a = points[i], &b = points[k];
      // The speed turns a difference of parameters into a length. At a speed of 50 and a tolerance
      // of 1e-6, parameters within 2e-8 of each other are candidates for the same meeting. Each
      // pair is looked at once, so a point told three times can count as three.
      const double speed = curve->EvalFirstDeriv(curve->CreateParam(a.w)).Norm();
      if (std::fabs(a.w - b.w) * speed > tolerance || areTwins(a, b) || !dense.StaysOn(a, b, tolerance)) continue;
      ++tally.twice;
      notes << "twice at " << a.w << ", " << a.u << ", " << a.v << " and " << b.w << ", " << b.u << ", " << b.v << "\n";
    }
  // The dense search asks for 0.9 of the tolerance, yet matches are granted 1.1 of it, so a
  // meeting that lies just at the tolerance isn't called missed because of rounding.
  for (const Place& meeting : dense.Find(0.9 * tolerance)) {
    ++tally.meetings;
    bool isFound = false;
    for (const Place& point : points) isFound = isFound || dense.StaysOn(meeting, point, 1.1 * tolerance);
    // A meeting may also be covered by a confusion instead of a point. The walk over the
    // confusions has to begin anew for each meeting, as the one before may have used it up.
    for (op.BeginningCurve(); !isFound && op.NextCurve();) {
      const VekMathSetOfPointsNDTwoTangents* track = op.GetSetOfPoints();
      // Of each track only the point nearest in w is compared. For a meeting at w = 0.22 and track
      // points at 0.1, 0.2 and 0.3, that is the one at 0.2. The columns are read as w, u, v.
      double from = HUGE_VAL;
      Place near = meeting;
      for (int i = 0; i < track->GetNumberOfPoints(); ++i)
        if (std::fabs((*track)[i][0] - meeting.w) < from)
          from = std::fabs((*track)[i][0] - meeting.w), near = {(*track)[i][0], (*track)[i][1], (*track)[i][2], 0};
      isFound = dense.StaysOn(meeting, near, 1.1 * tolerance);
    }
    if (isFound) continue;
    ++tally.missed;
    notes << meeting.distance << " apart at " << meeting.w << ", " << meeting.u << ", " << meeting.v << " was missed; "
          << points.size() << " points, " << op.GetNumberOfCurves() << " confusions\n";
  }
  return tally;
}

// A copy of the curve that meets the surface in an area: at any angle, at one degree, at a hundredth of one, or
// tangentially; inside or at ends and borders.
VekCurve* MakeMeet(const TestModel& model, RandomSurfaces& random, const VekCurve* curve, const VekSurface* surface,
                   const VekSurLimits& area) {
  VekCrvParam w;
  // On a draw of 0 the place is put exactly on an end of the curve instead of anywhere along it.
  w.SetParam(random.Integer(0, 9) ? random.Number(0, 1) : random.Integer(0, 1), curve->GetLimits());
  VekMathPoint at;
  VekMathVector along;
  curve->Eval(w, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &along);
  // Written as a negation so that a NaN length is caught as well as a vanishing one. Normalize and
  // the frame built on `along` need a usable direction.
  if (!(along.Norm() > 1e-9)) along = random.Direction();
  along.Normalize();
  VekSurParam uv;
  uv.SetParam(random.Integer(0, 9) ? random.Number(0, 1) : random.Integer(0, 1), random.Number(0, 1), area);
  const VekMathPoint to = surface->EvalPoint(uv);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Both frames have the same directions, so this is a pure shift of `at` onto `to`. It stands for
  // the case of any angle, and stays in force where the surface gives no normal.
  VekMathTransformation move(VekMathAxis(at, x, y, z), VekMathAxis(to, x, y, z));
  VekMathVector normal;
  if (const int angles = random.Integer(0, 9); angles <= 4 && surface->EvalNormal(uv, normal)) {
    // Draws 0 and 1 give a tangential meeting, 2 and 3 one degree, and 4 a hundredth of a degree.
    const double angle = (angles <= 1 ? 0 : angles <= 3 ? 1 : 0.01) * VekPI / 180;
    // The cross products make `flat` perpendicular to the normal, thus tangent to the surface, and
    // `aside` perpendicular to the curve. Tilting `flat` towards the normal by the angle then
    // gives the wanted direction of the curve.
    VekMathVector flat = random.Direction() ^ normal, aside = random.Direction() ^ along;
    flat.Normalize(), aside.Normalize();
    const VekMathVector way = flat * std::cos(angle) + normal * std::sin(angle);
    VekMathVector across = way ^ normal;
    across.Normalize();
    // The third direction of both frames is the cross product of the first two, so both have the
    // same handedness and the curve is turned, not mirrored. `along` lands on `way`.
    move.Set(VekMathAxis(at, along, aside, along ^ aside), VekMathAxis(to, way, across, way ^ across));
  }
  VekTransfoManager manager(move, model.factory, VekTransfoManager::kCopy, nullptr);
  manager.Add(curve);
  manager.Run();
  return static_cast<VekCurve*>(manager.ReadImage(curve));
}

struct Table {
  std::map<std::string, Tally> rows;
  void Print() const {
    Tally all;
    std::printf("%-38s %7s %9s %7s %6s %6s %7s %9s %9s %8s\n", "pair", "tried", "meetings", "missed", "twice", "apart",
                "failed", "us each", "worst us", "evals");
    // Times are kept in seconds and shown in microseconds. The evaluations per try are an integer
    // division, so 7 over 2 tries shows as 3.
    const auto print = [](const char* name, const Tally& t) {
      std::printf("%-38s %7d %9d %7d %6d %6d %7d %9.1f %9.0f %8ld\n", name, t.tried, t.meetings, t.missed, t.twice,
                  t.apart, t.failed, 1e6 * t.time / t.tried, 1e6 * t.worst, t.evaluations / t.tried);
    };
    for (const auto& [name, tally] : rows) print(name.c_str(), tally), all.Add(tally);
    print("all", all);
  }
};

}  // namespace

TEST(CurveSurfaceCrossings, FindsWhatADenseSearchFinds) {
  constexpr int kUsual = 2;
  const int n = RunLength(kUsual);
  std::vector<std::string> kinds;
  for (const std::string& kind : RandomCurves::Kinds())
    if (kind.find(" on ") == std::string::npos) kinds.push_back(kind);
  for (const char* kind : {"p-line on plane", "p-circle on cylinder"}) kinds.push_back(kind);
  // A fixed name that RandomCurves doesn't offer is replaced by the first curve on a surface that
  // it does offer.
  for (std::string& kind : kinds)
    if (const auto& all = RandomCurves::Kinds(); std::find(all.begin(), all.end(), kind) == all.end())
      kind = *std::find_if(all.begin(), all.end(),
                           [](const std::string& k) { return k.find(" on ") != std::string::npos; });
  Table table;
  // In a usual run only pairs with i + 3 * k divisible by 16 are tried, such as i = 1, k = 5 or i
  // = 4, k = 4, which spreads the few over both lists.
  for (size_t i = 0; i < kinds.size(); ++i)
    for (size_t k = 0; k < RandomSurfaces::Kinds().size(); ++k) {
      const std::string name = kinds[i] + ", " + RandomSurfaces::Kinds()[k];
      // Usually a few pairs of kinds stand for all.
      if (!IsWanted(name) || (RunLength(0) == 0 && (i + 3 * k) % 16 != 0)) continue;
      // Each block of up to 20 cases has its own model, released at the end of the block. With n =
      // 45 the blocks start at 0, 20 and 40, and the last holds five cases.
      for (int from = 0; from < n; from += 20) {  // many would fill the memory
        // Some models are far from the origin, some of another scale.
        const struct {
          double scale, size;
          VekMathPoint centre;
        } settings[] = {{1, 100, {}}, {1, 100, {}}, {1, 1e5, {3e5, -2e5, 1e5}}, {1e-3, 0.1, {}}, {1e3, 1e5, {}}};
        // The settings rotate with block and pair: from = 40, i = 1, k = 4 gives 7 % 5 = 2, the
        // model far from the origin.
        const auto& [scale, size, centre] = settings[(static_cast<size_t>(from) / 20 + i + k) % 5];
        TestModel model(scale);
        // The seed depends on n too, so a case comes back only with the same run length. MakeMeet
        // and Check draw from `random` as well, so an added or dropped draw changes the cases
        // after it in the block.
        const unsigned seed = static_cast<unsigned>(from + 1000003 * n) + 17 * static_cast<unsigned>(i + 100 * k);
        RandomSurfaces random(model.factory, seed, size, centre);
        RandomCurves curves(model.factory, seed + 1, size, centre);
        for (int j = from; j < std::min(n, from + 20); ++j) {
          VekSurface* surface = random.Make(RandomSurfaces::Kinds()[k]);
          const VekSurLimits area = random.Integer(0, 2) ? surface->GetLimits() : random.PartOf(surface);
          VekCurve* curve = MakeMeet(model, random, curves.Make(kinds[i]), surface, area);
          ASSERT_NE(curve, nullptr) << name;
          std::ostringstream notes;
          notes.precision(12);
          table.rows[name].Add(Check(model, random, curve, surface, area, notes));
          if (notes.str().empty()) continue;
          // Faults fail the test only in a usual run; a long run prints them and goes on to the
          // table.
          if (RunLength(0) == 0) ADD_FAILURE() << name << "\n" << notes.str();
          std::printf("%s %d: %s", name.c_str(), j, notes.str().c_str());
        }
      }
    }
  if (RunLength(0) > 0) table.Print();
}
