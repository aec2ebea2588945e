/*
 * Approximates a rectangle of a surface, or of three functions of u and v, by one NURBS surface.
 * The setters store the request; RunOperator checks it and calls Approximate once or twice.
 * Approximate works in rounds: FindKnots fits lines in each direction and leaves knots and sample
 * places in a Stage, FitPoles solves for the poles on these knots, and Compare measures the
 * distance from the input. LookCloser turns the worst places into further lines for the next
 * round; if it finds none to add, the lines are fitted more tightly. FitPoles and Compare need the
 * knots of both stages to be up to date.
 */
#include "VekFrFApproxSurfaceCx2.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekFactoryTools.h"
#include "VekFrFApproxCutting.h"
#include "VekFrFApproxIsoparFunc.h"
#include "VekFrFApproxUtility.h"
#include "VekFrFApproxXCx2.h"
#include "VekFrFSplineFit.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionXY.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekNurbsSurface.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRequireFinite.h"

VekFrFApproxSurface::VekFrFApproxSurface(VekGeoFactory* factory) : VekOzmOperator(factory) {}
VEK_CLASS_RECORD(VekFrFApproxSurface, VekOzmOperator)

VekFrFApproxSurfaceCx2::VekFrFApproxSurfaceCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekFrFApproxSurfaceSource& source, const double low[2],
                                               const double high[2], double tolerance)
    : VekNamedOperator(configuration, factory), source_(source), tolerance_(tolerance), minLength_(tolerance) {
  for (int k = 0; k < 2; ++k) along_[k].low = low[k], along_[k].high = high[k];
  // The range goes to this object's own copy of the source, which needs it before the first
  // evaluation of a surface to know which patches belong to the range.
  source_.SetRange(low, high);
}
// ValidateOutput looks the scale manager up by this operator, so the entry has to go together with
// it.
VekFrFApproxSurfaceCx2::~VekFrFApproxSurfaceCx2() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

// The source refers to its functions by plain pointers. Functions handed over here live as long as
// the operator; those passed to the factory below are not taken over and must outlive the run.
void VekFrFApproxSurfaceCx2::OwnFunctions(std::vector<std::unique_ptr<VekMathFunctionXY>> functions) {
  owned_ = std::move(functions);
}

// A degree of -1 stands for the default of 5. With minimizeArcs set, RunOperator goes straight to
// these degrees instead of trying degree 5 first.
void VekFrFApproxSurfaceCx2::SetMaxDegree(int u, int v, bool minimizeArcs) {
  along_[0].maxDegree = u, along_[1].maxDegree = v, minimizesArcs_ = minimizeArcs;
}
void VekFrFApproxSurfaceCx2::SetPreferenceCuts(const VekRawColldouble& u, const VekRawColldouble& v) {
  along_[0].preferred = u, along_[1].preferred = v;
}
void VekFrFApproxSurfaceCx2::SetMandatoryCuts(const VekRawColldouble& u, const VekRawColldouble& v) {
  along_[0].mandatory = u, along_[1].mandatory = v;
}
// Centre and radius belong together by index, so both lists of a direction need the same length;
// otherwise RunOperator returns 1.
void VekFrFApproxSurfaceCx2::SetForbiddenCutZones(const VekRawColldouble& centresU, const VekRawColldouble& radiiU,
                                                  const VekRawColldouble& centresV, const VekRawColldouble& radiiV) {
  along_[0].centres = centresU, along_[0].radii = radiiU;
  along_[1].centres = centresV, along_[1].radii = radiiV;
}

int VekFrFApproxSurfaceCx2::RunOperator() {
  // A second run must not show the result of the first when it fails early.
  result_ = nullptr, deviation_ = 0, diagnostic_ = 0;
  if (VekReportIf(!GetFactory() || !source_.IsComplete())) return 1;
  VekRequireFinite(*this, "VekMathInterval", along_[0].low, along_[0].high, along_[1].low, along_[1].high, tolerance_);
  int degrees[2];
  for (int k = 0; k < 2; ++k) {
    degrees[k] = along_[k].maxDegree == -1 ? 5 : along_[k].maxDegree;
    if (degrees[k] < std::max(1, along_[k].minDegree) || along_[k].centres.Size() != along_[k].radii.Size()) return 1;
  }
  constexpr int kFirst[] = {5, 5};
  // Degree 5 is tried first when higher degrees are allowed in both directions and the number of
  // arcs does not matter. With maximum degrees 8 and 7 the attempt uses 5 and 5, and only if it
  // fails are 8 and 7 used. Being not final, it also fails when it misses the tolerance.
  if (!minimizesArcs_ && degrees[0] > 5 && degrees[1] > 5 && Approximate(kFirst, false)) return 0;
  return Approximate(degrees, true) ? 0 : 1;
}

// Without cuts from the caller the breaks of the source are used, less the forbidden zones. A
// single preferred or mandatory cut is enough to replace them by the caller's lists; the
// candidates of the source then only go to Watch.
VekFrFApproxCutting VekFrFApproxSurfaceCx2::CreateCutting(int k) const {
  const Direction& along = along_[k];
  const VekTolerance& lengths = GetModelTolerance();
  VekFrFApproxCutting cutting = source_.CreateCutting(k, lengths);
  if (along.preferred.Size() + along.mandatory.Size() == 0) {
    cutting.SetExclusions({along.centres.begin(), along.centres.end()}, {along.radii.begin(), along.radii.end()});
    return cutting;
  }
  VekFrFApproxCutting wanted = VekFrFApproxCutting::BuildCuttingFromCuts(
      {along.mandatory.begin(), along.mandatory.end()}, {along.preferred.begin(), along.preferred.end()}, lengths);
  wanted.Watch(cutting.GetCandidates(along.low, along.high));
  return wanted;
}

// Returns false when there is no surface to offer. A final attempt still delivers one that misses
// the tolerance, and deviation_ tells by how much; an attempt that is not final gives up instead,
// so that the caller can go on to higher degrees.
bool VekFrFApproxSurfaceCx2::Approximate(const int degrees[2], bool isFinal) {
  Stage stages[2];
  for (int k = 0; k < 2; ++k) {
    const Direction& other = along_[1 - k];
    for (const double part : {0.0, 0.23, 0.5, 0.77, 1.0})
      stages[k].lines.push_back(part == 1 ? other.high : other.low + part * (other.high - other.low));
  }
  // Each direction gets a part of the tolerance; how large it may be depends on how well both fit together.
  double part = 0.3 * tolerance_;
  std::vector<double> poles;
  constexpr int kMostRounds = 12;
  for (int round = 0; round < kMostRounds; ++round) {
    CheckInterrupt(round, kMostRounds);
    if (!FindKnots(0, degrees[0], part, stages[0])) return false;
    // Once the lines along u are worse than the largest useful deviation, precision along v is
    // wasted effort. The huge tolerance lets the v direction pass with what it gets at once. A
    // limit not above the tolerance, such as the default -1, switches this off.
    const bool isUseless = maxUseful_ > tolerance_ && stages[0].deviation > maxUseful_;
    if (!FindKnots(1, degrees[1], isUseless ? 1e300 : part, stages[1])) return false;
    poles = FitPoles(stages);
    const std::vector<Place> worst = Compare(stages, poles);
    deviation_ = worst.front().distance;
    // The checks see a finite number of places, hence the margin: with a tolerance of 0.01 the
    // rounds end at 0.0098. A diagnostic ends them too, whatever the deviation.
    if (deviation_ <= 0.98 * tolerance_ || stages[0].diagnostic || stages[1].diagnostic) break;
    if (!LookCloser(worst, stages)) part /= 4;
  }
  if (deviation_ > tolerance_ && isFinal) {  // it stays: how far off is it really?
    for (Stage& stage : stages)
      while (stage.checks.size() < 100) {
        // Midpoints turn n places into 2n - 1, so 9 become 17, 33, 65 and at last 129. The copy is
        // needed because the vector grows while its old values are read.
        const std::vector<double> known = stage.checks;
        for (size_t i = 0; i + 1 < known.size(); ++i) stage.checks.push_back((known[i] + known[i + 1]) / 2);
        std::sort(stage.checks.begin(), stage.checks.end());
      }
    // The denser grid can miss a peak that the rounds had climbed to, so the larger of both values
    // is kept.
    deviation_ = std::max(deviation_, Compare(stages, poles).front().distance);
  }
  diagnostic_ = ((stages[0].diagnostic | stages[1].diagnostic) & VekFrFApproxXCx2::kUncutSegment) != 0;
  if (!isFinal && deviation_ > tolerance_) return false;
  for (int k = 0; k < 2; ++k) {
    const VekKnotVector& knots = stages[k].knots;
    // Here 0 patches means no limit. The continuity is checked only where breaks of the input need
    // not be kept, because a kept break lowers it on purpose.
    if ((along_[k].maxPatches != 0 && knots.GetNumberOfArcs() > along_[k].maxPatches) ||
        (!keepsBreaks_ && !knots.IsContinuousOnDomain(along_[k].continuity, 1, knots.GetNumberOfArcs())))
      return false;
  }
  const int nU = stages[0].knots.GetNumberOfControlPoints(), nV = stages[1].knots.GetNumberOfControlPoints();
  VekMathGridOfPoints grid(nU, nV);
  // The poles come row by row with v running fastest: pole i of u and j of v starts at 3 * (i * nV
  // + j).
  for (int i = 0; i < nU * nV; ++i) grid[i] = VekMathPoint(poles[3 * i], poles[3 * i + 1], poles[3 * i + 2]);
  result_ = GetFactory()->CreateNurbsSurface(stages[0].knots, stages[1].knots, 0, grid, nullptr);
  return result_ != nullptr;
}

// Fits all lines of the stage together, so that they share one knot vector, and then places the
// samples on it. It replaces the knots, deviation and diagnostic of the stage but leaves its lines
// alone.
bool VekFrFApproxSurfaceCx2::FindKnots(int k, int degree, double tolerance, Stage& stage) {
  Direction& along = along_[k];
  VekFrFApproxIsoparFunc lines(source_, k, stage.lines);
  lines.SetInternalMinLength(minLength_);
  const VekFrFApproxCutting cutting = CreateCutting(k);
  // The raised limit is written back to the direction. It therefore holds for later rounds too and
  // for the check of the patch count in Approximate.
  if (doubleInsertion_ && source_.GetSurface() && along.maxPatches > 0)  // room for a patch across every break
    along.maxPatches = std::max(along.maxPatches, cutting.GetArcsForBridges(along.low, along.high));
  VekFrFApproxXCx2 engine(GetModelTolerance(), lines, cutting, along.low, along.high);
  engine.SetTolerance(tolerance);
  constexpr int kUnlimited = 1 << 12, kUnlimitedEach = 16;  // patches, and for each one of the input
  // Without a limit the input decides: up to 256 candidates the bound stays at 4096 patches, while
  // 300 candidates raise it to 4800.
  const int most =
      along.maxPatches != 0
          ? along.maxPatches
          : std::max(kUnlimited,
                     kUnlimitedEach * static_cast<int>(cutting.GetCandidates(along.low, along.high).size()));
  engine.SetDegreeAndSegments(degree, degree < 3 ? 1 : most);
  // The minimum degree must not exceed the degree of this attempt: a minimum of 7 becomes 5 in the
  // attempt with degree 5, and -1 becomes 1.
  engine.SetMinDegree(std::clamp(along.minDegree, 1, degree));
  engine.SetContinuities(degree >= 5 ? along.continuity : 1, along.ends, along.ends);
  if (keepsBreaks_) doubleInsertion_ ? engine.SetSingleInsertionFallback() : engine.SetKeepBreaks();
  if (!engine.Run()) return false;
  stage.diagnostic = engine.GetDiagnostic(), stage.deviation = engine.GetDeviation();
  along.bridges = engine.GetDoubleInsertionCount();
  std::vector<double> poles;
  stage.knots = engine.GetKnotVectorAndPoles(poles);
  // The engine's knots are rebuilt when they have inner knots and either the degree is below 5 or
  // more continuity is wanted than the engine's own limit.
  if (stage.knots.GetNumberOfArcs() > 1 && (degree < 5 || along.continuity > VekFrFApproxXCx2::kMostContinuity))
    stage.knots = VekFrFApproxUtility::BuildTargetKnotVector(
        lines, stage.knots, poles, degree, std::max(along.continuity, VekFrFApproxXCx2::kMostContinuity), keepsBreaks_,
        tolerance, most);
  PlaceSamples(k, stage);
  return true;
}

// The grid that the surface is fitted to, and between its lines those at which it is checked.
void VekFrFApproxSurfaceCx2::PlaceSamples(int k, Stage& stage) const {
  const VekKnotVector& knots = stage.knots;
  // The fit needs at least as many samples as poles. Degree 5 with continuity 2 gives 5 samples
  // per arc, so two arcs have 12 with both ends, against 9 poles. A single arc takes degree + 1
  // inside, here 6, which makes 8 samples for 6 poles.
  const int perArc = knots.GetDegree() - std::min(knots.GetContinuity(), 2) + 2;
  const int n = knots.GetNumberOfArcs() == 1 ? knots.GetDegree() + 1 : perArc;
  const double low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfArcs()];
  stage.samples = {low}, stage.checks = {low};
  for (int arc = 0; arc < knots.GetNumberOfArcs(); ++arc) {
    const double from = knots.GetKnots()[arc], length = knots.GetKnots()[arc + 1] - from;
    for (int i = 0; i < n; ++i) {
      // Samples lie in the middle of n equal parts and checks on the borders between them, so the
      // deviation is measured away from the places that were fitted.
      stage.samples.push_back(from + length * (i + 0.5) / n);
      if (i > 0) stage.checks.push_back(from + length * i / n);
    }
    if (arc > 0) stage.checks.push_back(from);
    // Near the ends of the whole the fit swings faster.
    if (arc == 0) stage.checks.push_back(from + length * 0.25 / n);
    if (arc + 1 == knots.GetNumberOfArcs()) stage.checks.push_back(from + length * (1 - 0.25 / n));
  }
  stage.samples.push_back(high), stage.checks.push_back(high);
  // Narrow patches of the input need lines of their own.
  const std::vector<double> candidates = CreateCutting(k).GetCandidates(low, high);
  if (static_cast<int>(candidates.size()) > knots.GetNumberOfArcs())
    for (size_t i = 0; i + 1 < candidates.size(); ++i) stage.checks.push_back((candidates[i] + candidates[i + 1]) / 2);
  std::sort(stage.checks.begin(), stage.checks.end());
}

std::vector<double> VekFrFApproxSurfaceCx2::FitPoles(const Stage stages[2]) const {
  const std::vector<double>&u = stages[0].samples, &v = stages[1].samples;
  std::vector<double> rows;
  rows.reserve(3 * u.size() * v.size());
  for (const double a : u) {
    VekMathInterruption::Check();
    for (const double b : v) {
      const VekMathPoint point = source_.EvalPoint(a, b);
      rows.insert(rows.end(), {point[0], point[1], point[2]});
    }
  }
  // The fit over the grid splits into two sets of curve fits. First each column of the grid is
  // fitted along u, all 3 * v.size() coordinates in one call; then every resulting row is fitted
  // along v, which yields the final poles.
  const VekFrFSplineFit alongU(stages[0].knots, u), alongV(stages[1].knots, v);
  const std::vector<double> lines = alongU.Solve(rows, 3 * static_cast<int>(v.size()));
  std::vector<double> poles;
  for (int i = 0; i < alongU.GetNumberOfPoles(); ++i) {
    const auto line = lines.begin() + 3 * i * v.size();
    const std::vector<double> fitted = alongV.Solve({line, line + 3 * v.size()}, 3);
    poles.insert(poles.end(), fitted.begin(), fitted.end());
  }
  return poles;
}

// The places where the distance from the input has its peaks, the highest first; never none.
std::vector<VekFrFApproxSurfaceCx2::Place> VekFrFApproxSurfaceCx2::Compare(const Stage stages[2],
                                                                           const std::vector<double>& poles) const {
  const int nV = stages[1].knots.GetNumberOfControlPoints();
  // Seen as a curve in u, the surface has whole rows of poles as its points, of dimension 3 * nV.
  // Evaluating it at one u gives the poles of the curve along v there, so a row of checks needs
  // this step only once.
  const VekBSpline rows{stages[0].knots.GetDegree(), 3 * nV, stages[0].knots.GetFlatKnots(), poles};
  VekBSpline line{stages[1].knots.GetDegree(), 3, stages[1].knots.GetFlatKnots(), std::vector<double>(3 * nV)};
  const auto measure = [&](double u, double v) {  // on the line made last
    double point[3];
    line.Eval(v, point);
    return source_.EvalPoint(u, v).DistanceTo(VekMathPoint(point[0], point[1], point[2]));
  };
  const std::vector<double>&u = stages[0].checks, &v = stages[1].checks;
  const int sizeU = static_cast<int>(u.size()), sizeV = static_cast<int>(v.size());
  std::vector<double> distances;
  distances.reserve(sizeU * sizeV);
  for (const double a : u) {
    VekMathInterruption::Check();
    rows.Eval(a, line.poles.data());
    for (const double b : v) distances.push_back(measure(a, b));
  }
  // The highest place of every line, along u and along v.
  std::vector<Place> peaks;
  // NaN counts as the highest distance. A plain comparison would pass over it and hide a failed
  // evaluation within its row or column.
  const auto isLower = [](double a, double b) { return a < b || std::isnan(b); };
  for (int i = 0; i < sizeU; ++i) {
    const auto row = distances.begin() + i * sizeV, top = std::max_element(row, row + sizeV, isLower);
    peaks.push_back({{u[i], v[top - row]}, *top});
  }
  for (int j = 0; j < sizeV; ++j) {
    int top = 0;
    for (int i = 1; i < sizeU; ++i)
      if (isLower(distances[top * sizeV + j], distances[i * sizeV + j])) top = i;
    peaks.push_back({{u[top], v[j]}, distances[top * sizeV + j]});
  }
  double largest = 0;
  for (const Place& place : peaks) largest = isLower(largest, place.distance) ? place.distance : largest;
  // Peaks well below the largest are not worth climbing. The largest itself stays even when it is
  // 0, since 0 is not less than 0.
  std::erase_if(peaks, [&](const Place& place) { return place.distance < 0.7 * largest; });
  // They lie between the lines of the grid: climbs them.
  for (Place& place : peaks) {
    double steps[2];
    // The first step is a quarter of the average spacing and is halved twice. A range of 1 with 10
    // checks gives 0.025, 0.0125 and 0.00625.
    for (int k = 0; k < 2; ++k) steps[k] = (along_[k].high - along_[k].low) / (4 * stages[k].checks.size());
    for (int round = 0; round < 3; ++round, steps[0] /= 2, steps[1] /= 2)
      for (int k = 0; k < 2; ++k)
        for (const double sign : {-1.0, 1.0}) {
          Place next = place;
          next.uv[k] = std::clamp(next.uv[k] + sign * steps[k], along_[k].low, along_[k].high);
          // The line has to be made anew for this u before measure is called, even if only v has
          // moved, because the previous trial may have left another one.
          rows.Eval(next.uv[0], line.poles.data());
          next.distance = measure(next.uv[0], next.uv[1]);
          if (next.distance > place.distance) place = next;
        }
  }
  std::sort(peaks.begin(), peaks.end(), [](const Place& a, const Place& b) { return a.distance > b.distance; });
  return peaks;
}

// Adds lines through the worst places. Returns false when all of them are there already.
bool VekFrFApproxSurfaceCx2::LookCloser(const std::vector<Place>& worst, Stage stages[2]) const {
  bool isNew = false;
  int taken = 0;
  for (const Place& place : worst) {
    // The places are sorted, so the first one within the tolerance ends the search. At most three
    // are taken per round, counting those that add no line.
    if (place.distance <= tolerance_ || taken == 3) break;
    for (int k = 0; k < 2; ++k) {
      // A line along one direction is fixed by the other parameter, hence 1 - k. Over a range from
      // 0 to 10, a place at 2.35 adds nothing when a line at 2.3 exists, as they are closer than
      // 0.1.
      const double line = place.uv[1 - k], near = 0.01 * (along_[1 - k].high - along_[1 - k].low);
      std::vector<double>& lines = stages[k].lines;
      if (std::any_of(lines.begin(), lines.end(), [&](double known) { return std::fabs(known - line) < near; }))
        continue;
      lines.push_back(line);
      isNew = true;
    }
    ++taken;
  }
  return isNew;
}

// --- Factories

VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekSurface* surface, const VekSurLimits& limits, double tolerance,
                                               VekSkillValue skill) {
  if (VekReportMissing(factory, surface)) return nullptr;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  return VekFinishOperator(
      new VekFrFApproxSurfaceCx2(factory, configuration, VekFrFApproxSurfaceSource(surface), low, high, tolerance),
      skill);
}

VekFrFApproxSurface* VekCreateFrFApproxSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                               const VekMathFunctionXY* z, const VekMathInterval& u,
                                               const VekMathInterval& v, double tolerance, VekSkillValue skill) {
  // All three coordinate functions are needed, since each evaluation of a point calls every one of
  // them.
  if (VekReportIf(!x || !y || !z || !factory)) return nullptr;
  const double low[] = {u.GetMin(), v.GetMin()}, high[] = {u.GetMax(), v.GetMax()};
  return VekFinishOperator(
      new VekFrFApproxSurfaceCx2(factory, configuration, VekFrFApproxSurfaceSource(x, y, z), low, high, tolerance),
      skill);
}
