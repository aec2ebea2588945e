#include "pelmora/blend/VekDraftSurfaceTool.h"

#include <algorithm>
#include <cmath>

#include "VekCrvContAnalysis.h"
#include "VekCurve.h"
#include "VekDraftCrvCx2.h"
#include "VekDraftSurface.h"
#include "VekEdgeCurve.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolCurve.h"

using Number = VekJet<double, 2>;
using Place = VekJet3<double, 2>;

void VekDraftSurfaceTool::SetEnd(int end, const VekMathVector& shift, const VekMathVector& turn, double over) {
  ends_[end] = {shift, turn, end == 0 ? draft_.limits.GetLowParam() : draft_.limits.GetHighParam(), over};
}

bool VekDraftSurfaceTool::ExtendTo(double t, VekSoftwareConfiguration* configuration) {
  VekCurve* const profile = draft_.neutral;
  const VekCrvLimits former = draft_.limits;
  if (former.IsContaining(profile->CreateParam(t))) return true;
  const int sense = t > former.GetHighParam() ? 1 : -1;
  const auto getEnd = [&] { return sense > 0 ? profile->GetMaxLimits().GetHigh() : profile->GetMaxLimits().GetLow(); };
  const VekTolerance& tolerance = profile->GetToleranceObject();
  if (const double missing = sense * (t - getEnd().GetParam()); missing > 0) {
    VekCurve* const guide = draft_.edge ? static_cast<VekCurve*>(draft_.edge) : profile;
    VekCrvParam from = getEnd();
    if (draft_.edge) draft_.edge->GetEquivalentParam(getEnd(), profile, draft_.edge, from);
    const int along = draft_.edge ? draft_.edge->GetOrientation(profile) : 1;
    const double length = missing * profile->EvalFirstDeriv(getEnd()).Norm() + tolerance.Resolution();
    VekExtrapolCurve(profile->GetFactory(), guide, from, length, static_cast<short>(along * sense), configuration)
        .Run();
    if (sense * (t - getEnd().GetParam()) > 0) return false;
  }
  draft_.limits = sense > 0 ? VekCrvLimits(former.GetHigh(), profile->CreateParam(t))
                            : VekCrvLimits(profile->CreateParam(t), former.GetLow());
  VekDraftCrvCx2 analysis(profile->GetFactory(), configuration, draft_);
  analysis.SetOnlyDraftableTest(0);
  analysis.SetCriticalPointOption(0, nullptr);
  analysis.Run();
  double lengths[2];
  VekCrvParam ends[2];
  analysis.GetMaxLength(lengths[0], lengths[1]);
  analysis.GetValidArea(1, ends[0], ends[1], nullptr, nullptr, nullptr, nullptr);
  const bool isSound = analysis.GetNumberOfValidAreas() == 1 && ends[0] == draft_.limits.GetLow() &&
                       ends[1] == draft_.limits.GetHigh() && lengths[0] <= draft_.height1 + tolerance.Resolution() &&
                       lengths[1] >= draft_.height2 - tolerance.Resolution();
  draft_.limits = former;
  if (isSound) draft_.limits.AddInside(profile->CreateParam(t));
  return isSound;
}

static Place Add(const Place& to, const VekMathVector& change, const Number& share) {
  return to + Place(share * change[0], share * change[1], share * change[2]);
}

void VekDraftSurfaceTool::GetResultData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                        VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) const {
  const std::unique_ptr<const VekDraftRulings> rulings = VekDraftRulings::Create(draft_);
  const VekTolerance& tolerance = draft_.neutral->GetToleranceObject();
  const double low = draft_.limits.GetLowParam(), high = draft_.limits.GetHighParam();
  std::vector<double> rows = {low, high};
  VekCrvContAnalysis breaks(draft_.neutral, draft_.limits);  // rows stand where the profile's formula changes
  breaks.SetOrder(4);
  breaks.Run();
  for (int i = 0; i < breaks.GetNumberOfDiscontinuities(); ++i) {
    VekCrvParam at;
    breaks.GetDiscontinuity(i, at);
    rows.push_back(at.GetParam());
  }
  for (const double stop : draft_.criticalParams)
    if (stop > low && stop < high) rows.push_back(stop);
  std::sort(rows.begin(), rows.end());
  rows.erase(std::unique(rows.begin(), rows.end(), [&](double a, double b) { return b - a < tolerance.Epsg(); }),
             rows.end());
  rows.back() = high;
  const auto define = [&](double t) {
    VekRuling ruling = rulings->Expand(t);
    for (int end = 0; end < 2; ++end) {
      const double inside = end == 0 ? t - ends_[end].at : ends_[end].at - t,
                   x = std::max(inside / ends_[end].over, 0.);
      if (!(ends_[end].over > 0 && x < 1)) continue;
      // 1 at the end, 0 where the stretch begins, flat at both.
      const double slope = (end == 0 ? 1 : -1) / ends_[end].over;
      Number share(1 - x * x * x * (10 - 15 * x + 6 * x * x));
      share.c[VekJetIndex(1, 0)] = -30 * x * x * (1 - x) * (1 - x) * slope;
      share.c[VekJetIndex(2, 0)] = -30 * x * (1 - x) * (1 - 2 * x) * slope * slope;
      ruling.point = Add(ruling.point, ends_[end].shift, share);
      ruling.direction = Add(ruling.direction, ends_[end].turn, share);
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

// The draft surfaces of the platform cannot know this class.
static const bool isKnown = [] {
  VekDraftSurface::SetToolOperations({[](const VekDraftSurfaceTool& tool) { return new VekDraftSurfaceTool(tool); },
                                      [](const VekDraftSurfaceCreationData& draft) -> VekDraftSurfaceTool* {
                                        const auto* const simple =
                                            dynamic_cast<const VekSimpleDraftSurfaceCreationData*>(&draft);
                                        return simple ? new VekDraftSurfaceTool(*simple) : nullptr;
                                      },
                                      [](VekDraftSurfaceTool* tool) { delete tool; }});
  return true;
}();
