#pragma once

#include <vector>

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekSplineLaw;

// Makes a spline law through points.
//
// In the plain mode the law takes the derivatives that are imposed. In the mode of radius laws it follows its points
// without swinging: all derivatives are computed, flat at extrema and on runs of equal values. What overshoots all the
// same is reported on the trace output; the law is made, and Run returns 0.
class PELMORA_EXPORT VekSplineLawOp : public VekGeoOperator {
 public:
  // `isClosed`: the last point is the first one again.
  VekSplineLawOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count, int isClosed,
                 int radiusLawMode);
  VekSplineLawOp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count, const double* params,
                 const double* values, int isClosed, int radiusLawMode);
  ~VekSplineLawOp() override;

  // Points count from 0; one beyond the last is added, with zeros before it. A negative rank raises VekGeoOpInError.
  void SetPoint(int i, double param, double value);
  void SetTangent(int i, double derivative, int isImposed);
  void SetSecondDerivative(int i, double derivative, int isImposed);
  void InsertData(int i, double param, double value, double first, int isFirstImposed, double second,
                  int isSecondImposed);  // before point i
  // 1: radius laws of fillets that are smooth where the law is not. One curve through all points gives their second
  // derivatives, and stretches that lead away from flat ones get a point in the middle; unless such a law swings.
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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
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
