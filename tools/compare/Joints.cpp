/*
 * Sets up pairs of surfaces that meet, to be blended along their common edge, and notes what is
 * peculiar about that edge. The number of the round decides everything: every third one joins two
 * random surfaces, the others take turns through a table of named pairs whose sizes are drawn from
 * a seed. The edge is sought and measured on the surfaces as drawn. Only then do their described
 * forms take their place in the joint, and the edge is either described too or found again on
 * them.
 */
#include "Joints.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <numbers>
#include <vector>

#include "MakeKnots.h"
#include "Questions.h"
#include "RandomSurfaces.h"
#include "SplineSurface.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "VekTransfoManager.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

static constexpr double kDegree = std::numbers::pi / 180;

namespace {

// The supports stand on the ground around the origin, and reach about 50 far.
class Supports {
 public:
  // The methods below draw their sizes from the one `pick_`, so what a support looks like depends
  // on those made before it.
  Supports(VekGeoFactory* factory, unsigned seed) : factory_(factory), pick_(factory, seed) {}

  // The whole floor, or the half of it with x above 0, which ends right below the origin.
  VekSurface* Floor() { return Plane({1, 0, 0}, {0, 1, 0}, pick_.Integer(0, 1) ? 0 : -50, 50); }
  // Upright or leaning, on the floor or through it; some are as high as a ball is wide.
  VekSurface* Wall() {
    // The angle is between wall and floor, and 90 stands there twice to come up more often. v
    // climbs along the slope, so a leaning wall of 40 is less than 40 high.
    const double angles[] = {90, 90, 60, 45, 120}, lean = angles[pick_.Integer(0, 4)] * kDegree;
    return Plane({0, 1, 0}, {std::cos(lean), 0, std::sin(lean)}, pick_.Integer(0, 1) ? 0 : -30,
                 10 * pick_.Integer(1, 4));
  }
  // Whole or a part, with the seam on any side.
  VekSurface* Post() {
    return factory_->CreateCylinder(Upright(), 10 * pick_.Integer(1, 3), pick_.Integer(0, 1) ? 0 : -30, 40, 0, Turn());
  }
  VekSurface* ImportedPost();
  VekSurface* Cone() {
    return factory_->CreateCone(Upright(), 10 * pick_.Integer(1, 3), (pick_.Integer(0, 1) ? 60 : 45) * kDegree, 0,
                                Turn(), pick_.Integer(0, 1) ? 0 : -10, 20);
  }
  // A round bar along the floor, more or less sunk into it.
  VekSurface* Log() {
    // The third direction is the axis of the bar, so it runs along x from -40 to 40, and angles
    // count from y upwards. With radius 10 and its middle at 10 or -10 it just touches the floor.
    const VekMathPoint end(-40, 0, 10 * pick_.Integer(-1, 1));
    return factory_->CreateCylinder(VekMathAxis(end, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 10 * pick_.Integer(1, 3), 0, 80,
                                    90 * pick_.Integer(0, 3) * kDegree, 90 * pick_.Integer(4, 7) * kDegree);
  }
  // The middle is at most 10 off the floor and the radius at least 20, so the ball reaches through
  // it.
  VekSurface* Ball() { return factory_->CreateSphere(Upright(10 * pick_.Integer(-1, 1)), 10 * pick_.Integer(2, 4)); }
  VekSurface* Ring() {
    // The tube has radius 10 and its middle is at most 5 off the floor, which therefore cuts it.
    return factory_->CreateTorus(Upright(5 * pick_.Integer(-1, 1)), 10 * pick_.Integer(2, 3), 0, Turn(), 10, 0, Vek2PI);
  }
  // A wavy floor and a wavy wall.
  VekSurface* Land() {
    // u and v run from 0 to 1 and are stretched to -50 to 50 in x and y.
    const double height = pick_.Integer(1, 5);
    return MakeSplineSurface(
        factory_,
        [=](double u, double v) {
          const double x = 100 * u - 50, y = 100 * v - 50;
          return VekMathPoint(x, y, height * std::cos(x / 20) * std::sin(y / 30));
        },
        100, 100, 8, 8);
  }
  VekSurface* Curtain() {
    const double depth = pick_.Integer(1, 5), foot = pick_.Integer(0, 1) ? 0 : -20;
    return MakeSplineSurface(
        factory_,
        [=](double u, double v) {
          const double y = 100 * u - 50;
          return VekMathPoint(depth * std::sin(y / 15), y, std::lerp(foot, 40, v));
        },
        100, 40 - foot, 10, 4);
  }
  // A wavy wall, and a floor along it. Both are just as wide as some balls are high, or taper a little from there.
  VekSurface* Skirting() {
    // The foot, at v = 0, is the line of EvalWave. One in three tapers, by 0.1 over the whole
    // length: from 10 to 9.9, for example.
    const double height = 5 * pick_.Integer(1, 2), taper = pick_.Integer(0, 2) ? 0 : 0.1;
    return MakeSplineSurface(
        factory_, [=](double u, double v) { return EvalWave(u) + VekMathVector(0, 0, v * (height - taper * u)); }, 100,
        height, 40, 4);
  }
  // Ends at v = 1 in the same EvalWave line on which Skirting stands, so the two share that edge.
  VekSurface* Strip() {
    const double width = 5 * pick_.Integer(1, 2), taper = pick_.Integer(0, 2) ? 0 : 0.1;
    return MakeSplineSurface(
        factory_,
        [=](double u, double v) {
          // At right angles to the wave: x = 3 sin(y / 15) has the slope 0.2 cos(y / 15), so its
          // tangent (0.2 cos, 1) times (1, -0.2 cos) is 0. Dividing by the norm makes the width a
          // true length.
          const VekMathVector across(1, -0.2 * std::cos((100 * u - 50) / 15), 0);
          return EvalWave(u) + across * ((1 - v) * (width - taper * u) / across.Norm());
        },
        100, width, 40, 4);
  }

 private:
  static VekMathPoint EvalWave(double u) {
    const double y = 100 * u - 50;
    return VekMathPoint(3 * std::sin(y / 15), y, 0);
  }
  VekSurface* Plane(const VekMathVector& u, const VekMathVector& v, double low, double high) {
    VekPlane* const plane = factory_->CreatePlane(VekMathPoint(), VekMathPoint() + u, VekMathPoint() + v);
    // `low` and `high` limit the direction that differs between supports: u, along x, for a floor,
    // and v, upwards, for a wall. The other one runs from -50 to 50.
    plane->SetLimits(u.GetX() > 0 ? VekSurLimits(low, -50, high, 50, plane->GetParamReference())
                                  : VekSurLimits(-50, low, 50, high, plane->GetParamReference()));
    return plane;
  }
  VekMathAxis Upright(double height = 0) {
    // The first direction, where the angle is 0, points to one of four sides and takes the seam
    // along. The foot is at x = 0 or 10, so two upright supports may share an axis or stand beside
    // each other.
    const double seam = 90 * pick_.Integer(0, 3) * kDegree, c = std::cos(seam), s = std::sin(seam);
    return VekMathAxis({10. * pick_.Integer(0, 1), 0, height}, {c, s, 0}, {-s, c, 0}, {0, 0, 1});
  }
  // A full turn in two cases of three, otherwise one to three quarters.
  double Turn() { return (pick_.Integer(0, 2) ? 4 : pick_.Integer(1, 3)) * VekPIBY2; }

  VekGeoFactory* factory_;
  OrdinaryShapes pick_;
};

// Four quarters of a circle as rational curves, extruded.
VekSurface* Supports::ImportedPost() {
  constexpr int kPoles = 9;
  const VekMathAxis axis = Upright();
  // u is measured along the circle: with radius 10 a quarter is 15.71 long and the whole runs to
  // 62.83. v is the height, 0 to 40.
  const double radius = 10 * pick_.Integer(1, 3), quarter = radius * VekPIBY2, slanting = std::sqrt(0.5);
  VekMathGridOfPoints poles(kPoles, 2);
  double weights[2 * kPoles];
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < 2; ++j) {
      // Even control points lie on the circle. Odd ones lie where the tangents of two quarters'
      // ends meet, at 14.14 for radius 10, with the cosine of 45 degrees as weight.
      const double angle = i * VekPI / 4, far = i % 2 ? radius / slanting : radius;
      poles(i, j) = axis.GetOrigin() + axis.GetThirdDirection() * (40 * j) +
                    (axis.GetFirstDirection() * std::cos(angle) + axis.GetSecondDirection() * std::sin(angle)) * far;
      weights[j * kPoles + i] = i % 2 ? slanting : 1;
    }
  return factory_->CreateNurbsSurface(MakeKnots(2, {0, quarter, 2 * quarter, 3 * quarter, 4 * quarter}, {2, 2, 2}),
                                      MakeKnots(1, {0, 40}), 1, poles, weights);
}

using Make = VekSurface* (Supports::*)();
// MakeJoint picks by position, so a pair put in between gives other pairs to the same numbers.
constexpr struct {
  const char* name;
  Make first, second;
} kOrdinary[] = {{"floor and wall", &Supports::Floor, &Supports::Wall},
                 {"floor and post", &Supports::Floor, &Supports::Post},
                 {"crossing cylinders", &Supports::Post, &Supports::Log},
                 {"land and wall", &Supports::Land, &Supports::Wall},
                 {"floor and imported post", &Supports::Floor, &Supports::ImportedPost},
                 {"floor and cone", &Supports::Floor, &Supports::Cone},
                 {"floor and log", &Supports::Floor, &Supports::Log},
                 {"land and post", &Supports::Land, &Supports::Post},
                 {"floor and curtain", &Supports::Floor, &Supports::Curtain},
                 {"floor and ball", &Supports::Floor, &Supports::Ball},
                 {"upright cylinders", &Supports::Post, &Supports::Post},
                 {"wall and post", &Supports::Wall, &Supports::Post},
                 {"land and curtain", &Supports::Land, &Supports::Curtain},
                 {"floor and ring", &Supports::Floor, &Supports::Ring},
                 {"post and cone", &Supports::Post, &Supports::Cone},
                 {"imported post and log", &Supports::ImportedPost, &Supports::Log},
                 {"post and ball", &Supports::Post, &Supports::Ball},
                 {"log and wall", &Supports::Log, &Supports::Wall},
                 {"post and ring", &Supports::Post, &Supports::Ring},
                 {"cone and log", &Supports::Cone, &Supports::Log},
                 {"floor and skirting", &Supports::Floor, &Supports::Skirting},
                 {"strip and skirting", &Supports::Strip, &Supports::Skirting},
                 {"land and skirting", &Supports::Land, &Supports::Skirting}};

// Moves a copy of the second surface so that the middles of both are one place.
Joint MakeRandomJoint(VekGeoFactory* factory, int number) {
  RandomSurfaces random(factory, static_cast<unsigned>(number), 50);
  const auto& kinds = RandomSurfaces::Kinds();
  Joint joint;
  joint.isRandom = true;
  for (VekSurface*& surface : joint.surfaces) {
    const std::string& kind = kinds[static_cast<size_t>(random.Integer(0, static_cast<int>(kinds.size()) - 1))];
    joint.kind += (joint.kind.empty() ? "random " : " and ") + kind;
    surface = random.Make(kind);
  }
  // Halfway through the parameters, which need not be halfway along the surface.
  const auto getMiddle = [](const VekSurface* surface) { return surface->EvalPoint(GetParamAt(*surface, 0.5, 0.5)); };
  const VekMathTransformation way(VekMath3x3Matrix(), getMiddle(joint.surfaces[0]) - getMiddle(joint.surfaces[1]));
  VekTransfoManager move(way, factory, VekTransfoManager::kCopy, nullptr);
  move.Add(joint.surfaces[1]);
  move.Run();
  // From here on the joint holds the moved copy; the surface first made stays where it was.
  joint.surfaces[1] = static_cast<VekSurface*>(move.ReadImage(joint.surfaces[1]));
  return joint;
}

// Empty when the surfaces do not meet. The edges live in `factory` and outlast the operator, which
// ends with this function. Errors pass on to the caller.
std::vector<VekEdgeCurve*> FindEdges(VekGeoFactory* factory, VekSoftwareConfiguration* rules,
                                     VekSurface* const surfaces[2]) {
  std::vector<VekEdgeCurve*> edges;
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(factory, rules, surfaces[0], surfaces[1], VekSkillRunNow));
  while (meeting->NextCurve()) edges.push_back(meeting->GetEdgeCurve());
  return edges;
}

// Null without edges. A later edge has to be longer by more than the resolution, so that of two
// equally long ones the first wins and not the last digits.
VekEdgeCurve* FindLongestEdge(VekGeoFactory* factory, VekSoftwareConfiguration* rules, const Joint& joint) {
  VekEdgeCurve* longest = nullptr;
  for (VekEdgeCurve* const edge : FindEdges(factory, rules, joint.surfaces))
    if (!longest || MeasureLength(*edge) > MeasureLength(*longest) + factory->GetResolution()) longest = edge;
  return longest;
}

// Whether edges end where the surfaces touch, but do not run along a line in which they do.
bool EndsAtTouch(const Round& round, VekSurface* const surfaces[2]) {
  // A place that cannot be found on a surface, or has no normal there, does not count as a touch.
  const auto touch = [&](const VekEdgeCurve& edge, double ratio) {
    const VekMathPoint place = edge.EvalPoint(GetParamAt(edge, ratio));
    VekMathVector normals[2];
    for (const int i : {0, 1}) {
      VekSurParam at;
      if (!surfaces[i]->InvertPoint(place, at) || !surfaces[i]->EvalNormal(at, normals[i])) return false;
    }
    // The length of the product is the sine of the angle between the normals, so less than about
    // 0.6 degrees, whether they point the same way or against each other.
    return (normals[0] ^ normals[1]).Norm() < 0.01;
  };
  const std::vector<VekEdgeCurve*> edges = FindEdges(round.sketches, round.GetNewestRules(), surfaces);
  return std::any_of(edges.begin(), edges.end(), [&](const VekEdgeCurve* edge) {
    return !touch(*edge, 0.5) && (touch(*edge, 0) || touch(*edge, 1));
  });
}

// Compares curvature vectors at neighbouring places about 0.05 apart. A line running into an arc
// of radius 5 leaps by 1/5 = 0.2 and counts; with radius 10 it is 0.1 and does not.
bool BendsSuddenly(const VekCurve& edge) {
  constexpr double kStep = 0.05, kLeap = 0.15;  // the latter: of the curvature
  // The added step keeps the division below from 0 on very short edges.
  const int steps = static_cast<int>(MeasureLength(edge) / kStep) + 1;
  VekMathVector last;
  for (int i = 0; i <= steps; ++i) {
    VekMathPoint place;
    VekMathVector way, second;
    edge.Eval(GetParamAt(edge, double(i) / steps), VekCrvEvalCommand::EvalUpToSecondDerivative, &place, &way, &second);
    // Takes away the part of the second derivative along the edge and divides by the squared
    // speed, so that the result does not depend on how the parameter runs.
    const VekMathVector bend = (second - way * (way * second / way.SquareNorm())) / way.SquareNorm();
    if (i > 0 && (bend - last).Norm() > kLeap) return true;
    last = bend;
  }
  return false;
}

// Finds the edge of the described surfaces that is the drawn one.
void DescribeEdge(const Round& round, const VekEdgeCurve* drawn, Joint& joint) {
  // Goes along the found edges in 200 chords each and takes the one closest to the middle of the
  // drawn edge. `beside` is a little further on, at 0.5025, and shows which way the drawn edge
  // runs.
  constexpr int kSteps = 200;
  const VekMathPoint middle = Describe(drawn->EvalPoint(GetParamAt(*drawn, 0.5))),
                     beside = Describe(drawn->EvalPoint(GetParamAt(*drawn, 0.5 + 0.5 / kSteps)));
  double least = HUGE_VAL;
  for (VekEdgeCurve* const edge : FindEdges(round.factory, round.GetNewestRules(), joint.surfaces))
    for (int i = 0; i < kSteps; ++i) {
      const VekMathPoint from = edge->EvalPoint(GetParamAt(*edge, double(i) / kSteps)),
                         to = edge->EvalPoint(GetParamAt(*edge, double(i + 1) / kSteps));
      // The sum is smallest for a chord that holds the point: then it is just the length of the
      // chord. So the middle may lie anywhere between two steps.
      const double distance = from.DistanceTo(middle) + to.DistanceTo(middle);
      if (distance >= least) continue;
      least = distance, joint.edge = edge, joint.runsBack = (to - from) * (beside - middle) < 0;
    }
  if (!joint.edge) return;
  // Even the right edge may run at another pace or begin elsewhere. When it runs back, 0.25 is
  // compared with 0.75.
  for (const double ratio : {0., 0.25, 0.5, 0.75}) {
    const VekMathPoint place = Describe(drawn->EvalPoint(GetParamAt(*drawn, ratio))),
                       now = joint.edge->EvalPoint(GetParamAt(*joint.edge, joint.runsBack ? 1 - ratio : ratio));
    if (now.DistanceTo(place) > 0.001_mm) joint.hasOtherParameters = true;
  }
}

}  // namespace

// Pace counts for random joints alone, which MakeRandomJoint puts together at the middles of their
// parameters.
bool HasOtherMiddles(const Joint& joint) {
  return std::any_of(joint.surfaces, joint.surfaces + 2, [&](const VekSurface* surface) {
    return StartsElsewhere(*surface) || (joint.isRandom && GetPace(*surface) != 1);
  });
}

Joint MakeJoint(const Round& round) {
  const int number = round.number;
  Joint joint;
  // Numbers 2, 5, 8 and so on are random. The rest go through the table without gaps: 0, 1, 3, 4,
  // 6 become entries 0, 1, 2, 3, 4, and after the last entry it begins again.
  if (number % 3 == 2) {
    joint = MakeRandomJoint(round.sketches, number);
  } else {
    Supports supports(round.sketches, static_cast<unsigned>(number));
    const auto& [name, first, second] = kOrdinary[static_cast<size_t>(number - number / 3) % std::size(kOrdinary)];
    // Braces evaluate from left to right, so the first support draws its numbers before the
    // second.
    joint = {name, {(supports.*first)(), (supports.*second)()}};
  }
  VekEdgeCurve* drawn = nullptr;
  // Described before the search, so that the joint has its surfaces even if that throws.
  VekSurface* const described[] = {round.Describe(joint.surfaces[0]), round.Describe(joint.surfaces[1])};
  try {
    drawn = FindLongestEdge(round.sketches, round.GetNewestRules(), joint);
    joint.endsAtTouch = EndsAtTouch(round, joint.surfaces);
    joint.hasCrossing = joint.endsAtTouch && Description::Get().Has("nurbs");
  } catch (VekError::ThrowSmartPtr&) {  // then there are no blends beside it
  }
  // Asks the drawn surfaces, so it has to come before they are replaced below: a described
  // cylinder may be a NURBS.
  const auto isAny = [&](unsigned kind) {
    return joint.surfaces[0]->IsATypeOf(kind) || joint.surfaces[1]->IsATypeOf(kind);
  };
  joint.bendsSuddenly = drawn && BendsSuddenly(*drawn);
  joint.isPlaneAndCylinder = isAny(VekPlane::kType) && isAny(VekCylinder::kType);
  std::copy_n(described, 2, joint.surfaces);
  // An edge belongs to its surfaces. If these took another form, it must be found anew on them,
  // and DescribeEdge looks in `joint.surfaces`, which by now holds the described ones.
  if (!Description::Get().ChangesSurfaces())
    joint.edge = round.Describe(drawn);
  else if (drawn)
    DescribeEdge(round, drawn, joint);
  return joint;
}
