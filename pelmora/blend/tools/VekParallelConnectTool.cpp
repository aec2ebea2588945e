/*
 * Describes a parallel connection by a law of its distance, a mapping from the spine to that law
 * and the side it lies on. The distance comes straight from a law or from a distance tool, held by
 * pointer or through a counted interface. GetComputer asks the distance tool first and falls back
 * on the Euclidian computer where that is allowed. The origin surface, its edge and its p-curve
 * are stored for the checks and for the record, whose order WriteInput and the loader must share.
 */
#include "pelmora/blend/VekParallelConnectTool.h"

#include <cmath>

#include "VekCompositeLaw.h"
#include "VekEdgeCurve.h"
#include "VekIOzmDistanceTool.h"
#include "VekIdOf.h"
#include "VekMathPolynomX.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSpineLaw.h"
#include "VekSurface.h"
#include "VekToolRecord.h"
#include "pelmora/blend/VekDistanceTool.h"
#include "pelmora/blend/VekParallelComputer.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

struct VekParallelConnectTool::Distance {
  Distance(VekLaw* law, VekLaw* mapping) : laws(nullptr, law, mapping) {
    // With a mapping the distance is the composition made by VekSpineLaw. Without one the law
    // counts as constant, with its value at 0; without a law there is no constant either.
    if (!laws.GetValue() || laws.GetMapping()) return;
    const double value = law->Eval(0);
    constant = std::make_unique<VekMathPolynomX>(0, &value);
  }
  const VekSpineLaw laws;
  std::unique_ptr<const VekMathFunctionX> constant;  // without a mapping
};

VekParallelConnectTool::VekParallelConnectTool(VekSoftwareConfiguration* configuration, int side, VekLaw* distance,
                                               VekLaw* mapping, unsigned char allowEuclidian, unsigned char planarBody)
    : VekConnectTool(configuration),
      distance_(std::make_unique<Distance>(distance, mapping)),
      side_(side),
      allowEuclidian_(allowEuclidian),
      planarBody_(planarBody) {}

// The law and the side are those of the distance tool, or null and 0 without one. The Euclidian
// fallback is allowed for tools made this way.
VekParallelConnectTool::VekParallelConnectTool(VekSoftwareConfiguration* configuration, VekDistanceTool* distance,
                                               VekLaw* mapping, unsigned char planarBody)
    : VekConnectTool(configuration),
      distance_(std::make_unique<Distance>(distance ? distance->GetLaw() : nullptr, mapping)),
      distanceTool_(distance),
      side_(distance ? distance->GetSide() : 0),
      allowEuclidian_(1),
      planarBody_(planarBody) {}

VekParallelConnectTool::VekParallelConnectTool(VekSoftwareConfiguration* configuration, VekIOzmDistanceTool* distance,
                                               VekLaw* mapping, unsigned char planarBody)
    : VekParallelConnectTool(configuration,
                             static_cast<VekDistanceTool*>(VekOzmItfProtectedServices::GetHandledObject(distance)),
                             mapping, planarBody) {
  // The delegated constructor has already used the object behind the interface. The reference
  // added here is given back by the destructor.
  distanceInterface_ = distance;
  if (distance) distance->AddRef();
}

VekParallelConnectTool::~VekParallelConnectTool() {
  if (distanceInterface_) distanceInterface_->Release();
}

VekParallelConnectTool* VekCreateParallelConnectTool(VekSoftwareConfiguration* configuration, VekDistanceTool* distance,
                                                     VekLaw* mapping, unsigned char planarBody) {
  return new VekParallelConnectTool(configuration, distance, mapping, planarBody);
}

VEK_CLASS_RECORD(VekParallelConnectTool, VekConnectTool)

const VekLaw* VekParallelConnectTool::GetRadius() const { return distance_->laws.GetValue(); }
const VekLaw* VekParallelConnectTool::GetMapping() const { return distance_->laws.GetMapping(); }
const VekLaw* VekParallelConnectTool::GetNonApproxLaw() const {
  return exactDistance_ ? exactDistance_->laws.GetValue() : nullptr;
}

// Takes the mapping that the approximated distance has, so both functions run over the same spine
// parameter. An earlier exact law is replaced together with its function.
void VekParallelConnectTool::SetNonApproxLaw(VekLaw* law) {
  exactDistance_ = std::make_unique<Distance>(law, distance_->laws.GetMapping());
}

// --- Distance

// An interface can report that its tool no longer exists.
VekDistanceTool* VekParallelConnectTool::GetDistanceTool() const {
  // A bare pointer can report nothing of the kind, so that tool must exist for as long as it is
  // asked for.
  if (!distanceInterface_) return distanceTool_;
  return static_cast<VekDistanceTool*>(VekOzmItfProtectedServices::GetHandledObject(distanceInterface_));
}

VekIOzmDistanceTool* VekParallelConnectTool::GetIDistanceTool() {
  // The interface is queried once and kept, so from then on GetDistanceTool goes through it as
  // well.
  if (!distanceInterface_ && distanceTool_)
    distanceInterface_ = static_cast<VekIOzmDistanceTool*>(
        VekOzmItfProtectedServices::QueryInterface(distanceTool_, IID_VekIOzmDistanceTool, VekOzmItfKeep));
  // This reference is the caller's, who must release it; the one kept here goes with the
  // destructor.
  if (distanceInterface_) distanceInterface_->AddRef();
  return distanceInterface_;
}

VekParallelComputer* VekParallelConnectTool::GetComputer(VekCurve* guide, VekCrvLimits& onGuide, int guideOrientation,
                                                         unsigned char isGuideMarked, VekSurface* surface,
                                                         VekSurLimits& onSurface, int surfaceOrientation,
                                                         unsigned char isSurfaceMarked, VekMathSetOfPointsND* inits,
                                                         unsigned char creationFlag) {
  if (VekReportIf(!guide || !surface)) return nullptr;
  if (VekDistanceTool* const distance = GetDistanceTool()) {
    // Two outcomes lead on to the fallback: a null computer and the error FailingCreation, which
    // VekDistanceTool raises by default. Any other error goes to the caller.
    try {
      VekParallelComputer* const own =
          distance->GetParallelComputer(guide, onGuide, guideOrientation, isGuideMarked, surface, onSurface,
                                        surfaceOrientation, isSurfaceMarked, this, inits, creationFlag);
      if (own) return own;
    } catch (VekGeoOpeInputError::ThrowSmartPtr& error) {
      if (error->GetId() != VekGeoOpeInputError::FailingCreation) throw;
    }
  }
  // Where Euclidian distances are not allowed there is nothing else to offer, so the caller gets
  // the error that was swallowed above.
  if (!allowEuclidian_) VekRaiseInput(VekGeoOpeInputError::FailingCreation, "VekParallelConnectTool", "GetComputer");
  return new VekParallelComputer;
}

const VekMathFunctionX* VekParallelConnectTool::GetRadiusFunction(unsigned char approximated) const {
  // The exact distance exists after SetNonApproxLaw; before that, asking for it gives null.
  const Distance* const distance = approximated ? distance_.get() : exactDistance_.get();
  if (!distance) return nullptr;
  return distance->constant ? distance->constant.get() : distance->laws.GetFunction();
}

std::vector<double> VekParallelConnectTool::FindRadiusBreaks() const {
  std::vector<double> breaks;
  const VekLaw *const law = GetRadius(), *const mapping = GetMapping();
  if (!law || !mapping) return breaks;
  double low, high, first, last;
  mapping->GetLimits(low, high), mapping->GetEndValues(first, last);
  // The first and the last constraint are the ends of the law, not breaks.
  for (int i = 1; i + 1 < law->GetNumberOfConstraints(); ++i) {
    // The share of the way between the end values of the mapping gives the solver its start:
    // limits 0 to 10, end values 0 to 2 and a constraint at 0.5 give part 0.25 and t 2.5. A
    // falling mapping works too. With equal end values part is infinite or not a number, and the
    // test below drops it.
    const double at = law->GetConstraintParam(i), part = (at - first) / (last - first);
    double t = std::lerp(low, high, part);
    if (part > 0 && part < 1 && distance_->laws.FindSpineParam(at, t) == VekMathOK) breaks.push_back(t);
  }
  return breaks;
}

std::vector<VekMathInterval> VekParallelConnectTool::FindVaryingStretches() const {
  return distance_->laws.FindVaryingStretches();
}

void VekParallelConnectTool::SetOriginCurveSupport(VekSurface* face, int orientation) {
  originFace_ = face, originOrientation_ = orientation;
}

void VekParallelConnectTool::GetOriginCurveSupport(VekSurface*& face, int& orientation) const {
  face = originFace_, orientation = originOrientation_;
}

void VekParallelConnectTool::SetOriginSurface(VekSurface* face, int orientation, VekEdgeCurve* edge, VekPCurve* curve,
                                              int curveOrientation) {
  SetOriginCurveSupport(face, orientation);
  // Index 0 is the orientation of the curve on the face; index 1, that of the curve in space, is
  // set on its own.
  originEdge_ = edge, originCurve_ = curve, curveOrientations_[0] = curveOrientation;
}

void VekParallelConnectTool::GetOriginSurface(VekSurface*& face, int& orientation, VekEdgeCurve*& edge,
                                              VekPCurve*& curve) const {
  GetOriginCurveSupport(face, orientation);
  edge = originEdge_, curve = originCurve_;
}

void VekParallelConnectTool::GetEndSurface(VekSurface** surface) const {
  if (!surface) return VekOzmnull();
  // Without an end surface the caller's pointer keeps its old value, so it must be set before the
  // call.
  if (endSurface_) *surface = endSurface_;
}

// --- Record

const VekString* VekParallelConnectTool::GetOperatorId() { return VekIdOf<"VekParallelConnectTool">(); }

// The two laws, the objects of the host, and the face of the curve with its p-curve there. Null for missing ones.
constexpr int kKnownObjects = 6;

void VekParallelConnectTool::WriteInput(VekOzmStream& stream) {
  // The loader addresses these by index, so their places are fixed. The attributes follow from
  // index 6 on.
  std::vector<VekGeometry*> objects = {distance_->laws.GetValue(),
                                       distance_->laws.GetMapping(),
                                       variableAttribute_,
                                       originFace_,
                                       originCurve_,
                                       originEdge_};
  for (VekGeometry* const attribute : attributes_) objects.push_back(attribute);
  // The count comes first, then seven numbers, then the objects: the loader must know the count
  // before it can ask for the geometry.
  stream.WriteLong(static_cast<int>(objects.size()));
  for (const int value : {side_, int(allowEuclidian_), int(planarBody_), checkTwist_, originOrientation_,
                          curveOrientations_[0], curveOrientations_[1]})
    stream.WriteLong(value);
  stream.WriteGeometryZ9(objects.data(), static_cast<int>(objects.size()));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekParallelConnectTool(VekOzmStream& stream, short, short) {
  int values[7];
  const int count = stream.ReadCount();
  for (int& value : values) stream.ReadLong(value);
  // The fixed objects are fetched by index below, so a shorter list makes no tool.
  if (count < kKnownObjects) return nullptr;
  VekToolGeometry record(stream, count);
  if (!record.IsComplete()) return nullptr;
  // The names follow the order in which WriteInput lists the numbers.
  const auto [side, allowEuclidian, planarBody, checkTwist, orientation, onFace, inSpace] = values;
  auto* const tool = record.Finish(new VekParallelConnectTool(
      nullptr, side, record.GetLaw<VekLaw>(0, 0, 1, "VekParallelConnectTool::Radius"),
      record.GetLaw<VekLaw>(1, 1, 0, "VekParallelConnectTool::Mapping"), allowEuclidian != 0, planarBody != 0));
  // From here on the tool gets what its constructor does not take.
  tool->SetCheckTwist(checkTwist);
  tool->SetCurve3DOrientation(inSpace);
  tool->SetVariableAttribute(record.Get<VekGeometry>(2));
  // The p-curve is object 4 and the edge object 5, while the setter takes the edge first.
  tool->SetOriginSurface(record.Get<VekSurface>(3), orientation, record.Get<VekEdgeCurve>(5), record.Get<VekPCurve>(4),
                         onFace);
  VekListPtrVekGeometry attributes;
  // With a count of 8, objects 6 and 7 are the attributes.
  for (int i = kKnownObjects; i < count; ++i) attributes.Append(record.Get<VekGeometry>(i));
  tool->SetAttributes(attributes);
  return tool;
}
static const VekReplayLoader loader("VekParallelConnectTool", &VekLoadVekParallelConnectTool, 2);
