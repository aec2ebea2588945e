/*
 * Builds boxes, coordinate functions, a closedness test and point inversion for a curve from
 * EvalLocal, which gives values at one place of an arc, and EvalInterval, which gives bounds over
 * a stretch. The work goes arc by arc in local values, and stretches are split beside kinks.
 * Equations and arc boxes are made on demand and carry the change counter; a getter that meets
 * another count retires the old data and builds anew. Retired data is deleted on unlocking, or
 * without a lock by a later Retire after a further change, so references from the getters must not
 * be kept beyond that.
 */
#include "VekCurve.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekBoxTree.h"
#include "VekCurveCoordinateX.h"
#include "VekCurveEquations.h"
#include "VekCurveSearch.h"
#include "VekFindNearArcs.h"
#include "VekGeoObInError.h"
#include "VekKnotVector.h"
#include "VekLeavesStart.h"
#include "VekMathBernstein.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathOBB.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"

// Node of a linked list that owns replaced equations and boxes while readers may still hold
// references to them.
struct VekCurve::Retired {
  std::unique_ptr<const VekRetirable> data;
  unsigned changes;  // of the curve, when the data was replaced
  Retired* next;
};

// The boxes of all arcs, kept until the curve or what it is built on changes.
struct VekCurve::ArcBoxes : VekRetirable {
  ArcBoxes(unsigned change, int first, const std::vector<VekMathBox>& boxes)
      : changes(change), firstArc(first), tree(boxes) {}
  unsigned changes;
  int firstArc;
  VekBoxTree tree;
};

namespace {
constexpr double kBesideKinks = 1e-12;  // of the stretch
}  // namespace

VekCurve::VekCurve(VekGeoFactory* holder) : VekGeometry(holder) {}

VekCurve::~VekCurve() {
  // Deletes the retired data whatever the lock count, so references taken from GetEquations must
  // not outlive the curve.
  VekCurve::OnUnlocked();
  reference_.SetKnotVector(nullptr);  // parameters that outlive the curve keep their values, and find no knots
}

// --- Parameters and limits

void VekCurve::GetLimits(VekCrvLimits& limits) const { limits = limits_; }

VekCrvLimits VekCurve::GetLimits() const {
  VekCrvLimits limits;
  GetLimits(limits);
  return limits;
}

void VekCurve::GetMaxLimits(VekCrvLimits& limits) const {
  if (const VekKnotVector* knots = GetKnotVector()) {
    double low, high;
    knots->GetInternalExtremities(knots->GetLastArc(), low, high);
    // Both ends are made from an arc and a local value, so the high end lies on the last arc at
    // its full length instead of being located from a global value.
    limits.SetExtremities(CreateParam(0., knots->GetFirstArc()), CreateParam(high, knots->GetLastArc()));
  } else {
    // Without knots the stored limits are also the greatest ones, so a SetLimits that checks
    // against them can narrow the curve but not widen it again.
    limits = limits_;
  }
}

VekCrvLimits VekCurve::GetMaxLimits() const {
  VekCrvLimits limits;
  GetMaxLimits(limits);
  return limits;
}

void VekCurve::SetLimits(const VekCrvLimits& limits) {
  const VekCrvLimits maximal = GetMaxLimits();
  double low = limits.GetLowParam(), high = limits.GetHighParam();
  // Reversed ends are accepted and put in order before the check.
  if (high < low) std::swap(low, high);
  const double epsilon = GetToleranceObject().Epsg();
  // The negation also refuses what is not a number.
  if (limits.IsEmpty() || !(low >= maximal.GetLowParam() - epsilon && high <= maximal.GetHighParam() + epsilon))
    VekOzmThrowFunction(new VekGeoObInError(1000, "GeoObInParameterOutsideLimits_ERR_1000"), __FILE__, __LINE__);
  VekCrvLimits snapped;
  // Values that overshoot by no more than epsilon are pulled back to the end. With maximal limits
  // 0 to 10 and an epsilon of 0.001, a low value of -0.0005 is stored as 0.
  snapped.SetExtremities(std::clamp(low, maximal.GetLowParam(), maximal.GetHighParam()),
                         std::clamp(high, maximal.GetLowParam(), maximal.GetHighParam()), GetParamReference());
  StoreLimits(snapped);
}

// Carries limits over to a changed definition. An end that was exactly at the old extremity moves
// to the new one, another end is only clipped: when 0 to 10 grows to 0 to 15, limits 2 to 10
// become 2 to 15, while 2 to 8 stay.
VekCrvLimits VekCurve::FollowDefinition(const VekCrvLimits& current, const VekCrvLimits& before) const {
  const VekCrvLimits after = GetMaxLimits();
  double low = current.GetLowParam(), high = current.GetHighParam();
  low = low == before.GetLowParam() ? after.GetLowParam() : std::max(low, after.GetLowParam());
  high = high == before.GetHighParam() ? after.GetHighParam() : std::min(high, after.GetHighParam());
  // Nothing is left of the old limits, as when 12 to 14 meets a definition cut to 0 to 10, so the
  // full range is taken.
  if (!(low < high)) return after;
  VekCrvLimits limits;
  limits.SetExtremities(low, high, GetParamReference());
  return limits;
}

VekCrvParam VekCurve::GetStartLimit() const { return GetLimits().GetLow(); }
VekCrvParam VekCurve::GetEndLimit() const { return GetLimits().GetHigh(); }

VekCrvParam VekCurve::CreateParam(double global) const {
  VekCrvParam param;
  CreateParam(global, param);
  return param;
}

// --- Arcs

const VekKnotVector* VekCurve::GetKnotVector() const { return nullptr; }

int VekCurve::GetFirstArc() const {
  const VekKnotVector* knots = GetKnotVector();
  return knots ? knots->GetFirstArc() : 1;
}

int VekCurve::GetNumberOfArcs() const {
  const VekKnotVector* knots = GetKnotVector();
  return knots ? knots->GetNumberOfArcs() : 1;
}

// Leaves the limits empty for an arc of no length and, on a curve without knots, for arc numbers
// other than 1. Callers must test for this before they use the ends.
void VekCurve::GetInternalArcLimits(int arc, VekCrvLimits& limits) const {
  limits.SetEmpty();
  if (const VekKnotVector* knots = GetKnotVector()) {
    double low, high;
    knots->GetInternalExtremities(arc, low, high);
    if (high > low) limits.SetExtremities(CreateParam(low, arc), CreateParam(high, arc));
  } else if (arc == 1) {
    GetMaxLimits(limits);
  }
}

VekCrvLimits VekCurve::GetInternalArcLimits(int arc) const {
  VekCrvLimits limits;
  GetInternalArcLimits(arc, limits);
  return limits;
}

VekCrvLimits VekCurve::GetArcLimits(int arc) const {
  VekCrvLimits limits;
  GetArcLimits(arc, limits);
  return limits;
}

void VekCurve::GetArcLimits(int arc, VekCrvLimits& limits) const {
  GetInternalArcLimits(arc, limits);
  if (limits.IsEmpty()) return;
  const VekCrvLimits maximal = GetMaxLimits();
  // Both ends stay on the arc, whatever arc the maximal limits name at a knot.
  const double start = limits.GetLowParam() - limits.GetLow().GetLocalParam();
  const double low = maximal.GetLowParam(), high = maximal.GetHighParam();
  if (low > limits.GetLowParam()) limits.SetLow(CreateParam(low - start, arc));
  if (high < limits.GetHighParam()) limits.SetHigh(CreateParam(high - start, arc));
  // An arc that lies wholly outside the maximal limits, or only touches them, ends up empty.
  if (limits.GetHigh() <= limits.GetLow()) limits.SetEmpty();
}

// --- Evaluation

void VekCurve::Eval(const VekCrvParam& param, VekCrvEvalCommand command, VekCrvEvalLocal& result) const {
  int arc;
  double local;
  GetPlace(param, arc, local);
  EvalLocal(arc, local, command.Mask(), result.values);
}

// Corrects a place whose arc numbering or first arc has changed since the parameter was made. A
// lost arc is searched again from the global value. On the first arc only the local value is
// recomputed: if that arc now begins at 3, global value 5 gives local value 2. Later arcs keep the
// local value they came with.
void VekCurve::LocateAfterCut(const VekCrvParam& param, int& arc, double& local) const {
  const int first = GetFirstArc(), last = first + GetNumberOfArcs() - 1;
  if (arc < first || arc > last)
    GetParamReference()->Locate(param.GetParam(), arc, local);
  else if (arc == first)
    local = param.GetParam() - GetParamReference()->GetGlobalParam(0., arc);
}

void VekCurve::Eval(const VekCrvParam& param, VekCrvEvalCommand command, VekMathPoint* point, VekMathVector* d1,
                    VekMathVector* d2, VekMathVector* d3) const {
  VekCrvEvalLocal result;
  Eval(param, command, result);
  const int mask = command.Mask();
  // An output is written only if its pointer is given and its bit is in the command; otherwise it
  // keeps its former content. The bits 1, 2, 4 and 8 stand for the point and the three
  // derivatives.
  if (point && mask & 1) result.GetPoint(*point);
  if (d1 && mask & 2) result.GetFirstDeriv(*d1);
  if (d2 && mask & 4) result.GetSecondDeriv(*d2);
  if (d3 && mask & 8) result.GetThirdDeriv(*d3);
}

VekMathPoint VekCurve::EvalPoint(const VekCrvParam& param) const {
  VekMathPoint point;
  Eval(param, VekCrvEvalCommand::EvalPoint, &point);
  return point;
}

VekMathVector VekCurve::EvalFirstDeriv(const VekCrvParam& param) const {
  VekMathVector d1;
  Eval(param, VekCrvEvalCommand::EvalFirstDerivative, nullptr, &d1);
  return d1;
}

// Writes the requested orders one after another for each parameter, without gaps for those left
// out. Point and first derivative at 10 parameters fill 60 doubles, and the caller must provide
// that room.
void VekCurve::EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const {
  double rows[12];
  for (int i = 0; i < n; ++i) {
    EvalLocal(arc, local[i], command.Mask(), rows);
    for (int o = 0; o < 4; ++o)
      if (command.Mask() & 1 << o) out = std::copy(rows + 3 * o, rows + 3 * o + 3, out);
  }
}

// --- Equations

std::unique_ptr<VekCurveEquations> VekCurve::CreateEquations() const {
  // The functions made here point back to this curve and are owned by the result. They share one
  // stamp, and the three functions of the whole curve share one set of images as well.
  const int first = GetFirstArc(), arcs = GetNumberOfArcs();
  auto result = std::make_unique<VekCurveEquations>(3, first, arcs);
  const uint64_t stamp = VekCurveCoordinateX::MakeStamp();
  const bool hasKnots = GetKnotVector() != nullptr;
  const VekCurveCoordinateX::SharedImages images = VekCurveCoordinateX::MakeImages();
  for (int c = 0; c < 3; ++c) {
    for (int arc = first; arc < first + arcs; ++arc)
      result->SetArc(arc, c, result->Own(std::make_unique<VekCurveCoordinateX>(this, arc, c, stamp)));
    // Without knots the only arc is the whole curve, so its functions serve for both and no second
    // ones are made.
    result->SetWhole(c, hasKnots ? result->Own(std::make_unique<VekCurveCoordinateX>(this, VekCurveCoordinateX::kWhole,
                                                                                     c, stamp, images))
                                 : result->GetArc(first)[c]);
  }
  return result;
}

const VekCurveEquations& VekCurve::GetEquations() const {
  // The counter is read before the equations are built, so a change that comes during the building
  // leaves them with an old count and the next call replaces them.
  const unsigned changes = GetChangeCounter();
  const auto make = [&] {
    std::unique_ptr<VekCurveEquations> fresh = CreateEquations();
    fresh->changes = changes;
    return fresh;
  };
  // The old equations are retired and not deleted, because callers may still hold the references
  // that this method returned.
  if (const VekCurveEquations* known = equations_.Peek(); known && known->changes != changes)
    Retire(equations_.Take(known));  // what the curve is built on has changed
  return equations_.Get(make);
}

void VekCurve::GetEquation(const VekMathFunctionX*& x, const VekMathFunctionX*& y, const VekMathFunctionX*& z) const {
  const VekMathFunctionX* const* f = GetEquations().GetWhole();
  x = f[0], y = f[1], z = f[2];
}

void VekCurve::GetArcEquation(int arc, const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                              const VekMathFunctionX*& z) const {
  const VekMathFunctionX* const* f = GetEquations().GetArc(arc);
  x = f[0], y = f[1], z = f[2];
}

// Takes ownership of replaced data and puts off its deletion. While the curve is locked the list
// only grows; without a lock, older entries are removed on the way. Null is accepted and does
// nothing.
void VekCurve::Retire(std::unique_ptr<const VekRetirable> data) const {
  if (!data) return;
  const unsigned changes = GetChangeCounter();
  const auto keep = [this](Retired* entry) {
    entry->next = retired_.load(std::memory_order_relaxed);
    // A failed exchange writes the current head into entry->next, so the loop needs no body to try
    // again with the right successor.
    while (!retired_.compare_exchange_weak(entry->next, entry, std::memory_order_acq_rel)) {
    }
  };
  // Without a lock, only what the last change replaced may still have readers.
  if (GetLockCount() == 0)
    for (Retired* entry = retired_.exchange(nullptr, std::memory_order_acq_rel); entry;) {
      // The step to the next entry comes first, since keep overwrites the link and delete destroys
      // it. With the counter at 7, entries retired at 7 go back on the list and those retired at 6
      // are deleted.
      Retired* const former = std::exchange(entry, entry->next);
      former->changes == changes ? keep(former) : delete former;
    }
  keep(new Retired{std::move(data), changes, nullptr});
}

void VekCurve::OnUnlocked() const {
  if (!retired_.load(std::memory_order_relaxed)) return;
  // One exchange detaches the whole list, so two threads that get here together cannot delete the
  // same entry.
  for (Retired* entry = retired_.exchange(nullptr, std::memory_order_acq_rel); entry;)
    delete std::exchange(entry, entry->next);
}

void VekCurve::DefinitionChanged() {
  // The change is marked before the equations are retired, so that they bear the new count and
  // survive Retire calls until the next change. Kept boxes stay in place here; GetArcBoxes
  // replaces them when it finds their count different.
  MarkChanged();
  Retire(equations_.Take());
}

unsigned VekCurve::GetChangeCounter() const { return VekGeometry::GetChangeCounter(); }

// --- Boxes

void VekCurve::GetBoundingBox(VekMathBox& box) const { GetBoundingBox(GetLimits(), box); }

VekMathBox VekCurve::GetBoundingBox(const VekCrvLimits& limits) const {
  VekMathBox box;
  GetBoundingBox(limits, box);
  return box;
}

void VekCurve::GetBoundingBox(const VekCrvLimits& limits, VekMathBox& box) const {
  box.SetEmpty();
  if (limits.IsEmpty()) return;
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  // Boxes of whole arcs are kept; only parts at the ends are enclosed anew.
  const auto addPart = [&](int arc) {
    // Returns false, adding nothing, when the limits cover the full arc and its kept box will do;
    // otherwise encloses just the covered part and returns true.
    const VekCrvLimits whole = GetArcLimits(arc);
    const double from = whole.GetLow().GetLocalParam(), to = whole.GetHigh().GetLocalParam();
    if (!whole.IsEmpty() && (arc != first || low == from) && (arc != last || high == to)) return false;
    const VekCrvLimits span = GetInternalArcLimits(arc);
    VekMathBox part;
    ComputeBox(arc, arc == first ? low : 0, arc == last ? high : span.GetHigh().GetLocalParam(), part);
    box.AddInside(part);
    return true;
  };
  // Partial arcs are peeled off at both ends. If the limits begin inside arc 1 and finish at the
  // end of arc 5, arc 1 is enclosed anew and arcs 2 to 5 use kept boxes. For a single partial arc,
  // from passes to and the second test is skipped.
  int from = first, to = last;
  if (from <= to && addPart(from)) ++from;
  if (from <= to && addPart(to)) --to;
  constexpr int kFew = 8;
  // Up to eight whole arcs are joined one by one; longer runs are left to the tree.
  if (to - from < kFew) {
    for (int arc = from; arc <= to; ++arc) {
      VekMathBox whole;
      GetArcBox(arc, whole);
      box.AddInside(whole);
    }
    return;
  }
  const ArcBoxes& boxes = GetArcBoxes();
  boxes.tree.AddTo(box, from - boxes.firstArc, to - boxes.firstArc);
}

const VekCurve::ArcBoxes& VekCurve::GetArcBoxes() const {
  const unsigned changes = GetChangeCounter();
  if (const ArcBoxes* known = arcBoxes_.Peek(); known && known->changes != changes) Retire(arcBoxes_.Take(known));
  return arcBoxes_.Get([&] {
    const int first = GetFirstArc();
    std::vector<VekMathBox> boxes(static_cast<size_t>(GetNumberOfArcs()));
    // An arc without length still takes its place in the vector, so index i in the tree stands for
    // arc first + i. The other methods rely on this when they convert between indices and arc
    // numbers.
    for (size_t i = 0; i < boxes.size(); ++i) {
      const int arc = first + static_cast<int>(i);
      const VekCrvLimits limits = GetArcLimits(arc);
      if (!limits.IsEmpty())
        ComputeBox(arc, limits.GetLow().GetLocalParam(), limits.GetHigh().GetLocalParam(), boxes[i]);
    }
    return std::make_unique<ArcBoxes>(changes, first, boxes);
  });
}

void VekCurve::GetArcBox(int arc, VekMathBox& box) const {
  const ArcBoxes& boxes = GetArcBoxes();
  const int i = arc - boxes.firstArc;
  // The arc number may be outside the curve, which gives an empty box instead of a bad index.
  if (i < 0 || i >= boxes.tree.GetSize())
    box.SetEmpty();
  else
    box = boxes.tree[i];
}

std::vector<VekCurve::ArcPair> VekCurve::FindArcsNear(const ArcRun& a, const ArcRun& b, double distance) {
  const auto getRow = [](const ArcRun& run) -> VekArcRow {
    const ArcBoxes& boxes = run.curve->GetArcBoxes();
    const auto getForms = [&run, first = boxes.firstArc](int i, VekMathBernstein forms[3]) {
      const VekCrvLimits limits = run.curve->GetArcLimits(first + i);
      const VekMathInterval whole(limits.GetLow().GetLocalParam(), limits.GetHigh().GetLocalParam());
      const VekMathFunctionX* xyz[3];
      run.curve->GetArcEquation(first + i, xyz[0], xyz[1], xyz[2]);
      // Stops at the first coordinate that has no Bernstein form, so the three forms are complete
      // only when the answer is true.
      return std::all_of(xyz, xyz + 3, [&](const VekMathFunctionX* f) { return f->GetBernstein(whole, *forms++); });
    };
    return {boxes.tree, run.first - boxes.firstArc, run.last - boxes.firstArc, getForms};
  };
  // Pairs come back as tree indices, and adding each curve's first arc turns them into arc
  // numbers. With a first arc of -1, index 2 is arc 1.
  const int starts[] = {a.curve->GetArcBoxes().firstArc, b.curve->GetArcBoxes().firstArc};
  std::vector<ArcPair> found;
  for (const VekBoxTree::Pair& pair : VekFindNearArcs(getRow(a), getRow(b), distance))
    found.push_back({starts[0] + pair.first, starts[1] + pair.second});
  return found;
}

void VekCurve::VisitArcs(const VekMathPoint& point, int first, int last, const double& squareReach, const void* visit,
                         bool (*call)(const void* visit, int arc)) const {
  const ArcBoxes& boxes = GetArcBoxes();
  boxes.tree.VisitNear(point, first - boxes.firstArc, last - boxes.firstArc, squareReach,
                       [&](int i) { return call(visit, boxes.firstArc + i); });
}

// Reports no kinks, so that VisitSmoothPieces visits the stretch in one piece and ComputeBox adds
// no margin.
void VekCurve::FindKinks(int, int, double, double, std::vector<double>&) const {}

int VekCurve::GetContinuityAcrossArcs() const {
  const VekKnotVector* const knots = GetKnotVector();
  return knots ? knots->GetContinuity() : kSmooth;
}

// Pieces end just beside a kink, where the curve is evaluated on their side; a curve that follows normals even leaps
// there.
template <class Visit>
bool VekCurve::VisitSmoothPieces(int arc, double low, double high, const Visit& visit) const {
  std::vector<double> kinks;
  FindKinks(arc, 1, low, high, kinks);
  // On a stretch from 0 to 2 with a kink at 1 this is 2e-12, and the pieces are 0 to 1 - 2e-12 and
  // 1 + 2e-12 to 2. The loop needs the kinks in rising order, because low only moves forward.
  const double aside = kBesideKinks * (high - low);
  for (const double kink : kinks) {
    if (kink - aside > low) visit(low, kink - aside);
    // A kink at the high end must not push low past it; the last visit then gets a stretch of no
    // length.
    low = std::min(kink + aside, high);
  }
  visit(low, high);
  return !kinks.empty();
}

void VekCurve::ComputeBox(int arc, double low, double high, VekMathBox& box) const {
  box.SetEmpty();
  const auto enclose = [&](double from, double to) {
    double lows[3], highs[3];
    VekEncloseArc<3>(
        from, to, [&](double t, int orders, double* rows) { EvalLocal(arc, t, orders, rows); },
        [&](double a, double b, int orders, VekMathInterval* images) { EvalInterval(arc, a, b, orders, images); }, lows,
        highs);
    box.AddInside(VekMathBox(VekMathPoint(lows), VekMathPoint(highs)));
  };
  if (!VisitSmoothPieces(arc, low, high, enclose)) return;
  double ends[6];
  box.GetLimits(ends);
  // Makes room for the slivers beside the kinks that no piece covered, in proportion to the
  // diagonal of the box.
  box.Inflate(10 * kBesideKinks * std::hypot(ends[1] - ends[0], ends[3] - ends[2], ends[5] - ends[4]));
}

namespace {
// How far chords over a stretch of length h may leave the curve, for a second derivative within an interval.
double Sag(const VekMathInterval& secondDeriv, double h) {
  // The bound is h * h / 8 times the greatest size of the second derivative: for h = 2 and an
  // interval from -3 to 1 it is 1.5.
  return 0.125 * h * h * std::max(std::fabs(secondDeriv.GetMin()), std::fabs(secondDeriv.GetMax()));
}
}  // namespace

int VekCurve::GetOrientedBox(const VekCrvLimits& limits, VekMathOBB& box) const {
  if (limits.IsEmpty()) return 0;
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  // The samples only choose the directions of the box. Its extent comes later from bounds over
  // whole pieces, so a bulge between two samples widens the box and is not missed.
  constexpr int kSamples = 16;
  VekMathPoint points[kSamples + 1];
  for (int i = 0; i <= kSamples; ++i) {
    VekCrvParam param;
    param.SetParam(static_cast<double>(i) / kSamples, limits);
    points[i] = EvalPoint(param);
  }
  // Axes: towards the point farthest from the first, then towards the one farthest from that line.
  const auto farthest = [&](const auto& distance) {
    return *std::max_element(points, points + kSamples + 1,
                             [&](const VekMathPoint& a, const VekMathPoint& b) { return distance(a) < distance(b); });
  };
  VekMathVector axes[3];
  axes[0] = farthest([&](const VekMathPoint& p) { return (p - points[0]).SquareNorm(); }) - points[0];
  // Fails when the samples coincide, as no direction can be found; the negated comparison and the
  // finite test also refuse coordinates that are not numbers or are infinite.
  if (!(axes[0].SquareNorm() > 0) || !std::isfinite(axes[0].SquareNorm())) return 0;
  axes[0].Normalize();
  const auto beside = [&](const VekMathPoint& p) {
    const VekMathVector d = p - points[0];
    return d - (d * axes[0]) * axes[0];
  };
  axes[1] = beside(farthest([&](const VekMathPoint& p) { return beside(p).SquareNorm(); }));
  // On a straight curve nothing lies beside the axis, so a coordinate axis is used. A unit vector
  // whose x is at least 0.6 has a y of at most 0.8, so the one chosen is not parallel to it. The
  // tiny constant keeps the threshold above zero when the ends meet.
  if (axes[1].SquareNorm() <= 1e-20 * (points[kSamples] - points[0]).SquareNorm() + 1e-300)
    axes[1] = std::fabs(axes[0].GetX()) < 0.6 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0);
  for (int step = 0; step < 2; ++step) {  // a short vector is square to the axis only after the second step
    axes[1] = axes[1] - (axes[1] * axes[0]) * axes[0];
    axes[1].Normalize();
  }
  axes[2] = axes[0] ^ axes[1];

  double lows[3] = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, highs[3] = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
  for (int arc = first; arc <= last; ++arc) {
    // Stays empty for the last arc, where the high limit is used instead of the end of the arc.
    VekCrvLimits span;
    if (arc != last) GetInternalArcLimits(arc, span);
    // Shares about 64 pieces among the arcs: one arc gets 32, four arcs get 16 each, and twenty
    // arcs still get 4 each. More pieces give shorter chords and a tighter box.
    const int pieces = std::clamp(64 / (last - first + 1), 4, 32);
    const auto enclose = [&](double start, double end) {
      for (int i = 0; i < pieces; ++i) {
        const double a = start + (end - start) * i / pieces,
                     b = i + 1 == pieces ? end : start + (end - start) * (i + 1) / pieces;
        double p[3], q[3];
        EvalLocal(arc, a, VekEvalValue, p);
        EvalLocal(arc, b, VekEvalValue, q);
        VekMathInterval images[9];
        EvalInterval(arc, a, b, VekEvalSecond, images);
        const VekMathVector toP = VekMathPoint(p[0], p[1], p[2]) - points[0];
        const VekMathVector toQ = VekMathPoint(q[0], q[1], q[2]) - points[0];
        for (int k = 0; k < 3; ++k) {
          // Projects the second derivative onto the axis as an interval. The piece then stays
          // within the sag of its chord along that axis, so the two end values widened by the sag
          // enclose it.
          const VekMathInterval bend =
              axes[k].GetX() * images[6] + axes[k].GetY() * images[7] + axes[k].GetZ() * images[8];
          const double x = toP * axes[k], y = toQ * axes[k],
                       sag = Sag(bend, b - a) + 1e-15 * (std::fabs(x) + std::fabs(y));
          lows[k] = std::min(lows[k], std::min(x, y) - sag), highs[k] = std::max(highs[k], std::max(x, y) + sag);
        }
      }
    };
    VisitSmoothPieces(arc, arc == first ? low : 0, arc == last ? high : span.GetHigh().GetLocalParam(), enclose);
  }
  // Flat sides keep the rounding of the points.
  const double noise = 1e-15 * ((points[0] - VekMathPoint()).Norm() + highs[0] - lows[0]);
  double half[3];
  VekMathPoint center = points[0];
  for (int k = 0; k < 3; ++k) {
    half[k] = 0.5 * (highs[k] - lows[k]) + noise;
    // Refuses a box that is too large for the model, and through the negation also one whose size
    // is not a number.
    if (!(half[k] < GetToleranceObject().ModelSize())) return 0;
    center = center + 0.5 * (highs[k] + lows[k]) * axes[k];
  }
  box = VekMathOBB(center, axes, half);
  return 1;
}

// --- Shape

int VekCurve::IsClosed() const {
  const VekCrvLimits limits = GetLimits();
  if (limits.IsEmpty()) return 0;
  const double resolution = GetToleranceObject().Resolution();
  // Ends that meet are not enough, since those of a curve shorter than the resolution meet too.
  // VekLeavesStart decides from further points within the limits.
  if (EvalPoint(limits.GetLow()).DistanceTo(EvalPoint(limits.GetHigh())) > resolution) return 0;
  return VekLeavesStart(resolution, [&](double share) {
    VekCrvParam param;
    param.SetParam(share, limits);
    return EvalPoint(param);
  });
}

int VekCurve::HasMathCurve() const { return 0; }
VekMathCurve* VekCurve::CreateMathCurve() const { return nullptr; }

int VekCurve::InvertPoint(const VekMathPoint& point, VekCrvParam& param) const {
  // Searches the maximal limits, so the parameter found may lie outside the current ones.
  return InvertPoint(point, GetMaxLimits(), param);
}

// The curve is its own basic curve here, and the limits passed in stay unchanged.
VekCurve* VekCurve::GetBasicCurve(VekCrvLimits&) const { return const_cast<VekCurve*>(this); }
VekCurve* VekCurve::GetBasicCurve(VekCrvLimits&, int&) const { return const_cast<VekCurve*>(this); }
VekPCurve* VekCurve::GetPCurve(const VekSurface*) const { return nullptr; }

// Returns 0 when no foot lies within the resolution, 1 for a foot found, and 2 when the point is
// where a closed range begins and ends, in which case the low limit is given.
int VekCurve::InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const {
  if (limits.IsEmpty()) return 0;
  const double resolution = GetToleranceObject().Resolution();
  double low, high;
  int first, last;
  limits.GetLocalExtremities(low, high, first, last);
  VekCurveFoot best(limits.GetHighParam() - limits.GetLowParam(), GetToleranceObject().Epsg());
  std::vector<int> arcs = {first};  // the end arcs may go on beyond their boxes
  if (last - first > 1)
    VisitArcsNear(point, first + 1, last - 1, resolution * resolution, [&](int arc) {
      arcs.push_back(arc);
      return true;
    });
  if (last > first) arcs.push_back(last);
  // Puts the arcs in order along the curve, whatever order the tree visited them in, so that feet
  // are offered to best from low to high.
  std::sort(arcs.begin(), arcs.end());
  for (const int arc : arcs) {
    VekCrvLimits span;
    if (arc != last) GetInternalArcLimits(arc, span);
    FindFeet(point, arc, arc == first ? low : 0, arc == last ? high : span.GetHigh().GetLocalParam(), resolution, best);
  }
  if (best.distance > resolution) return 0;
  const VekMathPoint start = EvalPoint(limits.GetLow()), end = EvalPoint(limits.GetHigh());
  const double epsilon = GetToleranceObject().Epsg();
  const bool atLow = best.global <= limits.GetLowParam() + epsilon,
             atHigh = best.global >= limits.GetHighParam() - epsilon;
  // Either end may have won the search, so both are tested. The range must be longer than epsilon,
  // and its ends must meet at the point, before the answer becomes 2.
  if ((atLow || atHigh) && limits.GetHighParam() - limits.GetLowParam() > epsilon &&
      start.DistanceTo(end) <= resolution && start.DistanceTo(point) <= resolution &&
      VekLeavesStart(resolution, [&](double share) {
        return EvalPoint(CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)));
      })) {
    param = limits.GetLow();
    return 2;
  }
  // At an exact end the limit itself is copied, which keeps the arc it names at a knot.
  param = best.global == limits.GetLowParam()    ? limits.GetLow()
          : best.global == limits.GetHighParam() ? limits.GetHigh()
                                                 : CreateParam(best.local, best.arc);
  return 1;
}

void VekCurve::FindFeet(const VekMathPoint& point, int arc, double low, double high, double reach,
                        VekCurveFoot& best) const {
  const double p[3] = {point.GetX(), point.GetY(), point.GetZ()};
  // Each smooth piece is searched by itself, and its feet go into the same best, which is not
  // reset here: one object collects over successive arcs. Feet are found in local values and get
  // their global value as they are taken.
  VisitSmoothPieces(arc, low, high, [&](double from, double to) {
    VekFindFeet<3>(
        p, from, to, reach, [&](double t, int orders, double* rows) { EvalLocal(arc, t, orders, rows); },
        [&](double a, double b, int orders, VekMathInterval* images) { EvalInterval(arc, a, b, orders, images); },
        [&](double t, double distance) { best.Take(t, arc, GetParamReference()->GetGlobalParam(t, arc), distance); });
  });
}
