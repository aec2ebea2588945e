#pragma once

#include <vector>

#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekFrFNurbsMultiForm;

// Computes an arc of a conic in a plane as one rational Bezier arc of degree 4 or 5. The conic is given by points and
// tangents, or by its control triangle and a point or a ratio. Derivatives of the definition give those of the result.
//
// Run returns a Result; the trace output describes a failure in more detail. Created by
// VekCreateConicsAsNurbsComputation (pelmora/factories/RecognitionFactories.h).
class PELMORA_EXPORT VekConicsAsNurbsComputation : public VekOzmOperator {
 public:
  // The results of Run. All but Done are failures.
  enum Result {
    Done = 0,
    CommonPoints = 1,  // two of the points are one
    CommonApex = 2,    // the end tangents meet in an end point
    NullTangent = 3,
    NoConic = 4,    // no conic or several ones fit, or nothing was defined
    NotConvex = 5,  // points on both sides of the chord or of a tangent, or an arc that passes through infinity
    SmallRatio = 6
  };

  VekConicsAsNurbsComputation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                              const VekMathPlane& plane);
  ~VekConicsAsNurbsComputation() override;

  // Each call replaces the former definition. Points come in the order of the arc. Derivatives may be null.
  void SetPConicsDefinition(const VekMathPoint2D ends[2], const VekMathVector2D tangents[2],
                            const VekMathPoint2D& passing, const VekMathPoint2D* dEnds,
                            const VekMathVector2D* dTangents, const VekMathPoint2D* dPassing);
  // `triangle`: the start, the point where the end tangents meet, and the end.
  void SetPConicsDefinition(const VekMathPoint2D triangle[3], const VekMathPoint2D& passing,
                            const VekMathPoint2D* dTriangle, const VekMathPoint2D* dPassing);
  // `rho`: how far the arc reaches from the chord (0) to the meeting of the tangents (1); 1/2: a parabola.
  void SetPConicsDefinition(const VekMathPoint2D triangle[3], double rho, const VekMathPoint2D* dTriangle,
                            const double* dRho);
  // `index`: the point that has the tangent.
  void SetPConicsDefinition(const VekMathPoint2D points[4], const VekMathVector2D& tangent, int index,
                            const VekMathPoint2D* dPoints, const VekMathVector2D* dTangent);
  void SetPConicsDefinition(const VekMathPoint2D points[5], const VekMathPoint2D* dPoints);

  void SetDegree(short degree);                   // 4 or 5; 5, when not set
  void SetDerivativePlane(const double nine[9]);  // the derivatives of the plane's origin and of its two directions
  int Run() override;                             // a Result
  VekFrFNurbsMultiForm* GetMultiForm() const;     // new at every call; null after a failure
  // Write four numbers for each control point: x y z w, or homogeneous wx wy wz w; none after a failure.
  void GetCoord(double* out) const { GetControl(out, false, false); }
  void GetHCoord(double* out) const { GetControl(out, true, false); }
  void GetFirstDeriv(double* out) const { GetControl(out, false, true); }
  void GetHFirstDeriv(double* out) const { GetControl(out, true, true); }
  // Compares the derivatives of the last run with differences between neighbouring definitions, and returns how many
  // control points disagree. Nothing else changes.
  int CheckFirstDeriv();
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 private:
  struct Vector2D {  // with its derivative
    double x[2] = {0, 0}, y[2] = {0, 0};
  };
  struct Control {
    double value[4], derivative[4];  // x y z w
  };
  enum class Definition { None, Conditions, Ratio };
  void Start(Definition definition);
  template <class Visit>
  void VisitDefinition(const Visit& visit);  // calls visit(value, derivative) for every number of the definition
  int CheckData() const;
  int Compute();
  void GetControl(double* out, bool isHomogeneous, bool isDerivative) const;

  double plane_[9], planeDerivative_[9] = {};  // origin and both directions
  Definition definition_ = Definition::None;
  std::vector<Vector2D> points_;    // of the arc, in order
  std::vector<Vector2D> tangents_;  // at the points of these indices
  std::vector<int> tangentPoints_;
  bool hasApex_ = false;
  Vector2D apex_;
  double rho_[2] = {0, 0};
  int degree_ = 5, status_ = 0;
  std::vector<Control> controls_;  // empty before a run, and after a failure
  VekConfigurationRef configuration_;
};
