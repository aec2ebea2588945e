/*
 * Holds the input of a smooth connection between two surfaces: their sides, a p-curve on each, two
 * functions and a set of points. SetData fills an object once, fetching the equations of both
 * curves; copying goes through it again, so that a copy gets its own points and plane directions
 * but shares the surfaces, curves and functions.
 */
#include "pelmora/blend/VekConnectSmooth.h"

#include "VekFactoryTools.h"
#include "VekMathFunctionX.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekTolerance.h"

constexpr double kDefaultTolerance = 0.05;  // in a model of scale 1

// The tolerances grow with the model: at scale 10 each is 0.05 * 10 = 0.5. They are computed from
// tolerance_, which must therefore be declared before them.
VekConnectSmooth::VekConnectSmooth(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : factory_(factory),
      configuration_(configuration),
      tolerance_(factory ? factory->GetToleranceObject() : VekGetDefaultTolerance()),
      tolerances_{kDefaultTolerance * tolerance_.Scale(), kDefaultTolerance * tolerance_.Scale()} {}

VekConnectSmooth::VekConnectSmooth(const VekConnectSmooth& other)
    : VekOzmVirtual(other),
      factory_(other.factory_),
      configuration_(other.configuration_),
      tolerance_(other.tolerance_),
      tolerances_{other.tolerances_[0], other.tolerances_[1]} {
  if (other.hasData_)
    VekConnectSmooth::SetData(other.surfaces_[0], other.sides_[0], other.surfaces_[1], other.sides_[1],
                              other.functions_[0], other.curves_[0], other.curves_[1], other.functions_[1],
                              other.points_.get());
  for (int i = 0; i < 3; ++i)
    if (other.planeDirection_[i]) planeDirection_[i].reset(other.planeDirection_[i]->DeepDuplicate());
}

VekConnectSmooth::~VekConnectSmooth() = default;

void VekConnectSmooth::SetData(VekSurface* surface1, const int& side1, VekSurface* surface2, const int& side2,
                               const VekMathFunctionX* function1, VekPCurve* curve1, VekPCurve* curve2,
                               const VekMathFunctionX* function2, const VekMathSetOfPointsND* points) {
  // The first complete call wins: a later one, or one without both curves, leaves the object as it
  // was. The curves are dereferenced below.
  if (hasData_ || VekReportMissing(curve1, curve2)) return;
  surfaces_[0] = surface1, surfaces_[1] = surface2;
  sides_[0] = side1, sides_[1] = side2;
  functions_[0] = function1, functions_[1] = function2;
  curves_[0] = curve1, curves_[1] = curve2;
  for (int i = 0; i < 2; ++i) curves_[i]->GetEquationUV(curveFunctions_[i][0], curveFunctions_[i][1]);
  points_ = points ? std::make_unique<VekMathSetOfPointsND>(*points) : std::make_unique<VekMathSetOfPointsND>(1);
  // An index, not a count: 5 points give 4, and an empty set gives -1.
  lastPoint_ = points_->GetNumberOfPoints() - 1;
  hasData_ = true;
}

// The functions stay owned by this object; a direction that was not set comes out as null.
void VekConnectSmooth::GetPlaneDirEquations(const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                                            const VekMathFunctionX*& z) {
  x = planeDirection_[0].get(), y = planeDirection_[1].get(), z = planeDirection_[2].get();
}
