#pragma once

#include "pelmora/blend/VekConnectPieceCx2.h"

class VekDraftBothSidesTool;

// A piece of two drafts that meet: each has a surface of its own, from its support to the common one.
class VekDraftBothSidesPiece : public VekConnectPieceCx2 {
 public:
  VekDraftBothSidesPiece(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                         const VekBlendKind& kind, const VekConnectSupport* supports, const VekDraftBothSidesTool& tool,
                         int configuration, VekBlendArc arc);

  bool GetStartAndEndCompleteness(double* margins) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;

 private:
  int FindSideOfCurve(int support, const VekMathVector& direction) const;

  const VekDraftBothSidesTool& drafts_;
};
