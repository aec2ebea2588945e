/*
 * Answers queries about a piece of a fillet with two distances, and builds its surface. A query
 * starts from a parameter on a support, goes to the matching place along the rows, and reads the
 * spine parameter or the contacts and the corner there. The surface takes all rows at once, but
 * its sections have the same shape as a single one, because kQuarter and kWeight describe the same
 * conic.
 */
#include "VekTwoDistancesPiece.h"

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
#include "VekBlendTrace.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekOzmOutput.h"
#include "VekSurface.h"
#include "pelmora/blend/VekVariableFilletD1D2Tool.h"

// That of a quarter of a circle, whatever the angle between the supports: where the middle of a section stands on the
// way to its corner, and the weight of the corner that puts it there.
static const double kQuarter = std::sqrt(2.) - 1, kWeight = std::sqrt(0.5);

VekCurve* VekTwoDistancesPiece::GetSpine() const { return GetTool<VekVariableFilletD1D2Tool>().GetSpine(); }

void VekTwoDistancesPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  const auto& fillet = GetTool<VekVariableFilletD1D2Tool>();
  radius = -1;
  if (support < 0 || support > 1) return;
  // The law is evaluated by the spine's own parameter, so the way leads from the support's
  // parameter to the track of the rows, from there to the spine column, and then through
  // GetOwnParam.
  double track;
  ReportCI(support, param, track);
  radius = (support == 0 ? fillet.GetDistanceFunction1() : fillet.GetDistanceFunction2())
               ->Eval(VekBlendSide(GetSpine()).GetOwnParam(arc_->Eval(track, layout_.spine)));
}

void VekTwoDistancesPiece::CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support,
                                       int first, int second) {
  FindFace(first, second, "VekTwoDistancesPiece::CreateCurve");
  const std::vector<double> row = EvalRow(support, param);
  // The conic runs from contact to contact, with the corner as its middle pole. Its middle stands
  // at w / (1 + w) of the way from the chord to the corner: 0.7071 / 1.7071 = 0.4142, which is
  // kQuarter.
  const auto read = [&](int column) { return VekMathVector(&row[static_cast<size_t>(column)]); };
  section = VekConicalFilletConnect::CreateSection(factory_, read(layout_.contacts[first].point), read(layout_.pole),
                                                   read(layout_.contacts[second].point), kWeight);
  // Without a section the limits stay as the caller passed them.
  if (section) limits = section->GetLimits();
}

static void TellMissing(const char* what) {
  VekGetBlendTrace() << "VekVariableFilletD1D2PieceSurSurCx2 : MANQUE *************** " << what << "\n";
}

bool VekTwoDistancesPiece::RunTwistDetection(const VekCrvParam&, const VekCrvParam&, int, VekMathSetOfLongs&,
                                             VekMathSetOfPointsND&) const {
  TellMissing("TwistedSurface");
  return false;
}

bool VekTwoDistancesPiece::IsTwistDetectionPertinent() const {
  TellMissing("IsTwistDetectionPertinent");
  return true;
}

static void TellLimits(const char* curve, double low, double high) {
  VekGetBlendTrace() << " Courbe " << curve << " / ParmDeb, ParmFin : " << low << ", " << high << "\n";
}

// Needs at least one row: the last one is read at count - 1, and the mean width is divided by
// count.
VekSurface* VekTwoDistancesPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  // A quarter of a circle is 1.5708 radii long and its chord 1.4142, a ratio of about 1.11. So the
  // mean chord times this estimates the length of the sections.
  constexpr double kArcPerChord = 1.1;
  const double start = rows.GetParam(0), end = rows.GetParam(rows.GetNumberOfRows() - 1);
  // Writes to the trace only. A contact may run against the track, so the ends are sorted: 7 and 3
  // are told as 3, 7.
  const auto tellContact = [&](const char* curve, int support) {
    if (IsResting(support)) return;
    VekCrvParam ends[2];
    ReportOnTrack(start, support, ends[0]), ReportOnTrack(end, support, ends[1]);
    TellLimits(curve, std::min(ends[0].GetParam(), ends[1].GetParam()),
               std::max(ends[0].GetParam(), ends[1].GetParam()));
  };
  tellContact("1", 0);
  TellLimits("O", start, end);
  tellContact("2", 1);
  const int count = rows.GetNumberOfRows();
  double width = 0;  // of all sections, because the first one may be a point
  for (int k = 0; k < count; ++k) {
    const double* const row = rows.points[k];
    // Chords of 0, 2 and 4 give a mean of 2, and so a length of 2.2 in the call below.
    width += (VekMathVector(row + layout_.contacts[0].point) - VekMathVector(row + layout_.contacts[1].point)).Norm();
  }
  orientation = GetContactOrientation(0);  // it runs along the contacts, from the first to the second
  return VekConicalFilletConnect(factory_, std::nullopt, kQuarter)
      .CreateConicalSurface(rows, layout_, 2, kArcPerChord * width / count, orientation);
}
