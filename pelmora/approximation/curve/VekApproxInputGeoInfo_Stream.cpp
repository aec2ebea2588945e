// The record of an approximation's input.

#include "VekApproxInputGeoInfo.h"
#include "VekCartesianPoint.h"
#include "VekCreateScaledFunction.h"
#include "VekGeoFactory.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionX.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekToleranceOf.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"

namespace {

// These numbers are written into the record, so their order must not change; a new kind belongs at
// the end.
enum Kind { kCurve, kCurveInSpace, kFunctions, kFunctionsOnSupport, kElement };

}  // namespace

bool VekApproxInputGeoInfo::IsStreamable(int version) const {
  // Comes first because the loop below calls the functions without a check for null.
  if (!IsComplete()) return false;
  // Write streams the element itself, not the coordinates made from it, so these are not asked.
  if (element_) return true;
  for (const VekMathFunctionX* function : functions_)
    if (!function->IsStreamable(version)) return false;
  return true;
}

// The order is the kind, a pack with exactly one geometry, the ends of the domain, then the
// element or the functions. Read relies on it.
void VekApproxInputGeoInfo::Write(VekOzmStream& stream, VekGeoFactory* factory,
                                  VekSoftwareConfiguration* configuration) const {
  // The element is tested before the support, since an element lies on a support too and would
  // otherwise be recorded as plain functions.
  const Kind kind = curve_     ? (support_ ? kCurve : kCurveInSpace)
                    : element_ ? kElement
                    : support_ ? kFunctionsOnSupport
                               : kFunctions;
  stream.WriteLong(kind);
  VekGeometryPack pack(configuration, factory);
  // Declared outside the branches so that the point still exists when the pack is streamed.
  VekTemporary<VekCartesianPoint> place;  // only shows to which model functions belong
  if (curve_)
    pack.AddCurve(curve_, limits_);
  else if (support_)
    pack.AddSurface(support_);
  else
    place.reset(factory->CreateCartesianPoint(VekMathPoint())), pack.AddPoint(place.get());
  pack.Stream(stream);
  // The limits of a curve went into the pack with it, so nothing more is needed.
  if (curve_) return;
  stream.WriteDouble(domain_.GetMin());
  stream.WriteDouble(domain_.GetMax());
  if (element_) return VekCivilCurveEvaluatorImp::Stream(element_, stream);
  for (const VekMathFunctionX* function : functions_) function->Stream(stream);
}

// Mirrors Write. The caller's replay takes over the factory and the scale.
std::unique_ptr<VekApproxInputGeoInfo> VekApproxInputGeoInfo::Read(VekOzmStream& stream,
                                                                   VekSoftwareConfiguration* configuration,
                                                                   VekReplayedInput& replay) {
  const int kind = stream.Read<int>();
  VekPackedInput packed(stream, configuration);
  VekGeometryPack& pack = packed.pack;
  // Write puts one geometry into the pack for every kind, so another number means that the record
  // does not fit.
  if (!packed.factory || pack.GetNumberOfGeometry() != 1) return nullptr;
  replay = std::move(packed);
  if (kind == kCurve || kind == kCurveInSpace) {
    if (pack.GetNumberOfCurves() != 1) return nullptr;
    VekCrvLimits limits;
    const VekCurve* curve = pack.GetCurve(limits);
    return std::make_unique<VekApproxInputGeoInfo>(curve, limits, kind == kCurveInSpace);
  }
  // For functions in space the one geometry is the point, and the support stays null.
  VekSurface* support = (kind == kFunctionsOnSupport || kind == kElement) && pack.GetNumberOfSurfaces() == 1
                            ? pack.GetSurface()
                            : nullptr;
  const double low = VekGeoQBRScaleManager::ReadDouble(replay.scale.get(), stream, 1);
  const double high = VekGeoQBRScaleManager::ReadDouble(replay.scale.get(), stream, 1);
  if (kind == kElement) {
    std::unique_ptr<const VekCivilCurveEvaluatorImp> element(
        VekCivilCurveEvaluatorImp::UnStream(stream, configuration, VekToleranceOf(replay.factory), replay.scale.get()));
    // The input is built on the bare pointer and takes ownership just after. The element keeps its
    // address, so element_ remains valid.
    auto input = std::make_unique<VekApproxInputGeoInfo>(element.get(), VekMathInterval(low, high), support);
    input->ownedElement_ = std::move(element);
    return input;
  }
  std::vector<std::unique_ptr<VekMathFunctionX>> owned;
  std::vector<const VekMathFunctionX*> functions;
  // Two functions, u and v, on a support, else three coordinates.
  for (int i = 0; i < (support ? 2 : 3); ++i) {
    VekMathFunctionX* function = nullptr;
    VekMathFunctionGeneral::UnStream(stream, function, VekToleranceOf(replay.factory));
    // What was read so far is freed with owned.
    if (!function) return nullptr;
    owned.emplace_back(function);
    if (replay.GetRatio() != 1) {  // its variable and values are lengths
      function = VekCreateScaledFunction(replay.GetRatio(), function, VekMathAttrScaleOption(0, 0),
                                         VekMathAttrScaleOption(1, 1));
      // The function as read stays in owned next to the scaled one made from it, so both live as
      // long as the input; only the scaled one is used as a coordinate.
      owned.emplace_back(function);
    }
    functions.push_back(function);
  }
  auto input = std::make_unique<VekApproxInputGeoInfo>(std::move(functions), VekMathInterval(low, high), support);
  // Moving the vector leaves the functions where they are, so the pointers already handed to the
  // constructor stay valid.
  input->owned_ = std::move(owned);
  return input;
}

// An element is reported in the same words as functions, with its support if it has one.
void VekApproxInputGeoInfo::Dump(VekOzmOutput& out) const {
  if (curve_)
    out << (support_ ? "Input: PCurve  \nPCURVE : " : "Input: Curve  \nCURVE : ") << VekGeoOpDebug::StringForID(curve_)
        << "\n";
  if (!curve_)
    out << (support_ ? "Input: Mathematical Function and Support \n" : "Input: Mathematical Function of a 3D curve\n");
  if (support_) out << "Support : " << VekGeoOpDebug::StringForID(support_) << "\n";
  out << "OutputDimension: " << GetOutputDimension() << "\n";
}
