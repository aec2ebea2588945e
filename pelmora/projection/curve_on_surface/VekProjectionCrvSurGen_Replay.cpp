// Record, replay and dumps of the projection of a curve on a surface.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekCurveAndSurfaceRecord.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekProjectionCrvSurResultCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  // Version 1 records hold no greatest distance. ReadInput then hands -1 to SetMaxDistance, the
  // value that Dump treats as switched off.
  kHasMaxDistance = 2,
  // From here on the results stand between the counts and the geometry pack. In older records the
  // pack follows the counts directly, so ValidateOutput compares just the counts, and DumpRecorded
  // can list the curves.
  kHasPlaces = 3,
  kHasLayDown = 4,
  // Gates two things: the point indexing option among the inputs, and the pair of indices of each
  // recorded point.
  kHasIndices = 5,
  // WriteInput and WriteOutput write this layout without asking for a version. An item added to
  // either needs a new number here and a version test where it is read, or older records get out
  // of step.
  kNewest = 5,
};

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekProjectionCrvSurGen::GetOperatorId() { return VekIdOf<"VekProjectionCrvSurGen">(); }
VekGeoOpTimer* VekProjectionCrvSurGen::GetTimer() { return VekTimerOf<"VekProjectionCrvSurGen">(); }

// --- Inputs

void VekProjectionCrvSurGen::WriteInput(VekOzmStream& stream) {
  // The order is fixed. Geometry and configuration go first because the loader takes them through
  // VekCurveAndSurfaceRecord before it calls ReadInput, which starts at the direction.
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddSurface(surface_, onSurface_);
  pack.AddCurve(curve_, onCurve_);
  pack.Stream(stream);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // A missing direction is written as three zeros, so that the record keeps its length. ReadInput
  // turns a zero vector back into no direction.
  for (int c = 0; c < 3; ++c) stream.WriteDouble(direction_ ? (*direction_)[c] : 0);
  stream.WriteDouble(GetModelTolerance().Resolution());
  // These two flags are written as longs and the others as booleans. ReadInput must use the same
  // kinds in the same order.
  stream.WriteLong(options_.closest), stream.WriteLong(options_.noClosed);
  // The constant 0 keeps a place in the layout. ReadInput reads it into cutsAtJumps and drops it.
  stream.WriteBoolean(options_.cuspCut), stream.WriteBoolean(0);  // no cuts at jumps of derivatives
  stream.WriteDouble(options_.maxDistance);
  stream.WriteBoolean(options_.layDown), stream.WriteDouble(options_.layDownDistance);
  stream.WriteBoolean(options_.pointIndexing);
}

void VekProjectionCrvSurGen::ReadInput(VekOzmStream& stream, int version, ScaleManager* scale) {
  // The scale is tied to this operator because ValidateOutput, which gets no scale as an argument,
  // asks for it again later.
  ScaleManager::SetScaleManager(this, scale);
  VekMathVector direction;
  for (int c = 0; c < 3; ++c) stream.ReadDouble(direction[c]);
  direction_.reset();
  // The direction is kept at unit length: (0, 0, 2) becomes (0, 0, 1). AddOwnImage needs this, as
  // it compares products with the direction against lengths of the other vector alone. The test
  // also keeps a zero vector from being divided by its norm.
  if (direction.SquareNorm() > 0) direction_ = direction * (1 / direction.Norm());
  double tolerance;
  stream.ReadDouble(tolerance);  // that of the container holds
  int closest, noClosed;
  // layDown and pointIndexing start at 0 because older records do not hold them. The other two are
  // read from records of every version.
  uchar cuspCut, cutsAtJumps, layDown = 0, pointIndexing = 0;
  stream.ReadLong(closest), stream.ReadLong(noClosed);
  stream.ReadBoolean(cuspCut), stream.ReadBoolean(cutsAtJumps);
  options_.closest = closest != 0, options_.noClosed = noClosed != 0, options_.cuspCut = cuspCut != 0;
  // Scaling is limited to positive lengths, so that a negative value such as -1, which stands for
  // no limit, comes through unchanged.
  const auto readLength = [&](double& length) {
    stream.ReadDouble(length);
    if (scale && length > 0) scale->ScaleDouble(length);
  };
  double maxDistance = -1;
  if (version >= kHasMaxDistance) readLength(maxDistance);
  SetMaxDistance(maxDistance);
  // The comma puts both reads under the version test. For a version 3 record neither takes place,
  // and layDownDistance keeps the value it had.
  if (version >= kHasLayDown) stream.ReadBoolean(layDown), readLength(options_.layDownDistance);
  if (version >= kHasIndices) stream.ReadBoolean(pointIndexing);
  options_.layDown = layDown != 0, options_.pointIndexing = pointIndexing != 0;
}

// Returns null if the geometry and configuration cannot be read. Otherwise the caller owns the
// operator. It is built without options, and ReadInput then fills in the direction and options
// from the rest of the stream.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionCrvSurGen(VekOzmStream& stream, short, short version) {
  VekCurveAndSurfaceRecord record;
  if (!record.Read(stream)) return nullptr;
  auto op = std::make_unique<VekProjectionCrvSurGen>(record.factory, record.configuration, record.surface,
                                                     record.onSurface, record.curve, record.onCurve, nullptr);
  op->ReadInput(stream, version, record.scale);
  return op.release();
}
static const VekReplayLoader loader("VekProjectionCrvSurGen", &VekLoadVekProjectionCrvSurGen, kNewest);

// --- Results

namespace {

// What a record holds of one result. Points have indices instead of ends on the surface.
struct Result {
  // The defaults matter: whatever Read or GetCurrent does not fill for a kind of result or an old
  // version keeps them.
  double distance = 0;
  uchar isComplete = 0, isPartial = 0;
  // w holds the two ends on the original curve. uv holds the start in its first two places and the
  // end in its last two, and is filled for curves only.
  double w[2] = {0, 0}, uv[4] = {0, 0, 0, 0};
  // Stays at -2 for curves, and for points from records older than kHasIndices.
  int index[2] = {-2, -2};
};

// Read must mirror this order. A curve takes the distance, two flags, two w and four uv values; a
// point takes two indices in place of the uv values.
void Write(VekOzmStream& stream, const Result& result, bool isCurve) {
  stream.WriteDouble(result.distance);
  stream.WriteBoolean(result.isComplete), stream.WriteBoolean(result.isPartial);
  for (const double w : result.w) stream.WriteDouble(w);
  for (int i = 0; i < 4 && isCurve; ++i) stream.WriteDouble(result.uv[i]);
  for (int i = 0; i < 2 && !isCurve; ++i) stream.WriteLong(result.index[i]);
}

Result Read(VekOzmStream& stream, bool isCurve, int version, ScaleManager* scale) {
  Result result;
  // The doubles go through the scale manager, so that a replay at another scale compares like with
  // like. Flags and indices have no length and are read straight from the stream.
  ScaleManager::ReadDouble(scale, stream, 1, result.distance);
  stream.ReadBoolean(result.isComplete), stream.ReadBoolean(result.isPartial);
  for (double& w : result.w) ScaleManager::ReadDouble(scale, stream, 1, w);
  for (int i = 0; i < 4 && isCurve; ++i) ScaleManager::ReadDouble(scale, stream, 1, result.uv[i]);
  for (int i = 0; i < 2 && !isCurve && version >= kHasIndices; ++i) stream.ReadLong(result.index[i]);
  return result;
}

// Takes the result at which the operator's iteration now stands. GetDistance and the other queries
// are not told whether a curve or a point is meant, so call this from within ForEachCurve or
// ForEachPoint, with isCurve to match.
Result GetCurrent(VekProjectionCrvSurGen& op, bool isCurve) {
  Result result;
  result.distance = op.GetDistance();
  result.isComplete = op.IsComplete(), result.isPartial = op.IsPartial();
  VekCrvLimits limits;
  op.GetLimitsOnCurve(limits);
  limits.GetExtremities(result.w[0], result.w[1]);
  if (isCurve) {
    VekSurParam start, end;
    op.GetLimitsOnSurface(start, end);
    start.GetParams(result.uv[0], result.uv[1]), end.GetParams(result.uv[2], result.uv[3]);
  } else {
    op.GetPointsIndex(result.index[0], result.index[1]);
  }
  return result;
}

// Rewinds the points first, so that the queries inside the action refer to the curve reached, and
// rewinds the curves at the end. Whoever was stepping through the results loses their place, which
// holds for writing, validating and dumping alike.
template <class Action>
void ForEachCurve(VekProjectionCrvSurGen& op, Action action) {
  op.BeginningPoint();
  for (op.BeginningCurve(); op.NextCurve();) action();
  op.BeginningCurve();
}
// The mirror image of ForEachCurve: here the curves are rewound first, and the points are stepped
// through.
template <class Action>
void ForEachPoint(VekProjectionCrvSurGen& op, Action action) {
  op.BeginningCurve();
  for (op.BeginningPoint(); op.NextPoint();) action();
  op.BeginningPoint();
}

}  // namespace

// With one point and two curves this writes 1, 2, then two curve results, one point result, and a
// pack of two curves and a point. The count of points comes first, but the results of curves do.
// ValidateOutput relies on this order.
void VekProjectionCrvSurGen::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfPoints()), stream.WriteLong(GetNumberOfCurves());
  VekGeometryPack pack(configuration_.Get(), nullptr);
  ForEachCurve(*this, [&] {
    Write(stream, GetCurrent(*this, true), true);
    pack.AddCurve(GetPCurve());
  });
  ForEachPoint(*this, [&] {
    Write(stream, GetCurrent(*this, false), false);
    pack.AddPoint(GetPointOnSurface());
  });
  // The geometry goes out in one piece after all results, so a reader has to consume every result
  // before it can reach the pack.
  pack.Stream(stream);
}

// Points are left out of the comparison.
static const int isLight = VekSwitchInteger("VekOzmLightValProjCrvSur");

namespace {

// How many checks agree, and the name of the first that does not, or null.
struct Likeness {
  // A curve can score 5 and a point 4. The score ranks candidates that do not fully agree; full
  // agreement is told by a null difference.
  int score = 0;
  const char* difference = nullptr;
  void Check(bool agrees, const char* text) {
    score += agrees;
    // Only the first failure keeps its text, so the order of the checks decides which message is
    // reported.
    if (!agrees && !difference) difference = text;
  }
};

// Compares two results by their places in space, so that another parametrisation agrees, too.
class ResultComparison {
 public:
  ResultComparison(const VekCurve& curve, const VekSurface& surface, double resolution, int version)
      : curve_(curve), surface_(surface), resolution_(resolution), version_(version) {}

  Likeness Compare(const Result& a, const Result& b, bool isCurve) const {
    Likeness likeness;
    // All checks run even after one has failed, since the score has to show how near a candidate
    // comes.
    likeness.Check(std::fabs(a.distance - b.distance) <= resolution_, " !! Distances are different !! ");
    likeness.Check(a.isComplete == b.isComplete && a.isPartial == b.isPartial, " !! Completenesses are different !! ");
    // Ends are compared in order, start with start. A result that runs the other way does not
    // agree, unless its ends meet in space.
    likeness.Check(IsSameW(a.w[0], b.w[0]) && IsSameW(a.w[1], b.w[1]), " !! Curve parameters don't map !! ");
    if (isCurve) {
      likeness.Check(IsSameUV(a.uv, b.uv), " !! Begining of curves don't map on Surface !! ");
      likeness.Check(IsSameUV(a.uv + 2, b.uv + 2), " !! End of curves don't map on Surface !! ");
    } else {
      // For records without indices the check counts as passed, so that the defaults of -2 are not
      // held against the present indices.
      likeness.Check(version_ < kHasIndices || std::equal(a.index, a.index + 2, b.index),
                     " !! Point Indexes don't Map !! ");
    }
    return likeness;
  }

 private:
  // Points are compared, not numbers: on a closed curve the parameters at both sides of the seam
  // give one point and agree.
  bool IsSameW(double a, double b) const {
    return curve_.EvalPoint(curve_.CreateParam(a)).DistanceTo(curve_.EvalPoint(curve_.CreateParam(b))) <= resolution_;
  }
  // Each pointer leads to two values, u and v. Compare passes uv + 2 to reach the end of the
  // curve.
  bool IsSameUV(const double* a, const double* b) const {
    return surface_.EvalPoint(surface_.CreateParam(a[0], a[1]))
               .DistanceTo(surface_.EvalPoint(surface_.CreateParam(b[0], b[1]))) <= resolution_;
  }

  // Both are held by reference, so the curve and the surface must outlive the comparison.
  const VekCurve& curve_;
  const VekSurface& surface_;
  const double resolution_;
  const int version_;
};

// Takes exactly count results off the stream, which leaves it at whatever was written next.
std::vector<Result> ReadAll(VekOzmStream& stream, int count, bool isCurve, int version, ScaleManager* scale) {
  std::vector<Result> results;
  for (int i = 0; i < count; ++i) results.push_back(Read(stream, isCurve, version, scale));
  return results;
}

// Whether every recorded result has a present one of its own, and none is left over. Writes which match.
bool MatchResults(const std::vector<Result>& recorded, const std::vector<Result>& present, bool isCurve,
                  const ResultComparison& comparison, VekOzmOutput& out) {
  bool agrees = true;
  // A present result serves one recorded result at most, so two equal recorded ones need two
  // present ones.
  std::vector<bool> isTaken(present.size());
  for (size_t i = 0; i < recorded.size(); ++i) {
    // Starting at -1 lets the first free candidate win even with a score of 0. If none is free the
    // score stays at -1, and the report shows index -1.
    Likeness best{.score = -1};
    size_t match = 0;
    // Stops at the first full agreement. The test of the score is needed because difference is
    // null before any candidate has been looked at, too.
    for (size_t k = 0; k < present.size() && (best.score < 0 || best.difference); ++k)
      if (const Likeness likeness = comparison.Compare(recorded[i], present[k], isCurve);
          !isTaken[k] && likeness.score > best.score)
        best = likeness, match = k;
    // A near miss is reported but not taken, so it stays free for a later recorded result.
    const bool isFound = best.score >= 0 && !best.difference;
    if (isFound) isTaken[match] = true;
    agrees = agrees && isFound;
    out << (isCurve ? "RefCrv #: " : "RefPt #: ") << static_cast<int>(i)
        << (isCurve ? " has a best match with current curve[" : " has a best match with current point [")
        << (best.score < 0 ? -1 : static_cast<int>(match)) << "]. ";
    if (isFound)
      out << (isCurve ? " Curve found OK \n" : " Point found OK \n");
    else
      out << " OK " << (best.difference ? best.difference : "") << "\n";
  }
  // Even with equal counts something can be left here: if one of two recorded curves finds no
  // match, one of the two present curves is listed.
  for (size_t k = 0; k < present.size(); ++k) {
    if (isTaken[k]) continue;
    out << (isCurve ? "Current Crv #: " : "Current Pt #: ") << static_cast<int>(k)
        << " Mapped with none of the reference solutions \n";
    agrees = false;
  }
  return agrees;
}

}  // namespace

// Returns 1 if the present results agree with the record and 0 if not. It reads the stream in the
// order of WriteOutput, so each part must be consumed before the next is compared.
uchar VekProjectionCrvSurGen::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // A scaled replay with such a configuration is accepted before anything is read from the stream.
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  // Unequal counts end the comparison at once. In light mode the number of points does not matter.
  if (!VekIsSameNumber(out, "curves", curves, GetNumberOfCurves()) ||
      (!isLight && !VekIsSameNumber(out, "points", points, GetNumberOfPoints())))
    return 0;
  out << " @@ Same numbers of point or/and curve solution.\n";
  if (VekReportIf(!surface_ || !curve_)) return 0;
  if (version < kHasPlaces) return 1;
  const double resolution = GetModelTolerance().Resolution();
  const ResultComparison comparison(*curve_, *surface_, resolution, version);
  // The current pack is filled while the results are gathered, curves before points, the same
  // order in which WriteOutput filled the recorded one.
  VekGeometryPack current(configuration_.Get(), nullptr), recorded(configuration_.Get(), nullptr);
  std::vector<Result> results;
  ForEachCurve(*this, [&] { results.push_back(GetCurrent(*this, true)), current.AddCurve(GetPCurve()); });
  const bool curvesAgree = MatchResults(ReadAll(stream, curves, true, version, scale), results, true, comparison, out);
  // Returns with the point results and the pack still unread in the stream.
  if (isLight) return curvesAgree;
  // The vector is used again for points; curves left in it would be offered as candidates.
  results.clear();
  ForEachPoint(*this, [&] { results.push_back(GetCurrent(*this, false)), current.AddPoint(GetPointOnSurface()); });
  const bool pointsAgree =
      MatchResults(ReadAll(stream, points, false, version, scale), results, false, comparison, out);
  if (points + curves == 0) return curvesAgree && pointsAgree;
  // The stream stands at the pack only now, after both calls of ReadAll.
  recorded.UnStream(stream, scale ? VekGeometryPack::XScaleReference : VekGeometryPack::XScaleNone);
  const bool isSame = current.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
  out << (isSame ? "Geometry Pack Validation OK\n" : "Geometry Pack Validation KO\n");
  return curvesAgree && pointsAgree && isSame;
}

// --- Dumps

void VekProjectionCrvSurGen::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  // The lines below dereference all three, so an operator without them ends its dump here.
  if (!GetFactory() || !surface_ || !curve_) return VekOzmnull();
  const short level = GetOzmLevel(configuration_.Get(), "VekProjectionCrvSurGen");
  double low[2], high[2];
  onSurface_.GetExtremities(low[0], low[1], high[0], high[1]);
  out << "Dumping operator VekProjectionCrvSurGen" << level << "\nOzmLevel : " << level
      << "\n Curve = " << curve_->IsA() << "_" << curve_->GetPersistentTag() << "\n Limits = [ "
      << onCurve_.GetLowParam() << ", " << onCurve_.GetHighParam() << "]\n Surface = " << surface_->IsA() << "_"
      << surface_->GetPersistentTag() << "\n Limits = [" << low[0] << ", " << high[0] << "] x [" << low[1] << ", "
      << high[1] << "]\n Tolerance = " << GetFactory()->GetResolution() << "\n";
  if (direction_)
    out << " Direction = [" << (*direction_)[0] << " ; " << (*direction_)[1] << " ; " << (*direction_)[2] << "]\n";
  if (options_.closest) out << " ClosestProjection is On\n";
  if (options_.noClosed) out << " NoClosedProjection is On\n";
  if (options_.cuspCut) out << " CuspCut is On\n";
  // Zero and negative values both mean that there is no limit, so nothing is printed for them.
  if (options_.maxDistance > 0) out << " MaxDist is On" << options_.maxDistance << "\n";
  if (options_.layDown) out << " _NewLayDown is On\n";
  if (options_.layDownDistance > 0) out << " LayDownDistance is On\n";
  if (options_.pointIndexing) out << " Point Indexing is On\n";
  VekGeoOpDebug::DrawCurveLimits(curve_, onCurve_);
  VekGeoOpDebug::DrawSurfaceLimits(surface_, onSurface_);
}

void VekProjectionCrvSurGen::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints = " << GetNumberOfPoints() << "\nNbCurves = " << GetNumberOfCurves() << "\n";
  int i = 0;
  ForEachCurve(*this, [&] {
    out << "\n--------\nCurve " << i++ << ": ";
    const VekPCurve* const image = GetPCurve();
    if (!image) {
      out << " is NULL\n";
      // Leaves just this curve. The counter has already moved on, so later curves keep their right
      // numbers.
      return;
    }
    const Result r = GetCurrent(*this, true);
    int begin, end;
    GetStartingPointsIndex(begin, end);
    out << VekGeoOpDebug::StringForID(image) << "  on support " << VekGeoOpDebug::StringForID(surface_)
        << "\n   limits on Curve = [ " << image->GetLimits().GetLowParam() << ", " << image->GetLimits().GetHighParam()
        << "]\n   limits of curve on surface = [ (" << r.uv[0] << ", " << r.uv[1] << "), " << r.uv[2] << ", " << r.uv[3]
        << ")]\n corresponding to Limits on initiale curve = [ " << r.w[0] << ", " << r.w[1] << "]\nwith distance "
        << r.distance << "\n  Index begin: " << begin << ", Index end: " << end << "\n";
  });
  i = 0;
  ForEachPoint(*this, [&] {
    const Result r = GetCurrent(*this, false);
    out << "\n--------\nPoint " << i++ << ": ";
    VekOzmDebug::Dump(GetPointOnSurface(), out);
    out << " corresponding to limits on initiale curve = [ " << r.w[0] << ", " << r.w[1] << "]\n";
    if (options_.pointIndexing) out << "IndexBegin: " << r.index[0] << "; IndexEnd: " << r.index[1] << "\n";
  });
}

void VekProjectionCrvSurGen::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  DumpRecorded(stream, out, version, version >= kHasPlaces);
}

void VekProjectionCrvSurGen::DumpRecorded(VekOzmStream& stream, VekOzmOutput& out, int version, bool hasPlaces) const {
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  out << "Version de la stream : " << version << "\nNbPoints   = " << points << "\nNbCurves   = " << curves << "\n";
  // With places in the record, the stream now stands at the first result and not at the pack, so
  // unstreaming a pack here would misread it.
  if (curves == 0 || hasPlaces) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  // Read without scaling, so the dump shows the values as recorded.
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  // Bounded by both numbers, in case the pack holds fewer curves than the record announces.
  for (int i = 1; i <= curves && i <= pack.GetNumberOfCurves(); ++i) {
    VekCrvLimits unused;
    const VekCurve* const curve = pack.GetCurve(unused);
    out << " ** Curve " << i << " : " << curve->IsA() << ", " << curve->GetPersistentTag();
    if (const VekPCurve* const image = curve->GetPCurve())
      out << " Repose sur " << image->GetSurface()->IsA() << ", " << image->GetSurface()->GetPersistentTag();
    out << "\n";
  }
}

VekOzmOperator::VekCheckDiagnostic VekProjectionCrvSurGen::CheckOutput(VekOzmOutput& out) {
  VekWriteBanner(out, "******************", "** CheckOutput  **");
  int errors = 0, i = 0;
  for (const Curve& curve : curves_) {
    // Called for its effect alone, as its result is dropped, and before the errors of the curve
    // are read.
    curve->GetPCurve(false);
    out << " Curve[" << i++ << "] has a mean quality of " << curve->GetMeanError() << " and a max quality of "
        << curve->GetError() << "\n";
    // Adds one for each curve whose greatest error exceeds five resolutions: with a resolution of
    // 0.001, an error of 0.006 counts and one of 0.004 does not.
    errors += curve->GetError() > 5 * GetFactory()->GetResolution();
  }
  out << "***** End of checkoutput : " << errors << " and 0 errors. \n";
  return VekCheckOK;
}
