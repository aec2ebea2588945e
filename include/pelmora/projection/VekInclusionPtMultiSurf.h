#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMultiSurface;

// Finds where a point lies on a grid of surfaces, within a tolerance; on a border between cells, in each of them.
class PELMORA_EXPORT VekInclusionPtMultiSurf : public VekGeoOperator {
 public:
  VekInclusionPtMultiSurf(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                          VekMultiSurface* surfaces);  // borrowed
  ~VekInclusionPtMultiSurf() override;
  void SetTolerance(double tolerance) { tolerance_ = tolerance > 0 ? tolerance : 0; }
  // Settings for grids of one cell: sort the places by increasing distance, and keep all of them or only the nearest.
  void SetPatchSearch(bool patchSearch, bool keepAllSolutions);

  int GetNumberOfSolutions() const { return static_cast<int>(solutions_.size()); }
  void BeginningPoint() { current_ = -1; }
  bool NextPoint() { return ++current_ < GetNumberOfSolutions(); }
  void GetSolution(int& iu, int& iv, double& u, double& v) const;  // the cell, from 0, and parameters of its surface
  bool IsImprovedBorderSolution() const { return false; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;  // checks that every place lies within the tolerance
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekInclusionPtMultiSurf* Read(VekOzmStream& stream, int version);

 protected:
  int RunOperator() override;

 private:
  struct Solution {
    int iu, iv;
    double u, v, distance;
  };
  std::vector<Solution> ReadSolutions(VekOzmStream& stream) const;
  void Tell(VekOzmOutput& out, const std::vector<Solution>& solutions) const;

  VekConfigurationRef configuration_;
  VekMathPoint point_;
  VekMultiSurface* surfaces_;
  double tolerance_ = 0;
  bool sorts_ = false, keepsAll_ = false;
  std::vector<Solution> solutions_;
  int current_ = -1;
};
