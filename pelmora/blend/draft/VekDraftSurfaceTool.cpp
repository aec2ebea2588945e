#include "pelmora/blend/VekDraftSurfaceTool.h"

#include <algorithm>

#include "VekCloneManager.h"
#include "VekConic.h"
#include "VekCrvContAnalysis.h"
#include "VekCurve.h"
#include "VekDraftCrvCx2.h"
#include "VekDraftSurface.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekLaw.h"
#include "VekMathCircle.h"
#include "VekPConic.h"
#include "VekPCurve.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRaiseIntern.h"

using Number = VekJet<double, 2>;
using Place = VekJet3<double, 2>;

VekDraftSurfaceTool::VekDraftSurfaceTool(VekSoftwareConfiguration*, VekCurve* profile, const double ends[2],
                                         const double direction[3], double angle, double length1, double length2,
                                         const VekListPtrVekCrvParam* stops) {
  draft_.neutral = profile, draft_.limits = VekCrvLimits(ends[0], ends[1], profile->GetParamReference());
  std::copy_n(direction, 3, draft_.pulling);
  draft_.angle = angle, draft_.height1 = length1, draft_.height2 = length2, draft_.orientation = 1;
  for (int i = 1; stops && i <= stops->Size(); ++i) draft_.criticalParams.Append((*stops)[i]->GetParam());
}

VekDraftSurfaceTool::VekDraftSurfaceTool(VekSoftwareConfiguration* configuration, VekCurve* profile,
                                         const double ends[2], VekEdgeCurve* edge, VekPCurve* onSupport,
                                         const double direction[3], VekLaw* angle, VekLaw* mapping, double length1,
                                         double length2, unsigned char orientation, double constantAngle,
                                         const VekListPtrVekCrvParam* stops)
    : VekDraftSurfaceTool(configuration, profile, ends, direction, constantAngle, length1, length2, stops) {
  draft_.edge = edge, draft_.pcurve = onSupport, draft_.orientation = orientation;
  double least, most;
  if (!angle) return;
  angle->GetValueRange(least, most);
  if (most - least < profile->GetToleranceObject().AngleEpsilon())
    draft_.angle = least;
  else
    draft_.angleLaw = angle, draft_.secondLaw = mapping;
}

void VekDraftSurfaceTool::SetEnd(int end, const VekMathVector& shift, const VekMathVector& turn, double over) {
  if (end != 0 && end != 1) VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "end", "VekDraftSurfaceTool::SetEnd");
  draft_.ends[end] = {shift, turn, end == 0 ? draft_.limits.GetLowParam() : draft_.limits.GetHighParam(), over};
}

// Circles and ellipses are complete, wherever they begin and end. Returns the parameter of a turn, 0 for other curves.
static double GetPeriod(const VekCurve& profile) {
  if (const auto* const conic = dynamic_cast<const VekConic*>(&profile)) return conic->GetPeriod();
  if (const auto* const conic = dynamic_cast<const VekPConic*>(&profile)) return conic->GetPeriod();
  const std::unique_ptr<const VekMathCurve> shape(profile.CreateMathCurve());
  const auto* const circle = dynamic_cast<const VekMathCircle*>(shape.get());
  return circle ? circle->GetPeriod() : 0;
}

static bool MustGrow(const VekCurve& profile, double t) {
  return !profile.GetMaxLimits().IsContaining(profile.CreateParam(t)) && GetPeriod(profile) == 0;
}

// Makes the draft longer, and its profile where that ends before. Returns false when there is no draft, or the profile
// cannot grow so far, unless the draft may end with it.
static bool Lengthen(VekSimpleDraftSurfaceCreationData& draft, double t, VekSoftwareConfiguration* configuration,
                     bool orToTheEnd) {
  VekCurve* const profile = draft.neutral;
  const VekCrvLimits former = draft.limits;
  const int sense = t > former.GetHighParam() ? 1 : -1;
  const auto getEnd = [&] { return sense > 0 ? profile->GetMaxLimits().GetHigh() : profile->GetMaxLimits().GetLow(); };
  const VekTolerance& tolerance = profile->GetToleranceObject();
  if (MustGrow(*profile, t)) {
    const double missing = sense * (t - getEnd().GetParam());
    VekCurve* const guide = draft.edge ? static_cast<VekCurve*>(draft.edge) : profile;
    VekCrvParam from = getEnd();
    if (draft.edge) draft.edge->GetEquivalentParam(getEnd(), profile, draft.edge, from);
    const int along = draft.edge ? draft.edge->GetOrientation(profile) : 1;
    const double length = missing * VekExtrapolCurve::GetSpeedBeyond(*profile, sense > 0) + tolerance.Resolution();
    VekExtrapolCurve(profile->GetFactory(), guide, from, length, static_cast<short>(along * sense), configuration)
        .Run();
    if (sense * (t - getEnd().GetParam()) > 0) {
      if (!orToTheEnd) return false;
      t = getEnd().GetParam();
      if (former.IsContaining(getEnd())) return true;
    }
  }
  draft.limits = sense > 0 ? VekCrvLimits(former.GetHigh(), profile->CreateParam(t))
                           : VekCrvLimits(profile->CreateParam(t), former.GetLow());
  VekDraftCrvCx2 analysis(profile->GetFactory(), configuration, draft);
  analysis.SetOnlyDraftableTest(0);
  analysis.SetCriticalPointOption(0, nullptr);
  analysis.Run();
  double lengths[2];
  VekCrvParam ends[2];
  analysis.GetMaxLength(lengths[0], lengths[1]);
  analysis.GetValidArea(1, ends[0], ends[1], nullptr, nullptr, nullptr, nullptr);
  const bool isSound = analysis.GetNumberOfValidAreas() == 1 && ends[0] == draft.limits.GetLow() &&
                       ends[1] == draft.limits.GetHigh() && lengths[0] <= draft.height1 + tolerance.Resolution() &&
                       lengths[1] >= draft.height2 - tolerance.Resolution();
  draft.limits = former;
  if (isSound) draft.limits.AddInside(profile->CreateParam(t));
  return isSound;
}

// Tries the same on copies of everything that would grow.
static bool CanLengthen(const VekSimpleDraftSurfaceCreationData& draft, double t,
                        VekSoftwareConfiguration* configuration, bool orToTheEnd) {
  std::vector<const VekGeometry*> originals;
  const auto add = [&](const VekGeometry* original) {
    if (original && std::find(originals.begin(), originals.end(), original) == originals.end())
      originals.push_back(original);
  };
  const auto addCurve = [&](const VekCurve* curve) {
    if (const auto* const onSurface = dynamic_cast<const VekPCurve*>(curve)) add(onSurface->GetSurface());
    add(curve);
  };
  for (const VekCurve* member = draft.edge ? draft.edge->GetNextCurve(nullptr) : nullptr; member;
       member = draft.edge->GetNextCurve(member))
    addCurve(member);
  addCurve(draft.pcurve), addCurve(draft.neutral), add(draft.edge);
  VekGeoFactory* const aside = draft.neutral->GetFactory()->GetImplicitFactory();
  VekCloneManager clones(aside, VekCloneManagerDuplicate, configuration);
  for (const VekGeometry* const original : originals) clones.Add(original);
  clones.Run();
  std::vector<VekTemporary<VekGeometry>> images;
  for (const VekGeometry* const original : originals) images.emplace_back(clones.ReadImage(original));
  VekSimpleDraftSurfaceCreationData copy = draft;
  copy.neutral = static_cast<VekCurve*>(clones.ReadImage(draft.neutral));
  if (draft.pcurve) copy.pcurve = static_cast<VekPCurve*>(clones.ReadImage(draft.pcurve));
  if (draft.edge) copy.edge = static_cast<VekEdgeCurve*>(clones.ReadImage(draft.edge));
  copy.limits = VekCrvLimits(copy.neutral->CreateParam(draft.limits.GetLowParam()),
                             copy.neutral->CreateParam(draft.limits.GetHighParam()));
  return Lengthen(copy, t, configuration, orToTheEnd);
}

bool VekDraftSurfaceTool::ExtendTo(double t, VekSoftwareConfiguration* configuration, bool orToTheEnd) {
  if (VekReportMissing(draft_.neutral)) return false;
  if (const double turn = GetPeriod(*draft_.neutral); turn > 0)  // once round it the draft is closed
    t = std::clamp(t, draft_.limits.GetHighParam() - turn, draft_.limits.GetLowParam() + turn);
  const VekCrvParam wanted = draft_.neutral->CreateParam(t);
  if (draft_.limits.IsContaining(wanted)) return true;
  if (MustGrow(*draft_.neutral, t) && !CanLengthen(draft_, t, configuration, orToTheEnd)) return false;
  return Lengthen(draft_, t, configuration, orToTheEnd);
}

static Place Add(const Place& to, const VekMathVector& change, const Number& share) {
  return to + Place(share * change[0], share * change[1], share * change[2]);
}

// Where a line goes over smoothly into an arc, a row has the bend of one of them. On the other side the draft would
// bend nearly twice as much as the arc. So there are two rows, one beside the joint on each side.
static bool IsSmooth(const VekCurve& profile, double t, double beside) {
  constexpr double kLeastCorner = 0.01;  // radians
  const VekMathVector before = profile.EvalFirstDeriv(profile.CreateParam(t - beside)),
                      behind = profile.EvalFirstDeriv(profile.CreateParam(t + beside));
  return (before ^ behind).Norm() <= kLeastCorner * (before * behind);
}

void VekDraftSurfaceTool::GetResultData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                        VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) const {
  if (VekReportMissing(draft_.neutral)) return;
  const std::unique_ptr<const VekDraftRulings> rulings = VekDraftRulings::Create(draft_);
  const VekTolerance& tolerance = draft_.neutral->GetToleranceObject();
  const double low = draft_.limits.GetLowParam(), high = draft_.limits.GetHighParam();
  std::vector<double> rows = {low, high};
  VekCrvContAnalysis breaks(draft_.neutral, draft_.limits);  // rows stand where the profile's formula changes
  breaks.SetOrder(4);
  breaks.Run();
  for (int i = 0; i < breaks.GetNumberOfDiscontinuities(); ++i) {
    constexpr int kBend = 3;
    VekCrvParam at;
    int order;
    double jump;
    breaks.GetDiscontinuity(i, order, at, jump);
    const double t = at.GetParam(), beside = tolerance.Resolution() / draft_.neutral->EvalFirstDeriv(at).Norm();
    if (order <= kBend && t - beside > low && t + beside < high && IsSmooth(*draft_.neutral, t, beside))
      rows.insert(rows.end(), {t - beside, t + beside});
    else
      rows.push_back(t);
  }
  for (const double stop : draft_.criticalParams)
    if (stop > low && stop < high) rows.push_back(stop);
  std::sort(rows.begin(), rows.end());
  rows.erase(std::unique(rows.begin(), rows.end(), [&](double a, double b) { return b - a < tolerance.Epsg(); }),
             rows.end());
  rows.back() = high;
  const auto define = [&](double t) {
    constexpr double kNone = -1e-9;  // where the room ends there may be a last ruling
    const double room = rulings->EvalRoom(t);
    if (!(room > (rulings->HasLastRuling() ? kNone : 0)))
      VekRaiseIntern(VekGeoOpeInternError::ImpossibleParameter, "VekDraftSurfaceTool::GetResultData");
    VekRuling ruling = rulings->Expand(t);
    for (int end = 0; end < 2; ++end) {
      const auto& [shift, turn, at, over] = draft_.ends[end];
      const double inside = end == 0 ? t - at : at - t, x = std::max(inside / over, 0.);
      if (!(over > 0 && x < 1)) continue;
      // 1 at the end, 0 where the stretch begins, flat at both.
      const double slope = (end == 0 ? 1 : -1) / over;
      Number share(1 - x * x * x * (10 - 15 * x + 6 * x * x));
      share.c[VekJetIndex(1, 0)] = -30 * x * x * (1 - x) * (1 - x) * slope;
      share.c[VekJetIndex(2, 0)] = -30 * x * (1 - x) * (1 - 2 * x) * slope * slope;
      ruling.point = Add(ruling.point, shift, share);
      ruling.direction = Add(ruling.direction, turn, share);
      ruling.direction = ruling.direction * ruling.direction.SquareNorm().InverseRoot();
    }
    return ruling;
  };
  const double longest = std::max(-draft_.height1, draft_.height2);
  const VekSectionTable table =
      VekSampleRulings(define, rows, {0.1 * tolerance.Resolution(), longest, tolerance.AngularTolerance(), 2});
  VekMathSetOfPointsND* const sets[] = {&points, &first, &second};
  params = VekMathSetOfPointsND(1);
  for (VekMathSetOfPointsND* const set : sets) *set = VekMathSetOfPointsND(6);
  for (int row = 0; row < table.GetNumberOfRows(); ++row) {
    params.AddPoint(&table.params[size_t(row)]);
    for (int order = 0; order < 3; ++order) {
      const double* const x = table.GetRow(order == 0 ? table.values : order == 1 ? table.d1 : table.d2, row);
      double both[6];
      for (int k = 0; k < 3; ++k)
        both[k] = x[k] + draft_.height1 * x[3 + k], both[3 + k] = x[k] + draft_.height2 * x[3 + k];
      sets[order]->AddPoint(both);
    }
  }
}

void VekDraftSurfaceTool::GetResultData(VekMathSetOfPointsND*& params, VekMathSetOfPointsND*& points,
                                        VekMathSetOfPointsND*& first, VekMathSetOfPointsND*& second,
                                        VekMathSetOfPointsND* mapping) const {
  VekMathSetOfPointsND made[] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(6), VekMathSetOfPointsND(6),
                                 VekMathSetOfPointsND(6)};
  GetResultData(made[0], made[1], made[2], made[3]);
  VekMathSetOfPointsND** const wanted[] = {&params, &points, &first, &second};
  for (size_t i = 0; i < 4; ++i) {
    if (*wanted[i])
      **wanted[i] = made[i];
    else
      *wanted[i] = new VekMathSetOfPointsND(made[i]);
  }
  if (!mapping) return;
  mapping->Reset();
  for (int i = 0; i < params->GetNumberOfPoints(); ++i) {
    const double row[] = {(*params)[i][0], (*params)[i][0]};
    mapping->AddPoint(row);
  }
}

// The draft surfaces of the platform get this class at run time.
static const bool isKnown = [] {
  VekDraftSurface::SetToolOperations({[](const VekDraftSurfaceTool& tool) { return new VekDraftSurfaceTool(tool); },
                                      [](const VekDraftSurfaceCreationData& draft) -> VekDraftSurfaceTool* {
                                        const auto* const simple =
                                            dynamic_cast<const VekSimpleDraftSurfaceCreationData*>(&draft);
                                        return simple ? new VekDraftSurfaceTool(*simple) : nullptr;
                                      },
                                      [](VekDraftSurfaceTool* tool) { delete tool; },
                                      [](const VekDraftSurfaceTool& tool) { return tool.Data().limits; }});
  return true;
}();
