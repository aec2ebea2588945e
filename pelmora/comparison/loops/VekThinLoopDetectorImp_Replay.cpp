// Checks, record, replay and dumps of the detector of thin loops.

#include <cmath>
#include <memory>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekThinLoopDetectorImp.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

using ScaleManager = VekGeoQBRScaleManager;

// Pairs the wording for the dumps with the label that the stream uses for the size of the same
// list.
struct OutputList {
  const char *name, *sizeLabel;
};
// The order (first side, second side, unused) must match the local `lists` arrays in the methods
// below, since one index k runs over both. It is also the order of the lists in the record.
constexpr OutputList kLists[3] = {{"p-curves on first side of thin loop", "numThinLoopPCurves1"},
                                  {"p-curves on second side of thin loop", "numThinLoopPCurves2"},
                                  {"unused p-curves", "numUnusedPCurves"}};

// Takes a plain int because the stream version of DumpOutput passes a number read from a record. A
// number that matches no case keeps the text set here.
void WriteOutcome(VekOzmOutput& out, int outcome) {
  const char* text = "Unrecognised outcome.";
  switch (outcome) {
    case VekThinLoopDetector::Unknown:
      text = "Unknown.";
      break;
    case VekThinLoopDetector::InvalidInput:
      text = "The input is invalid.";
      break;
    case VekThinLoopDetector::Error:
      text = "An error occured.";
      break;
    case VekThinLoopDetector::Thin:
      text = "The input loop is thin.";
      break;
    case VekThinLoopDetector::NotThin:
      text = "The input loop is not thin.";
      break;
  }
  out << "\n Outcome of the check for a thin loop: " << text << "\n\n";
}

// Whether one length exceeds another by more than rounding.
bool IsAbove(double length, double other) {
  // The added 1 keeps the allowance from shrinking to nothing near zero: 0 against 0 gives a size
  // of 1, and 1000 against 999 gives 1001.
  const double size = std::max(std::fabs(length), std::fabs(other)) + 1;
  return length - other > size * VekGetDefaultTolerance().RelativeEpsilon();
}

// A replay at another scale works on copies, but the record has the tags of the originals.
int GetTag(const ScaleManager* scale, const VekPCurve* curve) {
  // Without a scale manager the curve is its own original. With one, a curve that has no known
  // original falls back to its own tag.
  const VekGeometry* const original = scale ? scale->GetOriginalGeometry(curve) : curve;
  return static_cast<int>((original ? original : curve)->GetPersistentTag());
}

}  // namespace

VekExtOzmReplay* VekThinLoopDetectorImp::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // The prefix is set before the recording is arranged, and only if SetRecordName gave a name that
  // is not empty.
  if (!recordName_.IsEmpty()) VekOzmReplayRecord::SetPrefixeName(recordName_.ConvertToChar());
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}

// --- Inputs

void VekThinLoopDetectorImp::WriteInput(VekOzmStream& stream) {
  // VekLoadVekThinLoopDetector reads these items back in the same order, so a change here needs
  // the same change there: configuration, count, flags, pack, tolerance.
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(loop_.Size(), "numInputPCurves");
  // An empty loop writes no pack, so the tolerance directly follows the count. The loader has its
  // own branch for this.
  if (loop_.Size() > 0) {
    VekGeometryPack pack(configuration_.Get(), nullptr);
    // The flags go straight to the stream while the curves are only gathered. Two curves thus give
    // orientation, edge index, orientation, edge index, and then one pack with both curves.
    for (const PCurveDataElement& element : loop_) {
      pack.AddCurve(element.pCurve, element.limits);
      stream.WriteBoolean(element.isPositive, "pCurveOrien");
      stream.WriteLong(element.edgeIndex, "edgeIndex");
    }
    pack.Stream(stream);
  }
  stream.WriteDouble(tolerance_, "thinLoopTol");
}

// Rebuilds an operator from what WriteInput wrote. The elements are made first with their flags
// alone, and get their curves and limits once the pack has been read.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekThinLoopDetector(VekOzmStream& stream, short /*level*/,
                                                                     short /*version*/) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const int count = stream.Read<int>();
  VekListValPCurveDataElement loop;
  double tolerance = 0;
  // Without curves there is no pack, and so no factory and no scale: the tolerance is read as it
  // stands and the operator gets a null factory.
  if (count <= 0) {
    stream.ReadDouble(tolerance, "thinLoopTol");
    return VekCreateThinLoopDetector(nullptr, configuration, tolerance, loop);
  }
  for (int i = 0; i < count; ++i) {
    PCurveDataElement element;
    const bool isPositive = stream.Read<bool>();
    stream.ReadLong(element.edgeIndex, "edgeIndex");
    element.isPositive = isPositive;
    loop.Append(element);
  }
  VekPackedInput input(stream, configuration);
  if (VekReportIf(!input.factory)) return nullptr;
  // The tolerance can only be read after the pack, both because it follows it in the stream and
  // because the scale comes with the unpacked input.
  ScaleManager::ReadDouble(input.scale.get(), stream, 1, tolerance, "thinLoopTol");
  // Curves are matched to elements by position alone, so the pack has to hold exactly one curve
  // for each element and no other geometry.
  if (input.pack.GetNumberOfCurves() == count && input.pack.GetNumberOfGeometry() == count)
    for (PCurveDataElement& element : loop) {
      VekCurve* const curve = input.pack.GetCurve(element.limits);
      // The pack hands out general curves and static_cast checks nothing, so the type is tested
      // before the cast.
      if (VekReportIf(!curve->IsATypeOf(VekPCurve::kType))) return nullptr;
      element.pCurve = static_cast<VekPCurve*>(curve);
    }
  // The new operator is passed on inside a unique_ptr, so its ownership moves to HandOver together
  // with the unpacked input.
  return input.HandOver(
      std::unique_ptr<VekThinLoopDetector>(VekCreateThinLoopDetector(input.factory, configuration, tolerance, loop)));
}
// Built during static initialisation, which ties the loader to the operator's name. The name must
// stay equal to the one given to VekTimedOperator in the class declaration.
static const VekReplayLoader loader("VekThinLoopDetector", &VekLoadVekThinLoopDetector);

VekOzmOperator::VekCheckDiagnostic VekThinLoopDetectorImp::CheckInput(VekOzmOutput& out) {
  // The checks sit in a lambda so that each early return still passes through the lines that set
  // inputCheck_, on which ValidateOutput depends.
  const auto check = [&] {
    if (IsNegative(tolerance_)) {
      out << " *** Error: The tolerance that is used to detect thin loops is negative.\n";
      return VekCheckError;
    }
    // CheckGaps relies on this test: for an empty loop it would find no junction and take the root
    // of its start value -1.
    if (loop_.Size() < 2) {
      out << " *** Error: There are fewer than two p-curves in the input loop.\n";
      return VekCheckError;
    }
    bool hasWarning = false;
    // The first curve with an error ends the check, while warnings are only remembered so that the
    // later curves are still looked at.
    for (int i = 1; i <= loop_.Size(); ++i) {
      const VekCheckDiagnostic found = CheckPCurve(i, out);
      hasWarning = hasWarning || found == VekCheckWarning;
      if (found != VekCheckError) continue;
      out << " *** Error: At least one error was obtained during the checking of the p-curves in the input loop.\n";
      return VekCheckError;
    }
    if (hasWarning)
      out << " *** Error: At least one warning was obtained during the checking of the p-curves in the input loop.\n";
    const VekCheckDiagnostic gaps = CheckGaps(out);
    // The worse result wins: a curve warning with small gaps stays a warning, but a large gap
    // turns it into an error.
    return gaps != VekCheckOK ? gaps : hasWarning ? VekCheckWarning : VekCheckOK;
  };
  const VekCheckDiagnostic result = check();
  // A warning counts as passed, so the output is still validated for such input.
  inputCheck_ = result == VekCheckError ? InputCheck::Failed : InputCheck::Passed;
  return result;
}

// Runs the curve checker on one p-curve and turns its counts into one diagnostic. Errors outrank
// warnings: if there are both, only the errors are reported here.
VekOzmOperator::VekCheckDiagnostic VekThinLoopDetectorImp::CheckPCurve(int i, VekOzmOutput& out) {
  const VekPCurve* const curve = loop_[i].pCurve;
  const std::unique_ptr<VekCheckCurve> checker(VekCreateCheckCurve(GetFactory(), configuration_.Get(), curve));
  if (!checker) return VekCheckError;
  // The whole p-curve is checked, not just the stretch that the loop uses.
  checker->SetLimits(curve->GetMaxLimits());
  checker->SetOutput(out);
  checker->SetAdvancedMode();
  checker->Run();
  // Picks the wording by count: 1 gives "1 error was found", 2 gives "2 errors were found".
  const auto tell = [&](int count, const char* one, const char* several) {
    out << " With the curve checker, " << count << (count == 1 ? one : several) << " found for the p-curve with tag "
        << static_cast<int>(curve->GetPersistentTag()) << ".\n";
  };
  if (const int errors = checker->GetNumberOfErrors(); errors > 0) {
    tell(errors, " error was", " errors were");
    return VekCheckError;
  }
  if (const int warnings = checker->GetNumberOfWarnings(); warnings > 0) {
    tell(warnings, " warning was", " warnings were");
    return VekCheckWarning;
  }
  return VekCheckOK;
}

// Measures the distance at each junction, including the one that closes the loop, and compares the
// largest with the tolerance. The two points of that junction are kept for display.
VekOzmOperator::VekCheckDiagnostic VekThinLoopDetectorImp::CheckGaps(VekOzmOutput& out) {
  const int n = loop_.Size();
  // Starts below zero so that even a gap of 0 at the first junction counts as larger and fills
  // `ends`.
  double largest = -1;
  VekMathPoint ends[2];
  for (int i = 1; i <= n; ++i) {
    // The first curve is paired with the last: for n = 3 the pairs are (3, 1), (1, 2) and (2, 3).
    // EvalEnd follows the way that the loop runs, so reversed curves give the proper end.
    const VekMathPoint before = EvalEnd(loop_[i == 1 ? n : i - 1], true), after = EvalEnd(loop_[i], false);
    const double square = before.SquareDistanceTo(after);
    // Squares are compared to spare a root for each junction. A gap that is larger by rounding
    // alone does not replace an earlier one.
    if (IsAbove(square, largest)) largest = square, ends[0] = before, ends[1] = after;
  }
  const double gap = std::sqrt(largest);
  out << " The largest gap in the input loop of p-curves is " << gap << ".\n";
  // A gap equal to the tolerance passes: 0.1 against 0.1 is not above it.
  if (!IsAbove(gap, tolerance_)) return VekCheckOK;
  out << " *** Error: The gap in the input loop of p-curves is large (i.e., greater than " << tolerance_ << ").\n";
  if (GetFactory()) VekGeoOpDebug::DrawLine(GetFactory(), ends[0], ends[1]);
  return VekCheckError;
}

// --- Results

void VekThinLoopDetectorImp::WriteOutput(VekOzmStream& stream) {
  // The outcome comes first, then for each list its size and its tags. ValidateOutput and the
  // stream version of DumpOutput read in this order.
  stream.WriteLong(outcome_, "outcome");
  const VekListPtrVekPCurve* const lists[3] = {&sides_[0], &sides_[1], &unused_};
  for (int k = 0; k < 3; ++k) {
    stream.WriteLong(lists[k]->Size(), kLists[k].sizeLabel);
    // No scale manager is passed, so the curve's own tag is recorded. ValidateOutput maps scaled
    // copies back to their originals before it compares.
    for (const VekPCurve* curve : *lists[k]) stream.WriteLong(GetTag(nullptr, curve), "pCurveTag");
  }
}

VekOzmOperator::VekCheckDiagnostic VekThinLoopDetectorImp::CheckOutput(VekOzmOutput& out) {
  const VekListPtrVekPCurve* const lists[3] = {&sides_[0], &sides_[1], &unused_};
  const char* const names[3] = {" p-curves on the first side of a thin loop",
                                " p-curves on the second side of a thin loop", "unused p-curves"};
  for (int k = 0; k < 3; ++k)
    for (int i = 1; i <= lists[k]->Size(); ++i) {
      const VekPCurve* const curve = (*lists[k])[i];
      // The null test comes first because the limits are asked from the curve itself. The first
      // bad curve ends the check.
      if (curve && !curve->GetMaxLimits().IsEmpty()) continue;
      if (curve)
        out << "The maximum limits of P-curve Number " << i << " in the list of " << names[k] << " are empty.\n";
      else
        out << "P-curve Number " << i << " in the list of " << names[k] << " is null.\n";
      out << " *** Error: At least one error was obtained during the checking of the p-curves in the output lists.\n";
      return VekCheckError;
    }
  return VekCheckOK;
}

// Compares the current results with the recorded ones and returns 1 if they agree. It returns 0 at
// the first difference and leaves the rest of the record unread.
uchar VekThinLoopDetectorImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  // CheckInput sets inputCheck_, so the next test works whether or not the caller checked the
  // input before.
  if (inputCheck_ == InputCheck::Missing) {
    out << " The input check is being performed (as it was not performed before the output validation).\n";
    CheckInput(out);
  }
  // Results for bad input are not compared: the method returns 1 without reading the record.
  if (inputCheck_ == InputCheck::Failed) {
    out << " *** Warning: As the input check has failed, the output validation is not performed.\n";
    return 1;
  }
  int recorded = stream.Read<int>();
  if (recorded != outcome_) {
    out << " *** Error: The current outcome is incorrect (it has changed from " << recorded << " to " << int{outcome_}
        << ").\n";
    return 0;
  }
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  const VekListPtrVekPCurve* const lists[3] = {&sides_[0], &sides_[1], &unused_};
  for (int k = 0; k < 3; ++k) {
    stream.ReadLong(recorded, kLists[k].sizeLabel);
    // The sizes must agree before the tags are read, because the loop below reads one tag for each
    // curve of the current list, not of the recorded one.
    if (recorded != lists[k]->Size()) {
      out << " *** Error: The number of p-curves in at least one output list was different (from " << recorded << " to "
          << lists[k]->Size() << ").\n";
      return 0;
    }
    // Tags are compared place by place, so the same curves in another order count as a difference.
    for (const VekPCurve* curve : *lists[k]) {
      stream.ReadLong(recorded, "pCurveTag");
      const int tag = GetTag(scale, curve);
      if (recorded == tag) continue;
      out << " *** Error: The tag of at least one p-curve in an output list was different (from " << recorded << " to "
          << tag << ").\n";
      return 0;
    }
  }
  return 1;
}

// --- Dumps

void VekThinLoopDetectorImp::Dump(VekOzmOutput& out) {
  out << "\n Tolerance for detecting thin loops: " << tolerance_
      << "\n Number of p-curves in input loop: " << loop_.Size() << "\n";
  if (loop_.Size() > 0) out << "   P-curves in input loop:- \n";
  for (int i = 1; i <= loop_.Size(); ++i) {
    const PCurveDataElement& element = loop_[i];
    out << "     " << i << ": " << VekGeoOpDebug::StringForID(element.pCurve) << ":-\n"
        << "           limits are [" << element.limits.GetLowParam() << ", " << element.limits.GetHighParam() << "],\n"
        << "           p-curve orientation is " << (element.isPositive ? "positive" : "negative") << ",\n"
        << "           edge index is " << element.edgeIndex << ".\n";
  }
}

void VekThinLoopDetectorImp::DumpOutput(VekOzmOutput& out) {
  WriteOutcome(out, outcome_);
  const VekListPtrVekPCurve* const lists[3] = {&sides_[0], &sides_[1], &unused_};
  for (int k = 0; k < 3; ++k) {
    out << " Number of " << kLists[k].name << ": " << lists[k]->Size() << "\n";
    if (lists[k]->Size() > 0) out << "   Data for " << kLists[k].name << ":- \n";
    for (int i = 1; i <= lists[k]->Size(); ++i) {
      VekPCurve* const curve = (*lists[k])[i];
      // The output lists hold bare curves without the limits from the loop, so the maximum limits
      // are shown.
      const VekCrvLimits limits = curve->GetMaxLimits();
      out << "     " << i << ": " << VekGeoOpDebug::StringForID(curve) << ", maximum limits are ["
          << limits.GetLowParam() << ", " << limits.GetHighParam() << "].\n";
      VekGeoOpDebug::ShowAndExplicit(curve);
    }
  }
  // The point is drawn only if a place where the sides part was stored and there is a factory to
  // draw with.
  if (problem_ && GetFactory()) VekGeoOpDebug::DrawPoint(GetFactory(), *problem_);
}

// Shows what the record holds, not the results of this operator. Only tags can be listed, since
// the output record holds no geometry.
void VekThinLoopDetectorImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  out << " Stream version: " << version << "\n";
  int recorded = stream.Read<int>();
  WriteOutcome(out, recorded);
  for (const OutputList& list : kLists) {
    int count = 0;
    stream.ReadLong(count, list.sizeLabel);
    out << " Number of " << list.name << ": " << count << "\n";
    if (count > 0) out << "   Tags of " << list.name << ":- \n";
    // The tags have to be read one by one even just to reach the size of the next list.
    for (int i = 1; i <= count; ++i) {
      stream.ReadLong(recorded, "pCurveTag");
      out << "     " << i << ": " << recorded << "\n";
    }
  }
}
