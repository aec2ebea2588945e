// Record, replay and dumps of the check of a joint of two curves.

#include <cmath>
#include <memory>

#include "VekConnectCheckerBounds.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurves.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  kHasRadians = 2,
  kComparesDeviation = 3,
  kHasNewSpecs = 4,
  kHasGeometricForm = 5,
  kHasComb = 6,
  kHasCurvatureTolerances = 7,
  // WriteInput and WriteOutput test no version and write the layout of this one. An item added
  // there needs a new number here, a raised kNewest and a test of the version where it is read, or
  // older records are read out of step.
  kNewest = 7,
};

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekConnectCheckerInterfaceOfCurves::GetOperatorId() {
  return VekIdOf<"VekConnectCheckerInterfaceOfCurves">();
}

// --- Inputs

void VekConnectCheckerInterfaceOfCurves::WriteInput(VekOzmStream& stream) {
  const Side &a = sides_[0], &b = sides_[1];
  // The loader counts on this order: both curves, then start and end of the first side, start and
  // end of the second, and last the two at points. It takes the points as geometry[2] to
  // geometry[7].
  const VekGeometry* const inputs[8] = {a.curve, b.curve, a.start, a.end, b.start, b.end, a.at, b.at};
  VekGeometry* geometry[8];
  for (int i = 0; i < 8; ++i) geometry[i] = const_cast<VekGeometry*>(inputs[i]);
  // The geometric form writes just the first two entries, the curves. Its limits and parameters
  // are no geometry and follow further down.
  const int count = isGeometric_ ? 2 : 8;
  stream.WriteLong(count);
  stream.WriteGeometryZ9(geometry, count, "InputGeometry");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  for (const Side& side : sides_) stream.WriteShort(static_cast<short>(side.orientation));
  stream.WriteLong(evaluation_);
  stream.WriteShort(newSpecs_);
  stream.WriteBoolean(isGeometric_);
  // Both limits come before both parameters, and the loader reads them that way, so these two
  // loops can't be merged into one.
  for (const Side& side : sides_)
    if (isGeometric_) stream.WriteCrvLimits(side.limits, side.curve);
  for (const Side& side : sides_)
    if (isGeometric_) stream.WriteCrvParam(side.param, side.curve);
  for (const double curvature : curvatureTolerances_) stream.WriteDouble(curvature);
}

// Rebuilds the operator by reading the items in the order WriteInput wrote them, and returns null
// when the record can't be used. The operator belongs to a unique_ptr until HandOver takes it.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCheckerInterfaceOfCurves(VekOzmStream& stream, short,
                                                                                    short version) {
  const int count = stream.Read<int>();
  if (VekReportIf(count != 2 && count != 8)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekConnectCheckerInterfaceOfCurves", count);
  if (!input.geometry) return nullptr;
  const std::vector<VekGeometry*>& geometry = input.all;
  // Eight objects mean edge curves with points on them, two mean plain curves. The types are
  // tested before VekReadAs treats the objects as such.
  const unsigned kind = count == 8 ? VekEdgeCurve::kType : VekCurve::kType;
  for (size_t i = 0; i < geometry.size(); ++i)
    if (VekReportIf(!geometry[i]->IsATypeOf(i < 2 ? kind : VekPointOnEdgeCurve::kType))) return nullptr;
  ScaleManager* const scale = input.scale.get();

  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // These values stand in for items that an older record lacks. A version 3 record, for one, has
  // neither newSpecs nor isGeometric, so both stay 0 and nothing is read for them.
  short orientation[2] = {1, 1}, newSpecs = 0;
  uchar isGeometric = 0;
  for (short& one : orientation) stream.ReadShort(one);
  const int evaluation = stream.Read<int>();
  if (version >= kHasNewSpecs) stream.ReadShort(newSpecs);
  if (version >= kHasGeometricForm) stream.ReadBoolean(isGeometric);
  std::unique_ptr<VekConnectCheckerInterfaceOfCurves> op;
  if (isGeometric) {
    VekCurve* const curves[2] = {VekReadAs<VekCurve>(geometry[0]), VekReadAs<VekCurve>(geometry[1])};
    VekCrvLimits limits[2];
    VekCrvParam params[2];
    // Once one read fails, the && skips the others, since the stream is then no longer at a known
    // place. The operator isn't created in that case.
    bool isRead = true;
    for (int i = 0; i < 2; ++i) isRead = isRead && ScaleManager::ReadCrvLimits(scale, stream, curves[i], limits[i]);
    for (int i = 0; i < 2; ++i) isRead = isRead && ScaleManager::ReadCrvParam(scale, stream, curves[i], params[i]);
    if (isRead)
      op.reset(VekCreateConnectChecker(input.factory, configuration, curves[0], limits[0], orientation[0], curves[1],
                                       limits[1], orientation[1], params[0], params[1]));
  } else if (count == 8) {
    const VekPointOnEdgeCurve* points[6];
    for (int i = 0; i < 6; ++i) points[i] = VekReadAs<VekPointOnEdgeCurve>(geometry[i + 2]);
    op.reset(VekCreateConnectChecker(input.factory, configuration, VekReadAs<VekEdgeCurve>(geometry[0]), points[0],
                                     points[1], orientation[0], VekReadAs<VekEdgeCurve>(geometry[1]), points[2],
                                     points[3], orientation[1], points[4], points[5]));
  }
  // Also catches a record of two curves without the geometric flag, which fits neither branch
  // above.
  if (!op) return nullptr;
  op->SetTypeOfEvaluation(evaluation);
  // A zero, read or left from the default, isn't passed on, so the operator then keeps the setting
  // it was created with.
  if (newSpecs) op->SetNewSpecs(newSpecs);
  if (version >= kHasCurvatureTolerances) {
    double curvatures[2];
    // A curvature goes with the inverse of a length, hence the power -1, where the gap in
    // ReadResults has 1.
    for (double& curvature : curvatures) ScaleManager::ReadDouble(scale, stream, -1, curvature);
    op->SetCurvatureTolerances(curvatures[0], curvatures[1]);
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekConnectCheckerInterfaceOfCurves", &VekLoadVekConnectCheckerInterfaceOfCurves,
                                    kNewest);

// --- Results

void VekConnectCheckerInterfaceOfCurves::WriteOutput(VekOzmStream& stream) {
  // Nothing in the stream tells which items are there; only the bits of evaluation_ do. With
  // evaluation_ = 5 it holds five doubles: gap, deviation, alpha, delta and error. ReadResults
  // must test the same bits in the same order.
  const Results& r = results_;
  if (evaluation_ & 1) stream.WriteDouble(r.gap);
  if (evaluation_ & 2) stream.WriteDouble(r.angle);
  if (evaluation_ & 4) stream.WriteDouble(r.deviation);
  if (evaluation_ & 8) stream.WriteBoolean(r.overlaps);
  if (evaluation_ & 4) stream.WriteDouble(r.alpha);
  // These need the angle and the curvature together: with only one of the two bits the result of
  // the & is 2 or 4, not 6.
  if ((evaluation_ & 6) == 6) {
    for (int i = 0; i < 2; ++i) stream.WriteLong(r.p[i]), stream.WriteLong(r.q[i]);
    for (const uchar isLine : r.isLine) stream.WriteBoolean(isLine);
  }
  if (evaluation_ & 4) stream.WriteDouble(r.delta), stream.WriteDouble(r.error);
  if (evaluation_ & 32) stream.WriteDouble(r.comb);
}

// Reads back what WriteOutput wrote, so evaluation_ must be the one of the recorded run. Items
// that the bits or the version leave out keep the value a new Results has.
VekConnectCheckerInterfaceOfCurves::Results VekConnectCheckerInterfaceOfCurves::ReadResults(VekOzmStream& stream,
                                                                                            int version) const {
  Results r;
  ScaleManager* scale = ScaleManager::GetScaleManager(this);
  if (evaluation_ & 1) ScaleManager::ReadDouble(scale, stream, 1, r.gap);
  if (evaluation_ & 2) stream.ReadDouble(r.angle);
  if (version < kHasRadians) r.angle *= VekDegreeToRadian;  // the oldest records hold degrees
  if (evaluation_ & 4) stream.ReadDouble(r.deviation);
  if (evaluation_ & 8) stream.ReadBoolean(r.overlaps);
  if (version >= kHasNewSpecs) {
    if (evaluation_ & 4) stream.ReadDouble(r.alpha);
    if ((evaluation_ & 6) == 6) {
      for (int i = 0; i < 2; ++i) stream.ReadLong(r.p[i]), stream.ReadLong(r.q[i]);
      for (uchar& isLine : r.isLine) stream.ReadBoolean(isLine);
    }
  }
  if (version >= kHasGeometricForm && (evaluation_ & 4)) {
    // Delta is a ratio and needs no scale, while the error goes with the inverse of a length.
    stream.ReadDouble(r.delta);
    ScaleManager::ReadDouble(scale, stream, -1, r.error);
  }
  if (version >= kHasComb && (evaluation_ & 32)) stream.ReadDouble(r.comb);
  return r;
}

// Compares a recorded result with that of this run, each value within its own tolerance and only
// if the record's version has it. Differences in p, q and isLine give warnings but don't change
// the answer, and the error isn't compared.
uchar VekConnectCheckerInterfaceOfCurves::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const Results old = ReadResults(stream, version), &now = results_;
  const VekTolerance& model = GetModelTolerance();
  const double angle = version < kHasNewSpecs ? model.AngleEpsilon() : kSameAngle,
               curvature = version < kHasNewSpecs ? 1e-5 : kSameCurvature;
  // Written as a negated <= so that a NaN on either side counts as a difference; with > it would
  // pass as equal.
  const auto differ = [](double a, double b, double tolerance) { return !(std::fabs(a - b) <= tolerance); };
  // The ! on both overlaps compares them as truth values, so 1 and 255 agree.
  bool agrees =
      !differ(old.gap, now.gap, model.Epsg()) && !differ(old.angle, now.angle, angle) && !old.overlaps == !now.overlaps;
  if (version >= kComparesDeviation) agrees = agrees && !differ(old.deviation, now.deviation, curvature);
  if (version >= kHasNewSpecs) agrees = agrees && !differ(old.alpha, now.alpha, angle);
  if (version >= kHasGeometricForm) agrees = agrees && !differ(old.delta, now.delta, curvature);
  // The comb is an angle in radians, and this tolerance is half a degree.
  if (version >= kHasComb) agrees = agrees && !differ(old.comb, now.comb, 0.00872664626);
  // Such records hold no p, q or isLine, so there is nothing to warn about.
  if (version < kHasNewSpecs) return agrees;
  out << "\n";
  for (int i = 0; i < 2; ++i) {
    const char* const name = i ? "Curve2" : "Curve1";
    if (old.p[i] != now.p[i])
      out << " *** Warning ! : " << name << " tangent derivative order p = " << old.p[i]
          << " , reference order pref = " << now.p[i] << " .\n";
    if (old.q[i] != now.q[i])
      out << " *** Warning ! : " << name << " normal derivative order q = " << old.q[i]
          << " , reference order qref = " << now.q[i] << " .\n";
    if (!old.isLine[i] != !now.isLine[i])
      out << " *** Warning ! : " << name
          << (old.isLine[i] ? " is now considered as a LINE.\n" : " is not considered yet as a LINE.\n");
  }
  return agrees;
}

// Judges nothing by itself; results are compared in ValidateOutput.
VekOzmOperator::VekCheckDiagnostic VekConnectCheckerInterfaceOfCurves::CheckOutput(VekOzmOutput&) { return VekCheckOK; }

// --- Dumps

void VekConnectCheckerInterfaceOfCurves::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekConnectCheckerInterfaceOfCurves::Dump") << "\n";
  if (newSpecs_) out << " *** Z9R16 new specifications *** \n";
  out << (isGeometric_ ? " - Geometric inputs mode: \n Input Curves :\n"
                       : " - Standard inputs mode: \n Input Edge Curves :\n");
  for (const Side& side : sides_) out << VekGeoOpDebug::StringForID(side.curve) << "\n";
  if (isGeometric_) {
    out << "Limits on curves:\n";
    for (int i = 0; i < 2; ++i)
      out << "Low" << i + 1 << " = " << sides_[i].limits.GetLowParam() << " - High" << i + 1 << " = "
          << sides_[i].limits.GetHighParam() << "\n";
    out << "Analysis points:\n";
    for (int i = 0; i < 2; ++i) out << "CrvParam" << i + 1 << " = " << sides_[i].param.GetParam() << "\n";
  } else {
    out << "\n Limit POECs :\n";
    for (const Side& side : sides_) out << VekGeoOpDebug::StringForID(side.at) << "\n";
  }
  out << "\n Orientation of PCurves :\n";
  for (int i = 0; i < 2; ++i) out << "Orientation of PCurve" << i + 1 << " : " << sides_[i].orientation << "\n";
}

static void TellAngle(VekOzmOutput& out, const char* title, double angle) {
  out << title << angle << " radians ( " << angle * VekRadianToDegree << " degrees )\n";
}

// Serves both the results of this run and those read from a record. With isNew false, alpha,
// delta, error and comb are left out.
void VekConnectCheckerInterfaceOfCurves::Tell(VekOzmOutput& out, const Results& r, bool isNew) const {
  out << "Connections results : \n";
  if (evaluation_ & 1) out << " GAP = " << r.gap << "\n";
  if (evaluation_ & 2) TellAngle(out, " ANGLE = ", r.angle);
  if (evaluation_ & 4) {
    // The deviation is told as it is, being a percentage already, whereas delta is a fraction:
    // 0.05 is told as 5 %.
    out << " CURVATURE = " << r.deviation << " %\n";
    if (isNew) {
      TellAngle(out, " ALPHA    = ", r.alpha);
      out << " G2DELTA   = " << 100 * r.delta << " % ( G2ERROR = " << r.error << " )\n";
    }
  }
  if ((evaluation_ & 32) && isNew) TellAngle(out, " G3 ANGLE   = ", r.comb);
  if (evaluation_ & 8) out << (r.overlaps ? " OVERLAPS = TRUE\n" : " OVERLAPS = FALSE\n");
  // A derivative order counts from 1, so a zero or less means the orders aren't known, and the
  // points can't be described.
  if (r.p[0] <= 0 || r.q[0] <= 0 || r.p[1] <= 0 || r.q[1] <= 0) return;
  out << "Additional information : \n";
  for (int i = 0; i < 2; ++i) {
    const char* const name = i ? "Curve2" : "Curve1";
    const int p = r.p[i], q = r.q[i];
    out << "Analysis point on " << name;
    if (p == 1) {
      out << " is regular";
      if (r.isLine[i]) out << " (" << name << " is a LINE)";
      out << ". \n";
    } else if (r.isLine[i]) {
      out << " is singular : " << name << " is considered to be a LINE. \n";
    } else {
      // Chosen by whether p and q are odd: ( 2, 3 ) gives kinds[0][1], a first type cusp, ( 2, 4 )
      // a second type cusp, ( 3, 4 ) a plane point and ( 3, 5 ) an inflexion point. Order p = 1
      // was dealt with above.
      static const char* const kinds[2][2] = {{"second type cusp point", "first type cusp point"},
                                              {"plane point", "inflexion point"}};
      out << " is singular : " << kinds[p % 2][q % 2] << " ---> derivative orders ( p , q ) = ( " << p << ", " << q
          << " ). \n";
    }
  }
}

void VekConnectCheckerInterfaceOfCurves::DumpOutput(VekOzmOutput& out) { Tell(out, results_, newSpecs_ != 0); }

void VekConnectCheckerInterfaceOfCurves::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  out << "Version of stream : " << version << "\n";
  // What is told depends on this operator's evaluation_ and newSpecs_, not on the version. Items
  // too new for the record are told with their default values.
  Tell(out, ReadResults(stream, version), newSpecs_ != 0);
}
