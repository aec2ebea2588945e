#pragma once

#include "VekMathDirection.h"
#include "pelmora/distance/VekPtSur.h"

class VekMathLine;
class VekPlane;

// The solver for projections along a direction: the places where the line through the point meets the surface, and the
// stretches on which it runs in it. Borders within the resolution of the line count unless only inner places are
// wanted.
class VekProjPtSurInDir : public VekPtSur {
 public:
  using VekPtSur::GetSurParam;
  VekProjPtSurInDir(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                    const VekSurface* surface, const VekMathDirection& direction);
  void SetDirection(const VekMathDirection& direction);
  const VekString* GetOperatorId() override;
  int GetSolverKind() override { return 4; }

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) override;

 protected:
  int RunOperator() override;

 private:
  void RunOnPlane();
  void RunGeneral();
  void AddCorner(const VekMathLine& line);
  bool FindBorderPlace(const VekPlane& plane, const VekMathPoint& foot, VekSurParam& place) const;
  int GetSideAt(const VekSurParam& place) const;
  VekMathDirection direction_;
};
