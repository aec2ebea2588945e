#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekPGMBreakPCurveImport.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekFrFNurbsMultiForm;
class VekPCurve;
class VekSurfaceImport;
class VekTolerance;

// Cuts an imported curve in the parameter plane of a surface into pieces that lie on one patch each and, on a closed
// surface, inside its period.
//
// A piece's region is iu * (nV + 1) + iv, where iu counts the knots of the surface along u that lie below it, iv those
// along v.
class PELMORA_EXPORT VekBreakPCurveImport : public VekPGMBreakPCurveImport {
 public:
  // Borrows the curve, which has one form, and the knots, in increasing order.
  VekBreakPCurveImport(VekSoftwareConfiguration* configuration, VekFrFNurbsMultiForm* curve, int nU,
                       const double* knotsU, int nV, const double* knotsV, const VekTolerance& tolerance);
  VekBreakPCurveImport(VekSoftwareConfiguration* configuration, const VekPCurve* curve);  // is not cut: no pieces
  ~VekBreakPCurveImport() override;

  void SetSurfaceClosureInU(double low, double high) override { periods_[0] = Period{low, high}; }
  void SetSurfaceClosureInV(double low, double high) override { periods_[1] = Period{low, high}; }
  void SetCylinderSurface(int) override {}  // accepted: periods are treated alike
  int Run() override;                       // 0 when done; can be recorded
  // How many of the places where the curve was cut lie on a repetition of a knot.
  void GetNumberOfPeriodicBreaks(int& u, int& v) override { u = periodicBreaks_[0], v = periodicBreaks_[1]; }
  // The whole curve with knots at the cuts; the caller's, null the next time.
  VekFrFNurbsMultiForm* GetNewMF() override;
  // Both return 0. The pieces are not the caller's.
  int GetResultingMultiForms(int& count, VekFrFNurbsMultiForm**& pieces, int*& regions) override;
  int GetResultingPCurves(int& count, VekPCurve**& curves) override;  // none: pieces are forms only

 private:
  friend class VekBreakPCurveImportOpe;
  struct Period {
    double low, high;
    double GetLength() const { return high - low; }
  };
  int Cut();
  bool FindCuts(std::vector<double>& cuts);
  void MoveIntoPeriod(VekFrFNurbsMultiForm& piece) const;

  VekConfigurationRef configuration_;
  const VekFrFNurbsMultiForm* curve_ = nullptr;
  std::vector<double> knots_[2];
  std::optional<Period> periods_[2];
  const VekTolerance* tolerance_ = nullptr;
  int periodicBreaks_[2] = {0, 0};
  std::unique_ptr<VekFrFNurbsMultiForm> whole_;
  std::vector<std::unique_ptr<VekFrFNurbsMultiForm>> pieces_;
  std::vector<VekFrFNurbsMultiForm*> piecePointers_;
  std::vector<int> regions_;
};
