/*
 * Looks for faults in a NURBS curve or surface and mends three kinds of them: short arcs, null
 * tangents and cusps. The types to check and to correct must be given before RunCheck, which runs
 * one analysis for a curve and one per direction for a surface, and sorts what it finds into
 * errors and warnings. These analyses are kept, because RunCorrection takes the places to mend
 * from them instead of searching again. The input stays as it is: mended copies are built only
 * when something changed, and the caller fetches them at the end.
 */
#include "pelmora/approximation/VekNurbsQuality.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathFunctionXY.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCorrection.h"
#include "VekNurbsData.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

VekNurbsQuality::VekNurbsQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 VekFrFNurbsMultiForm* curve)
    : VekNurbsQuality(factory, configuration, curve, nullptr, nullptr, nullptr) {}
VekNurbsQuality::VekNurbsQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 VekFrFNurbsMultiForm* curve, const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                 const VekMathFunctionXY* z)
    : VekOzmOperator(factory), configuration_(configuration), curve_(curve), functions_{x, y, z} {
  // -1 means that no correction was asked for; RunCorrection raises it to 0 for each type asked
  // for, then to 1 or 2 by what was mended.
  std::fill(diagnostics_, diagnostics_ + kTypes, -1);
}
VekNurbsQuality::VekNurbsQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 VekFrFNurbsBipar* surface)
    : VekOzmOperator(factory), configuration_(configuration), surface_(surface) {
  std::fill(diagnostics_, diagnostics_ + kTypes, -1);
}
VekNurbsQuality::~VekNurbsQuality() = default;

VEK_CLASS_RECORD(VekNurbsQuality, VekOzmOperator)

void VekNurbsQuality::AddDiagnosticTypeToCheck(VekGeometricalNurbsDiagnosticType type,
                                               VekGeometricalNurbsDiagnosticSeverity severity, double value,
                                               VekGeometricalNurbsDiagnosticCheckMode mode) {
  // The type is an index into checks_, so values outside the table are dropped without an error.
  if (type < 0 || type >= kTypes) return;
  checks_[type] = {severity, value};
  // A mode is kept for cusps alone; for other types the argument has no effect.
  if (type == VekNurbsCuspInsideArc) cuspMode_ = mode;
}

int VekNurbsQuality::AddTypeToCorrect(VekGeometricalNurbsDiagnosticType type) {
  // Mending exists for these three types only; others are turned down with -1 and leave the list
  // as it was.
  if (type != VekNurbsArcTooShort && type != VekNurbsNullTangent && type != VekNurbsCuspInsideArc) return -1;
  if (std::find(toCorrect_.begin(), toCorrect_.end(), type) == toCorrect_.end()) toCorrect_.push_back(type);
  return 0;
}

// `i` counts from 0 but the list from 1, so i = 0 reads list[1]. Past the end, 1 is returned and
// `type` is left untouched.
int VekNurbsQuality::Get(const VekRawCollint& list, int i, VekGeometricalNurbsDiagnosticType& type) {
  if (i < 0 || i >= list.Size()) return 1;
  type = static_cast<VekGeometricalNurbsDiagnosticType>(list[i + 1]);
  return 0;
}

int VekNurbsQuality::RunCheck() {
  errors_.RemoveAll(), warnings_.RemoveAll();
  // Analyse adds to this sum, once per direction for a surface, so it must start from 0 on each
  // run.
  pointing_ = 0;
  // A negative severity marks a type nobody asked for. With no type asked for, the run succeeds
  // without an analysis, even when there is no geometry.
  if (std::none_of(checks_, checks_ + kTypes, [](const Check& check) { return check.severity >= 0; })) return 0;
  if (VekReportIf(!curve_ && !surface_)) return 1;
  if (curve_) return Analyse(0, *curve_);
  // A surface is checked as two bundles of lines, one per direction. The first failure ends the
  // run, so the second direction is then not analysed.
  for (const int direction : {0, 1}) {
    const VekFrFNurbsMultiForm lines(configuration_.Get(), *surface_, direction + 1, GetModelTolerance());
    if (const int failure = Analyse(direction, lines)) return failure;
  }
  return 0;
}

// Runs one analysis, leaves it in analyses_ for RunCorrection, and adds its findings to the lists
// shared by both directions. Returns the analysis's own failure code, or 0.
int VekNurbsQuality::Analyse(int direction, const VekFrFNurbsMultiForm& curve) {
  auto& analysis = analyses_[direction];
  // The first function decides for all three: when it is given, the other two are passed along
  // with it.
  analysis = functions_[0] ? std::make_unique<VekFrFBezierCrvAnalysis>(&curve, GetFactory(), functions_[0],
                                                                       functions_[1], functions_[2])
                           : std::make_unique<VekFrFBezierCrvAnalysis>(&curve, GetFactory());
  if (depth_ > 0) analysis->SetHightSubd(depth_);
  VekCrvNurbsSpecDiagnostic spec;
  // Hands one check over to the analysis. A type not asked for is passed with 2 in place of its
  // negative severity, and the limit for points out of space is the model size, whatever threshold
  // was given.
  const auto set = [&](int type, void (VekCrvNurbsSpecDiagnostic::*setter)(double, int)) {
    const Check& check = checks_[type];
    (spec.*setter)(type == VekNurbsOutOfSpace ? GetModelTolerance().ModelSize() : check.threshold,
                   check.severity < 0 ? 2 : check.severity);
  };
  using Spec = VekCrvNurbsSpecDiagnostic;
  set(VekNurbsArcTooShort, &Spec::SetArcTooShortSpec);
  set(VekNurbsCurveTooShort, &Spec::SetCurveTooShortSpec);
  set(VekNurbsNullTangent, &Spec::SetExtNullTangentSpec);
  set(VekNurbsCuspInsideArc, &Spec::SetCuspInsideAnArcSpec);
  set(VekNurbsCuspAtJunction, &Spec::SetCuspAtArcJunctionSpec);
  set(VekNurbsOutOfSpace, &Spec::SetControlPointsOutOfSpaceSpec);
  set(VekNurbsMicroCurvature, &Spec::SetMicroCurvatureRadius);
  set(VekNurbsBadParametrisation, &Spec::SetBadParametrisationSpec);
  set(VekNurbsDegeneratedBorder, &Spec::SetDegenBorderForm);
  // Must come before the loop below, which replaces this mode by 1 when cusps are to be corrected.
  analysis->SetAnalysisModePerDiag(Spec::kCuspInsideAnArc, cuspMode_);
  // A fault can be mended only when all of its places are found.
  for (const int type : toCorrect_)
    analysis->SetAnalysisModePerDiag(type == VekNurbsArcTooShort   ? Spec::kArcTooShort
                                     : type == VekNurbsNullTangent ? Spec::kExtNullTangent
                                                                   : Spec::kCuspInsideAnArc,
                                     1);
  analysis->SetSpecDiag(spec);
  if (const int failure = analysis->Run()) return failure;
  // The codes of the analysis are translated to the types of this class. A code without a
  // counterpart reaches `continue`, which goes on with the next diagnostic and so skips the lists
  // below.
  for (int i = 1; i <= analysis->GetNbDiagnostics(); ++i) {
    int type;
    switch (analysis->GetDiagnostic(i)) {
      case Spec::kArcTooShort:
        type = VekNurbsArcTooShort;
        break;
      case Spec::kCurveTooShort:
        type = VekNurbsCurveTooShort;
        break;
      case Spec::kExtNullTangent:
        type = VekNurbsNullTangent;
        break;
      case Spec::kCuspInsideAnArc:
        type = VekNurbsCuspInsideArc;
        break;
      case Spec::kCuspAtArcJunction:
        type = VekNurbsCuspAtJunction;
        break;
      case Spec::kControlPointsOutOfSpace:
        type = VekNurbsOutOfSpace;
        break;
      case Spec::kMicroCurvatureRadius:
        type = VekNurbsMicroCurvature;
        break;
      case Spec::kBadParametrisation:
        type = VekNurbsBadParametrisation;
        break;
      case Spec::kDegenBorderForm:
        type = VekNurbsDegeneratedBorder;
        // Both directions share one number: the first counts fourfold, the second once. With 2
        // from the first and 1 from the second the sum is 2 * 4 + 1 = 9, and the two can be told
        // apart as long as the second stays below 4.
        pointing_ += analysis->GetDegenBorderInfo() * (direction == 0 ? 4 : 1);
        break;
      default:
        continue;
    }
    // Findings whose type has neither severity are dropped here. A surface can list a type twice,
    // once for each direction.
    if (checks_[type].severity == VekNurbsError) errors_.Append(type);
    if (checks_[type].severity == VekNurbsWarning) warnings_.Append(type);
  }
  return 0;
}

// Direction 1 gives the first analysis, any other number the second; null before that analysis
// exists. The list belongs to the analysis, so the pointer is good only until the next RunCheck
// replaces it.
const VekRawCollint* VekNurbsQuality::GetINumOfDegeneratedArcsOrPatchs(int direction) const {
  const auto& analysis = analyses_[direction == 1 ? 0 : 1];
  return analysis ? &analysis->GetINumOfDegeneratedArcsOrPatchs() : nullptr;
}

namespace {

// The arcs (from 0) found too short, in order; empty when nothing would be left without them.
std::vector<int> GetShortArcs(const VekFrFBezierCrvAnalysis& found, const VekKnotVector& knots) {
  const VekRawCollint& arcs = found.GetINumOfDegeneratedArcsOrPatchs();
  std::vector<int> list(arcs.begin(), arcs.end());
  std::sort(list.begin(), list.end());
  // An arc listed twice would count twice in the comparison with the number of arcs, and again
  // when GetCusps counts the removed arcs before a cusp.
  list.erase(std::unique(list.begin(), list.end()), list.end());
  if (static_cast<int>(list.size()) >= knots.GetNumberOfArcs()) list.clear();
  return list;
}

// Mends the null tangents found, but for those that go with the removed arcs. Returns 0 nothing done, 1 a part, 2 all.
int MendNullTangents(VekBSpline& rows, const VekFrFBezierCrvAnalysis& found, const std::vector<int>& removed, int size,
                     double reach, const VekMeasureWay& measure) {
  // These numbers count arcs from 1 with a sign for the end, while `removed` counts from 0. So -3,
  // the start of the third arc, goes when `removed` holds 2.
  const VekRawCollint& tangents = found.GetINumOfArcsOrPatchsWithNullTangents();
  std::vector<int> ends(tangents.begin(), tangents.end());
  const auto gone = std::erase_if(
      ends, [&](int end) { return std::find(removed.begin(), removed.end(), std::abs(end) - 1) != removed.end(); });
  // When each tangent found lies on an arc that will be removed, the removal settles them and the
  // answer is 2. An empty list from the start has gone = 0 and is passed on instead.
  return gone && ends.empty() ? 2 : VekMendNullTangents(rows, ends, size, reach, measure);
}

std::unique_ptr<VekFrFNurbsMultiForm> MakeCurve(const VekNurbsData& data, int dimension,
                                                VekSoftwareConfiguration* configuration,
                                                const VekTolerance& tolerance) {
  VekMathSetOfPoints points(data.GetNumberOfControlPoints());
  for (int i = 0; i < points.GetSize(); ++i) {
    // Poles are counted from 1, points from 0. Only the three coordinates are taken; the weights
    // go to the curve separately.
    const double* p = data.GetPole(i + 1);
    points[i] = VekMathPoint(p[0], p[1], p[2]);
  }
  return std::make_unique<VekFrFNurbsMultiForm>(configuration, points, data.IsRational(), data.GetKnots(), dimension, 1,
                                                data.GetWeights(), tolerance);
}

// The cusps found, as pairs of parameters, except those inside removed arcs. `left`: the knots without these arcs.
std::vector<double> GetCusps(const VekFrFBezierCrvAnalysis& found, const VekKnotVector& knots,
                             const std::vector<int>& removed, const VekKnotVector& left) {
  std::vector<double> zones;
  const VekRawColldouble& cusps = found.GetILParamInnerCusp();
  for (int i = 1; i < cusps.Size(); i += 2) {
    int arc;
    double local;
    // The middle of the pair picks the arc, because an end may lie on a knot and be given to the
    // neighbour. With knots 0, 1, 2 the pair 1.0 and 1.2 has its middle at 1.1, clearly in the
    // second arc.
    knots.SearchArcFromParameter((cusps[i] + cusps[i + 1]) / 2, arc, local);
    arc -= knots.GetFirstArc();
    if (std::find(removed.begin(), removed.end(), arc) != removed.end()) continue;
    // Its arc has grown where a neighbour was removed.
    const double* const before = knots.GetKnots() + arc;
    // Each removed arc in front moves the index down by one, and the place within the arc is kept
    // as a fraction. Say the knots are 0, 1, 1.01, 2, arc 1 is removed and `left` has 0, 1, 2: a
    // cusp end at 1.505 in arc 2 is halfway, so it becomes 1.5 in arc 1.
    const double* const after =
        left.GetKnots() + arc - std::count_if(removed.begin(), removed.end(), [=](int other) { return other < arc; });
    for (const int end : {i, i + 1})
      zones.push_back(std::lerp(after[0], after[1], (cusps[end] - before[0]) / (before[1] - before[0])));
  }
  return zones;
}

}  // namespace

int VekNurbsQuality::RunCorrection() {
  // Works once per object: a further call returns 1 and leaves the first results alone. The mark
  // is set even if the first call finds no analysis.
  if (hasCorrected_) return 1;
  hasCorrected_ = true;
  if (!analyses_[0]) return 0;  // nothing was looked for
  const VekTolerance& tolerance = GetModelTolerance();
  // Besides answering, this sets the diagnostic of a type asked for to 0. That is why it stands
  // before `&& curve_` below: for a surface, cusps are then reported as not mended rather than not
  // asked for.
  const auto wants = [&](int type) {
    if (std::find(toCorrect_.begin(), toCorrect_.end(), type) == toCorrect_.end()) return false;
    diagnostics_[type] = 0;
    return WasFound(type);
  };
  // Tangents first, because short arcs change the numbers of arcs. Then cusps, which are given by parameters.
  const bool tangents = wants(VekNurbsNullTangent), cusps = wants(VekNurbsCuspInsideArc) && curve_,
             arcs = wants(VekNurbsArcTooShort);
  // The numbers refer to the knots of the input, not to those of a mended copy. Both the mending
  // and the moving of cusps need the same list.
  const auto getRemovedArcs = [&](int direction) {
    const VekKnotVector* knots = curve_           ? curve_->GetKnotVector()
                                 : direction == 0 ? surface_->GetKnotVectorU()
                                                  : surface_->GetKnotVectorV();
    return arcs ? GetShortArcs(*analyses_[direction], *knots) : std::vector<int>();
  };
  // With functions the control points lie in the plane of x and y, so a way is carried into space
  // by the first derivatives there. If x(u, v) = 2u, y = v and z = 0, the way (0.5, 0) has length
  // 1. This is a linear estimate, hence only for short ways.
  const VekMeasureWay measure = [&](const VekMathPoint& from, const VekMathVector& way) {
    if (!functions_[0]) return way.Norm();
    double moved[3];
    for (int k = 0; k < 3; ++k)
      moved[k] = functions_[k]->EvalFirstDerivX(from[0], from[1]) * way[0] +
                 functions_[k]->EvalFirstDerivY(from[0], from[1]) * way[1];
    return VekMathVector(moved).Norm();
  };
  const auto mend = [&](VekBSpline& rows, int size, int direction) {
    bool isChanged = false;
    // Joins the results of both directions. One with nothing to do does not spoil the other: 0 and
    // 2 give 2, but 2 and 1 give 1, since a part is still left.
    const auto note = [&](int type, int result) {
      diagnostics_[type] = diagnostics_[type] == 0 || result == 0 ? std::max(diagnostics_[type], result)
                                                                  : std::min(diagnostics_[type], result);
      isChanged |= result != 0;
    };
    // Makes the tangent long enough not to be found again, as long as the curve moves by no more than the resolution.
    const double wanted = std::min(1.001 * checks_[VekNurbsNullTangent].threshold, 2 * tolerance.Resolution()),
                 reach = std::max(tolerance.Resolution(), rows.degree * wanted);
    const std::vector<int> removed = getRemovedArcs(direction);
    if (tangents)
      note(VekNurbsNullTangent, MendNullTangents(rows, *analyses_[direction], removed, size, reach, measure));
    if (arcs) note(VekNurbsArcTooShort, VekRemoveArcs(rows, removed, size));
    return isChanged;
  };
  if (curve_) {
    const VekNurbsData data = curve_->GetData(1, 3);
    VekBSpline rows = data.ToSpline();
    // A rational spline carries its weight as the fourth coordinate, so the size must match or the
    // points would be read shifted.
    if (mend(rows, data.IsRational() ? 4 : 3, 0))
      newCurve_ = MakeCurve(VekNurbsData::FromSpline(rows, 3, data.IsRational()), curve_->GetDimension(),
                            configuration_.Get(), tolerance);
    if (cusps) {
      const VekFrFNurbsMultiForm& mended = newCurve_ ? *newCurve_ : *curve_;
      // The cusps were found on the input, but the bridge is built on the mended curve, whose
      // knots may differ; hence both knot vectors.
      const std::vector<double> zones =
          GetCusps(*analyses_[0], *curve_->GetKnotVector(), getRemovedArcs(0), *mended.GetKnotVector());
      auto bridged = VekBridgeCusps(mended, zones, measure, configuration_.Get(), tolerance);
      // No zones left means that the cusps went with the removed arcs, which counts as all mended.
      // If there are zones but no bridge, the diagnostic stays 0.
      if (bridged || zones.empty()) diagnostics_[VekNurbsCuspInsideArc] = 2;
      // `mended` may refer to the curve replaced here, so it must not be used after this.
      if (bridged) newCurve_ = std::move(bridged);
    }
    return 0;
  }
  VekNurbsBiparData data = surface_->GetData();
  bool isChanged = false;
  // The second direction works on data that already holds the changes of the first, so both
  // corrections end up in one surface.
  for (const int direction : {0, 1}) {
    VekBSpline rows = data.GetRows(direction + 1);
    if (!mend(rows, data.IsRational() ? 4 : 3, direction)) continue;
    data.SetRows(rows, direction + 1);
    isChanged = true;
  }
  if (isChanged) {
    newSurface_ = std::make_unique<VekFrFNurbsBipar>(*surface_);
    newSurface_->SetData(std::move(data));
  }
  return 0;
}

// Before RunCorrection `diagnostic` is left untouched; afterwards an unknown type gives -1. The
// return value is 0 in either case.
int VekNurbsQuality::GetCorrectionDiagnostic(VekGeometricalNurbsDiagnosticType type, int& diagnostic) const {
  if (hasCorrected_) diagnostic = type >= 0 && type < kTypes ? diagnostics_[type] : -1;
  return 0;
}
// The caller takes ownership, so a second call gives null, as does a run that changed nothing.
VekFrFNurbsMultiForm* VekNurbsQuality::GetNewMultiForm() { return newCurve_.release(); }
VekFrFNurbsBipar* VekNurbsQuality::GetNewBipare() { return newSurface_.release(); }
