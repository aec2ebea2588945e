#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"

#include <algorithm>
#include <cmath>

#include "MinimizeFunctionX.h"
#include "VekBoxTree.h"
#include "VekCurve.h"
#include "VekDistanceTrend.h"
#include "VekEquallyNear.h"
#include "VekFollowEdgeCurves.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathBox.h"
#include "VekMathCircle.h"
#include "VekMathFractionX.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathNurbsMultiForm.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnCurve.h"
#include "VekReportIf.h"
#include "VekRestore.h"
#include "VekSearchAttributes.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekWinding.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

constexpr int kMissing = E_INVALIDARG, kUnusable = E_FAIL;
constexpr double kNoMaximum = 1e60;  // times the squared scale: farther than any model reaches

}  // namespace

struct VekDistanceMinPtCrvCx2::ManyPieces {
  unsigned changes;  // of the curve
  int arc;
  double low;
  std::vector<double> ends;
  int runs = 1;
  std::optional<VekBoxTree> boxes = std::nullopt;
};

VekDistanceMinPtCrvCx2::VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint& point)
    : VekDistanceMinPtCrv(factory), point_(point), configuration_(configuration) {
  maxSquareDistance_ = GetModelTolerance().SquareScale() * kNoMaximum;
}

VekDistanceMinPtCrvCx2::VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint& point, const VekCurve* curve)
    : VekDistanceMinPtCrvCx2(factory, configuration, point, curve, curve ? curve->GetLimits() : VekCrvLimits()) {}

VekDistanceMinPtCrvCx2::VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint& point, const VekCurve* curve,
                                               const VekCrvLimits& limits)
    : VekDistanceMinPtCrvCx2(factory, configuration, point) {
  curve_ = curve;
  VekDistanceMinPtCrvCx2::SetLimits(limits);
}

VekDistanceMinPtCrvCx2::VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint& point, const VekMathNurbsMultiForm* multiForm)
    : VekDistanceMinPtCrvCx2(factory, configuration, point) {
  multiForm_ = multiForm;
  const VekKnotVector* knots = multiForm ? multiForm->GetKnotVector() : nullptr;
  const int n = knots ? knots->GetNumberOfArcs() : 0;
  if (n == 0) return;
  startKnot_ = knots->GetKnots()[0], endKnot_ = knots->GetKnots()[n];
  const size_t count = static_cast<size_t>(n);
  std::vector<VekMathFunctionX*> forms(4 * count, nullptr);
  multiForm->GetEquations(0, &forms[0], &forms[count], &forms[2 * count], &forms[3 * count]);
  for (VekMathFunctionX* form : forms) parts_.emplace_back(form);
  for (size_t arc = 0; arc < count; ++arc)
    for (size_t c = 0; c < 3; ++c) {
      std::unique_ptr<VekMathFunctionX>& numerator = parts_[c * count + arc];
      const VekMathFunctionX* weight = parts_[3 * count + arc].get();
      if (weight)
        coordinates_.push_back(std::make_unique<VekMathFractionX>(numerator.get(), weight, GetModelTolerance()));
      else
        coordinates_.push_back(std::move(numerator));
    }
}

VekDistanceMinPtCrvCx2::~VekDistanceMinPtCrvCx2() {
  curve_ = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // closes the container of a scaled curve
}

// --- Options and results

void VekDistanceMinPtCrvCx2::SetLimits(const VekCrvLimits& limits) {
  hasNoRange_ = limits.IsEmpty();
  limits.GetExtremities(low_, high_);
  if (high_ < low_) std::swap(low_, high_);
}

void VekDistanceMinPtCrvCx2::SetPoint(const VekMathPoint& point) {
  point_ = point;
  initMode_ = 0;
}

void VekDistanceMinPtCrvCx2::SetPointWithInit(const VekMathPoint& point, const VekCrvParam& start) {
  point_ = point;
  param_ = start_ = start;
  initMode_ = 1;
}

double VekDistanceMinPtCrvCx2::GetDistance() { return std::sqrt(squareDistance_); }

VekPointOnCurve* VekDistanceMinPtCrvCx2::GetPointOnCurve() {
  if (VekReportIf(!GetFactory() || !curve_)) return nullptr;
  return GetFactory()->CreatePointOnCurve(param_, const_cast<VekCurve*>(curve_.Get()));
}

// --- The run

namespace {

struct SearchAttributes : VekSearchAttributes {
  explicit SearchAttributes(const VekTolerance& tolerance) : VekSearchAttributes(tolerance, 2) {}
  VekMathAttrDoubleValue limit{AttrFunctionXLimitValue, 0.0};
  VekMathAttrString absolute{AttrFunctionXAbsoluteExtremum}, interior{AttrFunctionXInteriorExtremum};
};

}  // namespace

int VekDistanceMinPtCrvCx2::RunOperator() {
  isSolution_ = false;
  if (VekReportIf(!GetFactory())) return 0;
  VekRequireFinite(*this, "VekPoint", point_, std::isinf(maxSquareDistance_) ? 0 : maxSquareDistance_);
  if (multiForm_) return RunOnMultiForm();
  if (VekReportIf(!curve_)) return 0;
  VekRequireFinite(*this, "VekCrvParam", low_, high_, initMode_ == 1 ? start_ : low_);
  if (hasNoRange_) {  // farther than anything
    squareDistance_ = GetModelTolerance().SquareScale() * kNoMaximum;
    return 1;
  }
  const VekMathPoint atLow = curve_->EvalPoint(low_), atHigh = curve_->EvalPoint(high_);
  if (curve_->HasMathCurve()) {
    const std::unique_ptr<VekMathCurve> form(curve_->CreateMathCurve());
    const auto* line = dynamic_cast<const VekMathLine*>(form.get());
    const auto* circle = dynamic_cast<const VekMathCircle*>(form.get());
    if (line || circle) {
      isSolution_ = true;
      if ((line ? RunLine(line, atLow, atHigh) : RunCircle(circle, atLow, atHigh)) == 0) return GetResult();
      VekOzmnull();
      return 0;
    }
    vekozmerror();  // a closed form of another kind: it says nothing that the search does not find
  }
  if (RunWithInit(atLow, atHigh) == 0) return 1;
  const int result = RunOnArcs(atLow, atHigh);
  return initMode_ == 1 ? 1 : result;
}

void VekDistanceMinPtCrvCx2::TakeEnd(const VekMathPoint& atLow, const VekMathPoint& atHigh) {
  const double toLow = point_.SquareDistanceTo(atLow), toHigh = point_.SquareDistanceTo(atHigh);
  // Both ends of a closed curve are one place, and rounding must not choose between them.
  const bool isClosed = atLow.DistanceTo(atHigh) <= GetModelTolerance().Epsg();
  param_ = toHigh >= toLow || isClosed ? low_ : high_;
  squareDistance_ = std::min(toLow, toHigh);
}

int VekDistanceMinPtCrvCx2::RunLine(const VekMathLine* line, const VekMathPoint& atLow, const VekMathPoint& atHigh) {
  if (!line) return kMissing;
  double t;
  line->Project(point_, t);
  if (t > low_.GetParam() && t < high_.GetParam()) {
    param_ = curve_->CreateParam(t);
    squareDistance_ = point_.SquareDistanceTo(line->EvalPoint(t));
  } else {
    TakeEnd(atLow, atHigh);
  }
  return 0;
}

int VekDistanceMinPtCrvCx2::RunCircle(const VekMathCircle* circle, const VekMathPoint& atLow,
                                      const VekMathPoint& atHigh) {
  if (!circle) return kMissing;
  double t;
  if (!circle->Project(point_, t)) {  // on the axis: all points are equally near
    param_ = low_;
    squareDistance_ = point_.SquareDistanceTo(circle->GetCenter()) + circle->GetRadius() * circle->GetRadius();
    return 0;
  }
  const double low = low_.GetParam(), period = circle->GetPeriod();
  t += period * std::ceil((low - t) / period);
  const double rounding = 1e-3 * GetModelTolerance().Epsg();
  if (t > low + rounding && t < high_.GetParam() - rounding) {
    param_ = curve_->CreateParam(t);
    squareDistance_ = point_.SquareDistanceTo(circle->EvalPoint(t));
  } else {  // along an arc that misses the foot the distance has no other minimum
    TakeEnd(atLow, atHigh);
  }
  return 0;
}

namespace {

// Half the squared distance at a place of the curve, with its first two derivatives.
struct Descent {
  Descent(const VekCurve& curve, const VekMathPoint& point, double place) : t(place) {
    VekMathPoint p;
    VekMathVector d1, d2;
    curve.Eval(curve.CreateParam(t), VekCrvEvalCommand::EvalUpToSecondDerivative, &p, &d1, &d2);
    const VekMathVector apart = p - point;
    value = 0.5 * apart.SquareNorm(), slope = apart * d1;
    const double speed = d1.SquareNorm();
    bend = speed + apart * d2;
    isConvex = bend > 0.1 * speed;
    step = slope == 0 ? 0 : -slope / (isConvex ? bend : speed);
  }
  double t, value, slope, bend, step;  // the step: Newton's, or one that goes downhill where that would climb
  bool isConvex;
};

// Goes downhill by Newton's steps, at most to `end`. From the start on, the way to the first place known to lie beyond
// a minimum is the bracket. True when a place without slope was found.
bool FollowDown(const VekCurve& curve, const VekMathPoint& point, double end, double accuracy, Descent& best) {
  constexpr int kMaxSteps = 60;
  double near = best.t, far = end;  // the minimum lies between, or at the end
  bool isFarPassed = false, isFound = false;
  for (int i = 0; i < kMaxSteps && !isFound && best.t != end; ++i) {
    isFound = std::fabs(best.step) <= accuracy;
    if (isFound) break;
    double next = best.t + best.step;
    if ((next - near) * (far - near) <= 0 || (next - far) * (near - far) <= 0)
      next = isFarPassed ? 0.5 * (near + far) : far;
    const Descent there(curve, point, next);
    const bool isBeyond = there.value > best.value || there.slope * (end - near) > 0;
    if (isBeyond)
      far = next, isFarPassed = true;
    else
      near = next;
    if (there.value <= best.value) best = there;
    isFound = std::fabs(far - near) <= accuracy;
  }
  return isFound;
}

}  // namespace

int VekDistanceMinPtCrvCx2::RunWithInit(const VekMathPoint& atLow, const VekMathPoint& atHigh) {
  if (!curve_) return kMissing;
  if (initMode_ == 0) return kUnusable;
  const double low = low_.GetParam(), high = high_.GetParam();
  const double accuracy = 1e-3 * GetModelTolerance().Epsg();
  Descent best(*curve_, point_, std::clamp(start_.GetParam(), low, high));
  const double end = best.slope < 0 ? high : low;
  bool isFound = FollowDown(*curve_, point_, end, accuracy, best);
  if (best.t == end && atLow.DistanceTo(atHigh) <= GetModelTolerance().Resolution()) {
    // The curve closes: its other end goes on from here.
    Descent other(*curve_, point_, end == high ? low : high);
    if (other.slope * (end - other.t) < 0) {
      isFound = FollowDown(*curve_, point_, end, accuracy, other);
      best = other;
    }
  }
  if (isFound && !best.isConvex && best.bend < 0) return kUnusable;  // a place of greatest distance: search the whole
  if (!isFound && best.t != end) return kUnusable;

  const double toEnds = std::min(point_.SquareDistanceTo(atLow), point_.SquareDistanceTo(atHigh));
  if (!isFound || toEnds < 2 * best.value) {
    isSolution_ = isFound;
    TakeEnd(atLow, atHigh);
  } else {
    isSolution_ = true;
    param_ = curve_->CreateParam(best.t);
    squareDistance_ = 2 * best.value;
  }
  return 0;
}

// --- The search

int VekDistanceMinPtCrvCx2::InitBestFromEnds(const VekMathPoint& atLow, const VekMathPoint& atHigh,
                                             VekMathAttrDoubleValue& limit, VekMathAttrList& attributes) {
  if (!curve_) return kUnusable;
  TakeEnd(atLow, atHigh);
  attributes.AddAttribute(limit);
  return UpdateLimitValue(limit);
}

// What counts as equal to a squared distance: rounding, of coordinates far from the origin too, stays far below it.
static double Widen(double squareDistance, const VekTolerance& tolerance) {
  const double distance = std::sqrt(squareDistance) + tolerance.Epsg();
  return distance * distance;
}

double VekDistanceMinPtCrvCx2::GetLimit() const { return Widen(squareDistance_, GetModelTolerance()); }

// A little more than the best: the search then meets an end again that is the nearest point.
int VekDistanceMinPtCrvCx2::UpdateLimitValue(VekMathAttrDoubleValue& limit) {
  limit.SetValue(Widen(std::min(maxSquareDistance_, squareDistance_), GetModelTolerance()));
  return 0;
}

int VekDistanceMinPtCrvCx2::ChooseExtremumKind(VekMathAttrString& absolute, VekMathAttrString&,
                                               VekMathAttrList& attributes) {
  attributes.AddAttribute(absolute);
  return 0;
}

int VekDistanceMinPtCrvCx2::IsArcCandidate(int arc, bool& isCandidate) {
  if (!curve_) return kUnusable;
  VekMathBox box;
  curve_->GetArcBox(arc, box);
  isCandidate = box.SquareDistanceTo(point_) <= squareDistance_;
  return 0;
}

// The box of each turn of a spiral holds all turns inside it, and many arcs would be searched before the nearest one.
// Points often follow each other along a curve: a few steps downhill from the last place show how near this one is.
double VekDistanceMinPtCrvCx2::GetBoundFrom(double former) const {
  constexpr int kSteps = 4;
  const double low = low_.GetParam(), high = high_.GetParam();
  double t = std::clamp(former, low, high), least = HUGE_VAL;
  for (int i = 0; i < kSteps; ++i) {
    const Descent there(*curve_, point_, t);
    least = std::min(least, 2 * there.value);
    t = std::clamp(t + there.step, low, high);
  }
  return Widen(least, GetModelTolerance());
}

int VekDistanceMinPtCrvCx2::RunOnArcs(const VekMathPoint& atLow, const VekMathPoint& atHigh) {
  const double former = param_.GetParam();
  SearchAttributes search(GetModelTolerance());
  if (VekReportIf(InitBestFromEnds(atLow, atHigh, search.limit, search.list) != 0 ||
                  ChooseExtremumKind(search.absolute, search.interior, search.list) != 0))
    return 0;
  const VekRestore low(low_), high(high_);
  const std::optional<VekWinding> winding = VekWinding::Find(*curve_, VekCrvLimits(low_, high_));
  if (winding) {
    const VekCrvLimits turns = isNarrowing_ ? winding->GetTurnsAt(point_) : winding->GetTurnsWithFeet(point_);
    if (!isNarrowing_) PassArcs(low.GetValue(), turns.GetLow(), -1);
    turns.GetExtremities(low_, high_);
  }
  const VekCrvLimits limits(low_, high_);
  double lowLocal, highLocal;
  int lowArc, highArc, status = 0;
  limits.GetLocalExtremities(lowLocal, highLocal, lowArc, highArc);
  VekMathSetOfPointsND points(1, 10);
  const auto minimize = [&](int arc) {
    CheckInterrupt();
    UpdateLimitValue(search.limit);
    status = MinimizeOnArcs(lowArc, highArc, arc, points, &search.list);
    return status == 0;
  };
  // Boxes end with the curve: beyond its definition the end arcs go on.
  const bool hasBoxes = highArc - lowArc > 1 && curve_->GetMaxLimits().IsContaining(limits);
  const auto searchArc = [&](int arc) {
    bool isCandidate = true;
    if (hasBoxes) status = IsArcCandidate(arc, isCandidate);
    if (status == 0 && isCandidate) minimize(arc);
  };
  if (hasBoxes && isNarrowing_) {
    constexpr int kCrowd = 8, kRuns = 64;  // arcs, as beside a spiral; points that may follow each other along it
    int searched = 0;
    double reach = crowded_ > 0 ? std::min(squareDistance_, GetBoundFrom(former)) : squareDistance_;
    curve_->VisitArcsNear(point_, lowArc, highArc, reach, [&](int arc) {
      ++searched;
      const bool goesOn = minimize(arc);
      reach = std::min(reach, squareDistance_);
      return goesOn;
    });
    crowded_ = searched > kCrowd ? kRuns : std::max(crowded_ - 1, 0);
  } else if (isNarrowing_) {
    for (int arc = lowArc; arc <= highArc && status == 0; ++arc) searchArc(arc);
  } else {
    VekDistanceTrend(*curve_, point_).VisitArcs(limits, [&](int first, int last, int sense) {
      double low, high, unused;
      if (status != 0) return;
      if (sense == 0)
        searchArc(first);
      else if (GetArcInterval(first, lowArc, highArc, low, unused) &&
               GetArcInterval(last, lowArc, highArc, unused, high))
        PassArcs(curve_->CreateParam(low, first), curve_->CreateParam(high, last), sense);
    });
  }
  if (winding && !isNarrowing_) PassArcs(high_, high.GetValue(), 1);
  if (status != 0) VekOzmnull();
  return status != 0 ? 0 : GetResult();
}

bool VekDistanceMinPtCrvCx2::GetArcInterval(int arc, int lowArc, int highArc, double& low, double& high) const {
  const VekCrvLimits span = curve_->GetArcLimits(arc);
  if (span.IsEmpty() && arc != lowArc && arc != highArc) return false;
  // The low limit may lie at the end of the arc before: its value then counts from another start.
  const VekCrvLimits limits(low_, high_);
  double lowLocal, highLocal;
  int first, last;
  limits.GetLocalExtremities(lowLocal, highLocal, first, last);
  low = arc == first ? lowLocal : span.GetLow().GetLocalParam();
  high = arc == last ? highLocal : span.GetHigh().GetLocalParam();
  return low <= high;
}

// Local values strictly inside the interval, increasing.
void VekDistanceMinPtCrvCx2::FindPatchCrossings(int arc, double low, double high,
                                                std::vector<double>& crossings) const {
  const VekCurve* curve = VekFollowEdgeCurves(curve_);
  if (!curve->IsATypeOf(VekPCurve::kType)) return;
  const auto* pcurve = static_cast<const VekPCurve*>(curve);
  int nu, nv;
  pcurve->GetSurface()->GetNumberOfPatches(nu, nv);
  if (nu * nv == 1) return;
  const double start = curve->CreateParam(low, arc).GetParam() - low;
  pcurve->FindPatchCrossings(start + low, start + high, crossings);
  const double margin = GetModelTolerance().Epsg();
  for (double& t : crossings) t -= start;
  std::erase_if(crossings, [&](double t) { return t < low + margin || t > high - margin; });
}

// Where a curve enters another patch of its support it may have a kink: each side is searched for itself. So is what
// lies beyond the definition: far out it is so large that the curve would be lost beside it. A long winding is searched
// by a few turns at a time.
std::vector<double> VekDistanceMinPtCrvCx2::GetPieceEnds(int arc, double low, double high) const {
  std::vector<double> ends;
  FindPatchCrossings(arc, low, high, ends);
  if (const auto winding = VekWinding::Find(*curve_, VekCrvLimits(low_, high_))) winding->AddStops(low, high, ends);
  const VekCrvLimits span = curve_->GetArcLimits(arc);
  if (!span.IsEmpty())
    for (const double end : {span.GetLow().GetLocalParam(), span.GetHigh().GetLocalParam()})
      if (end > low && end < high) ends.insert(std::lower_bound(ends.begin(), ends.end(), end), end);
  ends.push_back(high);
  return ends;
}

// The pieces of an arc that may hold the nearest place, in their order. A line over thousands of patches is cut into as
// many pieces: who asks for one point after the other pays for the near ones only.
std::vector<VekDistanceMinPtCrvCx2::Piece> VekDistanceMinPtCrvCx2::FindNearPieces(int arc, double low, double high) {
  constexpr size_t kMany = 32;
  constexpr int kRunsBefore = 2;  // boxes cost more than a few runs without them
  const unsigned changes = curve_->GetChangeCounter();
  const bool isKnown = manyPieces_ && manyPieces_->changes == changes && manyPieces_->arc == arc &&
                       manyPieces_->low == low && manyPieces_->ends.back() == high;
  std::vector<double> ends;
  if (!isKnown) {
    ends = GetPieceEnds(arc, low, high);
    if (ends.size() > kMany) manyPieces_.reset(new ManyPieces{changes, arc, low, ends});
  } else if (++manyPieces_->runs <= kRunsBefore || !curve_->GetMaxLimits().IsContaining(VekCrvLimits(low_, high_))) {
    ends = manyPieces_->ends;
  }
  std::vector<Piece> pieces;
  if (!ends.empty()) {
    for (const double end : ends) pieces.push_back({low, end}), low = end;
    return pieces;
  }
  const std::vector<double>& known = manyPieces_->ends;
  const auto getPiece = [&](size_t i) { return Piece{i == 0 ? low : known[i - 1], known[i]}; };
  std::optional<VekBoxTree>& tree = manyPieces_->boxes;
  if (!tree) {
    std::vector<VekMathBox> boxes(known.size());
    for (size_t i = 0; i < known.size(); ++i) {
      const Piece piece = getPiece(i);
      curve_->GetBoundingBox(VekCrvLimits(curve_->CreateParam(piece.low, arc), curve_->CreateParam(piece.high, arc)),
                             boxes[i]);
    }
    tree.emplace(boxes);
  }
  double reach = GetLimit();  // to the nearest end of a piece
  tree->VisitNear(point_, 0, tree->GetSize() - 1, reach, [&](int i) {
    const VekMathPoint end = curve_->EvalPoint(curve_->CreateParam(known[size_t(i)], arc));
    reach = std::min(reach, Widen(point_.SquareDistanceTo(end), GetModelTolerance()));
    return true;
  });
  std::vector<int> near;
  tree->VisitNear(point_, 0, tree->GetSize() - 1, reach, [&](int i) {
    near.push_back(i);
    return true;
  });
  std::sort(near.begin(), near.end());
  for (const int i : near) pieces.push_back(getPiece(size_t(i)));
  return pieces;
}

bool VekDistanceMinPtCrvCx2::IsBeyondBound(double squareDistance) const {
  return std::sqrt(squareDistance) > VekGetReach(std::sqrt(maxSquareDistance_), GetModelTolerance());
}

bool VekDistanceMinPtCrvCx2::Accept(double value) {
  if (std::isnan(value) || IsBeyondBound(value)) return false;
  const bool isBetter = value < squareDistance_;
  isSolution_ = isSolution_ || value <= GetLimit();  // an end is confirmed when the search meets it again
  if (isBetter) squareDistance_ = value;
  return isBetter;
}

// Whether the place found before is another one that is as near.
bool VekDistanceMinPtCrvCx2::IsAsNear(double square, const VekCrvParam& place) const {
  constexpr double kAside = 10;  // resolutions
  const double resolution = GetModelTolerance().Resolution();
  const VekMathPoint before = curve_->EvalPoint(param_);
  return std::sqrt(point_.SquareDistanceTo(before)) - std::sqrt(square) <=
             VekGetRoundingOfDistances(GetModelTolerance()) &&
         before.DistanceTo(curve_->EvalPoint(place)) > kAside * resolution;
}

int VekDistanceMinPtCrvCx2::MinimizeOnArcs(int lowArc, int highArc, int arc, VekMathSetOfPointsND& points,
                                           const VekMathAttrList* attributes) {
  if (!curve_) return kUnusable;
  double low, high;
  if (!GetArcInterval(arc, lowArc, highArc, low, high)) return 0;
  const VekMathFunctionX *x, *y, *z;
  curve_->GetArcEquation(arc, x, y, z);
  const VekEquationDistancePtCrv distance(configuration_.Get(), point_, x, y, z, GetModelTolerance());
  for (const Piece& piece : FindNearPieces(arc, low, high)) {
    MinimizeFunctionX(distance, VekMathInterval(piece.low, piece.high), points, attributes, configuration_.Get());
    for (int i = 0; i < points.GetNumberOfPoints(); ++i) {
      const VekCrvParam place = curve_->CreateParam(points[i][0], arc);
      const double square = distance.Eval(points[i][0]), former = squareDistance_;
      if (!Accept(square)) continue;
      // Of places that are equally near, the first one stays: rounding must not choose.
      if (IsAsNear(square, place))
        squareDistance_ = former;
      else
        param_ = place;
    }
  }
  return 0;
}

// --- On a multi-form

int VekDistanceMinPtCrvCx2::InitMultiFormBound(VekMathAttrDoubleValue& limit, VekMathAttrList& attributes) {
  const VekKnotVector* knots = multiForm_ ? multiForm_->GetKnotVector() : nullptr;
  if (!knots || coordinates_.empty()) return kUnusable;
  squareDistance_ = HUGE_VAL;
  for (const double knot : {startKnot_, endKnot_}) {
    int arc;
    double local, square = 0;
    knots->SearchArcFromParameter(knot, arc, local);
    for (int c = 0; c < 3; ++c) {
      const double d = GetCoordinate(arc - knots->GetFirstArc(), c)->Eval(local) - point_[c];
      square += d * d;
    }
    if (square <= squareDistance_) squareDistance_ = square, multiFormParam_ = knot;
  }
  attributes.AddAttribute(limit);
  return UpdateLimitValue(limit);
}

int VekDistanceMinPtCrvCx2::RunOnMultiForm() {
  SearchAttributes search(GetModelTolerance());
  const VekKnotVector* knots = multiForm_->GetKnotVector();
  if (VekReportIf(!knots || InitMultiFormBound(search.limit, search.list) != 0 ||
                  ChooseExtremumKind(search.absolute, search.interior, search.list) != 0))
    return 0;
  VekMathSetOfPointsND points(1, 10);
  for (int i = 0; i < knots->GetNumberOfArcs(); ++i) {
    const int arc = knots->GetFirstArc() + i;
    double low, high;
    knots->GetInternalExtremities(arc, low, high);
    const VekEquationDistancePtCrv distance(configuration_.Get(), point_, GetCoordinate(i, 0), GetCoordinate(i, 1),
                                            GetCoordinate(i, 2), GetModelTolerance());
    UpdateLimitValue(search.limit);
    if (VekReportIf(MinimizeOnMultiFormArc(arc, &distance, VekMathInterval(low, high), points, &search.list) != 0))
      return 0;
  }
  return GetResult();
}

int VekDistanceMinPtCrvCx2::MinimizeOnMultiFormArc(int arc, const VekMathFunctionX* distance,
                                                   const VekMathInterval& interval, VekMathSetOfPointsND& points,
                                                   const VekMathAttrList* attributes) {
  if (!distance || !attributes || !multiForm_) return kMissing;
  MinimizeFunctionX(distance, interval, points, attributes, configuration_.Get());
  for (int i = 0; i < points.GetNumberOfPoints(); ++i) {
    const double t = points[i][0];
    if (Accept(distance->Eval(t))) multiFormParam_ = multiForm_->GetKnotVector()->GetGlobalParam(t, arc);
  }
  return 0;
}
