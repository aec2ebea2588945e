#include "VekMarchedGeodesicPath.h"

#include <algorithm>

#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"

VekMarchedGeodesicPath::VekMarchedGeodesicPath(const VekGeodesicChart& chart, int dimension, const Options& options,
                                               const VekTolerance& tolerance, VekSoftwareConfiguration* configuration)
    : VekGeodesicPath(chart, tolerance, configuration),
      system_(chart, dimension, tolerance, configuration),
      sampler_(configuration, 2, dimension, &system_, tolerance) {
  system_.SetMarchTolerance(options.stepError);
  if (options.safeLastStep) system_.SetSafeLastStep();
}

std::unique_ptr<VekGeodesicPath> VekMarchedGeodesicPath::Make(const VekGeodesicChart& chart, const VekSurParam& start,
                                                              const VekMathVector& direction, double length,
                                                              const Neighbour* neighbour, const Options& options,
                                                              const VekTolerance& tolerance,
                                                              VekSoftwareConfiguration* configuration) {
  using System = VekGeodesicDifferentialSystem;
  double xy[2], Y[System::kWithNeighbours];
  chart.FromParam(start, xy);
  if (!System::Start(chart, xy, direction, Y)) return nullptr;
  if (neighbour) Y[4] = neighbour->apart, Y[5] = neighbour->parting;
  std::unique_ptr<VekMarchedGeodesicPath> path(new VekMarchedGeodesicPath(
      chart, neighbour ? System::kWithNeighbours : System::kAlone, options, tolerance, configuration));
  return path->March(Y, length) ? std::move(path) : nullptr;
}

bool VekMarchedGeodesicPath::March(const double* start, double length) {
  const int dimension = system_.GetDimension();
  double low[2], high[2];
  chart_.GetDomain(low, high);
  const double bounds[4] = {low[0], high[0], low[1], high[1]};
  const VekMathIntervalND domain(2, bounds);
  VekMathSetOfPointsND states(dimension), lengths(1), derivatives(dimension);
  double from = 0;
  if (system_.Solve(start, &from, length, &domain, states, lengths, derivatives) != 0) return false;
  const int count = states.GetNumberOfPoints();
  if (count < 2 || !(lengths[count - 1][0] > _TolObject->Epsg())) return false;
  for (int i = 0; i < count; ++i) sampler_.AddPoint(lengths[i][0], states[i], derivatives[i], nullptr);
  const double* const last = states[count - 1];
  VekGeodesicChart::Jet jet;
  if (!chart_.Eval(last, jet)) return false;
  SetEnd(last, VekGeodesicDifferentialSystem::GetTangent(jet, last), lengths[count - 1][0],
         dimension == VekGeodesicDifferentialSystem::kWithNeighbours ? last[4] : 0);
  return true;
}

void VekMarchedGeodesicPath::GetNodes(VekMathSetOfPointsND& lengths) const {
  lengths.Reset();
  for (int i = 0; i < sampler_.GetNumberOfPoints(); ++i) {
    const double s = sampler_.GetParameter(i);
    lengths.AddPoint(&s);
  }
}

void VekMarchedGeodesicPath::Eval(const double& s, double* f, double* df, double* d2f) const {
  double Y[VekGeodesicDifferentialSystem::kWithNeighbours], dY[VekGeodesicDifferentialSystem::kWithNeighbours];
  sampler_.MakeDOPRI(s, Y, dY);
  if (d2f) {
    system_.Eval(Y, s, dY);
    std::copy_n(system_.GetSecondDerivative(), 2, d2f);
  }
  if (f) std::copy_n(Y, 2, f);
  if (df) std::copy_n(dY, 2, df);
}
