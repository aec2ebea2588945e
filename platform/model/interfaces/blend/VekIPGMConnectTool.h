/*
 * Gives the blend tools one common interface for the origin curve's support, the scale manager,
 * and the type and section codes.
 */
#pragma once

#include "VekIPGMOperator.h"

class VekGeoQBRScaleManager;
class VekSurface;

// The protected interface of the tools that define the wanted blend.
class PELMORA_EXPORT VekIPGMConnectTool : public VekIPGMOperator {
 public:
  virtual int GetType() = 0;
  virtual void SetOriginCurveSupport(VekSurface* surface, int orientation) = 0;
  virtual void GetOriginCurveSupport(VekSurface*& surface, int& orientation) = 0;
  virtual VekGeoQBRScaleManager* GetScaleManager() = 0;
  // The tool takes the manager over, so the caller must not delete it.
  virtual void SetScaleManager(VekGeoQBRScaleManager* owned) = 0;
  virtual int GetSectionType() = 0;
};

inline constexpr GUID IID_VekIPGMConnectTool = VekMakeInterfaceId("VekIPGMConnectTool");
