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

// Whether a place is the apex of one surface, such as that of a cone: a pole around which normals differ.
bool IsApex(const VekSurSurPair& pair, const double* x) {
  constexpr double kBeside = 0.01, kOneNormal = 0.01;  // in resolutions; a sine
  for (int k = 0; k < 4; ++k) {
    if (!pair.IsPole(k, x[k])) continue;
    const VekMathInterval around = pair.domain.GetInterval(k ^ 1);
    const double step = kBeside * pair.resolution / pair.speed[k];
    double beside[4] = {};
    beside[k] = x[k] + step < pair.domain.GetMax(k) ? x[k] + step : x[k] - step;
    VekMathVector first;
    constexpr int kParts = 3;  // never opposite each other
    for (int i = 0; i < kParts; ++i) {
      beside[k ^ 1] = std::lerp(around.GetMin(), around.GetMax(), static_cast<double>(i) / kParts);
      VekMathVector u, v;
      pair.surface[k / 2]->EvalFirstDeriv(pair.CreateParam(k / 2, beside), u, v);
      const VekMathVector normal = u ^ v;
      if (i == 0) first = normal;
      if ((normal ^ first).Norm() > kOneNormal * normal.Norm() * first.Norm()) return true;
    }
  }
  return false;
}

// What a unit of each parameter is worth in length. Beside a pole it is hardly anything.
void GetSpeeds(const VekSurSurPair& pair, const double* x, double* speed) {
  constexpr double kSlow = 0.1, kLeast = 1e-4;  // of the usual speed
  for (int side = 0; side < 2; ++side) {
    double jet[9];
    VekMathJet::Of(pair.equations[side], x[2 * side], x[2 * side + 1], 1, jet);
    for (int d = 0; d < 2; ++d) {
      const double usual = pair.speed[2 * side + d], here = VekMathVector(jet + 3 + 3 * d).Norm();
      speed[2 * side + d] = here < kSlow * usual ? std::max(here, kLeast * usual) : usual;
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
  constexpr int kSteps = 12, kStepsAcross = 4;
  constexpr double kAlike = 0.05, kLostRank = 1e-5;
  const int rows = fixed >= 0 ? 5 : 4;
  for (int n = 0; n < kSteps; ++n) {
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
    if (pair.ComputeLength(step) < 1e-3 * pair.tolerance.Epsg()) break;
    if (!hasMoved && (!staysBeside || n >= kStepsAcross)) break;  // held by borders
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

bool VekHeadForCrossing(const VekSurSurPair& pair, const double* x, double distance) {
  if (pair.system->IsSingularPoint(x)) return false;  // no march follows crossings at such angles
  VekMathVector normals[2];
  for (const int side : {0, 1})
    if (!pair.surface[side]->EvalNormal(pair.CreateParam(side, x), normals[side])) return false;
  return 2 * distance * (normals[0] ^ normals[1]).Norm() > pair.ComputeGap(x);
}
bool VekIsOneContact(const VekSurSurPair& pair, const double* x) {
  constexpr double kUnseen = 0.2;  // in resolutions. Surfaces of large radii come so close far from where they cross
  const double distance = MeasureToCrossing(pair, x);
  return distance <= kBesideContact ||
         (pair.ComputeGap(x) <= kUnseen * pair.resolution && !VekHeadForCrossing(pair, x, distance * pair.resolution));
}
bool VekIsThinCrossing(const VekSurSurPair& pair, const double* x) {
  const double distance = MeasureToCrossing(pair, x);
  return distance > 0 && distance <= kBesideContact;
}

VekFunctionIntersectionSurSur::VekSurSurMeeting VekJudgeMeeting(const VekSurSurPair& pair, const double* x) {
  // An apex has no normal to share, and the nearest place with one may lie anywhere.
  if (IsApex(pair, x)) return VekFunctionIntersectionSurSur::Apart;
  double place[4], beside[4];
  std::copy_n(x, 4, place);
  VekMoveToCommonNormal(pair, place);
  std::copy_n(place, 4, beside);
  LeavePoles(pair, beside);
  return pair.system->JudgeMeeting(place, beside);
}
