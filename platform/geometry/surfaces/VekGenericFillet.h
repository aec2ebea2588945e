#pragma once

#include "VekCrvSide.h"
#include "VekSectionSurface.h"

class VekTolerance;

// A surface of circular sections. u runs along the track and is the track parameter given with the sections; v runs
// across, an arc length from v0 = 0 on the first contact to v1 = the longest arc on the second.
//
// With the contacts P1 and P2, the centre C and the opening angle theta interpolated between the rows and s = (v - v0)
// / (v1 - v0):  S = C + sin((1 - s) theta) / sin(theta) (P1 - C) + sin(s theta) / sin(theta) (P2 - C).  It passes
// exactly through the interpolated contacts; v outside [v0, v1] continues the circle, up to a whole turn. Sections may
// shrink to a point (theta -> 0) or be half circles (theta -> pi).
class PELMORA_EXPORT VekGenericFillet : public VekSectionSurface {
 public:
  // `characteristic` is the constant radius, or -1. Rows must be finite, with increasing parameters (input error).
  VekGenericFillet(VekGeoFactory* holder, const VekBlendRows& rows, double characteristic);
  VekGenericFillet(VekGeoFactory* holder, const VekGenericFillet& model,
                   double offset);  // same centres, radius + offset
  VekGenericFillet(VekGeoFactory* holder, std::shared_ptr<const VekSectionTable> table, double characteristic,
                   const double rangeV[4]);  // section range, maximal range; the table as MakeTable gives it
  static constexpr unsigned kType = VekGenericFilletType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekGenericFillet"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  // All sections: parameter (1), and P1, P2, C, theta (10) with their derivatives.
  void GetConstructionData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& values, VekMathSetOfPointsND& d1,
                           VekMathSetOfPointsND& d2) const;
  // Adds sections at either end, in increasing u, sharing the border row; a parameter equal to an existing one replaces
  // it.
  void AppendData(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                  const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1, int iP2, int iC, int iAngle,
                  int iSpine = -1);
  int ReplaceSection(int number, double param, const double* values, const double* d1, const double* d2, int iP1,
                     int iP2, int iC, int iAngle);  // from 1; 0 refused
  int ExtendV(double v, int flag);  // widens the arc beyond a contact up to v; 0 refused (more than a turn)
  double GetRadius(const VekSurParam& param) const;
  double GetLeastRadius() const;  // of the sections
  // Returns the largest angle between the normal and the radius, whichever side is up. It is 0 for a ball of constant
  // radius that rolls across its sections, whose offset is again such a surface, also where it folds.
  double GetNormalDeviation() const;
  int GetSide() const;  // +1: the normal points to the centre, -1 away from it; where it folds, on most of the surface
  // Gives the centres as a polyline over a range. Returns the largest distance between it and the true line.
  double GetSpine(const VekSurLimits& limits, VekMathSetOfPointsND& points) const;
  // Gives the sections' spine parameters with derivatives in new arrays (delete[] by the caller); n = 0 without them.
  void GetSpineData(double*& values, double*& d1, double*& d2, int& n) const;
  int IsExhausted(VekCrvSide side) const;  // this end was extended as far as it goes
  void SetExhausted(VekCrvSide side, int exhausted);
  int IsLinear(VekCrvSide side) const;  // the last two sections continue each other along straight lines
  double GetCharacteristicValue() const { return characteristic_; }
  double GetGap() const;  // largest difference of the two radii found between sections

  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 private:
  static std::shared_ptr<const VekSectionTable> MakeTable(VekSectionTable table);
  void GetSection(const VekSurParam& param, VekMathVector& first, VekMathVector& second, double& angle) const;

  double characteristic_;
  int exhausted_[2] = {0, 0};
};

// Fills the angle column of a section row, with derivatives, from its contacts and centre. Returns 0 on success.
PELMORA_EXPORT int ComputeGenericFilletAngleDataAtPoint(double radius, double scale, int option,
                                                        const VekTolerance& tolerance, int iP1, int iP2, int iC,
                                                        int iAngle, double* values, double* d1, double* d2);
