// The surface on which points lie, the report of its search, and its record.

#include "pelmora/recognition/VekSetOfPointsToCanonic.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "VekCanonicShape.h"
#include "VekCartesianPoint.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekScaledInput.h"
#include "VekSphere.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

// Searches a set of points for a plane, cylinder or sphere that passes within a tolerance of them,
// or refines a cylinder or cone given beforehand. RunOperator leaves its answer in found_, and the
// type, the surface, the dumps and the record are all derived from it; an empty found_ means that
// nothing fitted. For replay, WriteInput and the loader must agree on the order of the values, and
// so must WriteOutput and Read. Summary brings a live and a recorded result into one form, so that
// both can be printed and compared by the same code.
VEK_CLASS_RECORD(VekSetOfPointsToCanonic, VekOzmOperator)

using ScaleManager = VekGeoQBRScaleManager;
using Shape = VekCanonicShape;
// Stands both for a request without a preferred form and for the answer that no form was found.
static constexpr unsigned kAny = 1;

// A tolerance of exactly 0 means the resolution of the factory. The points are copied, so the
// caller's array need not outlive the call; a null array gives an empty set whatever the count
// says.
VekSetOfPointsToCanonic::VekSetOfPointsToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekMathPoint* points, int count, double tolerance, unsigned form)
    : VekOzmOperator(factory),
      tolerance_(tolerance == 0 && factory ? factory->GetResolution() : tolerance),
      points_(points, points + (points ? count : 0)),
      form_(form),
      configuration_(configuration) {
  // Comes after the initializers, which therefore have to cope with a null factory themselves.
  if (!factory) VekOzmnull();
}

// The address of the first element is taken only if there is one; a null or empty set goes on as a
// null array with count 0.
VekSetOfPointsToCanonic::VekSetOfPointsToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekMathSetOfPoints* points, double tolerance, unsigned form)
    : VekSetOfPointsToCanonic(factory, configuration, points && points->GetSize() > 0 ? &(*points)[0] : nullptr,
                              points ? points->GetSize() : 0, tolerance, form) {
  if (!points) VekOzmnull();
}

// Read and ValidateOutput look the scale manager up by this operator, so its entry must go when
// the operator does.
VekSetOfPointsToCanonic::~VekSetOfPointsToCanonic() { ScaleManager::DeleteScaleManager(this); }

// Turns the next run from a search into a refinement of this cylinder. It also replaces the form
// given to the constructor, since the loader tells a cylinder from a cone by the recorded form
// alone.
void VekSetOfPointsToCanonic::SetInitialCylinder(const VekMathPoint& onAxis, const VekMathVector& direction,
                                                 double radius) {
  initial_ = std::make_unique<Shape>();
  initial_->kind = Shape::kCylinder;
  initial_->origin = onAxis, initial_->axis = direction, initial_->radius = radius;
  // The direction may come with any length; heights and distances along the axis need a unit
  // vector.
  initial_->axis.Normalize();
  form_ = VekCylinderType;
}

// As for the cylinder, but the origin is the apex and the size is the angle between axis and
// surface, in radians. The last of the two setters to be called wins.
void VekSetOfPointsToCanonic::SetInitialCone(const VekMathPoint& apex, const VekMathVector& direction,
                                             double halfAngle) {
  initial_ = std::make_unique<Shape>();
  initial_->kind = Shape::kCone;
  initial_->origin = apex, initial_->axis = direction, initial_->opening = halfAngle;
  initial_->axis.Normalize();
  form_ = VekConeType;
}

// `normal` is that of their plane, if there is one, with a sense that does not depend on rounding.
static bool AreInLine(const std::vector<VekMathPoint>& points, VekGeoFactory* factory, VekMathVector& normal) {
  VekMathPoint origin;
  VekMathVector directions[2];
  int kind = 0;
  VekMathSetOfPoints(points.data(), static_cast<int>(points.size()))
      .GetAffineSpace(factory ? factory->GetToleranceObject() : VekGetDefaultTolerance(), origin, directions[0],
                      directions[1], normal, kind);
  // Anything below 2 counts as no more than a line; the caller then stops before it uses the
  // normal.
  return kind < 2;
}

// Returns 1 whether or not something was found, so callers have to ask IsCanonic. Without an
// initial shape the order is plane, cylinder, sphere, and the first within the tolerance is kept.
// A cone is only refined, not searched for: asking for that form without an initial cone can yield
// a plane at most.
int VekSetOfPointsToCanonic::RunOperator() {
  // A second run that finds nothing must not show the answer of the first.
  found_.reset();
  if (points_.empty()) return 1;
  std::vector<VekShapePoint> points;
  for (const VekMathPoint& point : points_) points.push_back({point, {}});
  const auto take = [&](const Shape& shape) {
    // Written as a negated comparison so that a deviation that is not a number is refused as well.
    if (shape.kind == Shape::kNone || !(shape.deviation <= tolerance_)) return false;
    found_ = std::make_unique<Shape>(shape);
    return true;
  };
  if (initial_) {
    // The axis of a cone may have been given either way.
    for (const int sense : {1, -1}) {
      // Each try starts from the given shape, not from what the try before made of it.
      Shape shape = *initial_;
      shape.axis = shape.axis * sense;
      shape.Improve(points);
      if (take(shape) || shape.kind != Shape::kCone) break;
    }
    // A refinement that fails ends the run; no other form is tried in its place.
    return 1;
  }
  VekMathVector normal;
  if (AreInLine(points_, GetFactory(), normal)) return 1;  // every plane through that line would do
  Shape plane = Shape::Fit(Shape::kPlane, points);
  // The fit may return the normal with either sense; it is turned to that of the points' own
  // plane, so that equal input gives equal output.
  if (plane.axis * normal < 0) plane.axis = -plane.axis;
  // The requested form is not consulted here: points in one plane give a plane even if a cylinder
  // was asked for.
  if (take(plane)) return 1;
  // A few points, and the corners of a box, lie on so many surfaces of second degree that none of them means anything.
  constexpr int kTooMany = 3;
  constexpr double kExact = 0.01;  // of the tolerance: no plane comes so near to a shallow piece of a cylinder
  // With a tolerance of 0.01 the guess works to 0.0001. The count it returns is used twice: from 3
  // on the search is given up, and at 2 the cylinder gets more starting axes below.
  const int forms = VekGuessNormals(points, kExact * tolerance_);
  if (forms >= kTooMany) return 1;
  // Nearly flat points can be met by a huge cylinder or sphere; a radius beyond what the factory
  // allows is not accepted. Without a factory there is no such bound.
  const double maxRadius = GetFactory() ? GetFactory()->GetMaxRadius() : VekMathInfinite;
  const auto isFinite = [&](const Shape& shape) { return shape.radius <= maxRadius; };
  if (form_ == VekCylinderType || form_ == kAny) {
    Shape best = Shape::Fit(Shape::kCylinder, points);
    // Points on few lines, or on two circles, lie on several surfaces of second degree: start from the axes of their
    // extent, too.
    if (forms > 1 || !(best.deviation <= tolerance_) || best.kind == Shape::kNone)
      for (const VekMathVector& axis : VekFindExtentAxes(points)) {
        // Replaces the best so far only if it is strictly nearer, so among equals the earlier one
        // stays.
        const Shape other = Shape::FitCylinderAlong(axis, points);
        if (other.kind != Shape::kNone && (best.kind == Shape::kNone || other.deviation < best.deviation)) best = other;
      }
    // A fit leaves open which way the axis points; rounding would decide. It leads from the first points to the last.
    double rise = 0;
    // The weights are the indices counted from their middle. They add up to 0, so the position of
    // the origin along the axis cancels out. Five points at heights 0, 1, 2, 3, 4 have weights -2,
    // -1, 0, 1, 2 and give 10, and the axis stays; in reverse order they give -10, and it is
    // turned.
    for (size_t i = 0; i < points_.size(); ++i)
      rise += (static_cast<double>(i) - 0.5 * static_cast<double>(points_.size() - 1)) *
              (VekMathVector(best.origin, points_[i]) * best.axis);
    if (rise < 0) best.axis = -best.axis;
    // A cylinder that is too large or too far off does not end the search: if any form is allowed,
    // the sphere is still tried.
    if (isFinite(best) && take(best)) return 1;
  }
  if (form_ == VekSphereType || form_ == kAny) {
    Shape sphere = Shape::Fit(Shape::kSphere, points);
    // A fixed axis keeps the frame, and with it the limits of the surface, reproducible.
    sphere.axis = VekMathK;  // any would do
    if (isFinite(sphere)) take(sphere);
  }
  return 1;
}

unsigned VekSetOfPointsToCanonic::IsCanonic() const {
  // Indexed by the kind of the shape, so the order must follow that of the kinds in
  // VekCanonicShape, with none at the front.
  static constexpr unsigned kTypes[] = {kAny, VekPlaneType, VekSphereType, VekCylinderType, VekConeType, VekTorusType};
  return found_ ? kTypes[found_->kind] : kAny;
}

// The shortest arc that holds all angles; of several ones, that with the lowest start.
static void FindArc(std::vector<double> angles, double& low, double& high) {
  // Angles closer than this count as equal, so rounding does not decide between gaps of the same
  // width.
  constexpr double kSame = 1e-9;
  // Minus half a turn and plus half a turn are the same direction; without this, points there
  // could fall to both ends of the sorted list.
  for (double& angle : angles)
    if (angle <= kSame - VekPI) angle += Vek2PI;  // half a turn
  std::sort(angles.begin(), angles.end());
  low = angles.front(), high = angles.back();
  // The arc sought is what remains of the turn beside the widest gap between neighbours. The gap
  // from the last angle over the seam to the first is the one to beat.
  double widest = low + Vek2PI - high;
  // In degrees, -170, 170, 175 leave 15 over the seam but 340 between the first two. The arc then
  // starts at 170 and ends at -170 + 360 = 190. The end may thus lie beyond half a turn, but it
  // stays above the start.
  for (size_t i = 1; i < angles.size(); ++i)
    if (angles[i] - angles[i - 1] > widest + kSame)
      widest = angles[i] - angles[i - 1], low = angles[i], high = angles[i - 1] + Vek2PI;
}

// Makes a new surface in the factory at every call, cut to the extent of the points; whoever calls
// has to remove it if it is not to stay. Without a result or a factory it returns null and leaves
// the limits as they were.
VekSurface* VekSetOfPointsToCanonic::GetSurface(VekSurLimits& limits) const {
  if (!found_ || !GetFactory()) return nullptr;
  const Shape& shape = *found_;
  VekGeoFactory& factory = *GetFactory();
  VekSurface* made = nullptr;
  if (shape.kind == Shape::kPlane) {
    made = factory.CreatePlane(VekMathPlane(shape.origin, shape.axis));
  } else {
    VekMathVector first, second;
    // The same two directions serve for the axis system and for the angles below, so the angles
    // hold as parameters of the surface.
    VekMathFrameOf(shape.axis, first, second);
    const VekMathAxis axis(shape.origin, first, second, shape.axis);
    std::vector<double> angles;
    double low = VekMathInfinite, high = -VekMathInfinite;
    for (const VekMathPoint& point : points_) {
      const VekMathVector x(shape.origin, point);
      double distance, height;
      shape.Locate(point, distance, height);
      // Close to the axis the angle is mere noise, as at the pole of a sphere or the apex of a
      // cone; such points count only for the other direction.
      if (distance > tolerance_) angles.push_back(std::atan2(x * second, x * first));
      // Latitude on a sphere, length along the slanting line from the apex on a cone, height on a
      // cylinder. On a cone with a half angle of 60 degrees, height 1 is length 1 / cos 60 = 2.
      const double along = shape.kind == Shape::kSphere ? std::atan2(height, distance)
                           : shape.kind == Shape::kCone ? height / std::cos(shape.opening)
                                                        : height;
      low = std::min(low, along), high = std::max(high, along);
    }
    // The full turn remains for a cone, and where every point lies on the axis and there is no
    // angle to go by.
    double start = 0, end = Vek2PI;
    if (!angles.empty() && shape.kind != Shape::kCone) FindArc(angles, start, end);
    // A cone starts at its apex, with radius 0 and length 0, so low is not used for it. Its angle
    // is handed over as the complement: a half angle of 30 degrees goes in as 60.
    if (shape.kind == Shape::kCylinder)
      made = factory.CreateCylinder(axis, shape.radius, low, high, start, end);
    else if (shape.kind == Shape::kSphere)
      made = factory.CreateSphere(axis, shape.radius, start, end, low, high);
    else
      made = factory.CreateCone(axis, 0, VekPIBY2 - shape.opening, start, end, 0, high);
  }
  // The limits are read back from the surface itself rather than taken from the values passed in.
  if (made) made->GetLimits(limits);
  return made;
}

const VekString* VekSetOfPointsToCanonic::GetOperatorId() { return VekIdOf<"VekSetOfPointsToCanonic">(); }
VekGeoOpTimer* VekSetOfPointsToCanonic::GetTimer() { return VekTimerOf<"VekSetOfPointsToCanonic">(); }

void VekSetOfPointsToCanonic::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  const auto tell = [&](const double* x) { out << " X = " << x[0] << " ; Y = " << x[1] << " ; Z = " << x[2] << "\n"; };
  out << "TOLERANCE = " << tolerance_ << "\nNUMBER OF POINTS = " << static_cast<int>(points_.size()) << "\n";
  int index = 0;
  for (const VekMathPoint& point : points_) {
    out << "POINT " << ++index << " :";
    const double x[] = {point[0], point[1], point[2]};
    tell(x);
  }
  out << "FORM TO RECOGNIZE : " << form_ << "\n";
  if (!initial_) {
    out << "TRY MINIMIZE = FALSE\n";
    return;
  }
  const bool isCylinder = initial_->kind == Shape::kCylinder;
  const double centre[] = {initial_->origin[0], initial_->origin[1], initial_->origin[2]};
  const double axis[] = {initial_->axis[0], initial_->axis[1], initial_->axis[2]};
  out << "TRY MINIMIZE = TRUE\nGEOMETRY TYPE : " << (isCylinder ? "VekCylinderType\n" : "VekConeType\n") << "CENTER : ";
  tell(centre);
  out << "DIRECTION : ";
  tell(axis);
  // For a cone this line holds the cosine of the half angle: 60 degrees is printed as 0.5.
  out << "RADIUS = " << (isCylinder ? initial_->radius : std::cos(initial_->opening)) << "\n";
}

// The order here is the format of the record; a change needs the same change in the loader.
void VekSetOfPointsToCanonic::WriteInput(VekOzmStream& stream) {
  stream.WriteDouble(tolerance_);
  stream.WriteLong(static_cast<int>(points_.size()));
  stream.WritePoint(points_.data(), static_cast<int>(points_.size()));
  stream.WriteLong(static_cast<int>(form_));
  // Tells the loader whether the next three values follow at all.
  stream.WriteBoolean(initial_ != nullptr);
  if (initial_) {
    stream.WritePoint(initial_->origin);
    stream.WriteVector(initial_->axis);
    stream.WriteDouble(initial_->kind == Shape::kCylinder ? initial_->radius : initial_->opening);
  }
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The record has no other geometry, and the replay needs a factory.
  VekGeometry* place = GetFactory() ? GetFactory()->CreateCartesianPoint(VekMathPoint()) : nullptr;
  stream.WriteGeometryZ9(&place, 1);
  // The point served only the record and must not stay in the user's model.
  if (place) GetFactory()->Remove(place);
}

// Rebuilds the operator from what WriteInput wrote, scaling lengths if the replay runs at another
// scale. The scaling has to come before the construction, because the operator copies points and
// tolerance.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSetOfPointsToCanonic(VekOzmStream& stream, short, short) {
  double value = 0;
  VekMathPoint origin;
  VekMathVector axis;
  double tolerance = stream.Read<double>();
  std::vector<VekMathPoint> points(stream.ReadCount(sizeof(VekMathPoint)));
  stream.ReadPoint(points.data(), static_cast<int>(points.size()));
  const int form = stream.Read<int>();
  const bool hasInitial = stream.Read<bool>();
  if (hasInitial) {
    stream.ReadPoint(origin);
    stream.ReadVector(axis);
    stream.ReadDouble(value);
  }
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "", "VekSetOfPointsToCanonic");
  // The geometry supplies the factory, so without it no operator is made.
  if (!input.geometry) return nullptr;
  const bool isCylinder = static_cast<unsigned>(form) == VekCylinderType;
  if (const ScaleManager* const scale = input.scale.get()) {
    scale->ScaleDouble(tolerance);
    for (VekMathPoint& point : points) scale->ScalePoint(point);
    scale->ScalePoint(origin);
    if (isCylinder) scale->ScaleDouble(value);  // else an angle
  }
  auto op = std::make_unique<VekSetOfPointsToCanonic>(input.factory, configuration, points.data(),
                                                      static_cast<int>(points.size()), tolerance,
                                                      static_cast<unsigned>(form));
  // The setter is chosen by the form, which the setters themselves had stored before the record
  // was written.
  if (hasInitial) {
    if (isCylinder)
      op->SetInitialCylinder(origin, axis, value);
    else
      op->SetInitialCone(origin, axis, value);
  }
  return input.HandOver(std::move(op));
}
// Registers the loader at start-up under the same name that GetOperatorId gives.
static const VekReplayLoader loader("VekSetOfPointsToCanonic", &VekLoadVekSetOfPointsToCanonic, 1);

// What a record holds of a result. Without a result the form is kAny and the rest stays zero or
// empty.
struct VekSetOfPointsToCanonic::Summary {
  unsigned form = kAny;
  double numbers[9] = {};  // origin, axis, radius, opening, deviation
  std::string surface;     // its type and tag
  double limits[4] = {};   // low u and v, high u and v
  // Origin, radius and deviation are lengths; the axis (3 to 5) and the opening (7) are not.
  // Scaling and comparison both depend on this split.
  static bool IsLength(int number) { return number < 3 || number == 6 || number == 8; }
};

VekSetOfPointsToCanonic::Summary VekSetOfPointsToCanonic::Summarise() const {
  Summary result;
  result.form = IsCanonic();
  if (!found_) return result;
  for (int i = 0; i < 3; ++i) result.numbers[i] = found_->origin[i], result.numbers[3 + i] = found_->axis[i];
  result.numbers[6] = found_->radius, result.numbers[7] = found_->opening, result.numbers[8] = found_->deviation;
  VekSurLimits limits;
  // A surface is made just to learn its type, tag and limits, and removed again; the name is
  // copied out before that.
  if (VekSurface* const made = GetSurface(limits)) {
    result.surface = std::string(made->IsA()) + "_" + std::to_string(made->GetPersistentTag());
    limits.GetExtremities(result.limits[0], result.limits[1], result.limits[2], result.limits[3]);
    GetFactory()->Remove(made);
  }
  return result;
}

void VekSetOfPointsToCanonic::WriteOutput(VekOzmStream& stream) {
  const Summary result = Summarise();
  stream.WriteLong(static_cast<int>(result.form));
  stream.WriteDouble(result.numbers, 9);
  stream.WriteString(result.surface.c_str());
  stream.WriteDouble(result.limits, 4);
}

VekSetOfPointsToCanonic::Summary VekSetOfPointsToCanonic::Read(VekOzmStream& stream) const {
  Summary result;
  int form = stream.Read<int>();
  result.form = static_cast<unsigned>(form);
  stream.ReadDouble(result.numbers, 9);
  result.surface = stream.ReadText();
  stream.ReadDouble(result.limits, 4);
  if (const ScaleManager* const scale = ScaleManager::GetScaleManager(this)) {
    // The second argument keeps axis and opening from being scaled like lengths.
    for (int i = 0; i < 9; ++i) scale->ScaleDouble(result.numbers[i], Summary::IsLength(i));
    scale->ScaleDoubleArray(result.limits, 4);
  }
  return result;
}

void VekSetOfPointsToCanonic::Tell(VekOzmOutput& out, const Summary& result) {
  if (result.form == kAny) {
    out << "NO RESULT SURFACE\n";
  } else {
    out << "RESULT SURFACE : " << result.surface << "\nSURFACE LIMITS : UMin = " << result.limits[0]
        << " ; VMin = " << result.limits[1] << " ; UMax = " << result.limits[2] << " ; VMax = " << result.limits[3]
        << "\n";
  }
  out << "FORM RECOGNIZED : " << result.form << "\n";
}

void VekSetOfPointsToCanonic::DumpOutput(VekOzmOutput& out) { Tell(out, Summarise()); }
void VekSetOfPointsToCanonic::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) { Tell(out, Read(stream)); }

VekOzmOperator::VekCheckDiagnostic VekSetOfPointsToCanonic::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

// Returns nonzero if the recorded and the present result agree. Only the form and the nine numbers
// decide; the name and the limits of the surface are not compared.
uchar VekSetOfPointsToCanonic::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const Summary recorded = Read(stream), present = Summarise();
  if (recorded.form == kAny && present.form == kAny) out << "NO RESULT SURFACE. Reference Matching --> OK !!!\n";
  bool agrees = recorded.form == present.form;
  const double unit = GetModelTolerance().Scale();
  // Lengths may differ by the tolerance. Axis and opening have no unit, so the tolerance is
  // divided by the scale of the model: 0.01 at a scale of 1000 leaves 0.00001.
  for (int i = 0; i < 9; ++i)
    agrees &= std::fabs(recorded.numbers[i] - present.numbers[i]) <= tolerance_ / (Summary::IsLength(i) ? 1 : unit);
  return agrees;
}

VekSetOfPointsToCanonic* VekCreateSetOfPointsToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekMathPoint* points, int count, double tolerance,
                                                       unsigned form, VekSkillValue skill) {
  if (VekReportMissingItems(count, points)) return nullptr;
  return VekFinishOperator(new VekSetOfPointsToCanonic(factory, configuration, points, count, tolerance, form), skill);
}

VekSetOfPointsToCanonic* CreateSetOfPointsToCanonic(VekGeoFactory* factory, const VekMathPoint* points, int count,
                                                    double tolerance, unsigned form, VekSkillValue skill) {
  return VekCreateSetOfPointsToCanonic(factory, nullptr, points, count, tolerance, form, skill);
}

// Unlike the variant for an array, this one does not return null for missing points; the
// constructor reports them.
VekSetOfPointsToCanonic* VekCreateSetOfPointsToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekMathSetOfPoints* points, double tolerance,
                                                       unsigned form, VekSkillValue skill) {
  return VekFinishOperator(new VekSetOfPointsToCanonic(factory, configuration, points, tolerance, form), skill);
}

VekSetOfPointsToCanonic* CreateSetOfPointsToCanonic(VekGeoFactory* factory, const VekMathSetOfPoints* points,
                                                    double tolerance, unsigned form, VekSkillValue skill) {
  return VekCreateSetOfPointsToCanonic(factory, nullptr, points, tolerance, form, skill);
}
