// Record, replay and dumps of the guided intersection.

#include <algorithm>
#include <cstdlib>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathVector.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurSurInits.h"
#include "VekSurSurLoader.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurTgResultCurve.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  // ReadInput and its helpers compare the version of a record with these values, while WriteInput
  // writes just the newest form. A new item needs a value of its own here and a test at the
  // matching place in the reader.
  kHasWarnings = 7,
  kHasGuidesOfKind2 = 13,
  kHasGuidesOfKind0 = 14,
  kHasRecomputation = 17,
  // Tested with == because this flag is read for version 19 alone; from version 20 the recorded
  // spec says the same.
  kHasInterOpFlag = 19,
  kHasSpecs = 20,
  kHasExitMode = 21,
  kHasReversal = 22,
  kHasVersionOfSpecs = 23,
  kBeginsWithConfiguration = 24,
  kHasBooleans = 27,
  kHasHelpPoint = 28,
  kHasForcedConfusion = 29,
  kHasManyGuides = 30,
  kHasStartsOfInits = 31,
};

}  // namespace

const VekString* VekIntersectionSurSurWithInits::GetOperatorId() {
  static const VekString id("VekIntersectionSurSurWithInits");
  // Unguided runs go under the id of the base class, which fits WriteInput: it adds none of the
  // options of this class for them.
  return inits_->isGuided ? &id : VekIntersectionSurSurGen::GetOperatorId();
}

VekGeoOpTimer* VekIntersectionSurSurWithInits::GetTimer() { return VekTimerOf<"VekIntersectionSurSurWithInits">(); }

namespace {

void WriteGuides(VekOzmStream& stream, const VekSurSurInits& in) {
  // Items are grouped by kind and not by pair of guides: the presence flags, then the curves in
  // one block, then the limits, and so on. ReadGuides must take them in the same order.
  stream.WriteLong(static_cast<int>(in.guides.size()));
  std::vector<VekGeometry*> curves;
  // One flag per curve, from which the reader derives how many curves the block holds; three pairs
  // give six flags.
  for (const VekSurSurGuides& guides : in.guides)
    for (VekPCurve* const curve : guides.curves) stream.WriteBoolean(1), curves.push_back(curve);
  stream.WriteGeometryZ9(curves.data(), static_cast<int>(curves.size()), "InputGeometry");
  for (const VekSurSurGuides& guides : in.guides)
    for (int i = 0; i < 2; ++i) stream.WriteCrvLimits(guides.limits[i], guides.curves[i]);
  for (const VekSurSurGuides& guides : in.guides) stream.WriteShort(guides.orientation);
  stream.WriteDouble(in.guideTolerance);
  for (const VekSurSurGuides& guides : in.guides)
    for (const short end : guides.ends) stream.WriteShort(end);
  stream.WriteBoolean(in.isExtrapolated), stream.WriteBoolean(in.isOnlyTangent);
  stream.WriteDouble(in.extrapolation), stream.WriteDouble(in.guideQuality);
  stream.WriteBoolean(in.checksOverlap), stream.WriteBoolean(in.hasLists);
  for (const VekSurSurGuides& guides : in.guides) {
    // Without lists nothing more is written, not even a count, and ReadGuides stops under the same
    // condition.
    if (!in.hasLists) break;
    stream.WriteLong(static_cast<int>(guides.inits.size()));
    for (const auto& init : guides.inits) {
      // The start goes out twice: the reader takes the first as the start and the second as a
      // label that it drops.
      for (const int value : {init.start, init.start, int{init.kind}}) stream.WriteLong(value);
      // The two parameters are in the record just for kinds from -2 to 2, and the reader expects
      // them for the same range.
      for (int i = 0; i < 2 && std::abs(init.kind) < 3; ++i) stream.WriteDouble(init.onGuide[i].GetParam());
    }
  }
}

void ReadGuides(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale, VekSurSurInits& in) {
  // Records before version 30 hold one pair and no count.
  int n = 1;
  if (version >= kHasManyGuides) stream.ReadLong(n);
  std::vector<uchar> isThere(2 * static_cast<size_t>(n));
  for (uchar& flag : isThere) stream.ReadBoolean(flag);
  // The block holds no gap for an absent curve, so its size is the number of flags that are set.
  std::vector<VekGeometry*> curves(static_cast<size_t>(std::count(isThere.begin(), isThere.end(), uchar{1})));
  stream.ReadGeometryZ9(curves.data(), static_cast<int>(curves.size()), "InputGeometry");
  if (curves.size() != isThere.size()) return VekOzmnull();  // no intersection takes half a pair
  in.guides.resize(static_cast<size_t>(n));
  // Curves come pair by pair: index 5 is curve 1 of pair 2.
  for (size_t i = 0; i < curves.size(); ++i)
    in.guides[i / 2].curves[i % 2] = static_cast<VekPCurve*>(VekGeoQBRScaleManager::GetScaledObject(scale, curves[i]));
  const auto readFlag = [&](bool isBoolean) {
    uchar flag = 0;
    int number = 0;
    isBoolean ? stream.ReadBoolean(flag) : stream.ReadLong(number);
    // Whichever of the two was not read is still zero, so one expression serves both forms; a
    // negative number reads as false.
    return flag || number > 0;
  };
  // Reading the limits takes the curve they belong to, so the curves must already be in their
  // pairs.
  for (VekSurSurGuides& guides : in.guides)
    for (int i = 0; i < 2; ++i) VekGeoQBRScaleManager::ReadCrvLimits(scale, stream, guides.curves[i], guides.limits[i]);
  for (VekSurSurGuides& guides : in.guides) stream.ReadShort(guides.orientation);
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, in.guideTolerance);
  for (VekSurSurGuides& guides : in.guides)
    for (short& end : guides.ends) stream.ReadShort(end);
  in.isExtrapolated = readFlag(version >= kHasBooleans), in.isOnlyTangent = readFlag(version >= kHasBooleans);
  for (double* const value : {&in.extrapolation, &in.guideQuality})
    VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, *value);
  in.checksOverlap = readFlag(true), in.hasLists = readFlag(true);
  int rank = 0;
  for (VekSurSurGuides& guides : in.guides) {
    if (!in.hasLists) break;
    int label, kind;
    const int count = stream.Read<int>();
    // Version 30 holds several pairs but no starts, so the rank begins at zero in each pair: lists
    // of 2 and 3 get 0, 1 and 0, 1, 2. Earlier records have one pair and later ones overwrite the
    // rank below, so the reset matters for this version alone.
    if (version == kHasManyGuides) rank = 0;
    for (int k = 0; k < count; ++k, ++rank) {
      VekSurSurGuides::Init init{rank, 0};
      if (version >= kHasStartsOfInits) stream.ReadLong(init.start);
      stream.ReadLong(label), stream.ReadLong(kind);
      // Before version 14 a recorded 0 means something else than now and becomes 3, which lies
      // outside the kinds that WriteGuides stores with parameters.
      init.kind = static_cast<short>(version < kHasGuidesOfKind0 && kind == 0 ? 3 : kind);
      const int known = version < kHasGuidesOfKind2 ? 1 : 2;
      // Tests the kind as recorded, not init.kind: an old 0 that became 3 is still followed by two
      // parameters, and these must be taken from the stream. Before version 13 the kinds 2 and -2
      // have none.
      for (int i = 0; i < 2 && std::abs(kind) <= known; ++i) {
        const double param = VekGeoQBRScaleManager::ReadDouble(scale, stream, 1);
        init.onGuide[i] = guides.curves[i]->CreateParam(param);
      }
      guides.inits.push_back(init);
    }
  }
}

}  // namespace

void VekIntersectionSurSurWithInits::WriteInput(VekOzmStream& stream) {
  VekIntersectionSurSurGen::WriteInput(stream);
  const VekSurSurInits& in = *inits_;
  if (!in.isGuided) return;
  for (const bool option : {in.isNonCutting, in.isOnlyBetweenInits, in.converges}) stream.WriteBoolean(option);
  const int n = in.GetNumberOfInits();
  stream.WriteLong(n);
  // These two numbers tell the reader whether each point is followed by a sign and by four tangent
  // values.
  stream.WriteShort(!in.signs.empty()), stream.WriteShort(!in.tangents.empty());
  for (int i = 0; i < n; ++i) {
    const auto rank = static_cast<size_t>(i);
    for (const VekSetOfSurParams& params : in.params) {
      double u, v;
      params.Get(i).GetParams(u, v);
      stream.WriteDouble(u), stream.WriteDouble(v);
    }
    if (!in.signs.empty()) stream.WriteShort(static_cast<short>(in.signs[rank]));
    // The tangents lie in one flat array, four values per point: those of point 2 are tangents[8]
    // to tangents[11].
    for (size_t k = 0; k < 4 && !in.tangents.empty(); ++k) stream.WriteDouble(in.tangents[4 * rank + k]);
  }
  stream.WriteBoolean(in.searchesLoops);
  stream.WriteLong(in.spec);
  stream.WriteBoolean(in.exitsSingular);
  stream.WriteBoolean(!in.guides.empty());
  if (!in.guides.empty()) WriteGuides(stream, in);
  stream.WriteBoolean(in.recomputes), stream.WriteBoolean(in.isReversed);
  stream.WriteLong(in.specVersion);
  // The order of this list is the order in the record. The reader takes the first four from
  // version 27 on, the fifth from 28 and the last from 29, so a new option belongs at the end.
  for (const bool option :
       {in.triesConfusion, in.isFast, in.hasTangentSolutions, in.respectsSigns, in.usesHelpPoint, in.forcesConfusion})
    stream.WriteBoolean(option);
}

void VekIntersectionSurSurWithInits::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  VekIntersectionSurSurGen::ReadInput(stream, version, scale);
  VekSurSurInits& in = *inits_;
  // Older records hold some options as numbers.
  const auto read = [&](bool& option, bool isBoolean) {
    uchar flag = 0;
    int number = 0;
    if (isBoolean)
      stream.ReadBoolean(flag);
    else
      stream.ReadLong(number);
    option = flag || number > 0;
  };
  const bool isRecent = version >= kHasBooleans;
  // WriteInput stores the items below for guided runs only, so a record that is read here comes
  // from one.
  in.isGuided = true;
  for (bool* option : {&in.isNonCutting, &in.isOnlyBetweenInits, &in.converges}) read(*option, isRecent);
  int n;
  short hasSigns, hasTangents;
  stream.ReadLong(n), stream.ReadShort(hasSigns), stream.ReadShort(hasTangents);
  for (int i = 0; i < n; ++i) {
    for (int side = 0; side < 2; ++side) {
      double uv[2];
      for (double& value : uv) {
        stream.ReadDouble(value);
        // The values are read raw, so a scale has to be applied by hand; the tangents below stay
        // as recorded.
        if (scale) scale->ScaleDouble(value);
      }
      // Creating the parameters needs both surfaces of state_, which is why the base class has to
      // read its part before.
      in.params[side].Set(i, state_->surfaces[side]->CreateParam(uv[0], uv[1]));
    }
    short sign;
    // Signs and tangents are appended, so both must be empty before the loop for their index to
    // match that of the point.
    if (hasSigns) stream.ReadShort(sign), in.signs.push_back(static_cast<VekIntersectionSign>(sign));
    for (int k = 0; k < 4 && hasTangents; ++k) stream.ReadDouble(in.tangents.emplace_back());
  }
  read(in.searchesLoops, true);
  const int spec = stream.Read<int>();
  // Before version 20 the number is a mere flag: any value but zero means SpecFillet.
  in.spec = version >= kHasSpecs ? static_cast<VekIntersectionSpec>(spec) : spec ? SpecFillet : SpecDefault;
  if (version >= kHasExitMode) read(in.exitsSingular, isRecent);
  // Copied even if the record is too old for the option; then it is the value exitsSingular
  // already had.
  state_->keepsIncomplete = in.exitsSingular;
  // Up to version 23 the configuration stands here, in the middle of the record. It must be taken
  // out at this point, or each later read would start at the wrong place.
  if (version < kBeginsWithConfiguration) {
    VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
    state_->configuration = VekConfigurationRef(configuration);
  }
  bool hasGuides;
  read(hasGuides, true);
  if (hasGuides) ReadGuides(stream, version, scale, in);
  // Older records end here, and the options below keep the values they had before.
  if (version < kHasRecomputation) return;
  read(in.recomputes, isRecent);
  if (version == kHasInterOpFlag) {
    bool isInterOp;
    read(isInterOp, false);
    if (isInterOp) {
      // Replaces the spec derived from the flag above. None of the later items is read for version
      // 19, so returning here leaves nothing behind.
      in.spec = SpecInterOp;
      return;
    }
  }
  if (version >= kHasReversal) read(in.isReversed, true);
  if (version >= kHasVersionOfSpecs) stream.ReadLong(in.specVersion);
  if (isRecent)
    for (bool* option : {&in.triesConfusion, &in.isFast, &in.hasTangentSolutions, &in.respectsSigns})
      read(*option, true);
  if (version >= kHasHelpPoint) read(in.usesHelpPoint, true);
  if (version >= kHasForcedConfusion) read(in.forcesConfusion, true);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionSurSurWithInits(VekOzmStream& stream, short,
                                                                                short version) {
  return VekLoadSurSur<VekIntersectionSurSurWithInits>(stream, version, "VekIntersectionSurSurWithInits");
}
// Registers the loader during static initialization, under the name that GetOperatorId gives for a
// guided run; the strings have to stay equal.
static const VekReplayLoader loader("VekIntersectionSurSurWithInits", &VekLoadVekIntersectionSurSurWithInits);

void VekIntersectionSurSurWithInits::WriteOutput(VekOzmStream& stream) {
  VekIntersectionSurSurGen::WriteOutput(stream);
  // One number per curve and no count: ValidateOutput reads as many as the replayed run has
  // curves.
  for (const VekSurSurCurveRef& curve : state_->curves)
    if (inits_->isGuided) stream.WriteLong(curve->_UnstableWarning);
}

uchar VekIntersectionSurSurWithInits::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const uchar isValid = VekIntersectionSurSurGen::ValidateOutput(stream, out, version);
  const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // In these cases the verdict of the base class stands and the warnings in the stream are not
  // read; records before version 7 have none.
  if (!isValid || !inits_->isGuided || version < kHasWarnings ||
      (scale && VekGeoQBRScaleManager::IsClosedConfig(state_->configuration.Get(), out)))
    return isValid;
  int difference = 0;
  for (const VekSurSurCurveRef& curve : state_->curves) difference += curve->_UnstableWarning - stream.Read<int>();
  return difference == 0;
}

void VekIntersectionSurSurWithInits::Dump(VekOzmOutput& out) {
  VekIntersectionSurSurGen::Dump(out);
  const VekSurSurInits& in = *inits_;
  if (!in.isGuided) return;
  const auto print = [&](const char* name, bool value) {
    out << "\n  " << name << " \t = " << (value ? "TRUE" : "FALSE");
  };
  constexpr const char* kSpecs[] = {"Default spec", "Fillet spec", "SweepTopo spec", "InterOp spec", "Extrapol spec"};
  // The spec serves as index into kSpecs, so the names must follow the order of the enumeration.
  // The range test keeps an unknown number from a record from reaching past the array.
  const bool isKnown = in.spec >= SpecDefault && in.spec <= SpecExtrapol;
  out << "\n========= Additional SSWI options =========\n";
  print("_DoNotCut", in.isNonCutting), print("_NotUntilBorder", in.isOnlyBetweenInits);
  print("_Reconv", in.converges), print("_Recal", in.recomputes);
  out << "\n   LoopSearch      \t = " << int{in.searchesLoops}
      << "\n _IntersectionSpec \t = " << (isKnown ? kSpecs[in.spec] : "ERROR: Unknown spec") << " (version "
      << in.specVersion << ")"
      << "\n\n======= Extra options =========";
  out << "\n  _RespectShapeOut \t = " << int{in.respectsShapeOut};
  print("_AllowTryConfusion", in.triesConfusion), print("_ExitSingular", in.exitsSingular);
  print("_PerfoMode", in.isFast), print("_TangentSol", in.hasTangentSolutions), print("_RespectSign", in.respectsSigns);
  print("_OnlyTangentComputation", in.isOnlyTangent), print("_ExtrapolationAllowed", in.isExtrapolated);
  out << "\n  _ExtrapolationValue \t = " << in.extrapolation;
  if (in.isReversed) out << "\n _ReverseResultOrientation    \t = TRUE";
  out << "\n\n========= Inits =========\nNumber of init/exit points = " << in.GetNumberOfInits() << "\n";
  for (int i = 0; i < in.GetNumberOfInits(); ++i) {
    const auto rank = static_cast<size_t>(i);
    VekMathVector normals[2];
    for (int side = 0; side < 2; ++side) state_->surfaces[side]->EvalNormal(in.params[side].Get(i), normals[side]);
    // The cross product vanishes for parallel and for opposite normals alike, so both are reported
    // as smooth; sharp means that the surfaces meet at an angle.
    const bool isSharp = (normals[0] ^ normals[1]).Norm() > GetModelTolerance().AngularTolerance();
    out << "   Point[" << i << "] = " << VekGeoOpDebug::StringFromSurParam(in.params[0].Get(i)) << " x "
        << VekGeoOpDebug::StringFromSurParam(in.params[1].Get(i)) << (isSharp ? ", sharp" : ", smooth")
        << ", signature = " << VekGeoOpDebug::StringFromIntersectionSign(in.signs.empty() ? 0 : in.signs[rank]) << "\n";
    if (in.tangents.empty()) continue;
    out << "     tangent[" << i << "] =";
    for (size_t k = 0; k < 4; ++k) out << " " << in.tangents[4 * rank + k];
    out << "\n";
  }
  out << "\n SurSurTg mode: " << (in.guides.empty() ? "inactive" : "active")
      << "\n pCurves mode: " << (in.hasLists ? "TRUE" : "FALSE") << "\n";
  if (in.guides.empty()) return;
  out << "\nSurSurTg mode:  _Tol        = " << in.guideTolerance << "  _QualityTol = " << in.guideQuality
      << "  _CheckSurfsOverlap = " << int{in.checksOverlap} << "\n";
  for (size_t g = 0; g < in.guides.size(); ++g) {
    const VekSurSurGuides& guides = in.guides[g];
    out << "Init set #" << static_cast<int>(g) << "\n";
    for (int i = 0; i < 2; ++i)
      out << "  " << VekGeoOpDebug::StringForID(guides.curves[i]) << " (input) with limits "
          << guides.limits[i].GetLowParam() << ", " << guides.limits[i].GetHighParam() << "\n";
    out << "  OriPC2vsPC1 = " << int{guides.orientation} << "\n  Start index = " << int{guides.ends[0]}
        << "\n  End   index = " << int{guides.ends[1]} << "\n";
    for (const auto& init : guides.inits) {
      constexpr const char* kKinds[] = {"out start point", "start point", "singular point", "end point",
                                        "out end point"};
      // Kinds from -2 to 2 are shifted by 2 to index the names: -1 gives "start point" and 0 gives
      // "singular point".
      const bool isKnown = std::abs(init.kind) < 3;
      out << "    index " << init.start << ": " << (isKnown ? kKinds[init.kind + 2] : "unknown type")
          << " at crv-param(1): " << init.onGuide[0].GetParam() << ", crv-param(2):  " << init.onGuide[1].GetParam()
          << "\n";
    }
  }
}

void VekIntersectionSurSurWithInits::DumpOutput(VekOzmOutput& out) {
  // The caller may have given starting points after a run without any.
  if (!inits_->isGuided || inits_->visits.size() != state_->curves.size()) {
    VekIntersectionSurSurGen::DumpOutput(out);
    return;
  }
  const auto getHook = [](VekSurSurResultCurve& curve) {
    // The type is tested before the cast. An ordinary curve gets -1, so the tests for >= 0 below
    // pass over it.
    return curve.IsTangentResultCurve() ? static_cast<VekSurSurTgResultCurve&>(curve).GetHookIndex() : -1;
  };
  if (!inits_->guides.empty())
    out << (std::ranges::any_of(state_->curves, [&](VekSurSurCurveRef& curve) { return getHook(*curve.Get()) >= 0; })
                ? "SurSurTg is successful"
                : "SurSurTg has FAILED");
  // GetExitPoint works on the selected curve, so the loop moves state_->curve and puts it back
  // each time; a dump must not change the curve the caller has selected.
  const int current = state_->curve;
  // Below this level the count is 0: the details of each curve are left out, while the totals at
  // the end are still printed.
  const int count = GetOzmLevel(state_->configuration.Get(), "VekIntersectionSurSurWithInits::DumpOutput") >=
                            VekOzmVersionLevel_Offset_XSurTgPCGuideInSmoothContext
                        ? static_cast<int>(state_->curves.size())
                        : 0;
  for (int i = 0; i < count; ++i) {
    VekSurSurResultCurve& curve = *state_->curves[static_cast<size_t>(i)].Get();
    out << " \n Curve solution number : " << i << "\n";
    const VekEdgeCurve* const edge = curve.GetEdgeCurve(1);
    if (!edge) {
      out << "\t EdgeCurve is invalid\n";
      continue;
    }
    out << "    TAG            : " << VekGeoOpDebug::StringForID(edge) << "\n";
    if (getHook(curve) >= 0)
      out << "    Is a curve from SurSurTg #" << getHook(curve) << ", depth #"
          << static_cast<VekSurSurTgResultCurve&>(curve).GetCutCount() << "\n";
    const VekMathSetOfLongs& numbers = inits_->visits[static_cast<size_t>(i)].numbers;
    out << "    Number of exit : " << numbers.GetNumberOfElements() << "\n    Number of exits: ";
    state_->curve = i;
    for (int k = 0; k < numbers.GetNumberOfElements(); ++k) {
      const int number = numbers.GetElement(k);
      out << number << " , ";
      // Numbers below the number of inits are starting points, whose place on the curve can be
      // looked up. Higher ones are merely labelled.
      if (number < inits_->GetNumberOfInits()) {
        VekCrvParam at;
        GetExitPoint(number, at);
        out << "arc = " << at.GetArc() << " param = " << at.GetParam() << "\n";
      } else {
        out << "Border point or singular \n";
      }
    }
    state_->curve = current;
    out << " Signature of the curve S1/S2 " << int{curve.GetSignatureOn(0)} << " / " << int{curve.GetSignatureOn(1)}
        << " Edge-curve max gap " << edge->GetMaxGap() << "\n";
  }
  out << "\nNumber of Points = " << GetNumberOfPoints() << "\nNumber of Curves = " << GetNumberOfCurves() << "\n";
}
