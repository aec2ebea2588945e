/*
 * Adds an offset times a unit normal to the points and derivatives of the underlying curve. The
 * constructor reduces the definition to the offset and either a fixed direction or an axis. An
 * evaluation reads the underlying curve one derivative further where it can, ExpandNormal turns
 * these derivatives into a truncated Taylor series of the normal, and the caller multiplies by
 * factorials to get derivatives again. EvalLocal does this with doubles and EvalInterval with
 * intervals, both through the same template.
 */
#include "VekProcCurve.h"

#include <algorithm>
#include <bit>
#include <type_traits>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekProcOffsetRevolProfileDef.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekReferenceVisitor.h"
#include "VekSeries.h"

VekProcCurve::VekProcCurve(VekGeoFactory* holder, std::unique_ptr<VekProcCurveDef> definition)
    : VekCurve(holder),
      definition_(std::move(definition)),
      underlying_(definition_ ? definition_->GetCurve() : nullptr) {
  // A null definition ends here as well, since it leaves the underlying curve null.
  if (!underlying_) VekGeometricObjectsInputError::Raise("A procedural curve needs its underlying curve");
  if (const auto* revolution = dynamic_cast<const VekProcOffsetRevolProfileDef*>(definition_.get())) {
    VekMathAxis axis;
    revolution->GetAxis(axis);
    revolution->GetVector(direction_);
    offset_ = revolution->GetOffsetRadius();
    axisOrigin_ = axis.GetOrigin();
    axis_ = axis.GetThirdDirection();
  } else if (const auto* extrusion = dynamic_cast<const VekProcOffsetTabProfileDef*>(definition_.get())) {
    VekMathDirection direction;
    extrusion->GetDirection(direction);
    // Not null, which is how ExpandNormal tells an extrusion from a turn about the axis.
    direction_ = direction;
    offset_ = extrusion->GetOffsetRadius();
  } else {
    VekGeometricObjectsInputError::Raise("A procedural curve has a definition of an unknown kind");
  }
  ShareParamReference(underlying_);
  lastMaximal_ = underlying_->GetMaxLimits();
  StoreLimits(underlying_->GetLimits());
}

VekProcCurve::~VekProcCurve() = default;

void VekProcCurve::Update(int arcShift, int) {
  arcShift_ = arcShift;
  // Needs the limits from before the change, so lastMaximal_ is renewed only afterwards.
  const VekCrvLimits limits = FollowDefinition(GetLimits(), lastMaximal_);
  lastMaximal_ = underlying_->GetMaxLimits();
  DefinitionChanged();
  StoreLimits(limits);
}

unsigned VekProcCurve::GetChangeCounter() const {
  return VekCurve::GetChangeCounter() + underlying_->GetChangeCounter();
}

void VekProcCurve::FindKinks(int arc, int order, double low, double high, std::vector<double>& kinks) const {
  underlying_->FindKinks(arc, order + 1, low, high, kinks);  // the normal takes one order
}
// The normal contains the first derivative, so one order of continuity is lost: 2 becomes 1, 0
// becomes -1, and -1 stays. Smooth stays smooth.
static int LoseOrder(int continuity) {
  return continuity >= VekCurve::kSmooth ? continuity : std::max(continuity - 1, -1);
}
int VekProcCurve::GetContinuityInArcs() const { return LoseOrder(underlying_->GetContinuityInArcs()); }
int VekProcCurve::GetContinuityAcrossArcs() const { return LoseOrder(underlying_->GetContinuityAcrossArcs()); }

namespace {
constexpr int kHighest = VekSeries<double>::kHighestOrder;

double SquareNorm(const double& x, const double& y, const double& z) { return x * x + y * y + z * z; }
VekMathInterval SquareNorm(const VekMathInterval& x, const VekMathInterval& y, const VekMathInterval& z) {
  return square(x) + square(y) + square(z);
}
}  // namespace

// The unit normal of the surface that the underlying curve is a profile of: the curve's derivative cross the direction
// of the surface across it. Takes derivatives of one order more; false where there is no normal.
template <class T>
bool VekProcCurve::ExpandNormal(int order, const T* derivatives, VekSeries<T>* normal) const {
  VekSeries<T> speed[3], across[3], cross[3], square;
  double factor = 1;
  // Taylor coefficients of the first derivative: c[k] is derivative k + 1 divided by k!.
  for (int k = 0; k <= order; factor /= ++k)
    for (int i = 0; i < 3; ++i) speed[i].c[k] = factor * derivatives[3 * (k + 1) + i];
  const bool isTurned = direction_.SquareNorm() == 0;
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, l = (i + 2) % 3;
    // For a turn, the axis cross the vector from the axis origin to the point, which vanishes on
    // the axis. A fixed direction has only this constant term.
    across[i].c[0] = isTurned
                         ? axis_[j] * (derivatives[l] - axisOrigin_[l]) - axis_[l] * (derivatives[j] - axisOrigin_[j])
                         : T() + direction_[i];
    // The coefficient k of the curve itself is speed.c[k - 1] / k, and the constant origin drops
    // out.
    for (int k = 1; k <= order && isTurned; ++k)
      across[i].c[k] = (1. / k) * (axis_[j] * speed[l].c[k - 1] - axis_[l] * speed[j].c[k - 1]);
  }
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, l = (i + 2) % 3;
    cross[i].AddProduct(order, speed[j], across[l]);
    cross[i].AddProduct(order, speed[l], across[j], -1);
  }
  for (int i = 0; i < 3; ++i) square.AddProduct(order, cross[i], cross[i]);
  // Replaces the constant term by a sum of true squares. As a product of two independent
  // intervals, [-1, 2] times itself would reach down to -2, and the test for a positive minimum
  // below would fail needlessly.
  square.c[0] = SquareNorm(cross[0].c[0], cross[1].c[0], cross[2].c[0]);
  if constexpr (std::is_same_v<T, double>) {
    const double size = SquareNorm(speed[0].c[0], speed[1].c[0], speed[2].c[0]) *
                        SquareNorm(across[0].c[0], across[1].c[0], across[2].c[0]);
    // The ratio of the two is the squared sine of the angle between speed and across, so the limit
    // is a sine of 1e-12. Written with a negation, the test also rejects NaN and a speed of zero.
    if (!(square.c[0] > 1e-24 * size)) return false;
  } else {
    // The cross product must not vanish anywhere in the stretch, or its inverse length would be
    // unbounded.
    if (!(square.c[0].GetMin() > 0)) return false;
  }
  const VekSeries<T> inverse = square.InverseRoot(order);
  for (int i = 0; i < 3; ++i) normal[i] = VekSeries<T>(), normal[i].AddProduct(order, cross[i], inverse);
  return true;
}

void VekProcCurve::EvalLocal(int arc, double local, int orders, double* rows) const {
  // The highest order asked for; all lower ones are written, too. Bits 0 and 2 (orders = 5) give
  // order 2.
  const int order = std::bit_width(static_cast<unsigned>(orders) & 63) - 1;
  const VekCrvLimits span = underlying_->GetInternalArcLimits(arc);
  const double length = span.IsEmpty() ? 1 : span.GetHighParam() - span.GetLowParam();
  // The fifth derivative would need the sixth one of the underlying curve, which curves don't give: there the normal
  // counts as straight. Evaluating that curve more than once would multiply in chains.
  double derivatives[3 * (kHighest + 2)] = {};
  const auto read = [&](double t) {
    // For order 2 the mask is (2 << 3) - 1 = 15, that is orders 0 to 3. Where the cap applies, the
    // row above it keeps its initial zeros.
    underlying_->EvalLocal(arc, t, (2 << std::min(order + 1, kHighest)) - 1, derivatives);
  };
  VekSeries<double> normal[3];
  read(local);
  if (!ExpandNormal(order, derivatives, normal)) {  // on the axis, or a cusp: the normal close by, towards the middle
    // A step of a millionth of the arc's length, forwards in the first half and backwards in the
    // second, so that it stays within the arc.
    read(local + (local < 0.5 * length ? 1e-6 : -1e-6) * length);
    ExpandNormal(order, derivatives, normal);
    // Only the normal is borrowed from close by; the point and its derivatives must be those at
    // local itself.
    read(local);
  }
  double factorial = 1;
  for (int k = 0; k <= order; factorial *= ++k)
    for (int i = 0; i < 3; ++i) rows[3 * k + i] = derivatives[3 * k + i] + offset_ * factorial * normal[i].c[k];
}

void VekProcCurve::EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const {
  // One order more than asked for tightens the others.
  const int asked = std::bit_width(static_cast<unsigned>(orders) & 63) - 1, order = std::min(asked + 1, kHighest - 1);
  VekMathInterval derivatives[3 * (kHighest + 1)];
  // For order 1 the mask is 7, orders 0 to 2: again one more for the normal.
  underlying_->EvalInterval(arc, low, high, (4 << order) - 1, derivatives);
  VekSeries<VekMathInterval> normal[3];
  const bool isRegular = ExpandNormal(order, derivatives, normal);
  double inMiddle[3 * (kHighest + 1)];
  if (isRegular) EvalLocal(arc, 0.5 * (low + high), (1 << order) - 1, inMiddle);
  const VekMathInterval anything(-VekMathInfinite, VekMathInfinite);
  for (int i = 0; i < 3; ++i) {
    VekSeries<VekMathInterval> over;
    VekSeries<double> middle;
    double factor = 1;
    for (int k = 0; k <= order; factor /= ++k) {
      const VekMathInterval& n = normal[i].c[k];
      // No coordinate of a unit vector leaves -1 to 1. This bounds the position even where no
      // normal was found, while the derivatives are then unbounded.
      const VekMathInterval unit =
          isRegular ? VekMathInterval(std::max(n.GetMin(), -1.), std::min(n.GetMax(), 1.)) : VekMathInterval(-1, 1);
      over.c[k] = factor * derivatives[3 * k + i] + offset_ * (k == 0 ? unit : isRegular ? n : anything);
      middle.c[k] = isRegular && k < order ? factor * inMiddle[3 * k + i] : 0;
    }
    // The order is capped at one above the continuity in arcs, because higher derivatives may jump
    // within the stretch.
    if (isRegular) VekTighten(std::min(order, GetContinuityInArcs() + 1), over, middle, 0.5 * (high - low));
    double factorial = 1;
    for (int k = 0; k <= asked; factorial *= ++k)
      if (orders & 1 << k) images[3 * k + i] = k <= order ? factorial * over.c[k] : anything;
  }
}

void VekProcCurve::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(underlying_); }

// Only the definition is written; on reading, the constructor derives the offset, the directions
// and the underlying curve from it again.
void VekProcCurve::Write(VekGeometryWriter& out) const { definition_->Write(out); }

static VekGeometry* Read(VekGeometryReader& in) {
  std::unique_ptr<VekProcCurveDef> definition(VekProcCurveDef::Read(in));
  return in.Make<VekProcCurve>(std::move(definition));
}
static const VekGeometryKind kind(VekProcCurve::kType, "VekProcCurve", &Read);
