// Questions about ordinary shapes that touch, halve or close each other, one or both of which were imported: rational
// NURBS whose control points have three to five decimals. They are turned in space, so that no digit is zero. In the
// scene `exact` all shapes are exact, and tell what is right: `tools/compare/ask HEAD --as exact 0 100 joints`.

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <array>
#include <cmath>
#include <set>
#include <cstdio>
#include "VekPCurve.h"
#include <cstdlib>

#include "Imports.h"
#include "MakeKnots.h"
#include "Questions.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"

namespace {
struct Joint {
  std::string name;
  VekSurface* shapes[2];
};

// Draws on the plane of x and z. Lengths are in units of the scene.
class Site {
 public:
  explicit Site(const Round& round);

  // Leans from z to x. `seam`: the angle at which shapes around it begin, from x.
  VekMathAxis Axis(double x, double z, double lean = 0, double seam = 0) const;
  VekMathAxis Across() const { return VekMathAxis(origin_, x_, z_, -y_); }
  VekSurface* Pipe(const VekMathAxis& axis, double low, double high) const {
    return factory_->CreateCylinder(axis, unit_, low * unit_, high * unit_, 0, Vek2PI);
  }
  VekSurface* Ball(const VekMathAxis& axis, double low = -VekPIBY2) const {
    return factory_->CreateSphere(axis, unit_, 0, Vek2PI, low, VekPIBY2);
  }
  VekSurface* Ring(const VekMathAxis& axis, double major, double minor, double turn = Vek2PI, double low = 0,
                   double high = Vek2PI) const {
    return factory_->CreateTorus(axis, major * unit_, 0, turn, minor * unit_, low, high);
  }
  VekSurface* Cone(const VekMathAxis& axis, double slope, double low) const {  // from a circle of radius 1
    return factory_->CreateCone(axis, unit_, slope, 0, Vek2PI, low * unit_, 2 * unit_);
  }
  VekSurface* Plate(const VekMathAxis& axis, double low = -4) const;
  VekSurface* Sheet(int degree, const std::vector<std::array<double, 2>>& profile) const;  // y and z, along x

 private:
  VekGeoFactory* const factory_;
  const double unit_;
  const VekMathPoint origin_;
  VekMathVector x_, y_, z_;
};
}  // namespace

// Each fourth scene is a tank, on which the resolution is fine.
Site::Site(const Round& round)
    : factory_(round.sketches),
      unit_(5 * (1 + round.number % 11) * (round.number % 4 == 3 ? 100 : 1)),
      origin_(std::sqrt(2. + round.number), -std::sqrt(30. + round.number), std::sqrt(7.)) {
  const double turn = 1 + round.number, lean = 0.3 + 0.7 * round.number;
  x_ = VekMathVector(std::cos(turn), std::sin(turn), 0);
  y_ = VekMathVector(-std::sin(turn) * std::cos(lean), std::cos(turn) * std::cos(lean), std::sin(lean));
  z_ = x_ ^ y_;
}

VekMathAxis Site::Axis(double x, double z, double lean, double seam) const {
  const VekMathVector along = std::cos(lean) * z_ + std::sin(lean) * x_,
                      first = std::cos(seam) * (y_ ^ along) + std::sin(seam) * y_;
  return VekMathAxis(origin_ + unit_ * (x * x_ + z * z_), first, along ^ first, along);
}

VekSurface* Site::Plate(const VekMathAxis& axis, double low) const {
  VekPlane* const plate =
      factory_->CreatePlane(VekMathPlane(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection()));
  plate->SetLimits(VekSurLimits(-4 * unit_, low * unit_, 4 * unit_, 4 * unit_, plate->GetParamReference()));
  return plate;
}

VekSurface* Site::Sheet(int degree, const std::vector<std::array<double, 2>>& profile) const {
  const int count = static_cast<int>(profile.size());
  std::vector<double> knots;
  for (int i = 0; i <= count - degree; ++i) knots.push_back(i);
  VekMathGridOfPoints poles(2, count);
  for (const int i : {0, 1})
    for (int j = 0; j < count; ++j) {
      const auto& [y, z] = profile[static_cast<size_t>(j)];
      poles(i, j) = origin_ + unit_ * ((8 * i - 4) * x_ + y * y_ + z * z_);
    }
  return factory_->CreateNurbsSurface(MakeKnots(1, {0, 8}), MakeKnots(degree, knots), 0, poles, nullptr);
}

static std::vector<Joint> DrawJoints(const Round& round) {
  const Site s(round);
  constexpr double kSeams[] = {0, 0, VekPI, VekPIBY2}, kSlope = VekPI / 4, kToTip = -VekSQRT2, kQuarter = VekPIBY2;
  const VekMathAxis axis = s.Axis(0, 0), turned = s.Axis(0, 0, 0, kSeams[round.number / 2 % 4]);
  VekSurface *const wall = s.Plate(s.Across()), *const pipe = s.Pipe(axis, -2, 2), *const end = s.Pipe(axis, -2, 0),
                    *const ball = s.Ball(turned), *const ring = s.Ring(turned, 1, 0.25);
  std::vector<std::array<double, 2>> wave;  // a hair around the seam of the ball
  for (const double sway : {0, -1, 1, -1, 1, 1, -1, 1, -1})
    wave.push_back({7.5e-7 * sway, 0.625 * double(wave.size()) - 2.5});
  return {{"WallInPipe", {wall, s.Pipe(turned, -1, 2)}},
          {"WallInBall", {wall, ball}},
          {"WavyWallInBall", {s.Sheet(3, wave), ball}},
          {"WallInRing", {wall, ring}},
          {"WallInCone", {wall, s.Cone(turned, kSlope, kToTip)}},
          {"SheetOnTip", {s.Sheet(1, {{-2, 1}, {0, 0}, {0, 4}}), s.Cone(s.Axis(0, std::sqrt(3.)), VekPI / 3, -2)}},
          {"WallOnTip", {s.Plate(s.Across(), 0), s.Cone(s.Axis(0, 1), kSlope, kToTip)}},
          {"FloorInRing", {s.Plate(axis), ring}},
          {"FloorBelowRing", {s.Plate(s.Axis(0, -0.25)), ring}},
          {"WallBesidePipe", {s.Plate(s.Axis(1, 0, kQuarter)), s.Pipe(turned, -1, 2)}},
          {"BallInPipe", {ball, pipe}},
          {"BallOnPipe", {ball, end}},
          {"BallInRing", {ball, s.Ring(s.Axis(-4, 0), 4, 1)}},
          {"BallInCone", {ball, s.Cone(s.Axis(0, 1 - VekSQRT2), kSlope, kToTip)}},
          {"ConeOnPipe", {s.Cone(turned, kSlope, 0), end}},
          {"RingOnPipe", {s.Ring(turned, 1.25, 0.25), pipe}},
          {"HalfRingOnPipe", {s.Ring(turned, 1, 0.25, Vek2PI, -kQuarter, kQuarter), pipe}},
          {"ElbowOnPipe", {s.Ring(s.Across(), 3, 1, kQuarter), s.Pipe(s.Axis(3, 0), -2, 0)}},
          {"Mitre", {s.Pipe(turned, -8, 8), s.Pipe(s.Axis(0, 0, VekPI / 8), -8, 8)}},
          {"CapOnBall", {s.Ball(turned, VekPI / 6), s.Ball(axis)}},
          {"SleeveOnPipe", {s.Pipe(turned, -1, 1), s.Pipe(axis, 0, 2)}}};
}

// The length of an edge. Counts those that have no geometry, leave a surface, or stand still somewhere.
static double Measure(VekEdgeCurve* edge, int& faults) {
  if (!edge) return ++faults, 0;
  constexpr int kSteps = 20;
  double low, high, shortest = 1e9_mm;
  edge->GetLimits().GetExtremities(low, high);
  const auto at = [&](int i) { return edge->EvalPoint(edge->CreateParam(std::lerp(low, high, double(i) / kSteps))); };
  for (int i = 0; i < kSteps; ++i) shortest = std::min(shortest, at(i).DistanceTo(at(i + 1)));
  const double length = MeasureLength(*edge, low, high);
  if (getenv("DUMP")) {
    const VekMathPoint a = at(0), b = at(kSteps / 2), c = at(kSteps);
    fprintf(stderr, "  edge length %.5f gap %.6f shortest %.5f of %.5f: (%.4f %.4f %.4f) (%.4f %.4f %.4f) (%.4f %.4f %.4f)\n", length, edge->ComputeMaxGap(), shortest, length / kSteps, a.GetX(), a.GetY(), a.GetZ(), b.GetX(), b.GetY(), b.GetZ(), c.GetX(), c.GetY(), c.GetZ());
  }
  faults += edge->ComputeMaxGap() > 0.0011_mm || shortest < 1e-3 * length / kSteps;
  return length;
}

static void AskJoints(const Round& round) {
  constexpr double kHair = 2e-3;  // of the length. Where surfaces touch, the last digit decides where curves end
  const double unit = std::pow(10, -3 - round.number % 3) * 1_mm;
  for (const auto& [name, drawn] : DrawJoints(round)) {
    VekSurface* const shapes[] = {round.Describe(drawn[0]), round.Describe(drawn[1])};
    round.Put(name, 4, [&](const Question& question, Answer& answer) {  // which one was imported; 0: none, 3: both
      const auto getShape = [&](int i) {
        return question.option & (i + 1) ? Import(question.factory, shapes[i], unit, round.number % 5 < 3) : shapes[i];
      };
      const auto [first, second] = InOrder(getShape(0), getShape(1));
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
      if (question.isUsed) meeting->Run();
      if (getenv("DUMP")) fprintf(stderr, "%s %d option %d\n", name.c_str(), round.number, question.option);
      answer << meeting->Run() << meeting->GetNumberOfPoints() << meeting->GetNumberOfSurfaces();
      int faults = 0;
      std::set<int> open;      // ends that meet no other one
      double lengths[2] = {};  // of curves, and of the borders of shared areas
      while (meeting->NextCurve()) {
        lengths[0] += Measure(meeting->GetEdgeCurve(), faults);
        int ends[2];
        meeting->GetStartingPointsIndex(ends[0], ends[1]);
        for (const int end : ends)
          if (!open.insert(end).second) open.erase(end);
      }
      while (meeting->NextSurface()) {
        short *sides, n1, n2;
        const VekListPtrVekEdgeCurve borders = meeting->GetSurfaceBoundaries(&sides, &n1, &n2);
        for (int i = 1; i <= borders.Size(); ++i) lengths[1] += Measure(borders[i], faults);
      }
      answer.AddAbout(lengths[0], kHair).AddAbout(lengths[1], kHair) << faults << open.size();
      answer.AddOpen(meeting->GetNumberOfCurves());
    });
  }
}

int main(int count, char** arguments) { return AskAll(count, arguments, {AskJoints}); }
