// Record, replay, checks and dumps of conics by five conditions.
#include <memory>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/construction/VekPConicsComputation.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasOrderCheck = 2, kHasParabolaFirst = 3, kNewest = 3 };

const VekString* VekPConicsComputation::GetOperatorId() { return VekIdOf<"VekPConicsComputation">(); }
VekGeoOpTimer* VekPConicsComputation::GetTimer() { return VekTimerOf<"VekPConicsComputation">(); }
static void WritePoint(VekOzmStream& stream, const VekMathPoint2D& point) {
  stream.WriteDouble(point[0]), stream.WriteDouble(point[1]);
}

// The order of these items is the format of the record, and ReadInput takes them back in the same
// order. The two flags at the end arrived with later versions, so a further item belongs after
// them with a version of its own.
void VekPConicsComputation::WriteInput(VekOzmStream& stream) {
  VekGeometry* const surface = surface_;
  stream.WriteGeometryZ9(&surface, 1, "InputGeometry");
  stream.WriteLong(static_cast<int>(definition_.triangle.size()), "NbSpecPoints");
  for (const VekMathPoint2D& point : definition_.triangle) WritePoint(stream, point);
  WritePoint(stream, definition_.passing);
  stream.WriteLong(static_cast<int>(definition_.points.size()), "NbPoints");
  for (const VekMathPoint2D& point : definition_.points) WritePoint(stream, point);
  stream.WriteLong(static_cast<int>(definition_.tangents.size()), "NbTangents");
  for (const Tangent& tangent : definition_.tangents) {
    stream.WriteDouble(tangent.vector[0]), stream.WriteDouble(tangent.vector[1]);
    stream.WriteLong(tangent.index);
  }
  stream.WriteDouble(tolerance_);
  stream.WriteBoolean(isLimited_);
  stream.WriteLong(definition_.hasParallelTangents);
  // Four fixed values hold their places in the record; ReadInput reads past them.
  for (const double reserved : {0., 0., 1., 0.}) stream.WriteDouble(reserved);
  stream.WriteBoolean(checksOrder_);
  stream.WriteBoolean(isParabolaFirst_);
}

void VekPConicsComputation::ReadInput(VekOzmStream& stream, ScaleManager* scale, short, short versionOfStream) {
  const auto readPoint = [&] {
    VekMathPoint2D point;
    ScaleManager::ReadDouble(scale, stream, 1, point[0]), ScaleManager::ReadDouble(scale, stream, 1, point[1]);
    return point;
  };
  // The record is collected in a local definition, so an unsound one leaves definition_ as it was.
  // Reading goes on to the end even then, which keeps the stream in step.
  Definition definition;
  for (int i = stream.ReadCount(1, "NbSpecPoints"); i > 0; --i) definition.triangle.push_back(readPoint());
  definition.passing = readPoint();
  for (int i = stream.ReadCount(1, "NbPoints"); i > 0; --i) definition.points.push_back(readPoint());
  // RunGeometric takes three corners without asking, and GetCoefficients uses the index of a
  // tangent to fetch its point, so both are checked here.
  bool isSound = definition.triangle.empty() || definition.triangle.size() == 3;
  for (int i = stream.ReadCount(1, "NbTangents"); i > 0; --i) {
    Tangent tangent;
    // Points and the tolerance are lengths and go through the scale manager. A tangent counts by
    // its direction, as GetCoefficients brings its row to unit length, so it is read unscaled.
    stream.ReadDouble(tangent.vector[0]), stream.ReadDouble(tangent.vector[1]);
    stream.ReadLong(tangent.index);
    isSound = isSound && tangent.index >= 0 && static_cast<size_t>(tangent.index) < definition.points.size();
    definition.tangents.push_back(tangent);
  }
  ScaleManager::ReadDouble(scale, stream, 1, tolerance_);
  stream.ReadBoolean(isLimited_);
  definition.hasParallelTangents = stream.Read<int>() != 0;
  double reserved;
  for (int i = 0; i < 4; ++i) stream.ReadDouble(reserved);
  // Older records end before these flags. Reading them regardless would consume data that follows,
  // so the members keep the values they have.
  if (versionOfStream >= kHasOrderCheck) stream.ReadBoolean(checksOrder_);
  if (versionOfStream >= kHasParabolaFirst) stream.ReadBoolean(isParabolaFirst_);
  if (isSound)
    definition_ = definition;
  else
    VekOzmnull();
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPConicsComputation(VekOzmStream& stream, short levelOfRuntime,
                                                                       short versionOfStream) {
  VekScaledInput input(stream, "InputGeometry", "VekPConicsComputation");
  if (!input.geometry) return nullptr;
  // The type is checked before the geometry is read as a surface, since the record may hold
  // another kind. The operator stays in a unique_ptr until HandOver, so an early exit would not
  // leak it.
  if (VekReportIf(!input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  auto op = std::make_unique<VekPConicsComputation>(input.factory, VekReadAs<VekSurface>(input.geometry));
  op->ReadInput(stream, input.scale.get(), levelOfRuntime, versionOfStream);
  return input.HandOver(std::move(op));
}
// kNewest is registered with the load function and has to rise with the layout of WriteInput,
// because ReadInput decides by the version which items to expect.
static const VekReplayLoader loader("VekPConicsComputation", &VekLoadVekPConicsComputation, kNewest);

void VekPConicsComputation::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(kind_), stream.WriteLong(orientation_);
  // The curve may be created here, on first demand. Without one the record stops after the two
  // numbers, which is why DumpOutput looks for geometry only when the kind is not None.
  VekGeometry* const conic = GetPConic();
  if (!conic) return;
  stream.WriteGeometryZ9(&conic, 1, "OutputPConic");
  stream.WriteCrvLimits(conic_->GetLimits(), conic_);
}

uchar VekPConicsComputation::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  int kind = 0, orientation = 0;
  stream.ReadLong(kind), stream.ReadLong(orientation);
  // Kind and orientation are compared, not the curve; whether that passes through the points is
  // for CheckOutput to tell.
  return kind == kind_ && orientation == orientation_;
}

VekOzmOperator::VekCheckDiagnostic VekPConicsComputation::CheckOutput(VekOzmOutput& out) {
  if (!surface_ || !GetFactory()) return VekCheckError;
  const VekPCurve* const conic = GetPConic();
  // Finding no conic is a valid result, not an error.
  if (!conic) return VekCheckOK;
  VekCheckDiagnostic diagnostic = VekCheckOK;
  int index = 0;
  for (const VekMathPoint2D& point : definition_.points) {
    // Looks for each defining point on the curve, within its limits and the factory's resolution.
    // A miss sets the error but does not end the loop, so the output names all the points that are
    // off.
    const std::unique_ptr<VekInclusionPtPCrv> inclusion(
        VekCreateInclusion(GetFactory(), nullptr, surface_->CreateParam(point[0], point[1]), conic,
                           GetFactory()->GetResolution(), conic->GetLimits(), VekSkillRunNow));
    inclusion->BeginningPoint();
    if (!inclusion->NextPoint()) out << "Point " << index << " non inclus !\n", diagnostic = VekCheckError;
    ++index;
  }
  return diagnostic;
}

void VekPConicsComputation::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int kind = 0, orientation = 0;
  stream.ReadLong(kind), stream.ReadLong(orientation);
  if (kind != None) {
    VekGeometry* conic = nullptr;
    stream.ReadGeometryZ9(&conic, 1, "OutputPConic");
    if (conic && conic->IsATypeOf(VekPCurve::kType)) {
      const VekCrvLimits limits = static_cast<const VekPCurve*>(conic)->GetLimits();
      out << " Limites courantes : [" << limits.GetLowParam() << " ; " << limits.GetHighParam() << "]\n";
    }
  }
  static const char* const names[] = {"", " (PCircle or PEllipse) \n", " (PParabola) \n", " (PHyperbola) \n"};
  // The kind comes from the stream, so it is checked against the bounds of names before it serves
  // as an index.
  out << " PConicType = " << kind << (kind >= 0 && kind <= 3 ? names[kind] : "") << " Orientation = " << orientation;
}

void VekPConicsComputation::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  // Writes a list as its count followed by one numbered line for each point; an empty list leaves
  // just the count.
  const auto tell = [&](const char* count, const char* one, const std::vector<VekMathPoint2D>& points) {
    out << count << static_cast<int>(points.size()) << "\n";
    for (size_t i = 0; i < points.size(); ++i)
      out << one << static_cast<int>(i) << "] = (" << points[i][0] << ", " << points[i][1] << ")\n";
  };
  tell("NbSpecPoints = ", "SpecPoint[", definition_.triangle);
  out << "PointOnPConic = (" << definition_.passing[0] << ", " << definition_.passing[1] << ")\n";
  tell("NbPoints = ", "Point[", definition_.points);
  out << "NbTangents = " << static_cast<int>(definition_.tangents.size()) << "\n";
  int i = 0;
  for (const Tangent& tangent : definition_.tangents) {
    out << "Tangent[" << i << "] = (" << tangent.vector[0] << ", " << tangent.vector[1] << ")  TgtOfPtIndex[" << i
        << "]=" << tangent.index << "\n";
    ++i;
  }
  // The order check runs inside RelimitPConic, so checksOrder_ has no effect without isLimited_
  // and three texts cover both flags.
  out << " Tolerance = " << tolerance_ << "\n Relimit = "
      << (!isLimited_    ? "FALSE"
          : checksOrder_ ? "TRUE (and check order)"
                         : "TRUE (but no check on order)")
      << "\n";
}
