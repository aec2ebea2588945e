/*
 * Declares the operator that projects many points along one direction onto a surface. Points,
 * direction and limits are held by value, while the surface is only pointed to. The results are
 * lists by point, filled by a run and read by two indices, point and projection.
 */
#pragma once

#include <memory>
#include <vector>

#include "VekMathDirection.h"
#include "VekMathSetOfPoints.h"
#include "VekNamedOperator.h"
#include "VekSurLimits.h"
#include "pelmora/distance/VekProjectionInDirectionPtSur.h"

class VekIntersectionCrvSur;
class VekLine;
class VekSurface;

// Moves one line from point to point and intersects it with the surface.
class VekProjectionInDirectionPtSurCx2
    : public VekNamedOperator<VekProjectionInDirectionPtSur, "VekProjectionInDirectionPtSur"> {
 public:
  VekProjectionInDirectionPtSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekMathVector& direction, const VekMathSetOfPoints& points,
                                   const VekSurface* surface);
  ~VekProjectionInDirectionPtSurCx2() override;

  void SetDirection(const VekMathVector& direction) override;
  void SetPoints(const VekMathSetOfPoints& points) override;
  // Does not empty the projections, unlike the two setters above: the new limits count from the
  // next run.
  void SetLimits(const VekSurLimits& limits) override { limits_ = limits; }
  int GetNumberOfPoints(int point) override { return static_cast<int>(GetProjections(point).size()); }
  void GetPointOnLocalAxis(double& u, double& v, double& w, int point, int projection) override;

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  // Parameters u and v on the surface, and the signed way w from the point along direction_.
  struct Projection {
    double u, v, w;
  };
  const std::vector<Projection>& GetProjections(int point) const;

  VekMathDirection direction_;
  VekMathSetOfPoints points_;
  // Not owned: the destructor leaves it alone.
  const VekSurface* surface_;
  VekSurLimits limits_;
  VekLine* line_ = nullptr;  // the intersection's, in the factory
  std::unique_ptr<VekIntersectionCrvSur> meeting_;
  // Empty until a run and after a change of points or direction.
  std::vector<std::vector<Projection>> projections_;  // by point
};
