#pragma once

#include <memory>
#include <vector>

#include "VekOzmVirtual.h"
#include "VekParameterizationOption.h"
#include "VekPublished.h"
#include "VekTolerance.h"

class VekGeoFactory;
class VekKnotVector;
class VekMathFunctionXY;
class VekMathNurbsMultiForm;
class VekMathPoint;
class VekMathSetOfPoints;
class VekNurbsPatches;
class VekNurbsSurface;
class VekSoftwareConfiguration;
class VekSurLimits;
class VekSurface;
struct VekBSpline;
struct VekNurbsBiparData;
struct VekSurEvalLocal;

// The data of a B-spline surface as a value to edit, without a factory. Control point (i, j) counts from 1, i along u;
// in point sets and weight arrays it stands at (i - 1) * nV + (j - 1). Points are cartesian, weights apart; negative
// and tiny weights are kept. A `direction` is 1 = u, 2 = v.
class PELMORA_EXPORT VekMathNurbsBipar : public VekOzmVirtual {
 public:
  VekMathNurbsBipar(const VekMathSetOfPoints& points, int isRational, const VekKnotVector& u, const VekKnotVector& v,
                    int nU, int nV, const double* weights, const VekTolerance& tolerance);
  VekMathNurbsBipar(VekSoftwareConfiguration* configuration, const VekMathSetOfPoints& points, int isRational,
                    const VekKnotVector& u, const VekKnotVector& v, int nU, int nV, const double* weights,
                    const VekTolerance& tolerance);
  // The surface over the limits, with its own parameters; null limits: the whole definition. NURBS surfaces and planes
  // are exact. Other kinds become quintic in both directions, twice continuously differentiable and within a tenth of
  // the resolution; where that cannot be reached the internal error is raised.
  VekMathNurbsBipar(const VekSurface* surface, const VekSurLimits* limits, const VekTolerance& tolerance);
  VekMathNurbsBipar(VekSoftwareConfiguration* configuration, const VekSurface* surface, const VekSurLimits* limits,
                    const VekTolerance& tolerance);
  VekMathNurbsBipar(const VekMathNurbsBipar& other);
  VekMathNurbsBipar(VekSoftwareConfiguration* configuration, const VekMathNurbsBipar& other);
  VekMathNurbsBipar& operator=(const VekMathNurbsBipar&) = delete;
  ~VekMathNurbsBipar() override;

  const VekKnotVector* GetKnotVectorU() const;
  const VekKnotVector* GetKnotVectorV() const;
  int IsRational() const;
  int GetNumberOfCPsU() const;
  int GetNumberOfCPsV() const;
  void GetOneControlPoint(int i, int j, VekMathPoint& point) const;
  void SetOneControlPoint(int i, int j, const VekMathPoint& point);
  double GetOneWeight(int i, int j) const;
  const double* GetWeights() const;  // null when not rational
  // Limits inside the definition, when some were set.
  int IsLimitedU() const;
  int IsLimitedV() const;
  void GetLimitsU(double& low, double& high) const;
  void GetLimitsV(double& low, double& high) const;
  void SetLimitsU(double low, double high);
  void SetLimitsV(double low, double high);
  int GetIndexOffsetU() const;  // arcs added before the first one by extrapolation
  int GetIndexOffsetV() const;
  void SetIndexOffsetU(int offset);
  void SetIndexOffsetV(int offset);
  const VekTolerance& GetTolerance() const { return tolerance_; }

  // New functions of global (u, v); the caller deletes them.
  void GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) const;
  void Eval(const double& u, const double& v, int command, VekSurEvalLocal& result) const;

  void ChangeParametricSpaceU(double factor, double shift);  // knot k becomes factor * k + shift
  void ChangeParametricSpaceV(double factor, double shift);
  void InvertU();  // runs backwards over the same range
  void InvertV();
  void ExchangeUV();
  void ActiveSplit(const double u[2], const double v[2]);  // keeps the sub-rectangle; ends are sorted
  // n + 1 pieces cut at increasing values; the caller deletes the pieces and (delete[]) the array.
  VekMathNurbsBipar** Explode(const double* cuts, int n, int direction) const;
  // Replaces the definition by that of a family of curves: direction 1 takes curves along u, one for each v index.
  void SetGlobal(const VekMathNurbsMultiForm& forms, int direction);
  VekNurbsSurface* ConvertToNurbsSurface(VekGeoFactory* factory, VekParameterizationOption option = 0) const;

  VekMathNurbsBipar(VekNurbsBiparData data, const VekTolerance& tolerance);
  const VekNurbsBiparData& GetData() const { return *data_; }
  void SetData(VekNurbsBiparData data);  // limits that were set go

 protected:
  // Replaces the control points along one direction and their knots. Index offsets follow the knots that they counted.
  void SetRows(const VekBSpline& rows, int direction);
  double GetRemovalTolerance() const;  // on weighted control points, for the parametric epsilon on the surface
  const VekNurbsPatches& GetPatches() const;
  friend class VekFrFInternalContinuity;  // reads the patches

  std::unique_ptr<VekNurbsBiparData> data_;
  VekTolerance tolerance_;

 private:
  struct Limits {
    bool isSet = false;
    double low = 0, high = 0;
  };
  static void Halve(std::unique_ptr<VekMathNurbsBipar> whole, const double* ends, size_t count, int direction,
                    std::vector<std::unique_ptr<VekMathNurbsBipar>>& pieces);

  Limits limits_[2];
  VekPublished<std::shared_ptr<const VekNurbsPatches>> patches_;
};
