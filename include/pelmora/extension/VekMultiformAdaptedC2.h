#pragma once

#include <memory>
#include <vector>

#include "VekMathVector.h"
#include "VekPooled.h"

class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekMathSetOfPoints;
class VekSoftwareConfiguration;

// Deforms a NURBS curve so that it passes through points at given parameters, and has given derivatives at its ends.
// Its continuity does not change. Derivatives raise its degree to 5, and may add knots. The deformation is as even as
// possible: one point moves the whole curve, two points change it by a linear function.
class PELMORA_EXPORT VekMultiformAdaptedC2 : public VekPooled {
 public:
  // Borrows the points and their parameters.
  VekMultiformAdaptedC2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                        const VekMathSetOfPoints* points, const double* params, const VekFrFNurbsMultiForm* curve);
  ~VekMultiformAdaptedC2();
  // Each has three coordinates; null leaves the derivative free. A second one counts only with a first one.
  void SetDerivativeConstraints(const double* startFirst, const double* startSecond, const double* endFirst,
                                const double* endSecond);
  void Run();                         // raises VekGeoOpeInternError when there are more points than control points
  VekFrFNurbsMultiForm* GetResult();  // the caller deletes it

 private:
  void MakeRoom();

  const VekMathSetOfPoints* points_;
  const double* params_;
  std::unique_ptr<VekFrFNurbsMultiForm> curve_, result_;
  struct Wanted {
    bool atEnd;
    int order;
    VekMathVector value;
  };
  std::vector<Wanted> wanted_;
};
