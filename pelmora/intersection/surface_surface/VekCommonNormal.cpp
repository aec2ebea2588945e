#include "VekCommonNormal.h"

#include <algorithm>
#include <cmath>

#include "VekMathInterruption.h"
#include "VekMathJets.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSmallLinear.h"
#include "VekMathSystemSpecialPoints.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// Where surfaces that touch bend alike along the contact, a row of their system is made of rounding errors. The solver
// scales rows and would follow that one, so it is dropped. The first two rows are ratios, the others curvatures.
void DropNoise(double matrix[16], double scale, double leastShare) {
  constexpr double kNoise = 1e-9;
  double largest[4] = {};
  for (int i = 0; i < 16; ++i) largest[i / 4] = std::max(largest[i / 4], std::fabs(matrix[i]));
  const double least = kNoise * *std::max_element(largest, largest + 4);
  for (int i = 0; i < 4; ++i)
    if (largest[i] * (i < 2 ? 1 : scale) < least || (i >= 2 && largest[i] < leastShare * largest[5 - i]))
      std::fill_n(matrix + 4 * i, 4, 0.);
}

// What a unit of each parameter is worth in length. Beside a pole it is hardly anything, and far out on a cone much
// more than in its middle.
void GetSpeeds(const VekSurSurPair& pair, const double* x, double* speed) {
  constexpr double kSlow = 0.1, kLeast = 1e-4, kFast = 10;  // of the usual speed
  for (int side = 0; side < 2; ++side) {
    double jet[9];
    VekMathJet::Of(pair.equations[side], x[2 * side], x[2 * side + 1], 1, jet);
    for (int d = 0; d < 2; ++d) {
      const double usual = pair.speed[2 * side + d], here = VekMathVector(jet + 3 + 3 * d).Norm();
      speed[2 * side + d] = here < kSlow * usual ? std::max(here, kLeast * usual) : here > kFast * usual ? here : usual;
    }
  }
}

// At a pole the normal does not follow from the derivatives. A little way beside it does, and surfaces bend there as
// they do at the pole. On approximated ones the way must be long enough for that.
void LeavePoles(const VekSurSurPair& pair, double* place) {
  constexpr double kBeside = 50, kMost = 0.002;  // in resolutions; of the width
  for (int k = 0; k < 4; ++k)
    for (const bool isHigh : {false, true}) {
      const double border = isHigh ? pair.domain.GetMax(k) : pair.domain.GetMin(k),
                   near =
                       std::min(kBeside * pair.resolution / pair.speed[k], kMost * pair.domain.GetInterval(k).Length());
      if (std::fabs(place[k] - border) < near && pair.IsPole(k, border))
        place[k] = isHigh ? border - near : border + near;
    }
}

}  // namespace

void VekMoveToCommonNormal(const VekSurSurPair& pair, double* x, int fixed, double value, bool staysBeside) {
  VekMathSystemSpecialPoints system(pair.configuration.Get(), pair.tolerance, pair.equations[0], pair.equations[1]);
  // Steps that shrink fast go on until they arrive. Where the surfaces bend alike they only halve, and after so many
  // the rest of the way changes no gap: callers ask for that at the place.
  constexpr int kSteps = 12, kStepsAcross = 4;
  constexpr double kAlike = 0.05, kLostRank = 1e-5;
  constexpr double kFast = 0.4;  // of the last step: from far off, the way to the place may begin late
  const int rows = fixed >= 0 ? 5 : 4;
  double last = HUGE_VAL;
  for (int n = 0;; ++n) {
    VekMathInterruption::Check();
    VekMathNxNFullMatrix J(4);
    double f[5], matrix[20] = {}, step[4];
    system.Eval(x, f, &J);
    double speed[4];
    GetSpeeds(pair, x, speed);
    for (int i = 0; i < 16; ++i) matrix[i] = J.GetData()[i] / speed[i % 4];
    if (rows == 5) matrix[16 + fixed] = 1, f[4] = (x[fixed] - value) * speed[fixed];
    for (double& error : f) error = -error;
    const double lostRank = staysBeside && n < kStepsAcross ? kAlike : kLostRank;
    DropNoise(matrix, pair.tolerance.Scale(), lostRank);
    VekMathLeastNorm(rows, 4, matrix, f, step, lostRank);
    for (int i = 0; i < 4; ++i) step[i] /= speed[i];
    bool hasMoved = false;
    for (int i = 0; i < 4; ++i) {
      const double next = std::clamp(x[i] + step[i], pair.domain.GetMin(i), pair.domain.GetMax(i));
      hasMoved |= next != x[i], x[i] = next;
    }
    const double length = pair.ComputeLength(step);
    if (length < 1e-3 * pair.tolerance.Epsg()) break;
    if (!hasMoved && (!staysBeside || n >= kStepsAcross)) break;  // held by borders
    if (n + 1 >= kSteps && !(length < kFast * last)) break;
    last = length;
  }
}

// In resolutions; 0 where they don't cross across the contact.
static double MeasureToCrossing(const VekSurSurPair& pair, const double* x) {
  double place[4], beside[4];
  std::copy_n(x, 4, place);
  VekMoveToCommonNormal(pair, place);
  std::copy_n(place, 4, beside);
  LeavePoles(pair, beside);
  return pair.system->MeasureToCrossing(place, beside) / pair.resolution;
}

// Whether the angle at a place makes up for a gap over that distance.
static bool IsClosedByAngle(const VekSurSurPair& pair, const double* x, double distance, double gap) {
  if (pair.system->IsSingularPoint(x)) return false;  // no march follows crossings at such angles
  VekMathVector normals[2];
  for (const int side : {0, 1})
    if (!pair.surface[side]->EvalNormal(pair.CreateParam(side, x), normals[side])) return false;
  return 2 * distance * (normals[0] ^ normals[1]).Norm() > gap;
}

bool VekHeadForCrossing(const VekSurSurPair& pair, const double* x, double distance) {
  return IsClosedByAngle(pair, x, distance, pair.ComputeGap(x));
}
bool VekCrossAt(const VekSurSurPair& pair, const double* x, const double* other, double distance) {
  return IsClosedByAngle(pair, x, distance, pair.ComputeGap(other));
}
static bool IsOneContact(const VekSurSurPair& pair, const double* x, double distance) {
  constexpr double kUnseen = 0.2;  // in resolutions. Surfaces of large radii come so close far from where they cross
  return distance <= kBesideContact ||
         (pair.ComputeGap(x) <= kUnseen * pair.resolution && !VekHeadForCrossing(pair, x, distance * pair.resolution));
}
bool VekIsOneContact(const VekSurSurPair& pair, const double* x) {
  return IsOneContact(pair, x, MeasureToCrossing(pair, x));
}
bool VekIsOneContactHere(const VekSurSurPair& pair, const double* x) {
  return IsOneContact(pair, x, pair.system->MeasureToCrossing(x) / pair.resolution);
}
bool VekIsThinCrossing(const VekSurSurPair& pair, const double* x) {
  const double distance = MeasureToCrossing(pair, x);
  return distance > 0 && distance <= kBesideContact;
}

VekFunctionIntersectionSurSur::VekSurSurMeeting VekJudgeMeeting(const VekSurSurPair& pair, const double* x) {
  double place[4], beside[4];
  std::copy_n(x, 4, place);
  VekMoveToCommonNormal(pair, place);
  std::copy_n(place, 4, beside);
  LeavePoles(pair, beside);
  return pair.system->JudgeMeeting(place, beside);
}

namespace {

// Two half lines from one place, in the plane across a line along which a surface bends: its sides.
struct Wedge {
  VekMathPoint tip;
  VekMathVector sides[2];
};

struct TangentPlane {
  VekMathVector slopes[2], normal;
  TangentPlane(const VekSurSurPair& pair, int side, const double* x) {
    pair.surface[side]->EvalFirstDeriv(pair.CreateParam(side, x), slopes[0], slopes[1]);
    normal = slopes[0] ^ slopes[1];
  }
};

VekMathVector GetUnit(const VekMathVector& v) { return v * (1 / v.Norm()); }

// At a place beside a crease that runs along a direction.
Wedge GetWedge(const VekSurSurPair& pair, const VekCrease& crease, const double* x, const VekMathVector& along) {
  Wedge wedge{pair.EvalPoint(crease.k / 2, x), {}};
  for (const bool isBeyond : {false, true}) {
    double y[4];
    std::copy_n(x, 4, y);
    y[crease.k] = isBeyond ? crease.value : std::nextafter(crease.value, -HUGE_VAL);
    const TangentPlane plane(pair, crease.k / 2, y);
    const VekMathVector way = GetUnit(along ^ plane.normal);
    wedge.sides[isBeyond] = (way * plane.slopes[crease.k % 2] > 0) == isBeyond ? way : -way;
  }
  return wedge;
}

// The same on the other surface. Where that one is smooth, both sides are one tangent.
Wedge GetOpposite(const VekSurSurPair& pair, int side, const double* x, const VekMathVector& along) {
  constexpr double kParallel = 0.01;  // a sine
  const TangentPlane plane(pair, side, x);
  for (const VekCrease& crease : pair.creases)
    if (crease.k / 2 == side && std::fabs(x[crease.k] - crease.value) * pair.speed[crease.k] <= pair.resolution &&
        (GetUnit(plane.slopes[1 - crease.k % 2]) ^ along).Norm() <= kParallel)
      return GetWedge(pair, crease, x, along);
  const VekMathVector across = GetUnit(along ^ plane.normal);
  return {pair.EvalPoint(side, x), {across, -across}};
}

}  // namespace

bool VekMeetOnCrease(const VekSurSurPair& pair, const VekCrease& crease, const double* x) {
  const int side = crease.k / 2;
  const VekMathVector along = GetUnit(TangentPlane(pair, side, x).slopes[1 - crease.k % 2]);
  const Wedge own = GetWedge(pair, crease, x, along), other = GetOpposite(pair, 1 - side, x, along);
  const VekMathVector apart = other.tip - own.tip;
  // Whether a side leaves the other surface, however little it rises.
  const auto leaves = [&](bool isBeyond) {
    const std::vector<double> breaks = pair.FindBreaks(crease.k);
    const auto next = std::ranges::upper_bound(breaks, crease.value);
    const auto last = std::ranges::lower_bound(breaks, crease.value);
    if (isBeyond ? next == breaks.end() : last == breaks.begin()) return false;
    double y[4];
    std::copy_n(x, 4, y);
    y[crease.k] = 0.5 * (crease.value + (isBeyond ? *next : last[-1]));
    return !pair.Project(side, y);
  };
  constexpr double kLeastSine = 1e-3;
  for (const bool isBeyond : {false, true})
    for (const VekMathVector& b : other.sides) {
      const VekMathVector& a = own.sides[isBeyond];
      const double sine = (a ^ b) * along;
      if (!(std::fabs(sine) >= kLeastSine)) {
        if (a * b < 0) continue;
        if (!leaves(isBeyond)) return false;
        continue;
      }
      // Within the resolution, the sides may cross beside the crease: too far off to be one place with it.
      const double toCrossing[2] = {(apart ^ b) * along / sine, (apart ^ a) * along / sine};
      if (std::min(toCrossing[0], toCrossing[1]) > 0 &&
          std::max(toCrossing[0], toCrossing[1]) > kBesideContact * pair.resolution)
        return false;
    }
  return true;
}
