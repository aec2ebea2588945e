#pragma once

#include <memory>

#include "VekMathBasisFunctionX.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvParam;
class VekEdgeCurve;
class VekPCurve;
class VekSurface;

// How sharply two faces meet along their common edge: the sine of the angle between their oriented normals, signed by
// the turning direction about the oriented edge tangent. Near 0 for tangent faces, and for faces folded back onto each
// other. The variable is a parameter of the edge curve.
//
// The curves and surfaces stay locked as long as the function or a copy of it lives.
class VekEquationSharpChange : public VekMathBasisFunctionX {
 public:
  // Side and orientations: -1 reverses the edge tangent and the normals. When one of the p-curves is the reference
  // curve of the edge, start and end come back as they are after a way to the other p-curve and back.
  VekEquationSharpChange(VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve, short side,
                         VekPCurve* pcurve1, VekSurface* surface1, short orientation1, VekPCurve* pcurve2,
                         VekSurface* surface2, short orientation2, VekCrvParam& start, VekCrvParam& end,
                         const VekTolerance& tolerance);

  // The parameters on the p-curves come from the edge curve itself, not from functions made for the interval.
  void SetTransferByEdgeCurve(bool isOn) { transfersByEdgeCurve_ = isOn; }
  // The value is projected on the tangent where there is one.
  void SetTangentProjection(bool isOn) { projectsOnTangent_ = isOn; }
  void SetAngleMode(bool isOn) { givesAngle_ = isOn; }  // the value is the angle

  const char* IsA() const override { return "VekEquationSharpChange"; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override;
  double EvalAngle(const double& t) const;  // between the oriented normals, from 0 to a half turn
  // Whether a root lies at an end of the interval: by its parameter, from a level on by its place.
  bool IsNearIntervalBound(const VekMathInterval& interval, double root, double resolution) const;
  VekMathFunctionX* Duplicate() const override { return new VekEquationSharpChange(*this); }

 private:
  struct Faces;
  void GetParams(double t, bool byEdgeCurve, VekCrvParam& first, VekCrvParam& second) const;
  std::shared_ptr<const Faces> faces_;  // shared by the copies; null without an edge curve
  bool transfersByEdgeCurve_ = false, projectsOnTangent_ = false, givesAngle_ = false;
  double smallTangent_;  // a shorter tangent has no direction
  VekConfigurationRef configuration_;
};
