#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekEdgeCurve;
class VekPCurve;
class VekSurface;

// Projects a conic orthogonally on a plane, in closed form. The result is one arc of a circle or an ellipse, or up to
// three segments when the conic is seen edge-on.
//
// A curve counts as a conic when it is one, when it is an edge curve that contains one, or when SetSupports names a
// plane and a canonical surface whose section it is. Run returns 1 for such a curve, even when its image is too small
// or too large for a result. It returns 0 for any other curve, which needs the general projection. The resulting curves
// are created in the factory. Created by VekCreateCanonicalProjection (pelmora/factories/ProjectionFactories.h).
class PELMORA_EXPORT VekCanonicalProjectionCrvSur : public VekGeoOperator {
 public:
  VekCanonicalProjectionCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                               const VekMathPlane& plane);
  VekCanonicalProjectionCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                               VekSurface* target);  // a plane
  ~VekCanonicalProjectionCrvSur() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetLimits(const VekCrvLimits& limits) { _BaseLimits = limits; }  // the curve's own by default
  void SetSupports(VekSurface* first, VekSurface* second) { supports_[0] = first, supports_[1] = second; }

  // Moves to the next result; call it once before reading the first.
  bool NextCurve() { return ++_CurrentIndex < static_cast<int>(results_.size()); }
  VekCurve* GetCurve();
  VekPCurve* GetPCurve();  // on the target surface
  // Arcs run counter-clockwise about the normal of the plane. Returns -1 when the input runs the other way.
  int GetOrientation();

  const VekString* GetOperatorId() override;

 protected:
  VekCanonicalProjectionCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve);
  int RunOperator() override;
  // Whether the curve is a circle or an ellipse, with its plane, whose origin is the centre, and its radii along the
  // two directions of that plane. Mind their order.
  bool IsLogicalConic(VekCurve* curve, double& second, double& first, VekMathPlane& conicPlane, int withoutPCurves);
  void ProjectCanonical(double first, double second, const VekMathPlane& conicPlane);  // leaves small results out
  void ProjectCanonical(double first, double second, const VekMathPlane& conicPlane, const VekMathPoint ends[2],
                        const VekMathVector tangents[2]);
  void RemoveSmallCurves();
  void ComputeMathPlaneFromSurface();
  bool HasPlanarTarget() const;
  VekSurParam LocateOnTarget(const VekMathPoint& point) const;  // of a point of a planar target
  VekMathPoint EvalRatio(double ratio) const;                   // of the base curve, between its limits

  VekCurve* _BaseCurve;
  VekSurface* _TargetSurface = nullptr;
  VekMathPlane _WorkPlane;
  VekCrvLimits _BaseLimits;
  int _NbInputCurves = 1;  // more: they form one closed curve
  double _CircleTolerance;
  int _CurrentIndex = -1;
  VekSoftwareConfiguration* _Configuration;

 private:
  struct Result {
    bool isSegment;
    VekMathPoint start, end;  // of a segment
  };
  // What a pair of supports consists of: a plane, and a surface on which it cuts out a conic.
  struct Supports {
    void Take(VekSurface* surface, bool knowsNewKinds);
    const VekSurface *plane = nullptr, *other = nullptr;
  };
  struct Section {
    double first, second;
    VekMathPlane plane;
  };
  double GetArcAngle(const VekMathPlane& conicPlane, double first, double second, const VekMathPoint ends[2],
                     const VekMathVector& tangent, double& start) const;
  bool FindInEdgeCurve(VekEdgeCurve* edgeCurve, Supports& supports, bool& isProjected);
  bool CutCylinder(const VekSurface& cylinder, const VekMathPlane& plane, Section& section) const;
  bool CutCone(const VekSurface& cone, const VekMathPlane& plane, Section& section) const;
  bool CutSphere(const VekSurface& sphere, const VekMathPlane& plane, Section& section) const;
  bool CutTorus(const VekSurface& torus, const VekMathPlane& plane, Section& section) const;
  bool CutRevolution(const VekSurface& revolution, const VekMathPlane& plane, Section& section);
  bool CutExtrusion(const VekSurface& extrusion, const VekMathPlane& plane, Section& section);

  VekSurface* supports_[2] = {nullptr, nullptr};
  std::vector<Result> results_;  // one arc, or segments
  VekMathPoint centre_;
  double a_ = 0, b_ = 0;        // semi-axes of the arc, a the longer one
  double axisAngle_ = 0;        // from the first direction of the plane to the axis of a
  double start_ = 0, end_ = 0;  // angles of the arc, from that axis; of a circle, from the plane's first direction
  VekConfigurationRef configuration_;
};
