// The definitions of procedural curves and surfaces.

#include "VekCurve.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekProcOffsetRevolProfileDef.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekProcSurfaceLinear2D.h"
#include "VekSurface.h"

VekProcCurveDef::VekProcCurveDef(VekCurve* curve) : curve_(curve) {}
VekProcCurveDef::~VekProcCurveDef() = default;
VekCurve* VekProcCurveDef::GetCurve() const { return curve_; }

// All values are only stored here, for the accessors and Write to hand out. An offset of either
// sign is kept as given.
VekProcOffsetRevolProfileDef::VekProcOffsetRevolProfileDef(VekCurve* curve, const VekMathAxis& axis,
                                                           const VekMathVector& vector, double offset, int b1, int b2)
    : VekProcCurveDef(curve), axis_(axis), vector_(vector), offset_(offset), b1_(b1), b2_(b2) {}
int VekProcOffsetRevolProfileDef::GetType() const { return kTypeOfDefinition; }
// The order of the fields is the stored form. Read has to take them in the same order, with the
// type first, since the type decides which fields follow.
void VekProcOffsetRevolProfileDef::Write(VekGeometryWriter& out) const {
  out.Int(kTypeOfDefinition);
  out.Reference(GetCurve());
  out.Point(axis_.GetOrigin());
  out.Vector(axis_.GetFirstDirection());
  out.Vector(axis_.GetSecondDirection());
  out.Vector(axis_.GetThirdDirection());
  out.Vector(vector_);
  out.SignedNumber(offset_, VekGeometryWriter::kLength);  // along a normal
  out.Int(b1_);
  out.Int(b2_);
}

VekProcOffsetTabProfileDef::VekProcOffsetTabProfileDef(VekCurve* curve, const VekMathDirection& direction,
                                                       double offset, int b1, int b2)
    : VekProcCurveDef(curve), direction_(direction), offset_(offset), b1_(b1), b2_(b2) {}
int VekProcOffsetTabProfileDef::GetType() const { return kTypeOfDefinition; }
// Shares the first two fields with the other definition, so Read can take the type and the curve
// before it branches. After them come one direction, the offset and the two integers.
void VekProcOffsetTabProfileDef::Write(VekGeometryWriter& out) const {
  out.Int(kTypeOfDefinition);
  out.Reference(GetCurve());
  out.Vector(direction_);
  out.SignedNumber(offset_, VekGeometryWriter::kLength);  // along a normal
  out.Int(b1_);
  out.Int(b2_);
}

// Counterpart of both Write methods. The type is read with the bounds 1 and 2, the numbers of the
// two classes, and the caller takes over the new definition.
VekProcCurveDef* VekProcCurveDef::Read(VekGeometryReader& in) {
  const int type =
      in.Int(VekProcOffsetTabProfileDef::kTypeOfDefinition, VekProcOffsetRevolProfileDef::kTypeOfDefinition);
  VekCurve* const curve = in.Reference<VekCurve>();
  if (type == VekProcOffsetTabProfileDef::kTypeOfDefinition) {
    const VekMathVector stored = in.Vector();
    VekMathDirection direction;
    direction.SetCoord(stored[0], stored[1], stored[2]);  // as it was, to the last bit
    const double offset = in.Number();
    // Read in a statement of its own, because C++ leaves the order in which arguments are
    // evaluated open: two reads in one argument list could exchange b1 and b2. A single read among
    // the arguments has no such rival.
    const int b1 = in.Int();
    return new VekProcOffsetTabProfileDef(curve, direction, offset, b1, in.Int());
  }
  const VekMathPoint origin = in.Point();
  // Declarators are initialized from left to right, so a single declaration keeps the order in
  // which Write put the four vectors.
  const VekMathVector first = in.Vector(), second = in.Vector(), third = in.Vector(), vector = in.Vector();
  VekMathAxis axis;
  // Set has to report 0 before the definition is made, so no definition is built on an axis system
  // that it rejected.
  in.Require(axis.Set(origin, first, second, third) == 0, "the axis system is flat");
  const double offset = in.Number();
  const int b1 = in.Int();
  return new VekProcOffsetRevolProfileDef(curve, axis, vector, offset, b1, in.Int());
}

VekProcSurfaceDef::~VekProcSurfaceDef() = default;
VekProcSurfaceLinear2D::VekProcSurfaceLinear2D(VekSurface* support, const VekMathTransformation2D& map,
                                               const VekSurLimits& limits)
    : support_(support), map_(map), limits_(limits) {}
