// The queries of a caller about places, before a run and after it.

#include <algorithm>
#include <cmath>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathVector.h"
#include "VekSurSurInits.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

namespace {

// The limit is a share of the tangent's length in space, so it has no unit: for a tangent of
// length 2, an outward part below 0.02 still counts as running along the border.
constexpr double kAlongBorder =
    0.01;  // the part of a tangent that leads across a border, at most, when it runs along it
// In radians, applied directly to angles against a guide and through its sine to cross products of
// unit vectors.
constexpr double kSimilar = 0.087266;  // five degrees

}  // namespace

bool VekIntersectionSurSurWithInits::AreSurfacesConfused() const {
  return inits_->isConfused || !state_->regions.empty();
}

bool VekIntersectionSurSurWithInits::IsInSingularNeighbourhood(const double* uvrs) {
  // The test of the spec comes first, so for any other spec the answer is false and no pair is
  // required.
  return inits_->spec == SpecInterOp && RequireWidePair()->system->IsInSingularNeighbourhood(uvrs);
}

bool VekIntersectionSurSurWithInits::IsAnIntersectionPoint(const double* uvrs, bool relaxed) {
  const VekSurSurPair& pair = *RequireWidePair();
  constexpr double kRelaxed = 50;
  // The limit itself is accepted. With a resolution of 0.001, a gap of 0.03 fails the strict test
  // but passes the relaxed one, whose limit is 0.05.
  return pair.ComputeGap(uvrs) <= (relaxed ? kRelaxed : 1) * pair.resolution;
}

bool VekIntersectionSurSurWithInits::IsAPointOnBorder(const double* uvrs, BorderExtrem extrems[4]) {
  const VekSurSurPair& pair = *RequireWidePair();
  bool isOnBorder = false;
  for (int k = 0; k < 4; ++k) {
    // The resolution is a length in space; dividing by the speed turns it into a distance in
    // parameter k. A resolution of 0.001 at speed 10 gives 0.0001.
    const double near = pair.resolution / pair.speed[k];
    // The low side is tested first, so a coordinate within reach of both limits is reported as
    // BorderLow.
    const BorderExtrem extrem = std::fabs(uvrs[k] - pair.domain.GetMin(k)) <= near   ? BorderLow
                                : std::fabs(uvrs[k] - pair.domain.GetMax(k)) <= near ? BorderHigh
                                                                                     : BorderNone;
    isOnBorder |= extrem != BorderNone;
    // Callers that want just the overall answer may pass null.
    if (extrems) extrems[k] = extrem;
  }
  return isOnBorder;
}

bool VekIntersectionSurSurWithInits::ComputeInitTangent(const double* uvrs, double* tangent) {
  return RequireWidePair()->system->EvalTangent(uvrs, tangent) == VekMathOK;
}

void VekIntersectionSurSurWithInits::Compute3DTangentFrom4DTangent(const double* uvrs, const double* tangent,
                                                                   VekMathVector& inSpace) {
  // One surface is enough: both share the same direction in space along their intersection, so
  // tangent[2] and tangent[3] are not read. The result is not normalized; callers that compare
  // angles do that themselves.
  const VekSurSurPair& pair = *RequireWidePair();
  VekMathVector su, sv;
  pair.surface[0]->EvalFirstDeriv(pair.CreateParam(0, uvrs), su, sv);
  inSpace = su * tangent[0] + sv * tangent[1];
}

bool VekIntersectionSurSurWithInits::Compute4DTangentFrom3DTangent(const double* uvrs, const VekMathVector& inSpace,
                                                                   double* tangent) {
  return RequireWidePair()->system->Compute4DTangentFrom3DTangent(inSpace, uvrs, tangent);
}

void VekIntersectionSurSurWithInits::ComputePoint3D(const double* uvrs, VekMathPoint& point) {
  point = RequireWidePair()->EvalPoint(uvrs);
}

// 1 out of the domain, -1 into it, 0 along the border, for each border on which a place lies.
void VekIntersectionSurSurWithInits::ClassifyBorderPointTangent(const double* uvrs, const double* tangent,
                                                                BorderWay ways[4]) {
  const VekSurSurPair& pair = *RequireWidePair();
  BorderExtrem extrems[4];
  IsAPointOnBorder(uvrs, extrems);
  const double length = pair.ComputeLength(tangent);
  for (int k = 0; k < 4; ++k) {
    // The part of the tangent, as a length in space, that leads outwards. This needs a negative
    // BorderLow and a positive BorderHigh: at a low border with -1, tangent[k] = -0.5 and speed 2
    // give +1, a way out.
    const double out = tangent[k] * pair.speed[k] * int{extrems[k]};
    // BorderNone has to be sorted out first, since away from a border the product says nothing.
    ways[k] = extrems[k] == BorderNone                 ? BorderWay::None
              : std::fabs(out) < kAlongBorder * length ? BorderWay::Along
              : out > 0                                ? BorderWay::Out
                                                       : BorderWay::In;
  }
}

bool VekIntersectionSurSurWithInits::IsPointCrossingABorder(const double* uvrs, const double* tangent) {
  BorderWay ways[4];
  ClassifyBorderPointTangent(uvrs, tangent, ways);
  // At a corner it is enough that one border is left, whatever the way at the other.
  return std::count(ways, ways + 4, BorderWay::Out) > 0;
}

bool VekIntersectionSurSurWithInits::IsPointTangentToBorder(const double* uvrs, const double* tangent, uchar along[4]) {
  BorderWay ways[4];
  ClassifyBorderPointTangent(uvrs, tangent, ways);
  // Filled even if the answer is false, so a caller can see at a corner which border the tangent
  // follows while it crosses the other.
  for (int k = 0; k < 4 && along; ++k) along[k] = ways[k] == BorderWay::Along;
  // Needs at least one border that is followed and none that is entered or left.
  return std::count(ways, ways + 4, BorderWay::Along) > 0 &&
         std::none_of(ways, ways + 4, [](BorderWay way) { return way == BorderWay::In || way == BorderWay::Out; });
}

void VekIntersectionSurSurWithInits::ComputeInitTangents(const double* uvrs, int& n, double* tangents, bool& isClassed,
                                                         bool& isRecorded, bool& isMarchable, int secondOrder) {
  using System = VekFunctionIntersectionSurSur;
  isClassed = isRecorded = isMarchable = false;
  ComputeMarchingTangent(uvrs, n, tangents);
  // Refers to the last point the system has classified, so it must be asked after
  // ComputeMarchingTangent.
  const int type = RequirePair().system->GetLastSingularPointClassification();
  isClassed = type == System::ThreeTangents || type == System::HigherOrder;
  if (type == System::Isolated) n = 0;
  // OneTangent and HigherOrder rule out marching even where tangents have been found.
  isMarchable = n > 0 && type != System::OneTangent && type != System::HigherOrder;
  if (secondOrder < 1 || type != System::TwoTangents || n != 2) return;
  // Two branches in nearly one direction cannot be separated on the way.
  VekMathVector inSpace[2];
  for (int i = 0; i < 2; ++i) {
    Compute3DTangentFrom4DTangent(uvrs, tangents + 4 * i, inSpace[i]);
    inSpace[i].Normalize();
  }
  // For unit vectors the norm of the cross product is the sine of their angle, so opposite
  // directions are caught too: 3 and 177 degrees both give 0.052, below sin(kSimilar) = 0.087.
  isMarchable = (inSpace[0] ^ inSpace[1]).Norm() >= std::sin(kSimilar);
}

double VekIntersectionSurSurWithInits::ComputeScalarProductBetweenTangent2DAndGuide(const VekMathVector& guide,
                                                                                    short side, const double* uv,
                                                                                    const double* tangent) {
  const VekSurface* const surface = state_->surfaces[side != 0];
  VekMathVector u, v;
  surface->EvalFirstDeriv(surface->CreateParam(uv[0], uv[1]), u, v);
  // Nothing is normalized here: the sign tells whether the tangent goes with the guide, while the
  // size also grows with both lengths.
  return (u * tangent[0] + v * tangent[1]) * guide;
}

bool VekIntersectionSurSurWithInits::AreInitPointTangentsSimilarToGuide(const VekMathVector& guide) {
  const VekSurSurPair& pair = *RequireWidePair();
  if (inits_->starts.empty()) InitializeStartingPoints();
  for (size_t i = 0; i < inits_->starts.size(); ++i) {
    const VekSurSurInits::Start& start = inits_->starts[i];
    double tangents[4 * 3];
    bool bothWays;
    const int n = start.isUsable ? ComputeTangents(i, tangents, bothWays) : 0;
    for (int k = 0; k < n; ++k) {
      // The direction has to agree with the guide on both surfaces, each evaluated with its own
      // half of the tangent.
      bool isSimilar = true;
      for (int side = 0; side < 2; ++side) {
        VekMathVector u, v;
        pair.surface[side]->EvalFirstDeriv(pair.CreateParam(side, start.x), u, v);
        const VekMathVector along = u * tangents[4 * k + 2 * side] + v * tangents[4 * k + 2 * side + 1];
        // atan2 gives the full angle from 0 to pi, so a tangent opposite to the guide is refused,
        // unlike in ComputeInitTangents. The norm is tested because a zero vector would give
        // atan2(0, 0) = 0 and pass as similar.
        isSimilar &= along.Norm() > 0 && std::atan2((along ^ guide).Norm(), along * guide) <= kSimilar;
      }
      if (isSimilar) return true;
    }
  }
  return false;
}

short VekIntersectionSurSurWithInits::FindBestTangentIndex(const double* reference, const double* tangents, int n,
                                                           bool& hasSameDirection) {
  const bool mustBeAligned = inits_->spec == SpecInterOp || inits_->spec == SpecExtrapol;
  return RequireWidePair()->system->FindBestTangentIndex(reference, tangents, n, hasSameDirection, mustBeAligned);
}

int VekIntersectionSurSurWithInits::ComputeMyUniqueTangentVector(VekMathVector* vectors) {
  if (inits_->GetNumberOfInits() != 1) return 0;
  InitializeStartingPoints();
  const VekSurSurInits::Start& start = inits_->starts[0];
  double tangents[4 * 3];
  bool bothWays;
  // The cap keeps the loop within two vectors. The caller has to provide room for two even if one
  // tangent is found, because the reverse may be added below.
  const int n = start.isUsable ? std::min(ComputeTangents(0, tangents, bothWays), 2) : 0;
  for (int i = 0; i < n; ++i) {
    Compute3DTangentFrom4DTangent(start.x, tangents + 4 * i, vectors[i]);
    vectors[i].Normalize();
  }
  if (n != 1 || (start.sign != VekIntersectionSignUnknown && start.sign != VekIntersectionSignBoth)) return n;
  vectors[1] = -vectors[0];  // the caller wants both ways
  return 2;
}

bool VekIntersectionSurSurWithInits::CheckDistinctHelpPoint(const VekSurParam place[2], const VekSurParam help[2]) {
  // A missing parameter gives false, the same answer as a help point that coincides with the
  // place.
  if (VekReportMissingItems(2, place, help)) return false;
  double x[4], y[4];
  for (int i = 0; i < 2; ++i) place[i].GetParams(x[2 * i], x[2 * i + 1]), help[i].GetParams(y[2 * i], y[2 * i + 1]);
  return !RequireWidePair()->IsSamePoint(x, y);
}
