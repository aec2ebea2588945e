#pragma once

#include "VekSectionSurface.h"

// A surface of straight sections between two tracks: S = (1 - s) P1 + s P2 with s = (v - v0) / (v1 - v0). u is the
// track parameter, v a length: v0 = 0, v1 = the longest section at creation unless SetHeights says otherwise.
class PELMORA_EXPORT VekGenericRuledSurface : public VekSectionSurface {
 public:
  VekGenericRuledSurface(VekGeoFactory* holder, const VekBlendRows& rows);  // uses iP1 and iP2
  VekGenericRuledSurface(VekGeoFactory* holder, std::shared_ptr<const VekSectionTable> table, double v0, double v1);
  static constexpr unsigned kType = VekGenericRuledSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekGenericRuledSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  // All sections: parameter (1), and the two end points (6) with their derivatives.
  void GetConstructionData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points, VekMathSetOfPointsND& d1,
                           VekMathSetOfPointsND& d2) const;
  // Adds sections at either end, in increasing u, sharing the border row, which stays as it is.
  void AppendData(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                  const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int i1, int i2);
  void SetHeights(double h0, double h1);  // v becomes a length along the rulings with v0 = h0 and v1 = h1

  using VekSurface::GetMaxLimits;
  double GetPeriodU() const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  VekIsoParameter GetStraightIso() const override { return VekIsoU; }
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  std::unique_ptr<VekMathFunctionXY> CreatePatchFunction(int i, int j, int coordinate) const override;
};
