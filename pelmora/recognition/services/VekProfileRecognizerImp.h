/*
 * Keeps the input, the settings and the results of matching points to reference curves.
 * RunOperator reads points_ and references_, works on Stretch values and turns them into profile_
 * and curvesOfPoints_, which it resets at each run.
 */
#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/recognition/VekProfileRecognizer.h"

class VekMathSetOfPointsND;

class VekProfileRecognizerImp : public VekProfileRecognizer {
 public:
  VekProfileRecognizerImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          const VekMathSetOfPointsND* points);
  ~VekProfileRecognizerImp() override;
  void SetTolerance(double tolerance) override { tolerance_ = tolerance; }
  void SetReferenceCurves(const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits) override;
  void GetProfile(VekListPtrVekCurve& curves, VekListPtrVekCrvLimits& limits,
                  VekRawCollint& orientations) const override;
  void GetPointCurves(int point, VekRawCollint& curves) const override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  int RunOperator() override;

 private:
  // The limits are a copy, the curve a plain pointer that this class does not delete.
  struct Reference {
    VekCurve* curve;
    VekCrvLimits limits;
  };
  // Points `first` to `last` on a reference curve, from one parameter to the other; a single point elsewhere.
  struct Stretch {
    // -1 marks a lone point. `first` may be negative and `last` equal to the number of points
    // where a stretch passes point 0.
    int curve = -1, first = 0, last = 0;
    // On a closed curve these may lie beyond the limits; `to` below `from` means travel against
    // the curve.
    double from = 0, to = 0;
    VekMathPoint start, end;
  };
  struct Piece {
    VekCurve* curve;
    VekCrvLimits limits;
    int orientation;
  };

  bool Locate(const VekMathPoint& point, int curve, double& param) const;
  double TurnTo(int curve, double param, double near) const;  // on a closed curve, the same place in another turn
  Stretch FollowCurve(int curve, int first) const;
  void Join(Stretch& before, Stretch& after);  // trims both where they cross near their ends
  void AddLine(const VekMathPoint& from, const VekMathPoint& to, int first, int last);
  void AddStretch(const Stretch& stretch);
  // Takes the number of points as point 0, which closes the ring.
  const VekMathPoint& GetPoint(int i) const { return points_[i % points_.size()]; }

  VekConfigurationRef configuration_;
  std::vector<VekMathPoint> points_;
  std::vector<Reference> references_;
  double tolerance_;
  std::vector<Piece> profile_;
  // For each point the numbers of its pieces in profile_, counted from 1.
  std::vector<std::vector<int>> curvesOfPoints_;
};
