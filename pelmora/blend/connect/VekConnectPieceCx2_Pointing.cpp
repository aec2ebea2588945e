// The ends of a piece that were bent towards a given point.

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendDrift.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekSmoothEdge.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Answers questions about ends bent towards a point, from the record in arc_->pointing and the
// rows of the arc. Gap and sharpness are not kept in that record: they are measured on the bent
// rows whenever the info is asked for, and writing, comparing and dumping all go through that
// info. The quality ranges turn parameters on a contact into places along the track, compare them
// there with the bent ends, and turn the limits back.
bool VekConnectPieceCx2::IsPointingDeformed(int end) const { return arc_->pointing.isBent[end]; }

// Describes one end only: if both are bent, the start wins. If neither is, the request, status,
// length and diagnostic are still filled in, but nothing is measured.
VekPointingDeformationInfo VekConnectPieceCx2::GetPointingDeformationInfo() const {
  const VekPointingRecord& record = arc_->pointing;
  VekPointingDeformationInfo info;
  info.isRequested = record.isRequested, info.status = record.status;
  info.length = record.length, info.diagnostic = record.diagnostic;
  if (!record.isBent[0] && !record.isBent[1]) return info;
  info.location = record.isBent[0] ? 0 : 1;
  MeasurePointedEnd(info.location, info.maxGap, info.maxSharpness);
  return info;
}

void VekConnectPieceCx2::MeasurePointedEnd(int end, double& gap, double& sharpness) const {
  gap = sharpness = 0;
  const VekBlendSides sides = GetSides();
  const double reach = arc_->pointing.reach[end], epsilon = factory_->GetToleranceObject().Epsg();
  // Only intervals that lie wholly within the reach count. With a reach of 5 at the start and rows
  // at 0, 2, 5 and 9, the first two intervals are measured and 5 to 9 is not; epsilon keeps a row
  // that rounding puts just past the reach.
  for (int i = 0; i + 1 < arc_->GetNumberOfRows(); ++i)
    if (end == 0 ? arc_->GetParam(i + 1) <= reach + epsilon : arc_->GetParam(i) >= arc_->GetLength() - reach - epsilon)
      ComputeMaxGapAndSharpnessOnArc(*arc_, i, layout_, sides, factory_->GetResolution(), gap, sharpness);
}

// Looks at the single end row, unlike the measure over the whole reach. The gap is the larger
// distance between a contact stored in the row and the point its support has at the stored
// parameter.
bool VekConnectPieceCx2::GetPointingParameters(double& gap, double& angle) const {
  gap = angle = 0;
  if (!IsPointingDeformed(0) && !IsPointingDeformed(1)) return false;
  const double* const row = arc_->points[IsPointingDeformed(0) ? 0 : arc_->GetNumberOfRows() - 1];
  VekMathVector directions[2];  // the normal of a surface, the tangent of an edge
  bool isOnEdge = false;
  const VekBlendSides sides = GetSides();
  for (int i = 0; i < 2; ++i) {
    gap = std::max(gap, (sides.EvalPoint(i, row) - VekMathVector(row + layout_.contacts[i].point)).Norm());
    const double* const place = row + sides.GetParam(i);
    if (sides[i].GetSurface()) {
      const VekBlendContact contact = sides[i].Eval(place, false);
      directions[i] = contact.N * sides[i].GetSide();
    } else {
      VekMathVector derivatives[2];
      sides[i].EvalCurve(*place, derivatives, 1);
      directions[i] = derivatives[1], isOnEdge = true;
    }
  }
  // Sine and cosine share the same factor of lengths, so atan2 needs no unit vectors.
  const double across = (directions[0] ^ directions[1]).Norm(), along = directions[0] * directions[1];
  // Between two surfaces this is the angle of their oriented normals, 0 where they agree. With an
  // edge, sine and cosine change places: a tangent at 80 degrees to the normal gives 10, its tilt
  // out of the tangent plane. Below that level the angle stays 0.
  if (!isOnEdge)
    angle = std::atan2(across, along);
  else if (GetOzmLevel(softwareConfiguration_, "VekConnectPieceCx2::GetPointingParameters") >=
           VekOzmVersionLevel_StablePointingDeformationCrvSur_SharpnessPointingPoint)
    angle = std::atan2(std::fabs(along), across);
  return true;
}

// Adds to the ranges without clearing them, and returns true only if it added one.
bool VekConnectPieceCx2::GetPointingQualityRanges(const VekCrvParam& start, const VekCrvParam& end, int support,
                                                  double maxGap, double maxSharpness,
                                                  VekMathSetOfPointsND& ranges) const {
  constexpr double kWidened = 3;  // a range reaches beyond the bent end, which alone cannot be mended
  double from, to;
  ReportCI(support, start, from), ReportCI(support, end, to);
  // The contact may run against the track. From and to are put in track order, and the swap is
  // remembered to give ranges in the caller's order.
  const bool isSwapped = from > to;
  if (isSwapped) std::swap(from, to);
  const double epsilon = factory_->GetToleranceObject().Epsg();
  bool isAny = false;
  for (int i = 0; i < 2; ++i) {
    if (!IsPointingDeformed(i)) continue;
    double gap, sharpness;
    MeasurePointedEnd(i, gap, sharpness);
    if (gap <= maxGap && sharpness <= maxSharpness) continue;
    // With a reach of 5 on an arc of length 100, the inner limit is 15 at the start and 85 at the
    // end.
    const double reach = kWidened * arc_->pointing.reach[i], inner = i == 0 ? reach : arc_->GetLength() - reach;
    if (i == 0 ? inner <= from + epsilon : inner >= to - epsilon) continue;
    VekCrvParam place;
    // The clamp keeps the range within what was asked for, even if the widened end reaches past
    // it.
    ReportOnTrack(std::clamp(inner, from, to), support, place);
    // A bent start touches the caller's start parameter, unless the order was swapped; then it
    // touches the end parameter.
    const bool isFirst = (i == 0) != isSwapped;
    const double range[2] = {isFirst ? start.GetParam() : place.GetParam(),
                             isFirst ? place.GetParam() : end.GetParam()};
    ranges.AddPoint(range);
    isAny = true;
  }
  return isAny;
}

// --- Records

void VekConnectPieceCx2::WritePointingDeformation(VekOzmStream& stream) const {
  const VekPointingDeformationInfo info = GetPointingDeformationInfo();
  // The order and types of these fields must match ReadPointingDeformation.
  stream.WriteBoolean(info.isRequested);
  stream.WriteShort(info.location);
  stream.WriteLong(info.status);
  stream.WriteDouble(info.maxGap);
  stream.WriteDouble(info.maxSharpness);
  stream.WriteDouble(info.length);
  stream.WriteLong(info.diagnostic);
}

VekPointingDeformationInfo VekConnectPieceCx2::ReadPointingDeformation(VekOzmStream& stream,
                                                                       const VekGeoQBRScaleManager* scale) {
  VekPointingDeformationInfo info;
  info.isRequested = stream.Read<bool>();
  stream.ReadShort(info.location);
  stream.ReadLong(info.status);
  stream.ReadDouble(info.maxGap);
  stream.ReadDouble(info.maxSharpness);
  stream.ReadDouble(info.length);
  stream.ReadLong(info.diagnostic);
  // Gap and length scale with the model; sharpness is an angle and does not.
  if (scale) info.maxGap *= scale->GetScaleRatio(), info.length *= scale->GetScaleRatio();
  return info;
}

bool VekConnectPieceCx2::ComparePointingDeformation(const VekPointingDeformationInfo& other, VekOzmOutput& out) const {
  constexpr double kAngle = 0.2 * VekPI / 180;
  const double length = 0.1 * factory_->GetResolution();
  const VekPointingDeformationInfo own = GetPointingDeformationInfo();
  const char* const different = own.isRequested != other.isRequested ? "PointingDeformationRequested"
                                : own.status != other.status         ? "Status"
                                : own.diagnostic != other.diagnostic ? "Diagnostic"
                                : own.location != other.location     ? "Location"
                                                                     : nullptr;
  if (different) {
    out << different << " is different !\n";
    return false;
  }
  // A different length only warns; a difference in any other field fails the comparison.
  if (std::fabs(own.length - other.length) > length) out << "WARNING Length is different (Tol = " << length << ") !\n";
  if (std::fabs(own.maxGap - other.maxGap) > length) {
    out << "MaxGap is different (Tol = " << length << ") !\n";
    return false;
  }
  if (std::fabs(own.maxSharpness - other.maxSharpness) > kAngle) {
    out << "MaxSharpness is different (Tol = " << kAngle << ") !\n";
    return false;
  }
  return true;
}

void VekConnectPieceCx2::DumpPointingDeformation(VekOzmOutput& out) const {
  // Indexed by the diagnostic, so the order of the names must follow its values; a negative one is
  // not printed.
  static const char* const kNames[] = {"NoDeformation",   "NotPertinent",    "Succeded",      "FailedPreprocess",
                                       "FailedMinLength", "FailedMaxLength", "FailedQuality", "FailedTwist"};
  const VekPointingDeformationInfo info = GetPointingDeformationInfo();
  out << "Pointing deformation : " << (info.isRequested ? "YES" : "NO") << "\n";
  if (!info.isRequested) return;
  if (info.diagnostic >= 0) out << "  Diag V2 : " << kNames[info.diagnostic] << "\n";
  if (info.status == VekPointingUndeformed)
    out << "  No deformation\n";
  else
    out << "  Version " << info.status << "\n";
  if (info.location < 0) return;
  // Sharpness is held in radians: it is converted for printing but compared with the corner angle
  // unconverted.
  out << (info.location == 0 ? "  Start of set\n" : "  End of set\n") << "  Max 3D gap\t\t" << info.maxGap
      << (info.maxGap > factory_->GetResolution() ? "\t*KO*\n" : "\n") << "  Max sharpness (deg)\t"
      << info.maxSharpness * 180 / VekPI << (info.maxSharpness > VekCornerAngle ? "\t*KO*\n" : "\n");
  if (info.status == VekPointingStable) out << "  Deformation length\t" << info.length << "\n";
}
