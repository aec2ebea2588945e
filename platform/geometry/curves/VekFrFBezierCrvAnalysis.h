#pragma once

#include <vector>

#include "VekCrvNurbsSpecDiagnostic.h"
#include "VekRawColl.h"

class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekMathFunctionXY;
class VekMathPoint;
class VekMathVector;

// Looks for defects of NURBS curves, Bezier arc by Bezier arc.
//
// An arc of several forms is defective when every form shows the defect; null tangents and cusps count for any form.
class PELMORA_EXPORT VekFrFBezierCrvAnalysis : public VekPooled {
 public:
  VekFrFBezierCrvAnalysis(const VekFrFNurbsMultiForm* curve, VekGeoFactory* factory);
  // The curve lies in the (u, v) plane of these functions and is measured in space.
  VekFrFBezierCrvAnalysis(const VekFrFNurbsMultiForm* curve, VekGeoFactory* factory, const VekMathFunctionXY* x,
                          const VekMathFunctionXY* y, const VekMathFunctionXY* z);

  void SetHightSubd(int depth);                     // how often an arc is halved in the search for cusps
  void SetAnalysisModePerDiag(int type, int mode);  // 0: the first finding of a kind suffices; 1: all of them
  void SetSpecDiag(const VekCrvNurbsSpecDiagnostic& spec);
  int Run();  // 0 = done

  int GetNbDiagnostics() const { return static_cast<int>(diagnostics_.size()); }
  int GetDiagnostic(int i) const;                          // a type of VekCrvNurbsSpecDiagnostic; i from 1
  int GetDegenBorderInfo() const { return degenBorder_; }  // bit 1: all of the first border, 2: of the last, is a point
  const VekRawColldouble& GetILParamInnerCusp() const { return cusps_; }  // pairs (start, end) of global parameters
  const VekRawCollint& GetINumOfDegeneratedArcsOrPatchs() const { return degenerated_; }  // arcs from 0
  // Arcs from 1: negative when the tangent vanishes at the arc's start, positive at its end.
  const VekRawCollint& GetINumOfArcsOrPatchsWithNullTangents() const { return nullTangents_; }

 private:
  // Point and first derivative in space, the derivative for an arc that runs from 0 to 1.
  void Eval(int form, int arc, double x, VekMathPoint& point, VekMathVector& derivative) const;
  double GetThreshold(int type) const;
  void Report(int type);
  void CheckLengths();
  void CheckArcEnds();
  void CheckInnerCusps();
  void CheckSpeedAndCurvature();
  void CheckControlPoints();
  bool IsWanted(int type) const { return spec_.GetSpec(type).severity < 2; }
  const VekFrFNurbsMultiForm* curve_;
  VekGeoFactory* factory_;
  const VekMathFunctionXY *x_ = nullptr, *y_ = nullptr, *z_ = nullptr;
  VekCrvNurbsSpecDiagnostic spec_;
  int modes_[VekCrvNurbsSpecDiagnostic::kTypeCount];
  int depth_ = 8, degenBorder_ = 0;
  std::vector<int> diagnostics_;
  VekRawColldouble cusps_;
  VekRawCollint degenerated_, nullTangents_;
};
