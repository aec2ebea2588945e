#pragma once

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoQBRScaleManager;
class VekMathPolynomX;
class VekSurface;

// The kind of blend that a tool describes. 28, 29, 32 and 33 are chamfers that hold a curve.
enum VekConnectToolType {
  VekConstantFilletToolType = 1,
  VekVariableFilletToolType = 2,
  VekChamferD1D2ToolType = 3,
  VekChamferD1A1ToolType = 4,
  VekChamferDA1ToolType = 7,
  VekEuclidianParallelToolType = 8,
  VekEuclidianCornerToolType = 9,
  VekCurveMappingOpeToolType = 10,
  VekVariableCircleFilletToolType = 11,
  VekParallelConnectToolType = 12,
  VekSweepSegmentToolType = 13,
  VekSweepCircleToolType = 14,
  VekDraftBothSidesToolType = 20,
  VekHoldCurveCircleFilletToolType = 21,
  VekFilletR1R2ToolType = 22,
  VekChordalFilletToolType = 23,
  VekVariableSweepCircleToolType = 24,
  VekVariableChordalFilletToolType = 25,
  VekVariableFilletD1D2ToolType = 26,
  VekTritangentFilletToolType = 27,
  VekHoldCurveChamferA1ToolType = 28,
  VekHoldCurveChamferD2ToolType = 29,
  VekHoldCurveFilletToolType = 30,
  VekChamferApproxD1D2ToolType = 31,
  VekHoldCurveChamferGenericD2ToolType = 32,
  VekHoldCurveChamferApproxD2ToolType = 33
};

// Describes a blend: the kind and the sizes of its sections. A tool is not run; the operators that blend read it, and
// record it with their inputs.
class PELMORA_EXPORT VekConnectTool : public VekOzmOperator {
 public:
  enum CutterType { CutterCrvSur = 0, CutterSurSur = 1, CutterCrvCrv = 5 };

  // Null stands for the configuration that VekConnectToolSetCreationConfig has set for the next tool.
  explicit VekConnectTool(VekSoftwareConfiguration* configuration);
  ~VekConnectTool() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekConnectTool_MetaClass() { return StaticMetaClass(); }

  virtual int GetType() const = 0;  // VekConnectToolType
  virtual void SetOriginCurveSupport(VekSurface*, int orientation);
  virtual void GetOriginCurveSupport(VekSurface*&, int& orientation) const;
  virtual int GetCutterDimension(CutterType) const;
  // 0 circle, 1 conic, 2 curvature-continuous. Tools without a choice raise VekGeoOpeInternError.
  virtual int GetSectionType() const;

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

  VekGeoQBRScaleManager* GetScaleManager() const;
  void SetScaleManager(VekGeoQBRScaleManager* owned);
  // Create the scale manager for a tool that was recorded at a given scale, or with geometry of a container. Also true,
  // with a null manager, when nothing is scaled.
  static bool GetScaleManager(double recordedScale, VekGeoQBRScaleManager*& manager);
  static bool GetScaleManager(VekGeoFactory* factory, VekGeoQBRScaleManager*& manager);
  static void WriteScaleInfo(VekOzmStream& stream);
  // While it exists, tools are recorded in this thread with the scale of their model, which no length reveals.
  class PELMORA_EXPORT ModelScale {
   public:
    explicit ModelScale(double scale);
    ~ModelScale();
    ModelScale(const ModelScale&) = delete;
    ModelScale& operator=(const ModelScale&) = delete;

   private:
    const double before_;
  };
  static void ReadScaleInfo(VekOzmStream& stream, double& scale);

 protected:
  bool IsPolynomialConstant(const VekMathPolynomX* polynomial) const;
  VekConfigurationRef configuration_;
};

// Sets the configuration of the next tool that this thread creates without one, as in replays.
PELMORA_EXPORT void VekConnectToolSetCreationConfig(VekSoftwareConfiguration* configuration);
