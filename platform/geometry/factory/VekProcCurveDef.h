#pragma once

#include "VekGeometryUse.h"
#include "VekOzmVirtual.h"

class VekCurve;
class VekGeometry;
class VekGeometryReader;
class VekGeometryWriter;

// What defines a procedural curve: a rule applied to another curve. A created curve owns its definition, so that it can
// be read and extended later.
class PELMORA_EXPORT VekProcCurveDef : public VekOzmVirtual {
 public:
  virtual int GetType() const = 0;  // 1 profile of an offset tabulated cylinder, 2 of an offset revolution surface
  virtual VekCurve* GetCurve() const;
  virtual void Write(VekGeometryWriter& out) const = 0;  // type first; the curve itself is the first reference
  static VekProcCurveDef* Read(VekGeometryReader& in);   // the caller owns it
  ~VekProcCurveDef() override;

 protected:
  explicit VekProcCurveDef(VekCurve* curve);

 private:
  VekGeometryUse<VekCurve> curve_;
};
