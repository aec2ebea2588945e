// Where two curves meet, against a dense search on random curves of all kinds that were moved so that they do meet.
// PELMORA_LONG_RUN=1000 tries that many of each pair of kinds and prints what was missed; PELMORA_KIND=circle those
// with that kind alone.
#include <gtest/gtest.h>

#include <chrono>
#include <cmath>
#include <map>
#include <sstream>

#include "DenseSearch.h"
#include "RandomCurves.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCurve.h"
#include "VekError.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathTransformation.h"
#include "VekPCurve.h"
#include "VekSurParam.h"
#include "VekSurface.h"
#include "VekTransfoManager.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

namespace {

// Each call of Check gives one tally with tried at 1, and Table adds them up per pair. Time is in
// seconds and stays 0 when the run threw, so such a run still lowers the printed mean.
struct Tally {
  int tried = 0, meetings = 0, missed = 0, twice = 0, apart = 0, failed = 0;
  double time = 0;
  int Faults() const { return missed + twice + apart + failed; }
  void Add(const Tally& t) {
    tried += t.tried, meetings += t.meetings, missed += t.missed, twice += t.twice, apart += t.apart;
    failed += t.failed, time += t.time;
  }
};

using Curves = const VekCurve* const[2];

// Two places that are one: the curves stay together between them, perhaps over the closing point of a curve.
bool IsSame(Curves curves, const VekCrvLimits limits[2], const double a[2], const double b[2], double reach) {
  // For each curve, the parameters that may stand for b: b itself and, on a closed curve, the
  // other end of its limits when b lies close to one end.
  std::vector<double> ways[2];
  for (int i = 0; i < 2; ++i) {
    ways[i] = {b[i]};
    const double low = limits[i].GetLowParam(), high = limits[i].GetHighParam();
    // Closed is judged at the ends of the limits, so a trimmed circle counts as open and keeps b
    // alone.
    if (curves[i]->EvalPoint(limits[i].GetLow()).DistanceTo(curves[i]->EvalPoint(limits[i].GetHigh())) > reach)
      continue;
    // The speed turns a parameter difference into a length. With a reach of 0.001 and a speed of
    // 2, b counts as close to an end within 0.002 of parameter.
    const double speed = curves[i]->EvalFirstDeriv(curves[i]->CreateParam(b[i])).Norm();
    if ((b[i] - low) * speed <= 4 * reach) ways[i].push_back(high);
    if ((high - b[i]) * speed <= 4 * reach) ways[i].push_back(low);
  }
  // Either curve may pass its closing point without the other, so each way of the first is tried
  // with each way of the second.
  for (const double x : ways[0])
    for (const double y : ways[1]) {
      const double way[2] = {x, y};
      if (StayTogether(curves, a, way, reach)) return true;
    }
  return false;
}

// Where a surface folds, places that are apart on it meet in space: p-curves are not asked for that.
bool IsFold(Curves curves, const double w[2]) {
  // True only for two p-curves on the same surface whose places on it are more than 100
  // resolutions apart. A curve of another type ends the loop first, which also keeps the cast
  // below valid.
  VekSurParam on[2];
  for (int i = 0; i < 2; ++i) {
    if (!curves[i]->IsATypeOf(VekPCurve::kType)) return false;
    static_cast<const VekPCurve*>(curves[i])->GetSurParam(curves[i]->CreateParam(w[i]), on[i]);
  }
  return on[0].GetReference() == on[1].GetReference() &&
         std::hypot(on[0].GetParamU() - on[1].GetParamU(), on[0].GetParamV() - on[1].GetParamV()) >
             100 * curves[0]->GetToleranceObject().Resolution();
}

// `notes` tells the faults.
Tally Check(const TestModel& model, RandomCurves& random, VekCurve* first, VekCurve* second, std::ostream& notes) {
  // Runs the operator once, then asks three things: whether its points lie on both curves, whether
  // a place is told twice, and whether each place of the dense search is among its points or
  // confusions.
  Curves curves = {first, second};
  VekCrvLimits limits[2] = {first->GetLimits(), second->GetLimits()};
  const double tolerance = model.factory->GetResolution();
  Tally tally;
  tally.tried = 1;
  VekIntersectionCrvCrvCx2 op(model.factory, model.newest, first, second);
  for (int i = 0; i < 2; ++i) {
    // Only a draw of 0 trims the curve, to a stretch between two random parameters of it.
    if (random.Integer(0, 3)) continue;
    VekCrvParam ends[2];
    for (VekCrvParam& end : ends) end.SetParam(random.Number(0, 1), curves[i]->GetLimits());
    // Kept here as well as given to the operator: the dense search and the tests for closing
    // points must work on the same stretch, or they would ask for places outside it.
    limits[i] = VekCrvLimits(ends[0], ends[1], 1);
    op.UseLimits(i ? nullptr : &limits[0], i ? &limits[1] : nullptr);
  }
  if (random.Integer(0, 3) == 0) op.SetPlaneMethod(1);
  const auto start = std::chrono::steady_clock::now();
  try {
    op.Run();
  } catch (const VekError::ThrowSmartPtr& error) {
    // After an error there is no result to compare, so the run counts as failed and nothing else
    // is looked at.
    tally.failed = 1;
    notes << "error " << error->GetMsgId() << ", " << error->GetParameter(1) << "\n";
    return tally;
  }
  // Covers Run alone; the operator was built and given its limits before the clock started.
  tally.time = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  struct Place {
    double w[2];
  };
  std::vector<Place> points;
  while (op.NextPoint()) {
    const VekCrvParam w[2] = {op.GetCurveParam(first, 1), op.GetCurveParam(second, 2)};
    points.push_back({{w[0].GetParam(), w[1].GetParam()}});
    const double apart = first->EvalPoint(w[0]).DistanceTo(second->EvalPoint(w[1]));
    // The small surplus allows for rounding in a point that lies just at the tolerance.
    if (apart <= tolerance * (1 + 1e-5)) continue;
    ++tally.apart;
    notes << apart << " apart at " << w[0].GetParam() << ", " << w[1].GetParam() << "\n";
  }
  // The closing point of a curve may stand at both of its ends.
  const auto areEnds = [&](const Place& a, const Place& b) {
    for (int i = 0; i < 2; ++i) {
      // On limits from 0 to 10, parameters 0.001 and 9.999 differ by 9.998, more than 9.99, and
      // are opposite ends. One such curve is enough for the pair of points to be let through.
      const double low = limits[i].GetLowParam(), high = limits[i].GetHighParam();
      if (std::fabs(a.w[i] - b.w[i]) > 0.999 * (high - low)) return true;
    }
    return false;
  };
  for (size_t i = 0; i < points.size(); ++i)
    for (size_t k = 0; k < i; ++k) {
      if (areEnds(points[i], points[k])) continue;
      const auto at = [&](size_t j) { return first->EvalPoint(first->CreateParam(points[j].w[0])); };
      // Close in space is not enough, as a curve may pass one place twice. Only if both curves
      // also stay together between the two points are they one place told twice.
      if (at(i).DistanceTo(at(k)) > tolerance || !IsSame(curves, limits, points[i].w, points[k].w, tolerance)) continue;
      ++tally.twice;
      notes << "twice at " << points[i].w[0] << ", " << points[i].w[1] << " and " << points[k].w[0] << ", "
            << points[k].w[1] << "\n";
    }
  // The search takes only places closer than 0.9 of the tolerance, and the comparisons below allow
  // 1.1 of it. A place at the very edge of the tolerance is thus no fault either way.
  for (const DenseMeeting& meeting : FindMeetingsDensely(curves, limits, 0.9 * tolerance)) {
    ++tally.meetings;
    // A meeting at a fold counts among the meetings but never as missed.
    bool isFound = IsFold(curves, meeting.w);
    for (const Place& point : points) isFound = isFound || IsSame(curves, limits, meeting.w, point.w, 1.1 * tolerance);
    // A place that one of the curves passes twice is one point.
    for (const Place& point : points)
      for (int i = 0; i < 2; ++i) {
        const VekMathPoint at = curves[i]->EvalPoint(curves[i]->CreateParam(meeting.w[i]));
        // It is enough that one of the curves has nearly the same parameter and place at both; the
        // parameter on the other curve may be quite different.
        isFound = isFound || (std::fabs(point.w[i] - meeting.w[i]) <= 4 * tolerance &&
                              at.DistanceTo(curves[i]->EvalPoint(curves[i]->CreateParam(point.w[i]))) <= 2 * tolerance);
      }
    // Each meeting goes through the confusions anew, hence the return to the beginning. The loop
    // stops at the first one that holds the meeting.
    for (op.BeginningCurve(); !isFound && op.NextCurve();) {
      VekCrvParam ends[2][2];
      // The first index tells the end of the confusion, the second one the curve.
      op.GetFirstConfusionParam(ends[0][0], ends[0][1]), op.GetSecondConfusionParam(ends[1][0], ends[1][1]);
      // Inside means that the parameters on both curves lie within the confusion. One curve alone
      // would also accept another pass of the other curve.
      isFound = true;
      for (int i = 0; i < 2; ++i)
        isFound = isFound && VekCrvLimits(ends[0][i], ends[1][i], 1).IsContaining(curves[i]->CreateParam(meeting.w[i]));
      // A meeting a little beyond an end is still covered if the curves stay together from there
      // to that end.
      for (const auto& end : ends) {
        const double w[2] = {end[0].GetParam(), end[1].GetParam()};
        isFound = isFound || IsSame(curves, limits, meeting.w, w, 1.1 * tolerance);
      }
    }
    if (isFound) continue;
    ++tally.missed;
    notes << meeting.distance << " apart at " << meeting.w[0] << ", " << meeting.w[1] << " was missed; "
          << points.size() << " points, " << op.GetNumberOfCurves() << " confusions\n";
  }
  return tally;
}

// A copy of the second curve that meets the first one: at any angle, at one degree, or tangentially; inside or at ends.
VekCurve* MakeMeet(const TestModel& model, RandomCurves& random, const VekCurve* first, const VekCurve* second,
                   bool isFlat) {
  // Takes a place and a tangent on each curve, then moves a copy of the second so that the places
  // coincide and, in some draws, the tangents enclose a given angle.
  const VekCurve* curves[2] = {first, second};
  VekMathPoint at[2];
  VekMathVector along[2], across[2];
  for (int i = 0; i < 2; ++i) {
    VekCrvParam w;
    // A draw of 0 out of ten takes one of the two ends instead of a place anywhere on the curve.
    w.SetParam(random.Integer(0, 9) ? random.Number(0, 1) : random.Integer(0, 1), curves[i]->GetLimits());
    curves[i]->Eval(w, VekCrvEvalCommand::EvalUpToFirstDerivative, &at[i], &along[i]);
    // Where the curve stands still there is no tangent to normalize, and any direction does.
    // Written with a negation, the test also catches a tangent that is not a number.
    if (!(along[i].Norm() > 1e-9)) along[i] = random.Direction();
    along[i].Normalize();
    // For a flat pair this is the normal of the curve within the plane, so that the turn below
    // does not lift the copy out of it.
    across[i] = (isFlat ? VekMathVector(0, 0, 1) : random.Direction()) ^ along[i];
    across[i].Normalize();
  }
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Both axis systems have the same directions, so this only shifts. It stays so for draws 4 to 9,
  // and the curves meet at whatever angle they have.
  VekMathTransformation move(VekMathAxis(at[1], x, y, z), VekMathAxis(at[0], x, y, z));
  if (const int angles = random.Integer(0, 9); angles <= 3) {
    // Draws 0 and 1 make the curves tangential, 2 and 3 put one degree between them.
    const double angle = angles <= 1 ? 0 : VekPI / 180;
    // The frame of the first curve, turned by the angle: at one degree, 0.99985 along and 0.01745
    // across. Both frames get their third axis as a cross product, so the move is a rotation
    // without a mirror.
    const VekMathVector to = along[0] * std::cos(angle) + across[0] * std::sin(angle),
                        aside = across[0] * std::cos(angle) - along[0] * std::sin(angle);
    move.Set(VekMathAxis(at[1], along[1], across[1], along[1] ^ across[1]), VekMathAxis(at[0], to, aside, to ^ aside));
  }
  VekTransfoManager manager(move, model.factory, VekTransfoManager::kCopy, nullptr);
  manager.Add(second);
  manager.Run();
  return static_cast<VekCurve*>(manager.ReadImage(second));
}

// Rows are kept by the name of the pair, so they print in alphabetical order.
struct Table {
  std::map<std::string, Tally> rows;
  void Add(const TestModel& model, RandomCurves& random, VekCurve* first, VekCurve* second, const std::string& pair,
           int rank) {
    std::ostringstream notes;
    notes.precision(12);
    rows[pair].Add(Check(model, random, first, second, notes));
    if (notes.str().empty()) return;
    // Only a normal run fails here. A long run just prints its faults, and goes on to the table.
    if (RunLength(0) == 0) ADD_FAILURE() << pair << "\n" << notes.str();
    std::printf("%s %d: %s", pair.c_str(), rank, notes.str().c_str());
  }
  void Print() const;
};

void Table::Print() const {
  Tally all;
  std::printf("%-38s %7s %9s %7s %6s %6s %7s %9s\n", "pair", "tried", "meetings", "missed", "twice", "apart", "failed",
              "us each");
  const auto print = [](const char* name, const Tally& t) {
    // Seconds become microseconds per try: 0.002 s for 20 tries prints as 100.0.
    std::printf("%-38s %7d %9d %7d %6d %6d %7d %9.1f\n", name, t.tried, t.meetings, t.missed, t.twice, t.apart,
                t.failed, 1e6 * t.time / t.tried);
  };
  for (const auto& [name, tally] : rows) print(name.c_str(), tally), all.Add(tally);
  print("all", all);
}

}  // namespace

TEST(CurveCrossings, FindsWhatADenseSearchFinds) {
  const int n = RunLength(3);
  std::vector<std::string> kinds;
  for (const std::string& kind : RandomCurves::Kinds())
    if (kind.find(" on ") == std::string::npos) kinds.push_back(kind);
  // Kinds from this index on are names without a surface; one is appended when the curve is made.
  const size_t firstOnSurface = kinds.size();
  for (const std::string& kind : RandomCurves::OnSurfaceKinds()) kinds.push_back(kind);
  Table table;
  // Each pair of kinds comes once, in one order. The random exchange further down lets the
  // operator see both orders.
  for (size_t i = 0; i < kinds.size(); ++i)
    for (size_t k = i; k < kinds.size(); ++k) {
      if (!IsWanted(kinds[i])) continue;
      const std::string name = kinds[i] + ", " + kinds[k];
      for (int from = 0; from < n; from += 20) {  // many curves would fill the memory
        // Some models are far from the origin, some of another scale.
        const struct {
          double scale, size;
          VekMathPoint centre;
        } settings[] = {{1, 100, {}}, {1, 100, {}}, {1, 1e5, {3e5, -2e5, 1e5}}, {1e-3, 0.1, {}}, {1e3, 1e5, {}}};
        // The setting moves on with each batch and each pair. In a run of 3 there is one batch, so
        // kinds 1 and 2 take setting 3, the scale of 1e-3.
        const auto& [scale, size, centre] = settings[(static_cast<size_t>(from) / 20 + i + k) % 5];
        TestModel model(scale);
        // The seed depends on the run length and the batch alone, 3000009 for the first batch of a
        // run of 3. A fault comes again only with the same length.
        const unsigned seed = static_cast<unsigned>(from + 1000003 * n);
        RandomCurves space(model.factory, seed, size, centre), flat(model.factory, seed + 1, size, centre);
        flat.Flatten();
        for (int j = from; j < std::min(n, from + 20); ++j) {
          // Flat and spatial pairs alternate, and each draws from its own source of random
          // numbers.
          const bool isFlat = (j + i + k) % 2;
          RandomCurves& random = isFlat ? flat : space;
          VekCurve* pair[2];
          for (int c = 0; c < 2; ++c) {
            const std::string& kind = kinds[c ? k : i];
            const auto& surfaces = RandomCurves::SurfaceKinds();
            // Flat pairs use the first kind of surface only.
            const int surface = isFlat ? 0 : random.Integer(0, static_cast<int>(surfaces.size()) - 1);
            pair[c] = random.Make((c ? k : i) >= firstOnSurface ? kind + " on " + surfaces[static_cast<size_t>(surface)]
                                                                : kind);
          }
          // From here on the moved copy stands for the second curve. The first one stays where it
          // was made.
          pair[1] = MakeMeet(model, random, pair[0], pair[1], isFlat);
          ASSERT_NE(pair[1], nullptr) << name;
          if (random.Integer(0, 1)) std::swap(pair[0], pair[1]);
          table.Add(model, random, pair[0], pair[1], name, j);
        }
      }
    }
  if (n > 3) table.Print();
}

// Here no curve is moved: two random curves share one surface, and the dense search tells whether
// and where they meet. This is where IsFold matters, since both p-curves refer to the same
// surface.
TEST(CurveCrossings, FindsAllOnOneSurface) {
  const int n = RunLength(3);
  const std::vector<std::string>& kinds = RandomCurves::OnSurfaceKinds();
  Table table;
  for (const std::string& support : RandomCurves::SurfaceKinds())
    for (size_t i = 0; i < kinds.size(); ++i)
      for (size_t k = i; k < kinds.size(); ++k) {
        if (!IsWanted(support)) continue;
        const std::string name = support + ": " + kinds[i] + ", " + kinds[k];
        for (int from = 0; from < n; from += 20) {
          TestModel model;
          RandomCurves random(model.factory, static_cast<unsigned>(from + 1000003 * n));
          for (int j = from; j < std::min(n, from + 20); ++j) {
            // Each try has a surface of its own, and both curves must be made on that one.
            VekSurface* surface = random.MakeSurface(support);
            VekCurve *first = random.MakeOn(kinds[i], surface), *second = random.MakeOn(kinds[k], surface);
            table.Add(model, random, first, second, name, j);
          }
        }
      }
  if (n > 3) table.Print();
}
