/*
 * Presents one coordinate of a curve, or of a single arc, as a function by evaluating the curve
 * itself for all three coordinates and picking one. Functions with the same stamp share a small
 * cache per thread, so asking x, y and z in turn at one place costs one evaluation. Interval
 * queries unite the images of the arcs touched and can take whole arcs from a shared tree;
 * Bernstein forms come from an interpolating proxy. Cached data carries the curve's change counter
 * and is not used once that has moved on.
 */
#include "VekCurveCoordinateX.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VekCurve.h"
#include "VekFunctionCells.h"
#include "VekKnotVector.h"
#include "VekMathImageTree.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekTolerance.h"

namespace {
// The last point evaluated: three coordinates for each of the orders 0 to 3, hence twelve numbers.
// A stamp of 0 marks it as empty.
struct LastValue {
  uint64_t stamp = 0;
  unsigned changes = 0;
  int arc = 0, orders = 0;
  double local = 0;
  double rows[12];
};
thread_local LastValue lastValue;

// The same for a stretch of an arc, with orders 0 to 2 only, hence nine bounds on each side.
struct LastImages {
  uint64_t stamp = 0;
  unsigned changes = 0;
  int arc = 0, orders = 0;
  double low = 0, high = 0;
  double lows[9], highs[9];
};
thread_local LastImages lastImages;
}  // namespace

struct VekCurveCoordinateX::Proxy {
  unsigned changes = 0;  // of the curve when it was made
  VekFunctionCells cells;
};

struct VekCurveCoordinateX::ArcImages {
  unsigned changes;  // of the curve when they were made
  int firstArc;
  VekMathImageTree tree;  // places as of the curve's rows
};

// The curve is held by plain pointer and must outlive the function. Functions that are to share
// cached evaluations need the same stamp, which is only right for the same curve.
VekCurveCoordinateX::VekCurveCoordinateX(const VekCurve* curve, int arc, int coordinate, uint64_t stamp,
                                         SharedImages images)
    : VekMathAnalyticFunctionX(0x7F),
      curve_(curve),
      arc_(arc),
      coordinate_(coordinate),
      stamp_(stamp),
      images_(std::move(images)) {}

// The copy keeps the stamp and the shared images, so it profits from the same caches, but it
// starts without a proxy and makes its own on demand.
VekCurveCoordinateX::VekCurveCoordinateX(const VekCurveCoordinateX& other)
    : VekMathAnalyticFunctionX(other),
      curve_(other.curve_),
      arc_(other.arc_),
      coordinate_(other.coordinate_),
      stamp_(other.stamp_),
      images_(other.images_) {}

VekCurveCoordinateX::~VekCurveCoordinateX() = default;

// The first stamp is 1, so no function ever matches an empty cache entry.
uint64_t VekCurveCoordinateX::MakeStamp() {
  static std::atomic<uint64_t> last{0};
  return ++last;
}

VekCurveCoordinateX::SharedImages VekCurveCoordinateX::MakeImages() {
  return std::make_shared<const VekPublished<ArcImages>>();
}

void VekCurveCoordinateX::EvalJet(double t, int order, double* jet) const {
  int arc = arc_;
  double local = t;
  if (arc == kWhole) curve_->GetParamReference()->Locate(t, arc, local);
  // One bit for each order up to the highest: order 2 gives 7, order 3 gives 15. The cache has no
  // room beyond order 3.
  const int orders = (2 << order) - 1;
  const unsigned changes = curve_->GetChangeCounter();
  LastValue& last = lastValue;
  // A cached value with more orders than needed will do: one made for 15 also serves 7.
  if (last.stamp != stamp_ || last.local != local || last.arc != arc || last.changes != changes ||
      (last.orders & orders) != orders) {
    last.stamp = 0;  // an evaluation that throws leaves nothing behind
    curve_->EvalLocal(arc, local, orders, last.rows);
    last.stamp = stamp_, last.local = local, last.arc = arc, last.changes = changes, last.orders = orders;
  }
  // Rows go by order, then coordinate: the second derivative of coordinate 1 is at index 7.
  for (int o = 0; o <= order; ++o) jet[o] = last.rows[3 * o + coordinate_];
}

// Reuses images of exactly the same orders only. More orders may give tighter images, and results must not depend on
// earlier calls.
void VekCurveCoordinateX::EvalImages(int arc, double low, double high, int orders, VekMathInterval* jet) const {
  const unsigned changes = curve_->GetChangeCounter();
  LastImages& last = lastImages;
  if (last.stamp != stamp_ || last.low != low || last.high != high || last.arc != arc || last.changes != changes ||
      last.orders != orders) {
    VekMathInterval images[9];
    last.stamp = 0;
    curve_->EvalInterval(arc, low, high, orders, images);  // may use the memory for curves below this one
    for (int i = 0; i < 9; ++i) last.lows[i] = images[i].GetMin(), last.highs[i] = images[i].GetMax();
    last.stamp = stamp_, last.low = low, last.high = high, last.arc = arc, last.changes = changes, last.orders = orders;
  }
  for (int o = 0; orders >> o; ++o)
    jet[o] = VekMathInterval(last.lows[3 * o + coordinate_], last.highs[3 * o + coordinate_]);
}

// Unites the images of complete arcs into the jet. Returns false with the jet untouched when there
// are no shared images, too few arcs, or images of an earlier shape; the caller then goes arc by
// arc.
bool VekCurveCoordinateX::AddWholeArcs(int first, int last, int order, VekMathInterval* jet) const {
  if (!images_ || curve_->GetNumberOfArcs() < VekMathImageTree::kWorthwhile) return false;
  const unsigned changes = curve_->GetChangeCounter();
  const ArcImages& images = images_->Get([&] {
    const VekKnotVector* const knots = curve_->GetParamReference()->GetKnotVector();
    const int start = knots ? knots->GetFirstArc() : 1;
    return std::make_unique<ArcImages>(
        changes, start, VekMathImageTree(knots ? knots->GetNumberOfArcs() : 1, 9, [&](int i, VekMathInterval* rows) {
          VekMathInterruption::Check();
          const VekCrvLimits span = curve_->GetInternalArcLimits(start + i);
          if (!span.IsEmpty()) curve_->EvalInterval(start + i, 0, span.GetHigh().GetLocalParam(), 7, rows);
        }));
  });
  if (images.changes != changes) return false;
  // The tree counts from 0: when the first arc is 1, arcs 2 to 5 are its entries 1 to 4.
  for (int o = 0; o <= order; ++o)
    images.tree.AddTo(jet[o], 3 * o + coordinate_, first - images.firstArc, last - images.firstArc);
  return true;
}

void VekCurveCoordinateX::EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const {
  const double low = std::min(t.GetMin(), t.GetMax()), high = std::max(t.GetMin(), t.GetMax());
  // Images from the curve reach order 2 at most; higher orders are estimated at the end.
  const int known = std::min(order, 2), orders = (2 << known) - 1;
  if (arc_ != kWhole) {
    EvalImages(arc_, low, high, orders, jet);
  } else {  // the union over all arcs touched
    int first, last;
    double start, end;
    curve_->GetParamReference()->Locate(low, first, start);
    curve_->GetParamReference()->Locate(high, last, end);
    const auto getLength = [&](int arc) {
      const VekCrvLimits span = curve_->GetInternalArcLimits(arc);
      return span.GetHigh().GetLocalParam();
    };
    const double sliver = VekMathImageTree::kSliver;
    // The run of arcs covered completely, give or take a sliver. From the middle of arc 3 to the
    // middle of arc 7 it is 4 to 6; inside a single arc it comes out reversed, and the tree is not
    // asked.
    const int from = std::fabs(start) <= sliver * getLength(first) ? first : first + 1,
              to = std::fabs(end - getLength(last)) <= sliver * getLength(last) ? last : last - 1;
    // An inverted infinite interval is neutral in a union: the first image replaces both bounds.
    std::fill_n(jet, known + 1, VekMathInterval(HUGE_VAL, -HUGE_VAL));
    const bool isKept = from <= to && AddWholeArcs(from, to, known, jet);
    for (int arc = first; arc <= last; ++arc) {
      if (isKept && arc >= from && arc <= to) {
        // The tree has already added this run, so go on behind its last arc.
        arc = to;
        continue;
      }
      VekMathInterval images[3];
      EvalImages(arc, arc == first ? start : 0, arc == last ? end : getLength(arc), orders, images);
      for (int o = 0; o <= known; ++o)
        jet[o] = VekMathInterval(std::min(images[o].GetMin(), jet[o].GetMin()),
                                 std::max(images[o].GetMax(), jet[o].GetMax()));
    }
  }
  // Not offered as an enclosure: the spread of the third derivative at a few places.
  for (int o = 3; o <= order; ++o) {
    double least = HUGE_VAL, most = -HUGE_VAL;
    for (int i = 0; i <= 4; ++i) {
      double point[4];
      // Five evenly spaced samples, ends included. Their spread is widened by a tenth on both
      // sides: samples from 2 to 4 give 1.8 to 4.2.
      EvalJet(low + (high - low) * i / 4, 3, point);
      least = std::min(least, point[3]), most = std::max(most, point[3]);
    }
    jet[o] = VekMathInterval(least - 0.1 * (most - least), most + 0.1 * (most - least));
  }
}

// Serves functions of a single arc only. The counter is read before the interpolation, so a change
// of shape in between leaves the proxy outdated instead of seemingly current.
std::unique_ptr<VekCurveCoordinateX::Proxy> VekCurveCoordinateX::CreateProxy() const {
  auto proxy = std::make_unique<Proxy>();
  proxy->changes = curve_->GetChangeCounter();
  const VekCrvLimits arc = curve_->GetArcLimits(arc_);
  if (arc.IsEmpty()) return proxy;
  double low = arc.GetLow().GetLocalParam(), high = arc.GetHigh().GetLocalParam();
  // Where the definition goes on and on, the part in use.
  const VekCrvLimits used = curve_->GetLimits();
  const double inUse = used.GetHighParam() - used.GetLowParam();
  if (curve_->GetNumberOfArcs() == 1 && high - low > 4 * inUse) {
    // The global parameter at local 0 turns the limits in use into local values. If the arc begins
    // at global 100 with local 0, limits from 110 to 120 become 10 to 20.
    const double start = arc.GetLowParam() - low;
    low = used.GetLowParam() - start, high = used.GetHighParam() - start;
  }
  proxy->cells = VekFunctionCells::Interpolate(*this, low, high, curve_->GetToleranceObject().Scale());
  return proxy;
}

bool VekCurveCoordinateX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  double low = interval.GetMin(), high = interval.GetMax();
  // Written as a negation so that NaN bounds are refused along with empty and reversed intervals.
  if (!(low < high)) return false;
  if (arc_ == kWhole) {  // inside one arc only
    int first, last;
    double start, end;
    curve_->GetParamReference()->Locate(low, first, start);
    curve_->GetParamReference()->Locate(high, last, end);
    // A high end exactly on a knot may be located at the start of the next arc. It is then counted
    // on the first arc: from local 2 with a width of 3, the end becomes 5.
    if (last == first + 1 && end == 0) last = first, end = start + (high - low);
    if (first != last) return false;
    const VekMathFunctionX* f[3];
    curve_->GetArcEquation(first, f[0], f[1], f[2]);
    return f[coordinate_]->GetBernstein(VekMathInterval(start, end), out);
  }
  const Proxy& proxy = proxy_.Get([this] { return CreateProxy(); });
  // An outdated proxy is not renewed here; the answer is then false.
  return proxy.changes == curve_->GetChangeCounter() && proxy.cells.GetBernstein(low, high, out);
}

// The caller owns the copy.
VekMathFunctionX* VekCurveCoordinateX::Duplicate() const { return new VekCurveCoordinateX(*this); }

const VekTolerance& VekCurveCoordinateX::GetTolerance() const { return curve_->GetToleranceObject(); }
