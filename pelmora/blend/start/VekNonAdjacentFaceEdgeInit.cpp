/*
 * Lets a ball grow between a face and a fixed point of an edge until it has the wanted radius or
 * its contact leaves the face. Run solves for a start in a hyperplane, follows the solutions to
 * larger radii and walks along that track. The outcome is in isInside_, with a new contact for a
 * ball that stayed inside, or the edge that was crossed for one that left. The unknowns are u, v
 * and the radius.
 */
#include "pelmora/blend/VekNonAdjacentFaceEdgeInit.h"

#include <algorithm>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathVector2D.h"
#include "VekNonAdjacentInitFaceEdgeSystem.h"
#include "VekNonAdjacentMarch.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnectTool.h"

VekNonAdjacentFaceEdgeInit::VekNonAdjacentFaceEdgeInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       int toolType, double radius, double startRadius,
                                                       VekSurLimits* limits, VekPCurve** boundary, int count,
                                                       VekCrvParam* starts, VekCrvParam* ends, int side,
                                                       VekSurface* surface, VekSurParam& start, VekPCurve* edge1,
                                                       VekCrvParam& onEdge1, uchar status, VekPCurve* edge2,
                                                       VekCrvParam& onEdge2)
    : VekNonAdjacentCellsInit(factory, configuration, toolType, radius),
      face_{limits, boundary, count, starts, ends, side, surface, start, edge1, onEdge1},
      edge_(edge2),
      onEdge_(onEdge2),
      startRadius_(startRadius) {
  // The second contact keeps its place on the edge, so it counts as inside throughout.
  isInside_[0] = status != 0, isInside_[1] = true;
}

void VekNonAdjacentFaceEdgeInit::GetResultOnFace(int side, VekSurParam& param) const {
  // Only side 1 has a face; for others `param` is not written.
  if (side != 1) return VekOzmnull();
  param = face_.contact;
}

void VekNonAdjacentFaceEdgeInit::GetResultOnEdge(int side, VekPCurve*& curve, VekCrvParam& param) const {
  if (side != 1 && side != 2) return VekOzmnull();
  curve = side == 1 ? face_.edge : edge_;
  param = side == 1 ? face_.onEdge : onEdge_;
}

VekMathDiagnostic VekNonAdjacentFaceEdgeInit::Run() {
  if (VekReportIf(!factory_ || !edge_ || !face_.limits || !face_.surface || (!isInside_[0] && !face_.edge)))
    return VekMathNullFunction;
  const VekSurface& surface = *face_.surface;
  VekNonAdjacentInitFaceEdgeSystem system(configuration_.Get(), VekBlendSide(&surface, face_.side),
                                          edge_->EvalPoint(onEdge_) - VekMathPoint(), edge_->EvalFirstDeriv(onEdge_),
                                          toolType_ == VekChordalFilletToolType, factory_->GetToleranceObject());
  VekMathIntervalND domain(3);
  SetDomain(face_, 0, domain);
  domain.SetInterval(2, VekMathInterval(0, radius_));

  // The radius of the start is kept. A contact on an edge stays on the tangent there.
  double x[3] = {face_.contact.GetParamU(), face_.contact.GetParamV(), startRadius_}, plane[3] = {0, 0, 1};
  // The plane holds all x with plane * x + offset = 0, which here means radius = startRadius_.
  double offset = -startRadius_;
  if (!isInside_[0]) {
    VekSurParam at;
    VekMathVector2D along;
    face_.edge->EvalUV(face_.onEdge, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &along);
    // The normal is across the edge: a tangent (1, 0) at (3, 2) gives (0, -1, 0) and the offset 2,
    // which holds v at 2 while u and the radius are free.
    plane[0] = along.GetY(), plane[1] = -along.GetX(), plane[2] = 0;
    offset = -(at.GetParamU() * plane[0] + at.GetParamV() * plane[1]);
  }
  // Without a solution or a track the given contact, edge and radius stay as they are.
  if (system.SolveOnHyperPlane(domain, plane, offset, x) != VekMathOK) return VekMathOK;
  VekMathSetOfPointsNDWithVectors track(3, 20);
  if (!VekMarchToLargerBall(system, domain, x, {2, 1}, track)) return VekMathOK;

  const int count = track.GetNumberOfPoints();
  const auto at = [&](int i) { return surface.CreateParam(track[i][0], track[i][1]); };
  // Point 0 is the start, which may lie on the boundary, so it is not tested.
  int k = 1;
  while (k < count && IsInside(at(k), face_)) ++k;
  isInside_[0] = k == count;
  // For a ball that left, this is the radius at the first place outside, not at the crossing.
  startRadius_ = lastRadius_ = track[std::min(k, count - 1)][2];
  if (isInside_[0])
    face_.contact = at(count - 1);
  else
    FindCrossing(at(k - 1), at(k), face_);
  return VekMathOK;
}
