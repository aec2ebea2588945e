#pragma once

#include <memory>
#include <vector>

#include "VekLists.h"
#include "pelmora/blend/VekConnectTool.h"

class VekCrvLimits;
class VekCrvParam;
class VekDistanceTool;
class VekEdgeCurve;
class VekIOzmDistanceTool;
class VekLaw;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekPCurve;
class VekParallelComputer;
class VekSpineLaw;
class VekSurLimits;
class VekSurParam;

// A parallel of a curve on a surface: the places of the surface that lie across the curve, at a distance that a law
// gives. The mapping law converts the curve's parameter to that of the distance law; without it the distance is the
// law's value at 0. A negative distance lies on the other side. The tool keeps the laws and borrows all else.
class PELMORA_EXPORT VekParallelConnectTool : public VekConnectTool {
 public:
  // What becomes of a parallel that lies beyond the centres of curvature of its curve, and runs back there.
  enum TwistCheck { kKeepTwists = 0, kRefuseTwists = 1, kMarkTwists = 2, kMarkAllTwists = 3 };

  // The side: 1 on the left of the curve as seen from the tip of the surface's normal, -1 on the right, 0 both. Without
  // `allowEuclidian` only a distance tool can determine where the parallel lies.
  VekParallelConnectTool(VekSoftwareConfiguration* configuration, int side, VekLaw* distance, VekLaw* mapping,
                         unsigned char allowEuclidian, unsigned char planarBody);
  VekParallelConnectTool(int side, VekLaw* distance, VekLaw* mapping, unsigned char allowEuclidian,
                         unsigned char planarBody)
      : VekParallelConnectTool(nullptr, side, distance, mapping, allowEuclidian, planarBody) {}
  // Side and distance are those of the distance tool.
  VekParallelConnectTool(VekSoftwareConfiguration* configuration, VekDistanceTool* distance, VekLaw* mapping,
                         unsigned char planarBody);
  // The same; it keeps a reference of the interface.
  VekParallelConnectTool(VekSoftwareConfiguration* configuration, VekIOzmDistanceTool* distance, VekLaw* mapping,
                         unsigned char planarBody);
  ~VekParallelConnectTool() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekParallelConnectTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekParallelConnectToolType; }
  int GetSide() const { return side_; }
  void SetSide(int side) { side_ = side == 1 || side == -1 ? side : side_; }  // others are ignored
  int GetCheckTwist() const { return checkTwist_; }
  void SetCheckTwist(int mode) { checkTwist_ = mode >= kKeepTwists && mode <= kMarkAllTwists ? mode : checkTwist_; }
  const VekLaw* GetRadius() const;
  const VekLaw* GetMapping() const;
  VekDistanceTool* GetDistanceTool() const;  // null for none
  VekIOzmDistanceTool* GetIDistanceTool();   // its interface, with a new reference
  // Creates the computer of the distance tool, else one for straight distances; the caller owns it. The arguments are
  // those of VekDistanceTool::GetParallelComputer. An input error when neither is possible.
  VekParallelComputer* GetComputer(VekCurve* guide, VekCrvLimits& onGuide, int guideOrientation,
                                   unsigned char isGuideMarked, VekSurface* surface, VekSurLimits& onSurface,
                                   int surfaceOrientation, unsigned char isSurfaceMarked, VekMathSetOfPointsND* inits,
                                   unsigned char creationFlag);
  unsigned char IsPlanarBodyInput() const { return planarBody_; }
  // The distance by the parameter of the curve, from the law or from the exact one that it approximates. It stays the
  // tool's; null without a law.
  const VekMathFunctionX* GetRadiusFunction(unsigned char approximated) const;
  std::vector<double> FindRadiusBreaks() const;  // parameters of the curve where the law changes its formula
  void SetNonApproxLaw(VekLaw* law);
  const VekLaw* GetNonApproxLaw() const;

  // The face whose normal determines the sides, when the curve lies on another one than its parallel.
  void SetOriginCurveSupport(VekSurface* face, int orientation) override;
  void GetOriginCurveSupport(VekSurface*& face, int& orientation) const override;
  // The same with the curve on it, and its senses there and in space, which are the host's.
  void SetOriginSurface(VekSurface* face, int orientation, VekEdgeCurve* edge, VekPCurve* curve, int curveOrientation);
  void GetOriginSurface(VekSurface*& face, int& orientation, VekEdgeCurve*& edge, VekPCurve*& curve) const;
  VekPCurve* GetOriginCurve() const { return originCurve_; }
  void SetCurve3DOrientation(int orientation) { curveOrientations_[1] = orientation; }

  // --- Sides by the face of the curve, once that face, the curve on it and both its senses are set
  bool KnowsSides() const { return originFace_ && originEdge_ && originCurve_ && curveOrientations_[1] != 0; }
  // 1 when a place of the surface lies across the guide at the distance, and on the side that the senses determine: on
  // the left of the curve on the face when they agree. Else 0, also where there is no side; -1 when something is
  // missing. `value`, if wanted, gets how far it lies to that side, times the speed of the guide; minus the scale of
  // the model for a place that is not at the distance.
  int ValidateInitSide(VekCurve* guide, const VekCrvParam& onGuide, VekSurface* surface, const VekSurParam& place,
                       double distance, double* shift, double* value) const;
  // The place of the face that is nearest to a place of the guide. 0; `face` and `curve` are null when they are not
  // named. -1, and a null fault, without a guide.
  int ProjectOnOriginalSurface(VekCurve* guide, const VekCrvParam& onGuide, VekSurface*& face, VekPCurve*& curve,
                               VekCrvParam& onCurve, VekSurParam& place) const;

  // Whether the distance law has an arc that the parallel passes through and that is shorter than this part of the law:
  // 1 or 0; -1 when there is but one arc or no mapping, or one that is no polynomial.
  int CheckSmallArcs(double ratio) const;

  // --- What hosts keep with a tool. No blend reads it.
  void SetAttributes(const VekListPtrVekGeometry& attributes) { attributes_ = attributes; }
  void GetAttributes(VekListPtrVekGeometry& attributes) const { attributes = attributes_; }
  void SetVariableAttribute(VekGeometry* attribute) { variableAttribute_ = attribute; }
  void GetVariableAttribute(VekGeometry*& attribute) const { attribute = variableAttribute_; }
  void SetEndSurface(VekSurface* surface) { endSurface_ = surface; }
  void GetEndSurface(VekSurface** surface) const { *surface = endSurface_ ? endSurface_ : *surface; }
  void SetApproxDiagnostic(int bits) { approxDiagnostic_ = bits; }
  int GetApproxDiagnostic() const { return approxDiagnostic_; }
  void SetApproxDeviation(double deviation) { approxDeviation_ = deviation; }
  double GetApproxDeviation() const { return approxDeviation_; }

  int GetCutterDimension(CutterType) const override { return 3; }
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  struct Distance;  // a law with what it gives along the curve
  const std::unique_ptr<Distance> distance_;
  std::unique_ptr<Distance> exactDistance_;
  VekDistanceTool* const distanceTool_ = nullptr;
  VekIOzmDistanceTool* distanceInterface_ = nullptr;  // one reference
  int side_, checkTwist_ = kRefuseTwists;
  const unsigned char allowEuclidian_, planarBody_;
  VekSurface* originFace_ = nullptr;
  VekEdgeCurve* originEdge_ = nullptr;
  VekPCurve* originCurve_ = nullptr;
  int originOrientation_ = 1, curveOrientations_[2] = {0, 0};  // on the face, in space
  VekListPtrVekGeometry attributes_;
  VekGeometry* variableAttribute_ = nullptr;
  VekSurface* endSurface_ = nullptr;
  int approxDiagnostic_ = 0;
  double approxDeviation_ = 0;
};
