// Record, replay and dumps of the distance extrema between curves.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekDistanceExtremaCrvCrvAbstract.h"
#include "VekDistanceExtremaSolver.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// --- Inputs

VekOzmOperator::VekCheckDiagnostic VekDistanceExtremaCrvCrvAbstract::CheckInput(VekOzmOutput&) {
  // Only the presence of the curves is checked, not their limits or the options.
  return curve_[0] && curve_[1] ? VekCheckOK : VekCheckError;
}

// The order is a contract with the loaders: configuration, packed curves with their limits, data
// of the space, tolerance, options. A field added here must be read at the same point there, or
// everything behind it shifts.
void VekDistanceExtremaCrvCrvAbstract::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  // The first curve goes in first, because Inputs fetches them back by index.
  for (int i = 0; i < 2; ++i) pack.AddCurve(curve_[i], limits_[i]);
  pack.Stream(stream);
  WriteSpace(stream);
  stream.WriteDouble(tolerance_, "Tol");
  stream.WriteBoolean(isBounded_, "BoundMaxDistance");
  // These two are in the stream only if the flag before them is set; the reader relies on that
  // flag to know whether they follow.
  if (isBounded_) {
    stream.WriteBoolean(stopsAboveMax_, "StopComputationAboveMax");
    stream.WriteDouble(maxDistance_, "MaxDistance");
  }
  stream.WriteBoolean(isLinear_, "IsLinear");
}

void VekDistanceExtremaPCrvPCrvImp::WriteSpace(VekOzmStream& stream) const {
  double c[6];
  secondToFirst_.GetCoef(c);
  // All six share one label, so only their position tells them apart: 0 to 3 are the matrix by
  // columns, 4 and 5 the shift.
  for (const double value : c) stream.WriteDouble(value, "TransfoUV");
}

// Continues where the data of the space ends. The scale manager is attached to the operator first,
// and DumpOutput and ValidateOutput fetch it from there later.
void VekDistanceExtremaCrvCrvAbstract::ReadInputOptions(VekOzmStream& stream, ScaleManager* scale) {
  ScaleManager::SetScaleManager(this, scale);
  // The 1 marks a length, as against 0 for a number without unit, so the tolerance is read with
  // the scale of the replay.
  ScaleManager::ReadDouble(scale, stream, 1, tolerance_, "Tol");
  // The stream fills a uchar while the members are bool; any value but 0 counts as set.
  uchar flag = 0;
  stream.ReadBoolean(flag, "BoundMaxDistance"), isBounded_ = flag != 0;
  // Without a bound nothing more is read here, and the stop option and the maximum keep the values
  // they had.
  if (isBounded_) {
    stream.ReadBoolean(flag, "StopComputationAboveMax"), stopsAboveMax_ = flag != 0;
    ScaleManager::ReadDouble(scale, stream, 1, maxDistance_, "MaxDistance");
  }
  stream.ReadBoolean(flag, "IsLinear"), isLinear_ = flag != 0;
}

namespace {

// The part of the record that both loaders share. Building it moves the stream on to the data of
// the space, or to the tolerance if there is none.
struct Inputs : VekPackedInput {
  VekCurve* curves[2];
  VekCrvLimits limits[2];

  // The configuration is an argument of the base constructor, so it is read before the pack, just
  // as WriteInput writes it.
  explicit Inputs(VekOzmStream& stream) : VekPackedInput(stream, VekExtOzmReplay::UnStreamConfig(stream)) {
    // Checked before the fixed arrays are filled by index.
    if (pack.GetNumberOfCurves() != 2)
      VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekDistanceExtremaCrvCrvAbstract", "Curve");
    for (int i = 0; i < 2; ++i) curves[i] = pack.GetCurve(limits[i]);
  }
  // To be called last, as the options end the input. Releasing the scale manager lets it outlive
  // this object, which ends with the loader while the operator still needs the scale to validate.
  // From then on scale is empty, so values that need it must be read earlier.
  VekOzmOperator* Finish(VekDistanceExtremaCrvCrvAbstract* op, VekOzmStream& stream) {
    op->SetLimits(limits[0], limits[1]);
    op->ReadInputOptions(stream, scale.release());
    return op;
  }
};

}  // namespace

// Returns a new operator by raw pointer; the two short arguments are not used.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceExtremaCrvCrvImp(VekOzmStream& stream, short, short) {
  Inputs inputs(stream);
  return inputs.Finish(
      new VekDistanceExtremaCrvCrvImp(inputs.factory, inputs.configuration, inputs.curves[0], inputs.curves[1]),
      stream);
}
// Built during static initialisation, it pairs the operator name found in records with the
// function that rebuilds the operator.
static const VekReplayLoader inSpace("VekDistanceExtremaCrvCrvImp", &VekLoadVekDistanceExtremaCrvCrvImp, 1);

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceExtremaPCrvPCrvImp(VekOzmStream& stream, short, short) {
  Inputs inputs(stream);
  // The static casts below check nothing themselves, so null or another type of curve has to be
  // refused here.
  for (const VekCurve* curve : inputs.curves)
    if (!curve || !curve->IsATypeOf(VekPCurve::kType))
      VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekDistanceExtremaPCrvPCrvImp", "Curve");
  double c[6];
  for (int i = 0; i < 6; ++i)  // the shift is a length, the rest has no unit
    ScaleManager::ReadDouble(inputs.scale.get(), stream, i < 4 ? 0 : 1, c[i], "TransfoUV");
  VekMathTransformation2D secondToFirst;
  // The transformation must be complete before the operator is built; Finish then reads the
  // options that follow it in the stream.
  secondToFirst.SetCoef(c);
  return inputs.Finish(new VekDistanceExtremaPCrvPCrvImp(
                           inputs.factory, inputs.configuration, static_cast<const VekPCurve*>(inputs.curves[0]),
                           static_cast<const VekPCurve*>(inputs.curves[1]), &secondToFirst),
                       stream);
}
static const VekReplayLoader inPlane("VekDistanceExtremaPCrvPCrvImp", &VekLoadVekDistanceExtremaPCrvPCrvImp, 1);

// A missing curve is passed over, so input that CheckInput refuses can still be dumped.
void VekDistanceExtremaCrvCrvAbstract::Dump(VekOzmOutput& out) {
  out << " -----------Inputs----------- \n";
  for (int i = 0; i < 2; ++i)
    if (curve_[i])
      out << "Curve " << i + 1 << " : " << curve_[i]->IsA() << ", TAG = " << curve_[i]->GetPersistentTag()
          << " Limits  : " << limits_[i].GetLowParam() << " , " << limits_[i].GetHighParam() << "\n";
  DumpSpace(out);
  out << " -----------Options----------- \n Tolerance : " << tolerance_ << "\n";
  if (isBounded_) {
    out << "BoundMaxDistance activated. MaxDistance = " << maxDistance_ << "\n";
    if (stopsAboveMax_) out << "StopComputationAboveMax activated\n";
  }
  if (isLinear_) out << "Linear option is activated.\n";
}

void VekDistanceExtremaPCrvPCrvImp::DumpSpace(VekOzmOutput& out) const {
  double c[6];
  secondToFirst_.GetCoef(c);
  out << " Transformation UV : \n Matrix : \n";
  // Rows are printed from coefficients stored by columns: 1, 2, 3, 4, 5, 6 gives the rows 1 3 and
  // 2 4, then the shift 5 and 6.
  for (int i = 0; i < 2; ++i) out << "|" << c[i] << "   " << c[2 + i] << " |\n";
  out << " Translation :\n TU = " << c[4] << "   TV = " << c[5] << "\n";
}

// --- Results

void VekDistanceExtremaCrvCrvAbstract::RunState::Read(VekOzmStream& stream) {
  uchar flag = 0;
  stream.ReadBoolean(flag, "KeepGoing"), keepsGoing = flag != 0;
  stream.ReadBoolean(flag, "MaxDistanceReached"), isMaxReached = flag != 0;
  if (!isMaxReached) return;
  stream.ReadDouble(largestSquare, "MaxDistanceAboveMax");
  stream.ReadDouble(at[0], "MaxParamCrv1");
  stream.ReadDouble(at[1], "MaxParamCrv2");
}

// A run that neither kept going nor reached the maximum prints nothing.
void VekDistanceExtremaCrvCrvAbstract::RunState::Dump(VekOzmOutput& out) const {
  if (keepsGoing)
    out << "The run has proceed without encountered any issue\n";
  else if (isMaxReached)
    out << "The run has stopped at t1 = " << at[0] << " , t2 = " << at[1]
        << " solution because the distance = " << std::sqrt(largestSquare)
        << " was higher than the max distance given.\n";
}

// Writes the state, then a count with its records for the extrema and another for the areas. Both
// counts bear the same label, so readers depend on the order. The lists are written for a stopped
// run too.
void VekDistanceExtremaCrvCrvAbstract::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(keepsGoing_, "KeepGoing");
  stream.WriteBoolean(isMaxReached_, "MaxDistanceReached");
  if (isMaxReached_) {
    stream.WriteDouble(largestSquare_, "MaxDistanceAboveMax");
    stream.WriteDouble(largestAt_[0], "MaxParamCrv1");
    stream.WriteDouble(largestAt_[1], "MaxParamCrv2");
  }
  stream.WriteLong(GetNumberOfExtrema(), "ExtremumSize");
  for (const VekExtremumRecord& extremum : extrema_) extremum.Write(stream, curve_);
  stream.WriteLong(GetNumberOfExtremumAreas(), "ExtremumSize");
  for (const VekExtremumAreaRecord& area : areas_) area.Write(stream, curve_);
}

void VekDistanceExtremaCrvCrvAbstract::DumpOutput(VekOzmOutput& out) {
  GetState().Dump(out);
  if (!keepsGoing_) return;
  out << " Extremum solution : " << GetNumberOfExtrema() << "\n";
  for (const VekExtremumRecord& extremum : extrema_) out << "--------------------------\n", extremum.Dump(out);
  out << "\n Extremum area solution " << GetNumberOfExtremumAreas() << "\n";
  for (const VekExtremumAreaRecord& area : areas_) out << "--------------------------\n", area.Dump(out);
  DisplayResults();
}

// Dumps a recorded output instead of the present one. The members hold other results, so the state
// and the records are read into locals.
void VekDistanceExtremaCrvCrvAbstract::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  RunState state;
  state.Read(stream);
  state.Dump(out);
  if (!state.keepsGoing) return;
  ScaleManager* scale = ScaleManager::GetScaleManager(this);
  // The record comes by value and serves as a buffer that each entry overwrites; its type selects
  // how an entry is read and dumped.
  const auto dump = [&](const char* title, auto record) {
    const int count = stream.Read<int>();
    out << title << count << "\n";
    for (int i = 0; i < count; ++i) {
      record.Read(stream, curve_, scale);
      record.Dump(out);
      out << "--------------------------\n";
    }
  };
  dump(" Extremum solution : ", VekExtremumRecord());
  dump(" Extremum area solution ", VekExtremumAreaRecord());
}

// Compares a recorded run with the present results and returns 1 if they agree, otherwise 0. It
// goes on after a difference, so that one pass reports them all.
uchar VekDistanceExtremaCrvCrvAbstract::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  ScaleManager* scale = ScaleManager::GetScaleManager(this);
  // In this case nothing is read or compared, and the outcome counts as agreement.
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  bool agrees = true;
  const double resolution = GetModelTolerance().Resolution();
  RunState recorded;
  recorded.Read(stream);
  // Only this flag is compared. The farthest pair is read as well, which brings the stream to the
  // lists.
  if (recorded.isMaxReached != isMaxReached_) {
    out << " The Run State is not the same \n";
    agrees = false;
  }
  // Pairs are matched by their place, on which types and distances depend.
  const auto isSame = [&](const VekExtremumRecord& a, const VekExtremumRecord& b) {
    // An undefined record is not evaluated on the curves; it matches only another undefined one.
    if (a.IsUndefined() || b.IsUndefined()) return a.IsUndefined() == b.IsUndefined();
    // Points are compared, not parameters, so both ends of a closed curve count as one place. The
    // negated test also turns down a distance that is NaN, which a plain greater-than would let
    // pass.
    for (int i = 0; i < 2; ++i)
      if (!(curve_[i]->EvalPoint(a.Params[i]).DistanceTo(curve_[i]->EvalPoint(b.Params[i])) <= resolution))
        return false;
    return a.MainType == b.MainType;
  };
  // Looks up every recorded entry among the present ones in any order, so a changed sequence is no
  // difference.
  const auto compare = [&](auto record, const auto& present, const char* name, const auto& isEqual) {
    const int count = stream.Read<int>();
    const bool isSameCount = count == static_cast<int>(present.size());
    if (!isSameCount) out << " The number of extremum " << name << "solution is different. \n", agrees = false;
    for (int i = 1; i <= count; ++i) {
      record.Read(stream, curve_, scale);
      // If the counts differ, entries are no longer looked up, but they must still be read: the
      // next list starts behind them.
      if (!isSameCount ||
          std::any_of(present.begin(), present.end(), [&](const auto& own) { return isEqual(own, record); }))
        continue;
      out << " The ref extremum " << name << "n\xB0" << i << " has not been located\n";
      agrees = false;
    }
  };
  compare(VekExtremumRecord(), extrema_, "", isSame);
  compare(VekExtremumAreaRecord(), areas_, "area ", &VekExtremumAreaRecord::IsEqual);
  return agrees;
}
