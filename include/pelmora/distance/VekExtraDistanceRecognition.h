#pragma once

#include <vector>

#include "pelmora/distance/VekExtraDistanceImp.h"

// Finds out which kind of extremum the distance between two points is, one on each element, by comparing it with the
// distances around them. One element must be a cylinder, the other a point, line, plane or cylinder.
class PELMORA_EXPORT VekExtraDistanceRecognition : public VekExtraDistanceImp {
 public:
  VekExtraDistanceRecognition(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                              const VekExtraDistanceElement& first, const VekExtraDistanceElement& second,
                              double distance, const VekMathPoint& point1, const VekMathPoint& point2);

  using VekExtraDistanceImp::Get;
  uchar Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2, uchar& isConstant) override;

  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunSurSur() override;
  int RunSurCrv() override;
  int RunSurPt() override;
  int RunCrvCrv() override { return kNotImplemented; }
  int RunCrvPt() override { return kNotImplemented; }
  void DumpInputDetails(VekOzmOutput& out) override;
  int RunOperator() override;

 private:
  bool Snap(int element);  // brings the point onto its element; false when it does not lie there
  std::vector<VekMathPoint> SampleNeighbours(int element, double radius) const;
  template <class Distance>
  VekLocalDistanceType Classify(int element, double radius, const Distance& distance) const;
  template <class Distance>
  bool IsConstant(int element, double radius, const Distance& distance) const;

  const double distance_;
  VekMathPoint points_[2];
  bool isConstant_ = false;
};
