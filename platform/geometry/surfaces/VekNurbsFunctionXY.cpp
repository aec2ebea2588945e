/*
 * Presents one coordinate of a NURBS surface as a piecewise function, evaluated on the whole
 * surface and split into patch functions on request. It keeps a reference, so the surface must
 * outlive it and its duplicates. When x, y and z of one surface are wanted together, EvalTogether
 * replaces three evaluations by one.
 */
#include "VekNurbsFunctionXY.h"

#include <typeinfo>

#include "VekKnotVector.h"
#include "VekNurbsSurface.h"

namespace {

// Where the local values of the patches count from: in a direction with one patch they are global ones.
std::vector<double> GetStarts(const VekKnotVector& knots) {
  std::vector<double> starts(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots());
  // Knots 2 and 5 give starts 0 and 5, while 2, 5 and 9 stay as they are.
  if (knots.GetNumberOfArcs() == 1) starts[0] = 0;
  return starts;
}

}  // namespace

VekNurbsFunctionXY::VekNurbsFunctionXY(const VekNurbsSurface& surface, int coordinate)
    : VekMathPiecewiseXY(surface.GetKnotVectorU()->GetNumberOfArcs(), surface.GetKnotVectorV()->GetNumberOfArcs(),
                         GetStarts(*surface.GetKnotVectorU()).data(), GetStarts(*surface.GetKnotVectorV()).data()),
      surface_(surface),
      first_{surface.GetKnotVectorU()->GetFirstArc(), surface.GetKnotVectorV()->GetFirstArc()},
      coordinate_(coordinate),
      whole_(surface, coordinate) {}

const VekMathFunctionXY& VekNurbsFunctionXY::ProvidePiece(int i, int j) const {
  const VekMathFunctionXY* xyz[3];
  surface_.GetPatchEquation(first_[0] + i, first_[1] + j, xyz[0], xyz[1], xyz[2]);
  return *xyz[coordinate_];
}

bool VekNurbsFunctionXY::EvalTogether(const VekMathFunctionXY* const xyz[3], double x, double y, int order,
                                      double* jet) const {
  for (int c = 0; c < 3; ++c) {
    // The exact type is compared, which also makes the cast below valid. On false, `jet` is
    // untouched.
    if (typeid(*xyz[c]) != typeid(VekNurbsFunctionXY)) return false;
    const auto& other = static_cast<const VekNurbsFunctionXY&>(*xyz[c]);
    if (&other.surface_ != &surface_ || other.coordinate_ != c) return false;
  }
  whole_.EvalAllCoordinates(x, y, order, jet);
  return true;
}
