#pragma once

#include "pelmora/framework/VekHalvaneVersioning.h"

// The features of the deformation that lets the contacts of neighbouring blends run on in each other, by the week in
// which each was finished. The set is called G1DEF. Finished features that nothing can do without any more keep their
// places in the table: variables and records name them.
class VekG1DeformationFlags : public VekHalvaneVersioning {
 public:
  enum Flag {  // the place in the table
    NoReconvergenceForInsertion,
    ReturnDeformedInit,
    AngleTolForSetback,
    TighterAngleTolForSetback,
    DeformFakeArcs,
    ReconvergeHelpPoints,
    CollapseNonPertinent,
    TwistedIsNotInvalid,
    ConvergeNextTangent,
    UseFaceLimit,
    ShortArcProtect,
    ArcParamForScaleRatio,
    Use3DAsRef,
    DeformSecondDeriv,
    EntangledNonPertinent,
  };
  static VekG1DeformationFlags& GetInstance();
  static bool IsActive(Flag flag) { return GetInstance().IsFlagActive(flag) != 0; }

  void ForceCurrentWeek(int week) override;
  void UpdateCurrentWeek() const override;
  VekUnicodeString GetWeekLabel(int index) const override;

 private:
  VekG1DeformationFlags();
};
