/*
 * Holds the control points, weights and knots of a NURBS surface, evaluates them and edits them in
 * place. Evaluation goes through polynomial patches that are built from the data on first use and
 * then kept, so whatever changes the data must drop them with patches_.Take() afterwards. Cuts and
 * reversals treat the surface as one B-spline along a direction, its rows, which is changed and
 * written back; edits along v mostly exchange the axes, use the code for u and exchange them
 * again. Limits are kept beside the data and restrict the reported range without cutting anything.
 */
#include "VekMathNurbsBipar.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathAnalyticFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathNurbsMultiForm.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsPatches.h"
#include "VekNurbsSurface.h"
#include "VekReportIf.h"
#include "VekSurfaceApproximation.h"
#include "VekSurfaceJet.h"

VekMathNurbsBipar::VekMathNurbsBipar(VekNurbsBiparData data, const VekTolerance& tolerance)
    : data_(new VekNurbsBiparData(std::move(data))), tolerance_(tolerance) {
  data_->Check();
}

VekMathNurbsBipar::VekMathNurbsBipar(const VekMathSetOfPoints& points, int isRational, const VekKnotVector& u,
                                     const VekKnotVector& v, int nU, int nV, const double* weights,
                                     const VekTolerance& tolerance)
    : VekMathNurbsBipar(VekNurbsBiparData(u, v, isRational, points, weights), tolerance) {
  // The counts follow from the knots; nU and nV merely confirm that the caller's point array was
  // laid out for them.
  if (nU != GetNumberOfCPsU() || nV != GetNumberOfCPsV())
    VekGeometricObjectsInputError::Raise("The number of control points does not fit the knots of the surface");
}

VekMathNurbsBipar::VekMathNurbsBipar(VekSoftwareConfiguration*, const VekMathSetOfPoints& points, int isRational,
                                     const VekKnotVector& u, const VekKnotVector& v, int nU, int nV,
                                     const double* weights, const VekTolerance& tolerance)
    : VekMathNurbsBipar(points, isRational, u, v, nU, nV, weights, tolerance) {}

VekMathNurbsBipar::VekMathNurbsBipar(const VekSurface* surface, const VekSurLimits* limits,
                                     const VekTolerance& tolerance)
    : data_(new VekNurbsBiparData), tolerance_(tolerance) {
  if (!surface) VekGeometricObjectsInputError::Raise("NURBS data are asked for without a surface");
  const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(surface->GetBasicSurface());
  double low[2], high[2];
  (limits ? *limits : surface->GetMaxLimits()).GetExtremities(low[0], low[1], high[0], high[1]);
  // Any other surface is approximated to a tenth of the resolution. The result already covers just
  // the requested range, so the cut below is not needed.
  if (!nurbs) {
    *data_ =
        VekApproximateSurface(*surface, VekSurLimits(low[0], low[1], high[0], high[1], surface->GetParamReference()),
                              0.1 * tolerance.Resolution());
    return;
  }
  *data_ = nurbs->GetDefinition();
  if (!limits) return;
  // A NURBS surface is copied exactly, then cut to the limits. ActiveSplit clamps to the
  // definition, so limits that reach further do not extend it.
  const double u[2] = {low[0], high[0]}, v[2] = {low[1], high[1]};
  ActiveSplit(u, v);
}

VekMathNurbsBipar::VekMathNurbsBipar(VekSoftwareConfiguration*, const VekSurface* surface, const VekSurLimits* limits,
                                     const VekTolerance& tolerance)
    : VekMathNurbsBipar(surface, limits, tolerance) {}

// The data are copied in full and the patches are left out; the copy builds its own when it is
// first evaluated.
VekMathNurbsBipar::VekMathNurbsBipar(const VekMathNurbsBipar& other)
    : VekOzmVirtual(other), data_(new VekNurbsBiparData(*other.data_)), tolerance_(other.tolerance_) {
  std::copy(other.limits_, other.limits_ + 2, limits_);
}

VekMathNurbsBipar::VekMathNurbsBipar(VekSoftwareConfiguration*, const VekMathNurbsBipar& other)
    : VekMathNurbsBipar(other) {}

VekMathNurbsBipar::~VekMathNurbsBipar() = default;

void VekMathNurbsBipar::SetData(VekNurbsBiparData data) {
  // Checked before the move, so refused data leave the object as it was. The old limits are
  // dropped because they refer to the old parameters.
  data.Check();
  *data_ = std::move(data);
  limits_[0] = limits_[1] = Limits();
  patches_.Take();
}

const VekKnotVector* VekMathNurbsBipar::GetKnotVectorU() const { return &data_->u; }
const VekKnotVector* VekMathNurbsBipar::GetKnotVectorV() const { return &data_->v; }
int VekMathNurbsBipar::IsRational() const { return data_->IsRational(); }
int VekMathNurbsBipar::GetNumberOfCPsU() const { return data_->GetCountU(); }
int VekMathNurbsBipar::GetNumberOfCPsV() const { return data_->GetCountV(); }

void VekMathNurbsBipar::GetOneControlPoint(int i, int j, VekMathPoint& point) const {
  point.SetCoord(&data_->points[3 * data_->GetRank(i, j)]);
}
void VekMathNurbsBipar::SetOneControlPoint(int i, int j, const VekMathPoint& point) {
  point.GetCoord(&data_->points[3 * data_->GetRank(i, j)]);
  // The patches were computed from the former point and would still give the old shape.
  patches_.Take();
}
double VekMathNurbsBipar::GetOneWeight(int i, int j) const {
  const size_t rank = data_->GetRank(i, j);
  // Without weights each control point counts as weight 1, whereas GetWeights returns null in that
  // case.
  return data_->IsRational() ? data_->weights[rank] : 1;
}
const double* VekMathNurbsBipar::GetWeights() const { return data_->IsRational() ? data_->weights.data() : nullptr; }

int VekMathNurbsBipar::IsLimitedU() const { return limits_[0].isSet; }
int VekMathNurbsBipar::IsLimitedV() const { return limits_[1].isSet; }

namespace {
// The knots here are distinct values, one more than the arcs: 0, 1, 3 form two arcs and the range
// 0 to 3.
void RangeOf(const VekKnotVector& knots, double& low, double& high) {
  low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfArcs()];
}
}  // namespace

void VekMathNurbsBipar::GetLimitsU(double& low, double& high) const {
  RangeOf(data_->u, low, high);
  // Set limits replace the knot range as they stand, without being clamped to it.
  if (limits_[0].isSet) low = limits_[0].low, high = limits_[0].high;
}
void VekMathNurbsBipar::GetLimitsV(double& low, double& high) const {
  RangeOf(data_->v, low, high);
  if (limits_[1].isSet) low = limits_[1].low, high = limits_[1].high;
}
void VekMathNurbsBipar::SetLimitsU(double low, double high) {
  // Bounds may come in either order. The data do not change, so the patches stay valid.
  limits_[0] = {true, std::min(low, high), std::max(low, high)};
}
void VekMathNurbsBipar::SetLimitsV(double low, double high) {
  limits_[1] = {true, std::min(low, high), std::max(low, high)};
}
int VekMathNurbsBipar::GetIndexOffsetU() const { return data_->u.GetIndexOffset(); }
int VekMathNurbsBipar::GetIndexOffsetV() const { return data_->v.GetIndexOffset(); }
void VekMathNurbsBipar::SetIndexOffsetU(int offset) { data_->u.SetIndexOffset(offset), patches_.Take(); }
void VekMathNurbsBipar::SetIndexOffsetV(int offset) { data_->v.SetIndexOffset(offset), patches_.Take(); }

// --- Evaluation
// --------------------------------------------------------------------------------------------------------

const VekNurbsPatches& VekMathNurbsBipar::GetPatches() const {
  // Built on the first call and reused until an edit drops them; do not keep the reference across
  // an edit.
  return *patches_.Get([this] {
    return std::make_unique<std::shared_ptr<const VekNurbsPatches>>(std::make_shared<const VekNurbsPatches>(*data_));
  });
}

void VekMathNurbsBipar::Eval(const double& u, const double& v, int command, VekSurEvalLocal& result) const {
  const VekNurbsPatches& patches = GetPatches();
  // The highest derivative asked for decides the order. It is at least 1, because the normal needs
  // both first derivatives.
  const int order = command & VekSurEvalCommand::EvalThirdDeriv    ? 3
                    : command & VekSurEvalCommand::EvalSecondDeriv ? 2
                                                                   : 1;
  patches.EvalJet(patches.GetAxisU()->Locate(u), patches.GetAxisV()->Locate(v), u, v, order, result.values);
  // The patches give scaled coefficients, which the factors turn into derivatives. Entries 0 to 2,
  // the point and the first derivatives, need no factor.
  for (int k = 3; k < VekJetSize(order); ++k)
    for (int c = 0; c < 3; ++c) result.values[3 * k + c] *= kVekJetFactor[k];
  const VekMathVector Su(result.values + 3), Sv(result.values + 6), normal = Su ^ Sv;
  const double size = normal.Norm();
  // Relative to the squared lengths, so the size of the model does not matter. For derivatives of
  // equal length this asks the sine of their angle to exceed 1e-8; perpendicular ones of lengths 1
  // and 1e-9 give no normal. Two zero derivatives fail as well, which keeps the division below
  // from meeting 0.
  result.hasNormal = size > 1e-8 * std::max(Su.SquareNorm(), Sv.SquareNorm());
  if (result.hasNormal) (normal / size).GetCoord(result.normal);
}

namespace {

// A coordinate of NURBS data that outlives them.
class Coordinate : public VekMathAnalyticFunctionXY {
 public:
  Coordinate(std::shared_ptr<const VekNurbsPatches> patches, int coordinate)
      : patches_(std::move(patches)), coordinate_(coordinate) {}
  const char* IsA() const override { return "VekNurbsCoordinateXY"; }
  void EvalJet(double x, double y, int order, double* jet) const override {
    // Room for the orders up to 3; the interval version below has room for 2.
    double all[3 * VekJetSize(3)];
    patches_->EvalJet(patches_->GetAxisU()->Locate(x), patches_->GetAxisV()->Locate(y), x, y, order, all);
    for (int k = 0; k < VekJetSize(order); ++k) jet[k] = kVekJetFactor[k] * all[3 * k + coordinate_];
  }
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override {
    const VekSurPatchAxis &u = *patches_->GetAxisU(), &v = *patches_->GetAxisV();
    // The box may span several patches. It is divided at their borders, each part is evaluated on
    // its own patch, and the outer parts keep the ends of the box itself.
    const int i0 = u.Locate(x.GetMin()), i1 = u.Locate(x.GetMax()), j0 = v.Locate(y.GetMin()),
              j1 = v.Locate(y.GetMax());
    for (int i = i0; i <= i1; ++i)
      for (int j = j0; j <= j1; ++j) {
        VekMathInterval all[3 * VekJetSize(2)];
        patches_->EvalJet(i, j, {i == i0 ? x.GetMin() : u.GetLow(i), i == i1 ? x.GetMax() : u.GetLow(i + 1)},
                          {j == j0 ? y.GetMin() : v.GetLow(j), j == j1 ? y.GetMax() : v.GetLow(j + 1)}, order, all);
        for (int k = 0; k < VekJetSize(order); ++k) {
          const VekMathInterval image = kVekJetFactor[k] * all[3 * k + coordinate_];
          // The first patch starts the result and the others widen it: images 1 to 2 and 1.5 to 4
          // give 1 to 4.
          jet[k] = i == i0 && j == j0 ? image
                                      : VekMathInterval(std::min(jet[k].GetMin(), image.GetMin()),
                                                        std::max(jet[k].GetMax(), image.GetMax()));
        }
      }
  }
  VekMathFunctionXY* Duplicate() const override { return new Coordinate(*this); }

 private:
  std::shared_ptr<const VekNurbsPatches> patches_;
  int coordinate_;
};

}  // namespace

void VekMathNurbsBipar::GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) const {
  // The three functions share patches made here from the present data, so later edits of this
  // object do not reach them. The caller receives them as plain pointers from new.
  const auto patches = std::make_shared<const VekNurbsPatches>(*data_);
  x = new Coordinate(patches, 0);
  y = new Coordinate(patches, 1);
  z = new Coordinate(patches, 2);
}

// --- Edits
// ---------------------------------------------------------------------------------------------------------------

void VekMathNurbsBipar::SetRows(const VekBSpline& rows, int direction) {
  // The knots that the offsets counted, to be found again among the new ones.
  VekKnotVector& knots = data_->GetKnots(direction);
  // Index offsets lose their meaning when the knots change, so they are remembered as parameter
  // values. With knots 0, 1, 2, 3, 4 and both offsets 1, these are 1 and 3.
  const int left = knots.GetIndexOffset(), right = knots.GetRightIndexOffset(), arcs = knots.GetNumberOfArcs();
  const double low = knots.GetKnots()[std::clamp(left, 0, arcs)],
               high = knots.GetKnots()[std::clamp(arcs - right, 0, arcs)];
  data_->SetRows(rows, direction);
  // Fetched after the rows are replaced, since the knot array is a new one by then.
  const double *const first = knots.GetKnots(), *const last = first + knots.GetNumberOfKnots();
  const auto atMostAll = [&](std::ptrdiff_t count) {
    return std::min(static_cast<int>(count), knots.GetNumberOfArcs());
  };
  // Counts the new knots below the remembered value. Cutting 0 to 4 down to 0.5 to 4 keeps a left
  // offset of 1, cutting it to 2 to 4 makes it 0. If all new knots lie below, the count exceeds
  // the arcs by one and is capped.
  if (left > 0) knots.SetIndexOffset(atMostAll(std::lower_bound(first, last, low) - first));
  if (right > 0) knots.SetRightIndexOffset(atMostAll(last - std::upper_bound(first, last, high)));
  patches_.Take();
}

double VekMathNurbsBipar::GetRemovalTolerance() const {
  // A control point that moves by d in weighted coordinates moves the surface by no more than d (1 + |P|) / w.
  // Coordinates count one by one, hence the root.
  const double distance = tolerance_.Epsg() / std::sqrt(3.0);
  if (!IsRational()) return distance;
  double least = HUGE_VAL, reach = 0;
  for (const double weight : data_->weights) least = std::min(least, weight);
  // The root of 3 times the largest single coordinate bounds the distance of a control point from
  // the origin.
  for (const double x : data_->points) reach = std::max(reach, std::sqrt(3.0) * std::fabs(x));
  // With a least weight of 0.5 and a reach of 9 the distance shrinks to a twentieth. A negative
  // weight would turn it negative, so it becomes 0 and no deviation is allowed.
  return std::max(0.0, distance * least / (1 + reach));
}

void VekMathNurbsBipar::ChangeParametricSpaceU(double factor, double shift) {
  if (factor == 0 || !std::isfinite(factor + shift))
    VekGeometricObjectsInputError::Raise("Knots cannot be multiplied by 0");
  if (factor < 0) {  // the same surface run backwards, then the range goes to where the map leads
    double low, high;
    RangeOf(data_->u, low, high);
    InvertU();
    // After the reversal t sits at low + high - t, and this shift makes up for it. For the range 0
    // to 4, factor -2 and shift 1 become 2 and -7: the old start 0, now at 4, goes to 1, as -2 * 0
    // + 1 asks.
    shift += factor * (low + high), factor = -factor;
  }
  data_->u = VekKnotVector(data_->u, factor, shift, tolerance_);
  // InvertU has already mirrored the limits, so the positive factor is right for them in both
  // cases.
  if (limits_[0].isSet) SetLimitsU(factor * limits_[0].low + shift, factor * limits_[0].high + shift);
  patches_.Take();
}

void VekMathNurbsBipar::ChangeParametricSpaceV(double factor, double shift) {
  // The exchange also swaps knots and limits, so the code for u works on v unchanged, and a second
  // exchange restores the axes.
  ExchangeUV();
  ChangeParametricSpaceU(factor, shift);
  ExchangeUV();
}

void VekMathNurbsBipar::InvertU() {
  VekBSpline rows = data_->GetRows(1);
  rows.Reverse();
  // Read before the rows are replaced. What was counted from the left is now counted from the
  // right, so the two offsets change places.
  const int left = data_->u.GetIndexOffset(), right = data_->u.GetRightIndexOffset();
  data_->SetRows(rows, 1);
  data_->u.SetIndexOffset(right), data_->u.SetRightIndexOffset(left);
  if (limits_[0].isSet) {
    double low, high;
    RangeOf(data_->u, low, high);
    // The range stays and the limits are mirrored in it: 2 to 5 within 0 to 10 become 8 and 5,
    // which SetLimitsU puts in order.
    SetLimitsU(low + high - limits_[0].low, low + high - limits_[0].high);
  }
  patches_.Take();
}

void VekMathNurbsBipar::InvertV() {
  ExchangeUV();
  InvertU();
  ExchangeUV();
}

void VekMathNurbsBipar::ExchangeUV() {
  const size_t nU = size_t(GetNumberOfCPsU()), nV = size_t(GetNumberOfCPsV());
  std::vector<double> points(data_->points.size()), weights(data_->weights.size());
  for (size_t i = 0; i < nU; ++i)
    for (size_t j = 0; j < nV; ++j) {
      // Points are stored with v running fastest, and this transposes them. With nU = 2 and nV =
      // 3, point (1, 0) moves from place 3 to place 1.
      std::copy_n(&data_->points[3 * (i * nV + j)], 3, &points[3 * (j * nU + i)]);
      if (IsRational()) weights[j * nU + i] = data_->weights[i * nV + j];
    }
  data_->points.swap(points);
  data_->weights.swap(weights);
  std::swap(data_->u, data_->v);
  std::swap(limits_[0], limits_[1]);
  patches_.Take();
}

// Ends within the parametric epsilon of a knot are that knot; nothing beyond the definition is invented.
static double SnapToKnot(const VekKnotVector& knots, double value) {
  // The last knot is left out of the search, so the result can be read even when the value lies
  // beyond it. For the knots 0, 1, 4 the epsilon is 4e-9: 1.000000002 becomes 1, 2.5 stays, and 5
  // is clamped to 4.
  const double *const first = knots.GetKnots(), *const last = first + knots.GetNumberOfArcs();
  const double epsilon = 1e-9 * (*last - *first);
  const double* const knot = std::lower_bound(first, last, value - epsilon);
  return std::fabs(*knot - value) <= epsilon ? *knot : std::clamp(value, *first, *last);
}

void VekMathNurbsBipar::ActiveSplit(const double u[2], const double v[2]) {
  for (const int direction : {1, 2}) {
    const double* const range = direction == 1 ? u : v;
    const VekKnotVector& knots = data_->GetKnots(direction);
    double first, last;
    RangeOf(knots, first, last);
    const double from = SnapToKnot(knots, std::min(range[0], range[1])),
                 to = SnapToKnot(knots, std::max(range[0], range[1]));
    // Also reached when both ends snap to the same knot, or when the range lies wholly outside the
    // definition and is clamped to one end.
    if (!(to > from)) VekGeometricObjectsInputError::Raise("A part without width is cut out of a surface");
    // A direction that keeps its full range is not rebuilt, so its knots and points stay exactly
    // as they were.
    if (from > first || to < last) SetRows(data_->GetRows(direction).Extract(from, to), direction);
    limits_[direction - 1] = Limits();
  }
}

// Halves the whole until no part has a cut: to take every piece out of the whole would take far longer.
void VekMathNurbsBipar::Halve(std::unique_ptr<VekMathNurbsBipar> whole, const double* ends, size_t count, int direction,
                              std::vector<std::unique_ptr<VekMathNurbsBipar>>& pieces) {
  // The count + 1 values in ends bound the pieces. Five pieces are divided into two and three, and
  // the lower half is finished first, so the pieces come out in increasing order.
  if (count > 1) {
    const size_t half = count / 2;
    // Both halves are extracted from these rows, so they must be taken before the whole is cut.
    const VekBSpline rows = whole->data_->GetRows(direction);
    auto other = std::make_unique<VekMathNurbsBipar>(*whole);
    whole->SetRows(rows.Extract(ends[0], ends[half]), direction);
    other->SetRows(rows.Extract(ends[half], ends[count]), direction);
    Halve(std::move(whole), ends, half, direction, pieces);
    Halve(std::move(other), ends + half, count - half, direction, pieces);
  } else {
    pieces.push_back(std::move(whole));
  }
}

// Gives n + 1 pieces in a new array; the caller owns both the array and the pieces. Cuts 3 and 7
// of the range 0 to 10 give 0 to 3, 3 to 7 and 7 to 10.
VekMathNurbsBipar** VekMathNurbsBipar::Explode(const double* cuts, int n, int direction) const {
  const VekKnotVector& knots = data_->GetKnots(direction);
  double low, high;
  RangeOf(knots, low, high);
  std::vector<double> ends = {low};
  for (int k = 0; k < n; ++k) ends.push_back(SnapToKnot(knots, cuts[k]));
  ends.push_back(high);
  // After snapping, the cuts must increase strictly and lie inside the range; one on a border
  // would leave a piece without width.
  for (size_t k = 1; k < ends.size(); ++k)
    if (!(ends[k] > ends[k - 1])) VekGeometricObjectsInputError::Raise("The cuts of a surface do not increase");
  auto whole = std::make_unique<VekMathNurbsBipar>(*this);
  // Limits in the cut direction would not fit the pieces. Those across it are copied to each one.
  whole->limits_[direction - 1] = Limits();
  std::vector<std::unique_ptr<VekMathNurbsBipar>> pieces;
  Halve(std::move(whole), ends.data(), ends.size() - 1, direction, pieces);
  VekMathNurbsBipar** const result = new VekMathNurbsBipar*[pieces.size()];
  // Ownership is given up after the array exists, so an error before this point still frees the
  // pieces.
  for (size_t k = 0; k < pieces.size(); ++k) result[k] = pieces[k].release();
  return result;
}

void VekMathNurbsBipar::SetGlobal(const VekMathNurbsMultiForm& forms, int direction) {
  // One curve is needed for each control point across the direction: replacing along u takes as
  // many curves as there are control points in v.
  const int across = direction == 1 ? GetNumberOfCPsV() : GetNumberOfCPsU(), along = forms.GetNumberOfCPs();
  if (forms.GetNumberOfForms() != across || forms.GetDimension() != 3)
    VekGeometricObjectsInputError::Raise("The curves do not fit the surface that they replace");
  VekNurbsBiparData data;
  data.u = direction == 1 ? *forms.GetKnotVector() : data_->u;
  data.v = direction == 1 ? data_->v : *forms.GetKnotVector();
  const int nU = direction == 1 ? along : across, nV = direction == 1 ? across : along;
  for (int i = 1; i <= nU; ++i)
    for (int j = 1; j <= nV; ++j) {
      // The loops fill the points with v running fastest, as they are stored, so the roles of
      // control point and curve swap with the direction. Weights come from the curves alone; the
      // old ones are not kept.
      const int rank = direction == 1 ? i : j, form = direction == 1 ? j : i;
      VekMathPoint point;
      forms.GetOneControlPoint(rank, form, point);
      for (int c = 0; c < 3; ++c) data.points.push_back(point[c]);
      if (forms.IsRational()) data.weights.push_back(forms.GetOneWeight(rank, form));
    }
  // Checks the new data, then clears the limits and the patches.
  SetData(std::move(data));
}

VekNurbsSurface* VekMathNurbsBipar::ConvertToNurbsSurface(VekGeoFactory* factory, VekParameterizationOption) const {
  if (VekReportIf(!factory)) return nullptr;
  VekNurbsSurface* const surface = VekMakeGeometry<VekNurbsSurface>(factory, *data_);
  // The surface gets the whole definition and is then restricted. If one direction has no limits,
  // its full knot range is passed.
  if (limits_[0].isSet || limits_[1].isSet) {
    double u0, u1, v0, v1;
    GetLimitsU(u0, u1);
    GetLimitsV(v0, v1);
    surface->SetLimits(VekSurLimits(u0, v0, u1, v1, surface->GetParamReference()));
  }
  return surface;
}
