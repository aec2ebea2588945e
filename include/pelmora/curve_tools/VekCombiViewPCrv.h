#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekGeometry;
class VekPCurve;
class VekPlane;
class VekPoint;
class VekPointOnSurface;
class VekSurface;
class VekWorkGeometry;

// Constructs the third view of an object from two views, as in a technical drawing.
//
// A view is a p-curve or a point in a plane, extruded along the normal of that plane. The operator intersects both
// extrusions and projects the result onto the plane of the third view, where it recognises lines and circles. The
// results belong to the factory. Created by VekCreateCombiViewPCrv (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekCombiViewPCrv : public VekOzmOperator {
 public:
  VekCombiViewPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekGeometry* geometry1,
                   VekGeometry* geometry2, VekPlane* plane1, VekPlane* plane2, VekPlane* resultSupport);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetLimits(const VekPCurve* pcurve, const VekCrvLimits& limits);  // of a given curve; its own by default

  // Results. After a run, both cursors stand before the first one.
  int GetNumberOfCurves() const { return static_cast<int>(curves_.size()); }
  int GetNumberOfPoints() const { return static_cast<int>(points_.size()); }
  void BeginningCurve() { curve_ = -1; }
  bool NextCurve() { return ++curve_ < GetNumberOfCurves(); }
  VekPCurve* GetPCurve(VekCrvLimits& limits) const;  // null, with unchanged limits, when there is no current curve
  void BeginningPoint() { point_ = -1; }
  bool NextPoint() { return ++point_ < GetNumberOfPoints(); }
  VekPointOnSurface* GetPoint();  // also returns the first point before NextPoint was called

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  using VekOzmOperator::DumpOutput;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1; 0 without factory or result support

 private:
  struct View {
    VekGeometry* geometry;
    VekPlane* plane;
    VekCrvLimits limits;          // of a p-curve
    VekPCurve* GetCurve() const;  // null for a point
    VekPoint* GetPoint() const;   // null for a curve
    VekMathVector GetNormal() const;
  };
  struct Common {  // in space
    std::vector<VekEdgeCurve*> curves;
    std::vector<VekMathPoint> points;
  };
  void CombinePoints(Common& common) const;
  void CombinePointAndCurve(const View& point, const View& curve, VekWorkGeometry& work, Common& common) const;
  void CombineCurves(VekWorkGeometry& work, Common& common) const;
  VekSurface* Extrude(const View& view, double reach, VekWorkGeometry& work) const;
  void ProjectCurve(const VekEdgeCurve* curve);
  void ProjectPoint(const VekMathPoint& point);

  VekConfigurationRef configuration_;
  View views_[2];
  VekPlane* support_;
  std::vector<VekPCurve*> curves_;
  std::vector<VekPointOnSurface*> points_;
  int curve_ = -1, point_ = -1;
};
