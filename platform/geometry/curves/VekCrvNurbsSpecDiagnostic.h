#pragma once

#include "PelmoraExport.h"
#include "VekPooled.h"

// The defects that are searched in a NURBS curve: a threshold for each, and a severity (0 error, 1 warning, 2
// ignored).
class PELMORA_EXPORT VekCrvNurbsSpecDiagnostic : public VekPooled {
 public:
  enum Type {
    kArcTooShort = 0,
    kExtNullTangent = 1,
    kCuspInsideAnArc = 2,
    kCuspAtArcJunction = 3,
    kBadParametrisation = 4,
    kControlPointsOutOfSpace = 5,
    kCurveTooShort = 7,
    kMicroCurvatureRadius = 8,
    kDegenBorderForm = 9,
    kTypeCount = 10
  };
  struct Spec {
    double threshold;
    int severity;
  };

  VekCrvNurbsSpecDiagnostic();  // everything looked for as a warning, thresholds taken from the tolerance object
  void SetArcTooShortSpec(double threshold, int severity) { specs_[kArcTooShort] = {threshold, severity}; }  // a length
  void SetExtNullTangentSpec(double threshold, int severity) { specs_[kExtNullTangent] = {threshold, severity}; }
  void SetCuspInsideAnArcSpec(double threshold, int severity) { specs_[kCuspInsideAnArc] = {threshold, severity}; }
  void SetCuspAtArcJunctionSpec(double threshold, int severity) { specs_[kCuspAtArcJunction] = {threshold, severity}; }
  void SetBadParametrisationSpec(double threshold, int severity) {  // ratio of the greatest to the least speed
    specs_[kBadParametrisation] = {threshold, severity};
  }
  void SetControlPointsOutOfSpaceSpec(double threshold, int severity) {  // largest coordinate allowed
    specs_[kControlPointsOutOfSpace] = {threshold, severity};
  }
  void SetCurveTooShortSpec(double threshold, int severity) { specs_[kCurveTooShort] = {threshold, severity}; }
  void SetMicroCurvatureRadius(double threshold, int severity) {
    specs_[kMicroCurvatureRadius] = {threshold, severity};
  }
  void SetDegenBorderForm(double threshold, int severity) { specs_[kDegenBorderForm] = {threshold, severity}; }
  const Spec& GetSpec(int type) const { return specs_[type]; }

 private:
  Spec specs_[kTypeCount];  // a threshold below 0: the tolerance object's
};
