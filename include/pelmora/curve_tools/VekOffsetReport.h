#pragma once

#include <optional>

#include "VekMathTransformation2D.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekSurface;
class VekSurParam;

// Reports how far an offset lies from a surface, and how the parameters of both correspond: one to one, or by a linear
// map of the parameter plane, as between planes, cylinders, cones, spheres and tori that were made apart.
//
// Either surface may be the offset, or both, of a common one. Borrows them. The parameters of offsets of any other
// shape count as one to one, and their distance is not sought.
class PELMORA_EXPORT VekOffsetReport : public VekOzmVirtual {
 public:
  VekOffsetReport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                  VekSurface* offset);

  bool Run();  // false when the surfaces are not offsets of each other: all queries then return false
  bool IsIsoParametricUV() const { return isFound_ && !map_; }
  // Forward: from the surface to the offset. False, and nothing written, where parameters correspond one to one.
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
