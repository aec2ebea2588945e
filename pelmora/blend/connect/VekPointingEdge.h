#pragma once

#include <memory>

#include "VekBlendSide.h"
#include "VekMathPoint.h"
#include "VekMathVector2D.h"

class VekDistanceMinPtCrv;
class VekEdgeCurve;
class VekGeoFactory;
class VekPCurve;
class VekSoftwareConfiguration;

// The edge on which two supports meet, and what a blend beside it must keep to: on each support one side of the edge is
// forbidden to its contact.
//
// Distances from the edge have a sign: positive where the contact lies on the right of the edge's curve, seen along it
// in the support's parameter plane.
class VekPointingEdge {
 public:
  // `forbidden`: the sign of the distances that are, for each support; 0: none.
  VekPointingEdge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
                  const short* forbidden, const VekBlendSide* supports);
  ~VekPointingEdge();
  bool IsOnSupports() const { return curves_[0] && curves_[1]; }  // else the functions below must not be called
  const VekPCurve* GetCurve(int support) const { return curves_[support]; }

  // The parameter of the edge that is nearest to a point, and how far it is away.
  double FindNearest(const VekMathPoint& point, double& distance) const;
  double GetLow() const;
  double GetHigh() const;
  double GetParamScale() const;  // what a unit of its parameter is worth in length, on average
  // The contacts (u1, v1, u2, v2) of a place of the edge, with the edge's direction on each support, or null.
  void GetContacts(double param, double* uv, VekMathVector2D* directions = nullptr) const;
  // The nearest place, from one towards another, where the supports are tangent and turn from a valley into a ridge.
  // False: there is none.
  bool FindTurn(double from, double to, double& turn) const;
  // Of a contact; `along` becomes the parameter of the edge's curve on the support beside it.
  double GetDistance(int support, const double* uv, double& along) const;
  int GetForbidden(int support) const { return forbidden_[support]; }
  bool IsForbidden(int support, double distance) const { return distance * forbidden_[support] > 0; }

 private:
  const VekEdgeCurve* const edge_;
  const short forbidden_[2];
  const VekBlendSide supports_[2];
  const VekPCurve* curves_[2];
  std::unique_ptr<VekDistanceMinPtCrv> onEdge_, onCurves_[2];
};
