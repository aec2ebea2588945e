#pragma once

#include "VekParameterizationOption.h"
#include "VekSurface.h"

class VekMathSetOfPoints;
class VekNurbsPatches;
struct VekNurbsBiparData;

// A tensor-product B-spline surface, rational or not. Control point (i, j), i along u and j along v, counts from 1;
// points are cartesian, weights apart and above 0.
class PELMORA_EXPORT VekNurbsSurface : public VekSurface {
 public:
  // Points and weights at (i - 1) * nV + (j - 1); weights null or ignored when not rational. Knots that do not
  // increase, counts that do not fit them, numbers that are not finite and weights that are not above 0 raise the input
  // error.
  VekNurbsSurface(VekGeoFactory* holder, const VekKnotVector& u, const VekKnotVector& v, int isRational,
                  const VekMathSetOfPoints& points, const double* weights);
  VekNurbsSurface(VekGeoFactory* holder, VekNurbsBiparData data);
  static constexpr unsigned kType = VekNurbsSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekNurbsSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  int IsRational() const;
  int GetDegreeU() const;
  int GetDegreeV() const;
  int GetNumberOfCPsU() const;
  int GetNumberOfCPsV() const;
  void GetOneControlPoint(int i, int j, VekMathPoint& point) const;  // ranks that do not exist raise the input error
  double GetOneWeight(int i, int j) const;
  void GetKeptLimits(VekSurLimits& limits) const;  // before extrapolation: the knots inside the index offsets
  int IsExpensive() const;                         // one evaluation costs much more than that of a bicubic patch
  // How the surface was extrapolated, sides in the order u min, u max, v min, v max: length of the C2 part and total
  // length per side, and whether the directions are extrapolated.
  void GetExtrapolationRecord(double c2Span[4], double total[4], int& inU, int& inV) const;
  void SetExtrapolationRecord(const double c2Span[4], const double total[4], int inU, int inV);
  // Replaces the definition in place. The index offsets of the knot vectors say how many patches are new at each start;
  // what lies between them keeps its parameters and patch numbers.
  void SetDefinition(VekNurbsBiparData data);
  const VekNurbsBiparData& GetDefinition() const;
  // The squared distance to a point over a part of a patch: see VekNurbsPatches.
  bool ExpandSquareDistance(const VekSurPatchArea& area, const VekMathPoint& point, double terms[10],
                            VekMathInterval over[10]) const;
  bool GetTangentHull(int i0, int j0, int i1, int j1, VekMathInterval tangents[6]) const;  // likewise

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override;
  const VekKnotVector* GetKnotVectorU() const override;
  const VekKnotVector* GetKnotVectorV() const override;
  int GetContinuityAcrossPatches() const override;
  void EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const override;
  double GetPeriodU() const override;
  double GetPeriodV() const override;
  VekIsoParameter GetStraightIso() const override;
  VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;
  void ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override;
  void GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                      VekMathInterval* extents) const override;  // of the control points

 protected:
  std::unique_ptr<VekMathFunctionXY> CreatePatchFunction(int i, int j, int coordinate) const override;
  std::unique_ptr<VekMathFunctionXY> CreateWholeFunction(int coordinate, FunctionParts& parts) const override;

 private:
  const VekNurbsPatches& GetPatches() const { return *patches_.load(std::memory_order_acquire); }
  void Adopt(VekNurbsBiparData data);

  std::shared_ptr<const VekNurbsPatches> owned_;
  std::atomic<const VekNurbsPatches*> patches_{nullptr};
  double c2Span_[4] = {0, 0, 0, 0}, total_[4] = {0, 0, 0, 0};
  int extrapolatedU_ = 0, extrapolatedV_ = 0;
};
