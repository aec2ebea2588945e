/*
 * Holds the table that ties each feature of the grid intersection to a week, and the one object
 * that answers for it. The constructor hands the name, the table and its length to the base class,
 * to which the overrides for the current week also forward. A feature is known by its place in
 * kFlags and a week by its place in kWeeks, so the order of the rows matters in both.
 */
#include "VekMultiSurfaceIntersectionFlags.h"

#include <iterator>

namespace {

// A new week goes just before the last label. The numbers in kFlags count from the start, so an
// insertion further up would shift the week of each feature that refers to a later place.
const char* const kWeeks[] = {
    "NotActivated",    "Year2017_Week1",  "Year2017_Week5",  "Year2017_Week17", "Year2017_Week19", "Year2017_Week24",
    "Year2017_Week25", "Year2017_Week26", "Year2017_Week28", "Year2017_Week32", "Year2017_Week35", "Year2017_Week36",
    "Year2017_Week48", "Year2017_Week49", "Year2018_Week4",  "Year2018_Week7",  "Year2018_Week39", "Year2018_Week40",
    "Year2018_Week41", "Year2018_Week48", "Year2018_Week50", "Year2019_Week5",  "Year2019_Week7",  "Year2020_Week16",
    "Year2020_Week25", "Year2020_Week27", "Year2020_Week29", "Year2020_Week36", "Year2020_Week37", "Year2020_Week38",
    "Year2020_Week39", "Year2020_Week50", "Year2021_Week5",  "Year2021_Week10", "Year2021_Week33", "Year2021_Week35",
    "Year2021_Week36", "Year2021_Week41", "Year2022_Week14", "WeekEnd",
};
// There are 40 labels, so this is 39, the place of WeekEnd, and the newest week is 38.
constexpr int kEnd = static_cast<int>(std::size(kWeeks)) - 1;  // one past the newest week

// Row n belongs to the enumerator with value n in Flag, so a new feature goes to the end of both.
// The number is a place in kWeeks: K2V_Backup_Selection, in row 3, has 8, and a 0 leads to
// NotActivated.
const Halvane_FlagData kFlags[] = {
    {"K2V_PropagateDiscontinuity", 1},
    {"K2V_UseLocalExit", 1},
    {"K2V_Backup_Backwards", 1},
    {"K2V_Backup_Selection", 8},
    {"K2V_AllowMultiExtrapolation", 1},
    {"K2V_ClosedInitExit", 1},
    {"K2V_ClosedBoundMod", 1},
    {"K2V_NoDuplicatePropagation", 1},
    {"K2V_HelpPointsNoTangent", 1},
    {"K2V_HelpPointsNoConfusion", 7},
    {"K2V_NonIsoBoundMod", 1},
    {"K2V_MultipleResultsSSWI", 1},
    {"K2V_MultipleResultsSSWI_2", 2},
    {"K2V_CurveOrientation", 3},
    {"K2V_NoGlobalOrientation", 5},
    {"T6N_UseMSExtrapolOper", 1},
    {"K2V_PropagateTangentTol", 6},
    {"K2V_Relimitation_HelpPt", 8},
    {"K2V_SingularReconvergence", 1},
    {"K2V_SingularBorderEnd", 4},
    {"K2V_InitPoint_NoReorder", 9},
    {"K2V_FoldedSurf_TangentSign", 9},
    {"K2V_ProcessBackwards_InitSign", 9},
    {"K2V_Propagation_TangentV", 9},
    {"K2V_HelpPointIndexTracking", 10},
    {"K2V_ProcessSingularPoint", 10},
    {"K2V_ProcessSingularPoint2", 11},
    {"K2V_GenericFilletFilter", 10},
    {"K2V_SingularBorderEnd_Corner", 12},
    {"T6N_ReuseProjectionData", 14},
    {"K2V_UpdateInitOffSurface", 13},
    {"K2V_SelectHelpPtAsInit", 13},
    {"K2V_UpdateInitOffSurface2", 0},
    {"T6N_TryToFindExitPoint", 15},
    {"K2V_Interpol_OnlyBetweenInit", 16},
    {"K2V_Interpol_AsBackup", 17},
    {"K2V_InterpolCx2", 17},
    {"K2V_Interpol_CubicBackup", 17},
    {"K2V_Interpol_EdgeCurveBackup", 17},
    {"K2V_Interpol_OnlyBetweenInit2", 18},
    {"K2V_CheckOutput_SingularPoints", 18},
    {"YRQ_BoundMod_UseMidPt", 19},
    {"K2V_Allow_ExtrapOffset", 20},
    {"K2V_ConfusedTangents", 21},
    {"K2V_NoIsparSol", 21},
    {"K2V_RemoveShortSingularCurve", 22},
    {"YRQ_PointedBound_DoNotUseLimits", 23},
    {"YRQ_InitBlendBoundWithAnIso", 23},
    {"K2V_LargeTolClosed", 24},
    {"WKE2_Distinct3DPoints", 25},
    {"WKE2_InitExitAtClosure", 26},
    {"WKE2_LastPointAlongBorder", 27},
    {"YRQ_CheckSSWIOrientation", 28},
    {"K2V_FilterBorderCurves", 29},
    {"WKE2_DisableNurbsReExtrapolation", 30},
    {"WKE2_RelimitOverlappingCurve", 31},
    {"WKE2_ReconvergenceNotMandatory", 32},
    {"WKE2_PreferMarchingSolution", 33},
    {"WKE2_RelimitOverlappingCurve2", 33},
    {"WKE2_RelimitOverlappingCurve3", 34},
    {"WKE2_IntersectionFromCentralPoint", 0},
    {"WKE2_CheckResultCurves", 36},
    {"WKE2_PreferMarchingInSSWI", 37},
    {"WKE2_PreferInterpolBackup", 38},
};

}  // namespace

VekMultiSurfaceIntersectionFlags::VekMultiSurfaceIntersectionFlags()
    : VekHalvaneVersioning("MSINT", kFlags, static_cast<int>(std::size(kFlags))) {}

// The object is built on the first call and then shared. The language runs this initialization
// once even when several threads arrive together.
VekMultiSurfaceIntersectionFlags& VekMultiSurfaceIntersectionFlags::GetInstance() {
  static VekMultiSurfaceIntersectionFlags set;
  return set;
}

void VekMultiSurfaceIntersectionFlags::ForceCurrentWeek(int week) { DoForceCurrentWeek(week); }
void VekMultiSurfaceIntersectionFlags::UpdateCurrentWeek() const { DoUpdateCurrentWeek(kEnd); }
// Both ends of the table are valid, so 39 gives WeekEnd, while -1 or 40 gives an empty label
// instead of a read outside the table.
VekUnicodeString VekMultiSurfaceIntersectionFlags::GetWeekLabel(int index) const {
  return index >= 0 && index <= kEnd ? kWeeks[index] : "";
}
