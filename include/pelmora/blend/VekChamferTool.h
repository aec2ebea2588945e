#pragma once

#include "VekLists.h"
#include "pelmora/blend/VekConnectTool.h"

class VekCurve;

// A chamfer given by two values. Type 3: the distances from the edge along the supports; type 31: along their normals.
// Type 4: the distance on the first support and the angle there, in radians. Type 7: the width and that angle. On bent
// supports, type 3 measures from where the tangents of both contacts meet, a little beside the edge.
class PELMORA_EXPORT VekChamferTool : public VekConnectTool {
 public:
  VekChamferTool();  // type 123 and values -1 until they are set
  VekChamferTool(VekSoftwareConfiguration* configuration, double first, double second, int type);
  VekChamferTool(VekSoftwareConfiguration* configuration, double first, double second, VekCurve* hold);  // type 3
  ~VekChamferTool() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekChamferTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return type_; }
  void SetType(int type) { type_ = type; }
  double GetFirstValue() const { return first_; }
  void SetFirstValue(double value) { first_ = value; }
  double GetSecondValue() const { return second_; }
  void SetSecondValue(double value) { second_ = value; }
  void SetConfig(VekSoftwareConfiguration* configuration) { configuration_ = VekConfigurationRef(configuration); }
  bool GetBadShapeStatus() const { return hasBadShape_; }
  void SetBadShapeStaus(bool status) { hasBadShape_ = status; }
  bool GetStatusOfApproxChamferMode() const { return isApproximated_; }
  void SetApproxChamferMode() { isApproximated_ = true; }
  void SetOriginalChamferValues(double first, double second) { original_[0] = first, original_[1] = second; }
  void GetOriginalChamferValues(double& first, double& second) const { first = original_[0], second = original_[1]; }

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  int type_ = 123;
  double first_ = -1, second_ = -1;
  bool hasBadShape_ = false, isApproximated_ = false;
  double original_[2] = {0, 0};
};

using VekListPtrVekChamferTool = VekListPtr<VekChamferTool>;
