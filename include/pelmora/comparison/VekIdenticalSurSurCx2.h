#pragma once

#include <memory>

#include "VekLocked.h"
#include "VekMathTransformation2D.h"
#include "VekSurLimits.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/framework/VekConfigurationRef.h"

// Planes, canonical and NURBS surfaces are compared whatever parts of them are in use. Other kinds must agree within
// the resolution wherever the current limits of both reach.
class PELMORA_EXPORT VekIdenticalSurSurCx2 : public VekIdenticalSurSur {
 public:
  VekIdenticalSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* first,
                        const VekSurface* second);
  ~VekIdenticalSurSurCx2() override;

  void SetSurfaces(const VekSurface* first, const VekSurface* second) override;
  void SetLimits(const VekSurLimits* onFirst, const VekSurLimits* onSecond) override;
  bool IsIdentical() override { return orientation_ != 0; }
  int GetOrientation() override { return orientation_; }
  VekMathTransformation2D* GetTransformation2D(VekMathTransformation2D*& map) override { return map = &map_; }
  VekMathTransformation2D* GetInverseTransformation2D(VekMathTransformation2D*& map) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream&, VekOzmOutput&, int) override {}
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0, or 1 without surfaces

 private:
  bool Compare();            // fills the map
  bool ContinueEachOther();  // whether each is a part of the whole plane or canonical surface of the other; likewise
  // Whether the image of the limits lies in the maximal ones of a surface, as often as one goes round it.
  bool Holds(const VekSurface& surface, const VekSurLimits& limits, const VekMathTransformation2D& map) const;

  VekConfigurationRef configuration_;
  const int level_;
  VekLocked<const VekSurface> surfaces_[2];
  VekSurLimits limits_[2];  // empty: not given
  VekMathTransformation2D map_;
  std::unique_ptr<VekMathTransformation2D> inverse_;
  int orientation_ = 0;
};
