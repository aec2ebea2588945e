// How a track is made to end in a given point.

#include <cmath>

#include "VekBlendLayout.h"
#include "VekConnectCutter.h"
#include "VekConnectInterpol.h"
#include "VekConnectPointingDeformation.h"
#include "VekGeoFactory.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"

// A ball whose contacts lie nearer to one place, or to opposite ones, is blocked: the cosine of ten degrees.
constexpr double kBlocked = 0.98481;

// The arc whose contacts pass nearest to those of the given unknowns, and where.
double VekConnectCutter::FindNearest(const double* unknowns, size_t& arc) const {
  constexpr int kPerInterval = 16;
  const VekBlendLayout& layout = computer_.GetLayout();
  VekMathVector contacts[2];
  for (int i = 0; i < 2; ++i) contacts[i] = computer_.GetSide(i).EvalPoint(unknowns + layout.contacts[i].param);
  double best = 0, least = -1;
  std::vector<double> row(static_cast<size_t>(layout.size));
  for (size_t k = 0; k < arcs_.size(); ++k)
    for (int i = 0; i + 1 < arcs_[k].GetNumberOfRows(); ++i)
      for (int part = 0; part <= kPerInterval; ++part) {
        const double t = arcs_[k].GetParam(i) + (arcs_[k].GetParam(i + 1) - arcs_[k].GetParam(i)) * part / kPerInterval;
        arcs_[k].Eval(t, row.data());
        double square = 0;
        for (int c = 0; c < 2; ++c)
          square += (VekMathVector(&row[size_t(layout.contacts[c].point)]) - contacts[c]).SquareNorm();
        if (least < 0 || square < least) least = square, best = t, arc = k;
      }
  return best;
}

// What lies beyond the point goes.
void VekConnectCutter::RunPointingDeformation() {
  size_t from = 0, bent = 0;
  double start = FindNearest(pointing_.start.data(), from);
  const double nearest = FindNearest(pointing_.objective.data(), bent);
  VekBlendArc& arc = arcs_[bent];
  if (from != bent) start = from < bent ? 0 : arc.GetLength();

  const std::unique_ptr<VekConnectInterpol> sections = CreateInterpolator();
  const auto bend = [&](VekConnectPointingDeformation&& deformation, int status) {
    if (pointing_.commonEdge) deformation.SetSpineLimit(pointing_.commonEdge, pointing_.forbidden);
    deformation.SetAuxiliaryData(pointing_.boundaries);
    const VekPointingDiagnostic diagnostic = deformation.Run(arc, start, pointing_.objective.data());
    if (diagnostic != VekPointingSucceeded) return diagnostic;
    arc.pointing.status = status, arc.pointing.length = deformation.GetDeformationRatio();
    return diagnostic;
  };
  const int level = GetOzmLevel(configuration_, "VekConstantFilletCutterSurSur::RunPointingDeformation");
  const bool isBlocked = std::fabs(std::cos(arc.Eval(nearest, computer_.GetLayout().angle))) >= kBlocked;
  int diagnostic = VekPointingNotTried;
  if (level >= VekOzmVersionLevel_Fillet_PointingDeformationPowerFill)
    diagnostic = bend(VekConnectStablePointingDeformation(factory_, configuration_, *sections), VekPointingStable);
  if (diagnostic != VekPointingSucceeded && diagnostic != VekPointingNotPertinent && isBlocked &&
      level < VekOzmVersionLevel_Fillet_StablePointingDeformationOnly &&
      (pointing_.commonEdge || level >= VekOzmVersionLevel_ConstantFillet_PointDeformWithoutCommonCurve))
    bend(VekFilletSurSurPointingDeformation(factory_, configuration_, *sections), VekPointingByRows);
  VekPointingRecord& record = arc.pointing;
  record.isRequested = true, record.diagnostic = diagnostic;
  if (record.status < 0) record.status = VekPointingUndeformed;

  const std::ptrdiff_t at = static_cast<std::ptrdiff_t>(bent);
  if (record.isBent[1]) arcs_.erase(arcs_.begin() + at + 1, arcs_.end());
  if (record.isBent[0]) arcs_.erase(arcs_.begin(), arcs_.begin() + at);
}
