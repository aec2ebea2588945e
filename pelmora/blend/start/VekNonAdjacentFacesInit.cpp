/*
 * Lets a ball grow while it touches two faces, until it has the wanted radius or a contact leaves
 * its face. Run places the start in a hyperplane, follows the solutions to larger radii and has
 * Classify walk along that track; a ball that cannot grow goes to StayAtVertex. The unknowns are
 * (u1, v1, u2, v2, radius), and the solved start overwrites start_. The outcome is kept for each
 * side: the contact, whether it is inside, and the edge it crossed.
 */
#include "pelmora/blend/VekNonAdjacentFacesInit.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekInputError.h"
#include "VekInternalError.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector2D.h"
#include "VekNonAdjacentInitFacesSystem.h"
#include "VekNonAdjacentMarch.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekTolerance.h"

VekNonAdjacentFacesInit::VekNonAdjacentFacesInit(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int toolType, double radius, double startRadius,
    VekMathPoint& place, VekSurLimits* limits1, VekPCurve** boundary1, int count1, VekCrvParam* starts1,
    VekCrvParam* ends1, int side1, VekSurface* surface1, VekSurParam& start1, VekPCurve* edge1, VekCrvParam& onEdge1,
    uchar status1, VekSurLimits* limits2, VekPCurve** boundary2, int count2, VekCrvParam* starts2, VekCrvParam* ends2,
    int side2, VekSurface* surface2, VekSurParam& start2, VekPCurve* edge2, VekCrvParam& onEdge2, uchar status2)
    : VekNonAdjacentCellsInit(factory, configuration, toolType, radius),
      place_(place),
      faces_{{limits1, boundary1, count1, starts1, ends1, side1, surface1, start1, edge1, onEdge1},
             {limits2, boundary2, count2, starts2, ends2, side2, surface2, start2, edge2, onEdge2}},
      start_{start1.GetParamU(), start1.GetParamV(), start2.GetParamU(), start2.GetParamV(), startRadius} {
  isInside_[0] = status1 != 0, isInside_[1] = status2 != 0;
}

void VekNonAdjacentFacesInit::GetResultOnFace(int side, VekSurParam& param) const {
  // Any side other than 1 means the second face.
  param = faces_[side == 1 ? 0 : 1].contact;
}

void VekNonAdjacentFacesInit::GetResultOnEdge(int side, VekPCurve*& curve, VekCrvParam& param) const {
  const Face& face = faces_[side == 1 ? 0 : 1];
  curve = face.edge, param = face.onEdge;
}

// The start is solved in a plane through it: contacts on edges slide along them, both by the same length. Inside both
// faces the ball keeps its radius.
bool VekNonAdjacentFacesInit::GetStartPlane(const double* tangent, double* normal) const {
  std::fill_n(normal, 5, 0.);
  if (isInside_[0] && isInside_[1]) {
    normal[4] = 1;
    return true;
  }
  double ways[2][2];
  for (int i = 0; i < 2; ++i) {
    // A contact inside its face goes the way of the tangent; for one on an edge the direction of
    // the edge replaces this.
    ways[i][0] = tangent[2 * i], ways[i][1] = tangent[2 * i + 1];
    if (isInside_[i]) continue;
    if (!faces_[i].edge) return false;
    VekSurParam at;
    VekMathVector2D along;
    faces_[i].edge->EvalUV(faces_[i].onEdge, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &along);
    ways[i][0] = along.GetX(), ways[i][1] = along.GetY();
  }
  // The leader is on an edge, as at least one contact is when this is reached.
  const int leader = isInside_[0] ? 1 : 0, other = 1 - leader;
  const double length = std::hypot(ways[other][0], ways[other][1]);
  // With ways of length 4 for the leader and 1 for the other the weight is 2, and the two parts of
  // the normal get lengths 4 and 2. A way without length takes no part.
  const double weight = length > 0 ? std::sqrt(std::hypot(ways[leader][0], ways[leader][1]) / length) : 0;
  double across[2];
  for (const int i : {leader, other}) {
    const double factor = i == leader ? 1 : weight;
    normal[2 * i] = factor * ways[i][1], normal[2 * i + 1] = -factor * ways[i][0];
    // The share of each contact in normal * tangent. Shares of 3 and -3 would cancel and put the
    // tangent into the plane; with the other part turned round they add up to 6. For a contact
    // inside its face the share is zero but for rounding.
    across[i] = normal[2 * i] * tangent[2 * i] + normal[2 * i + 1] * tangent[2 * i + 1];
  }
  // Edges may run either way. The plane must not contain the direction in which the ball grows.
  if (across[0] * across[1] < 0) normal[2 * other] *= -1, normal[2 * other + 1] *= -1;
  return true;
}

VekMathDiagnostic VekNonAdjacentFacesInit::Run() {
  for (const Face& face : faces_)
    if (VekReportIf(!factory_ || !face.surface || !face.limits)) return VekMathNoConvergence;
  VekNonAdjacentInitFacesSystem system(configuration_.Get(), VekBlendSide(faces_[0].surface, faces_[0].side),
                                       VekBlendSide(faces_[1].surface, faces_[1].side), place_ - VekMathPoint(),
                                       toolType_, factory_->GetToleranceObject());
  VekMathIntervalND domain(5);
  for (int i = 0; i < 2; ++i) SetDomain(faces_[i], 2 * i, domain);
  // At these levels the radius may lie a little below zero, so that a start of radius zero is not
  // at the very end of its range.
  const bool mayVanish = GetOzmLevel(configuration_.Get(), "VekNonAdjacentFacesInit::SetDomainOfResolution") >=
                         VekOzmVersionLevel_NonAdjacentInit_InitIsNull;
  domain.SetInterval(4, VekMathInterval(mayVanish ? -factory_->GetResolution() : 0, radius_));

  double tangent[5], normal[5], offset = 0;
  // Without a tangent a contact inside its face adds nothing to the plane, and no part is turned
  // round.
  if (system.EvalTangent(start_, tangent) != VekMathOK) std::fill_n(tangent, 5, 0.);
  if (!GetStartPlane(tangent, normal)) return VekMathNoConvergence;
  for (int k = 0; k < 5; ++k) offset -= normal[k] * start_[k];
  VekMathDiagnostic diagnostic = system.SolveOnHyperPlane(domain, normal, offset, start_);
  // When the iterations ran out, the place reached still counts if the equations hold there.
  if (diagnostic == VekMathMaxIteration && GetOzmLevel(configuration_.Get(), " ") >= VekOzmVersionLevel_Fillet_R28SP1) {
    double f[5], norm;
    VekMathNxNFullMatrix J(5);
    system.Eval(start_, f, &J);
    if (system.IsNull(start_, f, norm, &J)) diagnostic = VekMathOK;
  }
  if (diagnostic != VekMathOK) return VekMathNoConvergence;
  VekMathSetOfPointsNDWithVectors track(5, 20);
  try {
    if (!VekMarchToLargerBall(system, domain, start_, {2, 2, 1}, track)) return StayAtVertex(start_);
  } catch (VekInputError::ThrowSmartPtr& error) {
    // Errors that must end the run go on to the caller; others only mean that no start was found
    // here.
    if (VekEndsTheRun(error.Get())) throw;
    return VekMathNoConvergence;
  } catch (VekInternalError::ThrowSmartPtr&) {
    return VekMathNoConvergence;
  }

  bool hasCrossing[2] = {false, false};
  Classify(track, hasCrossing);
  const bool hasSecondPass =
      GetOzmLevel(configuration_.Get(), "VekNonAdjacentFacesInit::Run") >= VekOzmVersionLevel_NonAdjacentInit_Border;
  // The first pass may have put pieces that a contact runs along into accepted_. IsInside then
  // admits places on them, so the second pass can get further along the same track.
  if (hasSecondPass && accepted_[0].Size() + accepted_[1].Size() > 0) Classify(track, hasCrossing);
  return VekMathOK;
}

// How far both contacts stay inside their faces, and which edges they cross then. A contact that runs along an edge on
// the first call counts as inside on the second.
void VekNonAdjacentFacesInit::Classify(const VekMathSetOfPointsNDWithVectors& track, bool hasCrossing[2]) {
  const auto at = [&](int i, int face) {
    return faces_[face].surface->CreateParam(track[i][2 * face], track[i][2 * face + 1]);
  };
  const auto isInside = [&](int i, int face) { return IsInside(at(i, face), faces_[face], &accepted_[face]); };
  const int last = track.GetNumberOfPoints() - 1;
  int out = 1;
  for (;; ++out) {
    const bool staysInside = isInside(out, 0) && isInside(out, 1);
    // IsInside reads this radius. The loop therefore tests a place with the radius set before it,
    // while the tests below use that of the place itself, so a contact on the boundary counts as
    // inside there once the ball has its full size.
    lastRadius_ = track[out][4];
    if (!staysInside || out == last) break;
  }
  for (int i = 0; i < 2; ++i) {
    faces_[i].contact = at(out, i);
    isInside_[i] = isInside(out, i);
    // An edge found in the first pass is kept. The way leads back from the place outside to the
    // one before it.
    if (!isInside_[i] && !hasCrossing[i])
      hasCrossing[i] = FindCrossing(faces_[i].contact, at(out - 1, i), faces_[i], &accepted_[i]);
  }
}

// A ball that cannot move from an edge lies at a vertex: the blend starts along the other edges that end there, where
// they go on in the direction of the present one.
VekMathDiagnostic VekNonAdjacentFacesInit::StayAtVertex(const double* x) {
  // The vertex is taken from the edge of the first face, so nothing can be done without one.
  if (GetOzmLevel(configuration_.Get(), "VekNonAdjacentFacesInit::Run") < VekOzmVersionLevel_NonAdjacentInit_Border ||
      !faces_[0].edge)
    return VekMathNoConvergence;
  const VekMathPoint vertex = faces_[0].edge->EvalPoint(faces_[0].onEdge);
  const VekMathVector along = faces_[0].edge->EvalFirstDeriv(faces_[0].onEdge);
  const double sine = std::sin(factory_->GetResolution(1));
  for (int i = 0; i < 2; ++i) {
    Face& face = faces_[i];
    const VekPCurve* const present = face.edge;
    bool isFound = false;
    for (int k = 0; k < face.count && !isFound; ++k) {
      VekPCurve* const piece = face.boundary[k];
      if (!piece || piece == present) continue;
      for (const VekCrvParam& end : {face.starts[k], face.ends[k]}) {
        if (isFound || piece->EvalPoint(end).DistanceTo(vertex) >= factory_->GetResolution()) continue;
        const VekMathVector tangent = piece->EvalFirstDeriv(end);
        face.edge = piece, face.onEdge = end;
        // The length of the product ignores the sense, so an edge that runs the opposite way also
        // counts as going on. Its contact is then inside, with nothing to cross.
        if ((tangent ^ along).Norm() < sine * tangent.Norm() * along.Norm()) isInside_[i] = true;
        isFound = true;
      }
    }
    if (!isFound) return VekMathNoConvergence;
  }
  for (int i = 0; i < 2; ++i) faces_[i].contact = faces_[i].surface->CreateParam(x[2 * i], x[2 * i + 1]);
  lastRadius_ = x[4];
  const double difference = std::fabs(radius_ - lastRadius_), largest = std::max(std::fabs(lastRadius_), radius_);
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  const bool isThere = difference <= (largest + tolerance.Scale()) * tolerance.RelativeEpsilon();
  // With both contacts inside no edge is left to stop at, so the ball must already have its full
  // radius.
  return !(isInside_[0] && isInside_[1]) || isThere ? VekMathOK : VekMathNoConvergence;
}
