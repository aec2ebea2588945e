#pragma once

#include "VekOzmVirtual.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekSurface;

// Computes the tangents of the intersection of two surfaces at a place where they touch: up to three. Run it, then call
// GetTangent while NextTangent returns true. Where the surfaces cross, there are none. Created by
// VekCreateTangentSurSurSingular (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekTangentSurSurSingular : public VekOzmVirtual {
 public:
  VekTangentSurSurSingular(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                           const VekSurParam& onFirst, VekSurface* second, const VekSurParam& onSecond);

  void SetAngularTolForIsSingular(double angle);  // between the normals, in radians; positive
  bool GetRemoveDuplicateTangents() const { return true; }
  int Run();  // returns the number of tangents
  bool IsSingular() const { return isSingular_; }
  bool NextTangent() { return ++current_ < count_; }
  void GetTangent(double tangent[4]) const;  // of unit length in the parameters of both surfaces

 private:
  static constexpr int kMost = 3;
  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  VekSurface* surfaces_[2];
  double place_[4];
  double tangents_[kMost][4] = {};
  double angle_ = 0;
  int current_ = -1, count_ = 0;
  bool isSingular_ = false;
};
