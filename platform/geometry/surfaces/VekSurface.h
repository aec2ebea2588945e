#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "VekGeometry.h"
#include "VekIsoParameter.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "VekSurfaceTypes.h"

class VekCurve;
class VekFollower;
class VekGeoFactory;
class VekGeometryReader;
class VekGeometryWriter;
class VekKnotVector;
class VekMathBox;
class VekMathFunctionRN;
class VekMathFunctionXY;
class VekMathInterval;
class VekMathOBB;
class VekMathPoint;
class VekMathTransformation;
class VekMathTransformation1D;
class VekMathTransformation2D;
class VekMathVector;
class VekPatchBlock;
class VekSurfaceCache;
class VekTolerance;

// The map between a parameter and the natural variable of a kind (an angle, a height): natural = parameter / unit + b.
struct VekSurNaturalMap {
  double unit = 1, b = 0;
  double ToNatural(double parameter) const { return parameter / unit + b; }
  double ToParameter(double natural) const { return (natural - b) * unit; }
};

// A rectangle of one patch, in global values.
struct VekSurPatchArea {
  int i, j;
  double u0, v0, u1, v1;
};

// The parameters with a u + b v = c.
struct VekSurLine {
  double a, b, c;
};

// A surface S(u, v) of the model: a rectangle of patches with current limits, which callers may set, inside maximal
// limits, which are its definition and grow when it is extended.
//
// Basic kinds carry the shape. Wrapping kinds (offsets, blends, drafts ...) carry a construction history and point to
// one basic surface with the same values at the same (u, v), the same patches and the same parameter reference.
//
// Queries are const and safe from several threads at once; lazy data are published once. No evaluation allocates, and
// no box or limits query after the first. Functions and equations handed out belong to the surface.
//
// Functions of pelmora/factories create the operators that find
// - the place nearest to a point: VekCreateDistanceMin (DistanceFactories.h)
// - the curvature at a place: VekCreateLocalAnalysis (AnalysisFactories.h)
// - where it meets others: VekCreateIntersection (IntersectionFactories.h)
// Areas are computed by VekMassProperties3D (pelmora/mass).
class PELMORA_EXPORT VekSurface : public VekGeometry {
 public:
  ~VekSurface() override;
  static constexpr unsigned kType = VekSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekGeometry::IsATypeOf(type); }

  // --- Parameters and limits
  virtual void GetLimits(VekSurLimits& limits) const;
  VekSurLimits GetLimits() const;
  // The definition; for a wrapping surface the current limits of its basic surface.
  virtual void GetMaxLimits(VekSurLimits& limits) const;
  VekSurLimits GetMaxLimits() const;
  virtual void GetInternalLimits(VekSurLimits& limits) const;  // where the definition is trustworthy
  // Must lie inside the maximal limits, within the parametric epsilon, and are then snapped to them. Otherwise raises
  // VekGeoObInError, and changes nothing. Planes and straight directions accept any range up to the model size.
  virtual void SetLimits(const VekSurLimits& limits);
  void CreateParam(double u, double v, VekSurParam& param) const { param.SetParam(u, v, GetParamReference()); }
  VekSurParam CreateParam(double u, double v) const { return VekSurParam(u, v, GetParamReference()); }
  void CreateParam(double localU, int patchU, double localV, int patchV, VekSurParam& param) const;
  VekSurParam CreateParam(double localU, int patchU, double localV, int patchV) const;
  const VekSurParamReference* GetParamReference() const { return reference_; }
  // A number that no other surface of this process ever has, not even a later one at the same address.
  uint64_t GetStamp() const { return stamp_; }

  // --- Patches
  void GetNumberOfPatches(int& nU, int& nV) const;  // over the maximal limits
  // Clipped by the maximal limits, never by the current ones. A patch that does not exist or has no width gives a
  // non-zero state.
  virtual void GetPatchLimits(int i, int j, VekSurLimits& limits) const;
  VekSurLimits GetPatchLimits(int i, int j) const;
  virtual void GetInternalPatchLimits(int i, int j, VekSurLimits& limits) const;  // the whole knot cell
  virtual const VekKnotVector* GetKnotVectorU() const;                            // null when the kind has none
  virtual const VekKnotVector* GetKnotVectorV() const;
  // Derivatives up to this order are continuous inside a patch; 3 when the patch is smooth inside, -1 where the surface
  // leaps, as offsets do at sharp bends. Enclosures of derivatives hold on each side of such an inner line, but they
  // don't bound an expansion across it.
  virtual int GetContinuityInPatch(int, int) const { return 3; }
  // The values of u inside patches at which a derivative up to an order from 1 to 3 may jump, as surfaces have them
  // that are swept from a curve across the patches of another surface. Increasing.
  virtual std::span<const double> GetInnerLines(int order) const;
  virtual int GetContinuityAcrossPatches() const;  // of derivatives up to this order, known from the knots
  // All lines at which derivatives may jump: the borders between patches, and those inside them.
  virtual void FindLines(std::vector<VekSurLine>& lines) const;

  // --- Evaluation
  // `command` is a mask of VekSurEvalCommand. The parameter's patch is evaluated; outside the limits, the border patch.
  virtual void Eval(const VekSurParam& param, int command, VekSurEvalLocal& result) const;
  void EvalPoint(const VekSurParam& param, VekMathPoint& point) const;
  VekMathPoint EvalPoint(const VekSurParam& param) const;
  void EvalFirstDeriv(const VekSurParam& param, VekMathVector& Su, VekMathVector& Sv) const;
  void EvalSecondDeriv(const VekSurParam& param, VekMathVector& Suu, VekMathVector& Suv, VekMathVector& Svv) const;
  // Su x Sv / |Su x Sv|; where that vanishes (pole, apex, collapsed border), it is the limit towards the middle of the
  // patch within the current limits. Returns 1; where there is no limit, returns 0 and leaves the argument unchanged.
  int EvalNormal(const VekSurParam& param, VekMathVector& unitNormal) const;
  // Evaluates n points of one patch at local values (u0, v0, u1 ...). `out` gets a row for each: what `command`
  // requests of point, Su, Sv, normal (null vector where there is none), Suu, Suv, Svv, Suuu, Suuv, Suvv, Svvv.
  virtual void EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const;

  // --- Equations
  // Functions are made on demand, with or without a lock. Those returned under a lock stay valid
  // until the lock ends, also when the surface is extended meanwhile. Coordinate functions with
  // derivatives to order 3 and true interval images: of global (u, v), and of the local values of one
  // patch.
  virtual void GetEquation(const VekMathFunctionXY*& x, const VekMathFunctionXY*& y, const VekMathFunctionXY*& z) const;
  virtual void GetPatchEquation(int i, int j, const VekMathFunctionXY*& x, const VekMathFunctionXY*& y,
                                const VekMathFunctionXY*& z) const;
  // E(x, y, z) = 0 on the surface; null for kinds without one. A signed length for planes, without unit otherwise.
  virtual const VekMathFunctionRN* GetImplicitEquation() const;

  // --- Boxes
  // They are never smaller than the surface, and larger by at most 1 % of its size. The given box is replaced.
  void GetBoundingBox(VekMathBox& box) const override;  // over the current limits
  virtual void GetBoundingBox(const VekSurLimits& limits, VekMathBox& box) const;
  VekMathBox GetBoundingBox(const VekSurLimits& limits) const;
  virtual void GetPatchBox(int i, int j, VekMathBox& box) const;
  virtual void GetInternalPatchBox(int i, int j, VekMathBox& box) const;
  // Gives a box that may be much too large, for quick rejections: the number of patches hardly affects the time.
  void GetRoughBox(const VekSurLimits& limits, VekMathBox& box) const;
  // All patches as one block, which can be halved: searches pass over whole blocks. The surface keeps it until it
  // changes.
  const VekPatchBlock& GetPatchBlock() const;
  // The range of S * direction over the patches (i0, j0) to (i1, j1), which exist, for n directions at once: quick to
  // find, but sometimes much too wide.
  virtual void GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                              VekMathInterval* extents) const;
  virtual int GetOrientedBox(const VekSurLimits& limits, VekMathOBB& box) const;  // 0 when it cannot be made

  // --- Shape
  virtual VekSurface* GetBasicSurface() const;  // itself for basic kinds; one step suffices
  VekSurface* GetRepresentation() const { return GetBasicSurface(); }
  // Return whether both borders of the current limits coincide within the resolution, and the surface is wider.
  virtual int IsClosedU() const;
  virtual int IsClosedV() const;
  virtual double GetPeriodU() const;  // of the definition, whatever the limits; 0 when it has none
  virtual double GetPeriodV() const;
  // natural = a * parameter + b for the natural variables of the kind; 0 when it has none.
  virtual int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const;
  virtual VekIsoParameter GetStraightIso() const;  // which iso lines are straight
  // Finds a point's parameter. Returns 0 when it is farther away than the resolution or outside the limits (by default
  // the maximal ones), 1 when found, 2 on the seam of a closed surface or at a pole, with exactly the low bound.
  virtual int InvertPoint(const VekMathPoint& point, VekSurParam& param) const;
  virtual int InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const;
  // Returns 1 when `transformation` of this surface and `other` are one set of points over the common domain, and the
  // parameters correspond by the affine `map` from this one to the other.
  virtual int IsConfused(const VekMathTransformation& transformation, const VekSurface* other,
                         VekMathTransformation2D& map) const;
  int IsConfused(const VekMathTransformation& transformation, const VekSurface* other, int option = 0) const;
  int IsConfused(const VekSurface* other, VekMathTransformation& found) const;  // up to a rigid motion, which it finds
  virtual int IsSameKind(const VekSurface* other) const;                        // worth comparing
  // The iso line of `kind` (1: u constant, 2: v constant) through the parameter, across the current limits; its
  // parameter is the running surface parameter. Null when the line shrinks to a point.
  virtual VekCurve* CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const;
  virtual unsigned GetChangeCounter() const;  // grows with every change of shape, of this one or of what it is built on

  // --- For other surfaces built on this one
  // Taylor coefficients of (x, y, z) about global (u, v) on a patch, up to the total order (at most 5). The coefficient
  // of du^i dv^j stands at jet[3 * ((i + j) * (i + j + 1) / 2 + j)].
  virtual void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const = 0;
  // The same over a rectangle: enclosures of all these coefficients.
  virtual void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
                       VekMathInterval* jet) const = 0;
  // Taylor coefficients of the unit normal (order at most 4), regular or by its limit; 0 where there is none.
  int EvalNormalJet(int patchU, int patchV, double u, double v, int order, double* jet) const;
  // The range of S * direction over a part of one patch, for n directions at once: never too narrow, and too wide by at
  // most 1 % of the part's size.
  virtual void ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                              VekMathInterval* extents) const;

  // For readers: sets limits without a check. The geometry below the surface may have been cut back since.
  void RestoreLimits(const VekSurLimits& limits) { limits_ = limits; }

 protected:
  explicit VekSurface(VekGeoFactory* holder);
  static const VekTolerance& ToleranceOf(VekGeoFactory* holder);  // before the object exists; the default one for null
  void SetCurrentLimits(const VekSurLimits& limits) { limits_ = limits; }  // unchecked
  // Called by a kind after its definition was replaced: retires functions and boxes, counts the change, moves the
  // current bounds that stood on the former maximal ones, and tells the surfaces that follow this one. `scaleU`: by
  // which all values of u were multiplied.
  void DefinitionChanged(const VekSurLimits& formerMaxLimits, double scaleU = 1);
  void ScaleLimitsU(double factor);  // the current ones
  static VekSurLimits ScaleU(const VekSurLimits& limits, double factor);
  // Keeps a former part of the definition until no lock can need it any more.
  void Retire(std::shared_ptr<const void> block) const;
  void OnUnlocked() const override;

  // Coordinate 0, 1, 2 on a patch as a function of local values, and of the whole surface by global ones. The defaults
  // evaluate the surface; kinds with simpler functions give those.
  virtual std::unique_ptr<VekMathFunctionXY> CreatePatchFunction(int i, int j, int coordinate) const;
  // `parts` keeps functions that the result borrows.
  using FunctionParts = std::vector<std::unique_ptr<VekMathFunctionXY>>;
  virtual std::unique_ptr<VekMathFunctionXY> CreateWholeFunction(int coordinate, FunctionParts& parts) const;
  virtual std::unique_ptr<VekMathFunctionRN> CreateImplicitEquation() const;  // null when the kind has none
  // Whether the interval jets are exact images already, so that nothing is gained by a centred form.
  virtual bool HasExactImages() const { return false; }

  const VekSurParamReference* reference_ = &ownReference_;
  VekSurParamReference ownReference_;

 private:
  friend class VekFollower;
  friend class VekSurfaceFunctionXY;
  const VekSurfaceCache& GetCache() const;
  int EvalUnitNormal(const VekSurParam& param, const double* Su, const double* Sv, double* normal) const;
  int InvertGeneral(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const;

  struct Retired;
  VekSurLimits limits_;
  mutable std::atomic<VekSurfaceCache*> cache_{nullptr};
  const uint64_t stamp_;
  mutable std::atomic<Retired*> retired_{nullptr};
  mutable std::atomic<VekFollower*> followers_{nullptr};  // the first one
};
