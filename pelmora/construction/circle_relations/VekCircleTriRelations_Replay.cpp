// The dumps of circles by three relations, and their record.

#include <cmath>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/construction/VekCircleTriRelations.h"
#include "pelmora/construction/VekRelationCircleByPoint.h"
#include "pelmora/construction/VekRelationCircleByTangent.h"
#include "pelmora/construction/VekRelationCircleRadius.h"
#include "pelmora/construction/VekRelationCircleTangentCurve.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The kinds of relations in a record.
enum RecordedKind { kPoint, kTangent, kRadius, kCurve };

const VekString* VekCircleTriRelations::GetOperatorId() { return VekIdOf<"VekCircleTriRelations">(); }

// Relations that the caller keeps can't be written.
VekExtOzmReplay* VekCircleTriRelations::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // A slot without a relation would match no kind in WriteInput and write nothing, though the
  // count written before it includes the slot.
  for (int i = 0; i < numberOfRelations_; ++i)
    if (!slots_[i].relation) return nullptr;
  return surface_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, 2) : nullptr;
}

// Everything is written in the order in which VekLoadVekCircleTriRelations reads it: geometry,
// configuration, limits, the two ends of the radius range, the count, then the relations. A change
// to one needs the same change in the other.
void VekCircleTriRelations::WriteInput(VekOzmStream& stream) {
  // The curves in their slots, then the surface.
  VekGeometry* geometry[4] = {nullptr, nullptr, nullptr, const_cast<VekSurface*>(surface_.Get())};
  // A curve stays at the index of its slot, with null for slots of other kinds, because the loader
  // looks it up by that index.
  for (int i = 0; i < numberOfRelations_; ++i)
    if (const auto* byCurve = dynamic_cast<const VekRelationCircleTangentCurve*>(slots_[i].relation.get()))
      geometry[i] = const_cast<VekPCurve*>(byCurve->GetPCurve());
  stream.WriteGeometryZ9(geometry, 4, "InputGeometry");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteSurLimits(limits_, surface_);
  stream.WriteDouble(radiusRange_.GetMin());
  stream.WriteDouble(radiusRange_.GetMax());
  // This counts slots, not entries: a point with its direction fills two slots but makes one
  // entry. A direction and a radius give the count 3 and two entries, kTangent and kRadius.
  stream.WriteLong(numberOfRelations_);
  for (int i = 0; i < numberOfRelations_; ++i) {
    const VekRelationCircle* const relation = slots_[i].relation.get();
    if (const auto* byCurve = dynamic_cast<const VekRelationCircleTangentCurve*>(relation)) {
      // The number of the kind goes into the record, so reordering RecordedKind would make
      // existing records read differently.
      stream.WriteLong(kCurve);
      stream.WriteCrvLimits(byCurve->GetLimits(), byCurve->GetPCurve());
      // A side counts only with a constraint.
      stream.WriteLong(slots_[i].constraint ? slots_[i].side : 0);
    } else if (const auto* byRadius = dynamic_cast<const VekRelationCircleRadius*>(relation)) {
      stream.WriteLong(kRadius);
      stream.WriteDouble(byRadius->GetRadius());
    } else if (const auto* byPoint = dynamic_cast<const VekRelationCircleByPoint*>(relation)) {
      const VekMathPoint2D& point = byPoint->GetPassingPoint();
      // A point followed by a direction becomes one kTangent entry. The test i < 2 keeps i + 1
      // within the three slots.
      const auto* byTangent =
          i < 2 ? dynamic_cast<const VekRelationCircleByTangent*>(slots_[i + 1].relation.get()) : nullptr;
      stream.WriteLong(byTangent ? kTangent : kPoint);
      // The pair is turned into a parameter of the surface, the form that ReadSurParam takes back
      // together with the scale.
      stream.WriteSurParam(surface_->CreateParam(point[0], point[1]), surface_);
      if (!byTangent) continue;
      VekMathPoint2D place;
      VekMathVector2D tangent;
      byTangent->GetPointAndTangent(place, tangent);
      stream.WriteVector2D(tangent);
      // The side belongs to the direction's slot, and the increment moves past that slot so that
      // the loop doesn't meet it again.
      stream.WriteLong(slots_[++i].side);
    }
  }
}

// Rebuilds the operator with one Add call for each entry. The result is null when the surface or
// the operator is missing, or when a kCurve entry has no curve at its index.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCircleTriRelations(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "InputGeometry", "VekCircleTriRelations", 4, 3);
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  const auto* const surface = VekReadAs<VekSurface>(input.geometry);
  ScaleManager* const scale = input.scale.get();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const VekSurLimits limits = ScaleManager::ReadSurLimits(scale, stream, surface);
  // The two ends are read in separate statements because C++ leaves the order of evaluating
  // arguments open, and the stream gives the low end first.
  const double low = ScaleManager::ReadDouble(scale, stream, 1);
  const double high = ScaleManager::ReadDouble(scale, stream, 1);
  // The unique_ptr frees the operator on the early returns below.
  std::unique_ptr<VekCircleTriRelations> op(
      VekCreateCircleTriRelations(input.factory, configuration, surface, limits, VekMathInterval(low, high)));
  if (!op) return nullptr;
  const int slots = stream.Read<int>();
  // The count also bounds the index into input.all, where index 3 is the surface and not a curve.
  if (slots < 0 || slots > 3) stream.Fail("up to three relations", "another number");
  for (int i = 0; i < slots; ++i) {
    int side = 0;
    const int kind = stream.Read<int>();
    if (kind == kCurve) {
      VekGeometry* const curve = input.all[static_cast<size_t>(i)];
      if (VekReportIf(!curve || !curve->IsATypeOf(VekPCurve::kType))) return nullptr;
      const VekCrvLimits onCurve = ScaleManager::ReadCrvLimits(scale, stream, static_cast<VekPCurve*>(curve));
      stream.ReadLong(side);
      op->AddRelationTangentCurve(static_cast<VekPCurve*>(curve), onCurve, side);
    } else if (kind == kRadius) {
      op->AddRelationRadius(ScaleManager::ReadDouble(scale, stream, 1));
    } else {
      // Both kinds with a place begin with it, so it is read before they part; a kPoint entry ends
      // here.
      const VekSurParam at = ScaleManager::ReadSurParam(scale, stream, surface);
      const VekMathPoint2D point(at.GetParamU(), at.GetParamV());
      if (kind == kPoint) {
        op->AddRelationByPoint(point);
        continue;
      }
      VekMathVector2D tangent;
      ScaleManager::ReadVector2D(scale, stream, tangent);
      stream.ReadLong(side);
      op->AddRelationByTangent(point, tangent, side);
      // One entry has filled two slots: kTangent at i = 0 lets the loop go on at i = 2, which
      // keeps i in step with the curves in input.all.
      ++i;
    }
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekCircleTriRelations", &VekLoadVekCircleTriRelations);

// ReadSolutions is the counterpart and must follow the same order. Parameters on curves and sides
// aren't written, so a recorded solution has neither.
void VekCircleTriRelations::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfSolutions());
  for (const Solution& solution : solutions_) {
    stream.WriteLong(solution.IsCenterRadius() ? 0 : 1);
    if (solution.IsCenterRadius()) {
      double angles[3];
      const bool hasAngles = solution.GetCircleParams(angles);
      stream.WriteDouble(solution.GetRadius());
      stream.WriteSurParam(*solution.GetCenter(), surface_);
      // The flag goes before the angles, as the reader can't otherwise know whether three more
      // numbers follow.
      stream.WriteLong(hasAngles);
      if (hasAngles) stream.WriteDouble(angles, 3);
    } else {
      VekSurParam points[3];
      solution.GetThreePoints(points[0], points[1], points[2]);
      for (const VekSurParam& point : points) stream.WriteSurParam(point, surface_);
    }
  }
}

// Appends to the list without emptying it; both callers pass a new vector. Lengths and places are
// read with the scale of this operator.
void VekCircleTriRelations::ReadSolutions(VekOzmStream& stream, std::vector<Solution>& solutions) const {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  for (int n = stream.ReadCount(); n > 0; --n) {
    const int form = stream.Read<int>();
    VekSurParam points[3];
    if (form == 0) {
      double radius = 0, angles[3];
      ScaleManager::ReadDouble(scale, stream, 1, radius);
      ScaleManager::ReadSurParam(scale, stream, surface_, points[0]);
      const int hasAngles = stream.Read<int>();
      // Without the flag, angles stays uninitialised and null is passed below in its place. The
      // solution copies the three values, so the array may end with this pass of the loop.
      if (hasAngles) stream.ReadDouble(angles, 3);
      solutions.emplace_back(points[0], radius, nullptr, nullptr, hasAngles ? angles : nullptr);
    } else {
      for (VekSurParam& point : points) ScaleManager::ReadSurParam(scale, stream, surface_, point);
      solutions.emplace_back(points[0], points[1], points[2], nullptr, nullptr);
    }
  }
}

// Returns 1 for a match and 0 at the first difference. Solutions are compared index by index, so
// the same circles found in another order don't match.
uchar VekCircleTriRelations::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  std::vector<Solution> recorded;
  ReadSolutions(stream, recorded);
  if (recorded.size() != solutions_.size()) {
    out << "different number of solutions found \n";
    return 0;
  }
  const VekTolerance& tolerance = GetModelTolerance();
  for (size_t i = 0; i < recorded.size(); ++i) {
    const Solution &own = solutions_[i], &other = recorded[i];
    double a[3], b[3];
    const bool hasAngles = own.GetCircleParams(a);
    if (own.IsCenterRadius() != other.IsCenterRadius() || hasAngles != other.GetCircleParams(b)) return 0;
    if (own.IsCenterRadius()) {
      if (std::fabs(own.GetRadius() - other.GetRadius()) > tolerance.Resolution() ||
          own.GetCenter()->DistanceTo(*other.GetCenter()) > tolerance.Resolution())
        return 0;
      // Angles are compared modulo a full turn and as a length of arc. For 3.14 and -3.14 the
      // difference 6.28 leaves a remainder of about -0.0032, which at radius 10 is about 0.032
      // along the circle.
      for (int k = 0; hasAngles && k < 3; ++k)
        if (std::fabs(std::remainder(a[k] - b[k], Vek2PI)) * own.GetRadius() > tolerance.Resolution()) return 0;
    } else {
      VekSurParam p[3], q[3];
      own.GetThreePoints(p[0], p[1], p[2]);
      other.GetThreePoints(q[0], q[1], q[2]);
      // Points are compared in their stored order, so the same circle given by three other points
      // counts as different.
      for (int k = 0; k < 3; ++k)
        if (p[k].DistanceTo(q[k]) > tolerance.Resolution()) return 0;
    }
  }
  return 1;
}

void VekCircleTriRelations::Dump(VekOzmOutput& out) {
  // The texts are indexed by the value of Case, so their order must follow that enum.
  static const char* const lines[] = {"Unidentified Case.",
                                      "Circle passing by three points: ",
                                      "Circle tangential with one curve and passing by two points.",
                                      "Circle tangential with two curves and passing by a point.",
                                      "Circle tangential with three curves: ",
                                      "Circle by Tangent with Tangent Curve.",
                                      "Circle by Tangent with by Point.",
                                      "Circle by Tangent with radius.",
                                      "Circle with a given radius and 2 tangent curves.",
                                      "Circle with a given radius, 1 tangent curve and 1 fixed point.",
                                      "Circle with a given radius and 2 fixed points.",
                                      "Generic Case."};
  const Case kind = GetCase();
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), " ")
      << "\n VekCircleTriRelations Operator : " << lines[static_cast<int>(kind)];
  for (int i = 0; i < numberOfRelations_; ++i) {
    // This is null for a relation that the caller keeps; the casts below then fail and nothing is
    // printed for the slot.
    const VekRelationCircle* const relation = slots_[i].relation.get();
    if (kind == Case::ByThreePoints) {
      if (const auto* byPoint = dynamic_cast<const VekRelationCircleByPoint*>(relation))
        out << "Point " << i + 1 << "-(" << byPoint->GetPassingPoint()[0] << ", " << byPoint->GetPassingPoint()[1]
            << "); ";
    } else if (kind == Case::ThreeCurves) {
      const auto* byCurve = dynamic_cast<const VekRelationCircleTangentCurve*>(relation);
      if (byCurve && byCurve->GetPCurve())
        out << "PCrv" << i << "-" << byCurve->GetPCurve()->GetPersistentTag() << "; ";
    }
  }
  out << "\n";
  if (kind == Case::None) return;
  if (kind != Case::Generic) out << "Generic Case.\n";  // closes the list of cases, whichever it is
  out << " _Side : \n";
  for (int i = 0; i < 3; ++i) out << " _Side[" << i << "] = " << slots_[i].side << "\n";
}

// Takes the list as an argument so that computed and recorded solutions print alike. Solutions are
// numbered from 0.
void VekCircleTriRelations::Tell(VekOzmOutput& out, const std::vector<Solution>& solutions) const {
  const auto tell = [&](const char* name, const VekSurParam& at) {
    out << name << "(U = " << at.GetParamU() << " ; V = " << at.GetParamV() << ")\n";
  };
  int i = 0;
  for (const Solution& solution : solutions) {
    out << "# Solution " << i++ << " :\n  ------------\n";
    if (solution.IsCenterRadius()) {
      out << "    Solution stored as center and radius.\n    Radius = " << solution.GetRadius() << "\n";
      tell("    Center : ", *solution.GetCenter());
      if (solution.IsHalfCircle()) out << "HalfCircle diagnostic\n";
    } else {
      VekSurParam points[3];
      solution.GetThreePoints(points[0], points[1], points[2]);
      out << "    Solution stored as 3 SurParam.\n";
      tell("    First SurParam  : ", points[0]);
      tell("    Second SurParam : ", points[1]);
      tell("    Third SurParam  : ", points[2]);
    }
  }
}

void VekCircleTriRelations::DumpOutput(VekOzmOutput& out) {
  // Indexed by diagnostic_, so the order must follow the values of VekMathDiagnostic.
  static const char* const names[] = {"VekMathOK",
                                      "VekMathNullFunction",
                                      "VekMathConstantFunction",
                                      "VekMathNullVector",
                                      "VekMathInvalidDomain",
                                      "VekMathSingularSystem",
                                      "VekMathSingularJacobian",
                                      "VekMathMaxIteration",
                                      "VekMathOutOfDomain",
                                      "VekMathNoConvergence",
                                      "VekMathIllConditionnedSystem",
                                      "VekMathOneVariableFunction"};
  out << "Number of solution found : " << GetNumberOfSolutions() << "\nRun Diagnostic = " << names[diagnostic_] << "\n";
  Tell(out, solutions_);
}

// No run diagnostic is printed here, since WriteOutput records none.
void VekCircleTriRelations::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  std::vector<Solution> recorded;
  ReadSolutions(stream, recorded);
  out << "Number of solutions found : " << static_cast<int>(recorded.size()) << "\n";
  Tell(out, recorded);
}
