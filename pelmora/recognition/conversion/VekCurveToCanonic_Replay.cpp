// The dumps of the conversion of curves, and its record.

#include <algorithm>
#include <memory>
#include <string>

#include "VekCircle.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLine.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/recognition/VekCurveToCanonic.h"

using ScaleManager = VekGeoQBRScaleManager;

// The part of a result that is recorded: enough to distinguish it from another one.
struct VekCurveToCanonic::Summary {
  // The class name as IsA gives it; ValidateOutput compares it as text.
  std::string kind;
  // The limits are recorded and printed, but ValidateOutput does not compare them; it relies on
  // the places.
  double low = 0, high = 0;
  // The middle is needed because two arcs of one circle can share both ends.
  VekMathPoint places[3];  // start, middle, end
  int orientation = 0;     // 0: in space
};

const VekString* VekCurveToCanonic::GetOperatorId() { return VekIdOf<"VekCurveToCanonic">(); }
VekGeoOpTimer* VekCurveToCanonic::GetTimer() { return VekTimerOf<"VekCurveToCanonic">(); }

// --- Inputs

void VekCurveToCanonic::Dump(VekOzmOutput& out) {
  // A missing object is written as "_0", so callers need not test for null.
  const auto name = [&](const VekGeometry* object) {
    out << (object ? object->IsA() : "") << "_" << (object ? object->GetPersistentTag() : 0) << "\n";
  };
  out << "OzmLevel\t\t: " << GetOzmLevel(_Configuration, " ") << "\n";
  VekOzmOperator::Dump(out);
  out << (edgeCurve_ ? " EdgeCurve = " : " No EdgeCurve\n");
  if (edgeCurve_) name(edgeCurve_);
  out << "Number of curves = " << static_cast<int>(pieces_.size()) << "\n";
  for (size_t i = 0; i < pieces_.size(); ++i) {
    out << "Curve[" << static_cast<int>(i) << "]=";
    name(pieces_[i].curve);
    out << "StartParam[" << static_cast<int>(i) << "]= " << pieces_[i].start.GetParam() << ", EndParam["
        << static_cast<int>(i) << "]=" << pieces_[i].end.GetParam() << "\n";
  }
  out << (logicalMode_ ? "LogicalMode is on\n" : "LogicalMode is off\n")
      << (looksInParameters_ ? "2D Detection mode is on\n" : "2D Detection mode is off\n");
  static constexpr struct {
    unsigned type;
    const char* name;
  } kTypes[] = {{VekCircle::kType, "VekCircle"},     {VekLine::kType, "VekLine"},   {VekPCircle::kType, "VekPCircle"},
                {VekPEllipse::kType, "VekPEllipse"}, {VekPLine::kType, "VekPLine"}, {VekEllipse::kType, "VekEllipse"}};
  const auto type = std::find_if(std::begin(kTypes), std::end(kTypes),
                                 [this](const auto& known) { return known.type == requestedType_; });
  // A listed type is printed by name, the value 1 prints nothing, and any other value gives the
  // general message.
  if (type != std::end(kTypes))
    out << "Requested Type : " << type->name << "\n";
  else if (requestedType_ != 1)
    out << "Specific Type is required\n";
  out << "2D tolerance = " << tolerance_ << "\nSideContinuity = " << sideContinuity_ << "\n";
}

void VekCurveToCanonic::WriteInput(VekOzmStream& stream) {
  // Read takes the values in exactly this order, so a change here needs the same change there.
  // This flag tells it to build the operator from an edge curve and its two ends.
  stream.WriteBoolean(edgeEnds_[0] != nullptr);
  stream.WriteLong(static_cast<int>(pieces_.size()));
  // The first three places are fixed even when their objects are null, and the curves follow from
  // index 3: two curves make five entries.
  std::vector<VekGeometry*> geometry{support_, edgeEnds_[0], edgeEnds_[1]};
  for (const Piece& piece : pieces_) geometry.push_back(piece.curve);
  stream.WriteGeometryZ9(geometry.data(), static_cast<int>(geometry.size()), "InputGeometry");
  // The parameters come after the geometry because Read needs the curve of each parameter to read
  // it.
  for (const Piece& piece : pieces_)
    for (const VekCrvParam* const param : {&piece.start, &piece.end}) stream.WriteCrvParam(*param, piece.curve);
  stream.WriteUChar(logicalMode_);
  stream.WriteDouble(tolerance_);
  stream.WriteDouble(_CircleTolerance);
  stream.WriteShort(sideContinuity_);
  stream.WriteBoolean(looksInParameters_);
  VekExtOzmReplay::StreamConfig(_Configuration, stream);
  stream.WriteLong(static_cast<int>(requestedType_));
}

VekCurveToCanonic* VekCurveToCanonic::Read(VekOzmStream& stream) {
  const bool isEdge = stream.Read<bool>();
  const int count = stream.ReadCount();
  // The three objects besides the curves are the support and the two edge ends, which WriteInput
  // puts first.
  VekScaledInput input(stream, "InputGeometry", "VekCurveToCanonic", count + 3, 3);
  ScaleManager* const scale = input.scale.get();
  const std::vector<VekGeometry*>& geometry = input.all;
  const auto isOf = [&](int i, unsigned type) { return geometry[i] && geometry[i]->IsATypeOf(type); };
  // The support may be missing, but if present it must be a surface. Every curve must be there and
  // have the type that its constructor takes, and an edge needs both its ends.
  bool isSound = input.geometry && (!geometry[0] || isOf(0, VekSurface::kType));
  for (int i = 0; i < count; ++i) isSound &= isOf(3 + i, isEdge ? VekEdgeCurve::kType : VekCurve::kType);
  if (isEdge) isSound &= isOf(1, VekPointOnEdgeCurve::kType) && isOf(2, VekPointOnEdgeCurve::kType);
  // Nothing is cast or built before this test, so the casts below can rely on the types.
  if (VekReportIf(!isSound)) return nullptr;
  std::vector<VekCurve*> curves(count);
  std::vector<VekCrvParam> starts(count), ends(count);
  for (int i = 0; i < count; ++i) {
    curves[i] = VekReadAs<VekCurve>(geometry[3 + i]);
    // The start and the end of one curve stand next to each other in the stream, not all starts
    // before all ends.
    ScaleManager::ReadCrvParam(scale, stream, curves[i], starts[i]);
    ScaleManager::ReadCrvParam(scale, stream, curves[i], ends[i]);
  }
  unsigned char logicalMode = 0;
  stream.ReadUChar(logicalMode);
  // Both tolerances go through the scale manager, as the curve parameters do, while the modes and
  // counts are read directly.
  const double tolerance = ScaleManager::ReadDouble(scale, stream, 1);
  const double circleTolerance = ScaleManager::ReadDouble(scale, stream, 1);
  const short sideContinuity = stream.Read<short>();
  const bool looksInParameters = stream.Read<bool>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const int requestedType = stream.Read<int>();

  VekGeoFactory* const factory = input.factory;
  auto* const support = VekReadAs<VekSurface>(geometry[0]);
  std::unique_ptr<VekCurveToCanonic> op;
  // The stream does not name the constructor; the edge flag and the count select it. The static
  // cast holds because the check above required an edge curve.
  if (isEdge)
    op = std::make_unique<VekCurveToCanonic>(factory, configuration, static_cast<VekEdgeCurve*>(curves[0]),
                                             VekReadAs<VekPointOnEdgeCurve>(geometry[1]),
                                             VekReadAs<VekPointOnEdgeCurve>(geometry[2]), support);
  else if (count == 1)
    op = std::make_unique<VekCurveToCanonic>(factory, configuration, curves[0], VekCrvLimits(starts[0], ends[0]),
                                             support);
  else
    op = std::make_unique<VekCurveToCanonic>(factory, configuration, count, curves.data(), starts.data(), ends.data(),
                                             support);
  // These settings are not arguments of the constructors, so they are put in place afterwards,
  // before the operator is handed over.
  op->logicalMode_ = logicalMode;
  op->tolerance_ = tolerance;
  op->_CircleTolerance = circleTolerance;
  op->sideContinuity_ = sideContinuity;
  op->looksInParameters_ = looksInParameters != 0;
  op->requestedType_ = static_cast<unsigned>(requestedType);
  // The operator is given up to the input, whose HandOver supplies what the caller receives.
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCurveToCanonic(VekOzmStream& stream, short, short) {
  return VekCurveToCanonic::Read(stream);
}
// A static object, so it is constructed when the library is loaded, without a call from elsewhere.
static const VekReplayLoader loader("VekCurveToCanonic", &VekLoadVekCurveToCanonic, 5);

// --- Results

std::vector<VekCurveToCanonic::Summary> VekCurveToCanonic::Summarise() {
  // The operator must have run before its results are read. ValidateOutput gets here after
  // CheckOutput has already called MakeResults, so that method must bear repeated calls.
  MakeResults();
  std::vector<Summary> results;
  // The curve in space comes before the one in parameters. ValidateOutput compares by index and
  // depends on this order.
  for (const VekCurve* const curve : {result_, static_cast<VekCurve*>(presult_)}) {
    if (!curve) continue;
    const VekCrvLimits limits = curve->GetLimits();
    Summary summary{curve->IsA(), limits.GetLowParam(), limits.GetHighParam(), {}, 0};
    for (int i = 0; i < 3; ++i) {
      VekCrvParam param;
      // The factor 0.5 * i gives the shares 0, 0.5 and 1 of the limits, that is the start, the
      // middle and the end.
      param.SetParam(0.5 * i, limits);
      summary.places[i] = curve->EvalPoint(param);
    }
    // Only a parameter curve gets an orientation; Tell and WriteOutput know it from a space curve
    // by this value being other than 0.
    if (curve == presult_) summary.orientation = GetOrientationOfPResult();
    results.push_back(summary);
  }
  return results;
}

void VekCurveToCanonic::WriteOutput(VekOzmStream& stream) {
  const std::vector<Summary> results = Summarise();
  // The count goes first because ReadSummaries sizes its vector by it. With no result the record
  // is just a 0.
  stream.WriteLong(static_cast<int>(results.size()));
  for (const Summary& result : results) {
    stream.WriteString(result.kind.c_str());
    stream.WriteDouble(result.low);
    stream.WriteDouble(result.high);
    stream.WritePoint(result.places, 3);
    stream.WriteLong(result.orientation);
  }
}

std::vector<VekCurveToCanonic::Summary> VekCurveToCanonic::ReadSummaries(VekOzmStream& stream) const {
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  std::vector<Summary> results(stream.ReadCount());
  for (Summary& result : results) {
    // The fields are read in the order in which WriteOutput wrote them.
    result.kind = stream.ReadText();
    stream.ReadDouble(result.low);
    stream.ReadDouble(result.high);
    stream.ReadPoint(result.places, 3);
    stream.ReadLong(result.orientation);
    // Without a scale manager the recorded values are taken as they stand; with one, limits and
    // places are converted, so that the places can be compared with those of the present run.
    if (!scale) continue;
    for (double* const limit : {&result.low, &result.high}) scale->ScaleDouble(*limit);
    for (VekMathPoint& place : result.places) scale->ScalePoint(place);
  }
  return results;
}

// Both forms of DumpOutput print through here, so a recorded result and a present one read alike.
void VekCurveToCanonic::Tell(VekOzmOutput& out, const std::vector<Summary>& results) {
  if (results.empty()) out << "No Canonic has been detected \n";
  for (const Summary& result : results) {
    const char* const title = result.orientation == 0 ? "Curve" : "PCurve";
    out << title << " is a " << result.kind << "\n"
        << title << " low  = " << result.low << "\n"
        << title << " high = " << result.high << "\n";
    if (result.orientation != 0) out << "Orientation = " << result.orientation << "\n";
  }
}

void VekCurveToCanonic::DumpOutput(VekOzmOutput& out) { Tell(out, Summarise()); }
// This form prints the record from the stream and does not run the operator, whereas the one above
// computes the results first.
void VekCurveToCanonic::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) { Tell(out, ReadSummaries(stream)); }

// Whether the input stays within the tolerance of a result, and begins and ends where it does.
bool VekCurveToCanonic::IsNear(const VekCurve& result, VekOzmOutput& out) const {
  const VekCrvLimits limits = result.GetLimits();
  // One distance operator serves all the points; only its point changes between runs. The limits
  // of the result are passed in, so an input that runs past its ends is measured to the bounded
  // curve.
  VekDistanceMinPtCrvCx2 distance(GetFactory(), _Configuration, VekMathPoint(), &result, limits);
  for (const Piece& piece : pieces_)
    for (int i = 0; i < 100; ++i) {
      VekCrvParam param;
      // Dividing by 99 makes the 100 points include both ends of each piece: i = 0 is the start
      // and i = 99 the end.
      param.SetParam(i / 99., piece.start, piece.end);
      distance.SetPoint(piece.curve->EvalPoint(param));
      distance.Run();
      if (distance.GetDistance() <= tolerance_) continue;
      // The first point too far away ends the check, so the output holds one distance and not the
      // largest.
      out << "In CheckDeviation, Distance = " << distance.GetDistance()
          << "\nIn CheckDeviation, _ToleranceBis = " << tolerance_ << "\n";
      return false;
    }
  return true;
}

VekOzmOperator::VekCheckDiagnostic VekCurveToCanonic::CheckOutput(VekOzmOutput& out) {
  MakeResults();
  // A result that is absent is not an error: finding no canonic curve passes this check.
  if (result_ && !IsNear(*result_, out)) return VekCheckError;
  if (presult_ && !IsNear(*presult_, out)) return VekCheckError;
  return VekCheckOK;
}

uchar VekCurveToCanonic::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // The present result must first agree with its own input, whatever the record says. Here 1 means
  // accepted and 0 refused.
  if (CheckOutput(out) != VekCheckOK) return 0;
  // In this case the run is accepted on the check above alone, and the record is not read.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(_Configuration, out)) return 1;
  const std::vector<Summary> recorded = ReadSummaries(stream), present = Summarise();
  // The counts must agree before the loop uses one index for both. A record with a curve in space
  // and one in parameters does not match a run that finds only one of them.
  if (recorded.size() != present.size()) {
    out << "In Compare, Curves of different type \n";
    return 0;
  }
  // Places are compared within the resolution of the factory, not within tolerance_, which only
  // bounds the distance between input and result.
  const double resolution = GetFactory()->GetResolution();
  for (size_t i = 0; i < recorded.size(); ++i) {
    if (recorded[i].kind != present[i].kind) {
      out << "In Compare, Curves of different type \n";
      return 0;
    }
    if (recorded[i].orientation != present[i].orientation) {
      out << "In ValidateOutput, opposite orientation \n";
      return 0;
    }
    // Places are compared in order, so the same curve run from the other end is refused unless its
    // ends coincide within the resolution.
    for (int k = 0; k < 3; ++k)
      if (recorded[i].places[k].DistanceTo(present[i].places[k]) > resolution) {
        out << "In Compare, Limits not equal \n";
        return 0;
      }
  }
  return 1;
}
