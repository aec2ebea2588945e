#pragma once

#include <memory>
#include <vector>

#include "VekCurve.h"
#include "VekGeometryUse.h"
#include "VekMapX.h"

class VekPointOnEdgeCurve;

// Several curves that coincide within a gap and represent one. The first is the reference curve, whose parametrisation
// the edge curve has and as which it evaluates; a mapping ties each other curve to it. The order of the curves never
// changes.
//
// The maximal limits are the part of the reference curve on which every mapping is defined and inside its curve's own
// maximal limits. They grow when members are extended and Refresh is called. Members may be edge curves themselves; the
// queries about members look at direct ones only.
class PELMORA_EXPORT VekEdgeCurve : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3400003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }
  ~VekEdgeCurve() override;

  VekCurve* GetNextCurve(const VekCurve* previous) const;  // the first for null; null after the last
  int GetNumberOfCurves() const { return static_cast<int>(members_.size()); }
  int IsOwning(const VekCurve* curve) const;
  VekCurve* GetRefCurve() const {
    if (members_.empty()) [[unlikely]]
      FailOnRemoved();
    return members_.front().curve;
  }
  // The member on a surface; rank 2 gives the second one of a seam. Null when there is none.
  VekPCurve* GetCurveOn(const VekSurface* surface, int rank = 1) const;
  short GetOrientation(const VekCurve* member) const;  // +1 or -1, relative to the edge curve

  // Carries a parameter between two curves: members, curves of nested members, or the edge curve itself. 0 = success.
  // An end of a mapping goes to the matching end exactly, and a parameter carried forth and back returns.
  int GetEquivalentParam(const VekCrvParam& in, const VekCurve* from, const VekCurve* to, VekCrvParam& out,
                         int exact = 1) const;
  // The mapping from the reference curve to a member, borrowed. For the reference curve the mapping to the second
  // member, or onto itself when it is the only one: never null for a member.
  const VekMapX* GetMapX(const VekCurve* member) const;
  VekMapX* CreateMapX(const VekCurve* from, const VekCurve* to) const;  // new, the caller deletes it; null when none
  void SetMapX(const VekCurve* member, const VekMapX& map);             // stores a copy
  VekMapX* GetModifiableMapX(const VekCurve* member);                   // to be edited in place; then call Refresh
  void Refresh();  // after changes of mappings or curves: limits, caches, gap mark
  // Adds a curve confused with a member. Without pairs the two limits correspond end to end, reversed when that brings
  // the end points together; pairs are (parameter on the member, parameter on the added curve). Returns 0 on success.
  int MergeCurve(VekCurve* known, const VekCrvLimits& onKnown, VekCurve* added, const VekCrvLimits& onAdded,
                 const VekMathSetOfPointsND* pairs, double gap);

  // The declared largest distance between members, never below the measured one; 0 for exact ones.
  double GetMaxGap() const { return maxGap_; }
  double ComputeMaxGap();  // measures and stores it
  void SetMaxGap(double gap) { maxGap_ = gap; }
  double GetGapTolerance() const { return gapTolerance_; }  // what it was built with

  // Returns whether the surfaces of two p-curves meet sharply (1) or smoothly (2), and gives the convexity 1, -1 or 0.
  // Kept for each pair in either order; extending a member does not clear it. 0: not known.
  int GetSharpness(const VekCurve* a, const VekCurve* b, short& sharpness, short& convexity) const;
  void SetSharpness(const VekCurve* a, const VekCurve* b, short sharpness, short convexity);
  void ResetSharpness(const VekCurve* a, const VekCurve* b);
  // Returns 0 when members and mappings agree within the gap, else the number of faults, which are printed.
  int Check(VekOzmOutput* output = nullptr) const;
  // Returns 1 when the points lie where the mappings put them, on every member, within the tolerance.
  int CheckReportAndMapping(const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, double tolerance) const;

  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override;
  int GetNumberOfArcs() const override;
  void GetInternalArcLimits(int arc, VekCrvLimits& limits) const override;
  const VekKnotVector* GetKnotVector() const override;
  void Eval(const VekCrvParam& param, VekCrvEvalCommand command, VekCrvEvalLocal& result) const override;
  using VekCurve::Eval;
  void EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const override;
  void GetEquation(const VekMathFunctionX*& x, const VekMathFunctionX*& y, const VekMathFunctionX*& z) const override;
  void GetArcEquation(int arc, const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                      const VekMathFunctionX*& z) const override;
  using VekCurve::GetBoundingBox;
  void GetBoundingBox(const VekCrvLimits& limits, VekMathBox& box) const override;
  int HasMathCurve() const override;
  VekMathCurve* CreateMathCurve() const override;
  using VekCurve::InvertPoint;
  int InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const override;
  VekCurve* GetBasicCurve(VekCrvLimits& ioLimits) const override;
  VekCurve* GetBasicCurve(VekCrvLimits& ioLimits, int& ioOrientation) const override;
  VekPCurve* GetPCurve(const VekSurface* support = nullptr) const override;
  unsigned GetChangeCounter() const override;  // counts the changes of its curves, too
  void FindKinks(int arc, int order, double low, double high, std::vector<double>& kinks) const override;
  int GetContinuityInArcs() const override;
  int GetContinuityAcrossArcs() const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 protected:
  // The reference curve of the first mapping comes first, then the other curve of every mapping, in order. All mappings
  // start from the same reference curve. A gap of 0 is measured.
  VekEdgeCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap);
  VekEdgeCurve(VekGeoFactory* holder, VekCurve* only);                // one curve
  explicit VekEdgeCurve(VekGeoFactory* holder) : VekCurve(holder) {}  // of a removed one: it has no curves
  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeBox(int arc, double low, double high, VekMathBox& box) const override;
  void ReadMarks(VekGeometryReader& in);  // what Write adds to the mappings
  template <class T>
  static VekGeometry* ReadEdgeCurve(VekGeometryReader& in);

 private:
  struct Member {
    VekGeometryUse<VekCurve> curve;
    std::unique_ptr<VekMapX> map;  // reference curve -> curve; for the reference curve onto itself
  };
  struct Sharpness {
    const VekCurve *a, *b;  // in the order of their tags
    short sharpness, convexity;
  };
  [[noreturn]] static void FailOnRemoved();
  Member* Find(const VekCurve* curve);
  const Member* Find(const VekCurve* curve) const { return const_cast<VekEdgeCurve*>(this)->Find(curve); }
  // Carries a parameter between the reference curve and a member, or a curve of a nested member. 0 = success.
  int ToReference(const VekCrvParam& in, const VekCurve* from, VekCrvParam& out, int exact) const;
  int FromReference(const VekCrvParam& in, const VekCurve* to, VekCrvParam& out, int exact) const;
  VekEdgeCurve* FindNestedOwner(const VekCurve* curve) const;  // the member that has the curve among its own
  std::unique_ptr<VekMapX> CreateMapFromReference(const VekCurve* to) const;
  void AddMember(std::unique_ptr<VekMapX> map);
  VekCrvLimits ComputeMaxLimits() const;
  std::vector<Member> members_;  // the reference curve comes first; empty only once removed
  VekCrvLimits maxLimits_;       // as of the last Refresh; empty with one curve alone, whose own limits then count
  std::vector<Sharpness> sharpness_;
  double maxGap_ = 0, gapTolerance_ = 0;
};
