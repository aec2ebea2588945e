#pragma once

#include <optional>

#include "VekMathTransformation2D.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekSurface;
class VekSurParam;

// Finds out how the parameters of a surface and of its offset correspond. Mostly they are the same. Between planes,
// cylinders, cones, spheres and tori that were created separately, there can be a linear map.
//
// Either surface may be the offset, or both may be offsets of a third one. The surfaces are borrowed. For any other
// shape, the parameters are taken to be the same without a test.
class PELMORA_EXPORT VekOffsetReport : public VekOzmVirtual {
 public:
  VekOffsetReport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                  VekSurface* offset);

  bool Run();  // false when the surfaces are no offsets of each other; all queries then return false
  bool IsIsoParametricUV() const { return isFound_ && !map_; }
  // `forward`: from the surface to the offset, else back. False, without a map, for the same parameters.
  bool GetLinearTransfoUV(VekMathTransformation2D& map, bool forward);
  bool GetEquivalentParam(const VekSurParam& in, VekSurParam& out, bool forward);

 protected:
  bool Initialize();        // whether one of two surfaces is an offset
  bool IsRelevant() const;  // whether its parameters may differ
  bool ComputeOffset();
  bool ComputeUVTransfo();
  bool ReportParam(const VekSurParam& in, VekSurParam& out, bool forward) const;  // through space

 private:
  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  VekSurface *surface_, *offset_;
  double distance_ = 0;  // along the normals of the surface
  std::optional<VekMathTransformation2D> map_;
  bool isFound_ = false;
};
