#pragma once

#include "PelmoraExport.h"
#include "VekPooled.h"

class VekMathPlane;
class VekMathTransformation;

// A map of space that is not affine, such as the wrapping of a plane. Copies of geometry are made by what it consists
// of.
class PELMORA_EXPORT VekMathNonLinearTransformation : public VekPooled {
 public:
  virtual ~VekMathNonLinearTransformation();
  virtual const VekMathTransformation* GetRightTransformation() const = 0;  // borrowed; may be null
  virtual const VekMathPlane* GetPlane() const = 0;                         // borrowed; may be null
  virtual double GetLength() const = 0;
};
