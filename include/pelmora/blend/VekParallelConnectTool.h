#pragma once

#include <memory>
#include <vector>

#include "VekLists.h"
#include "VekMathInterval.h"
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

// Describes a parallel of a curve on a surface: the places of the surface that lie across the curve, at a distance
// given by a law. The mapping law converts the parameter of the curve into that of the distance law; without it, the
// distance is constant. The tool holds a reference of the laws only. CreateConnect for a curve and a surface takes it
// (pelmora/factories/BlendFactories.h). GetSupportContact(1, ...) of each piece gives the parallel as an edge curve
// of the model, and its GetPCurve the one on the surface; that of GetGuide(1) goes with the operator. Where the curve
// bends round a place at just this distance, as in a rounded corner, the parallel stands still: the piece is a point,
// no curve. Hosts that have distance tools of their own create it by VekCreateParallelConnectTool.
//
// Distances are straight: where a thin wing is one surface, places on its other skin may lie at the distance, too, and
// give a piece of their own. Distances along the surface are the task of CreateGeodesicParallel
// (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekParallelConnectTool : public VekConnectTool {
 public:
  // What to do with parts of a parallel that lie beyond the centres of curvature of its curve, and therefore run back.
  // By default they are refused: the run raises an error. Beside a small hole, that happens on its inner side.
  enum TwistCheck { kKeepTwists = 0, kRefuseTwists = 1, kMarkTwists = 2, kMarkAllTwists = 3 };

  // `side`: 1 on the left of the curve, seen against the normal of the surface, -1 on the right, 0 both.
  // `allowEuclidian`: allows straight distances; otherwise only a distance tool counts.
  VekParallelConnectTool(VekSoftwareConfiguration* configuration, int side, VekLaw* distance, VekLaw* mapping,
                         unsigned char allowEuclidian, unsigned char planarBody);
  VekParallelConnectTool(int side, VekLaw* distance, VekLaw* mapping, unsigned char allowEuclidian,
                         unsigned char planarBody)
      : VekParallelConnectTool(nullptr, side, distance, mapping, allowEuclidian, planarBody) {}
  // Takes the side and the distance from a distance tool.
  VekParallelConnectTool(VekSoftwareConfiguration* configuration, VekDistanceTool* distance, VekLaw* mapping,
                         unsigned char planarBody);
  // The same with the interface of the tool, of which it holds a reference.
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
  // Creates the computer of the distance tool, or else one for straight distances. The caller deletes it. The arguments
  // are those of VekDistanceTool::GetParallelComputer. Raises an input error when neither is possible.
  VekParallelComputer* GetComputer(VekCurve* guide, VekCrvLimits& onGuide, int guideOrientation,
                                   unsigned char isGuideMarked, VekSurface* surface, VekSurLimits& onSurface,
                                   int surfaceOrientation, unsigned char isSurfaceMarked, VekMathSetOfPointsND* inits,
                                   unsigned char creationFlag);
  unsigned char IsPlanarBodyInput() const { return planarBody_; }
  // Returns the distance as a function of the parameter of the curve: from the law, or with `approximated` 0 from the
  // exact law that it approximates. It belongs to the tool; null without a law.
  const VekMathFunctionX* GetRadiusFunction(unsigned char approximated) const;
  std::vector<double> FindRadiusBreaks() const;  // parameters of the curve where the law changes its formula
  std::vector<VekMathInterval> FindVaryingStretches() const;  // those between such places on which the distance varies
  void SetNonApproxLaw(VekLaw* law);
  const VekLaw* GetNonApproxLaw() const;

  // Sets the face whose normal determines the sides. Needed when the curve lies on another face than its parallel.
  void SetOriginCurveSupport(VekSurface* face, int orientation) override;
  void GetOriginCurveSupport(VekSurface*& face, int& orientation) const override;
  // The same, with the curve on that face and its orientation there.
  void SetOriginSurface(VekSurface* face, int orientation, VekEdgeCurve* edge, VekPCurve* curve, int curveOrientation);
  void GetOriginSurface(VekSurface*& face, int& orientation, VekEdgeCurve*& edge, VekPCurve*& curve) const;
  VekPCurve* GetOriginCurve() const { return originCurve_; }
  void SetCurve3DOrientation(int orientation) { curveOrientations_[1] = orientation; }

  // --- Sides by the face of the curve, once that face, the curve on it and both its senses are set
  bool KnowsSides() const { return originFace_ && originEdge_ && originCurve_ && curveOrientations_[1] != 0; }
  // Returns 1 when a place of the surface lies across the guide at the distance, and on the right side: on the left of
  // the curve on its face when both orientations agree, else on the right. Returns 0 otherwise, and -1 when something
  // is missing. `value`, unless null, receives the distance to that side times the speed of the guide, or minus the
  // scale of the model for a place that is not at the distance.
  int ValidateInitSide(VekCurve* guide, const VekCrvParam& onGuide, VekSurface* surface, const VekSurParam& place,
                       double distance, double* shift, double* value) const;
  // Finds the place of the face that is nearest to a place of the guide. Returns 0; `face` and `curve` are null if they
  // were not set. Without a guide, reports a null pointer and returns -1.
  int ProjectOnOriginalSurface(VekCurve* guide, const VekCrvParam& onGuide, VekSurface*& face, VekPCurve*& curve,
                               VekCrvParam& onCurve, VekSurParam& place) const;

  // Returns 1 when the parallel uses an arc of the distance law that is shorter than `ratio` times the whole law, else
  // 0. Returns -1 when the law has a single arc, and when the mapping is missing or no polynomial.
  int CheckSmallArcs(double ratio) const;

  // --- Data that hosts can store with a tool. Blends do not use them.
  void SetAttributes(const VekListPtrVekGeometry& attributes) { attributes_ = attributes; }
  void GetAttributes(VekListPtrVekGeometry& attributes) const { attributes = attributes_; }
  void SetVariableAttribute(VekGeometry* attribute) { variableAttribute_ = attribute; }
  void GetVariableAttribute(VekGeometry*& attribute) const { attribute = variableAttribute_; }
  void SetEndSurface(VekSurface* surface) { endSurface_ = surface; }
  void GetEndSurface(VekSurface** surface) const;  // writes nothing when none was set
  void SetApproxDiagnostic(int bits) { approxDiagnostic_ = bits; }
  int GetApproxDiagnostic() const { return approxDiagnostic_; }
  void SetApproxDeviation(double deviation) { approxDeviation_ = deviation; }
  double GetApproxDeviation() const { return approxDeviation_; }

  int GetCutterDimension(CutterType) const override { return 3; }
  const VekString* GetOperatorId() override;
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
