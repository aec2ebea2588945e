#pragma once

#include "VekCurve.h"
#include "VekGeometryUse.h"

class VekProcCurveDef;
template <class T>
struct VekSeries;

// A curve evaluated from a definition on another curve, whose parameter and arcs it has: the profile of an offset
// surface of revolution or extrusion, that is the underlying curve moved by a distance along the normal of that
// surface.
class PELMORA_EXPORT VekProcCurve : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3a00003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekProcCurve"; }
  VekProcCurve(VekGeoFactory* holder, std::unique_ptr<VekProcCurveDef> definition);
  ~VekProcCurve() override;

  VekCurve* GetUnderlyingCurve() const { return underlying_; }
  const VekProcCurveDef* GetDefinition() const { return definition_.get(); }
  int GetArcShift() const { return arcShift_; }  // difference between its arc numbers and the underlying curve's
  // Follows the underlying curve after it was extended by so many arcs at its start.
  void Update(int arcShift, int startArcs);

  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override { underlying_->GetMaxLimits(limits); }
  int GetNumberOfArcs() const override { return underlying_->GetNumberOfArcs(); }
  const VekKnotVector* GetKnotVector() const override { return underlying_->GetKnotVector(); }
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;
  unsigned GetChangeCounter() const override;  // counts the underlying curve's changes, too
  void FindKinks(int arc, int order, double low, double high, std::vector<double>& kinks) const override;
  int GetContinuityInArcs() const override;
  int GetContinuityAcrossArcs() const override;

 protected:
  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;

 private:
  template <class T>
  bool ExpandNormal(int order, const T* derivatives, VekSeries<T>* normal) const;

  std::unique_ptr<VekProcCurveDef> definition_;
  VekGeometryUse<VekCurve> underlying_;
  int arcShift_ = 0;
  double offset_ = 0;
  VekMathVector direction_;  // that the profile runs across; null: the turn about the axis at each point
  VekMathPoint axisOrigin_;
  VekMathVector axis_;
  VekCrvLimits lastMaximal_;  // of the underlying curve, when it was last looked at
};
