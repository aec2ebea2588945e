#pragma once

#include <memory>
#include <vector>

#include "VekCrvEvalCommand.h"
#include "VekCrvEvalLocal.h"
#include "VekCrvLimits.h"
#include "VekCrvParamReference.h"
#include "VekCrvSide.h"
#include "VekGeometry.h"
#include "VekPublished.h"

class VekCurveEquations;
class VekCurveFoot;
class VekGeoFactory;
class VekKnotVector;
class VekMathBox;
class VekMathCurve;
class VekMathFunctionX;
class VekMathInterval;
class VekMathOBB;
class VekPCurve;
class VekRetirable;
class VekSurface;

// A curve of a container: a chain of arcs over a parameter that is a length.
//
// Current limits, settable, lie inside maximal limits, which only the definition changes. Evaluation outside either
// always works: the end arcs are continued. All queries are const and may run in several threads at once; functions,
// boxes and limits that are handed out as pointers belong to the curve.
//
// Functions of pelmora/factories create the operators that find
// - its length, and the place at a length: VekCreateCrvLength, VekCreateVekCrvLengths (MassFactories.h)
// - the place nearest to a point: VekCreateDistanceMin (DistanceFactories.h)
// - the curvature at a place: VekCreateLocalAnalysis (AnalysisFactories.h)
// - where it meets others: VekCreateIntersection (IntersectionFactories.h)
class PELMORA_EXPORT VekCurve : public VekGeometry {
 public:
  static constexpr unsigned kType = 0x3000002;
  int IsATypeOf(unsigned type) const override { return type == kType || VekGeometry::IsATypeOf(type); }
  ~VekCurve() override;

  // --- Parameters and limits
  virtual void GetLimits(VekCrvLimits& limits) const;
  VekCrvLimits GetLimits() const;
  virtual void GetMaxLimits(VekCrvLimits& limits) const;
  VekCrvLimits GetMaxLimits() const;
  // Limits beyond the maximal ones by no more than the parametric epsilon are snapped onto them; limits farther out
  // raise VekGeoObInError, and nothing changes.
  virtual void SetLimits(const VekCrvLimits& limits);
  VekCrvParam GetStartLimit() const;
  VekCrvParam GetEndLimit() const;
  // A parameter of this curve from a global value, or from a local value on an arc.
  void CreateParam(double global, VekCrvParam& param) const { param.SetParam(global, GetParamReference()); }
  VekCrvParam CreateParam(double global) const;
  void CreateParam(double local, int arc, VekCrvParam& param) const { param.SetParam(local, arc, GetParamReference()); }
  VekCrvParam CreateParam(double local, int arc) const { return VekCrvParam(local, arc, GetParamReference()); }
  const VekCrvParamReference* GetParamReference() const { return usedReference_; }

  // --- Arcs
  virtual int GetNumberOfArcs() const;  // over the maximal limits
  // The arc clipped by the maximal limits, both parameters on that arc. An arc that shrinks to nothing, or that does
  // not exist, gives empty limits.
  virtual void GetArcLimits(int arc, VekCrvLimits& limits) const;
  virtual void GetInternalArcLimits(int arc, VekCrvLimits& limits) const;  // the whole knot span
  VekCrvLimits GetArcLimits(int arc) const;
  VekCrvLimits GetInternalArcLimits(int arc) const;
  virtual const VekKnotVector* GetKnotVector() const;  // null when the kind has none

  // --- Evaluation
  // The arc recorded in the parameter is evaluated, so derivatives at a knot are one-sided. Derivatives are those of
  // the parameter, not normalised. Nothing is allocated.
  virtual void Eval(const VekCrvParam& param, VekCrvEvalCommand command, VekCrvEvalLocal& result) const;
  void Eval(const VekCrvParam& param, VekCrvEvalCommand command, VekMathPoint* point, VekMathVector* d1 = nullptr,
            VekMathVector* d2 = nullptr, VekMathVector* d3 = nullptr) const;  // null: not wanted
  VekMathPoint EvalPoint(const VekCrvParam& param) const;
  VekMathVector EvalFirstDeriv(const VekCrvParam& param) const;
  // Evaluates n local values of one arc at once. `out` gets n rows, each with three numbers for every requested order.
  virtual void EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const;

  // --- Equations
  // While the curve is locked the functions stay valid even when the definition changes; queries after the change give
  // the new ones. Without a lock they are made on demand and stay valid until the curve changes. They give derivatives
  // to order 3 and true interval images; those of a line are VekMathLinearX, those of polynomial arcs VekMathPolynomX,
  // those of a whole curve of several arcs VekMathPiecewiseX.
  virtual void GetEquation(const VekMathFunctionX*& x, const VekMathFunctionX*& y, const VekMathFunctionX*& z) const;
  // Of the arc's local value.
  virtual void GetArcEquation(int arc, const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                              const VekMathFunctionX*& z) const;

  // --- Boxes: they contain the curve, and exceed it by no more than 1 % of the arc's size
  void GetBoundingBox(VekMathBox& box) const override;  // over the current limits
  virtual void GetBoundingBox(const VekCrvLimits& limits, VekMathBox& box) const;
  VekMathBox GetBoundingBox(const VekCrvLimits& limits) const;
  virtual void GetArcBox(int arc, VekMathBox& box) const;
  virtual int GetOrientedBox(const VekCrvLimits& limits, VekMathOBB& box) const;  // 0 when it cannot be made
  // Calls visit(arc) for the arcs from `first` to `last` whose boxes come within a distance of the point, near ones
  // before far ones as far as their neighbourhood allows. `squareReach` is the square of the distance and is read again
  // after each call: a search that lowers it meets few arcs more than it must, however many the curve has. `visit`
  // returns false to end the walk.
  template <class Visit>
  void VisitArcsNear(const VekMathPoint& point, int first, int last, const double& squareReach,
                     const Visit& visit) const {
    VisitArcs(point, first, last, squareReach, &visit,
              [](const void* it, int arc) -> bool { return (*static_cast<const Visit*>(it))(arc); });
  }
  // The arcs of two curves whose boxes come within a distance of each other, by the first and then the second curve.
  // The cost depends on the number of results, not on the number of arcs.
  struct ArcRun {
    const VekCurve* curve;
    int first, last;  // arcs outside the definition are near to nothing
  };
  struct ArcPair {
    int first, second;
  };
  static std::vector<ArcPair> FindArcsNear(const ArcRun& a, const ArcRun& b, double distance);

  // --- Shape
  // The ends of the current limits coincide within the resolution, and the curve between them is longer than that.
  virtual int IsClosed() const;
  // Creates the line or circle that the curve is, with the same global parameter; null for any other shape. The caller
  // deletes it.
  virtual int HasMathCurve() const;
  virtual VekMathCurve* CreateMathCurve() const;
  // Finds a point's parameter. Returns 0 when it is farther away than the resolution or outside the limits (by default
  // the maximal ones), 1 when found, 2 at the closing point of a closed curve, with the parameter of the low end.
  virtual int InvertPoint(const VekMathPoint& point, VekCrvParam& param) const;
  virtual int InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const;
  // The curve behind wrapping curves. The limits are carried over; the orientation changes its sign when that curve
  // runs backwards. A curve that wraps nothing returns itself.
  virtual VekCurve* GetBasicCurve(VekCrvLimits& ioLimits) const;
  virtual VekCurve* GetBasicCurve(VekCrvLimits& ioLimits, int& ioOrientation) const;
  // Returns the curve itself when it is a p-curve on that surface, for an edge curve its member there, else null.
  // Without a surface, returns the first p-curve found.
  virtual VekPCurve* GetPCurve(const VekSurface* support = nullptr) const;
  // Creates the orthogonal image of the curve in a plane, between two parameters. Returns 0 on success. Otherwise the
  // image is a point, or a line run through twice, or has no exact kind of curve; such curves must be projected.
  virtual int CreatePlaneImage(VekGeoFactory* factory, VekSurface* plane, const VekCrvParam& low,
                               const VekCrvParam& high, VekPCurve*& image, VekCrvParam& imageLow,
                               VekCrvParam& imageHigh) const;

  // --- For geometry built on this curve
  // One value of an arc: three numbers for each order of derivation asked for (bits 1 to 32 for orders 0 to 5), in
  // fixed places. `rows` has room for all orders up to the highest; lower ones may be written, too.
  virtual void EvalLocal(int arc, double local, int orders, double* rows) const = 0;
  // The same over a stretch of the arc: enclosures.
  virtual void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const = 0;
  // Appends the places strictly between two local values where a derivative up to the order may jump inside the arc, in
  // increasing order. Enclosures of the next derivative do not hold across such a place. Arcs in space have none.
  virtual void FindKinks(int arc, int order, double low, double high, std::vector<double>& kinks) const;
  // Derivatives up to these orders are known to be continuous inside arcs, and from arc to arc.
  virtual int GetContinuityInArcs() const { return kSmooth; }
  virtual int GetContinuityAcrossArcs() const;
  static constexpr int kSmooth = 100;  // without end

  // Grows with every change of shape, of this curve or of what it is built on; for caches.
  virtual unsigned GetChangeCounter() const;
  // The current limits before clipping by anything: those that a copy of the curve gets.
  const VekCrvLimits& GetStoredLimits() const { return limits_; }
  // For readers: sets limits without a check. The geometry below the curve may have been shortened since.
  void RestoreLimits(const VekCrvLimits& limits) { limits_ = limits; }

 protected:
  explicit VekCurve(VekGeoFactory* holder);

  // --- What a kind supplies; the public queries use it
  // Box of a stretch of one arc. The default encloses chords by the second derivative.
  virtual void ComputeBox(int arc, double low, double high, VekMathBox& box) const;
  // The default functions evaluate the curve itself, once for all three coordinates.
  virtual std::unique_ptr<VekCurveEquations> CreateEquations() const;
  int GetFirstArc() const;  // 1 without extension at the start

  // --- Changes in place
  // To be called after every change of shape: functions and boxes are made anew on their next use.
  void DefinitionChanged();
  // Keeps replaced data as long as it may be read: until the last lock ends or, without a lock, the next change.
  void Retire(std::unique_ptr<const VekRetirable> data) const;
  void OnUnlocked() const override;

  // Stores limits already known to be inside the maximal ones.
  void StoreLimits(const VekCrvLimits& limits) { limits_ = limits; }

  // Current limits after the definition changed from `before`: ends that stood on the old maximal limits move with
  // them, others stay where they still fit.
  VekCrvLimits FollowDefinition(const VekCrvLimits& current, const VekCrvLimits& before) const;

  // Where a parameter lies. One without reference is a bare number.
  void GetPlace(const VekCrvParam& param, int& arc, double& local) const {
    arc = param.GetArc(), local = param.GetLocalParam();
    if (!param.GetReference()) [[unlikely]]
      GetParamReference()->Locate(param.GetParam(), arc, local);
    else if (isCut_) [[unlikely]]
      LocateAfterCut(param, arc, local);
  }
  // To be called when the definition was cut back. Older parameters may refer to arcs that no longer exist, or be
  // counted from the former start of the first arc. From now on their global values determine the place.
  void SetCut() { isCut_ = true; }

  // Uses the parametrisation of another curve.
  void ShareParamReference(const VekCurve* owner) { usedReference_ = owner->GetParamReference(); }

  VekCrvParamReference reference_;
  VekCrvLimits limits_;  // current limits

 private:
  const VekCurveEquations& GetEquations() const;
  template <class Visit>
  bool VisitSmoothPieces(int arc, double low, double high, const Visit& visit) const;  // calls visit(from, to)
  void FindFeet(const VekMathPoint& point, int arc, double low, double high, double reach, VekCurveFoot& best) const;
  void LocateAfterCut(const VekCrvParam& param, int& arc, double& local) const;
  const VekCrvParamReference* usedReference_ = &reference_;
  bool isCut_ = false;
  VekPublished<VekCurveEquations> equations_;
  struct ArcBoxes;
  const ArcBoxes& GetArcBoxes() const;
  void VisitArcs(const VekMathPoint& point, int first, int last, const double& squareReach, const void* visit,
                 bool (*call)(const void* visit, int arc)) const;
  VekPublished<ArcBoxes> arcBoxes_;
  struct Retired;
  mutable std::atomic<Retired*> retired_{nullptr};
};
