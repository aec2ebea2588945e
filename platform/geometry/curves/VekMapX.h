#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "VekMathFunctionX.h"

class VekCurve;
class VekGeometryReader;
class VekGeometryWriter;
class VekMathSetOfPointsND;
class VekOzmOutput;
class VekReferenceVisitor;

// Codes of parameter mappings. They lie below those of function kinds, so that one type test serves both.
enum VekMapXType {
  VekMapXSelf = 0,                // a curve on itself, with limits
  VekMapXIdentity = 1,            // same parametrisation
  VekMapXRestrictedIdentity = 2,  // treated as identity
  VekMapXLinear = 3,
  VekMapXComposition = 4,
  VekMapXSetOfPoints = 5,
  VekMapXProjection = 6,
  VekMapXDirectionalProjection = 7
};

// Tells which parameter of one curve belongs to which parameter of another: global parameter on the reference curve ->
// global parameter on the curve.
//
// It is a function of one variable, continued with its end slopes outside its limits. The inverse direction is the
// numerical inverse of the same function, so that a parameter carried forth and back returns. Curves are borrowed; the
// second may be null, when the mapping leads to bare numbers. This class itself maps a curve onto itself.
class PELMORA_EXPORT VekMapX : public VekMathFunctionX {
 public:
  explicit VekMapX(VekCurve* curve);
  VekMapX(VekCurve* curve, const VekCrvLimits& limits);
  ~VekMapX() override;

  virtual int GetMapType() const { return VekMapXSelf; }
  int IsATypeOf(int code) const override;  // exact for the codes above
  VekCurve* GetRefCurve() const { return ref_; }
  VekCurve* GetCurve() const { return curve_; }
  VekCurve* OtherCurve(const VekCurve* curve) const;
  void SetCurves(VekCurve* ref, VekCurve* curve);

  // Where the mapping is defined, on either of its curves; always in increasing order.
  void GetLimits(const VekCurve* on, VekCrvLimits& limits) const;
  void GetLimits(const VekCurve* on, VekCrvParam& low, VekCrvParam& high) const;
  void GetMappingLimits(const VekCurve* on, double& low, double& high) const;  // range of the data behind it
  void SetLimits(const VekCurve* on, const VekCrvLimits& limits);

  // Carries a parameter of the curve `on` to the other one; 0 = success. An end of the limits goes to the matching end
  // exactly.
  int GetEquivalentParam(const VekCurve* on, const VekCrvParam& param, VekCrvParam& out, int exact = 1) const;
  int GetOrientation() const;  // +1, -1; 0 when one side is constant
  double GetMaxGap() const { return gap_; }
  void SetMaxGap(double gap) { gap_ = gap; }
  double ComputeMaxGap();  // measures the largest distance of matching points, and keeps it
  double GetGapTolerance() const { return gapTolerance_; }  // what it was built with

  VekMapX* Duplicate() const override;
  void Invert();  // exchanges the two curves
  int IsInverted() const { return inverted_; }
  // Cuts the mapping to limits on its reference curve. 1 done, 0 nothing to cut, -1 failure: nothing in common.
  int Restrict(const VekCrvLimits& onRef, double tolerance, int flag);
  // Itself, or a new simpler mapping that stays within the gap; the caller deletes that one.
  VekMapX* Simplify();
  // A plain function: reference -> curve when direct, else the inverse. Its variable runs over [refStart, refEnd] and
  // its values over [start, end], end for end; option 1 keeps the mapping's own values. The caller deletes it.
  VekMathFunctionX* CreateFunctionX(int direct, int option, double refStart, double refEnd, double start,
                                    double end) const;
  // First then second; the two share a curve. Copies both. Null when they share none.
  static VekMapX* CreateComposition(const VekMapX* first, const VekMapX* second);
  void Dump(VekOzmOutput& output) const;

  // The function
  const char* IsA() const override { return "VekMapX"; }
  bool IsOption(int options) const override;
  using VekMathFunctionX::Eval;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;
  using VekMathFunctionX::EvalFirstDeriv;
  double EvalFirstDeriv(const double& t) const override;
  using VekMathFunctionX::EvalSecondDeriv;
  double EvalSecondDeriv(const double& t) const override;

  virtual void Write(VekGeometryWriter& out) const;
  static std::unique_ptr<VekMapX> Read(VekGeometryReader& in);  // any kind
  virtual void VisitReferences(VekReferenceVisitor& visitor) const;
  void FollowMembers();  // after a member was extended: the limits grow with the part that both curves have

 protected:
  VekMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve, double gap);
  VekMapX(const VekMapX&) = default;

  // The mapping as defined, before any inversion: value and two derivatives (any pointer may be null).
  virtual void Map(double t, double* w, double* dw, double* d2w) const;
  virtual double MapBack(double w) const;  // its inverse; by default found numerically inside the limits
  virtual void GetDataRange(double& low, double& high) const;

  // The curves as they stand now: Invert exchanges them.
  VekCurve *ref_, *curve_;
  VekCrvLimits onRef_, onCurve_;  // both in increasing order
  double gap_ = 0, gapTolerance_ = 0;
  int inverted_ = 0;
  int reversed_ = 0;  // the low end of one lies at the high end of the other
};
