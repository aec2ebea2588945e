#pragma once

#include "VekBlendRows.h"
#include "VekBlendSurface.h"

// A blend of straight sections between two supports; basic surface a generic ruled surface, or a plane.
class PELMORA_EXPORT VekChamferSurface : public VekBlendSurface {
 public:
  VekChamferSurface(VekGeoFactory* holder, VekSurface* basic, std::vector<VekBlendSupport> supports, int kind,
                    double value1, double value2);
  // A plane when `centrePlane` is set and all rows are coplanar, else a generic ruled surface.
  static VekSurface* CreateCarrier(VekGeoFactory* holder, const VekBlendRows& rows, int centrePlane);
  static constexpr unsigned kType = VekChamferSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekBlendSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekChamferSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  // The kind of tool: 3 and 31 two lengths, 4 and 7 a length and an angle, 28 an angle, 29, 32 and 33 a length.
  void GetDefinition(int& kind, double& value1, double& value2) const {
    kind = kind_, value1 = value1_, value2 = value2_;
  }
  void SetOriginalDistances(double first, double second);
  int GetOriginalDistances(double& first, double& second) const;  // 0 when never set, arguments unchanged

 private:
  int kind_, hasDistances_ = 0;
  double value1_, value2_, distances_[2] = {0, 0};
};
