// The dumps of the inclusion of a place in a curve on a surface, and its record.

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekInclusionRecord.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/distance/VekInclusionPtPCrvCx2.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

// The name lacks the suffix of this class and has to agree with the one the loader below is
// registered with.
const VekString* VekInclusionPtPCrvCx2::GetOperatorId() { return VekIdOf<"VekInclusionPtPCrv">(); }

VekInclusionRecords VekInclusionPtPCrvCx2::GetRecords() {
  VekInclusionRecords records{curve_, edgeCurve_ != nullptr, {}};
  // The records follow the cursor and therefore run from the nearest solution to the farthest.
  for (BeginningPoint(); NextPoint();) {
    VekCrvParam param;
    GetParam(param);
    records.items.emplace_back(curve_, edgeCurve_, param, GetDistance(), GetPointPosition());
  }
  // Leaves the cursor before the first solution, so a caller in the middle of reading has to start
  // over.
  BeginningPoint();
  return records;
}

void VekInclusionPtPCrvCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  // SetLimits has put the ends in order and the run keeps their values, so they are printed as
  // they stand.
  if (curve_)
    out << "\nInput curve : " << curve_->IsA() << "; Tag -- " << curve_->GetPersistentTag()
        << "\nCrvLimits : Low : " << low_.GetParam() << " ; High : " << high_.GetParam()
        << "\nInput Point : U : " << place_.GetParamU() << ";    V : " << place_.GetParamV();
  else
    out << "No input curve specified (STREAM_ERROR)";
  out << "\n";
  if (edgeCurve_)
    out << "\nEdge curve : " << edgeCurve_->IsA() << "; Tag -- " << edgeCurve_->GetPersistentTag() << "\n";
}

// The flag tells the solutions of this operator, false, from recorded ones, true.
void VekInclusionPtPCrvCx2::DumpOutput(VekOzmOutput& out) { GetRecords().Dump(out, false); }

void VekInclusionPtPCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // The records are read against the curve of this operator, so without it nothing is read from
  // the stream.
  if (!curve_) return;
  VekInclusionRecords recorded{curve_, edgeCurve_ != nullptr, {}};
  recorded.Read(stream);
  recorded.Dump(out, true);
}

void VekInclusionPtPCrvCx2::WriteInput(VekOzmStream& stream) {
  // The order of range, place, tolerance, measure and configuration is shared with
  // VekLoadVekInclusionPtPCrv; a change here needs the same change there.
  VekInclusionRange{edgeCurve_, curve_, low_, high_}.Write(stream);
  // The place is written together with the surface of the curve, so without a curve the record
  // ends after the range.
  if (!curve_) return;
  stream.WriteSurParam(place_, curve_->GetSurface(), "_SurParam");
  stream.WriteDouble(givenTolerance_, "_Tolerance");
  stream.WriteBoolean(isInSpace_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

void VekInclusionPtPCrvCx2::WriteOutput(VekOzmStream& stream) { GetRecords().Write(stream); }

uchar VekInclusionPtPCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // The factory supplies the resolution for the comparison; without it the result is 0 before
  // anything is read.
  if (VekReportIf(!GetFactory())) return 0;
  VekInclusionRecords recorded{curve_, edgeCurve_ != nullptr, {}};
  recorded.Read(stream);
  // The solutions as they now stand are compared with the recorded ones, so the operator must have
  // run before.
  return GetRecords().Compare(recorded, out, GetFactory()->GetResolution(), lengthEpsilon_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekInclusionPtPCrv(VekOzmStream& stream, short, short) {
  VekInclusionRange range;
  // Asking for the type of a curve on a surface is what makes the cast on the next line valid.
  if (!range.Read(stream, VekPCurve::kType)) return nullptr;
  const auto* const curve = static_cast<const VekPCurve*>(range.curve);
  VekSurParam place;
  // The surface comes from the curve, which is why the range had to be read first.
  stream.ReadSurParam(place, curve->GetSurface(), "_SurParam");
  const double tolerance = stream.Read<double>();
  const bool isInSpace = stream.Read<bool>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekGeoFactory* const factory = curve->GetFactory();
  // Created unrun, with or without the edge curve as recorded, because the limits and the kind of
  // measure are set only afterwards.
  VekInclusionPtPCrv* op =
      range.edgeCurve
          ? VekCreateInclusion(factory, configuration, place, range.edgeCurve, curve, tolerance, VekSkillUnrun)
          : VekCreateInclusion(factory, configuration, place, curve, tolerance, VekSkillUnrun);
  if (!op) return nullptr;
  // Replaces the limits taken from the curve by the recorded ones.
  op->SetLimits(VekCrvLimits(range.low, range.high, 1));
  // Has to precede the run: it decides whether the recorded tolerance is applied in space or in
  // the parameter plane.
  op->SetTolerance3D(isInSpace);
  return op;
}
// A static object, so the loader is made known under its name as soon as the library is loaded.
static const VekReplayLoader loader("VekInclusionPtPCrv", &VekLoadVekInclusionPtPCrv, 1);
