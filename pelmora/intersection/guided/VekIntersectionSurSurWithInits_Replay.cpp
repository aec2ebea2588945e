// Record, replay and dumps of the guided intersection.

#include "VekFactoryTools.h"
#include "VekGeoOpTimer.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekSurSurInits.h"
#include "VekSurSurLoader.h"
#include "VekSurSurState.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

const VekString* VekIntersectionSurSurWithInits::GetOperatorId() {
  static const VekString id("VekIntersectionSurSurWithInits");
  return inits_->isGuided ? &id : VekIntersectionSurSurGen::GetOperatorId();
}

VekGeoOpTimer* VekIntersectionSurSurWithInits::GetTimer() {
  static VekGeoOpTimer timer("VekIntersectionSurSurWithInits");
  return &timer;
}

void VekIntersectionSurSurWithInits::WriteInput(VekOzmStream& stream) {
  VekIntersectionSurSurGen::WriteInput(stream);
  const VekSurSurInits& in = *inits_;
  if (!in.isGuided) return;
  for (const bool option : {in.isNonCutting, in.isOnlyBetweenInits, in.converges}) stream.WriteBoolean(option);
  const int n = in.GetNumberOfInits();
  stream.WriteLong(n);
  stream.WriteShort(!in.signs.empty()), stream.WriteShort(!in.tangents.empty());
  for (int i = 0; i < n; ++i) {
    const auto rank = static_cast<size_t>(i);
    for (const VekSetOfSurParams& params : in.params) {
      double u, v;
      params.Get(i).GetParams(u, v);
      stream.WriteDouble(u), stream.WriteDouble(v);
    }
    if (!in.signs.empty()) stream.WriteShort(static_cast<short>(in.signs[rank]));
    for (size_t k = 0; k < 4 && !in.tangents.empty(); ++k) stream.WriteDouble(in.tangents[4 * rank + k]);
  }
  stream.WriteBoolean(in.searchesLoops);
  stream.WriteLong(in.spec);
  stream.WriteBoolean(in.exitsSingular);
  stream.WriteBoolean(0);  // guides
  stream.WriteBoolean(in.recomputes), stream.WriteBoolean(in.isReversed);
  stream.WriteLong(in.specVersion);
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
  const bool isRecent = version >= 27;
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
        if (scale) scale->ScaleDouble(value);
      }
      in.params[side].Set(i, state_->surfaces[side]->CreateParam(uv[0], uv[1]));
    }
    short sign;
    if (hasSigns) stream.ReadShort(sign), in.signs.push_back(static_cast<VekIntersectionSign>(sign));
    for (int k = 0; k < 4 && hasTangents; ++k) stream.ReadDouble(in.tangents.emplace_back());
  }
  read(in.searchesLoops, true);
  int spec;
  stream.ReadLong(spec);
  in.spec = version >= 20 ? static_cast<VekIntersectionSpec>(spec) : spec ? SpecFillet : SpecDefault;
  if (version >= 21) read(in.exitsSingular, isRecent);
  if (version < 24) {
    VekSoftwareConfiguration* configuration = nullptr;
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
    state_->configuration = VekConfigurationRef(configuration);
  }
  bool hasGuides;
  read(hasGuides, true);
  if (hasGuides) VekNotBuiltYet("VekIntersectionSurSurTg");
  if (version < 17) return;
  read(in.recomputes, isRecent);
  if (version == 19) {
    bool isInterOp;
    read(isInterOp, false);
    if (isInterOp) {
      in.spec = SpecInterOp;
      return;
    }
  }
  if (version >= 22) read(in.isReversed, true);
  if (version >= 23) stream.ReadLong(in.specVersion);
  if (isRecent)
    for (bool* option : {&in.triesConfusion, &in.isFast, &in.hasTangentSolutions, &in.respectsSigns})
      read(*option, true);
  if (version >= 28) read(in.usesHelpPoint, true);
  if (version >= 29) read(in.forcesConfusion, true);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionSurSurWithInits(VekOzmStream& stream, short,
                                                                                short version) {
  return VekLoadSurSur<VekIntersectionSurSurWithInits>(stream, version, "VekIntersectionSurSurWithInits");
}
static const VekReplayLoader loader("VekIntersectionSurSurWithInits", &VekLoadVekIntersectionSurSurWithInits);

void VekIntersectionSurSurWithInits::WriteOutput(VekOzmStream& stream) {
  VekIntersectionSurSurGen::WriteOutput(stream);
  for (const VekSurSurCurveRef& curve : state_->curves)
    if (inits_->isGuided) stream.WriteLong(curve->_UnstableWarning);
}

uchar VekIntersectionSurSurWithInits::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const uchar isValid = VekIntersectionSurSurGen::ValidateOutput(stream, out, version);
  const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  if (!isValid || !inits_->isGuided || version < 7 ||
      (scale && VekGeoQBRScaleManager::IsClosedConfig(state_->configuration.Get(), out)))
    return isValid;
  int difference = 0;
  for (const VekSurSurCurveRef& curve : state_->curves) {
    int recorded;
    stream.ReadLong(recorded);
    difference += curve->_UnstableWarning - recorded;
  }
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
  const bool isKnown = in.spec >= SpecDefault && in.spec <= SpecExtrapol;
  out << "\n========= Additional SSWI options =========\n";
  print("_DoNotCut", in.isNonCutting), print("_NotUntilBorder", in.isOnlyBetweenInits);
  print("_Reconv", in.converges), print("_Recal", in.recomputes);
  out << "\n   LoopSearch      \t = " << int{in.searchesLoops}
      << "\n _IntersectionSpec \t = " << (isKnown ? kSpecs[in.spec] : "ERROR: Unknown spec") << " (version "
      << in.specVersion << ")"
      << "\n\n======= Extra options =========";
  print("_AllowTryConfusion", in.triesConfusion), print("_ExitSingular", in.exitsSingular);
  print("_PerfoMode", in.isFast), print("_TangentSol", in.hasTangentSolutions), print("_RespectSign", in.respectsSigns);
  out << "\n\n========= Inits =========\nNumber of init/exit points = " << in.GetNumberOfInits() << "\n";
  for (int i = 0; i < in.GetNumberOfInits(); ++i) {
    const auto rank = static_cast<size_t>(i);
    out << "   Point[" << i << "] = " << VekGeoOpDebug::StringFromSurParam(in.params[0].Get(i)) << " x "
        << VekGeoOpDebug::StringFromSurParam(in.params[1].Get(i))
        << ", signature = " << VekGeoOpDebug::StringFromIntersectionSign(in.signs.empty() ? 0 : in.signs[rank]) << "\n";
    if (in.tangents.empty()) continue;
    out << "     tangent[" << i << "] =";
    for (size_t k = 0; k < 4; ++k) out << " " << in.tangents[4 * rank + k];
    out << "\n";
  }
}
