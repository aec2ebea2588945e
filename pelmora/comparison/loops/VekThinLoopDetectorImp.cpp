#include "VekThinLoopDetectorImp.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekGeoFactory.h"
#include "VekPCurve.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/framework/VekSwitchInteger.h"
#include "pelmora/mass/VekMassProperties1D.h"

VEK_CLASS_RECORD(VekThinLoopDetector, VekGeoOperator)

VekThinLoopDetectorImp::VekThinLoopDetectorImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               double tolerance, const VekListValPCurveDataElement& loop)
    : VekTimedOperator(configuration, factory), tolerance_(tolerance) {
  VekThinLoopDetectorImp::SetInputLoop(loop);
}

double VekThinLoopDetectorImp::GetResolution() const { return GetModelTolerance().Resolution(); }

// --- Options and results

// Values that are not numbers count as negative.
bool VekThinLoopDetectorImp::IsNegative(double tolerance) const {
  return !(tolerance >= -(std::fabs(tolerance) + 1) * VekGetDefaultTolerance().RelativeEpsilon());
}

bool VekThinLoopDetectorImp::SetTolerance(double tolerance) {
  if (IsNegative(tolerance)) return false;
  tolerance_ = tolerance;
  return true;
}

bool VekThinLoopDetectorImp::SetInputLoop(const VekListValPCurveDataElement& loop) {
  const bool isGiven = loop.Size() > 0 && std::all_of(loop.begin(), loop.end(), [](const PCurveDataElement& element) {
                         return VekIsGiven(element.pCurve) && !element.limits.IsEmpty() && element.edgeIndex >= 1;
                       });
  loop_ = isGiven ? loop : VekListValPCurveDataElement();
  inputCheck_ = InputCheck::Missing;
  return isGiven;
}

void VekThinLoopDetectorImp::SetRecordName(const VekUnicodeString& name) {
  if (!name.IsEmpty()) recordName_ = VekUnicodeString("_") + name;
}

bool VekThinLoopDetectorImp::GetInputLoop(VekListValPCurveDataElement& loop) {
  if (loop_.Size() == 0) return false;
  loop = loop_;
  return true;
}

void VekThinLoopDetectorImp::GetNumberOfPCurves(int& first, int& second, int& unused) {
  first = sides_[0].Size(), second = sides_[1].Size(), unused = unused_.Size();
}

void VekThinLoopDetectorImp::GetPCurves(VekListPtrVekPCurve& first, VekListPtrVekPCurve& second,
                                        VekListPtrVekPCurve& unused) {
  first = sides_[0], second = sides_[1], unused = unused_;
}

// --- The run

int VekThinLoopDetectorImp::RunOperator() {
  problem_.reset();
  sides_[0].RemoveAll(), sides_[1].RemoveAll(), unused_.RemoveAll();
  outcome_ = InvalidInput;
  const auto leaveUnused = [&] {
    if (outcome_ == Thin) return;
    sides_[0].RemoveAll(), sides_[1].RemoveAll();
    for (const PCurveDataElement& element : loop_) unused_.Append(element.pCurve);
  };
  if (IsValid()) {
    outcome_ = Error;
    try {
      outcome_ = Detect();
    } catch (VekError::ThrowSmartPtr& error) {
      // An error on the way means that there is no answer. Only an interruption is passed on, to the caller who wanted
      // it.
      leaveUnused();
      if (VekEndsTheRun(error.Get())) throw;
      Flush(error);
      return 1;
    }
  }
  leaveUnused();
  return outcome_ == Thin || outcome_ == NotThin ? 0 : 1;
}

VekThinLoopDetector::Outcome VekThinLoopDetectorImp::Detect() {
  // Above 0 loops of two curves are treated as all others; below it all others are left alone.
  const int method = VekSwitchInteger("VekThinLoopDetector_Method_M2Z9_or_New");
  if (loop_.Size() == 2 && method <= 0) return RunOnTwo();
  if (method < 0) return NotThin;
  std::vector<int> junctions;
  Contact contacts[kSides];
  if (const Outcome outcome = FindEnds(junctions, contacts); outcome != Thin) return outcome;
  if (!MatchSides(junctions[0], junctions[1], contacts)) return NotThin;
  for (int i = GetNext(junctions[1]);; i = GetNext(i)) {
    sides_[0].Append(loop_[i].pCurve);
    if (i == junctions[0]) break;
  }
  for (int i = junctions[0] + 1; i <= junctions[1]; ++i) sides_[1].Append(loop_[i].pCurve);
  return Thin;
}

bool VekThinLoopDetectorImp::IsValid() {
  if (IsNegative(tolerance_) || loop_.Size() < 2) return false;
  for (const PCurveDataElement& element : loop_)
    if (!VekIsFinite(element.limits)) return false;
  return OrientCurves();
}

VekMathPoint VekThinLoopDetectorImp::EvalEnd(const PCurveDataElement& element, bool isEnd) const {
  return element.pCurve->EvalPoint(element.isPositive == isEnd ? element.limits.GetHigh() : element.limits.GetLow());
}

// For developers: takes the orientations from where the curves lie, or tests those given.
bool VekThinLoopDetectorImp::OrientCurves() {
  static const bool isCalculated = VekSwitchInteger("VekThinLoopDetector_CalculateOrientations") > 0;
  static const bool isChecked = VekSwitchInteger("VekThinLoopDetector_CheckOrientations") > 0;
  const int n = loop_.Size();
  if (isCalculated) {
    PCurveDataElement &first = loop_[1], &last = loop_[n];
    double squares[2][2];  // between the low or high end of the last curve and that of the first one
    for (int i = 0; i < 2; ++i)
      for (int k = 0; k < 2; ++k)
        squares[i][k] =
            last.pCurve->EvalPoint(i ? last.limits.GetHigh() : last.limits.GetLow())
                .SquareDistanceTo(first.pCurve->EvalPoint(k ? first.limits.GetHigh() : first.limits.GetLow()));
    const double fromLow = std::min(squares[0][0], squares[0][1]);
    last.isPositive = !(squares[1][0] > fromLow && squares[1][1] > fromLow);
    const double* const ends = squares[last.isPositive ? 1 : 0];
    first.isPositive = ends[1] > ends[0];
  }
  for (int i = 1; i <= n; ++i) {
    PCurveDataElement& element = loop_[i];
    const VekMathPoint before = EvalEnd(loop_[i == 1 ? n : i - 1], true);
    if (isCalculated && i > 1 && i < n)
      element.isPositive = element.pCurve->EvalPoint(element.limits.GetLow()).SquareDistanceTo(before) <=
                           element.pCurve->EvalPoint(element.limits.GetHigh()).SquareDistanceTo(before);
    if (((isCalculated && i == n) || (isChecked && i < n)) &&
        !(EvalEnd(element, false).SquareDistanceTo(before) < EvalEnd(element, true).SquareDistanceTo(before)))
      return false;
  }
  return true;
}

VekThinLoopDetectorImp::Contact VekThinLoopDetectorImp::FindContact(int i, int k, double tolerance) {
  CheckInterrupt();
  const PCurveDataElement &first = loop_[i], &second = loop_[k];
  const std::unique_ptr<VekTryConfusionCrvCrv> attempt(VekCreateTryConfusionCrvCrv(
      GetFactory(), configuration_.Get(), first.pCurve, first.limits, second.pCurve, second.limits, tolerance));
  if (!attempt) VekRaiseInput(VekGeoOpeInputError::FailingCreation, "VekTryConfusionCrvCrv");
  attempt->Run();
  Contact contact;
  for (; attempt->NextConfusion(); ++contact.count) {
    if (contact.count > 0) continue;
    VekCrvParam from[2], to[2];
    attempt->GetFirstConfusionParam(from[0], from[1]);
    attempt->GetSecondConfusionParam(to[0], to[1]);
    for (int s = 0; s < 2; ++s) contact.on[s] = VekCrvLimits(from[s], to[s], 1);
  }
  return contact;
}

// --- Two curves: one of them is a side when the other runs along all of it

VekThinLoopDetector::Outcome VekThinLoopDetectorImp::RunOnTwo() {
  const PCurveDataElement &first = loop_[1], &second = loop_[2];
  const auto answerThin = [&] {
    sides_[0].Append(first.pCurve), sides_[1].Append(second.pCurve);
    return Thin;
  };
  if (first.pCurve == second.pCurve) return answerThin();
  const double reach = std::max(tolerance_, GetResolution());
  const auto isOne = [&](bool endOfFirst, bool endOfSecond) {
    return EvalEnd(first, endOfFirst).DistanceTo(EvalEnd(second, endOfSecond)) <= reach;
  };
  if (!(isOne(false, true) && isOne(true, false)) && !(isOne(false, false) && isOne(true, true))) return NotThin;
  double shorter = HUGE_VAL;
  for (const PCurveDataElement& element : loop_) {
    const VekMassProperties1D measure(configuration_.Get(), element.pCurve);
    shorter = std::min(shorter, measure.GetLengthFromParams(element.limits.GetLow(), element.limits.GetHigh()));
  }
  const double margin = 10 * GetResolution(), tolerance = std::min(tolerance_, shorter - margin);
  if (tolerance < 0) return NotThin;
  const Contact contact = FindContact(1, 2, tolerance);
  for (int i = 1; i <= 2 && contact.count > 0; ++i) {
    const VekCrvLimits &all = loop_[i].limits, &shared = contact.on[i - 1];
    if (GetWay(i, all.GetLow(), shared.GetLow()) <= margin && GetWay(i, shared.GetHigh(), all.GetHigh()) <= margin)
      return answerThin();
  }
  return NotThin;
}

// --- More curves

// The two junctions at which the loop turns back on itself, with the stretches that the curves share there, the one
// before the junction first. The loop is thin when there are two.
VekThinLoopDetector::Outcome VekThinLoopDetectorImp::FindEnds(std::vector<int>& junctions, Contact contacts[2]) {
  const int n = loop_.Size();
  bool isAnyAsked = false;
  for (int i = 1; i <= n; ++i) {
    if (i == n && junctions.empty()) break;  // one end is none
    const int next = GetNext(i);
    if (loop_[i].edgeIndex == loop_[next].edgeIndex) continue;
    isAnyAsked = true;
    const Contact contact = FindContact(i, next, tolerance_);
    if (contact.count == 0) continue;
    if (contact.count > 1 || junctions.size() == 2) return NotThin;
    contacts[junctions.size()] = contact;
    junctions.push_back(i);
    if (n == 2) {
      contacts[1] = {contact.count, {contact.on[1], contact.on[0]}};
      junctions.push_back(2);
      break;
    }
  }
  return !isAnyAsked ? Error : junctions.size() == 2 ? Thin : NotThin;
}

// How far it is along a curve of the loop from one place to another; negative against its parameter. Exact for short
// ways.
double VekThinLoopDetectorImp::GetWay(int curve, const VekCrvParam& from, const VekCrvParam& to) const {
  const VekPCurve& on = *loop_[curve].pCurve;
  const double step = to - from;
  const double length =
      std::max(std::fabs(step) * on.EvalFirstDeriv(to).Norm(), on.EvalPoint(from).DistanceTo(on.EvalPoint(to)));
  return step < 0 ? -length : length;
}

VekThinLoopDetectorImp::Walker VekThinLoopDetectorImp::Start(int curve, bool isForward) const {
  const PCurveDataElement& element = loop_[curve];
  return {curve, isForward, element.isPositive == isForward ? element.limits.GetLow() : element.limits.GetHigh()};
}

// Goes on to the end of a shared stretch. Returns false when the stretch begins farther on, because the part between is
// not shared.
bool VekThinLoopDetectorImp::Follow(Walker& walker, const VekCrvLimits& shared, bool& isAtEnd) const {
  const PCurveDataElement& element = loop_[walker.curve];
  const bool isRising = element.isPositive == walker.isForward;
  const double sign = isRising ? 1 : -1;
  const VekCrvParam &start = isRising ? shared.GetLow() : shared.GetHigh(),
                    &end = isRising ? shared.GetHigh() : shared.GetLow(),
                    &last = isRising ? element.limits.GetHigh() : element.limits.GetLow();
  // Where one curve of the other side ends and the next begins, both meet this one within the tolerance of the joint.
  if (sign * GetWay(walker.curve, walker.from, start) > 2 * tolerance_ + GetResolution()) return false;
  walker.from = end;
  isAtEnd = sign * GetWay(walker.curve, end, last) <= GetResolution();
  return true;
}

// Walks from the second end of the loop to the first one, forwards on one side and backwards on the other.
bool VekThinLoopDetectorImp::MatchSides(int firstEnd, int secondEnd, const Contact contacts[2]) {
  Walker a = Start(GetNext(secondEnd), true), b = Start(secondEnd, false);
  const auto partAt = [&](const Walker& walker) {
    const PCurveDataElement& element = loop_[walker.curve];
    problem_ = element.pCurve->EvalPoint(element.limits.GetLow());
    return false;
  };
  for (;;) {
    const bool isLastA = a.curve == firstEnd, isLastB = b.curve == firstEnd + 1;
    Contact contact;  // on the curve of a, then on that of b
    if (a.curve == GetNext(secondEnd) && b.curve == secondEnd)
      contact = {1, {contacts[1].on[1], contacts[1].on[0]}};
    else if (isLastA && isLastB)
      contact = contacts[0];
    else if (loop_[a.curve].edgeIndex != loop_[b.curve].edgeIndex)
      contact = FindContact(a.curve, b.curve, tolerance_);
    bool isAtEndA = false, isAtEndB = false;
    if (contact.count != 1 || !Follow(a, contact.on[0], isAtEndA)) return partAt(a);
    if (!Follow(b, contact.on[1], isAtEndB)) return partAt(b);
    if (isLastA && isLastB && isAtEndA && isAtEndB) return true;
    if (isAtEndA ? isLastA : !isAtEndB) return partAt(b);
    if (isAtEndB && isLastB) return partAt(a);
    if (isAtEndA) a = Start(GetNext(a.curve), true);
    if (isAtEndB) b = Start(b.curve - 1, false);
  }
}

// --- Maker

VekThinLoopDetector* VekCreateThinLoopDetector(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               double tolerance, const VekListValPCurveDataElement& loop) {
  return new VekThinLoopDetectorImp(factory, configuration, tolerance, loop);
}
