// How the cost of ordinary questions grows with the size of what they are asked about: 10, 100, 1,000 and 10,000 arcs,
// patches, edges, objects or results. `benchmarks/growth` prints the table.
//
// Each row ends with the power of the size with which the last step grew: 0 when the cost does not depend on the size,
// 1 when it grows as the size does, 2 when everything is compared with everything. Times are those of a first question,
// which also builds what the geometry keeps for later ones. They count processor time, as the machine may be busy.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekBody.h"
#include "VekCircle.h"
#include "VekDomain.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekMathTransformation2D.h"
#include "VekMultiSurface.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSimCurve.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/analysis/VekCheckSurface.h"
#include "pelmora/analysis/VekPositionPtVol.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/civil/VekGeodesic.h"
#include "pelmora/clash/VekClash2D.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/comparison/VekThinLoopDetector.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"
#include "pelmora/construction/VekTangentLinePCrvPCrv.h"
#include "pelmora/curve_tools/VekContourPCurves.h"
#include "pelmora/curve_tools/VekWireOnSurfaceSimplif.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/extension/VekExtrapolNurbsSurface.h"
#include "pelmora/extension/VekMaxOffset.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/factories/ClashFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekPositionPtLoop.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/mass/VekMassProperties3D.h"
#include "pelmora/projection/VekLayDownCrvSur.h"
#include "pelmora/projection/VekProjectionCrvSur.h"
#include "pelmora/recognition/VekCurveToCanonic.h"
#include "pelmora/recognition/VekSetOfPointsToCanonic.h"

namespace {

// This limit serves twice: MeasureOnce stops a question that has used this much processor time,
// and Print leaves out a size whose forecast exceeds it.
constexpr double kPatience = 30;  // in seconds
// Print relies on each size being ten times the one before: it forecasts with a power of ten and
// takes the growth from a plain log10. The heading in main names these four sizes by hand, so a
// change here needs one there, too.
constexpr int kSizes[] = {10, 100, 1000, 10000};

const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

// --- What is asked about

// Ten millimetres of the model for each arc or patch.
struct Scene : TestModel {
  // The base TestModel is constructed before the members, so the factory is ready when the floor
  // is made from it.
  explicit Scene(int size) : n(size), length(10. * size) {}
  const int n;
  const double length;
  // The plane starts at the origin and is spanned by x and y, so At can be given places in the
  // model as they are.
  VekPlane* const floor = factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y));
  VekSurParam At(double u, double v) const { return floor->CreateParam(u, v); }

  // A wave along x, of n arcs with a crest or a trough in each. It may rise from the floor, too.
  VekCurve* MakeWave(double height = 4, double rise = 0) const {
    // There are n + 1 points for n arcs: 10 arcs need the places 0, 10, ..., 100. Odd points get
    // +height in y and +rise in z, even ones the negative of both. With rise = 0 the wave stays in
    // the plane of the floor.
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= n; ++i) {
      const double row[] = {10. * i, i % 2 ? height : -height, rise * (i % 2 ? 1 : -1)};
      points.AddPoint(row);
    }
    return factory->CreateSpline(points);
  }
  VekPCurve* MakeFlatWave() const {
    // These are the places of MakeWave with its default arguments, but as a curve in the
    // parameters of the floor.
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= n; ++i) {
      const double row[] = {10. * i, i % 2 ? 4. : -4.};
      points.AddPoint(row);
    }
    return factory->CreatePSpline(points, 0, 1, floor);
  }
  // A bicubic sheet of many patches. Its poles lie at f(x, y), so it is a little flatter.
  VekNurbsSurface* MakeSheet(int patchesX, int patchesY, const std::function<double(double, double)>& f) const {
    // The knots are the borders of the patches, so p patches have p + 1 of them, from 0 to 10p.
    const auto makeKnots = [](int patches) {
      std::vector<double> knots;
      for (int i = 0; i <= patches; ++i) knots.push_back(10. * i);
      return MakeKnots(3, knots);
    };
    // For 10 patches the 13 places are 0, 3.3, 10, 20, ..., 90, 96.7, 100. The clamp repeats the
    // first and last knot as the spline itself does at its ends. With poles at these means the
    // parameters u and v equal x and y, which is why the questions below can pass millimetres to
    // CreateParam.
    const auto getPlace = [](int i, int patches) {  // the mean of three knots
      double sum = 0;
      for (const int k : {i - 2, i - 1, i}) sum += 10. * std::clamp(k, 0, patches);
      return sum / 3;
    };
    // A cubic spline with simple inner knots has three more poles than patches in each direction.
    // If the degree in MakeKnots changed, the 3 here and the mean in getPlace would have to
    // follow.
    VekMathGridOfPoints poles(patchesX + 3, patchesY + 3);
    for (int i = 0; i < patchesX + 3; ++i)
      for (int j = 0; j < patchesY + 3; ++j) {
        const double px = getPlace(i, patchesX), py = getPlace(j, patchesY);
        poles(i, j) = VekMathPoint(px, py, f(px, py));
      }
    return factory->CreateNurbsSurface(makeKnots(patchesX), makeKnots(patchesY), 0, poles, nullptr);
  }
  // About n patches, in rows as long as wide, with a hill for every 20.
  int GetSide() const { return std::max(3, static_cast<int>(std::lround(std::sqrt(n)))); }
  VekNurbsSurface* MakeHills() const {
    // As the sides are rounded, the patches are only about n: the sides 3, 10, 32 and 100 give 9,
    // 100, 1,024 and 10,000 patches. The height of the poles, and so of the sheet, stays within 5
    // above and below the floor.
    return MakeSheet(GetSide(), GetSide(),
                     [](double px, double py) { return 5 * std::sin(px / 7) * std::cos(py / 7); });
  }
  // A long slope of n x 6 patches, with waves along it.
  VekNurbsSurface* MakeSlope(double steepness) const {
    // The steepness is a mere factor, so slopes of any steepness share the curve on which the
    // bracket is zero, near y = 30 - 2 sin(x / 10). The fillet between two slopes depends on this
    // common crease along the whole length.
    return MakeSheet(n, 6, [=](double px, double py) { return steepness * (py - 30 + 2 * std::sin(px / 10)); });
  }
  // The outline of a comb on the floor, whose n teeth point up or down.
  std::vector<VekPLine*> MakeComb(double base, double tip) const {
    // The outline has 2n + 3 corners and as many sides. MakeComb(0, 20) has its teeth between y =
    // 0 and y = 20 and its back at y = -20; MakeComb(35, 15) points down and has its back at y =
    // 55. The first is walked clockwise, the second counterclockwise.
    std::vector<VekMathPoint2D> corners{{0, base}};
    for (int i = 0; i < n; ++i) corners.emplace_back(10. * i + 5, tip), corners.emplace_back(10. * i + 10, base);
    corners.emplace_back(length, 2 * base - tip), corners.emplace_back(0, 2 * base - tip);
    return MakeOutline(corners);
  }
  std::vector<VekPLine*> MakeOutline(const std::vector<VekMathPoint2D>& corners) const {
    std::vector<VekPLine*> sides;
    for (size_t i = 0; i < corners.size(); ++i) {
      // The modulo leads the last side back to the first corner, so callers give each corner once
      // and get a closed loop.
      const VekMathPoint2D &from = corners[i], &to = corners[(i + 1) % corners.size()];
      sides.push_back(factory->CreatePLine(At(from[0], from[1]), At(to[0], to[1]), floor));
    }
    return sides;
  }
  VekBody* MakeBody(const std::vector<VekPLine*>& sides) const {
    VekBody* const body = factory->CreateBody();
    VekDomain* const wire = body->AddDomain(1);
    // The sides must come in the order of MakeOutline, where each ends at the start of the next;
    // that is why all of them can be added from start to end with the same last argument.
    for (VekPLine* const side : sides) wire->AddEdge(side, side->GetStartLimit(), side->GetEndLimit(), 1);
    return body;
  }
};

// --- How it is asked

using Ask = std::function<int()>;  // returns how many answers there are
// The first three texts fill the columns of the table, and the family is also what main filters
// by. The result of prepare refers to the Scene it was given, so the Scene must outlive it.
struct Question {
  const char *family, *text, *growing;
  std::function<Ask(const Scene&)> prepare;  // all that is not part of the question
};

// HasLastedTooLong is a plain function without data of its own, so the deadline has to lie outside
// it. It must be set anew before each question: a moment left from an earlier one would stop the
// next too soon.
clock_t lastMoment = 0;
// Both arguments are ignored. The clock is the one the deadline was computed from, so time spent
// waiting for other programs does not count towards the limit.
unsigned char HasLastedTooLong(int, int) { return std::clock() > lastMoment; }

// When isStopped is set, answers has kept its 0 and the seconds are those until the stop; Print
// then shows a dash and uses neither.
struct Measure {
  double seconds = 0;
  int answers = 0;
  bool isStopped = false;
};

Measure MeasureOnce(const Question& question, int size) {
  // A new Scene for each measurement makes each question a first one: nothing that geometry has
  // kept from an earlier run can shorten it. The Scene is declared before the ask, which refers to
  // it, and is therefore destroyed after it.
  const Scene scene(size);
  // Preparing happens before the clock starts, so the making of curves, surfaces and bodies is not
  // in the times.
  const Ask ask = question.prepare(scene);
  const VekMathInterruption stopsLongRuns(&HasLastedTooLong);
  Measure result;
  const clock_t start = std::clock();
  lastMoment = start + static_cast<clock_t>(kPatience * CLOCKS_PER_SEC);
  try {
    result.answers = ask();
  } catch (const VekError::ThrowSmartPtr&) {
    // This holds for an error raised by the question itself as well as for an interruption: both
    // end up as a dash in the table.
    result.isStopped = true;
  }
  result.seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  return result;
}

// The shortest of several times where they are short: others have been disturbed.
Measure MeasureWell(const Question& question, int size) {
  Measure best = MeasureOnce(question, size);
  constexpr double kShort = 0.05, kLong = 1;  // the first time also takes memory from the system
  // A first time of 1 s or more stands alone. One of 0.3 s is repeated once, as the second turn
  // already asks for less than 0.05 s. One of 0.01 s gets all four repetitions, so five runs in
  // total.
  for (int i = 0; i < 4 && best.seconds < (i == 0 ? kLong : kShort); ++i) {
    const Measure next = MeasureOnce(question, size);
    // The whole Measure is replaced, so the answers belong to the run whose time is shown.
    if (next.seconds < best.seconds) best = next;
  }
  return best;
}

// A row is printed cell by cell while the sizes grow. Once a size is stopped or left out, all
// larger ones get a dash as well, and last, power and answers keep the values of the largest size
// that was measured.
void Print(const Question& question) {
  std::printf("| %s | %s | %s |", question.family, question.text, question.growing);
  double power = 0, last = 0;
  int answers = 0;
  bool isStopped = false;
  for (const int size : kSizes) {
    // This forecasts the next time from the last one. After 2 s with power 1.5 it expects 2 * 31.6
    // = 63 s and does not begin; with power 1 it expects 20 s and does. The power counts as at
    // least 1, since fixed costs can hide the growth at small sizes. Before the first size last is
    // 0, so that one is always tried.
    isStopped = isStopped || last * std::pow(10, std::max(1., power)) > kPatience;
    const Measure measure = isStopped ? Measure() : MeasureWell(question, size);
    isStopped = isStopped || measure.isStopped;
    if (isStopped) {
      std::printf(" – |");
      continue;
    }
    // Two digits, as far as the clock knows them.
    const int decimals = 1 - static_cast<int>(std::floor(std::log10(std::max(1e-6, measure.seconds))));
    // A time of 0.034 s gets three decimals, 3.4 s one and 34 s none. The lower bound of 1e-6
    // keeps the logarithm finite when the clock has not moved, and the clamp keeps longer times
    // from asking for negative decimals.
    std::printf(" %.*f |", std::clamp(decimals, 0, 5), measure.seconds);
    // The next cell may take many seconds, so this one is shown at once.
    std::fflush(stdout);
    // With sizes ten times apart the logarithm of the ratio is the power itself: from 0.02 s to
    // 0.2 s it is 1, from 0.02 s to 2 s it is 2. The condition skips the first size, which has
    // nothing to be compared with, and a last time of zero, by which one can't divide.
    if (last > 0) power = std::log10(measure.seconds / last);
    last = measure.seconds, answers = measure.answers;
  }
  std::printf(" %.1f | %d |\n", power, answers);
  std::fflush(stdout);
}

// --- The questions

template <class Operator>
int CountPoints(Operator* made) {
  // The operator belongs to this function from here on and is deleted before it returns, so
  // callers hand over the result of a creating function directly. The deletion is therefore part
  // of the measured time.
  const std::unique_ptr<Operator> op(made);
  int count = 0;
  for (op->BeginningPoint(); op->NextPoint();) ++count;
  return count;
}
template <class Operator>
int CountCurves(Operator* made) {
  // This works as CountPoints does, for operators whose results are curves, such as overlaps,
  // sections and projections.
  const std::unique_ptr<Operator> op(made);
  int count = 0;
  for (op->BeginningCurve(); op->NextCurve();) ++count;
  return count;
}

int CountBlends(const Scene& m, const VekSurface* a, const VekSurface* b, double radius) {
  // The tool is on the stack and must outlive both the interface asked from it and the operator
  // that uses this interface.
  VekConstantFilletTool tool(m.newest, radius);
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  int count = 0;
  {
    // The inner block deletes the operator before the interface is released below. Without it the
    // operator would live to the end of the function and hold an interface already given back.
    const std::unique_ptr<VekConnect> op(CreateConnect(m.factory, m.newest, a, 1, b, 1, itf, VekSkillRunNow));
    for (op->Beginning(); op->Next();) ++count;
  }
  itf->Release();
  return count;
}

// The captures with an initialiser, such as hills = m.MakeHills(), are evaluated while prepare
// runs and so lie outside the clock; the body of the inner lambda is what is timed. Questions of
// yes or no return a bool, which the last column shows as 1 or 0.
const Question kQuestions[] = {
    {"distance", "nearest place of a point", "patches",
     [](const Scene& m) {
       // The point is over the middle of the hills in x and at height 9. As the hills stay below
       // 5, the distance is at least 4 and the answer is yes.
       return [&m, hills = m.MakeHills()] {
         const std::unique_ptr<VekDistanceMinPtSur> op(
             VekCreateDistanceMin(m.factory, m.newest, VekMathPoint(5 * m.GetSide(), 14, 9), hills, 1, VekSkillRunNow));
         return op->GetDistance() > 0;
       };
     }},
    {"distance", "least distance of two waves", "arcs",
     [](const Scene& m) {
       // The line comes down from y = 9 to y = 5 while the crests stay near y = 4, so the least
       // distance is to be found towards the far end, after many crests that are nearly as close.
       return [&m, a = m.MakeWave(), b = m.factory->CreateLine(VekMathPoint(0, 9, 1), VekMathPoint(m.length, 5, 2))] {
         const std::unique_ptr<VekDistanceMinCrvCrv> op(
             VekCreateDistanceMin(m.factory, m.newest, a, b, VekSkillRunNow));
         return op->GetDistance() > 0;
       };
     }},
    {"distance", "extremes between a wave and a line", "results",
     [](const Scene& m) {
       // This line keeps its y, so no end is favoured and the crests and troughs all give extremes
       // of their own.
       return [&m, a = m.MakeWave(), b = m.factory->CreateLine(VekMathPoint(0, 9, 1), VekMathPoint(m.length, 9, 2))] {
         const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, a, b));
         op->Run();
         return op->GetNumberOfExtrema();
       };
     }},
    {"distance", "extremes between two waves", "results",
     [](const Scene& m) {
       // The second wave swings mostly in z: at a crest the two are at (4, 0) and (3, 9) in y and
       // z, about 9.1 apart, while between crests both come near the x axis. The extremes
       // therefore recur from arc to arc.
       return [&m, a = m.MakeWave(), b = m.MakeWave(3, 9)] {
         const std::unique_ptr<VekDistanceExtremaCrvCrv> op(CreateVekDistanceExtremaCrvCrv(m.factory, m.newest, a, b));
         op->Run();
         return op->GetNumberOfExtrema();
       };
     }},
    {"distance", "hilltops below a ceiling", "results",
     [](const Scene& m) {
       // The square term makes a ridge along y = 5, falling by 0.25 towards both borders, so each
       // crest has one highest place instead of a whole line of them. Crests are about 63 mm
       // apart: 10 patches hold two, at x = 16 and 79.
       const auto lower = [](double px, double py) { return 3 * std::sin(px / 10) - 0.01 * (py - 5) * (py - 5); };
       return [&m, a = m.MakeSheet(m.n, 1, lower), b = m.MakeSheet(m.n, 1, [](double, double) { return 9; })] {
         const std::unique_ptr<VekDistanceSurSur> op(
             VekCreateDistance(m.factory, m.newest, a, b, VekLocalMinDist, VekSkillRunNow));
         int count = 0;
         while (op->NextPoint()) ++count;
         return count;
       };
     }},
    {"distance", "valleys of a wave above a sheet", "results",
     [](const Scene& m) {
       // The negative rise puts low points at y = 4 and high ones at y = -4. The sheet reaches
       // from y = 0 to 10, so the valleys lie above it, 7 mm up, and the crests beside it. For 10
       // arcs the valleys are at the points 1, 3, 5, 7 and 9.
       return [&m, wave = m.MakeWave(4, -2), sheet = m.MakeSheet(m.n, 1, [](double, double) { return -9; })] {
         return CountPoints(VekCreateDistance(m.factory, m.newest, wave, sheet, VekLocalMinDist, VekSkillRunNow));
       };
     }},
    {"comparison", "a wave and its copy are one", "arcs",
     [](const Scene& m) {
       // The wave is built twice to get two separate curves of the same shape; with one curve
       // passed twice there might be nothing to compare.
       return [&m, a = m.MakeWave(), b = m.MakeWave()] {
         const std::unique_ptr<VekConfusionCrvCrv> op(VekCreateConfusion(m.factory, m.newest, a, b, 0.001,
                                                                         a->GetStartLimit(), a->GetEndLimit(),
                                                                         b->GetStartLimit(), b->GetEndLimit()));
         op->Run();
         return op->GetConfusion();
       };
     }},
    {"comparison", "hills and their copy are one", "patches",
     [](const Scene& m) {
       return [&m, a = m.MakeHills(), b = m.MakeHills()] {
         const std::unique_ptr<VekIdenticalSurSur> op(VekCreateIdentical(m.factory, m.newest, a, b, VekSkillRunNow));
         return op->IsIdentical();
       };
     }},
    {"comparison", "a loop is thin", "edges",
     [](const Scene& m) {
       VekListValPCurveDataElement loop;
       // The loop goes out along a zigzag and back over the same places, so it encloses no area.
       // For n = 10 the edges run 0 to 1, ..., 4 to 5, then 5 to 4, ..., 1 to 0. An odd n loses
       // one edge, which keeps both ways equally long.
       const int half = m.n / 2;
       for (int i = 0; i < 2 * half; ++i) {
         const int from = i < half ? i : 2 * half - i, to = i < half ? i + 1 : from - 1;
         PCurveDataElement edge;
         edge.pCurve = m.factory->CreatePLine(m.At(10 * from, from % 2 * 5), m.At(10 * to, to % 2 * 5), m.floor);
         edge.limits = edge.pCurve->GetLimits(), edge.edgeIndex = i + 1;
         loop.Append(edge);
       }
       return [&m, loop] {
         const std::unique_ptr<VekThinLoopDetector> op(VekCreateThinLoopDetector(m.factory, m.newest, 0.01, loop));
         op->Run();
         return op->GetOutcome() == VekThinLoopDetector::Thin;
       };
     }},
    {"intersection", "a line crosses a wave", "results",
     [](const Scene& m) {
       // The points of the wave lie in turn at y = -4 and y = 4, so each arc has to pass y = 1,
       // and the crossings grow in number with the arcs.
       return [&m, a = m.MakeWave(), b = m.factory->CreateLine(VekMathPoint(0, 1, 0), VekMathPoint(m.length, 1, 0))] {
         return CountPoints(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
       };
     }},
    {"intersection", "a line runs along a battlement", "results",
     [](const Scene& m) {
       std::vector<double> knots;
       // Of each four corners two lie at y = 0 and two at y = 3, joined by straight pieces of
       // degree 1. The line at y = 0 thus shares one stretch of 5 mm with each group: for n = 10
       // these are x = 0 to 5, 20 to 25, ..., 180 to 185, ten in all. They are overlaps, so curves
       // are counted, not points.
       VekMathSetOfPoints corners(4 * m.n);
       for (int i = 0; i < 4 * m.n; ++i) knots.push_back(i), corners.Set(i, VekMathPoint(5 * i, i % 4 < 2 ? 0 : 3, 0));
       return [&m, a = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr),
               b = m.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(2 * m.length, 0, 0))] {
         return CountCurves(VekCreateIntersection(m.factory, m.newest, a, b, VekSkillRunNow));
       };
     }},
    {"intersection", "a wave goes through hills", "results",
     [](const Scene& m) {
       VekMathSetOfPointsND points(3);
       const int side = m.GetSide();
       // The points go to and fro over the hills, one row after another, with every second row
       // backwards so that no long jump is needed. Their height changes between -4 and 4 from
       // point to point, which leads the wave through the surface again and again. Places beyond
       // the last row are dropped: for n = 10 the side is 3, and the points 9 and 10 are left out.
       for (int i = 0; i <= m.n; ++i) {
         const int row = i / side, column = row % 2 ? side - i % side : i % side;
         const double place[] = {9.5 * column + 2, 9.5 * row + 2, i % 2 ? 4. : -4.};
         if (row < side) points.AddPoint(place);
       }
       return [&m, wave = m.factory->CreateSpline(points), hills = m.MakeHills()] {
         return CountPoints(VekCreateIntersection(m.factory, m.newest, wave, hills, VekSkillRunNow));
       };
     }},
    {"intersection", "a plane cuts hills into islands", "results",
     [](const Scene& m) {
       VekPlane* const sea = m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1), x, y));
       // The sea reaches 9 mm beyond the hills on all sides, so its own border cuts no island
       // short.
       sea->SetLimits(VekSurLimits(-9, -9, 10 * m.GetSide() + 9, 10 * m.GetSide() + 9, sea->GetParamReference()));
       return [&m, sea, hills = m.MakeHills()] {
         return CountCurves(VekCreateIntersectionPlnSur(m.factory, m.newest, sea, hills, VekSkillRunNow));
       };
     }},
    {"intersection", "a place lies in a loop", "edges",
     [](const Scene& m) {
       // The place is below the tip of a tooth in the middle: for n = 10 it is (55, 1), where the
       // tooth rises from y = 0 at x = 50 and 60 to y = 20 at x = 55. It is therefore inside the
       // loop.
       return [&m, sides = m.MakeComb(0, 20)] {
         std::vector<const VekPCurve*> curves(sides.begin(), sides.end());
         std::vector<VekCrvParam> starts, ends;
         for (const VekPCurve* const side : curves)
           starts.push_back(side->GetStartLimit()), ends.push_back(side->GetEndLimit());
         VekPositionPtLoop op(m.factory, m.newest, m.At(m.length / 2 + 5, 1), static_cast<int>(curves.size()),
                              curves.data(), starts.data(), ends.data());
         op.Run();
         return op.GetPosition() == 1;
       };
     }},
    {"mass", "length of a wave", "arcs",
     [](const Scene& m) {
       return [&m, wave = m.MakeWave()] {
         const std::unique_ptr<VekCrvLengths> op(VekCreateVekCrvLengths(m.newest, wave, VekSkillRunNow));
         return op->GetCurveLength() > 0;
       };
     }},
    {"mass", "area of a face", "patches",
     [](const Scene& m) {
       VekSurface* const hills = m.MakeHills();
       // The fifth corner repeats the first so that side i can always run from corner i to corner
       // i + 1. The corners are given in parameters, which for a sheet are the same as x and y,
       // and follow its border exactly.
       const double size = 10. * m.GetSide(), corners[5][2] = {{0, 0}, {size, 0}, {size, size}, {0, size}, {0, 0}};
       std::vector<VekPCurve*> sides;
       for (int i = 0; i < 4; ++i)
         sides.push_back(m.factory->CreatePLine(hills->CreateParam(corners[i][0], corners[i][1]),
                                                hills->CreateParam(corners[i + 1][0], corners[i + 1][1]), hills));
       return [&m, hills, sides] {
         VekMathBox box;
         hills->GetBoundingBox(hills->GetLimits(), box);
         // The sides are handed over one by one in their order around the loop, the first of them
         // marked by the first argument; the result is read after the last. Four edges stay four
         // here, so growth comes from the patches alone.
         VekMassProperties3D face(m.newest, 1, 1e-4, 1, box, hills, nullptr);
         for (VekPCurve* const side : sides)
           face.CalculateOnCurrentPCurve(side == sides[0], 1, side, side->GetStartLimit(), side->GetEndLimit());
         double volume, area = 0, inertia[6], errors[2];
         VekMathPoint centre;
         VekMathVector error;
         face.GetResult(&volume, &area, &centre, inertia, &errors[0], &errors[1], &error);
         return area > 0;
       };
     }},
    {"mass", "area of a face", "edges",
     [](const Scene& m) {
       // The reverse of the question before: one plane, but 2n + 3 edges. For n = 10 the comb
       // covers 1,000 mm² of teeth and 2,000 mm² of back. It is walked clockwise, so the area may
       // come with a minus sign, and its absolute value is compared.
       return [&m, sides = m.MakeComb(0, 20)] {
         const VekMathBox box(VekMathPoint(0, -20, 0), VekMathPoint(m.length, 20, 1));
         VekMassProperties3D face(m.newest, 1, 1e-4, 1, box, m.floor, nullptr);
         for (VekPCurve* const side : sides)
           face.CalculateOnCurrentPCurve(side == sides[0], 1, side, side->GetStartLimit(), side->GetEndLimit());
         double volume, area = 0, inertia[6], errors[2];
         VekMathPoint centre;
         VekMathVector error;
         face.GetResult(&volume, &area, &centre, inertia, &errors[0], &errors[1], &error);
         return std::abs(area) > 0;
       };
     }},
    {"analysis", "a curve on a plane is sound", "arcs",
     [](const Scene& m) {
       return [&m, wave = m.MakeFlatWave()] {
         const std::unique_ptr<VekCheckCurve> op(VekCreateCheckCurve(m.factory, m.newest, wave));
         // Run is compared with 1 here but with 0 for the surface below; the two operators do not
         // share the meaning of their return value.
         return op->Run() == 1 && op->GetNumberOfErrors() == 0;
       };
     }},
    {"analysis", "a surface is sound", "patches",
     [](const Scene& m) {
       return [&m, hills = m.MakeHills()] {
         const std::unique_ptr<VekCheckSurface> op(VekCreateCheckSurface(m.factory, m.newest, hills));
         return op->Run() == 0;
       };
     }},
    {"recognition", "a NURBS wave is no line", "arcs",
     [](const Scene& m) {
       // With heights of only 0.0001 the wave is very nearly straight, so that it can't be told
       // from a line by a rough look at a few points.
       return [&m, wave = m.MakeWave(1e-4)] {
         const std::unique_ptr<VekCurveToCanonic> op(
             VekCreateCurveToCanonic(m.factory, m.newest, wave, wave->GetLimits(), nullptr, VekSkillRunNow));
         VekCrvLimits limits;
         return op->GetResult(limits) != nullptr;
       };
     }},
    {"recognition", "points lie on a cylinder", "points",
     [](const Scene& m) {
       // All points are 20 mm from the z axis. Steps of 2.4 radians scatter them around it, and
       // the extra 3 mm for odd ones keeps them from lying on a single helix.
       std::vector<VekMathPoint> points;
       for (int i = 0; i < m.n; ++i)
         points.emplace_back(20 * std::cos(2.4 * i), 20 * std::sin(2.4 * i), 100. * i / m.n + 3 * (i % 2));
       return [&m, points] {
         const std::unique_ptr<VekSetOfPointsToCanonic> op(
             VekCreateSetOfPointsToCanonic(m.factory, m.newest, points.data(), m.n, 0.001, 1, VekSkillRunNow));
         return op->IsCanonic() != 1;
       };
     }},
    {"approximation", "a wave as NURBS", "arcs",
     [](const Scene& m) {
       return [&m, wave = m.MakeWave()] {
         // The operator is created without being run, as the number of segments has to be set
         // before Run. The approximation of the hills below is done in the same order for the same
         // reason.
         const std::unique_ptr<VekFrFApproxCurve> op(
             VekCreateFrFApproxCurve(m.factory, m.newest, wave, wave->GetLimits(), 0.01, 1, VekSkillUnrun));
         op->SetMaximumNumberOfSegments(0);
         op->Run();
         return op->GetCurve() != nullptr;
       };
     }},
    {"approximation", "hills as other NURBS", "patches",
     [](const Scene& m) {
       return [&m, hills = m.MakeHills()] {
         const std::unique_ptr<VekFrFApproxSurface> op(
             VekCreateFrFApproxSurface(m.factory, m.newest, hills, hills->GetLimits(), 0.1, VekSkillUnrun));
         op->SetMaxNbPatches(0, 0);
         op->Run();
         return op->GetResult() != nullptr;
       };
     }},
    {"extension", "hills become longer", "patches",
     [](const Scene& m) {
       // The operator changes the hills themselves, so the answer is read from their own limits:
       // they have to end more than 1 beyond the former 10 * side after an extension by 5 in u.
       // Asked again on the same Scene, the hills would already be longer.
       return [&m, hills = m.MakeHills()] {
         const std::unique_ptr<VekExtrapolNurbsSurface> op(VekCreateExtrapolSurfaces(
             m.factory, m.newest, hills, VekMathVector2D(5, 0), hills->GetMaxLimits().GetHigh()));
         op->Run();
         return hills->GetMaxLimits().GetHigh().GetParamU() > 10 * m.GetSide() + 1;
       };
     }},
    {"extension", "how far hills can be offset", "patches",
     [](const Scene& m) {
       // An offset surface folds where the distance reaches the radius of curvature. At the top of
       // a hill the second derivative is about 5 / 49, so the radius is near 10 mm and a finite
       // limit exists.
       return [&m, hills = m.MakeHills()] {
         VekMaxOffset op(m.factory, m.newest, hills, hills->GetLimits());
         op.Run();
         return op.GetPositiveFlag() == VekThresholdFinite;
       };
     }},
    {"projection", "a short line falls on hills", "patches",
     [](const Scene& m) {
       // The line is 18 mm long in x for all sizes and hangs at height 9, above the highest hill.
       // What falls on the hills thus stays short while the patches grow in number; what can grow
       // is the search for the right ones.
       const double middle = 5. * m.GetSide();
       VekCurve* const line =
           m.factory->CreateLine(VekMathPoint(middle - 9, middle, 9), VekMathPoint(middle + 9, middle + 2, 9));
       return [&m, line, hills = m.MakeHills()] {
         const VekCrvLimits on = line->GetLimits();
         const VekSurLimits limits = hills->GetLimits();
         const VekMathDirection down(0, 0, -1);
         return CountCurves(VekCreateProjection(m.factory, m.newest, line, &on, hills, &limits, &down, VekSkillRunNow));
       };
     }},
    {"projection", "a wave falls on a slope", "arcs",
     [](const Scene& m) {
       // The slope begins at y = 0 while the wave swings between y = -4 and y = 4, so only its
       // upper halves fall on the surface. The projection comes in pieces, about one for each
       // crest: five for 10 arcs.
       return [&m, wave = m.MakeWave(), slope = m.MakeSlope(0.1)] {
         const VekCrvLimits on = wave->GetLimits();
         const VekSurLimits limits = slope->GetLimits();
         const VekMathDirection down(0, 0, -1);
         return CountCurves(VekCreateProjection(m.factory, m.newest, wave, &on, slope, &limits, &down, VekSkillRunNow));
       };
     }},
    {"projection", "a wave is laid down on a slope", "arcs",
     [](const Scene& m) {
       VekNurbsSurface* const slope = m.MakeSlope(0.1);
       VekMathSetOfPointsND points(3);
       // The curve stays 0.01 inside both ends of the slope and swings between v = 26 and v = 34,
       // about the crease in the middle. Four points for each patch are 2.5 mm apart, or some 12
       // for one swing of 31 mm, which keeps the spline close to the surface between them. The
       // points are raised by 0.1 so that the curve lies near the slope but not on it.
       for (int i = 0; i <= 4 * m.n; ++i) {
         const double u = 0.01 + (m.length - 0.02) * i / (4 * m.n), v = 30 + 4 * std::sin(u / 5);
         const VekMathPoint place = slope->EvalPoint(slope->CreateParam(u, v)) + 0.1 * z;
         const double row[] = {place[0], place[1], place[2]};
         points.AddPoint(row);
       }
       return [&m, slope, wave = m.factory->CreateSpline(points)] {
         const std::unique_ptr<VekLayDownCrvSur> op(VekCreateLayDownCrvSur(m.factory, m.newest, wave, wave->GetLimits(),
                                                                           slope, slope->GetLimits(), VekSkillRunNow));
         int count = 0;
         while (op->NextCurve()) ++count;
         return count;
       };
     }},
    {"characteristic", "silhouette of hills", "results",
     [](const Scene& m) {
       // The silhouette is where the normal of the surface is at a right angle to the direction of
       // view. This direction is almost level, with a slope of about 0.1, while the flanks of the
       // hills reach 0.7, so the hills have outlines of their own.
       return [&m, hills = m.MakeHills()] {
         const std::unique_ptr<VekReflectCurve> op(VekCreateReflectCurve(
             m.factory, m.newest, hills, VekMathDirection(1, 0.3, 0.1), VekPIBY2, VekSkillRunNow));
         return op->GetNumberOfPCurves();
       };
     }},
    {"construction", "lines touch a circle and a wave", "results",
     [](const Scene& m) {
       // The circle hangs over the middle of the wave, its lowest place at v = 35 and the crests
       // near v = 4. They do not meet, so lines can touch both, and more arcs give more of them.
       return [&m, wave = m.MakeFlatWave(), circle = m.factory->CreatePCircle(5, m.At(m.length / 2, 40), m.floor)] {
         const std::unique_ptr<VekTangentLinePCrvPCrv> op(
             VekCreateTangentLinePCrvPCrv(m.factory, m.newest, circle, wave, VekSkillRunNow, 1));
         return op->GetNumberOfTangentLines();
       };
     }},
    {"construction", "a line and a wave are rounded off", "results",
     [](const Scene& m) {
       // The line at v = 1 crosses each arc, as in the question of the line and the wave above,
       // and each crossing is a place where the two can be rounded off.
       return [&m, wave = m.MakeFlatWave(), line = m.factory->CreatePLine(m.At(0, 1), m.At(m.length, 1), m.floor)] {
         const std::unique_ptr<VekCornerPCrvPCrv> op(
             VekCreateCornerPCrvPCrv(m.factory, m.newest, line, 1, wave, 1, 1, VekSkillRunNow));
         return op->GetNumberOfCorners();
       };
     }},
    {"blend", "fillet between two slopes", "patches",
     [](const Scene& m) {
       // The two slopes fall and rise from the same crease, so the fillet follows it over all n
       // patches in length.
       return [&m, a = m.MakeSlope(-0.3), b = m.MakeSlope(0.8)] { return CountBlends(m, a, b, 4); };
     }},
    {"blend", "fillets between a plane and waves", "results",
     [](const Scene& m) {
       VekPlane* const plane = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y));
       plane->SetLimits(VekSurLimits(-5, 0, m.length + 5, 10, plane->GetParamReference()));
       // With no height and a rise of 4 this wave stands upright over y = 0. Drawn out along y, it
       // passes through the plane z = 0 once in each arc, for 10 arcs near x = 5, 15, ..., 95. The
       // crossings are separate, so each is a place for a fillet of its own.
       VekCurve* const wave = m.MakeWave(0, 4);
       return [&m, plane, waves = m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), y, 0, 10)] {
         return CountBlends(m, plane, waves, 0.3);
       };
     }},
    {"curve_tools", "a wire with bends is simplified", "edges",
     [](const Scene& m) {
       std::vector<VekEdgeCurve*> edges;
       std::vector<VekPCurve*> curves;
       std::vector<VekPointOnEdgeCurve*> starts, ends;
       double u = 0, v = 0;
       for (int i = 0; i < m.n; ++i) {  // stairs with four edges in each line
         // The start has to be taken before u or v moves on. For n = 10 the wire goes 40 mm along
         // v, 40 mm along u and 20 mm along v again: ten edges in three straight runs.
         const VekSurParam from = m.At(u, v);
         (i / 4 % 2 ? u : v) += 10;
         VekPCurve* const line = m.factory->CreatePLine(from, m.At(u, v), m.floor);
         VekEdgeCurve* const edge =
             VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateSimCurve(line);
         // The four lists run in parallel: entry i of each belongs to the same edge, and the
         // operator gets just one length, n, for all of them.
         curves.push_back(line), edges.push_back(edge);
         starts.push_back(m.factory->CreatePointOnEdgeCurve(line, line->GetStartLimit(), edge));
         ends.push_back(m.factory->CreatePointOnEdgeCurve(line, line->GetEndLimit(), edge));
       }
       return [&m, edges, curves, starts, ends] {
         const std::unique_ptr<VekWireOnSurfaceSimplif> op(
             VekCreateWireOnSurfaceSimplif(m.factory, m.newest, m.n, edges.data(), curves.data(), starts.data(),
                                           ends.data(), m.floor, m.floor->GetLimits()));
         op->Run();
         return op->GetNumberOfCurves();
       };
     }},
    {"curve_tools", "loose curves are chained", "curves",
     [](const Scene& m) {
       std::vector<VekMathSetOfPointsNDTwoTangents> curves;
       for (int i = 0; i < m.n; ++i) {
         // 7919 is a prime and shares no factor with the sizes, so each piece occurs exactly once.
         // For n = 10 the order is 0, 9, 8, ..., 1. A size that is a multiple of 7919 would give
         // the same piece each time.
         const int at = static_cast<int>(7919LL * i % m.n);  // in no order
         VekMathSetOfPointsNDTwoTangents curve(4, 2);
         for (const int k : {at, at + 1}) {
           // The pieces form a circle of radius n, on which neighbouring points are about 6.3
           // apart at all sizes, far more than the tolerance of 1e-6. Both pieces that meet
           // compute their common end from the same k, and k % n makes the end of the last piece
           // equal to the start of the first, so the chain closes without a gap.
           const double angle = Vek2PI * (k % m.n) / m.n, c = m.n * std::cos(angle), s = m.n * std::sin(angle);
           const double row[] = {c, s, 2 * s, -c};
           curve.AddPoint(row);
         }
         curves.push_back(curve);
       }
       return [&m, curves] {
         VekContourPCurves op(m.newest, 1e-6);
         // Insert gets a pointer to the captured curve. The curves belong to the lambda, which
         // outlives the operator.
         for (const VekMathSetOfPointsNDTwoTangents& curve : curves) op.Insert(&curve);
         return op.GetNumberOfConnexComponents();
       };
     }},
    {"clash", "two combs overlap", "results",
     [](const Scene& m) {
       // The teeth of the first comb reach up to y = 20 and those of the second down to y = 15,
       // with their tips at the same x. Each pair overlaps in a small diamond, so 10 teeth give
       // ten separate regions.
       return [&m, a = m.MakeBody(m.MakeComb(0, 20)), b = m.MakeBody(m.MakeComb(35, 15))] {
         const std::unique_ptr<VekClash2D> op(CreateVekClash2D(m.factory, m.newest, 0.001));
         op->AddBody(a, 0, nullptr, 0, true), op->AddBody(b, 1, nullptr, 0, true);
         op->Run();
         return op->GetNumberOfRegions();
       };
     }},
    {"clash", "two gears upon each other", "edges",
     [](const Scene& m) {
       const auto makeGear = [&](double turn) {
         // The circumference grows with n, so the corners stay about 10 mm apart along it.
         const double radius = m.length / Vek2PI;
         std::vector<VekMathPoint2D> corners;
         for (int i = 0; i < m.n; ++i) {
           // Odd corners stand 4 mm further out. The second gear is turned by one corner, which
           // puts its teeth over the gaps of the first, so the outlines cross between neighbouring
           // corners all the way round. This needs an even number of corners.
           const double angle = Vek2PI * (i + turn) / m.n, length = radius + i % 2 * 4;
           corners.emplace_back(length * std::cos(angle), length * std::sin(angle));
         }
         return m.MakeBody(m.MakeOutline(corners));
       };
       return [&m, a = makeGear(0), b = makeGear(1)] {
         const std::unique_ptr<VekClash2D> op(CreateVekClash2D(m.factory, m.newest, 0.001));
         op->AddBody(a, 0, nullptr, 0, true), op->AddBody(b, 1, nullptr, 0, true);
         op->Run();
         return op->GetNumberOfRegions();
       };
     }},
    {"clash", "tiles on a sheet overlap", "bodies",
     [](const Scene& m) {
       // The four sides run (0, 0), (12, 0), (12, 12), (0, 12) and back to the start.
       std::vector<VekPLine*> sides;
       for (int i = 0; i < 4; ++i)
         sides.push_back(m.factory->CreatePLine(m.At(i % 3 ? 12 : 0, i / 2 * 12),
                                                m.At(i < 2 ? 12 : 0, (i + 1) / 2 % 2 * 12), m.floor));
       // A single body is added n times with different shifts. The tiles are 12 mm wide but stand
       // 10 mm apart in a row, so neighbours overlap by 2 mm; rows are 15 mm apart and leave a gap
       // of 3 mm. For n = 10 the rows hold 3, 3, 3 and 1 tiles, which makes six overlaps.
       return [&m, tile = m.MakeBody(sides)] {
         const std::unique_ptr<VekClash2D> op(CreateVekClash2D(m.factory, m.newest, 0.001));
         for (int i = 0; i < m.n; ++i) {
           const VekMathTransformation2D place(VekMath2x2Matrix(),
                                               VekMathVector2D(10 * (i % m.GetSide()), 15 * (i / m.GetSide())));
           op->AddBody(tile, i, &place, 0, true);
         }
         op->Run();
         return op->GetNumberOfRegions();
       };
     }},
    {"civil", "geodesic across hills", "patches",
     [](const Scene& m) {
       return [&m, hills = m.MakeHills()] {
         // The start is in the middle of the hills, and the direction and the 10 are the same for
         // all sizes, so what is asked for does not grow with the patches.
         const VekSurParam start = hills->CreateParam(5 * m.GetSide(), 5 * m.GetSide());
         const VekMathVector along(1, 0.2, 0);
         const std::unique_ptr<VekGeodesic> op(
             CreateGeodesicPointDir(m.factory, m.newest, hills, &start, &along, 10, VekSkillRunNow));
         return op->GetGeodesic().Size();
       };
     }},
};

}  // namespace

// Takes the names of families; without any, asks all questions.
int main(int count, char** names) {
  // The heading is that of a Markdown table and has to keep the nine cells that Print writes for
  // each row.
  std::puts("| family | question | grows | 10 | 100 | 1,000 | 10,000 | power | answers |");
  std::puts("|---|---|---|---|---|---|---|---|---|");
  // The names are compared as text with the family, so several can be given, and the rows keep the
  // order of the list above. A name that matches no family adds nothing; if none matches, just the
  // heading is printed.
  for (const Question& question : kQuestions)
    if (count == 1 || std::find(names + 1, names + count, std::string(question.family)) != names + count)
      Print(question);
  return 0;
}
