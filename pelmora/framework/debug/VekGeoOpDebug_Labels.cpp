/*
 * Puts text labels and symbols on points, curves and surfaces in the debug display. The
 * CreateLabel overloads narrow what they are given step by step: a tag or a box becomes an object,
 * an object is sorted by its kind, and a curve or surface becomes a position on it. These paths
 * end in CreateLabelAt, which hands the text to the display. Symbols go their own way through
 * CreateSymbol, where the geometry is coloured, marked and shown.
 */
#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekDebugDrawing.h"
#include "VekMathOBB.h"
#include "VekOzmDebug.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// The display's own layer and style for what developers add.
constexpr int kLayer = 1, kStyle = 111;

// Narrows a point to the float triple that AddText and AddSymbol are given. A temporary Position
// lives until the end of the full call, so its xyz can be passed on directly, but the pointer must
// not be stored.
struct Position {
  float xyz[3];
  explicit Position(const VekMathPoint& point)
      : xyz{static_cast<float>(point[0]), static_cast<float>(point[1]), static_cast<float>(point[2])} {}
};

const VekCurve* AsCurve(const VekGeometry* geometry) {
  return geometry && geometry->IsATypeOf(VekCurve::kType) ? static_cast<const VekCurve*>(geometry) : nullptr;
}
const VekPoint* AsPoint(const VekGeometry* geometry) {
  return geometry && geometry->IsATypeOf(VekPoint::kType) ? static_cast<const VekPoint*>(geometry) : nullptr;
}

}  // namespace

void VekGeoOpDebug::CreateLabelAt(const Str& name, const Str& text, const VekGeometry* geometry,
                                  const VekMathPoint& position, const int* colour) {
  // A geometry without a document gets no label and no message, so callers can't tell from here
  // that nothing was drawn.
  if (!GetDocumentOzm(geometry)) return;
  VekOzmDebugUI::AddText(name, geometry, text, Position(position).xyz, VekColourOr(colour, _Colour_Yellow), kLayer,
                         kStyle);
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, const VekPoint* point, const int* colour) {
  if (point)
    CreateLabelAt(name, text, point, point->GetMathPoint(), colour);
  else
    VekOzmnull();
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, const VekCurve* curve, const int* colour) {
  // The ratio 0.5 places the text half-way between the curve's limits.
  CreateLabel(name, text, curve, 0.5, colour);
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, const VekCurve* curve, double ratio,
                                const int* colour) {
  VekCrvParam param;
  // The test only guards the reading of the limits. With a null curve the parameter stays as
  // constructed, and the overload called next reports the null.
  if (curve) param.SetParam(ratio, curve->GetLimits());
  CreateLabel(name, text, curve, param, colour);
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, const VekCurve* curve, const VekCrvParam& param,
                                const int* colour) {
  if (curve)
    CreateLabelAt(name, text, curve, curve->EvalPoint(param), colour);
  else
    VekOzmnull();
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, const VekSurface* surface, const int* colour) {
  if (!surface) return VekOzmnull();
  double u, v;
  surface->GetLimits().GetMiddle(u, v);
  CreateLabelAt(name, text, surface, surface->EvalPoint(surface->CreateParam(u, v)), colour);
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, const VekGeometry* pointOrCurve, const int* colour) {
  // Null, or an object that is neither curve nor point, passes both tests and is ignored without
  // the VekOzmnull report that the typed overloads make.
  if (const VekCurve* const curve = AsCurve(pointOrCurve)) CreateLabel(name, text, curve, colour);
  if (const VekPoint* const point = AsPoint(pointOrCurve)) CreateLabel(name, text, point, colour);
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, int number, const VekGeometry* pointOrCurve,
                                const int* colour) {
  CreateLabel(name, ConcatStrings(text, number), pointOrCurve, colour);
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, VekGeoFactory* factory, const int& tag,
                                const int* colour) {
  const VekGeometry* const geometry = factory ? factory->FindObject(static_cast<unsigned>(tag), 1) : nullptr;
  // Surfaces are picked out first because the general overload knows only points and curves and
  // would drop them. A null factory or a tag that finds nothing also ends there, with no label.
  if (geometry && geometry->IsATypeOf(VekSurface::kType))
    CreateLabel(name, text, static_cast<const VekSurface*>(geometry), colour);
  else
    CreateLabel(name, text, geometry, colour);
}

void VekGeoOpDebug::CreateLabel(const Str& name, const Str& text, VekGeoFactory* factory, const VekMathOBB& box,
                                const int* colour) {
  // The label needs a geometry to hang on, so a point is drawn at the centre of the box. The
  // colour applies to the text and is not passed to the point.
  if (const VekCartesianPoint* const point = DrawPoint(factory, box.GetCenter()))
    CreateLabel(name, text, point, colour);
}

VekPointOnCurve* VekGeoOpDebug::CreateSymbol(VekCurve* curve, const VekCrvParam& param,
                                             VekOzmDebugUI::SymbolType symbol, int red, int green, int blue) {
  VekGeoFactory* const factory = VekGeoUtility::GetFactory(curve);
  // Tested before the point is created, so that a call that can't display anything adds no object
  // to the factory.
  if (!factory || !VekOzmDebug::VekOzmDebugUI(curve)) return nullptr;
  VekPointOnCurve* const point = factory->CreatePointOnCurve(param, curve);
  if (!point) return nullptr;
  point->SetExplicit();
  CreateSymbol(factory, point, symbol, red, green, blue);
  return point;
}

void VekGeoOpDebug::CreateSymbol(VekGeoFactory* factory, const VekPoint* point, VekOzmDebugUI::SymbolType symbol,
                                 int red, int green, int blue) {
  if (!factory || !point || !VekOzmDebug::VekOzmDebugUI(point)) return;
  const int colour[] = {red, green, blue};
  // The same three numbers are used twice: here for the point itself, and as an array for the
  // symbol.
  VekOzmDebug::PutColor(point, red, green, blue);
  VekOzmDebugUI::AddSymbol("CL2D", point, symbol, Position(point->GetMathPoint()).xyz, colour, kLayer, kStyle);
  VekOzmDebug::Show(point);
}
