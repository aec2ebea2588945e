// The dumps of the inclusion of a point in a curve, and its record.

#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekInclusionRecord.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

// The name is that of the base class and equals the one the loader below is registered with;
// change both together.
const VekString* VekInclusionPtCrvImp::GetOperatorId() { return VekIdOf<"VekInclusionPtCrv">(); }

// The solutions as they are recorded.
VekInclusionRecords VekInclusionPtCrvImp::GetRecords() {
  VekInclusionRecords records{curve_, edgeCurve_ != nullptr, {}};
  // Walks the solutions with the public cursor, so the records have the order in which a caller
  // gets them.
  for (BeginningPoint(); NextPoint();)
    records.items.emplace_back(curve_, edgeCurve_, GetParam(), GetDistance(), GetPositionOnCurve());
  // The place of the caller among the solutions is lost: after a dump or a comparison reading
  // starts again with NextPoint.
  BeginningPoint();
  return records;
}

void VekInclusionPtCrvImp::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (curve_) {
    // Only the printed copies are put in order; the members stay as they are. After a run they may
    // show the searched part instead of the given limits.
    const double low = std::min(low_.GetParam(), high_.GetParam()), high = std::max(low_.GetParam(), high_.GetParam());
    out << "\nInput curve : " << curve_->IsA() << "; Tag -- " << curve_->GetPersistentTag()
        << "\nCrvLimits : Low : " << low << " ; High : " << high << "\nInput Point : X : " << point_.GetX()
        << ";    Y : " << point_.GetY() << ";    Z : " << point_.GetZ();
  } else {
    out << "No input curve specified (STREAM_ERROR)";
  }
  out << "\n";
  if (edgeCurve_)
    out << "\nEdge curve : " << edgeCurve_->IsA() << "; Tag -- " << edgeCurve_->GetPersistentTag() << "\n";
}

// The flag is false for the solutions of this operator and true for those read from a stream.
void VekInclusionPtCrvImp::DumpOutput(VekOzmOutput& out) { GetRecords().Dump(out, false); }

void VekInclusionPtCrvImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (!curve_) return;
  VekInclusionRecords recorded{curve_, edgeCurve_ != nullptr, {}};
  recorded.Read(stream);
  recorded.Dump(out, true);
}

void VekInclusionPtCrvImp::WriteInput(VekOzmStream& stream) {
  // Range, point, tolerance and configuration must be written in the order in which
  // VekLoadVekInclusionPtCrv reads them.
  VekInclusionRange{edgeCurve_, curve_, low_, high_}.Write(stream);
  stream.WritePoint(point_, "_Point");
  stream.WriteDouble(givenTolerance_, "_Tolerance");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

void VekInclusionPtCrvImp::WriteOutput(VekOzmStream& stream) { GetRecords().Write(stream); }

uchar VekInclusionPtCrvImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // The resolution used in the comparison comes from the factory, so without one nothing can be
  // compared.
  if (VekReportIf(!GetFactory())) return 0;
  VekInclusionRecords recorded{curve_, edgeCurve_ != nullptr, {}};
  recorded.Read(stream);
  return GetRecords().Compare(recorded, out, GetFactory()->GetResolution(), lengthEpsilon_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekInclusionPtCrv(VekOzmStream& stream, short, short) {
  VekInclusionRange range;
  // Without a curve there is neither a factory nor anything to search, so the load ends here.
  if (!range.Read(stream, VekCurve::kType)) return nullptr;
  VekMathPoint point;
  stream.ReadPoint(point, "_Point");
  const double tolerance = stream.Read<double>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // The operator is created in the factory of the curve just read.
  VekGeoFactory* const factory = range.curve->GetFactory();
  // The overload with the edge curve is taken only if one was recorded. The operator is left unrun
  // because its limits are still to come.
  VekInclusionPtCrv* op =
      range.edgeCurve
          ? VekCreateInclusion(factory, configuration, point, range.edgeCurve, range.curve, tolerance, VekSkillUnrun)
          : VekCreateInclusion(factory, configuration, point, range.curve, tolerance, VekSkillUnrun);
  // The creating call takes no limits, so they are set here, before the first run; otherwise the
  // whole curve would be searched.
  if (op) op->SetLimits(VekCrvLimits(range.low, range.high, 1));
  return op;
}
// Constructed when the library is loaded, so the name is tied to the loader without a call from
// elsewhere.
static const VekReplayLoader loader("VekInclusionPtCrv", &VekLoadVekInclusionPtCrv, 1);
