#pragma once

#include <memory>

#include "VekOzmVirtual.h"

class VekCrvLimits;
class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekMathTransformation;
class VekMathTransformation1D;
class VekMathTransformation2D;
class VekPCurve;
class VekSoftwareConfiguration;
class VekSurface;
struct VekCloneWork;

// Copies objects as VekCloneManager does and moves the copies. Rigid motions, mirrors and uniform scalings keep the
// kind of geometry; all parameters are lengths and grow with a scaling. Other affine maps turn curves
// that they reshape into NURBS, and show surfaces through the map; parameters stay what they were. Everything that a
// moved object is based on is moved with it.
class PELMORA_EXPORT VekTransfoManager : public VekOzmVirtual {
 public:
  enum Type { kParametric = 10, kCopy = 90 };
  VekTransfoManager(const VekMathTransformation& transformation, VekGeoFactory* target, int type,
                    VekSoftwareConfiguration* configuration);
  explicit VekTransfoManager(std::unique_ptr<VekCloneWork> finished);  // of the scale manager
  ~VekTransfoManager() override;
  // With `check`, an image that does not lie on the moved object raises an input error.
  void Add(const VekGeometry* object, VekGeometry* image = nullptr, int check = 0);
  // The image of the surface has other parameters: (u', v') = map(u, v). Its p-curves are expressed in them.
  void SetTransfoUV(const VekSurface* surface, const VekMathTransformation2D& map);
  void AddLimits(const VekPCurve* curve, const VekCrvLimits& limits);  // the part that is needed of a p-curve
  void Run();
  VekGeometry* ReadImage(const VekGeometry* object) const;
  // w' = a w + b between the parameters of a curve and of its image; 1 when the image has such a map.
  int RetrieveTransfoW(const VekCurve* curve, VekMathTransformation1D& map) const;

 private:
  std::unique_ptr<VekCloneWork> work_;
};
