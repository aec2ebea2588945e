/*
 * Breaks the defining data of geometry down into calls on one sink, which is the only state kept
 * here. Simple values pass through with a dimension and a sense, while knots, point sets,
 * parameters and limits are split into integers and numbers in a fixed order. Nothing marks the
 * parts of such a value by name, so their order, and the counts written ahead of them, tell what
 * each one is. Changing that order changes what every sink receives.
 */
#include "VekGeometryWriter.h"

#include "VekCrvLimits.h"
#include "VekGeometrySink.h"
#include "VekKnotVector.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"

void VekGeometryWriter::Int(int value) { sink_.Ints(&value, 1); }
void VekGeometryWriter::Side(int side) { sink_.Side(side); }
void VekGeometryWriter::Number(double value, int dimension) { Numbers(&value, 1, dimension); }
void VekGeometryWriter::Numbers(const double* values, int count, int dimension) {
  sink_.Numbers(values, count, dimension, VekGeometrySink::kPlain);
}
void VekGeometryWriter::SignedNumber(double value, int dimension) {
  sink_.Numbers(&value, 1, dimension, VekGeometrySink::kOdd);
}
void VekGeometryWriter::Range(double low, double high, int dimension) {
  const double ends[2] = {low, high};
  sink_.Numbers(ends, 2, dimension, VekGeometrySink::kRange);
}
// As a length, a unit of 1 becomes 2 in a model scaled by 2; the sense kUnit keeps it apart from
// ordinary lengths.
void VekGeometryWriter::LawUnit(double unit) { sink_.Numbers(&unit, 1, kLength, VekGeometrySink::kUnit); }
void VekGeometryWriter::Point(const VekMathPoint& point) {
  const double xyz[3] = {point[0], point[1], point[2]};
  sink_.Points(xyz, 1);
}
void VekGeometryWriter::Vector(const VekMathVector& vector, int dimension) {
  const double xyz[3] = {vector[0], vector[1], vector[2]};
  sink_.Vectors(xyz, 1, dimension);
}
void VekGeometryWriter::Map(const VekMathTransformation& map) {
  // The image of a frame, then the frame: both move with the model, and the map leads from one to the other.
  for (const VekMathTransformation& of : {map, VekMathTransformation()}) {
    Point(of * VekMathPoint());
    // The comparisons become 1 or 0, so k = 0, 1, 2 gives the x, y and z axes. With the origin,
    // each transformation yields one point and three vectors, eight values for the whole map.
    for (int k = 0; k < 3; ++k) Vector(of * VekMathVector(k == 0, k == 1, k == 2));
  }
}
void VekGeometryWriter::Points(const double* xyz, int count) { sink_.Points(xyz, count); }
void VekGeometryWriter::Vectors(const double* xyz, int count, int dimension) { sink_.Vectors(xyz, count, dimension); }

void VekGeometryWriter::Knots(const VekKnotVector& knots) {
  const int count = knots.GetNumberOfKnots();
  // The number of knots closes the head, ahead of the arrays whose length it gives: 4 knots give 6
  // integers, 4 numbers and 4 multiplicities.
  const int head[] = {knots.GetDegree(),      knots.GetInitialDegree(),    knots.IsPeriodic(),
                      knots.GetIndexOffset(), knots.GetRightIndexOffset(), count};
  sink_.Ints(head, 6);
  Numbers(knots.GetKnots(), count, kLength);
  // Ranks of knots count from 1, unlike the array above.
  for (int rank = 1; rank <= count; ++rank) Int(knots.GetKnotMultiplicity(rank));
}

void VekGeometryWriter::PointSet(const VekMathSetOfPointsND& set, int dimension) {
  const int head[] = {set.GetDimension(), set.GetNumberOfPoints()};
  sink_.Ints(head, 2);
  // Numbers passes no count of its own, so the head must go first: dimension 3 with 5 points
  // announces 15 numbers.
  Numbers(set.GetData(), head[0] * head[1], dimension);
}

void VekGeometryWriter::Reference(const VekGeometry* object) { sink_.Reference(object); }

void VekGeometryWriter::Param(const VekCrvParam& param) {
  const double values[] = {param.GetParam(), param.GetLocalParam()};
  Numbers(values, 2, kLength);
  Int(param.GetArc());
}
void VekGeometryWriter::Param(const VekSurParam& param) {
  const double values[] = {param.GetParamU(), param.GetParamV()};
  const int patches[] = {param.GetPatchU(), param.GetPatchV()};
  Numbers(values, 2, kLength);
  sink_.Ints(patches, 2);
}
void VekGeometryWriter::Limits(const VekCrvLimits& limits) {
  // The state goes out before the test, so empty limits still leave one integer, and no bounds
  // follow it.
  Int(limits.GetState());
  if (limits.IsEmpty()) return;
  Param(limits.GetLow());
  Param(limits.GetHigh());
}
void VekGeometryWriter::Limits(const VekSurLimits& limits) {
  Int(limits.GetState());
  if (limits.IsEmpty()) return;
  Param(limits.GetLow());
  Param(limits.GetHigh());
}
void VekGeometryWriter::Function(const VekMathFunctionX* function, int dimension, double low, double high,
                                 int variableDimension) {
  // The sink takes both dimensions before the interval, in another order than the parameters here.
  sink_.Function(function, dimension, variableDimension, low, high);
}
