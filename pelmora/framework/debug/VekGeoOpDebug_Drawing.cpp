/*
 * Draws points, curves, lines and surface points into a geometry factory for debugging, and runs
 * the visual checkpoints that let a drawing be looked at before it is removed. The convenience
 * overloads narrow down to a few that build the object, for instance u and v to a surface
 * parameter, and those hand it with the caller's colour and a colour of their own to VekShown.
 * Most null input ends a call quietly, with a null pointer where one is returned. The checkpoint
 * object lives in the shared state_ and is made on first use by GetVisual, so no set-up call is
 * needed before a checkpoint.
 */
#include <algorithm>
#include <mutex>
#include <vector>

#include "VekCartesianPoint.h"
#include "VekDebugDrawing.h"
#include "VekEdgeCurve.h"
#include "VekGeoOpDebugState.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmDebug.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoUtility.h"

// --- Display

void VekGeoOpDebug::ShowAndExplicit(VekGeometry* geometry, const int* colour) {
  // Recursion through the members of an edge curve ends at geometry that is not an edge curve; a
  // member that is itself an edge curve is opened in the same way.
  if (!geometry) return;
  if (!geometry->IsExplicit()) geometry->SetExplicit();
  VekOzmDebug::Show(geometry);
  PutColour(geometry, colour);
  if (!geometry->IsATypeOf(VekEdgeCurve::kType)) return;
  // The edge curve stands for its curves: they are ready to be shown, but hidden behind it.
  const auto* edge = static_cast<const VekEdgeCurve*>(geometry);
  for (VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member)) {
    // Parameter curves are blue whatever colour was asked for, which tells them from the other
    // members; the rest take the caller's colour, or keep their own if it is null.
    ShowAndExplicit(member, member->IsATypeOf(VekPCurve::kType) ? _Colour_Blue : colour);
    // This has to follow the recursive call, because that call shows the member; in the other
    // order the member would stay visible on top of the edge curve.
    VekOzmDebug::NoShow(member);
  }
}

void VekGeoOpDebug::Hide(VekGeometry* geometry) {
  if (geometry) VekOzmDebug::NoShow(geometry);
}

void VekGeoOpDebug::PutColour(VekGeometry* geometry, const int* colour) {
  // A null colour leaves the present colour as it is. Otherwise the pointer must lead to three
  // ints, read in the order red, green, blue.
  if (geometry && colour) VekOzmDebug::PutColor(geometry, colour[0], colour[1], colour[2]);
}

void VekGeoOpDebug::GetColour(const VekGeometry* geometry, int colour[3]) {
  // With null geometry the caller's array is not written, so it must hold usable values beforehand
  // if null can occur.
  if (geometry) VekOzmDebug::GetColor(geometry, colour[0], colour[1], colour[2]);
}

void VekGeoOpDebug::UpdateView(VekGeometry* geometry) { VekGeoUtility::GetFactory(geometry); }

VekOzmDocument* VekGeoOpDebug::GetDocumentOzm(const VekGeometry* geometry) {
  const VekGeoFactory* const factory = VekGeoUtility::GetFactory(geometry);
  // The factory is the way to the document, so geometry without one is reported and yields null.
  if (VekReportIf(!factory)) return nullptr;
  return factory->GetDocument();
}

// Being active here means no more than that GetDocumentOzm finds a document; geometry without a
// factory is therefore reported on this path as well.
bool VekGeoOpDebug::CheckDocumentIsActive(const VekGeometry* geometry) { return GetDocumentOzm(geometry) != nullptr; }

// --- Points

VekCartesianPoint* VekGeoOpDebug::DrawPoint(VekCartesianPoint* point, const int* colour) {
  return VekShown(point, colour, _Colour_Green);
}

VekCartesianPoint* VekGeoOpDebug::DrawPoint(VekGeoFactory* factory, const VekMathPoint& point, const int* colour) {
  return factory ? DrawPoint(factory->CreateCartesianPoint(point), colour) : nullptr;
}

VekPointOnCurve* VekGeoOpDebug::DrawPointOnCurve(const VekCurve* curve, const VekCrvParam& param, const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  if (!factory) return nullptr;
  // The factory takes a non-const curve, whereas the drawing functions accept a const one so that
  // callers with read-only geometry can use them; hence the cast.
  return VekShown(factory->CreatePointOnCurve(param, const_cast<VekCurve*>(curve)), colour, _Colour_Blue);
}

VekPointOnCurve* VekGeoOpDebug::DrawPointOnCurve(const VekCurve* curve, double param, const int* colour) {
  // The curve is tested here because it has to build the parameter itself before the other
  // overload can do its own check.
  return curve ? DrawPointOnCurve(curve, curve->CreateParam(param), colour) : nullptr;
}

VekPointOnCurve* VekGeoOpDebug::DrawPointOnPCurve(const VekPCurve* pcurve, const VekCrvParam& param,
                                                  const int* colour) {
  return DrawPointOnCurve(pcurve, param, colour);
}

VekPointOnCurve* VekGeoOpDebug::DrawPointOnPCurve(const VekPCurve* pcurve, const VekMathPoint2D& uv,
                                                  const int* colour) {
  VekCrvParam param;
  // The uv pair is first made a parameter of the supporting surface and then inverted to a
  // parameter on the curve. If the inversion fails, param is not usable and nothing is drawn.
  if (!pcurve || !pcurve->InvertSurParam(pcurve->GetSurface()->CreateParam(uv[0], uv[1]), param)) return nullptr;
  return DrawPointOnCurve(pcurve, param, colour);
}

VekPointOnSurface* VekGeoOpDebug::DrawPointOnSurface(const VekSurface* surface, const VekSurParam& param,
                                                     const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  if (!factory) return nullptr;
  return VekShown(factory->CreatePointOnSurface(param, const_cast<VekSurface*>(surface)), colour, _Colour_Blue);
}

VekPointOnSurface* VekGeoOpDebug::DrawPointOnSurface(const VekSurface* surface, const VekMathPoint2D& uv,
                                                     const int* colour) {
  return DrawPointOnSurface(surface, uv[0], uv[1], colour);
}

VekPointOnSurface* VekGeoOpDebug::DrawPointOnSurface(const VekSurface* surface, double u, double v, const int* colour) {
  return surface ? DrawPointOnSurface(surface, surface->CreateParam(u, v), colour) : nullptr;
}

// Each row of the set may hold several groups of coordinates, and coordinate is the offset of the
// group to use. With rows (t, u, v), offset 0 draws t on a curve and offset 1 draws (u, v) on a
// surface. The row must reach far enough: one value from the offset for a curve, two for a
// surface. Geometry of another kind draws nothing.
void VekGeoOpDebug::DrawSetOfPoints(const VekMathSetOfPointsND* points, const VekGeometry* geometry, int coordinate) {
  if (!points || !geometry) return;
  for (int i = 0; i < points->GetNumberOfPoints(); ++i) {
    const double* const x = (*points)[i] + coordinate;
    if (geometry->IsATypeOf(VekCurve::kType))
      DrawPointOnCurve(static_cast<const VekCurve*>(geometry), x[0]);
    else if (geometry->IsATypeOf(VekSurface::kType))
      DrawPointOnSurface(static_cast<const VekSurface*>(geometry), x[0], x[1]);
  }
}

void VekGeoOpDebug::DrawSetOfPoints(const VekMathSetOfPointsND* points, const VekGeometry* geometry1,
                                    const VekGeometry* geometry2, int coordinate1, int coordinate2) {
  // One set can describe the same points on two supports, as an intersection does: with rows (u1,
  // v1, u2, v2), offsets 0 and 2 draw each point on both surfaces.
  DrawSetOfPoints(points, geometry1, coordinate1);
  DrawSetOfPoints(points, geometry2, coordinate2);
}

void VekGeoOpDebug::Plot3DPoint(VekGeoFactory* factory, double x, double y, double z, short red, short green,
                                short blue) {
  // The channels arrive as short but the drawing functions expect an array of int, so they are
  // widened here.
  const int colour[] = {red, green, blue};
  DrawPoint(factory, VekMathPoint(x, y, z), colour);
}

void VekGeoOpDebug::Plot3DPoint(VekGeoFactory* factory, const VekMathSetOfPointsND* points, int index, int coordinate,
                                short red, short green, short blue) {
  // The index counts from 0. Only the index is checked, so the caller must choose an offset that
  // leaves three coordinates in the row for x, y and z.
  if (!points || index < 0 || index >= points->GetNumberOfPoints()) return;
  const double* const x = (*points)[index] + coordinate;
  Plot3DPoint(factory, x[0], x[1], x[2], red, green, blue);
}

void VekGeoOpDebug::Plot3DPoints(VekGeoFactory* factory, const VekMathSetOfPointsND* points, int coordinate, short red,
                                 short green, short blue) {
  // The null test is part of the loop condition, so a null set simply draws nothing.
  for (int i = 0; points && i < points->GetNumberOfPoints(); ++i)
    Plot3DPoint(factory, points, i, coordinate, red, green, blue);
}

// The three functions share one parameter and give x, y and z of a space curve. The domain is
// sampled in three parts with count values each, so up to 3 * count points are drawn, and the
// first and last hundredth of the domain get as many as the whole middle. That makes the behaviour
// close to the ends visible.
void VekGeoOpDebug::PlotFunction3D(VekGeoFactory* factory, const VekMathFunctionX* x, const VekMathFunctionX* y,
                                   const VekMathFunctionX* z, const VekMathInterval& domain, int count,
                                   const int* colour) {
  if (!factory || !x || !y || !z || count < 1) return;
  const double low = domain.GetMin(), high = domain.GetMax(), hundredth = 0.01 * (high - low);
  // For a domain from 0 to 100 the cuts are 0, 1, 99 and 100, which gives the parts 0 to 1, 1 to
  // 99 and 99 to 100.
  const double cuts[] = {low, low + hundredth, high - hundredth, high};
  const VekMathFunctionX* const xyz[] = {x, y, z};
  std::vector<double> samples[3];
  for (int part = 0; part < 3; ++part) {
    for (int k = 0; k < 3; ++k) {
      // Eval writes count values through the raw pointer, so the buffer must have that size before
      // the call.
      samples[k].resize(static_cast<size_t>(count));
      xyz[k]->Eval(VekMathInterval(cuts[part], cuts[part + 1]), count, VekEvalValue, samples[k].data(), nullptr,
                   nullptr);
    }
    for (size_t i = 0; i < samples[0].size(); ++i)
      DrawPoint(factory, VekMathPoint(samples[0][i], samples[1][i], samples[2][i]), colour);
  }
}

// --- Lines

VekCurve* VekGeoOpDebug::DrawCurve(VekCurve* curve, const int* colour) {
  return VekShown(curve, colour, _Colour_Green);
}

VekLine* VekGeoOpDebug::DrawLine(VekGeoFactory* factory, const VekMathPoint& p1, const VekMathPoint& p2,
                                 const int* colour) {
  // Points closer than the resolution of the factory give no line, so callers must be ready for
  // null even when the factory is valid.
  if (!factory || p1.DistanceTo(p2) < factory->GetToleranceObject().Resolution()) return nullptr;
  return VekShown(factory->CreateLine(p1, p2), colour, _Colour_Magenta);
}

VekLine* VekGeoOpDebug::DrawLine(VekGeoFactory* factory, const VekMathPoint& point, const VekMathDirection& direction,
                                 const int* colour) {
  // Mode 0 ignores the length of the vector, so a bare direction can share the vector overload.
  return DrawLine(factory, point, direction, 0, colour);
}

VekLine* VekGeoOpDebug::DrawLine(VekGeoFactory* factory, const VekMathPoint& point, const VekMathVector& vector,
                                 short mode, const int* colour) {
  VekLine* const line = factory ? factory->CreateLine(point, VekMathDirection(vector)) : nullptr;
  if (!line) return nullptr;
  // The mode sets how much of the line is kept. Mode 0 runs from 0 to a fixed multiple of the
  // resolution, mode 1 from 0 to the length of the vector, and other modes run the same length to
  // both sides. For the vector (3, 4, 0) mode 1 gives 0 to 5 and mode 2 gives -5 to 5.
  const double length = mode == 0 ? kVekDrawnResolutions * factory->GetToleranceObject().Resolution() : vector.Norm();
  SetCurveLimits(line, mode == 0 || mode == 1 ? 0 : -length, length);
  return VekShown(line, colour, _Colour_Magenta);
}

VekPLine* VekGeoOpDebug::DrawPLine(const VekSurface* surface, const VekSurParam& a, const VekSurParam& b,
                                   const int* colour) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(surface);
  // The distance is measured between the two surface parameters, not between points in space,
  // though it is compared with the same resolution.
  if (!factory || a.DistanceTo(b) < factory->GetToleranceObject().Resolution()) return nullptr;
  return VekShown(factory->CreatePLine(a, b, const_cast<VekSurface*>(surface)), colour, _Colour_Blue);
}

VekPLine* VekGeoOpDebug::DrawPLine(const VekSurface* surface, const VekMathPoint2D& a, const VekMathPoint2D& b,
                                   const int* colour) {
  if (!surface) return nullptr;
  return DrawPLine(surface, surface->CreateParam(a[0], a[1]), surface->CreateParam(b[0], b[1]), colour);
}

void VekGeoOpDebug::SetCurveLimits(VekCurve* curve, double low, double high) {
  if (!curve) return;
  // The request is cut back to what the curve allows. With maximum limits -10 to 10, a request for
  // -20 to 5 becomes -10 to 5.
  const VekCrvLimits most = curve->GetMaxLimits();
  curve->SetLimits(VekCrvLimits(curve->CreateParam(std::max(most.GetLowParam(), low)),
                                curve->CreateParam(std::min(most.GetHighParam(), high)), 1));
}

// Widens the geometry and what it rests on. The members of an edge curve and the surface under a
// parameter curve are widened first, so the curve's own maximum limits are read after those
// changes. This alters shared supports, not just the object passed in.
void VekGeoOpDebug::SetToMaxLimits(VekGeometry* geometry, short depth) {
  if (!geometry) return;
  if (geometry->IsATypeOf(VekSurface::kType)) {
    auto* surface = static_cast<VekSurface*>(geometry);
    surface->SetLimits(surface->GetMaxLimits());
  }
  // A surface is finished at this point; the rest deals with curves only.
  if (!geometry->IsATypeOf(VekCurve::kType)) return;
  const auto below = static_cast<short>(depth - 1);
  if (geometry->IsATypeOf(VekEdgeCurve::kType)) {
    const auto* edge = static_cast<const VekEdgeCurve*>(geometry);
    for (VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member))
      SetToMaxLimits(member, below);
  }
  if (geometry->IsATypeOf(VekPCurve::kType))
    SetToMaxLimits(static_cast<const VekPCurve*>(geometry)->GetSurface(), below);
  auto* curve = static_cast<VekCurve*>(geometry);
  curve->SetLimits(curve->GetMaxLimits());
}

// --- Check points

VekOzmActivateDebug* VekGeoOpDebug::GetVisual() {
  static constinit std::mutex making;  // replays in several threads draw at once
  const std::lock_guard guard(making);
  if (state_->visual) return state_->visual.get();
  if (!state_->visualTrace)
    state_->visualTrace = std::make_unique<VekTrace>("CheckPtDebug", "Vrem Visual Debug", 0, "STDERR", 1024);
  // The trace and the debug mode are switched on before the object is constructed.
  state_->visualTrace->SetActive(true);
  VekOzmActivateDebug::SetDebugMode(1);
  state_->visual = std::make_unique<VekOzmActivateDebug>("VremVisual");
  return state_->visual.get();
}

// Only the checkpoint object goes; the trace stays in the state, so the next GetVisual builds a
// new object and reuses the trace.
void VekGeoOpDebug::RemoveVisual() { state_->visual.reset(); }

void VekGeoOpDebug::MakeCheckPoint(const VekString& text) { GetVisual()->CheckPoint(text.ConvertToChar(), nullptr); }

void VekGeoOpDebug::Visual_DrawLine(VekGeoFactory* factory, const VekMathPoint& p1, const VekMathPoint& p2,
                                    const char* name, const int* colour) {
  if (!factory || !name) return;
  VekGeometry* drawn;
  // DrawLine refuses points that nearly coincide, so a segment this short is drawn as a single
  // point and the checkpoint still has something to show.
  if (p1.DistanceTo(p2) <= factory->GetResolution(0))
    drawn = DrawPoint(factory, p1, colour);
  else
    drawn = DrawLine(factory, p1, p2, colour);
  // The checkpoint has to come between drawing and removal, since the drawn object exists only for
  // it.
  GetVisual()->CheckPoint(name, nullptr);
  factory->Remove(drawn);
}

void VekGeoOpDebug::Visual_DrawLine(VekGeoFactory* factory, const VekMathPoint2D& p1, const VekMathPoint2D& p2,
                                    const char* name, const int* colour) {
  // Plane points are drawn in the z = 0 plane of the model.
  Visual_DrawLine(factory, VekMathPoint(p1[0], p1[1], 0), VekMathPoint(p2[0], p2[1], 0), name, colour);
}
