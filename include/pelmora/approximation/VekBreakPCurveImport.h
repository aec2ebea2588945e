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

// Cuts an imported curve in the parameter plane of a surface into pieces, each on one patch. On a closed surface,
// pieces are moved into its period.
//
// The region of a piece is iu * (nV + 1) + iv, where iu is the number of knots along u below the piece, and iv the
// number along v. Created by VekCreateBreakPCurveImport (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekBreakPCurveImport : public VekPGMBreakPCurveImport {
 public:
  // Borrows the curve, which has one form, and the knots, in increasing order.
  VekBreakPCurveImport(VekSoftwareConfiguration* configuration, VekFrFNurbsMultiForm* curve, int nU,
                       const double* knotsU, int nV, const double* knotsV, const VekTolerance& tolerance);
  VekBreakPCurveImport(VekSoftwareConfiguration* configuration, const VekPCurve* curve);  // makes no pieces
  ~VekBreakPCurveImport() override;

  void SetSurfaceClosureInU(double low, double high) override { periods_[0] = Period{low, high}; }
  void SetSurfaceClosureInV(double low, double high) override { periods_[1] = Period{low, high}; }
  void SetCylinderSurface(int) override {}  // no effect
  int Run() override;                       // 0 when done; can be recorded
  // Give how many cuts lie on knots of other periods of the surface.
  void GetNumberOfPeriodicBreaks(int& u, int& v) override { u = periodicBreaks_[0], v = periodicBreaks_[1]; }
  // Returns the whole curve with knots at the cuts. The caller deletes it; later calls return null.
  VekFrFNurbsMultiForm* GetNewMF() override;
  // Both return 0. The pieces belong to this object.
  int GetResultingMultiForms(int& count, VekFrFNurbsMultiForm**& pieces, int*& regions) override;
  int GetResultingPCurves(int& count, VekPCurve**& curves) override;  // gives none: the pieces exist as forms only

 private:
  friend class VekBreakPCurveImportOpe;
  struct Period {
    double low, high;
    double GetLength() const { return high - low; }
  };
  int Cut();
  bool FindCuts(std::vector<double>& cuts);
  void Part(const VekFrFNurbsMultiForm& form, const double* ends, size_t count);  // into as many pieces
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
