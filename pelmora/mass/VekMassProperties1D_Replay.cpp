// The dumps of measures of curves, and their record.

#include <cmath>

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMassPropertiesIntegratorOnCurve.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekRefuseRecord.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {
using ScaleManager = VekGeoQBRScaleManager;

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasPrecisions = 2, kNewest = 2 };

// The bits of the mask of QueryMassProperties.
enum { kLength = 1, kFirstMoments = 2, kSecondMoments = 4 };

// Prints numbers with all their digits as long as it exists.
class FullPrecision {
 public:
  // SetPrecision returns the former number of digits, which the destructor restores. The object
  // needs a name in its scope, as a temporary would undo the setting at once.
  explicit FullPrecision(VekOzmOutput& out) : out_(out), former_(out.SetPrecision(18)) {}
  ~FullPrecision() { out_.SetPrecision(former_); }

 private:
  VekOzmOutput& out_;
  int former_;
};

// No newline is written, so callers that need one add it themselves.
void WriteUnknown(VekOzmOutput& out, int query) { out << "ERROR: unknown query (" << query << ")"; }
}  // namespace

// Members would be destroyed after this body, and so after the scale manager. That is why the
// integrator and the curve are let go by hand first, and the manager is deleted last.
VekMassProperties1D::~VekMassProperties1D() {
  integrator_.reset();  // it is built on the curve, whose container the manager of a scaled replay closes
  curve_ = nullptr;
  if (configuration_) VekSoftwareConfigurationRelease(configuration_, this);
  ScaleManager::DeleteScaleManager(this);
}

const VekString* VekMassProperties1D::GetOperatorId() { return VekIdOf<"VekMassProperties1D">(); }

// The curve is checked before the query. The range test relies on QueryParamFromLength being the
// lowest kind and QueryMassProperties the highest, so a new kind has to lie between them or change
// the test.
VekOzmOperator::VekCheckDiagnostic VekMassProperties1D::CheckInput(VekOzmOutput& out) {
  if (!curve_) {
    out << "ERROR: Undefined input curve.\n";
    return VekCheckError;
  }
  if (query_.kind >= QueryParamFromLength && query_.kind <= QueryMassProperties) return VekCheckOK;
  WriteUnknown(out, query_.kind);
  return VekCheckError;
}

// A missing curve or an unknown query is written as an error and the dump goes on, so the rest of
// the input can still be read.
void VekMassProperties1D::Dump(VekOzmOutput& out) {
  const FullPrecision full(out);
  if (curve_)
    out << "Computing mass properties on VekCurve " << curve_->GetPersistentTag() << "\n";
  else
    out << "ERROR: Undefined input curve.\n";
  out << "Query: ";
  switch (query_.kind) {
    case QueryParamFromLength:
      out << "GetParamFromLength(" << query_.first.GetParam() << ", " << query_.length << ")";
      break;
    case QueryLengthFromParams:
      out << "GetLengthFromParams(" << query_.first.GetParam() << ", " << query_.second.GetParam() << ")";
      break;
    case QueryLength:
      out << "GetLength()";
      break;
    case QueryMassProperties:
      out << " Origin " << origin_[0] << " , " << origin_[1] << " , " << origin_[2]
          << "\nGetMassproperties : " << (query_.mask & kLength ? "Length " : "")
          << (query_.mask & kFirstMoments ? " COG " : "") << (query_.mask & kSecondMoments ? " Inertia " : "");
      break;
    default:
      WriteUnknown(out, query_.kind);
  }
  // These are the tolerances handed to the integrator, not the precisions set by the caller. A
  // precision of 0.001 normally shows up here as 0.0005.
  out << "Tolerance absolue : " << integrationPrecision_ << "\nTolerance relative : " << integrationRelativePrecision_
      << "\n\n";
}

// --- Results

void VekMassProperties1D::WriteResult(VekOzmOutput& out, const Result& result) const {
  // The result comes as an argument because both the computed and the recorded one are printed
  // here, in the same layout, so the two listings can be compared line by line. The stored query
  // decides which parts are printed and has to be the one that the result belongs to.
  const auto writeAll = [&out](const char* name, const double* values, int count) {
    out << name;
    for (int i = 0; i < count; ++i) out << (i > 0 ? ", " : "") << values[i];
    out << "\n";
  };
  switch (query_.kind) {
    case QueryParamFromLength:
      out << "  Param: " << result.param.GetParam() << "\n";
      break;
    case QueryLengthFromParams:
    case QueryLength:
      out << "  Length: " << result.length << "\n";
      break;
    case QueryMassProperties:
      if (query_.mask & kLength) out << " Length: " << result.length << "\n";
      if (query_.mask & kFirstMoments) writeAll(" COG: ", result.firstMoments, 4);
      if (query_.mask & kSecondMoments) writeAll(" Inertia: ", result.secondMoments, 6);
      break;
    default:
      WriteUnknown(out, query_.kind);
      out << "\n";
  }
}

// The record does not say which values follow, so the query has to be in place before this is
// called. The order of reading has to stay that of WriteOutput. Parts outside the mask are not
// read.
VekMassProperties1D::Result VekMassProperties1D::ReadResult(VekOzmStream& stream) const {
  ScaleManager* const manager = ScaleManager::GetScaleManager(this);
  Result result;
  switch (query_.kind) {
    case QueryParamFromLength:
      ScaleManager::ReadCrvParam(manager, stream, curve_, result.param);
      break;
    case QueryLengthFromParams:
    case QueryLength:
      ScaleManager::ReadDouble(manager, stream, 1, result.length);
      break;
    case QueryMassProperties:
      // The number passed with each value counts the lengths multiplied in it: 1 for a length, 2
      // for a coordinate integrated along the curve, 3 for a product of two coordinates. In a
      // model ten times as large, these grow by 10, 100 and 1000.
      if (query_.mask & kLength) ScaleManager::ReadDouble(manager, stream, 1, result.length);
      // The integrals along the curve of x, y, z and 1, and of products of two coordinates.
      for (int i = 0; i < 4 && query_.mask & kFirstMoments; ++i)
        ScaleManager::ReadDouble(manager, stream, i < 3 ? 2 : 1, result.firstMoments[i]);
      // All six have the same dimension, unlike the first moments, whose fourth value is a plain
      // length.
      for (int i = 0; i < 6 && query_.mask & kSecondMoments; ++i)
        ScaleManager::ReadDouble(manager, stream, 3, result.secondMoments[i]);
      break;
    default:
      break;
  }
  return result;
}

void VekMassProperties1D::DumpOutput(VekOzmOutput& out) {
  const FullPrecision full(out);
  out << "Result:\n";
  WriteResult(out, result_);
}

// Reading moves the stream past the recorded result, so the stream must stand at its start when
// this is called.
void VekMassProperties1D::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const FullPrecision full(out);
  out << "Expected values:\n";
  WriteResult(out, ReadResult(stream));
}

// The order here is the one ReadResult expects: length, first moments, second moments, each just
// when its bit is set. A change in one of the two methods needs the same change in the other.
void VekMassProperties1D::WriteOutput(VekOzmStream& stream) {
  switch (query_.kind) {
    case QueryParamFromLength:
      stream.WriteCrvParam(result_.param, curve_, "oParam");
      break;
    case QueryLengthFromParams:
    case QueryLength:
      stream.WriteDouble(result_.length, "oLength");
      break;
    case QueryMassProperties:
      if (query_.mask & kLength) stream.WriteDouble(result_.length, "oLength");
      if (query_.mask & kFirstMoments) stream.WriteDouble(result_.firstMoments, 4, "oCOG");
      if (query_.mask & kSecondMoments) stream.WriteDouble(result_.secondMoments, 6, "oInertia");
      break;
    default:
      WriteUnknown(VekOzmOutput::GetOut(), query_.kind);
      VekOzmOutput::GetOut() << "\n";
  }
}

// Reports whether a result differs from the recorded one by no more than the resolution of the model.
static bool IsWithinResolution(const char* what, double difference, double resolution, VekOzmOutput& out) {
  const FullPrecision full(out);
  // A difference equal to the resolution still agrees, and its sign does not matter: -0.0004
  // passes for a resolution of 0.001. A NaN fails, since the comparison is false for it.
  const bool agrees = std::fabs(difference) <= resolution;
  out << (agrees ? "" : "Error: ") << what << " difference (" << std::fabs(difference) << ") is "
      << (agrees ? "smaller" : "greater") << " than _Resolution (" << resolution << ")\n";
  return agrees;
}

// Signed lengths are compared, so a length measured in the opposite direction does not agree
// unless both are close to zero.
bool VekMassProperties1D::ValidateLength(double recorded, VekOzmOutput& out) const {
  return IsWithinResolution("Length", recorded - result_.length, GetResolution(), out);
}

// An operator built without a curve has no factory, and then the default tolerance stands in.
double VekMassProperties1D::GetResolution() const {
  return GetFactory() ? GetFactory()->GetResolution() : VekGetDefaultTolerance().Resolution();
}

uchar VekMassProperties1D::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // In this case the record is accepted without being read or compared.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_, out)) return 1;
  // The recorded values are read under the current query, in the form in which result_ holds the
  // computed ones.
  const Result recorded = ReadResult(stream);
  switch (query_.kind) {
    case QueryParamFromLength:
      return IsWithinResolution("Param", recorded.param - result_.param, GetResolution(), out);
    case QueryLengthFromParams:
    case QueryLength:
      return ValidateLength(recorded.length, out);
    case QueryMassProperties:
      if (query_.mask & (kFirstMoments | kSecondMoments)) out << " NOT IMPLEMENTED YET";  // the moments
      return !(query_.mask & kLength) || ValidateLength(recorded.length, out);
    default:
      WriteUnknown(out, query_.kind);
      return 0;
  }
}

// --- Inputs

void VekMassProperties1D::WriteInput(VekOzmStream& stream) {
  // The sequence written here is the format of the record: curve, configuration, flag, kind,
  // arguments, precisions. The loader reads it in this order. The cast is needed because the
  // stream takes pointers to geometry that is not const, and the local variable gives it an
  // address to read from.
  VekGeometry* curve = const_cast<VekCurve*>(curve_.Get());
  stream.WriteGeometryZ9(&curve, 1, "Crv");
  VekExtOzmReplay::StreamConfig(configuration_, stream);
  stream.WriteBoolean(estimateInit_, "EstimateInit");
  // The kind goes before the arguments, because the reader needs it to know which ones follow.
  stream.WriteUChar(static_cast<uchar>(query_.kind), "_Query");
  switch (query_.kind) {
    case QueryParamFromLength:
      stream.WriteCrvParam(query_.first, curve_, "iParam");
      stream.WriteDouble(query_.length, "iLength");
      break;
    case QueryLength:
      break;
    case QueryLengthFromParams:
    case QueryMassProperties:
      stream.WriteCrvParam(query_.first, curve_, "iParam");
      stream.WriteCrvParam(query_.second, curve_, "iParam2");
      // Both kinds share the two parameters, but the mask and the origin belong to the mass
      // properties alone.
      if (query_.kind == QueryLengthFromParams) break;
      stream.WriteLong(query_.mask, "MPQuery");
      stream.WritePoint(VekMathPoint(origin_[0], origin_[1], origin_[2]), "Origin");
      break;
    default:
      WriteUnknown(VekOzmOutput::GetOut(), query_.kind);
      VekOzmOutput::GetOut() << "\n";
  }
  // The precisions stand at the very end, so a record of version 1, which lacks them, has the same
  // layout up to here.
  stream.WriteDouble(precision_);
  stream.WriteDouble(relativePrecision_);
}

// The query of a record, for an operator that already has the (scaled) curve.
static void ReadQuery(VekOzmStream& stream, ScaleManager* manager, const VekCurve* curve, VekMassProperties1D& op) {
  // The kind is read as a single byte, as WriteInput writes it, and is turned into the enumeration
  // before it is checked. The default branch below catches other values.
  uchar kind = 0;
  stream.ReadUChar(kind, "_Query");
  const auto query = static_cast<VekMassProperties1D::Queries>(kind);
  VekCrvParam first, second;
  switch (query) {
    case VekMassProperties1D::QueryParamFromLength: {
      double length = 0;
      ScaleManager::ReadCrvParam(manager, stream, curve, first, nullptr, "iParam");
      ScaleManager::ReadDouble(manager, stream, 1, length, "iLength");
      // The length was read with dimension 1, so it fits the scaled curve on which it will be
      // measured.
      op.SetQuery(query, &first, nullptr, &length, nullptr);
      break;
    }
    case VekMassProperties1D::QueryLength:
      op.SetQuery(query, nullptr, nullptr, nullptr, nullptr);
      break;
    case VekMassProperties1D::QueryLengthFromParams:
    case VekMassProperties1D::QueryMassProperties: {
      ScaleManager::ReadCrvParam(manager, stream, curve, first, nullptr, "iParam");
      ScaleManager::ReadCrvParam(manager, stream, curve, second, nullptr, "iParam2");
      // A query for a length takes no mask from the record and hands over 0, as
      // GetLengthFromParams does.
      int mask = 0;
      if (query == VekMassProperties1D::QueryMassProperties) {
        VekMathPoint origin;
        stream.ReadLong(mask, "MPQuery");
        ScaleManager::ReadPoint(manager, stream, origin, "Origin");
        // The origin is no part of the query, so it has to be set separately. It goes through the
        // scale as the curve does, because the moments depend on the distance between them.
        op.SetOrigin(origin);
      }
      op.SetQuery(query, &first, &second, nullptr, &mask);
      break;
    }
    default:
      // The operator keeps the query it had, and the arguments in the record stay unread.
      WriteUnknown(VekOzmOutput::GetOut(), kind);
      VekOzmOutput::GetOut() << "\n";
  }
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekMassProperties1D(VekOzmStream& stream, short levelOfRuntime,
                                                                     short versionOfStream) {
  if (levelOfRuntime != 1 && versionOfStream != 1) return VekRefuseRecord(levelOfRuntime, versionOfStream);
  VekScaledInput input(stream, "Crv", "VekMassProperties1D");
  // The type is checked before the geometry is read as a curve, and a record with anything else
  // yields no operator.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  const auto* curve = VekReadAs<VekCurve>(input.geometry);
  // The configuration follows the curve in the record, so it is read here, before the flag and the
  // query.
  auto op = std::make_unique<VekMassProperties1D>(VekExtOzmReplay::UnStreamConfig(stream), curve);
  op->SetEstimateInit(stream.Read<bool>());
  ReadQuery(stream, input.scale.get(), curve, *op);
  // For a record of version 1 the operator keeps the precisions that its constructor found. The
  // absolute one is a length and goes through the scale, while the relative one is a pure number
  // and does not.
  if (versionOfStream >= kHasPrecisions) {
    op->SetPrecision(ScaleManager::ReadDouble(input.scale.get(), stream, 1));
    op->SetRelativePrecision(stream.Read<double>());
  }
  // The operator leaves the unique pointer here, so from this point the input and then the caller
  // deal with its lifetime.
  return input.HandOver(std::move(op));
}
// As a static object it registers the loader while the library is being loaded, before a replay
// can ask for it. The name is the same text that GetOperatorId uses.
static const VekReplayLoader loader("VekMassProperties1D", &VekLoadVekMassProperties1D, kNewest);
