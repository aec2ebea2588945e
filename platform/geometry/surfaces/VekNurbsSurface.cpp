/*
 * Evaluates and edits a tensor-product B-spline surface by keeping its definition inside an
 * immutable patches object and passing most geometric questions on to it. Both constructors and
 * SetDefinition go through Adopt, which checks the data, builds a new patches object and publishes
 * its address in an atomic pointer. Queries load that pointer, so they work on a complete
 * definition, either the former or the new one. Some evaluations fall back on VekSurface when the
 * patches object does not handle the case. The extrapolation record is kept beside the definition
 * and is written and read with it.
 */
#include "VekNurbsSurface.h"

#include <algorithm>

#include "VekBSpline.h"
#include "VekGeoFactory.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathPolynomXY.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsFunctionXY.h"
#include "VekNurbsPatches.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

VekNurbsSurface::VekNurbsSurface(VekGeoFactory* holder, const VekKnotVector& u, const VekKnotVector& v, int isRational,
                                 const VekMathSetOfPoints& points, const double* weights)
    : VekNurbsSurface(holder, VekNurbsBiparData(u, v, isRational, points, weights)) {}

// Adopt has to come first, because GetMaxLimits reads the knots through the pointer that Adopt
// sets.
VekNurbsSurface::VekNurbsSurface(VekGeoFactory* holder, VekNurbsBiparData data) : VekSurface(holder) {
  Adopt(std::move(data));
  SetCurrentLimits(GetMaxLimits());
}

void VekNurbsSurface::Adopt(VekNurbsBiparData data) {
  // Both checks run before any member changes, so data that is refused leaves the surface with its
  // former definition.
  data.Check();
  data.CheckWeights();
  std::shared_ptr<const VekNurbsPatches> fresh = std::make_shared<VekNurbsPatches>(std::move(data));
  // The release store pairs with the acquire load in GetPatches: a thread that sees the new
  // address also sees the finished object behind it.
  patches_.store(fresh.get(), std::memory_order_release);
  // This must precede the swap, after which fresh holds the former patches, or null during
  // construction.
  ownReference_.SetAxes(fresh->GetAxisU(), fresh->GetAxisV());
  owned_.swap(fresh);
  // The former patches go to Retire instead of being dropped here, since a reader may still hold a
  // reference obtained from GetDefinition. During construction there are none, hence the test.
  if (fresh) Retire(std::move(fresh));
}

void VekNurbsSurface::SetDefinition(VekNurbsBiparData data) {
  // Taken before Adopt, after which GetMaxLimits would already answer from the new knots. The
  // extrapolation record is not touched by this method; SetExtrapolationRecord updates it
  // separately.
  const VekSurLimits former = GetMaxLimits();
  Adopt(std::move(data));
  DefinitionChanged(former);
}

// The reference points into the current patches object and does not follow a later SetDefinition.
// Methods that need several values take it once, so that counts, knots and points belong together.
const VekNurbsBiparData& VekNurbsSurface::GetDefinition() const { return GetPatches().GetData(); }

int VekNurbsSurface::IsRational() const { return GetDefinition().IsRational(); }
int VekNurbsSurface::GetDegreeU() const { return GetDefinition().u.GetDegree(); }
int VekNurbsSurface::GetDegreeV() const { return GetDefinition().v.GetDegree(); }
int VekNurbsSurface::GetNumberOfCPsU() const { return GetDefinition().GetCountU(); }
int VekNurbsSurface::GetNumberOfCPsV() const { return GetDefinition().GetCountV(); }

void VekNurbsSurface::GetOneControlPoint(int i, int j, VekMathPoint& point) const {
  const VekNurbsBiparData& data = GetDefinition();
  // Coordinates lie three to a point: with 4 points along v, point (2, 3) has rank 6 and starts at
  // number 18.
  point.SetCoord(&data.points[3 * data.GetRank(i, j)]);
}

double VekNurbsSurface::GetOneWeight(int i, int j) const {
  const VekNurbsBiparData& data = GetDefinition();
  // The rank is computed even when the surface is not rational, so i and j go through GetRank in
  // both cases.
  const size_t rank = data.GetRank(i, j);
  return data.IsRational() ? data.weights[rank] : 1;
}

void VekNurbsSurface::GetMaxLimits(VekSurLimits& limits) const {
  const VekNurbsBiparData& data = GetDefinition();
  // The knots here are distinct values, one more than the arcs: 3 arcs have knots 0 to 3, so the
  // number of arcs is the index of the last.
  limits.SetExtremities(data.u.GetKnots()[0], data.v.GetKnots()[0], data.u.GetKnots()[data.u.GetNumberOfArcs()],
                        data.v.GetKnots()[data.v.GetNumberOfArcs()], GetParamReference());
}

void VekNurbsSurface::GetKeptLimits(VekSurLimits& limits) const {
  const VekNurbsBiparData& data = GetDefinition();
  // A negative offset counts as 0. With 5 arcs, an offset of 1 at the start and 2 at the end, the
  // kept range runs from knot 1 to knot 3.
  const auto low = [](const VekKnotVector& knots) { return knots.GetKnots()[std::max(knots.GetIndexOffset(), 0)]; };
  const auto high = [](const VekKnotVector& knots) {
    return knots.GetKnots()[knots.GetNumberOfArcs() - std::max(knots.GetRightIndexOffset(), 0)];
  };
  limits.SetExtremities(low(data.u), low(data.v), high(data.u), high(data.v), GetParamReference());
}

int VekNurbsSurface::IsExpensive() const {
  const int terms = (GetDegreeU() + 1) * (GetDegreeV() + 1);
  // A rational bicubic patch has 16 terms and is not yet expensive, while rational degrees 4 by 3
  // give 20 and are. Without weights, degrees 7 by 7 give 64 and still pass as cheap.
  return terms > 64 || (IsRational() && terms > 16);
}

void VekNurbsSurface::GetExtrapolationRecord(double c2Span[4], double total[4], int& inU, int& inV) const {
  std::copy(c2Span_, c2Span_ + 4, c2Span);
  std::copy(total_, total_ + 4, total);
  inU = extrapolatedU_, inV = extrapolatedV_;
}

void VekNurbsSurface::SetExtrapolationRecord(const double c2Span[4], const double total[4], int inU, int inV) {
  std::copy(c2Span, c2Span + 4, c2Span_);
  std::copy(total, total + 4, total_);
  extrapolatedU_ = inU, extrapolatedV_ = inV;
}

const VekKnotVector* VekNurbsSurface::GetKnotVectorU() const { return &GetDefinition().u; }
const VekKnotVector* VekNurbsSurface::GetKnotVectorV() const { return &GetDefinition().v; }

int VekNurbsSurface::GetContinuityAcrossPatches() const {
  return GetPatches().StandsStill() ? 0 : VekSurface::GetContinuityAcrossPatches();
}

// A period of 0 stands for a direction that is not periodic.
static double GetPeriod(const VekKnotVector& knots) {
  return knots.IsPeriodic() ? knots.GetKnots()[knots.GetNumberOfArcs()] - knots.GetKnots()[0] : 0;
}
double VekNurbsSurface::GetPeriodU() const { return GetPeriod(GetDefinition().u); }
double VekNurbsSurface::GetPeriodV() const { return GetPeriod(GetDefinition().v); }

VekIsoParameter VekNurbsSurface::GetStraightIso() const {
  // Several arcs of degree 1 are a polygon, not a straight line.
  const VekNurbsBiparData& data = GetDefinition();
  // Degree 1 along u makes the lines of constant v straight, hence VekIsoV. Weights do not matter,
  // as a rational segment is still straight. A single bilinear patch yields both flags.
  const int alongU = data.u.GetDegree() == 1 && data.u.GetNumberOfArcs() == 1 ? VekIsoV : 0;
  const int alongV = data.v.GetDegree() == 1 && data.v.GetNumberOfArcs() == 1 ? VekIsoU : 0;
  return static_cast<VekIsoParameter>(alongU | alongV);
}

void VekNurbsSurface::EvalJet(int i, int j, double u, double v, int order, double* jet) const {
  GetPatches().EvalJet(i, j, u, v, order, jet);
}

void VekNurbsSurface::EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                              VekMathInterval* jet) const {
  GetPatches().EvalJet(i, j, u, v, order, jet);
}

bool VekNurbsSurface::ExpandSquareDistance(const VekSurPatchArea& area, const VekMathPoint& point, double terms[10],
                                           VekMathInterval over[10]) const {
  return GetPatches().ExpandSquareDistance(area, point, terms, over);
}

bool VekNurbsSurface::GetTangentHull(int i0, int j0, int i1, int j1, VekMathInterval tangents[6]) const {
  return GetPatches().GetTangentHull(i0, j0, i1, j1, tangents);
}

void VekNurbsSurface::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                     VekMathInterval* extents) const {
  if (!GetPatches().ComputeExtents(area, n, directions, extents))
    VekSurface::ComputeExtents(area, n, directions, extents);
}

void VekNurbsSurface::GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                                     VekMathInterval* extents) const {
  GetPatches().GetHullExtents(i0, j0, i1, j1, n, directions, extents);
}

void VekNurbsSurface::EvalPatch(int i, int j, const double* localUV, int n, int command, double* out) const {
  // The test is for exact equality, so a command that asks for anything more or less goes to the
  // base class.
  if (command == (VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv))
    GetPatches().EvalFirstDerivs(i, j, localUV, n, out);
  else
    VekSurface::EvalPatch(i, j, localUV, n, command, out);
}

std::unique_ptr<VekMathFunctionXY> VekNurbsSurface::CreatePatchFunction(int i, int j, int coordinate) const {
  constexpr int kTerms = VekNurbsPatches::kMaxPowerDegree + 1;
  double c[kTerms * kTerms], x0, y0;
  if (GetPatches().GetPolynomial(i, j, coordinate, c, x0, y0))
    return std::make_unique<VekMathPolynomXY>(GetDegreeU(), GetDegreeV(), c, x0, y0);
  return VekSurface::CreatePatchFunction(i, j, coordinate);
}

std::unique_ptr<VekMathFunctionXY> VekNurbsSurface::CreateWholeFunction(int coordinate, FunctionParts& parts) const {
  if (GetDefinition().u.GetNumberOfArcs() == 1 && GetDefinition().v.GetNumberOfArcs() == 1)
    return VekSurface::CreateWholeFunction(coordinate, parts);
  // The parts argument stays untouched on this path; only the base class receives it.
  return std::make_unique<VekNurbsFunctionXY>(*this, coordinate);
}

VekCurve* VekNurbsSurface::CreateIsoParametricCurve(int kind, const VekSurParam& param, VekGeoFactory* factory) const {
  if (VekReportIf(!factory)) return nullptr;
  // The control points across the line, weighed by the basis functions of the fixed value.
  const VekNurbsBiparData& data = GetDefinition();
  const bool fixesU = kind == VekIsoU;
  const VekKnotVector &fixed = fixesU ? data.u : data.v, &running = fixesU ? data.v : data.u;
  // Patch numbers need not start at 1, so they are clamped to the arcs of the knot vector; a
  // number outside takes the nearest end arc.
  const int patch = std::clamp(fixesU ? param.GetPatchU() : param.GetPatchV(), fixed.GetFirstArc(), fixed.GetLastArc());
  const std::vector<double> flat = fixed.GetFlatKnots();
  const int degree = fixed.GetDegree();
  int span = -1;
  // Sums multiplicities up to the knot where the patch starts, giving the index of its last copy
  // in the flat knots. For degree 3 and multiplicities 4, 1, 4 the first arc has span 3 and uses
  // points 0 to 3, the second has span 4 and uses points 1 to 4.
  for (int k = fixed.GetFirstArc(); k <= patch; ++k) span += fixed.GetKnotMultiplicity(k - fixed.GetFirstArc() + 1);
  std::vector<double> basis(size_t(degree) + 1);
  VekBSplineBasis(flat.data(), degree, span, fixesU ? param.GetParamU() : param.GetParamV(), 0, basis.data());
  const int count = running.GetNumberOfControlPoints();
  VekMathSetOfPoints points(count);
  std::vector<double> weights(data.IsRational() ? size_t(count) : 0);
  double size = 0;
  for (int k = 0; k < count; ++k) {
    double sum[4] = {};
    for (int s = 0; s <= degree; ++s) {
      const int across = span - degree + s;
      // Indices count from 0 here, unlike those of GetRank, but the layout is the same: points
      // along v are adjacent.
      const size_t rank = fixesU ? size_t(across) * size_t(data.GetCountV()) + size_t(k)
                                 : size_t(k) * size_t(data.GetCountV()) + size_t(across);
      const double f = basis[size_t(s)] * (data.IsRational() ? data.weights[rank] : 1);
      for (int c = 0; c < 3; ++c) sum[c] += f * data.points[3 * rank + size_t(c)];
      sum[3] += f;
    }
    // The sum of weighted basis values becomes the weight of the curve point. Basis values 0.5 and
    // 0.5 with weights 1 and 3 give weight 2 and a point at 0.25 and 0.75 of the two. Without
    // weights the sum is 1 up to rounding, so no division is made.
    const double divisor = data.IsRational() ? sum[3] : 1;
    points[k].SetCoord(sum[0] / divisor, sum[1] / divisor, sum[2] / divisor);
    if (data.IsRational()) weights[size_t(k)] = sum[3];
    size = std::max(size, points[k].SquareDistanceTo(points[0]));
  }
  if (size <= GetToleranceObject().SquareResolution()) return nullptr;  // the line shrinks to a point
  VekNurbsCurve* const curve =
      factory->CreateNurbsCurve(running, data.IsRational(), points, data.IsRational() ? weights.data() : nullptr);
  if (!curve) return nullptr;
  double u0, v0, u1, v1;
  GetLimits().GetExtremities(u0, v0, u1, v1);
  // The curve takes over the knots of the running direction, so its parameter is that of the
  // surface, and the current limits of the surface can trim it directly.
  curve->SetLimits(VekCrvLimits(fixesU ? v0 : u0, fixesU ? v1 : u1, curve->GetParamReference()));
  return curve;
}

// Read takes the values in this same order, so a change here needs the same change there.
void VekNurbsSurface::Write(VekGeometryWriter& out) const {
  GetDefinition().Write(out);
  out.Int(extrapolatedU_);
  out.Int(extrapolatedV_);
  out.Numbers(c2Span_, 4, VekGeometryWriter::kLength);
  out.Numbers(total_, 4, VekGeometryWriter::kLength);
}

VekGeometry* VekNurbsSurface::Read(VekGeometryReader& in) {
  VekNurbsBiparData data = VekNurbsBiparData::Read(in);
  // Separate declarators are initialised from left to right; as arguments of one call the two
  // reads could happen in either order.
  const int inU = in.Int(), inV = in.Int();
  double c2Span[4], total[4];
  in.Numbers(c2Span, 4);
  in.Numbers(total, 4);
  VekNurbsSurface* const surface = in.Make<VekNurbsSurface>(std::move(data));
  surface->SetExtrapolationRecord(c2Span, total, inU, inV);
  return surface;
}

// Constructed during static initialisation, it ties the type number and name to Read.
static const VekGeometryKind kind(VekNurbsSurface::kType, "VekNurbsSurface", &VekNurbsSurface::Read);
