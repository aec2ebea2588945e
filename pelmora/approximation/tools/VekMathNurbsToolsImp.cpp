#include <memory>

#include "VekFactoryTools.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPNurbs.h"
#include "pelmora/approximation/VekMathNurbsCurveTools.h"
#include "pelmora/approximation/VekMathNurbsSurfaceTools.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {

// Takes an array of `count` pieces over into a list.
template <class List, class Piece>
void Fill(List& list, Piece** pieces, int count) {
  const std::unique_ptr<Piece*[]> owned(pieces);
  list.RemoveAll();
  for (int i = 0; i < count; ++i) list.Append(pieces[i]);
}

class VekMathNurbsCurveToolsImp : public VekMathNurbsCurveTools {
 public:
  explicit VekMathNurbsCurveToolsImp(const VekFrFNurbsMultiForm& form) : form_(form) {}
  void GetGlobalEquation(VekMathFunctionX*& x, VekMathFunctionX*& y, VekMathFunctionX*& z) override {
    form_.GetGlobalEquation(0, x, y, z);
  }
  void ConvertToC2NurbsCurves(VekGeoFactory* factory, VekListPtrVekCurve& curves) override {
    if (VekReportMissing(factory)) return;
    int count = 0;
    VekNurbsCurve** pieces = form_.ConvertToC2NurbsCurves(factory, count, -1);
    Fill(curves, pieces, count);
  }
  void ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* support, VekListPtrVekPCurve& curves) override {
    if (VekReportMissing(factory, support)) return;
    int count = 0;
    VekPNurbs** pieces = form_.ConvertToC2PNurbs(factory, support, count, -1);
    Fill(curves, pieces, count);
  }

 private:
  const VekFrFNurbsMultiForm form_;
};

class VekMathNurbsSurfaceToolsImp : public VekMathNurbsSurfaceTools {
 public:
  explicit VekMathNurbsSurfaceToolsImp(std::unique_ptr<VekFrFNurbsBipar> form) : form_(std::move(form)) {}
  void GetGlobalEquation(VekMathFunctionXY*& x, VekMathFunctionXY*& y, VekMathFunctionXY*& z) override {
    form_->GetGlobalEquation(x, y, z);
  }
  int ConvertToC2NurbsSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces, int& alongU,
                               int& alongV) override {
    alongU = alongV = 0;
    if (VekReportMissing(factory)) return 0;
    int count = 0;
    VekNurbsSurface** pieces = form_->ConvertToC2NurbsSurfaces(factory, count);
    Fill(surfaces, pieces, count);
    const VekKnotVector& knots = *form_->GetKnotVectorU();
    alongU = 1;
    for (int rank = 2; rank < knots.GetNumberOfKnots(); ++rank)
      alongU += knots.GetKnotMultiplicity(rank) > knots.GetDegree() - 2;
    return alongV = count / alongU;
  }

 private:
  const std::unique_ptr<VekFrFNurbsBipar> form_;
};

}  // namespace

VekMathNurbsCurveTools* VekCreateMathNurbsCurveTools(const VekKnotVector& knots, int isRational,
                                                     const VekMathSetOfPoints& points, MathNurbsDimension dimension,
                                                     const double* weights) {
  return new VekMathNurbsCurveToolsImp(
      VekFrFNurbsMultiForm(points, isRational, knots, dimension, 1, weights, VekGetDefaultTolerance()));
}

VekMathNurbsSurfaceTools* VekCreateMathNurbsSurfaceTools(const VekKnotVector& u, const VekKnotVector& v, int isRational,
                                                         const VekMathGridOfPoints& grid, const double* weights) {
  const int count = grid.GetSizeU() * grid.GetSizeV();
  return new VekMathNurbsSurfaceToolsImp(
      std::make_unique<VekFrFNurbsBipar>(VekMathSetOfPoints(count > 0 ? &grid[0] : nullptr, count), isRational, u, v,
                                         grid.GetSizeU(), grid.GetSizeV(), weights, VekGetDefaultTolerance()));
}
