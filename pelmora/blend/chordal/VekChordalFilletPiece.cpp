/*
 * Adds to the general arc piece what a constant chord needs: its own surface, and a check for
 * stretches so flat that there is nothing to round. RunTwistDetection asks IsStraight first and
 * reports such a stretch whole, without the base class's search; otherwise the base class decides.
 */
#include "VekChordalFilletPiece.h"

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendTrack.h"
#include "VekBlendTwists.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathSetOfLongs.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekChordalFilletTool.h"

bool VekChordalFilletPiece::IsTwistDetectionPertinent() const {
  return VekArcPiece::IsTwistDetectionPertinent() &&
         GetOzmLevel(softwareConfiguration_, "VekChordalFilletPieceSurSurCx2::IsTwistDetectionPertinent") >=
             VekOzmVersionLevel_ChordalFillet_TwistDetection;
}

// Compares the chord with the mean radius of the rows in the stretch, since the angle of a flat
// arc is about chord over radius. Both sides are multiplied by the count: radii of 900 and 1100
// with a chord of 1 give 2 < angle * 2000, so the stretch is straight if UpperAngle exceeds 0.001.
// A stretch that holds no row is not straight.
bool VekChordalFilletPiece::IsStraight(const VekCrvParam& start, const VekCrvParam& end, int support) const {
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  double from, to, sum = 0;
  int count = 0;
  ReportCI(support, start, from), ReportCI(support, end, to);
  // The support's parameter may run against that of the arc, and the filter below needs an
  // ascending range.
  if (to < from) std::swap(from, to);
  for (int i = 0; i < arc_->GetNumberOfRows(); ++i) {
    if (arc_->GetParam(i) < from - tolerance.Epsg() || arc_->GetParam(i) > to + tolerance.Epsg()) continue;
    const double* const row = arc_->points[i];
    sum += (VekMathVector(row + layout_.contacts[0].point) - VekMathVector(row + layout_.centre)).Norm(), ++count;
  }
  return count > 0 && GetTool<VekChordalFilletTool>().GetChord() * count < tolerance.UpperAngle() * sum;
}

bool VekChordalFilletPiece::RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                              VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  if (rest_ != VekBlendRegular || GetTool<VekChordalFilletTool>().GetSectionType() == 1 ||
      GetOzmLevel(softwareConfiguration_, "VekChordalFilletPieceSurSurCx2::RunTwistDetection") <
          VekOzmVersionLevel_OzmJournal_RemoveReportR18 ||
      !IsStraight(start, end, support))
    return VekArcPiece::RunTwistDetection(start, end, support, kinds, zones);
  const double whole[2] = {start.GetParam(), end.GetParam()};
  // Kind and zone are added as a pair, to keep the two sets in step.
  kinds.AddElement(VekBlendTwistsInside), zones.AddPoint(whole);
  return true;
}

// The factory sets the orientation, and its result is returned unchecked, so a null reaches the
// caller.
VekSurface* VekChordalFilletPiece::CreateArcSurface(const VekBlendArc& rows, int& orientation) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateChordalFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, layout_.contacts[1].point, layout_.centre,
      layout_.angle, static_cast<short>(rest_), GetTool<VekChordalFilletTool>().GetChord(), GetSupportGeometry(0),
      GetSupportGeometry(1), supports_[0]->orientation, supports_[1]->orientation, GetContactOn(0), GetContactOn(1),
      orientation);
}
