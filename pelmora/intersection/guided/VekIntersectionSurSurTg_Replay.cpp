// Record, replay and dumps of the tangent intersection.

#include "VekCrvParam.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekSurSurTgState.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  kHasInputTolerance = 2,
  kHasThreshold = 3,
  // From here on the styled inits follow the tolerances. Earlier records have the end types first
  // and the inits among the limits.
  kHasStyles = 4,
  kHasRelimitMode = 5,
  kHasInitNumbers = 6,
  kHasExtrapolation = 7,
  kHasExtrapolationLength = 8,
  kHasQualityTolerance = 9,
  kHasOverlapCheck = 10,
  // From here on a record has a flag for each kind of curve and one geometry pack; before, it had
  // five geometries of a single curve. Nothing is read differently at 11, so such a record reads
  // like one of version 10.
  kHasAllCurves = 12,
  kHasBoxesAtSingularInits = 13,
  // Stands for two items: the last flag of the inputs and the second flag of the results.
  kHasSecondMainCurve = 14,
  // Must grow with each item added to the record, as the loader is registered with it.
  kNewest = 14,
};

}  // namespace

const VekString* VekIntersectionSurSurTg::GetOperatorId() { return VekIdOf<"VekIntersectionSurSurTg">(); }
VekSoftwareConfiguration* VekIntersectionSurSurTg::GetSoftwareConfiguration() const {
  return state_->configuration.Get();
}
// --- Inputs

void VekIntersectionSurSurTg::WriteInput(VekOzmStream& stream) {
  // The order of these calls is the format. The loader reads as far as the configuration and
  // ReadInput takes over from the input tolerance, so a new item belongs at the end, with a
  // version of its own.
  const VekSurSurTgState& in = *state_;
  VekGeometry* const geometry[4] = {in.surfaces[0], in.surfaces[1], const_cast<VekPCurve*>(in.guides[0]),
                                    const_cast<VekPCurve*>(in.guides[1])};
  stream.WriteLong(4);
  stream.WriteGeometryZ9(geometry, 4, "InputGeometry");
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(in.limits[i], in.surfaces[i]);
  for (int i = 0; i < 2; ++i) stream.WriteCrvLimits(in.guideLimits[i], in.guides[i]);
  stream.WriteShort(in.orientation);
  VekExtOzmReplay::StreamConfig(in.configuration.Get(), stream);
  stream.WriteDouble(in.inputTolerance), stream.WriteDouble(in.threshold);
  stream.WriteShort(in.style);
  if (in.style == VekSurSurTgState::Ends) {
    for (int i = 0; i < 2; ++i) {
      // An end that was never given goes out as type 1, since 0 promises a usable place and
      // ReadInput marks both ends as set. An end with a place and type 0 stays 0.
      stream.WriteShort(in.ends[i].isSet || in.ends[i].type != 0 ? in.ends[i].type : short{1});
      // The index i serves twice: after the type of end i come the places of both ends on surface
      // i. So the order is type 0, start and end on the first surface, type 1, start and end on
      // the second.
      for (const auto& end : in.ends) stream.WriteSurParam(end.onSurface[i], in.surfaces[i]);
    }
  } else {
    // Also taken when no init was given at all; the count is then 0.
    stream.WriteLong(static_cast<int>(in.inits.size()));
    for (const VekSurSurTgInit& init : in.inits) {
      for (int i = 0; i < 2; ++i) stream.WriteSurParam(init.onSurface[i], in.surfaces[i]);
      stream.WriteShort(init.guidePosition);
      if (in.style != VekSurSurTgState::List) continue;
      stream.WriteShort(init.kind);
      // The kind has to be written before these, because it tells the reader whether they follow.
      for (int i = 0; i < 2 && init.KnowsGuides(); ++i) stream.WriteCrvParam(init.onGuide[i], in.guides[i]);
    }
  }
  stream.WriteShort(in.relimitMode);
  stream.WriteBoolean(in.isExtrapolated);
  stream.WriteDouble(in.extrapolation), stream.WriteDouble(in.qualityTolerance);
  stream.WriteBoolean(in.checksOverlap);
  // Holds a place in the record; ReadInput reads it from version 13 on and drops it.
  stream.WriteBoolean(0);  // boxes around singular inits
  stream.WriteBoolean(in.mayTryAgain);
}

// Runs on a newly built operator, which already has its surfaces, guides and limits. The scale
// manager is tied to the operator here, and the destructor deletes it. Lengths and parameters are
// read through it, but the threshold is not, being a sine.
void VekIntersectionSurSurTg::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  VekGeoQBRScaleManager::SetScaleManager(this, scale);
  VekSurSurTgState& in = *state_;
  const auto readParam = [&](int i, VekSurParam& param) {
    VekGeoQBRScaleManager::ReadSurParam(scale, stream, in.surfaces[i], param);
  };
  // The constructor may have switched this on by the level. Records before version 14 know nothing
  // of a second try, so they replay without one.
  in.mayTryAgain = false;
  double tolerance = in.inputTolerance;
  if (version >= kHasInputTolerance) VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, tolerance);
  // Also sets the quality tolerance. It must therefore come before the recorded quality is read
  // below, and it gives records before version 9 the same value for both.
  SetInputTol(tolerance);
  if (version >= kHasThreshold) stream.ReadDouble(in.threshold);
  // The loader hands the ends of such records over after this call.
  if (version < kHasStyles) return;  // these have their inits before the rest
  short style = stream.Read<short>();
  in.style = static_cast<VekSurSurTgState::Style>(style);
  if (in.style == VekSurSurTgState::Ends) {
    for (int i = 0; i < 2; ++i) {
      stream.ReadShort(in.ends[i].type);
      in.ends[i].isSet = true;
      // Both ends on surface i, in the same crossed order in which WriteInput puts them.
      for (auto& end : in.ends) readParam(i, end.onSurface[i]);
    }
  } else {
    const int n = stream.Read<int>();
    for (int k = 0; k < n; ++k) {
      VekSurSurTgInit init{};
      for (int i = 0; i < 2; ++i) readParam(i, init.onSurface[i]);
      stream.ReadShort(init.guidePosition);
      // Stays so for inits recorded without a kind, that is, before version 9 or in another style
      // than the list.
      init.kind = VekSurSurTgInit::Other;
      if (in.style == VekSurSurTgState::List && version >= kHasQualityTolerance) {
        stream.ReadShort(init.kind);
        for (int i = 0; i < 2 && init.KnowsGuides(); ++i)
          VekGeoQBRScaleManager::ReadCrvParam(scale, stream, in.guides[i], init.onGuide[i]);
      }
      in.inits.push_back(init);
    }
  }
  uchar flag = 0;
  if (version >= kHasRelimitMode) stream.ReadShort(in.relimitMode);
  if (version >= kHasExtrapolation) stream.ReadBoolean(flag), SetExtrapolation(flag);
  if (version >= kHasExtrapolationLength) VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, in.extrapolation);
  if (version >= kHasQualityTolerance) VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, in.qualityTolerance);
  if (version >= kHasOverlapCheck) stream.ReadBoolean(flag), in.checksOverlap = flag;
  // Read only to bring the stream to the next item; the value is not used.
  if (version >= kHasBoxesAtSingularInits) stream.ReadBoolean(flag);
  if (version >= kHasSecondMainCurve) stream.ReadBoolean(flag), in.mayTryAgain = flag;
}

// Builds the operator in three steps: geometry and limits from the stream, then the constructor,
// then ReadInput for the rest. Null where the geometry is missing or is not two surfaces followed
// by two guides. The caller owns the result.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionSurSurTg(VekOzmStream& stream, short, short version) {
  stream.Read<int>();  // the number of objects, which is known
  VekScaledInput input(stream, "InputGeometry", "VekIntersectionSurSurTg", 4);
  if (!input.geometry) return nullptr;
  VekGeoQBRScaleManager* const scale = input.scale.get();
  VekSurface* surfaces[2];
  const VekPCurve* guides[2];
  for (int i = 0; i < 2; ++i) {
    VekGeometry *const surface = input.all[i], *const guide = input.all[2 + i];
    // All types are tested before the operator exists, so there is nothing to undo on a mismatch.
    if (!surface->IsATypeOf(VekSurface::kType) || !guide->IsATypeOf(VekPCurve::kType)) return nullptr;
    surfaces[i] = VekReadAs<VekSurface>(surface), guides[i] = VekReadAs<VekPCurve>(guide);
  }
  VekSurLimits limits[2];
  VekCrvLimits guideLimits[2];
  // Type 1 means that no place was recorded for the end, type 0 that one was.
  short endTypes[2] = {1, 1}, orientation;
  VekSurParam ends[2][2];
  if (version < kHasStyles)
    for (short& type : endTypes) stream.ReadShort(type);
  // Older records keep together what belongs to one side. With end types 0 and 1 that is: surface
  // limits, guide limits and the start on the first surface, then the same for the second. Newer
  // ones have both surface limits here and both guide limits after them.
  for (int i = 0; i < 2; ++i) {
    VekGeoQBRScaleManager::ReadSurLimits(scale, stream, surfaces[i], limits[i]);
    if (version >= kHasStyles) continue;
    VekGeoQBRScaleManager::ReadCrvLimits(scale, stream, guides[i], guideLimits[i]);
    for (int end = 0; end < 2; ++end)
      if (endTypes[end] == 0) VekGeoQBRScaleManager::ReadSurParam(scale, stream, surfaces[i], ends[end][i]);
  }
  for (int i = 0; i < 2 && version >= kHasStyles; ++i)
    VekGeoQBRScaleManager::ReadCrvLimits(scale, stream, guides[i], guideLimits[i]);
  stream.ReadShort(orientation);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  auto op = std::make_unique<VekIntersectionSurSurTg>(input.factory, configuration, surfaces[0], surfaces[1], guides[0],
                                                      guides[1], limits[0], limits[1], guideLimits[0], guideLimits[1],
                                                      orientation);
  // The operator takes over the scale manager with this call, so the input must let go of it.
  op->ReadInput(stream, version, input.scale.release());
  // ReadInput left these records without a style; the two setters make it that of inits by end. A
  // place is set only where the type says that one was read.
  for (short end = 0; end < 2 && version < kHasStyles; ++end) {
    op->SetInitType(end, endTypes[end]);
    if (endTypes[end] == 0) op->SetInit(end, ends[end][0], ends[end][1]);
  }
  return op.release();
}
// Registers the loader under the operator's name during static initialization, before any replay
// can ask for it.
static const VekReplayLoader loader("VekIntersectionSurSurTg", &VekLoadVekIntersectionSurSurTg, kNewest);

// --- Results

namespace {

using Op = VekIntersectionSurSurTg;

// Which curves there are: both forms of the main curve, and both outer ones.
struct Delivered {
  // The first flag stands for a single main curve as well as for the first of two. Only the second
  // flag tells these cases apart.
  explicit Delivered(const VekSurSurTgState& state)
      : flags{state.FindCurve(Op::MainEdge) || state.FindCurve(Op::MainEdgeMulti1),
              state.FindCurve(Op::MainEdgeMulti2) != nullptr, state.FindCurve(Op::MainEdgeOutStart) != nullptr,
              state.FindCurve(Op::MainEdgeOutEnd) != nullptr} {}
  int Count() const { return flags[0] + flags[1] + flags[2] + flags[3]; }
  bool flags[4];
};

// The order of a record: main curves, outer ones, parts between singular points.
std::vector<VekSurSurTgResultCurve*> ListCurves(const VekSurSurTgState& state) {
  // Writing, checking and dumping share this order, so that the n-th list of inits belongs to the
  // n-th curve of the pack. FindCurve passes over cut parts, hence none is listed twice.
  std::vector<VekSurSurTgResultCurve*> list;
  for (const auto kind :
       {Op::MainEdge, Op::MainEdgeMulti1, Op::MainEdgeMulti2, Op::MainEdgeOutStart, Op::MainEdgeOutEnd})
    if (VekSurSurTgResultCurve* const curve = state.FindCurve(kind)) list.push_back(curve);
  for (size_t i = 0; i < state.curves.size(); ++i)
    if (state.GetCurve(i)->GetCutCount() > 0) list.push_back(state.GetCurve(i));
  return list;
}

// What is recorded must stay in the model; `keep` does so with the ends.
void Fill(VekGeometryPack& pack, const std::vector<VekSurSurTgResultCurve*>& curves, bool keep) {
  for (VekSurSurTgResultCurve* const curve : curves) {
    pack.AddCurve(curve->GetEdgeCurve(1));
    // Cut parts and kinds below MainEdge are recorded without their curves on the surfaces.
    const bool isMain = curve->GetResultKind() >= Op::MainEdge && curve->GetCutCount() == 0;
    for (int side = 0; side < 2 && isMain; ++side) pack.AddCurve(curve->GetPCurve(side, 1));
    // Two points for each curve, start before end; the dump of a record counts on this when it
    // takes them out in pairs.
    VekPointOnEdgeCurve* ends[2];
    curve->GetEdgePoints(ends[0], ends[1], keep);
    for (const VekPointOnEdgeCurve* end : ends) pack.AddPoint(end);
  }
}

// The count comes first, then as many numbers. They are added to those already in the set.
void ReadNumbers(VekOzmStream& stream, VekMathSetOfLongs& numbers) {
  int number;
  const int n = stream.Read<int>();
  for (int i = 0; i < n; ++i) stream.ReadLong(number), numbers.AddElement(number);
}

// The order counts: 1, 2 and 2, 1 are different.
bool IsSame(const VekMathSetOfLongs& a, const VekMathSetOfLongs& b) {
  bool isSame = a.GetNumberOfElements() == b.GetNumberOfElements();
  for (int i = 0; i < a.GetNumberOfElements() && isSame; ++i) isSame = a.GetElement(i) == b.GetElement(i);
  return isSame;
}

// Before version 12 there was one curve at most. False: none.
bool ReadOneCurve(VekOzmStream& stream, int version, VekGeometry* geometry[5], VekMathSetOfLongs& numbers) {
  // Where no curve was recorded, nothing follows the flag, and the geometry and numbers of the
  // caller stay untouched.
  const bool isThere = stream.Read<bool>();
  if (!isThere) return false;
  stream.Read<int>();  // the number of objects, which is known
  stream.ReadGeometryZ9(geometry, 5, "OutputGeometry");
  // Before version 6 the set stays empty, so callers must not compare it then.
  if (version >= kHasInitNumbers) ReadNumbers(stream, numbers);
  return true;
}

void DumpCurve(VekOzmOutput& out, const VekGeometry* edge, const VekGeometry* start, const VekGeometry* end,
               const VekMathSetOfLongs& inits) {
  // Happens for a record without a curve, as its reader starts from an array of nulls.
  if (!edge) {
    out << "No result.\n";
    return;
  }
  out << "EdgeCurve: " << VekGeoOpDebug::StringForID(edge) << "\nStartPOEC: " << VekGeoOpDebug::StringForID(start)
      << "\nEndPOEC: " << VekGeoOpDebug::StringForID(end) << "\nInitsCrossed:";
  for (int i = 0; i < inits.GetNumberOfElements(); ++i) out << " " << inits.GetElement(i);
  out << "\n";
}

const char* GetTitle(Op::VekSurSurTgResultCurveType kind) {
  switch (kind) {
    case Op::MainEdgeOutStart:
      return "\nStart Out Domain";
    case Op::MainEdgeOutEnd:
      return "\nEnd Out Domain";
    case Op::MainEdge:
      return "\nDomain IntraGuide";
    case Op::MainEdgeMulti1:
      return "\nDomain IntraGuide(1)";
    case Op::MainEdgeMulti2:
      return "\nDomain IntraGuide(2)";
  }
  return "\nERROR";
}

}  // namespace

void VekIntersectionSurSurTg::WriteOutput(VekOzmStream& stream) {
  // The record is made of four flags, the number of cut parts, a list of inits for each curve and
  // a pack with the geometry of all. ValidateOutput and the dump of a record read it in the same
  // order.
  const Delivered delivered(*state_);
  for (const bool flag : delivered.flags) stream.WriteBoolean(flag);
  // What the flags do not cover: with one main curve and two cut parts there are 3 curves, 1 of
  // them flagged, so 2 is written.
  stream.WriteLong(static_cast<int>(state_->curves.size()) - delivered.Count());
  const std::vector<VekSurSurTgResultCurve*> curves = ListCurves(*state_);
  for (const VekSurSurTgResultCurve* const curve : curves) {
    stream.WriteLong(static_cast<int>(curve->GetInits().size()));
    for (const auto& init : curve->GetInits()) stream.WriteLong(init.number);
  }
  VekGeometryPack pack(state_->configuration.Get(), GetFactory());
  Fill(pack, curves, true);
  pack.Stream(stream);
}

// Reads the record in step with the results at hand and returns 1 only if both agree. As the
// stream can only be followed item by item, the number of curves is settled before the lists of
// inits and the geometry are read.
uchar VekIntersectionSurSurTg::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // A scaled replay under a closed configuration counts as valid without any comparison.
  if (scale && VekGeoQBRScaleManager::IsClosedConfig(state_->configuration.Get(), out)) return 1;
  out << "******************\n** CheckOutput  **\n******************\n";
  const std::vector<VekSurSurTgResultCurve*> curves = ListCurves(*state_);
  if (version < kHasAllCurves) {
    VekGeometry* geometry[5] = {};
    VekMathSetOfLongs recorded, numbers;
    VekSurSurTgResultCurve* const main = state_->FindCurve(MainEdge);
    // The record has to be read in either case, so this call stands first. What is compared is
    // whether there is a curve and, from version 6 on, which inits it crossed.
    if (ReadOneCurve(stream, version, geometry, recorded) != (main != nullptr)) return 0;
    if (main) main->GetInitNumbers(numbers);
    return !main || version < kHasInitNumbers || IsSame(numbers, recorded);
  }
  const Delivered delivered(*state_);
  uchar isValid = 1;
  int recordedCount = 0;
  for (int i = 0; i < 4; ++i) {
    uchar flag;
    // A second main curve found now still shows up in the count below: the record has 1 curve, the
    // results have 2.
    if (i == 1 && version < kHasSecondMainCurve) continue;  // there was one main curve
    stream.ReadBoolean(flag);
    // A wrong flag does not end the loop, since all flags have to be read before the count can be
    // compared.
    isValid &= flag == delivered.flags[i], recordedCount += flag;
  }
  const int others = stream.Read<int>();
  if (recordedCount + others != static_cast<int>(curves.size())) {
    out << "\nDifferent number of new and ref curves";
    return 0;
  }
  if (!isValid) return 0;
  // Sized by the present curves, which is right only because the count has just been found equal.
  std::vector<VekMathSetOfLongs> recordedNumbers(curves.size());
  for (VekMathSetOfLongs& numbers : recordedNumbers) ReadNumbers(stream, numbers);
  if (!curves.empty()) {
    VekGeometryPack recorded(state_->configuration.Get(), nullptr), current(state_->configuration.Get(), GetFactory());
    recorded.UnStream(stream, scale != nullptr);
    // Nothing is kept here, as a check must not leave the ends in the model.
    Fill(current, curves, false);
    const double resolution = GetFactory()->GetResolution();
    isValid = current.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
    out << "\nGeometry pack comparision of curves is " << (isValid ? "OK" : "KO");
  }
  // Entered only if the geometry agreed. Both sides follow the order of ListCurves, so equal
  // indices mean the same curve.
  for (size_t i = 0; i < curves.size() && isValid; ++i) {
    VekMathSetOfLongs numbers;
    curves[i]->GetInitNumbers(numbers);
    // Equal inits in another order count as a difference too.
    if (IsSame(numbers, recordedNumbers[i])) continue;
    out << (numbers.GetNumberOfElements() == recordedNumbers[i].GetNumberOfElements()
                ? "Curves crossed different inits"
                : "New and ref curves crossed a different number inits");
    isValid = 0;
  }
  return isValid;
}

// --- Dumps

void VekIntersectionSurSurTg::Dump(VekOzmOutput& out) {
  const VekSurSurTgState& in = *state_;
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, in.configuration.Get());
  const auto param = [](const VekSurParam& p) { return VekGeoOpDebug::StringFromSurParam(p); };
  for (int i = 0; i < 2; ++i)
    out << "Surface-" << i << ": " << VekGeoOpDebug::StringForID(in.surfaces[i])
        << "   limits: " << VekGeoOpDebug::StringFromSurLimits(in.limits[i], 1) << "\n";
  for (int i = 0; i < 2; ++i)
    out << "pCurve guide-" << i << "    limits: " << in.guideLimits[i].GetLowParam() << ", "
        << in.guideLimits[i].GetHighParam() << "\n";
  out << "Input tol = " << in.inputTolerance << "\nInput threshold = " << in.threshold
      << "\nQuality tol: " << in.qualityTolerance << "\n\nInits: (style " << int{in.style} << ")\n";
  // For inits by end this loop is skipped, and the loop over the two ends below prints them
  // instead.
  for (size_t i = 0; i < in.inits.size() && in.style != VekSurSurTgState::Ends; ++i) {
    const VekSurSurTgInit& init = in.inits[i];
    out << "  Init " << static_cast<int>(i) << " " << param(init.onSurface[0]) << ", " << param(init.onSurface[1])
        << ", guide_pos =  " << int{init.guidePosition};
    if (in.style == VekSurSurTgState::List) out << ", clever_pos = " << int{init.kind};
    if (in.style == VekSurSurTgState::List && init.KnowsGuides())
      out << ", crv-param(1) = " << init.onGuide[0].GetParam() << ", crv-param(2) = " << init.onGuide[1].GetParam();
    out << "\n";
  }
  for (int end = 0; end < 2 && in.style == VekSurSurTgState::Ends; ++end) {
    out << (end ? "\nInitType[1] = " : "InitType[0] = ") << int{in.ends[end].type};
    // Only type 0 comes with a place, so for the others the parameters are not shown.
    if (in.ends[end].type == 0)
      out << (end ? "  EndSurParams: " : "  StartSurParams: ") << param(in.ends[end].onSurface[0])
          << (end ? "\n              : " : "\n                : ") << param(in.ends[end].onSurface[1]);
    else
      out << " (unspecified init type)";
  }
  out << "\nRelimit mode: " << int{in.relimitMode} << "\nCheckSurfsOverlap: " << int{in.checksOverlap}
      << "\nMayTryAgain: " << int{in.mayTryAgain} << "\n";
}

void VekIntersectionSurSurTg::DumpOutput(VekOzmOutput& out) {
  const std::vector<VekSurSurTgResultCurve*> curves = ListCurves(*state_);
  // Cut parts are listed last, so the last curve tells whether there are any.
  const bool isCut = !curves.empty() && curves.back()->GetCutCount() > 0;
  if (isCut) out << "\nCut on singularities\n";
  // Main curves are listed first. If the first one is of a lower kind, there are only outer
  // curves; they are still dumped after this line.
  if (curves.empty() || (!isCut && curves.front()->GetResultKind() < MainEdge)) out << "\nNo Result";
  for (VekSurSurTgResultCurve* const curve : curves) {
    VekMathSetOfLongs numbers;
    curve->GetInitNumbers(numbers);
    VekPointOnEdgeCurve* ends[2];
    // A dump must not keep the ends in the model, hence false.
    curve->GetEdgePoints(ends[0], ends[1], false);
    if (curve->GetCutCount() == 0) out << GetTitle(curve->GetResultKind()) << "\n";
    DumpCurve(out, curve->GetEdgeCurve(1), ends[0], ends[1], numbers);
    out << "CrvParams on edge curve:";
    // The parameters follow the order of the init numbers printed just before, so the two rows can
    // be read in columns.
    for (int i = 0; i < numbers.GetNumberOfElements(); ++i) {
      VekCrvParam at;
      curve->GetExitPoint(numbers.GetElement(i), at);
      out << " " << at.GetParam();
    }
    out << "\n";
  }
}

// Shows what a record holds, not what the operator has computed; of the state only the
// configuration is used.
void VekIntersectionSurSurTg::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  if (version < kHasAllCurves) {
    // Must start as nulls, because a record without a curve leaves it so and DumpCurve then
    // reports no result. Entry 0 is the edge curve, 3 and 4 are its ends.
    VekGeometry* geometry[5] = {};
    VekMathSetOfLongs numbers;
    ReadOneCurve(stream, version, geometry, numbers);
    DumpCurve(out, geometry[0], geometry[3], geometry[4], numbers);
    return;
  }
  std::vector<VekSurSurTgResultCurveType> kinds;  // of curves along the whole guides
  // MainEdgeMulti1 is not among these, since the first flag is the same for it and for a single
  // main curve.
  for (const auto kind : {MainEdge, MainEdgeMulti2, MainEdgeOutStart, MainEdgeOutEnd}) {
    uchar flag;
    if (kind == MainEdgeMulti2 && version < kHasSecondMainCurve) continue;  // there was one main curve
    stream.ReadBoolean(flag);
    if (flag) kinds.push_back(kind);
  }
  // A second main curve means that the first was one of two. Flags 1, 1, 0, 0 give MainEdge and
  // MainEdgeMulti2, and the former becomes MainEdgeMulti1.
  if (kinds.size() > 1 && kinds[1] == MainEdgeMulti2) kinds[0] = MainEdgeMulti1;
  const int others = stream.Read<int>();
  // One list for each flagged curve, followed by those of the cut parts.
  std::vector<VekMathSetOfLongs> numbers(kinds.size() + static_cast<size_t>(others));
  for (VekMathSetOfLongs& list : numbers) ReadNumbers(stream, list);
  VekGeometryPack pack(state_->configuration.Get(), nullptr);
  if (!numbers.empty()) pack.UnStream(stream, 0);
  // The pack also holds the curves on the surfaces, which must be left out for the edges to line
  // up with the lists of inits.
  std::vector<const VekCurve*> edges;
  for (int i = 0; i < pack.GetNumberOfCurves(); ++i)
    if (const VekCurve* const curve = pack.GetCurve(); curve->IsATypeOf(VekEdgeCurve::kType)) edges.push_back(curve);
  for (size_t i = 0; i < numbers.size() && i < edges.size(); ++i) {
    // Points come out in the order in which Fill put them in, so each round has to take exactly
    // two, the start first.
    const VekPoint* const start = pack.GetPoint();
    const VekPoint* const end = pack.GetPoint();
    if (i < kinds.size())
      out << GetTitle(kinds[i]) << ":\n";
    else
      out << "\nEdge Curve from singular SurSurTg(" << static_cast<int>(i - kinds.size()) << "):\n";
    DumpCurve(out, edges[i], start, end, numbers[i]);
  }
}
