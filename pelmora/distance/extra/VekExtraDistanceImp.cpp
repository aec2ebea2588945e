/*
 * Holds what computing and recognizing an extremal distance between two elements have in common,
 * from the pair itself to the record of its input. The constructor settles the kind of the pair
 * once, and RunOperator uses it to pick the Run method whose result becomes the diagnostic.
 * WriteInput and the loader at the end mirror each other field by field, with the part of the
 * subclass after the common one. The loader restores the geometry first, because the limits are
 * read against the scaled surfaces and curves, and then builds the operator for the recorded mode.
 */
#include "pelmora/distance/VekExtraDistanceImp.h"

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLockCurve.h"
#include "VekLockSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPoint.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekUnicodeString.h"
#include "pelmora/distance/VekExtraDistanceComputation.h"
#include "pelmora/distance/VekExtraDistanceRecognition.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The limits are copied, so the caller's object is not needed afterwards. Null leaves surLimits
// empty, which stands for the surface's own limits.
VekExtraDistanceElement::VekExtraDistanceElement(VekSurface* given, const VekSurLimits* limits)
    : kind(kSurface), surface(given) {
  if (limits) surLimits = *limits;
}
VekExtraDistanceElement::VekExtraDistanceElement(VekCurve* given, const VekCrvLimits* limits)
    : kind(kCurve), curve(given) {
  if (limits) crvLimits = *limits;
}
VekExtraDistanceElement::VekExtraDistanceElement(const VekMathPoint& given) : kind(kPoint), point(given) {}

// Null for a point. Dump takes that as the sign to skip the element, and WriteInput passes it on
// in the geometry array.
VekGeometry* VekExtraDistanceElement::GetGeometry() const {
  return surface ? static_cast<VekGeometry*>(surface) : curve;
}

VekSurLimits VekExtraDistanceElement::GetSurLimits() const {
  VekSurLimits limits;
  surface->GetLimits(limits);
  // The surface's own limits are fetched in either case, as value_or needs its fallback
  // beforehand. The element must therefore be a surface, even when limits were given.
  return surLimits.value_or(limits);
}

VekCrvLimits VekExtraDistanceElement::GetCrvLimits() const { return crvLimits ? *crvLimits : curve->GetLimits(); }

static VekExtraDistanceConfiguration GetKind(const VekExtraDistanceElement& first,
                                             const VekExtraDistanceElement& second) {
  // The pair has to come sorted, a surface before a curve before a point. The second element
  // decides first, and the first one is then only told apart as a curve or not.
  const bool isCurve = first.kind == VekExtraDistanceElement::kCurve;
  switch (second.kind) {
    case VekExtraDistanceElement::kSurface:
      return SurfaceSurface;
    case VekExtraDistanceElement::kCurve:
      return isCurve ? CurveCurve : SurfaceCurve;
    default:
      return isCurve ? CurvePoint : SurfacePoint;
  }
}

// Without a factory the default tolerance applies. The kind is derived from the elements and not
// passed in, so it agrees with what they hold.
VekExtraDistanceImp::VekExtraDistanceImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int mode,
                                         const VekExtraDistanceElement& first, const VekExtraDistanceElement& second)
    : VekGeoOperator(factory),
      configuration_(configuration),
      tolerance_(factory ? factory->GetToleranceObject() : VekGetDefaultTolerance()),
      mode_(mode),
      elements_{first, second},
      locked_{first.GetGeometry(), second.GetGeometry()},
      kind_(GetKind(first, second)) {}

VekExtraDistanceImp::~VekExtraDistanceImp() = default;

// Returns 1 whatever the Run method reports. The outcome is in diag_, so callers have to look
// there.
int VekExtraDistanceImp::RunOperator() {
  switch (kind_) {
    case SurfaceSurface:
      diag_ = RunSurSur();
      break;
    case SurfaceCurve:
      diag_ = RunSurCrv();
      break;
    case SurfacePoint:
      diag_ = RunSurPt();
      break;
    case CurveCurve:
      diag_ = RunCrvCrv();
      break;
    case CurvePoint:
      diag_ = RunCrvPt();
      break;
  }
  return 1;
}

// These fallbacks leave the arguments untouched. The recognition replaces the first and the
// computation the other five, so a call that does not suit the mode fills in nothing. A 0 from the
// first is also what the recognition returns for a distance that is not constant.
uchar VekExtraDistanceImp::Get(VekLocalDistanceType&, VekLocalDistanceType&, uchar&) { return 0; }
void VekExtraDistanceImp::Get(VekLocalDistanceType&, VekRawColldouble&, VekListPtrVekCrvParam&) {}
void VekExtraDistanceImp::Get(VekLocalDistanceType&, VekLocalDistanceType&, VekRawColldouble&, VekListPtrVekCrvParam&,
                              VekListPtrVekCrvParam&) {}
void VekExtraDistanceImp::Get(VekLocalDistanceType&, VekRawColldouble&, VekListPtrVekSurParam&) {}
void VekExtraDistanceImp::Get(VekLocalDistanceType&, VekLocalDistanceType&, VekRawColldouble&, VekListPtrVekSurParam&,
                              VekListPtrVekCrvParam&) {}
void VekExtraDistanceImp::Get(VekLocalDistanceType&, VekLocalDistanceType&, VekRawColldouble&, VekListPtrVekSurParam&,
                              VekListPtrVekSurParam&) {}

// --- Record, replay and dumps

const VekString* VekExtraDistanceImp::GetOperatorId() { return VekIdOf<"VekExtraDistanceImp">(); }
VekGeoOpTimer* VekExtraDistanceImp::GetTimer() { return VekTimerOf<"VekExtraDistanceImp">(); }

void VekExtraDistanceImp::Dump(VekOzmOutput& out) {
  static const char* const kinds[] = {"Surface-Surface", "Surface-Curve", "Surface-Point", "Curve-Curve",
                                      "Curve-Point"};
  VekOzmOperator::Dump(out);
  // kind_ counts from 1, so Surface-Point with kind_ 3 takes entry 2 of the table, whose order
  // must follow the enum.
  out << "\nVekExtraDistance : " << (mode_ == ComputationMode ? "computation " : "recognition ")
      << "\nGeometric Input : " << kinds[kind_ - 1] << " configuration  \n";
  for (int i = 0; i < 2; ++i) {
    const VekExtraDistanceElement& element = elements_[i];
    VekGeometry* const geometry = element.GetGeometry();
    if (!geometry) continue;
    out << (element.surface ? "  Surface " : "  Curve ") << i << " = " << geometry->IsA() << "_"
        << geometry->GetPersistentTag() << "\n";
    if (element.surLimits) {
      double bounds[4];
      element.surLimits->GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
      out << "  Surface Limits : [" << bounds[0] << "; " << bounds[1] << "] x [" << bounds[2] << "; " << bounds[3]
          << "]\n";
    } else if (element.crvLimits) {
      out << "  Curve Limits : [" << element.crvLimits->GetLowParam() << "; " << element.crvLimits->GetHighParam()
          << "]\n";
    } else {
      out << (element.surface ? "  Surface Limits : not provided\n" : "  Curve Limits : not provided\n");
    }
  }
  // The subclass adds its own part here, the requested types or the extremum to recognize.
  DumpInputDetails(out);
}

void VekExtraDistanceImp::WriteInput(VekOzmStream& stream) {
  // The order of these writes is the record format. A field added or moved here needs the same
  // change in the loader.
  stream.WriteShort(1, "iVersion");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(mode_);
  stream.WriteLong(kind_);
  stream.WriteDouble(tolerance_.Resolution());
  VekGeometry* geometry[2] = {elements_[0].GetGeometry(), elements_[1].GetGeometry()};
  stream.WriteGeometryZ9(geometry, 2, "InputGeometry");
  // The point's slot in the geometry array is null, so its coordinates follow separately. They
  // come before the limits, and the loader reads them there.
  if (elements_[1].kind == VekExtraDistanceElement::kPoint) stream.WritePoint(elements_[1].point);
  for (const VekExtraDistanceElement& element : elements_) {
    if (element.kind == VekExtraDistanceElement::kPoint) continue;
    // The flag tells the loader whether limits follow. At most one of the two optionals is set,
    // since an element is a surface or a curve.
    stream.WriteBoolean(element.surLimits || element.crvLimits);
    if (element.surLimits) stream.WriteSurLimits(*element.surLimits, element.surface);
    if (element.crvLimits) stream.WriteCrvLimits(*element.crvLimits, element.curve);
  }
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtraDistanceImp(VekOzmStream& stream, short, short) {
  stream.Read<short>();  // the version, which nothing depends on
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const int mode = stream.Read<int>();
  const int kind = stream.Read<int>();
  // Read just to move the stream on. The new operator takes its tolerance from the factory.
  stream.Read<double>();  // the resolution
  VekGeometry* geometry[2] = {nullptr, nullptr};
  stream.ReadGeometryZ9(geometry, 2, "InputGeometry");
  // The first element is a surface or a curve, never a point, so the factory can be taken from it.
  // Without it nothing can be rebuilt.
  if (VekReportIf(!geometry[0] || !geometry[0]->GetFactory())) return nullptr;
  VekGeoFactory* factory = geometry[0]->GetFactory();
  auto* scale = new ScaleManager(factory);
  ScaleManager::ApplyScaleAndCheck(scale, VekUnicodeString("VekExtraDistanceImp"));
  // The manager to use from here on is the returned one, hence the assignment.
  scale = ScaleManager::KeepForReplay(scale, factory);

  const bool hasPoint = kind == SurfacePoint || kind == CurvePoint;
  VekMathPoint point;
  if (hasPoint) ScaleManager::ReadPoint(scale, stream, point);
  std::optional<VekExtraDistanceElement> elements[2];
  for (int i = 0; i < (hasPoint ? 1 : 2); ++i) {
    // A slot stays empty when the scaled object is missing or is neither a surface nor a curve.
    // The check after the loop then keeps an operator from being built on half a pair.
    VekGeometry* const scaled = ScaleManager::GetScaledObject(scale, geometry[i]);
    const bool hasLimits = stream.Read<bool>();
    if (scaled && scaled->IsATypeOf(VekSurface::kType)) {
      auto* const surface = static_cast<VekSurface*>(scaled);
      VekSurLimits limits;
      if (hasLimits) ScaleManager::ReadSurLimits(scale, stream, surface, limits);
      elements[i].emplace(surface, hasLimits ? &limits : nullptr);
    } else if (scaled && scaled->IsATypeOf(VekCurve::kType)) {
      auto* const curve = static_cast<VekCurve*>(scaled);
      VekCrvLimits limits;
      if (hasLimits) ScaleManager::ReadCrvLimits(scale, stream, curve, limits);
      elements[i].emplace(curve, hasLimits ? &limits : nullptr);
    }
  }
  if (hasPoint) elements[1].emplace(point);
  VekOzmOperator* op = nullptr;
  if (elements[0] && elements[1]) {
    if (mode == 1) {
      int types[2];
      stream.ReadLong(types[0]), stream.ReadLong(types[1]);
      // The recorded numbers are checked before the cast, so that no value outside the enum gets
      // into an operator, where it would index the tables of names.
      const auto isKnown = [](int type) { return type >= LocalDistanceMin && type <= LocalDistanceNone; };
      if (isKnown(types[0]) && isKnown(types[1]))
        op = new VekExtraDistanceComputation(factory, configuration, *elements[0], *elements[1],
                                             static_cast<VekLocalDistanceType>(types[0]),
                                             static_cast<VekLocalDistanceType>(types[1]));
    } else {
      VekMathPoint points[2];
      // The order is that of the recognition's WriteInput, the distance and then the two points.
      const double distance = ScaleManager::ReadDouble(scale, stream, 1);
      for (VekMathPoint& one : points) ScaleManager::ReadPoint(scale, stream, one, "InputRecognition");
      op = new VekExtraDistanceRecognition(factory, configuration, *elements[0], *elements[1], distance, points[0],
                                           points[1]);
    }
  }
  // Until SetScaleManager hands the manager to an operator it belongs to this function, so it is
  // deleted when there is none.
  if (!op) {
    delete scale;
    VekOzmnull();
    return nullptr;
  }
  ScaleManager::SetScaleManager(op, scale);
  return op;
}
// Both names lead to the same loader. The first is the one that GetOperatorId gives.
static const VekReplayLoader loaders[] = {{"VekExtraDistanceImp", &VekLoadVekExtraDistanceImp, 1},
                                          {"VekExtraDistance", &VekLoadVekExtraDistanceImp}};
