#pragma once

#include <vector>

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekSplineLaw;

// Creates a spline law through points.
//
// In the plain mode, the law has the derivatives that are imposed. In the mode for radius laws, all derivatives are
// computed so that the law does not oscillate between its points: it is flat at extrema, and between points with equal
// values. If it still exceeds its values somewhere, that is written to the trace output; Run returns 0 in any case.
class PELMORA_EXPORT VekSplineLawOp : public VekGeoOperator {
 public:
  // `isClosed`: the last point is equal to the first one.
  VekSplineLawOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count, int isClosed,
                 int radiusLawMode);
  VekSplineLawOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count, const double* params,
                 const double* values, int isClosed, int radiusLawMode);
  ~VekSplineLawOp() override;

  // Indices count from 0. Beyond the last point, missing ones become 0. A negative index raises VekGeoOpInError.
  void SetPoint(int i, double param, double value);
  void SetTangent(int i, double derivative, int isImposed);
  void SetSecondDerivative(int i, double derivative, int isImposed);
  void InsertData(int i, double param, double value, double first, int isFirstImposed, double second,
                  int isSecondImposed);  // before point i
  // With 1, radius laws are smoother: one curve through all points determines the second derivatives, and stretches
  // next to flat ones get an additional point in the middle, unless the law would oscillate.
  void SetContinuityMode(int mode) { continuityMode_ = mode; }

  VekSplineLaw* GetSplineLaw() const { return law_; }  // removed with the operator, unless it is referenced

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

  struct Point {
    double param = 0, value = 0, d1 = 0, d2 = 0;
    int isD1Imposed = 0, isD2Imposed = 0;
  };

 protected:
  int RunOperator() override;

 private:
  using Points = std::vector<Point>;
  Point& GetPoint(int i, int line);
  VekSplineLaw* CreateLaw(const Points& points) const;
  Points GetResults() const;  // the points of the law
  void SetSplineLaw(VekSplineLaw* law);
  bool HasMiddlePoints() const;

  // Steps of the mode for radius laws.
  void FindMonotoneAreas(Points& points) const;
  void ComputeFirstDerivatives(Points& points) const;
  void ComputeSecondDerivatives(Points& points) const;
  bool InsertMiddlePoints(Points& points) const;
  bool HasNewExtremum(const Points& points, bool isTold) const;

  VekConfigurationRef configuration_;
  Points points_;  // as given
  const int isClosed_, radiusLawMode_;
  int continuityMode_ = 0;
  VekSplineLaw* law_ = nullptr;  // one reference
};
