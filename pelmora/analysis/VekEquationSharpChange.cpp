/*
 * Measures how two faces turn against each other at a point of their common edge. The constructor
 * locks the p-curves and surfaces and prepares a function from the edge's reference curve to each
 * p-curve that is not itself the reference. GetParams turns one parameter into a parameter on each
 * p-curve, by these functions or by the edge curve. Eval then crosses the two oriented normals and
 * takes the sign from the tangent along the first p-curve, while EvalAngle gives the unsigned
 * angle.
 */
#include "VekEquationSharpChange.h"

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekMapX.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoUtility.h"

struct VekEquationSharpChange::Faces {
  struct Face {
    VekPCurve* pcurve = nullptr;
    VekSurface* surface = nullptr;
    bool isReversed = false;
    std::unique_ptr<VekMathFunctionX> toPCurve;  // from the reference curve; null: they have one parametrisation
  };
  // Runs when the last copy of the function goes, since the copies share this object. The locks
  // are taken and released with the same null owner, so they belong to no single copy.
  ~Faces() {
    for (const Face& face : faces) {
      if (face.pcurve) VekGeoUtility::UnLock(face.pcurve, static_cast<const VekMathFunctionGeneral*>(nullptr));
      if (face.surface) VekGeoUtility::UnLock(face.surface, static_cast<const VekMathFunctionGeneral*>(nullptr));
    }
  }
  void Take(int i, VekPCurve* pcurve, VekSurface* surface, bool isReversed) {
    faces[i].pcurve = pcurve, faces[i].surface = surface, faces[i].isReversed = isReversed;
    VekGeoUtility::Lock(pcurve, static_cast<const VekMathFunctionGeneral*>(nullptr));
    VekGeoUtility::Lock(surface, static_cast<const VekMathFunctionGeneral*>(nullptr));
  }
  VekMathVector GetNormal(int i, const VekSurParam& place) const {
    VekMathVector normal;
    faces[i].surface->EvalNormal(place, normal);
    return faces[i].isReversed ? -normal : normal;
  }

  VekEdgeCurve* edgeCurve = nullptr;
  bool isTangentReversed = false;
  Face faces[2];
};

VekEquationSharpChange::VekEquationSharpChange(VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                                               short side, VekPCurve* pcurve1, VekSurface* surface1, short orientation1,
                                               VekPCurve* pcurve2, VekSurface* surface2, short orientation2,
                                               VekCrvParam& start, VekCrvParam& end, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance, 0, 1), configuration_(configuration) {
  const int level = GetOzmLevel(configuration, "EquationSharpChange");
  // The -1 of older levels lets every length pass the comparison in Eval, so that only a tangent
  // of length 0 is refused there.
  smallTangent_ = level >= VekOzmVersionLevel_VekEdgeCurveSharpnessCut_DegenerateSurface ? tolerance.Epsg() : -1;
  // Returning here leaves faces_ null, which is what the evaluations test for before they use it.
  if (VekReportIf(!edgeCurve || !pcurve1 || !pcurve2 || !surface1 || !surface2)) return;
  const auto faces = std::make_shared<Faces>();
  faces->edgeCurve = edgeCurve;
  faces->isTangentReversed = side == -1;
  faces->Take(0, pcurve1, surface1, orientation1 == -1);
  faces->Take(1, pcurve2, surface2, orientation2 == -1);
  faces_ = faces;

  VekCurve* const reference = edgeCurve->GetRefCurve();
  const bool isOnPCurve = reference == pcurve1 || reference == pcurve2;
  for (Faces::Face& face : faces->faces) {
    if (face.pcurve == reference) continue;
    const std::unique_ptr<VekMapX> map(edgeCurve->CreateMapX(reference, face.pcurve));
    if (!map) {
      VekOzmnull();
      continue;
    }
    // The function maps ends exactly onto ends.
    VekCrvParam from[2] = {start, end}, to[2];
    // Each end goes to the p-curve and back, so that both ends of the function are pairs which the
    // edge curve itself relates. An end that came back slightly moved replaces the one given by
    // the caller.
    for (const int i : {0, 1}) {
      edgeCurve->GetEquivalentParam(from[i], reference, face.pcurve, to[i]);
      edgeCurve->GetEquivalentParam(to[i], face.pcurve, reference, from[i]);
    }
    face.toPCurve.reset(
        map->CreateFunctionX(1, 1, from[0].GetParam(), from[1].GetParam(), to[0].GetParam(), to[1].GetParam()));
    if (isOnPCurve) start = from[0], end = from[1];
  }
}

void VekEquationSharpChange::GetParams(double t, bool byEdgeCurve, VekCrvParam& first, VekCrvParam& second) const {
  VekCrvParam* const params[2] = {&first, &second};
  const VekCurve* const reference = faces_->edgeCurve->GetRefCurve();
  for (const int i : {0, 1}) {
    const Faces::Face& face = faces_->faces[i];
    // The reference curve takes t as it is. A p-curve whose map could not be created has no
    // function, so the edge curve transfers the parameter even when byEdgeCurve is false.
    if (face.pcurve == reference)
      *params[i] = face.pcurve->CreateParam(t);
    else if (face.toPCurve && !byEdgeCurve)
      *params[i] = face.pcurve->CreateParam(face.toPCurve->Eval(t));
    else
      faces_->edgeCurve->GetEquivalentParam(faces_->edgeCurve->CreateParam(t), faces_->edgeCurve, face.pcurve,
                                            *params[i]);
  }
}

double VekEquationSharpChange::Eval(const double& t) const {
  if (givesAngle_) return EvalAngle(t);
  if (VekReportIf(!faces_)) return 0;
  VekCrvParam t1, t2;
  GetParams(t, transfersByEdgeCurve_, t1, t2);
  VekSurParam p1, p2;
  VekMathVector2D d;
  VekMathVector su, sv;
  faces_->faces[0].pcurve->EvalUV(t1, VekCrvEvalCommand::EvalUpToFirstDerivative, &p1, &d);
  faces_->faces[1].pcurve->GetSurParam(t2, p2);
  faces_->faces[0].surface->EvalFirstDeriv(p1, su, sv);
  // Chain rule for S(u(t), v(t)): with d = (2, 0) the edge tangent is twice the u derivative of
  // the surface.
  VekMathVector tangent = su * d[0] + sv * d[1];
  if (faces_->isTangentReversed) tangent = -tangent;
  // For unit normals the length of this product is the sine of their angle: 0.5 at 30 degrees, and
  // again at 150.
  const VekMathVector turn = faces_->GetNormal(0, p1) ^ faces_->GetNormal(1, p2);
  const double length = tangent.Norm(), along = tangent * turn;
  // The test against 0 prevents a division by zero when smallTangent_ is -1. Without a usable
  // tangent the full length of the turn is returned; a zero tangent makes `along` 0, which gives
  // the plus sign.
  if (projectsOnTangent_ && length >= smallTangent_ && length > 0) return along / length;
  return along < 0 ? -turn.Norm() : turn.Norm();
}

double VekEquationSharpChange::EvalAngle(const double& t) const {
  if (VekReportIf(!faces_)) return 0;
  VekCrvParam t1, t2;
  GetParams(t, true, t1, t2);
  VekSurParam p1, p2;
  faces_->faces[0].pcurve->GetSurParam(t1, p1);
  faces_->faces[1].pcurve->GetSurParam(t2, p2);
  return faces_->GetNormal(0, p1).GetAngleTo(faces_->GetNormal(1, p2));
}

bool VekEquationSharpChange::IsNearIntervalBound(const VekMathInterval& interval, double root,
                                                 double resolution) const {
  const double ends[2] = {interval.GetMin(), interval.GetMax()};
  // Older levels compare parameters, later ones compare points, so the resolution changes from a
  // parameter step to a length. On an edge that covers 10 units of length per unit of parameter, a
  // root 0.001 from the end lies 0.01 away in space: with a resolution of 0.005 it is near by
  // parameter, but not by place.
  if (GetOzmLevel(configuration_.Get(), "") < VekOzmVersionLevel_VekEdgeCurveSharpnessCut_BorderPoint)
    return std::min(std::fabs(root - ends[0]), std::fabs(root - ends[1])) < resolution;
  if (VekReportIf(!faces_)) return false;
  const VekEdgeCurve& edgeCurve = *faces_->edgeCurve;
  const VekMathPoint place = edgeCurve.EvalPoint(edgeCurve.CreateParam(root));
  return std::any_of(ends, ends + 2, [&](double end) {
    return place.SquareDistanceTo(edgeCurve.EvalPoint(edgeCurve.CreateParam(end))) < resolution * resolution;
  });
}
