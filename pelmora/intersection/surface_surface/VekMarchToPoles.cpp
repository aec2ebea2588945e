#include "VekMarchToPoles.h"

#include <algorithm>
#include <cmath>

#include "VekMathImplicitSystem.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekRequireWholeMarch.h"
#include "VekSurface.h"

namespace {

// All branches through a start; none when it leaves the domain at once.
VekTracks March(VekMathImplicitSystem& system, const VekMathIntervalND& domain, const double* x, const double* tangent,
                const VekMathAttrList& attributes) {
  int n = 0, capacity = 0;
  VekMathSetOfPointsND** branches = nullptr;  // made behind the march, which may be interrupted
  const VekMathDiagnostic done = system.CleverSolve(domain, n, capacity, x, tangent, branches, &attributes);
  VekTracks tracks;
  for (int i = 0; i < n; ++i)
    if (std::unique_ptr<VekMathSetOfPointsND> track(branches[i]);
        done == VekMathOK && track && track->GetNumberOfPoints() > 1)
      tracks.push_back(std::move(track));
  delete[] branches;
  VekRequireWholeMarch(system);
  return tracks;
}

// How far from a pole a march ends that leaves it out, in resolutions: what ends on both sides ends in one place.
constexpr double kBesidePole = 0.5;

// A march that misses a pole by less than the resolution goes half way round it. The curve shall end there instead, and
// so shall the one on the other side. Takes the pole off the part; returns false when the track does not come so near.
bool LeaveOutPoles(const VekSurSurPair& pair, const VekMathSetOfPointsND& track, VekMathIntervalND& part) {
  constexpr double kNoise = 100;  // rounding makes shorter curves where surfaces touch
  const int n = track.GetNumberOfPoints();
  const auto getLength = [&](int i, int j) { return pair.EvalPoint(track[i]).DistanceTo(pair.EvalPoint(track[j])); };
  if (n < 3 || std::max(getLength(0, n / 2), getLength(0, n - 1)) < kNoise * pair.resolution) return false;
  bool isBeside = false;
  for (int k = 0; k < 4; ++k) {
    const double near = kBesidePole * pair.resolution / pair.speed[k], low = part.GetMin(k), high = part.GetMax(k);
    const auto comesNear = [&](double pole) {
      for (int i = 1; i + 1 < n; ++i)
        if (std::fabs(track[i][k] - pole) < near) return pair.IsPole(k, pole);
      return false;
    };
    if (comesNear(low)) part.SetMin(k, low + near), isBeside = true;
    if (comesNear(high)) part.SetMax(k, high - near), isBeside = true;
  }
  return isBeside;
}

// Takes all poles off the part, if the place lies beside none of them. On a large surface a contact is lost farther
// from them, where the longitude says hardly anything about the place.
bool LeaveOutPoles(const VekSurSurPair& pair, const double* x, VekMathIntervalND& part) {
  constexpr double kLost = 2e-4;  // of the length up to the pole
  bool hasPole = false;
  for (int k = 0; k < 4; ++k) {
    const double least = kBesidePole * pair.resolution / pair.speed[k], low = part.GetMin(k), high = part.GetMax(k);
    const auto getNear = [&](double away) { return std::max(least, std::min(kLost * (high - low), 0.5 * away)); };
    if (pair.IsPole(k, low)) part.SetMin(k, low + getNear(x[k] - low)), hasPole = true;
    if (pair.IsPole(k, high)) part.SetMax(k, high - getNear(high - x[k])), hasPole = true;
    if (x[k] < part.GetMin(k) || x[k] > part.GetMax(k)) return false;
  }
  return hasPole;
}

// Where the surfaces touch, their equations may not lead from beside a pole to it. The place of the other surface below
// the pole does, unless it lies on the other side of a seam.
bool FindBelowPole(const VekSurSurPair& pair, int k, double* x) {
  const int other = 1 - k / 2;
  VekSurParam there;
  double uv[2], way[4] = {};
  if (!pair.surface[other]->InvertPoint(pair.EvalPoint(1 - other, x), pair.limits[other], there)) return false;
  there.GetParams(uv[0], uv[1]);
  for (int d = 0; d < 2; ++d) way[2 * other + d] = uv[d] - x[2 * other + d];
  constexpr double kNear = 1000;  // in resolutions
  if (pair.ComputeLength(way) > kNear * pair.resolution) return false;
  std::copy_n(uv, 2, x + 2 * other);
  return pair.ComputeGap(x) <= pair.resolution;
}

// Moves an end that stopped beside a pole there, when the curve really meets it.
void ReachPoles(const VekSurSurPair& pair, const VekMathIntervalND& part, const VekMathIntervalND& open,
                VekMathSetOfPointsND& track) {
  for (const int end : {0, track.GetNumberOfPoints() - 1})
    for (int k = 0; k < 4; ++k) {
      double x[4], normal[4] = {};
      track.GetPoint(end, x);
      const bool isLow = x[k] == open.GetMin(k);
      const double pole = isLow ? part.GetMin(k) : part.GetMax(k);
      if ((!isLow && x[k] != open.GetMax(k)) || x[k] == pole || !pair.IsPole(k, pole)) continue;
      normal[k] = 1, x[k] = pole;
      if (pair.system->SolveOnHyperPlane(pair.domain, normal, -pole, x) != VekMathOK && !FindBelowPole(pair, k, x))
        continue;
      // The longitude with which it arrives stays, on the other surface too, if that has a pole there.
      const auto isLongitude = [&](int j) {
        const double low = part.GetMin(j ^ 1), high = part.GetMax(j ^ 1), at = x[j ^ 1],
                     border = at - low < high - at ? low : high;
        return std::fabs(at - border) * pair.speed[j ^ 1] <= pair.resolution && pair.IsPole(j ^ 1, border);
      };
      for (int j = 0; j < 4; ++j)
        if (!isLongitude(j)) track.SetCoordAtPoint(end, j, x[j]);
    }
}

}  // namespace

VekTracks VekMarchToPoles(const VekSurSurPair& pair, VekMathImplicitSystem& system, const VekMathIntervalND& part,
                          const double* x, const double* tangent, const VekMathAttrList& attributes) {
  VekMathIntervalND open = part;
  const bool leavesPolesOut = &system != pair.system.get() && LeaveOutPoles(pair, x, open);
  VekTracks tracks = March(system, open, x, tangent, attributes);
  // At a pole a march may also get lost altogether.
  if (!leavesPolesOut && (tracks.empty() ? LeaveOutPoles(pair, x, open)
                                         : std::any_of(tracks.begin(), tracks.end(), [&](const auto& track) {
                                             return LeaveOutPoles(pair, *track, open);
                                           })))
    tracks = March(system, open, x, tangent, attributes);
  for (auto& track : tracks) ReachPoles(pair, part, open, *track);
  return tracks;
}

void VekTurnPoleEnds(const VekSurSurPair& pair, const VekMathIntervalND& part, VekMathSetOfPointsND& ends) {
  auto* const track = dynamic_cast<VekMathSetOfPointsNDWithVectors*>(&ends);
  if (!track) return;
  const int n = track->GetNumberOfPoints();
  for (const int end : {0, n - 1})
    for (int k = 0; k < 4; ++k) {
      double x[4], vector[4], near[3][4];
      track->GetPointWithVector(end, x, vector);
      if ((x[k] != part.GetMin(k) && x[k] != part.GetMax(k)) || !pair.IsPole(k, x[k])) continue;
      const double* const next = (*track)[end == 0 ? 1 : n - 2];
      const double way = next[k] - x[k];
      constexpr double kBeside = 10;  // in resolutions
      const double step = std::copysign(std::min(0.1 * std::fabs(way), kBeside * pair.resolution / pair.speed[k]), way);
      bool isFound = way != 0;
      for (int i = 0; i < 3 && isFound; ++i) {
        double normal[4] = {};
        normal[k] = 1;
        const double level = x[k] + (i + 1) * step;
        for (int j = 0; j < 4; ++j) near[i][j] = std::lerp(x[j], next[j], (level - x[k]) / way);
        isFound = pair.system->SolveOnHyperPlane(pair.domain, normal, -level, near[i]) == VekMathOK;
      }
      if (!isFound) continue;
      const int along = k ^ 1;
      const double arrival = 3 * (near[0][along] - near[1][along]) + near[2][along];
      // Larger corrections are errors of the solver.
      constexpr double kLargest = 0.05;
      const double width = pair.domain.GetInterval(along).Length();
      if (std::fabs(arrival - x[along]) > kLargest * width) continue;
      x[along] = std::clamp(arrival, pair.domain.GetMin(along), pair.domain.GetMax(along));
      track->SetCoordAtPoint(end, along, x[along]);
      double square = 0;
      for (int j = 0; j < 4; ++j) {
        vector[j] = (end == 0 ? 1 : -1) * (8 * near[1][j] - 5 * near[0][j] - 3 * near[2][j]);
        square += vector[j] * vector[j];
      }
      for (double& c : vector) c /= std::sqrt(square);
      track->ReplaceVector(end, vector);
    }
}
