#pragma once

#include <memory>
#include <vector>

#include "VekFrFBezierCrvAnalysis.h"
#include "VekGeometricalNurbsDiagnostic.h"
#include "VekOzmOperator.h"
#include "VekRawColl.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekFrFNurbsBipar;
class VekFrFNurbsMultiForm;
class VekMathFunctionXY;

// Finds defects in imported NURBS data. Short arcs, null tangents and cusps can be mended in a copy.
class PELMORA_EXPORT VekNurbsQuality : public VekOzmOperator {
 public:
  VekNurbsQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekFrFNurbsMultiForm* curve);
  // The curve lies in the parameter plane of three functions and is judged in space.
  VekNurbsQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekFrFNurbsMultiForm* curve,
                  const VekMathFunctionXY* x, const VekMathFunctionXY* y, const VekMathFunctionXY* z);
  VekNurbsQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekFrFNurbsBipar* surface);
  VekNurbsQuality(VekGeoFactory* factory, VekFrFNurbsMultiForm* curve) : VekNurbsQuality(factory, nullptr, curve) {}
  VekNurbsQuality(VekGeoFactory* factory, VekFrFNurbsMultiForm* curve, const VekMathFunctionXY* x,
                  const VekMathFunctionXY* y, const VekMathFunctionXY* z)
      : VekNurbsQuality(factory, nullptr, curve, x, y, z) {}
  VekNurbsQuality(VekGeoFactory* factory, VekFrFNurbsBipar* surface) : VekNurbsQuality(factory, nullptr, surface) {}
  ~VekNurbsQuality() override;

  // Adds a type of defect; a check looks only for types that were added. `value`: its threshold, a length, a radius or
  // a ratio; ignored for types whose threshold follows from the model.
  void AddDiagnosticTypeToCheck(VekGeometricalNurbsDiagnosticType type, VekGeometricalNurbsDiagnosticSeverity severity,
                                double value, VekGeometricalNurbsDiagnosticCheckMode mode = VekNurbsFirstOnly);
  int AddTypeToCorrect(VekGeometricalNurbsDiagnosticType type);  // 0; -1 for a defect that cannot be mended
  void SetSubdivisionDepth(int depth) { depth_ = depth; }

  int RunCheck();  // 0 when done
  int GetNbErrors() const { return errors_.Size(); }
  int GetNbWarnings() const { return warnings_.Size(); }
  // `i` counts from 0. Return 1 when there is no such error or warning.
  int GetError(int i, VekGeometricalNurbsDiagnosticType& type) const { return Get(errors_, i, type); }
  int GetWarning(int i, VekGeometricalNurbsDiagnosticType& type) const { return Get(warnings_, i, type); }
  // The borders that have shrunk to a point, as bits: 1 low u, 2 high u, 4 low v, 8 high v. Returns 0.
  int GetPointingInfo(int& borders) const {
    borders = pointing_;
    return 0;
  }
  const VekRawCollint* GetINumOfDegeneratedArcsOrPatchs(int direction) const;  // arcs from 0; null before a check

  int RunCorrection();  // call it once, after a check; 0 when done
  // Gives what the correction did for a type: 2 mended, 1 partly mended, 0 nothing to mend or not possible, -1 not
  // requested. Writes nothing before a correction. Returns 0.
  int GetCorrectionDiagnostic(VekGeometricalNurbsDiagnosticType type, int& diagnostic) const;
  VekFrFNurbsMultiForm* GetNewMultiForm();  // the mended copy, which the caller deletes; null when nothing was changed
  VekFrFNurbsBipar* GetNewBipare();

  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 private:
  static constexpr int kTypes = VekNurbsDegeneratedBorder + 1;
  struct Check {
    int severity = -1;  // -1: not looked for
    double threshold = -1;
  };
  static int Get(const VekRawCollint& list, int i, VekGeometricalNurbsDiagnosticType& type);
  int Analyse(int direction, const VekFrFNurbsMultiForm& curve);
  bool WasFound(int type) const { return errors_.Locate(type) != 0 || warnings_.Locate(type) != 0; }

  VekConfigurationRef configuration_;
  VekFrFNurbsMultiForm* curve_ = nullptr;
  VekFrFNurbsBipar* surface_ = nullptr;
  const VekMathFunctionXY* functions_[3] = {nullptr, nullptr, nullptr};
  Check checks_[kTypes];
  VekGeometricalNurbsDiagnosticCheckMode cuspMode_ = VekNurbsFirstOnly;
  int depth_ = 0, pointing_ = 0;
  VekRawCollint errors_, warnings_;
  std::vector<int> toCorrect_;
  std::unique_ptr<VekFrFBezierCrvAnalysis> analyses_[2];  // along u, along v
  bool hasCorrected_ = false;
  int diagnostics_[kTypes];
  std::unique_ptr<VekFrFNurbsMultiForm> newCurve_;
  std::unique_ptr<VekFrFNurbsBipar> newSurface_;
};
