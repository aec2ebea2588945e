// From the parameters that a caller gives to places on the intersection.

#include <algorithm>
#include <cmath>

#include "VekMathVector.h"
#include "VekMoveAcross.h"
#include "VekOzmVersionLevels.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurInits.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

namespace {

using ReconvStatus = VekIntersectionSurSurWithInits::ReconvStatus;

ReconvStatus Judge(const VekSurSurPair& pair, const double* from, const double* to, bool isSolved) {
  ReconvStatus result;
  result.status = isSolved ? 2 : 1;
  if (!isSolved) return result;
  bool hasMoved = false;
  for (int k = 0; k < 4; ++k) hasMoved |= std::fabs(to[k] - from[k]) * pair.speed[k] > pair.tolerance.Epsg();
  if (!hasMoved) return result;
  const double distance = pair.EvalPoint(from).DistanceTo(pair.EvalPoint(to));
  constexpr double kFar = 1000;  // in resolutions
  result.squareDistance = distance * distance;
  result.moveKind = distance <= pair.resolution ? 1 : distance <= kFar * pair.resolution ? 2 : 3;
  return result;
}

// Moves a start beside a curve along which the surfaces touch straight onto it.
ReconvStatus MoveToLineOfContact(const VekSurSurPair& pair, double* x) {
  VekFunctionContactSurSur contact(pair);
  double tangent[4], offset = 0, y[4];
  if (contact.EvalTangent(x, tangent) != VekMathOK) return Judge(pair, x, x, false);
  for (int k = 0; k < 4; ++k) tangent[k] *= pair.speed[k] * pair.speed[k], offset -= tangent[k] * x[k];
  std::copy_n(x, 4, y);
  const bool isSolved = contact.SolveSafeOnHyperPlane(pair.domain, tangent, offset, y) == VekMathOK &&
                        pair.ComputeGap(y) <= pair.resolution;
  const ReconvStatus result = Judge(pair, x, y, isSolved);
  if (isSolved) std::copy_n(y, 4, x);
  return result;
}

// Moves it to where branches cross, or onto a line of contact when that is nearer: the equations of such a crossing
// hold everywhere on the line.
ReconvStatus MoveToContact(const VekSurSurPair& pair, double* x) {
  double y[4], arrival[4], onLine[4];
  std::copy_n(x, 4, y), std::copy_n(x, 4, onLine);
  bool isSolved = pair.system->SolveOnBifurcation(pair.domain, y, arrival, 0) == VekMathOK;
  if (!isSolved) {
    std::copy_n(x, 4, y);
    constexpr double kReach = 30;  // in resolutions
    isSolved = pair.system->SolveOnBorderBifurcation(pair.domain, kReach * pair.resolution, y) == VekMathOK;
  }
  const ReconvStatus result = Judge(pair, x, y, isSolved), toLine = MoveToLineOfContact(pair, onLine);
  if (toLine.IsConverged() &&
      (!isSolved || std::sqrt(toLine.squareDistance) + pair.resolution < std::sqrt(result.squareDistance))) {
    std::copy_n(onLine, 4, x);
    return toLine;
  }
  if (isSolved) std::copy_n(y, 4, x);
  return result;
}

// A start beside the place where its curve crosses a crease is moved there.
void MoveToCrease(const VekSurSurPair& pair, double* x) {
  double tangent[4];
  if (pair.creases.empty() || pair.system->IsSingularPoint(x) || pair.system->EvalTangent(x, tangent) != VekMathOK)
    return;
  for (const VekCrease& crease : pair.creases) {
    const int k = crease.k;
    if (std::fabs(x[k] - crease.value) * pair.ComputeLength(tangent) > std::fabs(tangent[k]) * pair.resolution)
      continue;
    double y[4], normal[4] = {};
    std::copy_n(x, 4, y);
    y[k] = crease.value, normal[k] = 1;
    if (pair.system->SolveSafeOnHyperPlane(pair.domain, normal, -crease.value, y) != VekMathOK) continue;
    std::copy_n(y, 4, x);
    x[k] = crease.value;
  }
}

}  // namespace

ReconvStatus VekMoveAcross(const VekSurSurPair& pair, double* x) {
  double tangent[4], normal[4], offset = 0, y[4];
  if (pair.system->EvalTangent(x, tangent) != VekMathOK) return Judge(pair, x, x, false);
  const double length = pair.ComputeLength(tangent);
  const auto finish = [&] {
    const ReconvStatus result = Judge(pair, x, y, true);
    std::copy_n(y, 4, x);
    return result;
  };
  // A place on a border stays there. In a corner, the curve meets one border inside the domain and the other outside.
  bool isOnBorder = false;
  for (int border = 3; border >= 0; --border) {
    const double low = pair.domain.GetMin(border), high = pair.domain.GetMax(border);
    const bool isNear =
        std::min(std::fabs(x[border] - low), std::fabs(x[border] - high)) <= pair.resolution / pair.speed[border];
    constexpr double kAcross = 0.1;
    if (!isNear || std::fabs(tangent[border]) * pair.speed[border] <= kAcross * length) continue;
    isOnBorder = true;
    std::fill_n(normal, 4, 0.);
    std::copy_n(x, 4, y);
    y[border] = std::fabs(x[border] - low) < std::fabs(x[border] - high) ? low : high;
    normal[border] = 1;
    if (pair.system->SolveSafeOnHyperPlane(pair.domain, normal, -y[border], y) == VekMathOK) return finish();
  }
  if (isOnBorder) return Judge(pair, x, x, false);
  for (int k = 0; k < 4; ++k) {
    normal[k] = tangent[k] * pair.speed[k] * pair.speed[k];
    offset -= normal[k] * x[k];
  }
  std::copy_n(x, 4, y);
  return pair.system->SolveSafeOnHyperPlane(pair.domain, normal, offset, y) == VekMathOK ? finish()
                                                                                         : Judge(pair, x, y, false);
}

VekIntersectionSurSurWithInits::ReconvStatus VekIntersectionSurSurWithInits::ReconvergeStartingPoint(
    double* uvrs, double* squareDistance) {
  double before[4];
  std::copy_n(uvrs, 4, before);
  const ReconvStatus result = ReconvergeStartingPoint(uvrs, VekIntersectionSignUnknown);
  if (squareDistance) {
    *squareDistance = 0;
    for (int k = 0; k < 4; ++k) *squareDistance += (uvrs[k] - before[k]) * (uvrs[k] - before[k]);
  }
  return result;
}

// Beside a contact there are two ways onto the intersection: to the contact itself, or to a branch. The nearer one is
// taken, but a start at a contact stays there unless the contact is much farther.
VekIntersectionSurSurWithInits::ReconvStatus VekIntersectionSurSurWithInits::ReconvergeStartingPoint(
    double* uvrs, VekIntersectionSign) {
  const VekSurSurPair& pair = *RequireWidePair();
  double contact[4], branch[4];
  std::copy_n(uvrs, 4, contact), std::copy_n(uvrs, 4, branch);
  if (!pair.system->IsInSingularNeighbourhood(uvrs)) {
    // Surfaces that only touch cross nowhere, or in a place that is inexact along their normals.
    const ReconvStatus across = VekMoveAcross(pair, branch);
    if (across.IsConverged() && !pair.system->IsInSingularNeighbourhood(branch)) {
      std::copy_n(branch, 4, uvrs);
      return across;
    }
    const bool isContact = MoveToLineOfContact(pair, contact).IsConverged();
    const ReconvStatus result = isContact ? Judge(pair, uvrs, contact, true) : across;
    if (result.IsConverged()) std::copy_n(isContact ? contact : branch, 4, uvrs);
    return result;
  }
  const bool isSingular = pair.system->IsSingularPoint(uvrs);
  const ReconvStatus toContact = MoveToContact(pair, contact);
  bool takesContact = toContact.IsConverged() && !toContact.HasMoved();
  ReconvStatus toBranch;
  if (!takesContact) {
    toBranch = VekMoveAcross(pair, branch);
    constexpr double kMuchFarther = 1000;
    if (!toBranch.IsConverged())
      takesContact = true;
    else if (!toContact.IsConverged())
      takesContact = isSingular && toBranch.moveKind == 3;
    else if (toBranch.HasMoved())
      takesContact = isSingular ? toContact.squareDistance <= kMuchFarther * toBranch.squareDistance
                                : pair.ComputeGap(contact) <= pair.ComputeGap(branch);
  }
  const ReconvStatus& chosen = takesContact ? toContact : toBranch;
  if (chosen.IsConverged()) std::copy_n(takesContact ? contact : branch, 4, uvrs);
  return chosen;
}

void VekIntersectionSurSurWithInits::InitializeStartingPoints() {
  const VekSurSurPair& pair = *RequireWidePair();
  inits_->ForgetAnswer();
  inits_->contacts.resize(static_cast<size_t>(inits_->GetNumberOfInits()));
  const bool converges = inits_->converges && inits_->spec != SpecExtrapol;
  // The curve of a fillet between two places may be inexact. The places are moved onto it across its direction.
  const auto isBent = [](VekIntersectionSign sign) {
    return sign == VekIntersectionSignNegativeDeformation || sign == VekIntersectionSignPositiveDeformation ||
           sign == VekIntersectionSignUnknownDeformation;
  };
  const int level =
      GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurWithInits::InitializeStartingPoints");
  const bool isRecent = level >= VekOzmVersionLevel_IntersectionSurSurWithInits_TwoInitDeformation;
  const bool movesBoth = inits_->signs.size() == 2 && std::ranges::none_of(inits_->signs, isBent) &&
                         (isRecent ? inits_->spec == SpecFillet : inits_->spec != SpecInterOp);
  VekPlacesInSpace places;
  std::vector<size_t> ranks;  // of the starts there
  for (int i = 0; i < inits_->GetNumberOfInits(); ++i) {
    const auto rank = static_cast<size_t>(i);
    VekRequireFinite(*this, "VekSurParam", inits_->params[0].Get(i), inits_->params[1].Get(i));
    VekSurSurInits::Start start{
        {}, inits_->signs.empty() ? VekIntersectionSignUnset : inits_->signs[rank], false, false};
    for (int side = 0; side < 2; ++side)
      inits_->params[side].Get(i).GetParams(start.x[2 * side], start.x[2 * side + 1]);
    // Curves are bent to such a place; none begins there. Only older rules take places where the
    // surfaces are clearly apart.
    if (isBent(start.sign)) {
      start.isTarget = level < VekOzmVersionLevel_IntersectionSurSurWithInits_CheckDeformation ||
                       IsAnIntersectionPoint(start.x, true);
      inits_->places.AddPoint(start.x);
      inits_->starts.push_back(start);
      continue;
    }
    // A start within the resolution of the curve and of the borders is good enough for a caller, but marches begin
    // exactly on the curve, inside the borders.
    double moved[4];
    std::copy_n(start.x, 4, moved);
    const bool isNear = pair.IsInside(start.x, pair.resolution) && pair.ComputeGap(start.x) <= pair.resolution;
    start.isUsable = isNear && pair.IsInside(start.x, pair.tolerance.Epsg());
    if (isNear || converges) {
      const ReconvStatus status = ReconvergeStartingPoint(moved, start.sign);
      if (status.IsConverged() && (converges || !status.HasMoved())) {
        std::copy_n(moved, 4, start.x);
        start.isUsable = true;
      }
    }
    // Where a border lies on the other surface, exact crossings may all be outside.
    if (!start.isUsable && isNear) {
      std::copy_n(start.x, 4, moved);
      for (int k = 0; k < 4; ++k) moved[k] = std::clamp(moved[k], pair.domain.GetMin(k), pair.domain.GetMax(k));
      start.isUsable = pair.ComputeGap(moved) <= pair.resolution;
      if (start.isUsable) std::copy_n(moved, 4, start.x);
    }
    if (!start.isUsable && movesBoth && VekMoveAcross(pair, moved).IsConverged() &&
        !pair.system->IsSingularPoint(moved)) {
      std::copy_n(moved, 4, start.x);
      start.isUsable = true;
    }
    if (start.isUsable) MoveToCrease(pair, start.x);
    start.isDone = inits_->contacts[rank] == VekSurSurInits::OnContact;
    // Drops a start that is given twice. A plain start replaces an exit.
    constexpr double kNear = 10;  // in resolutions: surely another place
    const VekMathPoint place = pair.EvalPoint(start.x);
    std::vector<size_t> known;
    if (start.isUsable) places.VisitNear(place, kNear * pair.resolution, [&](size_t j) { known.push_back(ranks[j]); });
    std::ranges::sort(known);
    for (const size_t j : known) {
      if (!start.isUsable) break;
      VekSurSurInits::Start& other = inits_->starts[j];
      const bool isExit = start.sign == VekIntersectionSignExit, wasExit = other.sign == VekIntersectionSignExit;
      const bool hasSameTangent =
          inits_->tangents.empty() ||
          std::equal(&inits_->tangents[4 * j], &inits_->tangents[4 * j] + 4, &inits_->tangents[4 * rank]);
      if (!other.isUsable || !pair.IsSamePlace(other.x, start.x)) continue;
      if (!isExit && !wasExit && !(start.sign == other.sign && hasSameTangent)) continue;
      (wasExit && !isExit ? other : start).isUsable = false;
    }
    inits_->places.AddPoint(start.x);
    inits_->starts.push_back(start);
    if (start.isUsable) places.Add(place), ranks.push_back(rank);
  }
}
