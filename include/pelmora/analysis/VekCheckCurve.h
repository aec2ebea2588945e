#pragma once

#include "VekCrvLimits.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekError;
class VekPointOnEdgeCurve;
class VekSurface;

// Checks whether a curve is sound: it must not be shorter than the resolution, its derivative must not vanish, and on a
// surface it must not cross itself. On request, also checks whether its arcs are evenly parametrised, whether the
// members of an edge curve agree, whether its ends turn back, and whether it lies inside its own boxes.
//
// Findings are counted, and written to an output. Every run replaces the former findings. Created by
// VekCreateCheckCurve (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekCheckCurve : public VekOzmOperator {
 public:
  VekCheckCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve);
  ~VekCheckCurve() override;

  void SetLimits(const VekCrvLimits& limits) { limits_ = limits; }  // the curve's own by default
  // Limits an edge curve by two of its points; no effect on other curves.
  void SetEdgeCurveLimits(VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end);
  void SetOutput(VekOzmOutput& out) { out_ = &out; }
  void SetConsoleOutput();
  void SetAdvancedMode() { isAdvanced_ = true; }  // also looks for ends that turn back
  void SetOnlyErrors() { isThorough_ = true; }    // despite its name, also checks arcs, edge curves and boxes
  void SetCheckEdgeGap(bool isOn) { checksEdgeGap_ = isOn; }
  void setOnlyTangentDiagnostic() { measuresGap_ = false; }  // GetTangentDiagnostic then measures no gaps

  int Run() override;  // 1 done; 0 without curve or factory, or when the members of an edge curve are not related
  int GetNumberOfErrors() const;    // kinds of errors found, up to 5
  int GetNumberOfWarnings() const;  // short arcs and uneven parametrisation, up to 2
  // One object for each error, or null. The caller releases the objects (Flush) and deletes the array.
  VekError** GetCheckResult(int& count) const;

  // Returns 1 when the two surfaces along an edge curve meet at a small angle that changes along the edge, and gives
  // them. `gapDiagnostic`: 1 for a gap above the resolution, 2 for one above a tenth of it, else 0.
  int GetTangentDiagnostic(int* gapDiagnostic, VekSurface** surface1, VekSurface** surface2);

 protected:
  void Initialize() { found_ = Findings(); }
  void RunAdvanced();

 private:
  struct Findings {
    bool isTooSmall = false, hasNullTangent = false, hasEdgeCurveError = false, hasBadGeometry = false,
         isBadlyParametrised = false;                          // errors
    bool hasShortArc = false, isUnevenlyParametrised = false;  // warnings
    double nullTangent = 0;                                    // where
  };
  template <class Visit>
  void VisitArcs(const Visit& visit) const;  // calls visit(arc, limits) for the arcs of the checked range
  template <class... Texts>
  void Tell(const Texts&... texts) const;
  void CheckArc(int arc, const VekCrvLimits& limits);
  void CheckTangents();
  void CheckCrossings();  // of a curve on a surface with itself
  bool CheckEdgeCurve();  // false: nothing more to be checked
  // Says where the curves of an edge curve are as far apart as it declares, when that is visible. False when it does
  // not know how they belong together.
  bool CheckMaxGap() const;
  void CheckEnds();
  void CheckBoxes();

  VekCurve* curve_;
  VekCrvLimits limits_;
  VekPointOnEdgeCurve *start_ = nullptr, *end_ = nullptr;
  VekOzmOutput* out_ = nullptr;
  bool isAdvanced_ = false, isThorough_ = false, checksEdgeGap_ = false, measuresGap_ = true;
  Findings found_;
  VekConfigurationRef configuration_;
};
