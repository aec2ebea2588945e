/*
 * Writes the start points of a blend computation as text and draws what their coordinates mean on
 * the supports. DumpInit prints each point, then hands it to one StartPointDrawing if the set has
 * the expected dimension. The drawing tries the pairs of dimension and tool type first, and then
 * the type alone. Tools and supports are read through the functions of a registered
 * VekConnectView, so a registration has to come before the first dump. The points and lines are
 * created in the caller's factory.
 */
#include <utility>

#include "VekCloneManager.h"
#include "VekConnectView.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

VekConnectView registered;  // all null until a family registers its own

// The kinds of blend tools that this dump distinguishes.
enum ToolType {
  // These values are compared with the number that the registered getType returns, so they are
  // fixed and may have gaps.
  kConstantFillet = 1,
  kVariableFillet = 2,
  kChamferD1D2 = 3,
  kChamferD1A1 = 4,
  kChamferDA1 = 7,
  kDraftBothSides = 20,
  kHoldCurveCircleFillet = 21,
  kVariableSweepCircle = 24,
  kChamferApproxD1D2 = 31
};

void Show(VekGeometry* object) {
  VekOzmDebug::PutColor(object, 15, 15, 15);
  VekOzmDebug::Show(object);
}

// Draws the places that the coordinates of one start point mean. Contacts without a support or a curve are null, and so
// are the segments to them.
class StartPointDrawing {
 public:
  // Dereferences the registered view, so DumpInit checks for one before it gets here. The array of
  // supports is not copied and has to outlive the drawing.
  StartPointDrawing(const VekConnectTool* tool, VekGeoFactory* factory, VekConnectSupport* const* supports,
                    int dimension)
      : view_(*VekConnectView::Get()),
        tool_(tool),
        factory_(factory),
        supports_(supports),
        dimension_(dimension),
        type_(view_.getType(tool)) {}

  void Draw(const double* x) {
    if (!DrawByDimension(x)) DrawByType(x);
  }

 private:
  // True when nothing else is to be drawn for the point.
  bool DrawByDimension(const double* x) {
    // x[0] is a parameter on the curve of the first support, x[1] and x[2] are u and v on the
    // surface of the second.
    if (dimension_ == 3 && type_ == kConstantFillet) {
      Segment(OnCurve(0, x[0]), OnSurface(1, x + 1));
      return true;
    }
    // As above, with x[3] as the parameter on the spine. The spine point is joined to both
    // contacts, which closes a triangle.
    if (dimension_ == 4 && type_ == kVariableFillet) {
      VekPoint *const a = OnCurve(0, x[0]), *const b = OnSurface(1, x + 1);
      Segment(a, b);
      if (VekCurve* const spine = view_.getSpine(tool_)) JoinTo(On(spine, x[3]), a, b);
      return true;
    }
    // Two surface contacts take x[0], x[1] and x[2], x[3]. False passes the point on to
    // DrawByType, which has no branch for these types, so the segment remains the whole drawing.
    if (dimension_ == 4 && (type_ == kConstantFillet || type_ == kChamferD1D2 || type_ == kChamferD1A1 ||
                            type_ == kChamferDA1 || type_ == kChamferApproxD1D2)) {
      Segment(OnSurface(0, x), OnSurface(1, x + 2));
      return false;
    }
    // Both contacts lie on curves here, and only the first two of the five coordinates are drawn.
    if (dimension_ == 5 && type_ == kConstantFillet) {
      Segment(OnCurve(0, x[0]), OnCurve(1, x[1]));
      return true;
    }
    // Four coordinates place the two surface contacts, and x[4] runs along the spine.
    if (dimension_ == 5 && type_ == kVariableFillet) {
      VekPoint *const a = OnSurface(0, x), *const b = OnSurface(1, x + 2);
      Segment(a, b);
      if (VekCurve* const spine = CopySpine()) JoinTo(On(spine, x[4]), a, b);
      return true;
    }
    return false;
  }

  void DrawByType(const double* x) {
    // One surface contact uses x[0] and x[1], and two curve contacts use x[2] and x[3]. A fifth
    // coordinate exists only from dimension 5 on, so the spine is not even asked for below that.
    if (type_ == kVariableSweepCircle && dimension_ >= 4) {
      VekPoint *const a = OnSurface(0, x), *const b = OnCurve(1, x[2]), *const c = OnCurve(2, x[3]);
      Segment(a, b);
      Segment(a, c);
      VekCurve* const spine = dimension_ > 4 ? view_.getCircleSpine(tool_) : nullptr;
      if (spine) factory_->CreatePointOnCurve(spine->CreateParam(x[4]), spine);
    } else if (type_ == kDraftBothSides && dimension_ == 8) {
      VekPoint *const a = OnSurface(0, x), *const b = OnSurface(1, x + 2);
      JoinTo(OnSurface(2, x + 4), a, b);
    } else if (type_ == kDraftBothSides && dimension_ == 6) {
      VekPoint *const a = OnCurve(0, x[0]), *const b = OnCurve(1, x[1]);
      JoinTo(OnSurface(2, x + 2), a, b);
    } else if (type_ == kHoldCurveCircleFillet && dimension_ == 4) {
      VekPoint *const a = OnCurve(0, x[0]), *const b = OnCurve(1, x[1]);
      Segment(a, b);
      if (VekCurve* const spine = view_.getCircleSpine(tool_)) {
        VekPoint* const centre = On(spine, x[2]);
        // A contact that lies within the resolution of the centre gets no segment, as the line
        // would have practically no length.
        if (a && centre && a->GetMathPoint().DistanceTo(centre->GetMathPoint()) >= factory_->GetResolution(0))
          Segment(a, centre);
        if (b && centre)
          if (VekLine* const line = factory_->CreateLine(b, centre)) VekOzmDebug::PutColor(line, 15, 15, 15);
      }
    }
  }

  // The number becomes a parameter of this very curve before the point is made. The result may be
  // null, which Segment tolerates.
  VekPoint* On(VekCurve* curve, double param) {
    VekPoint* const point = factory_->CreatePointOnCurve(curve->CreateParam(param), curve);
    if (point) Show(point);
    return point;
  }

  template <class T>
  T* Carrier(int support, T* (*get)(const VekConnectSupport*)) {
    // The index runs from 0 to 2. A missing support and a support without the wanted carrier are
    // treated alike: both are reported and give null, and the rest of the point is still drawn.
    T* const carrier = supports_[support] ? get(supports_[support]) : nullptr;
    if (!carrier) VekOzmnull();
    return carrier;
  }

  VekPoint* OnCurve(int support, double param) {
    VekCurve* const curve = Carrier(support, view_.getCurve);
    return curve ? On(curve, param) : nullptr;
  }

  VekPoint* OnSurface(int support, const double* uv) {
    VekSurface* const surface = Carrier(support, view_.getSurface);
    if (!surface) return nullptr;
    VekPoint* const point = factory_->CreatePointOnSurface(surface->CreateParam(uv[0], uv[1]), surface);
    if (point) Show(point);
    return point;
  }

  // Null ends are skipped silently, so callers can pass on contacts without testing them.
  void Segment(VekPoint* a, VekPoint* b) {
    if (!a || !b) return;
    if (VekLine* const line = factory_->CreateLine(a, b)) Show(line);
  }

  void JoinTo(VekPoint* end, VekPoint* a, VekPoint* b) {
    Segment(a, end);
    Segment(b, end);
  }

  // The spine may belong to another container, so the point gets a copy of it.
  VekCurve* CopySpine() {
    VekCurve* const spine = view_.getSpine(tool_);
    if (VekReportIf(!spine)) return nullptr;
    // The spine has to be added before its image can be asked for. The image of a curve is a curve
    // again, which the cast relies on.
    VekCloneManager copier(factory_, VekCloneManagerCopy, nullptr);
    copier.Add(spine);
    return static_cast<VekCurve*>(copier.ReadImage(spine));
  }

  // Members are initialized in this order, and type_ is read through view_, so view_ has to stay
  // in front of it.
  const VekConnectView& view_;
  const VekConnectTool* tool_;
  VekGeoFactory* factory_;
  VekConnectSupport* const* supports_;
  int dimension_, type_;
};

}  // namespace

// The view is copied, so a later registration replaces the earlier one as a whole.
VekConnectView::Registration::Registration(const VekConnectView& view) { registered = view; }

// getType doubles as the mark of a registration: while it is null, callers get null instead of an
// empty table.
const VekConnectView* VekConnectView::Get() { return registered.getType ? &registered : nullptr; }

void VekGeoUtility::DumpInit(VekOzmOutput& out, const VekConnectTool* tool, VekGeoFactory* factory,
                             VekMathSetOfPointsND* inits, VekConnectSupport* support1, VekConnectSupport* support2,
                             VekConnectSupport* support3, VekConnectSupport* /*support4*/, int dimension) {
  // Missing arguments end the dump quietly, whereas a missing registration raises an error.
  if (!tool || !factory || !inits) return;
  if (!VekConnectView::Get())
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekGeoUtility::DumpInit", "VekConnectTool");
  VekConnectSupport* const supports[] = {support1, support2, support3};
  StartPointDrawing drawing(tool, factory, supports, dimension);
  for (int i = 0; i < inits->GetNumberOfPoints(); ++i) {
    const double* const x = std::as_const(*inits)[i];
    out << "Init " << i + 1 << "\t\t: ";
    // The text follows the dimension of the set itself. Drawing needs the two dimensions to agree,
    // because it picks coordinates by fixed offsets that depend on the dimension.
    for (int k = 0; k < inits->GetDimension(); ++k) out << " " << x[k] << " ";
    out << "\n";
    if (dimension == inits->GetDimension()) drawing.Draw(x);
  }
}
