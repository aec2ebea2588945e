// A hose is led through clamps past a hot exhaust pipe. Is it bent too sharply, and how near does it come? A round tube
// along a free curve is no surface of the factory: here a formula describes it, and a NURBS surface follows that.
// Writes hose_past_an_exhaust.svg (a picture) and hose_past_an_exhaust.obj (for any 3-D viewer).
// Prints: 859.5 long, bent to a radius of 127.2, 40.5 away from the exhaust

#include <VekCylinder.h>
#include <VekGeoFactory.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekMathFunctionXY.h>
#include <VekMathInterval.h>
#include <VekMathSetOfPointsND.h>
#include <VekNurbsSurface.h>
#include <VekOzmDebugDisplay.h>
#include <VekSoftwareConfiguration.h>
#include <VekSplineCurve.h>
#include <pelmora/analysis/VekMaxCurveCurvature.h>
#include <pelmora/approximation/VekFrFApproxSurface.h>
#include <pelmora/distance/VekDistanceSurSur.h>
#include <pelmora/factories/AnalysisFactories.h>
#include <pelmora/factories/ApproximationFactories.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/mass/VekMassProperties1D.h>

#include <cmath>
#include <cstdio>
#include <memory>

// One coordinate of a tube: x runs along its middle line, y round it, as an angle.
class Tube : public VekMathFunctionXY {
 public:
  Tube(const VekCurve* middle, double radius, int coordinate)
      : middle_(middle), radius_(radius), coordinate_(coordinate) {}
  double Eval(const double& x, const double& y) const override {
    VekMathVector along = middle_->EvalFirstDeriv(middle_->CreateParam(x));
    along.Normalize();
    VekMathVector side = along ^ VekMathVector(0, 0, 1);  // the hose never stands upright
    side.Normalize();
    const VekMathVector up = side ^ along;
    return middle_->EvalPoint(middle_->CreateParam(x))[coordinate_] +
           radius_ * (std::cos(y) * side[coordinate_] + std::sin(y) * up[coordinate_]);
  }
  VekMathFunctionXY* Duplicate() const override { return new Tube(*this); }
  const char* IsA() const override { return "Tube"; }

 private:
  const VekCurve* middle_;
  double radius_;
  int coordinate_;
};

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  constexpr double kRadius = 12;

  VekMathSetOfPointsND clamps(3);
  const double places[][3] = {{0, 0, 0}, {150, 40, 20}, {320, 120, 60}, {480, 60, 90}, {650, 0, 40}, {780, 20, 0}};
  for (const auto& place : places) clamps.AddPoint(place);
  const VekSplineCurve* middle = model->CreateSpline(clamps);
  const VekMathInterval along(middle->GetStartLimit().GetParam(), middle->GetEndLimit().GetParam());
  const Tube x(middle, kRadius, 0), y(middle, kRadius, 1), z(middle, kRadius, 2);
  const std::unique_ptr<VekFrFApproxSurface> tube(
      VekCreateFrFApproxSurface(model, rules, &x, &y, &z, along, VekMathInterval(0, Vek2PI), 0.01, VekSkillRunNow));
  VekNurbsSurface* hose = tube->GetResult();

  VekCylinder* exhaust = model->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 180, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), 30,
      0, 800, 0, Vek2PI);
  const std::unique_ptr<VekDistanceSurSur> clearance(
      VekCreateDistance(model, rules, hose, exhaust, VekAbsoluteMinDist, VekSkillRunNow));
  if (!clearance->NextPoint()) return 1;
  const std::unique_ptr<VekMaxCurveCurvature> bend(
      VekCreateMaxCurveCurvature(model, rules, middle, middle->GetLimits()));
  bend->Run();
  const std::unique_ptr<VekMassProperties1D> measure(CreateMassProperties1DVORNE(middle));
  std::printf("%.1f long, bent to a radius of %.1f, %.1f away from the exhaust\n", measure->GetLength(),
              1 / bend->GetMaxCurvature(), clearance->GetDistance());

  VekListPtrVekGeometry picture;
  picture.Append(hose);
  picture.Append(exhaust);
  VekOzmWriteDisplay(model, "hose_past_an_exhaust", &picture);
  std::puts("see hose_past_an_exhaust.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
