// A wire is bent round a vase and through its wall. Where does it pierce the wall, and where does it run along it?
// Writes curve_through_surface.svg (a picture) and curve_through_surface.obj (for any 3-D viewer).

#include <VekCartesianPoint.h>
#include <VekCircle.h>
#include <VekGeoFactory.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekMathPlane.h>
#include <VekMathSetOfPointsND.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCurve.h>
#include <VekRevolutionSurface.h>
#include <VekSoftwareConfiguration.h>
#include <VekSplineCurve.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionCrvSur.h>

#include <cmath>
#include <cstdio>
#include <memory>

namespace {

// Intersects two curves in turn with one surface of revolution: a wire that passes through it,
// which gives points, and a ring that lies on it, which gives stretches. The outline and the wire
// are splines through listed places. One operator answers both questions: it runs on creation for
// the wire, then takes the ring and is run again. Inputs and results gather in one picture list,
// written before the model closes.
VekSplineCurve* MakeSpline(VekGeoFactory* model, std::initializer_list<VekMathPoint> places) {
  VekMathSetOfPointsND points(3);
  for (const VekMathPoint& place : places) {
    const double xyz[] = {place.GetX(), place.GetY(), place.GetZ()};
    points.AddPoint(xyz);
  }
  return model->CreateSpline(points);
}

}  // namespace

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  VekSplineCurve* outline = MakeSpline(
      model, {VekMathPoint(25, 0, 0), VekMathPoint(45, 0, 30), VekMathPoint(20, 0, 75), VekMathPoint(32, 0, 100)});
  VekRevolutionSurface* vase = model->CreateRevolutionSurface(outline, outline->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSplineCurve* wire =
      MakeSpline(model, {VekMathPoint(-70, -35, 10), VekMathPoint(-20, -10, 35), VekMathPoint(30, 40, 50),
                         VekMathPoint(60, -20, 70), VekMathPoint(0, 0, 88), VekMathPoint(-60, 20, 95)});
  // A ring at the widest place of the vase, of which a half is left.
  VekCrvParam middle;
  middle.SetParam(0.3, outline->GetLimits());
  const VekMathPoint belly = outline->EvalPoint(middle);
  // The outline is drawn at y = 0 and turned about the z axis, so the x of a point on it is its
  // distance from that axis. A circle of this radius at this height therefore coincides with the
  // wall. The angles 0.4 to 3.0 leave 2.6 radians, about 149 degrees.
  VekCircle* ring = model->CreateCircle(
      belly.GetX(), VekMathPlane(VekMathPoint(0, 0, belly.GetZ()), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0.4,
      3.0);

  VekListPtrVekGeometry picture;
  picture.Append(vase);
  picture.Append(wire);
  picture.Append(ring);

  const std::unique_ptr<VekIntersectionCrvSur> meeting(VekCreateIntersection(model, rules, wire, vase, VekSkillRunNow));
  // NextPoint also steps onto the first result, so it has to come before any reading.
  while (meeting->NextPoint()) {
    const VekMathPoint place = wire->EvalPoint(meeting->GetCurveParam());
    std::printf("the wire pierces the wall at (%.3f, %.3f, %.3f), %s\n", place.GetX(), place.GetY(), place.GetZ(),
                meeting->GetPointSign() > 0 ? "with the normal" : "against the normal");
    picture.Append(model->CreateCartesianPoint(place));
  }

  // The same operator, with another curve.
  meeting->SetCurve(ring);
  // VekSkillRunNow covered the wire alone; a new curve needs its own run before results are read.
  meeting->Run();
  while (meeting->NextCurve()) {
    const VekCrvLimits stretch = meeting->GetCurveBoundaries();
    // Parameters of a circle grow with length, not angle: bent_pipe.cpp divides them by the radius
    // to get angles.
    std::printf("the ring lies on the wall from %.3f to %.3f\n", stretch.GetLowParam(), stretch.GetHighParam());
    picture.Append(meeting->GetPCurve());
  }

  VekOzmWriteDisplay(model, "curve_through_surface", &picture);
  std::puts("see curve_through_surface.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
