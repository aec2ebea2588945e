/*
 * Searches for the lines through a point that touch a p-curve. Since the point is common to them,
 * a line is stored as just the curve parameter of its contact. Run comes first; NextTangentLine
 * then selects the contact from which the getters build geometry.
 */
#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekGeometryUse.h"
#include "pelmora/construction/VekTangentLinePtPCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurParam;

class PELMORA_EXPORT VekTangentLinePtPCrvCx2 : public VekTangentLinePtPCrv {
 public:
  // `checksSupports`: whether curves and points that are set later must lie on the same surface.
  VekTangentLinePtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          const VekPointOnSurface* point, const VekPCurve* curve, short checksSupports);
  ~VekTangentLinePtPCrvCx2() override;

  int Run() override;
  short IsSingular() const override { return isSingular_; }
  int GetNumberOfTangentLines() const override { return static_cast<int>(contacts_.size()); }
  // Restarts the iteration only: the contacts stay, and no line is current until NextTangentLine
  // is called.
  void BeginningTangentLine() override { current_ = -1; }
  bool NextTangentLine() override;
  VekPointOnCurve* GetPointOnPCurve(short& singular, short& confused) override;
  VekPLine* GetPLine() override;
  VekLine* GetLine() override;
  void SetPCurve(const VekPCurve* curve) override;
  void SetPoint(const VekPointOnSurface* point) override;
  // Contacts found earlier stay as they are until Run searches again with the new limits.
  void SetLimits(const VekCrvLimits& limits) override { limits_ = limits; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 private:
  void Check(const VekPointOnSurface* point, const VekPCurve* curve) const;
  void AddOwnTangent(const VekPCurve* curve, const VekSurParam& place);
  const VekCrvParam& GetContact(const char* getter) const;

  VekConfigurationRef configuration_;
  VekGeometryUse<const VekPointOnSurface> point_;
  VekGeometryUse<const VekPCurve> curve_;
  VekCrvLimits limits_;
  const short checksSupports_;
  std::vector<VekCrvParam> contacts_;
  int current_ = -1;
  short isSingular_ = 0;
};
