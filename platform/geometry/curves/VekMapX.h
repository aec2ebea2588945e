#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "VekMathFunctionX.h"

class VekCurve;
class VekGeometryReader;
class VekGeometryWriter;
class VekMathSetOfPointsND;
class VekOzmOutput;

// Codes of parameter mappings. They lie below those of function kinds, so that one type test covers both.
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

// Maps parameters of one curve to those of another: global parameter on the reference curve -> global parameter on the
// curve.
//
// It is a function of one variable, continued with its end slopes outside its data. The inverse direction is the
// numerical inverse of the same function, so that a parameter carried forth and back returns. Curves are borrowed; the
// second may be null, when the mapping leads to bare numbers. This class itself maps a curve onto itself.
class PELMORA_EXPORT VekMapX : public VekMathFunctionX {
 public:
  explicit VekMapX(VekCurve* curve);  // as far as the curve goes, until limits are set
  ~VekMapX() override;

  virtual int GetMapType() const { return VekMapXSelf; }
  int IsATypeOf(int code) const override { return code == GetMapType(); }
  VekCurve* GetRefCurve() const { return sides_[0].curve; }
  VekCurve* GetCurve() const { return sides_[1].curve; }
  VekCurve* OtherCurve(const VekCurve* curve) const;  // null when the curve is neither
  void SetCurves(VekCurve* ref, VekCurve* curve);

  // The limits of the mapping on one of its curves, always in increasing order. Setting the limits of one side leaves
  // the other side and the mapping itself as they are.
  void GetLimits(const VekCurve* on, VekCrvLimits& limits) const;
  void GetLimits(const VekCurve* on, VekCrvParam& low, VekCrvParam& high) const;
  void SetLimits(const VekCurve* on, const VekCrvLimits& limits);
  void GetMappingLimits(const VekCurve* on, double& low, double& high) const;  // range of the data behind it

  // Carries a parameter of the curve `on` to the other one; 0 = success. An end of the limits goes to the matching end
  // exactly, and a parameter on a knot stays on its side of it.
  int GetEquivalentParam(const VekCurve* on, const VekCrvParam& param, VekCrvParam& out, int exact = 1) const;
  int GetOrientation() const { return orientation_; }  // +1, -1; 0 when one side is constant
  double GetMaxGap() const { return gap_; }
  void SetMaxGap(double gap) { gap_ = gap; }
  double ComputeMaxGap();  // measures the largest distance of matching points, keeps it
  double GetGapTolerance() const { return gapTolerance_; }  // what it was built with

  VekMapX* Duplicate() const override;
  void Invert();  // exchanges the two curves
  int IsInverted() const { return inverted_; }
  // Cuts the mapping to limits on its reference curve. Returns 1, 0 without a change, -1 without a common part.
  int Restrict(const VekCrvLimits& onRef, double tolerance, int flag);
  // Returns this mapping, or a new simpler one that stays within the gap, which the caller deletes. `measured`, unless
  // null, receives the gap of a new one over its limits.
  VekMapX* Simplify(double* measured = nullptr);
  // Creates a plain function, which the caller deletes: from the reference to the curve when `direct`, else the
  // inverse. Its variable runs over [refStart, refEnd], its values from start to end.
  VekMathFunctionX* CreateFunctionX(int direct, int option, double refStart, double refEnd, double start,
                                    double end) const;
  // Joins two mappings that share a curve: the result leads from the other curve of the first to the other curve of the
  // second. Copies both; null when they share no curve.
  static VekMapX* CreateComposition(const VekMapX* first, const VekMapX* second);
  // Whether the mapping needs no other curves than these two. A composition may lead over others.
  virtual bool IsBetween(const VekCurve* a, const VekCurve* b) const;
  // A table of the same values, which needs no curves but its own two. Over the limits it differs by less than the
  // resolution.
  std::unique_ptr<VekMapX> CreateTable() const;
  void Dump(VekOzmOutput& output) const;

  // The function, as the mapping stands now: inverted or not.
  const char* IsA() const override { return "VekMapX"; }
  bool IsOption(int options) const override { return (options & ~(1 | 2 | 4 | 16)) == 0; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  double Eval(const double& t) const override;
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  VekMathInterval Eval(const VekMathInterval& t) const override;  // exact: mappings are monotone
  double EvalFirstDeriv(const double& t) const override;
  double EvalSecondDeriv(const double& t) const override;
  double EvalInverse(double w) const;

  void Write(VekGeometryWriter& out) const;                     // its curves as references, when there are any
  static std::unique_ptr<VekMapX> Read(VekGeometryReader& in);  // any kind

 protected:
  // Sides in the order (reference curve, curve). Null curves are allowed.
  VekMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve, double gap,
          int orientation);
  VekMapX(const VekMapX&) = default;

  struct Value {
    double w, dw, d2w;
  };
  // The mapping in the sense in which it was made: Invert does not change these. Map gives derivatives up to `order` (0
  // to 2).
  virtual Value Map(double t, int order) const;
  virtual double MapBack(double w) const;  // by default found numerically
  // The same from a start t between two places with images below and above w, in the sense in which images run.
  double MapBackBetween(double w, double a, double b, double t, double sense) const;
  virtual void GetDataRange(double& low, double& high) const;
  virtual void WriteData(VekGeometryWriter& out) const;
  VekCurve* GetMadeRef() const { return sides_[inverted_].curve; }
  VekCurve* GetMadeCurve() const { return sides_[1 - inverted_].curve; }
  const VekCrvLimits& GetMadeLimits(int side) const { return sides_[side ^ inverted_].limits; }

  int orientation_ = 1;
  double gap_ = 0, gapTolerance_ = 0;

 private:
  struct Side {
    VekCurve* curve;
    VekCrvLimits limits;  // empty: as far as the curve goes
  };
  static std::unique_ptr<VekMapX> Read(VekGeometryReader& in, int depth);
  int FindSide(const VekCurve* on) const;  // 0 or 1; -1 for another curve
  VekCrvLimits GetSideLimits(int side) const;
  Side sides_[2];
  int inverted_ = 0;
};
