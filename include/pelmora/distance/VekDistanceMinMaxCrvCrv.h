#pragma once

#include <array>
#include <vector>

#include "VekLists.h"
#include "VekRawColl.h"
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"

// Finds extreme distances between two limited curves, their ends and corners included: the least one, the greatest one,
// or all local ones, as the mode says.
class VekDistanceMinMaxCrvCrv : public VekDistanceMinCrvCrvCx2 {
 public:
  enum Mode { GlobalMinimum = 0, GlobalMaximum = 1, LocalMinima = 2, LocalMaxima = 3, LocalExtrema = 4 };
  enum Nature { IsGlobalMinimum = 1, IsLocalMinimum = 2, IsLocalMaximum = 3, IsGlobalMaximum = 4 };

  VekDistanceMinMaxCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                          const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                          unsigned int mode);
  ~VekDistanceMinMaxCrvCrv() override;

  // Minima come before maxima, and each kind in increasing order.
  void GetDistances(VekRawColldouble& distances) const;
  // Deletes the parameters in the list, and fills it with new ones, which the caller deletes.
  void GetParamsOnFirst(VekListPtrVekCrvParam& params) { GetParams(0, params); }
  void GetParamsOnSecond(VekListPtrVekCrvParam& params) { GetParams(1, params); }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0: something was found, 1: nothing

 private:
  struct Solution {
    double distance;
    VekCrvParam param[2];
    int nature;
  };
  struct Record;
  using FarParts = std::array<std::vector<VekCrvLimits>, 2>;  // of both curves: all that is searched
  void GetParams(int side, VekListPtrVekCrvParam& params) const;
  bool FindLeast(Solution& least);
  Solution FindGreatestOnBorder(const FarParts& parts) const;
  Solution Climb(Solution from) const;
  std::array<std::vector<int>, 2> FindFarArcs(double distance) const;
  FarParts FindFarParts() const;
  std::vector<Solution> FindInner(int type, int nature, const FarParts& parts) const;
  std::vector<double> FindCorners(int side) const;
  void AddCorners(int side, int nature, std::vector<Solution>& found) const;
  std::vector<Solution> GetOthers(std::vector<Solution> inner, const Solution& best) const;
  bool IsAsFar(const Solution& a, const Solution& b) const;
  bool IsSame(const Solution& a, const Solution& b) const;
  bool IsLevel(const Solution& a, const Solution& b) const;
  bool IsLevel(const Solution& a, const Solution& b, int side) const;
  void TellSolution(VekOzmOutput& out, int rank, const Solution& solution, const VekMathPoint points[2]) const;

  const unsigned int mode_;
  std::vector<Solution> solutions_;
};
