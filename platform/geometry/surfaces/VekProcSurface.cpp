/*
 * Gives a support surface a second appearance, either with its points moved by an affine map or
 * with its parameters replaced by affine functions of new ones. In the first case patches,
 * numbering and continuity are the support's, and its jets are evaluated and then moved in place.
 * In the second the surface has patches of its own, cut when its limits are set: an evaluation
 * maps the parameters to the support, finds the patch there, takes the support's jet and rewrites
 * it in the own parameters. The limits are copies, so they do not follow a support that grows by
 * themselves. Write and Read must keep the same order of fields.
 */
#include "VekProcSurface.h"

#include <algorithm>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathInterval.h"
#include "VekMathNonLinearTransformation.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekReferenceVisitor.h"
#include "VekSurfaceJet.h"

// The limits arrive in the support's parameters and are carried back by the inverse map. With s =
// 2u + 1, a support range of 1 to 5 becomes an own range of 0 to 2.
VekProcSurface::VekProcSurface(VekGeoFactory* holder, VekSurface* support, const VekMathTransformation2D& parameters,
                               const VekSurLimits& onSupport)
    : VekSurface(holder), support_(support), kind_(2) {
  if (!support) VekGeometricObjectsInputError::Raise("A surface is given no support to be seen through");
  parameters.GetCoef(map_);
  VekMathTransformation2D inverse;
  if (onSupport.IsEmpty() || !parameters.Inverse(inverse))
    VekGeometricObjectsInputError::Raise("A surface is given a singular map of its parameters");
  maxLimits_ = onSupport;
  maxLimits_.ApplyTransformation2D(inverse);
  // Needs both the map and the maximal limits, which are therefore set above. The limits are then
  // built once more from their bare numbers, now against the reference whose patches exist.
  SetPatches();
  double u0, v0, u1, v1;
  maxLimits_.GetExtremities(u0, v0, u1, v1);
  maxLimits_.SetExtremities(u0, v0, u1, v1, reference_);
  SetCurrentLimits(maxLimits_);
}

// The support's own reference is shared, not copied, so patch numbers mean the same on both
// surfaces. The current limits start as the support's current ones, which may be narrower than the
// maximal ones.
VekProcSurface::VekProcSurface(VekGeoFactory* holder, VekSurface* support, const VekMathTransformation& affine)
    : VekSurface(holder), support_(support), kind_(1), map_{1, 0, 0, 1, 0, 0}, affine_(affine) {
  if (!support) VekGeometricObjectsInputError::Raise("A surface is given no support to be seen through");
  reference_ = support->GetParamReference();
  maxLimits_ = support->GetMaxLimits();
  SetCurrentLimits(support->GetLimits());
}

// The delegated call runs before the check for null, hence the test within its argument. Ownership
// passes only in the last statement: if anything throws earlier, nonLinear_ is still null and the
// caller keeps the transformation.
VekProcSurface::VekProcSurface(VekGeoFactory* holder, VekSurface* support,
                               VekMathNonLinearTransformation* transformation)
    : VekProcSurface(holder, support,
                     transformation && transformation->GetRightTransformation()
                         ? *transformation->GetRightTransformation()
                         : VekMathTransformation()) {
  if (!transformation) VekGeometricObjectsInputError::Raise("A surface is given no transformation of its points");
  nonLinear_.reset(transformation);
}

// Defined here because the header only declares the non-linear transformation, and deleting it
// through the unique_ptr needs the complete class.
VekProcSurface::~VekProcSurface() = default;

void VekProcSurface::SetPatches() {
  // Parameters that keep or exchange their directions keep the support's patches. Others cut them obliquely: the
  // support is then located at every evaluation.
  const bool keeps = map_[1] == 0 && map_[2] == 0, exchanges = map_[0] == 0 && map_[3] == 0;
  // For an oblique map the own reference is left without axes. Other methods recognise that case
  // by the null axis.
  if (keeps || exchanges) {
    const VekSurPatchAxis* const below[2] = {support_->GetParamReference()->GetAxisU(),
                                             support_->GetParamReference()->GetAxisV()};
    double low[2], high[2];
    maxLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
    for (int k = 0; k < 2; ++k) {
      // The support's direction that the own direction k runs along. The slope cannot be zero
      // here, since the constructor has refused singular maps.
      const int from = keeps ? k : 1 - k;
      const double slope = map_[2 * k + from], shift = map_[4 + from];  // support's `from` by the own direction k
      std::vector<double> ends = {low[k], high[k]};
      std::vector<double> breaks;
      // Inner lines are values of the support's u at which it is less than three times continuous.
      // They become borders of the own patches, so that the inside of a patch stays smooth.
      if (from == 0) breaks.assign(support_->GetInnerLines(3).begin(), support_->GetInnerLines(3).end());
      if (below[from]) breaks.insert(breaks.end(), below[from]->ends.begin(), below[from]->ends.end());
      for (const double end : breaks)
        if (const double value = (end - shift) / slope; value > low[k] && value < high[k]) ends.push_back(value);
      // A negative slope reverses the order of the breaks, and the two limits stand in front, so
      // the ends must be sorted. With s = 2u + 1 and own limits 0 and 2, a support border at 3
      // falls at 1 and the ends are 0, 1, 2.
      std::sort(ends.begin(), ends.end());
      axes_[k] = VekSurPatchAxis(std::move(ends), 1);
    }
    ownReference_.SetAxes(&axes_[0], &axes_[1]);
  }
}

int VekProcSurface::GetTransformation2D(VekMathTransformation2D& transformation) const {
  if (kind_ != 2) return 0;
  transformation.SetCoef(map_);
  return 1;
}

// Kind 2 keeps the range it was given at creation. For kind 1 the former limits are saved before
// they are overwritten, because DefinitionChanged is told what they were.
void VekProcSurface::Update() {
  if (kind_ != 1) return;
  const VekSurLimits former = maxLimits_;
  maxLimits_ = support_->GetMaxLimits();  // the patches are the support's own
  DefinitionChanged(former);
}

// The support's count is part of the sum, so a change made to the support shows here without any
// call on this object.
unsigned VekProcSurface::GetChangeCounter() const {
  return VekSurface::GetChangeCounter() + support_->GetChangeCounter();
}

// For kind 2 the answer is the same for every patch: the least continuity found over all patches
// of the support, at most 3. It may be lower than a single patch deserves, but does not depend on
// i and j.
int VekProcSurface::GetContinuityInPatch(int i, int j) const {
  if (kind_ == 1) return support_->GetContinuityInPatch(i, j);
  // An oblique patch may have borders of the support running through its inside, so the continuity
  // across those counts as well.
  const bool isOblique = reference_->GetAxisU() == nullptr;
  // Lines across which patches of the support bend are borders here, unless the map leads them obliquely.
  int least = isOblique ? std::min(GetContinuityAcrossPatches(), 3) : 3, nU, nV;
  // The support's inner lines have become borders in SetPatches, so 3 is returned without asking
  // the support patch by patch.
  if (!isOblique && !support_->GetInnerLines(3).empty()) return least;
  support_->GetNumberOfPatches(nU, nV);
  // A support of this kind answers alike for all its patches: asking each would take ever longer with every level.
  if (support_->GetType() == kType && static_cast<const VekProcSurface*>(support_.Get())->kind_ == 2) nU = nV = 1;
  // Patch numbers need not start at 1, so the loops begin at the first number of each axis, or at
  // 1 where the support has no axis.
  const VekSurParamReference* const below = support_->GetParamReference();
  const int firstU = below->GetAxisU() ? below->GetAxisU()->first : 1;
  const int firstV = below->GetAxisV() ? below->GetAxisV()->first : 1;
  for (int a = firstU; a < firstU + nU; ++a)
    for (int b = firstV; b < firstV + nV; ++b) least = std::min(least, support_->GetContinuityInPatch(a, b));
  return least;
}

std::span<const double> VekProcSurface::GetInnerLines(int order) const {
  return kind_ == 1 ? support_->GetInnerLines(order) : VekSurface::GetInnerLines(order);
}

// What is an inner line in the support is a border in kind 2. If the support has lines for orders
// 3 and 2 but none for 1, a continuity of 3 drops to 2 and then to 1.
int VekProcSurface::GetContinuityAcrossPatches() const {
  int continuity = support_->GetContinuityAcrossPatches();
  for (int order = 3; order > 0 && kind_ == 2; --order)
    if (!support_->GetInnerLines(order).empty()) continuity = std::min(continuity, order - 1);
  return continuity;
}

void VekProcSurface::FindLines(std::vector<VekSurLine>& lines) const {
  // The caller's list may already hold lines of other surfaces. Only those appended by the support
  // are rewritten.
  const size_t before = lines.size();
  support_->FindLines(lines);
  for (size_t k = before; k < lines.size() && kind_ == 2; ++k) {
    // A line is a s + b t = c, and s and t are replaced by the map. With s = 2u + 1, the line s =
    // 3 turns from (1, 0, 3) into (2, 0, 2), which is u = 1.
    const auto [a, b, c] = lines[k];
    lines[k] = {a * map_[0] + b * map_[1], a * map_[2] + b * map_[3], c - a * map_[4] - b * map_[5]};
  }
}

// The expansion in the own parameters from that in the support's: du' = a du + b dv, dv' = c du + d dv.
template <class T>
void VekProcSurface::Substitute(int order, const T* below, T* jet) const {
  const double a = map_[0], c = map_[1], b = map_[2], d = map_[3];
  // An affine map takes terms of degree n to terms of degree n, so each degree is treated alone.
  // The shift has no part in it, as the expansion is in differences. The arrays limit the order to
  // 5.
  for (int n = 0; n <= order; ++n) {
    T sum[6][3] = {};
    for (int j = 0; j <= n; ++j) {
      // (a du + b dv)^(n - j) (c du + d dv)^j as powers of dv.
      double powers[7] = {1};
      // Multiplies the n linear factors one by one, the coefficients running downwards so that
      // powers[l - 1] is still the old one. For n = 2, j = 1 they go from 1 to (a, b) and then to
      // (ac, ad + bc, bd). No factorials appear because the jet holds Taylor coefficients.
      for (int k = 0; k < n; ++k) {
        const double u = k < n - j ? a : c, v = k < n - j ? b : d;
        for (int l = k + 1; l > 0; --l) powers[l] = u * powers[l] + v * powers[l - 1];
        powers[0] *= u;
      }
      for (int l = 0; l <= n; ++l)
        for (int x = 0; x < 3; ++x) sum[l][x] = sum[l][x] + powers[l] * below[3 * VekJetIndex(n - j, j) + x];
    }
    for (int l = 0; l <= n; ++l) std::copy(sum[l], sum[l] + 3, jet + 3 * VekJetIndex(n - l, l));
  }
}

namespace {
template <class T>
void Move(const VekMathTransformation& affine, int order, T* jet) {
  VekMath3x3Matrix matrix;
  VekMathVector shift;
  affine.GetMatrix(matrix);
  affine.GetVector(shift);
  for (int k = 0; k < VekJetSize(order); ++k) {
    // All three coordinates are copied first, since each result overwrites one that the next still
    // needs.
    const T x[3] = {jet[3 * k], jet[3 * k + 1], jet[3 * k + 2]};
    for (int c = 0; c < 3; ++c)
      jet[3 * k + c] = matrix.GetCoef(c, 0) * x[0] + matrix.GetCoef(c, 1) * x[1] + matrix.GetCoef(c, 2) * x[2];
  }
  // The shift moves only the point, the first entry of the jet; derivatives do not feel it.
  for (int c = 0; c < 3; ++c) jet[c] = jet[c] + shift[c];
}
}  // namespace

// The support's patch under the middle of an own one: at its borders either side is wanted, as recorded. False when own
// patches lie over several ones.
bool VekProcSurface::LocateBelow(int i, int j, int& k, int& l) const {
  const VekSurPatchAxis *const axisU = reference_->GetAxisU(), *const axisV = reference_->GetAxisV();
  if (!axisU || !axisV) return false;
  const auto middle = [](const VekSurPatchAxis& axis, int patch) {
    const size_t rank = size_t(axis.Clamp(patch) - axis.first);
    return 0.5 * (axis.ends[rank] + axis.ends[rank + 1]);
  };
  // The middle lies inside the own patch and thus off the support's borders. With s = 2u + 1 and a
  // support border at 3, the own patch from 0 to 1 is located at s = 2, even when it is evaluated
  // at u = 1, right on the border.
  const double u = middle(*axisU, i), v = middle(*axisV, j);
  support_->GetParamReference()->Locate(map_[0] * u + map_[2] * v + map_[4], map_[1] * u + map_[3] * v + map_[5], k, l);
  return true;
}

void VekProcSurface::EvalJet(int i, int j, double u, double v, int order, double* jet) const {
  if (kind_ == 1) {
    support_->EvalJet(i, j, u, v, order, jet);
    Move(affine_, order, jet);
    return;
  }
  double below[3 * VekJetSize(5)];
  const double s = map_[0] * u + map_[2] * v + map_[4], t = map_[1] * u + map_[3] * v + map_[5];
  int k, l;
  // Without own patches the point itself decides, and i and j are not used.
  if (!LocateBelow(i, j, k, l)) support_->GetParamReference()->Locate(s, t, k, l);
  support_->EvalJet(k, l, s, t, order, below);
  Substitute(order, below, jet);
}

void VekProcSurface::EvalJet(int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                             VekMathInterval* jet) const {
  if (kind_ == 1) {
    support_->EvalJet(i, j, u, v, order, jet);
    Move(affine_, order, jet);
    return;
  }
  const VekMathInterval s = map_[0] * u + map_[2] * v + map_[4], t = map_[1] * u + map_[3] * v + map_[5];
  const VekSurParamReference* const reference = support_->GetParamReference();
  VekMathInterval hull[3 * VekJetSize(5)];
  int k0, l0, k1, l1;
  // An own patch that lies over a single one of the support needs just one evaluation over the
  // whole box.
  if (LocateBelow(i, j, k0, l0)) {
    support_->EvalJet(k0, l0, s, t, order, hull);
    return Substitute(order, hull, jet);
  }
  // Over an oblique map the box in s and t may cover several patches of the support. Each is
  // evaluated on its share of the box, and the hull of the results is substituted once at the end.
  reference->Locate(s.GetMin(), t.GetMin(), k0, l0);
  reference->Locate(s.GetMax(), t.GetMax(), k1, l1);
  for (int k = k0; k <= k1; ++k)
    for (int l = l0; l <= l1; ++l) {
      VekMathInterval part[3 * VekJetSize(5)];
      const VekMathInterval partS(k == k0 ? s.GetMin() : reference->GetLowU(k),
                                  k == k1 ? s.GetMax() : reference->GetLowU(k + 1));
      const VekMathInterval partT(l == l0 ? t.GetMin() : reference->GetLowV(l),
                                  l == l1 ? t.GetMax() : reference->GetLowV(l + 1));
      support_->EvalJet(k, l, partS, partT, order, part);
      // The first part is assigned rather than united, because the value with which the hull was
      // created must not count.
      for (int x = 0; x < 3 * VekJetSize(order); ++x)
        hull[x] = k == k0 && l == l0 ? part[x]
                                     : VekMathInterval(std::min(hull[x].GetMin(), part[x].GetMin()),
                                                       std::max(hull[x].GetMax(), part[x].GetMax()));
    }
  Substitute(order, hull, jet);
}

void VekProcSurface::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(support_); }

namespace {
// A non-linear transformation as a file stores it.
class StoredTransformation : public VekMathNonLinearTransformation {
 public:
  VekMathTransformation right;
  VekMathPlane plane;
  bool hasRight = false, hasPlane = false;
  double length = 0;
  // A null result tells callers that the part was absent when stored, although the member itself
  // exists.
  const VekMathTransformation* GetRightTransformation() const override { return hasRight ? &right : nullptr; }
  const VekMathPlane* GetPlane() const override { return hasPlane ? &plane : nullptr; }
  double GetLength() const override { return length; }
};
}  // namespace

void VekProcSurface::Write(VekGeometryWriter& out) const {
  out.Reference(support_);
  out.Int(kind_);
  if (kind_ == 2) {
    // The linear coefficients are ratios and the shifts are lengths, so they are written as
    // different kinds of number.
    out.Numbers(map_, 4, VekGeometryWriter::kRatio);
    out.Numbers(map_ + 4, 2, VekGeometryWriter::kLength);
    double u0, v0, u1, v1;
    maxLimits_.GetExtremities(u0, v0, u1, v1);
    out.Range(u0, u1);
    out.Range(v0, v1);
    return;
  }
  out.Map(affine_);
  out.Int(nonLinear_ ? 1 : 0);
  if (!nonLinear_) return;
  const VekMathPlane* const plane = nonLinear_->GetPlane();
  // The two flags tell the reader what follows: the affine map has been written in any case, the
  // plane only if its flag is set.
  out.Int(nonLinear_->GetRightTransformation() != nullptr);
  out.Int(plane != nullptr);
  out.Number(nonLinear_->GetLength(), VekGeometryWriter::kLength);
  if (!plane) return;
  out.Point(plane->GetOrigin());
  out.Vector(plane->GetFirstDirection());
  out.Vector(plane->GetSecondDirection());
}

VekGeometry* VekProcSurface::Read(VekGeometryReader& in) {
  VekSurface* const support = in.Reference<VekSurface>();
  if (in.Int(1, 2) == 2) {
    double map[6];
    in.Numbers(map, 6);
    const auto [u0, u1] = in.Range();
    const auto [v0, v1] = in.Range();
    VekMathTransformation2D parameters, inverse;
    parameters.SetCoef(map);
    in.Require(parameters.Inverse(inverse), "map of parameters");
    VekSurLimits onSupport(u0, v0, u1, v1, nullptr);
    // The file holds the range in the own parameters while the constructor expects it on the
    // support, so it is mapped forward here and back again there.
    onSupport.ApplyTransformation2D(parameters);
    VekProcSurface* const surface = in.Make<VekProcSurface>(support, parameters, onSupport);
    surface->maxLimits_.SetExtremities(u0, v0, u1, v1);  // without the rounding of both maps
    // The borders were cut with the rounded limits, so they and the current limits are set again
    // from the exact ones.
    surface->SetPatches();
    surface->SetCurrentLimits(surface->maxLimits_);
    return surface;
  }
  const VekMathTransformation affine = in.Map(in.GetVersion() > 1);
  if (!in.Int(0, 1)) return in.Make<VekProcSurface>(support, affine);
  auto stored = std::make_unique<StoredTransformation>();
  stored->right = affine;
  stored->hasRight = in.Int(0, 1);
  stored->hasPlane = in.Int(0, 1);
  stored->length = in.Number();
  if (stored->hasPlane) {
    const VekMathPoint at = in.Point();
    const VekMathVector first = in.Vector(), second = in.Vector();
    in.Require(stored->plane.Set(at, first, second) == 0, "plane of a transformation");
  }
  VekProcSurface* const surface =
      in.Make<VekProcSurface>(support, static_cast<VekMathNonLinearTransformation*>(stored.get()));
  // Released only after the surface has taken it over; if the construction throws, the unique_ptr
  // still frees it.
  stored.release();
  return surface;
}

static const VekGeometryKind kind(VekProcSurface::kType, "VekProcSurface", &VekProcSurface::Read, 2);
