#pragma once

#include <memory>

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekLocalAnalysis2D;
class VekMathVector;
class VekMathVector2D;
class VekSurface;
class VekSurParam;

// Computes the principal curvatures of a surface. Short arcs along the borders of NURBS surfaces would disturb these:
// their knots are removed first, as far as the surface hardly moves. Queries need no run. Created by
// CreateCleanedLocalAnalysis2D (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekCleanedLocalAnalysis2D : public VekGeoOperator {
 public:
  // `maxDeformation`: how far removing knots may move the surface; 0: the resolution.
  VekCleanedLocalAnalysis2D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                            double maxDeformation);
  ~VekCleanedLocalAnalysis2D() override;
  virtual void GetMinMaxCurvaturesAndDirections(const VekSurParam& param, double& kmin, double& kmax,
                                                VekMathVector2D& min2D, VekMathVector2D& max2D, VekMathVector& min3D,
                                                VekMathVector& max3D);

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekCleanedLocalAnalysis2D* Read(VekOzmStream& stream);

 protected:
  int RunOperator() override;

 private:
  void Clean();
  void Forget();

  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  VekSurface* cleaned_ = nullptr;
  double maxDeformation_;
  std::unique_ptr<VekLocalAnalysis2D> analysis_;
  int removed_[4] = {0, 0, 0, 0};  // knots from the sides low u, low v, high u, high v
};
