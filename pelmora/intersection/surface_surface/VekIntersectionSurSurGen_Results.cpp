// The results of an intersection of surfaces, as callers read them.

#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekOzmnull.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// A cursor is -1 before the first item and equal to the size after the last, and neither is
// current. The size is cast to int because a comparison with an unsigned size would turn -1 into a
// huge number.
template <class List>
bool IsCurrent(const List& list, int cursor) {
  return cursor >= 0 && cursor < static_cast<int>(list.size());
}

// Moves one step and tells whether the cursor now stands on an item. With two items, calls from -1
// give 0, 1 and then 2, returning 1, 1 and 0. The cursor stays at 2 on further calls, so it cannot
// overflow. An empty list gives 0 at once.
template <class List>
uchar GoOn(const List& list, int& cursor) {
  if (cursor < static_cast<int>(list.size())) ++cursor;
  return cursor < static_cast<int>(list.size());
}

// A curve of the answer whose geometry cannot be made is an error, not a null.
template <class Geometry>
Geometry* Report(Geometry* made) {
  if (!made) VekOzmnull();
  return made;
}

}  // namespace

// --- Cursors

int VekIntersectionSurSurGen::GetNumberOfPoints() { return static_cast<int>(state_->points.size()); }
int VekIntersectionSurSurGen::GetNumberOfCurves() { return static_cast<int>(state_->curves.size()); }
int VekIntersectionSurSurGen::GetNumberOfCurveSolutions() { return GetNumberOfCurves(); }
// The surfaces of the answer are the regions where the operands coincide over an area; they are
// held as loops of edges.
int VekIntersectionSurSurGen::GetNumberOfSurfaces() { return static_cast<int>(state_->regions.size()); }
// Puts the cursor before the first point, so NextPoint must be called, and return 1, before a
// getter is used. Points, curves and surfaces have separate cursors, and moving one leaves the
// others alone.
void VekIntersectionSurSurGen::BeginningPoint() { state_->point = -1; }
void VekIntersectionSurSurGen::BeginningCurve() { state_->curve = -1; }
void VekIntersectionSurSurGen::BeginningSurface() { state_->region = -1; }
uchar VekIntersectionSurSurGen::NextPoint() { return GoOn(state_->points, state_->point); }
uchar VekIntersectionSurSurGen::NextCurve() { return GoOn(state_->curves, state_->curve); }
uchar VekIntersectionSurSurGen::NextSurface() { return GoOn(state_->regions, state_->region); }

// To be called before the cursor is used as an index: cast to size_t, a cursor of -1 would point
// far outside the list. The error names the getter and the Next method that the caller has to use.
void VekIntersectionSurSurGen::CheckIndexPoint(const char* getter) {
  if (!IsCurrent(state_->points, state_->point)) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextPoint", getter);
}
void VekIntersectionSurSurGen::CheckIndexCurve(const char* getter) {
  if (!IsCurrent(state_->curves, state_->curve)) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextCurve", getter);
}
void VekIntersectionSurSurGen::CheckIndexSurface(const char* getter) {
  if (!IsCurrent(state_->regions, state_->region))
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextSurface", getter);
}
// Operands are told apart by pointer, so another surface object of the same shape is refused.
void VekIntersectionSurSurGen::CheckOperand(VekSurface* surface, const char* method) {
  if (surface != state_->surfaces[0] && surface != state_->surfaces[1])
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSurface", method, "VekIntersection");
}

// --- Points

void VekIntersectionSurSurGen::GetSurParam(VekSurParam& onFirst, VekSurParam& onSecond) {
  CheckIndexPoint("GetSurParam");
  const VekSurSurResultPoint& point = *state_->points[static_cast<size_t>(state_->point)];
  // The parameters come in operand order: onFirst belongs to surfaces[0] and onSecond to
  // surfaces[1].
  onFirst = point.GetParam(0), onSecond = point.GetParam(1);
}
VekPointOnSurface* VekIntersectionSurSurGen::GetPointOnSurface(VekSurface* surface) {
  CheckIndexPoint("GetPointOnSurface");
  return state_->points[static_cast<size_t>(state_->point)]->GetPointOnSurface(surface);
}
VekCartesianPoint* VekIntersectionSurSurGen::GetCartesianPoint() {
  CheckIndexPoint("GetCartesianPoint");
  return state_->points[static_cast<size_t>(state_->point)]->GetFactoryCartesianPoint();
}
void VekIntersectionSurSurGen::GetImplicitSystemStartPoint(double* uvrs, double* tangent) {
  CheckIndexPoint("GetImplicitSystemStartPoint");
  const VekSurSurResultPoint& point = *state_->points[static_cast<size_t>(state_->point)];
  point.GetUVRS(uvrs);
  // The tangent is optional and a null pointer skips it, whereas uvrs must always point to storage
  // of the caller.
  if (tangent) point.GetTangent(tangent);
}

// --- Curves

void VekIntersectionSurSurGen::GetCurveData(VekSurSurResultCurve*& curve) {
  // The two extremity getters below also come through here, so with no current curve their error
  // names GetCurveData.
  CheckIndexCurve("GetCurveData");
  curve = state_->curves[static_cast<size_t>(state_->curve)].Get();
}
// Picks the operand by its index; the overload below picks it by its pointer and therefore checks
// it first.
VekPCurve* VekIntersectionSurSurGen::GetPCurve(int side) {
  CheckIndexCurve("GetPCurve");
  return Report(state_->curves[static_cast<size_t>(state_->curve)]->GetPCurve(side, 1));
}
VekPCurve* VekIntersectionSurSurGen::GetPCurve(VekSurface* surface) {
  // The comma runs the checks from left to right, so a missing NextCurve is reported ahead of a
  // wrong surface.
  CheckIndexCurve("GetPCurve"), CheckOperand(surface, "GetPCurve");
  return Report(state_->curves[static_cast<size_t>(state_->curve)]->GetPCurve(surface, 1));
}
VekCurve* VekIntersectionSurSurGen::GetCurve() {
  CheckIndexCurve("GetCurve");
  return Report(state_->curves[static_cast<size_t>(state_->curve)]->GetCurve(1));
}
VekEdgeCurve* VekIntersectionSurSurGen::GetEdgeCurve() {
  CheckIndexCurve("GetEdgeCurve");
  return Report(state_->curves[static_cast<size_t>(state_->curve)]->GetEdgeCurve(1));
}
// The two point arguments are not set; a caller gets them back exactly as they were passed.
VekEdgeCurve* VekIntersectionSurSurGen::GetEdgeCurve(VekPointOnEdgeCurve*&, VekPointOnEdgeCurve*&) {
  return GetEdgeCurve();
}
// The answer depends on the surface asked for, which must be one of the two operands. The record
// holds this value for the first operand only.
VekIntersectionSign VekIntersectionSurSurGen::GetSignatureOn(VekSurface* surface) {
  CheckIndexCurve("GetSignatureOn"), CheckOperand(surface, "GetSignatureOn");
  return state_->curves[static_cast<size_t>(state_->curve)]->GetSignatureOn(surface);
}
VekIntersectionCrossing VekIntersectionSurSurGen::GetCrossingOn(VekSurface* surface) {
  CheckIndexCurve("GetCrossingOn"), CheckOperand(surface, "GetCrossingOn");
  return state_->curves[static_cast<size_t>(state_->curve)]->GetTangencyType(surface);
}
void VekIntersectionSurSurGen::GetStartingPointsIndex(int& start, int& end) {
  CheckIndexCurve("GetStartingPointsIndex");
  state_->curves[static_cast<size_t>(state_->curve)]->GetIndexes(start, end);
}
int VekIntersectionSurSurGen::GetCurveType() {
  CheckIndexCurve("GetCurveType");
  return state_->curves[static_cast<size_t>(state_->curve)]->GetCreatorFlag();
}
int VekIntersectionSurSurGen::GetUnstableWarning() {
  CheckIndexCurve("GetUnstableWarning");
  return state_->curves[static_cast<size_t>(state_->curve)]->_UnstableWarning;
}
void VekIntersectionSurSurGen::GetDefinitionPoints(VekMathSetOfPointsNDTwoTangents& track) {
  CheckIndexCurve("GetDefinitionPoints");
  state_->curves[static_cast<size_t>(state_->curve)]->GetDefinitionPointsWithTangents(track);
}
// The flag true selects the start of the curve and false, in GetLastPointAndTangent, its end.
// Unlike GetImplicitSystemStartPoint, this passes the tangent on without a test for null.
void VekIntersectionSurSurGen::GetFirstPointAndTangent(double* uvrs, double* tangent) {
  VekSurSurResultCurve* curve;
  GetCurveData(curve);
  curve->GetExtremity(true, uvrs), curve->GetTangentAtExtremity(true, tangent, true);
}
void VekIntersectionSurSurGen::GetLastPointAndTangent(double* uvrs, double* tangent) {
  VekSurSurResultCurve* curve;
  GetCurveData(curve);
  curve->GetExtremity(false, uvrs), curve->GetTangentAtExtremity(false, tangent, true);
}
// This and the next two methods leave their arguments untouched, so a caller must initialise them
// before the call to be able to read them afterwards.
void VekIntersectionSurSurGen::GetSingularPoints(VekSetOfCrvParams*&) {}
void VekIntersectionSurSurGen::GetExitPoints(VekSetOfCrvParams*&) {}
void VekIntersectionSurSurGen::GetExitPoint(int, VekCrvParam&) {}
// Null here means that there is no list to read, and it is returned whether or not a curve is
// current.
VekMathSetOfLongs* VekIntersectionSurSurGen::GetExitNumero() { return nullptr; }
VekMathSetOfPointsND* VekIntersectionSurSurGen::GetInitPoints() { return nullptr; }

// --- Regions

VekListPtrVekEdgeCurve VekIntersectionSurSurGen::GetSurfaceBoundaries(short** sides, short* n1, short* n2, int*& first,
                                                                      int*& last) {
  // The region fills the list of edges and the index and side arrays in one call, so that their
  // entries belong together. The list itself is returned by value.
  CheckIndexSurface("GetSurfaceBoundaries");
  VekListPtrVekEdgeCurve edges;
  state_->regions[static_cast<size_t>(state_->region)]->GetBoundaryEdgeCurvesAndIndexes(edges, sides, n1, n2, first,
                                                                                        last);
  return edges;
}
// For callers who need no indexes. The check of the cursor is left to the full overload.
VekListPtrVekEdgeCurve VekIntersectionSurSurGen::GetSurfaceBoundaries(short** sides, short* n1, short* n2) {
  int *first, *last;
  return GetSurfaceBoundaries(sides, n1, n2, first, last);
}
// Gives the boundary as curves on one operand, so there is a single n in place of n1 and n2, and
// the surface must be checked as well as the cursor.
VekListPtrVekPCurve VekIntersectionSurSurGen::GetSurfaceBoundaries(VekSurface* surface, short** sides, short* n) {
  CheckIndexSurface("GetSurfaceBoundaries"), CheckOperand(surface, "GetSurfaceBoundaries");
  VekListPtrVekPCurve pCurves;
  state_->regions[static_cast<size_t>(state_->region)]->GetBoundaryPCurves(surface, pCurves, sides, n);
  return pCurves;
}
// Returns the number of edges, which is the length of all three arrays. Entry i of each array
// describes the same edge of the region.
int VekIntersectionSurSurGen::GetSurfaceBoundaryCurveData(short* sides[2], short& n1, short& n2,
                                                          VekSurSurResultCurve**& curves) {
  CheckIndexSurface("GetSurfaceBoundaryTypeData");
  const VekSurSurResultLoop& region = *state_->regions[static_cast<size_t>(state_->region)];
  region.GetOrientations(n1, n2);
  const int n = region.GetNumberOfEdges();
  for (int k = 0; k < 2; ++k) {
    // Frees what the caller passes in, so each entry of sides must be null or come from new[], as
    // after an earlier call. An uninitialised pointer here is undefined behaviour. The old value
    // of curves is not freed but overwritten, so a caller who repeats the call must delete that
    // array first.
    delete[] sides[k];
    sides[k] = new short[static_cast<size_t>(n)];
  }
  curves = new VekSurSurResultCurve*[static_cast<size_t>(n)];  // all three arrays are the caller's
  // One pass fills the three arrays, which keeps them in step: for i = 2, sides[0][2], sides[1][2]
  // and curves[2] all come from edge 2. A region without edges still yields arrays, of length
  // zero, that have to be deleted.
  for (int i = 0; i < n; ++i) region.GetEdgeSides(i, sides[0][i], sides[1][i]), curves[i] = region.GetEdge(i);
  return n;
}
