#pragma once

#include <memory>
#include <vector>

#include "VekFrFApproxSurfaceSource.h"
#include "VekKnotVector.h"
#include "VekNamedOperator.h"
#include "VekSurLimits.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"

class VekFrFApproxCutting;

// Lines of the surface show which knots are needed along u and along v; then the surface on these knots that comes
// nearest to a grid of points is compared with the input between the points. Where it misses the tolerance, more lines
// are added.
class VekFrFApproxSurfaceCx2 : public VekNamedOperator<VekFrFApproxSurface, "VekFrFApproxSurfaceCx2"> {
 public:
  VekFrFApproxSurfaceCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                         const VekFrFApproxSurfaceSource& source, const double low[2], const double high[2],
                         double tolerance);
  ~VekFrFApproxSurfaceCx2() override;

  void SetMaxDegree(int u, int v, bool minimizeArcs) override;
  void SetMaxNbPatches(int u, int v) override { along_[0].maxPatches = u, along_[1].maxPatches = v; }
  void SetInternalMinLength(double length) override { minLength_ = length; }
  VekNurbsSurface* GetResult() override { return result_; }
  double GetDeviation() override { return deviation_; }
  void SetPreferenceCuts(const VekRawColldouble& u, const VekRawColldouble& v) override;
  void SetMandatoryCuts(const VekRawColldouble& u, const VekRawColldouble& v) override;
  void SetForbiddenCutZones(const VekRawColldouble& centresU, const VekRawColldouble& radiiU,
                            const VekRawColldouble& centresV, const VekRawColldouble& radiiV) override;
  void SetPolesFunctionSwitch() override {}
  void SetIsoParamOfSecondApprox(int) override {}
  void SetMinDegree(int u, int v) override { along_[0].minDegree = u, along_[1].minDegree = v; }
  void SetOrderIfOneArc(int u, int v) override { along_[0].ends = u, along_[1].ends = v; }
  void SetInternalContinuity(int u, int v) override { along_[0].continuity = u, along_[1].continuity = v; }
  void SetDoubleInsertion() override { doubleInsertion_ = true; }
  void SetC0Knots() override { keepsBreaks_ = true; }
  void GetNumberOfDoubleInsertions(int& u, int& v) override { u = along_[0].bridges, v = along_[1].bridges; }
  void SetMaxUsefulDeviation(double deviation) override { maxUseful_ = deviation; }
  int GetToleranceDiagnostic() override { return diagnostic_; }
  void OwnFunctions(std::vector<std::unique_ptr<VekMathFunctionXY>> functions);  // those of a record

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0 when there is a result

 private:
  struct Direction {
    double low, high;
    int maxDegree = 5, minDegree = -1, maxPatches = 64, continuity = 2, ends = 0;
    VekRawColldouble preferred, mandatory, centres, radii;
    int bridges = 0;
  };
  // The knots and lines of one direction, as far as known.
  struct Stage {
    std::vector<double> lines;  // values of the other parameter at which the surface is looked at
    VekKnotVector knots{1};
    std::vector<double> samples, checks;
    int diagnostic = 0;
    double deviation = 0;  // along the lines
  };
  struct Place {
    double uv[2], distance;
  };
  bool Approximate(const int degrees[2], bool isFinal);
  VekFrFApproxCutting CreateCutting(int k) const;
  bool FindKnots(int k, int degree, double tolerance, Stage& stage);
  void PlaceSamples(int k, Stage& stage) const;
  std::vector<double> FitPoles(const Stage stages[2]) const;
  std::vector<Place> Compare(const Stage stages[2], const std::vector<double>& poles) const;
  bool LookCloser(const std::vector<Place>& worst, Stage stages[2]) const;

  VekFrFApproxSurfaceSource source_;
  std::vector<std::unique_ptr<VekMathFunctionXY>> owned_;
  Direction along_[2];  // u, v
  double tolerance_, minLength_, maxUseful_ = -1;
  bool minimizesArcs_ = true, doubleInsertion_ = false, keepsBreaks_ = false;
  VekNurbsSurface* result_ = nullptr;
  double deviation_ = 0;
  int diagnostic_ = 0;
};
