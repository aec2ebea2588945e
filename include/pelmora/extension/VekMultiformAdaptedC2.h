#pragma once

#include <memory>
#include <vector>

#include "VekMathVector.h"
#include "VekPooled.h"

class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekMathSetOfPoints;
class VekSoftwareConfiguration;

// Bends a NURBS curve so that it passes through points at given parameters, and has given derivatives at its ends. The
// knots stay, and with them the continuity; the change is as even as the conditions allow: one point moves the whole
// curve, two bend it like a straight line.
class PELMORA_EXPORT VekMultiformAdaptedC2 : public VekPooled {
 public:
  // Borrows the points and their parameters.
  VekMultiformAdaptedC2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                        const VekMathSetOfPoints* points, const double* params, const VekFrFNurbsMultiForm* curve);
  ~VekMultiformAdaptedC2();
  // Three coordinates each; null: free. A second derivative counts only with a first one.
  void SetDerivativeConstraints(const double* startFirst, const double* startSecond, const double* endFirst,
                                const double* endSecond);
  void Run();                         // more conditions than control points raise VekGeoOpeInternError
  VekFrFNurbsMultiForm* GetResult();  // the caller's

 private:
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
