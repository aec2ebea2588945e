#pragma once

#include <memory>

#include "VekRawColl.h"
#include "VekSpecSurfaceDef.h"

class VekCrvLimits;
class VekEdgeCurve;
class VekMathPoint;
class VekMathSetOfPointsND;
class VekMathVector;
class VekPCurve;
class VekSoftwareConfiguration;

// The surface of bisecting rulings along an edge between two supports: P(t) + v m(t), P on the edge, m the normalised
// sum of the supports' unit normals with `ratio` as the second one's share. `height` is the ruling length over which
// accuracy counts. Rulings are sampled until position and direction agree with the definition within a tenth of the
// resolution.
class PELMORA_EXPORT VekSpecBissectorSurfaceDef : public VekSpecSurfaceDef {
 public:
  VekSpecBissectorSurfaceDef(VekSoftwareConfiguration* configuration, VekEdgeCurve* edge, VekPCurve* first,
                             VekPCurve* second, const VekCrvLimits& onFirst, double ratio, double height);
  ~VekSpecBissectorSurfaceDef() override;
  int GetKind() const override { return 1; }
  VekSurface* CreateCarrier(VekGeoFactory* holder) override;
  void GetInternalLimits(VekSurLimits& limits) const override;  // v within the height
  void Write(VekGeometryWriter& out) const override;
  static std::unique_ptr<VekSpecSurfaceDef> Read(VekGeometryReader& in, VekSurface* basic);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  void ForceLevel(short level);  // 0 rows at the knots only, 1 also where half a step fails, 2 until all agrees
  void AppendMandatorySamplingPoints(const VekRawColldouble& params);
  // Conditions at the ends (side 0 low, 1 high); they fade out smoothly over the nearest quarter of the range.
  void SetConstraintsAtExtremities(const VekMathPoint& point, const VekMathVector& normal, short side);
  void SetFirstOrderConstraints(short side, const VekMathPoint& point, const VekMathVector& normal,
                                const VekMathVector& dPoint, const VekMathVector& dNormal);
  void ForceThroughPoint(const VekMathPoint& point);
  // Rows (t on the first curve, u), t increasing; null before the surface is made.
  const VekMathSetOfPointsND* GetMapping() const;
  void GetBissectorData(VekEdgeCurve*& edge, VekPCurve*& first, VekPCurve*& second, VekCrvLimits& onFirst) const;
  double GetHeight() const;
  void Extrapolation(const VekCrvLimits& limits,
                     VekSoftwareConfiguration* configuration);  // to a longer part of the edge

 private:
  struct Record;
  std::unique_ptr<Record> record_;
};
