/*
 * Lets code ask whether a feature of the grid intersection is switched on, through one shared
 * object reached by GetInstance. IsActive passes the enumerator as a plain number to the base
 * class, which has received the table of features from the constructor. The overrides let the
 * current week be forced or updated and give a week its label.
 */
#pragma once

#include "pelmora/framework/VekHalvaneVersioning.h"

// The features of the intersection of grids of surfaces, by the week in which each was finished. The set is called
// MSINT.
class VekMultiSurfaceIntersectionFlags : public VekHalvaneVersioning {
 public:
  // The values run from 0 without gaps and have to match the rows of kFlags one for one, 64 of
  // each. An enumerator moved or inserted here alone would make a query answer for another
  // feature.
  enum Flag {  // the place in the table
    K2V_PropagateDiscontinuity,
    K2V_UseLocalExit,
    K2V_Backup_Backwards,
    K2V_Backup_Selection,
    K2V_AllowMultiExtrapolation,
    K2V_ClosedInitExit,
    K2V_ClosedBoundMod,
    K2V_NoDuplicatePropagation,
    K2V_HelpPointsNoTangent,
    K2V_HelpPointsNoConfusion,
    K2V_NonIsoBoundMod,
    K2V_MultipleResultsSSWI,
    K2V_MultipleResultsSSWI_2,
    K2V_CurveOrientation,
    K2V_NoGlobalOrientation,
    T6N_UseMSExtrapolOper,
    K2V_PropagateTangentTol,
    K2V_Relimitation_HelpPt,
    K2V_SingularReconvergence,
    K2V_SingularBorderEnd,
    K2V_InitPoint_NoReorder,
    K2V_FoldedSurf_TangentSign,
    K2V_ProcessBackwards_InitSign,
    K2V_Propagation_TangentV,
    K2V_HelpPointIndexTracking,
    K2V_ProcessSingularPoint,
    K2V_ProcessSingularPoint2,
    K2V_GenericFilletFilter,
    K2V_SingularBorderEnd_Corner,
    T6N_ReuseProjectionData,
    K2V_UpdateInitOffSurface,
    K2V_SelectHelpPtAsInit,
    K2V_UpdateInitOffSurface2,
    T6N_TryToFindExitPoint,
    K2V_Interpol_OnlyBetweenInit,
    K2V_Interpol_AsBackup,
    K2V_InterpolCx2,
    K2V_Interpol_CubicBackup,
    K2V_Interpol_EdgeCurveBackup,
    K2V_Interpol_OnlyBetweenInit2,
    K2V_CheckOutput_SingularPoints,
    YRQ_BoundMod_UseMidPt,
    K2V_Allow_ExtrapOffset,
    K2V_ConfusedTangents,
    K2V_NoIsparSol,
    K2V_RemoveShortSingularCurve,
    YRQ_PointedBound_DoNotUseLimits,
    YRQ_InitBlendBoundWithAnIso,
    K2V_LargeTolClosed,
    WKE2_Distinct3DPoints,
    WKE2_InitExitAtClosure,
    WKE2_LastPointAlongBorder,
    YRQ_CheckSSWIOrientation,
    K2V_FilterBorderCurves,
    WKE2_DisableNurbsReExtrapolation,
    WKE2_RelimitOverlappingCurve,
    WKE2_ReconvergenceNotMandatory,
    WKE2_PreferMarchingSolution,
    WKE2_RelimitOverlappingCurve2,
    WKE2_RelimitOverlappingCurve3,
    WKE2_IntersectionFromCentralPoint,
    WKE2_CheckResultCurves,
    WKE2_PreferMarchingInSSWI,
    WKE2_PreferInterpolBackup,
  };
  static VekMultiSurfaceIntersectionFlags& GetInstance();
  // The first query also builds the set, so callers need no preparation.
  static bool IsActive(Flag flag) { return GetInstance().IsFlagActive(flag) != 0; }

  void ForceCurrentWeek(int week) override;
  void UpdateCurrentWeek() const override;
  VekUnicodeString GetWeekLabel(int index) const override;

 private:
  // Private, so that other code has to go through GetInstance and shares one current week.
  VekMultiSurfaceIntersectionFlags();
};
