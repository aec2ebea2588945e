/*
 * Decides whether a point lies inside a volume, outside it or on its boundary, the volume being
 * given by faces with loops of p-curves. The constructor sorts the edges into faces. RunOperator
 * first rejects a point far from the boxes, then looks for a face that the point lies on, and at
 * last counts how often rays from the point cross the faces. The seams must be found before
 * IsOnFace or CountCrossings use them. The answer stays in position_ as 1, -1 or 0, and the stream
 * methods record, replay and compare it.
 */
#include "pelmora/analysis/VekPositionPtVol.h"

#include <cmath>
#include <memory>

#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLine.h"
#include "VekLoopsAtSeam.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPositionInLoops.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

using ScaleManager = VekGeoQBRScaleManager;

// The first edge answers for the whole face, so a face needs at least one; the constructor drops
// faces without edges.
VekSurface* VekPositionPtVol::Face::GetSurface() const { return edges[0].curve->GetSurface(); }

// The edge arrays are flat, and counts tells how many entries belong to each face. With counts of
// 4 and 3, the second face takes entries 4 to 6.
VekPositionPtVol::VekPositionPtVol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int faceCount,
                                   const int* counts, VekPCurve* const* curves, const VekCrvParam* starts,
                                   const VekCrvParam* ends, const VekMathBox* boxes, const VekMathPoint& point,
                                   double tolerance)
    : VekGeoOperator(factory), configuration_(configuration), point_(point), tolerance_(tolerance) {
  if (VekReportIf(faceCount > 0 && !(counts && curves && starts && ends && boxes))) return;
  int edge = 0;
  for (int i = 0; i < faceCount; ++i) {
    Face face;
    face.box = boxes[i];
    // The index moves on past a null curve too, so that later curves stay in step with their
    // starts and ends.
    for (int j = 0; j < counts[i]; ++j, ++edge)
      if (curves[edge]) face.edges.push_back({curves[edge], starts[edge], ends[edge]});
    if (static_cast<int>(face.edges.size()) != counts[i]) VekOzmnull();
    if (!face.edges.empty()) faces_.push_back(std::move(face));
  }
}

VekPositionPtVol::~VekPositionPtVol() = default;

// Prepares a face for a run: how its loops cross the seam of a closed surface.
void VekPositionPtVol::Face::FindSeam() {
  // Starts from a new object because Add only appends: a second run would otherwise count the ends
  // of the curves twice.
  seam = std::make_unique<VekLoopsAtSeam>();
  for (const Edge& edge : edges) seam->Add(*edge.curve, edge.start, edge.end);
  seam->Find();
}

// Zero inside the box, else the distance to its nearest point. For a box from 0 to 10 on each axis
// and the point (13, 14, 5) the gaps are 3, 4 and 0, which gives 5.
static double GetDistance(const VekMathBox& box, const VekMathPoint& point) {
  double b[6], square = 0;
  box.GetLimits(b);
  for (int i = 0; i < 3; ++i) {
    const double gap = std::max({0.0, b[2 * i] - point[i], point[i] - b[2 * i + 1]});
    square += gap * gap;
  }
  return std::sqrt(square);
}

// The resolution at a place of a surface, in its parameters.
static double GetResolutionOn(const VekSurface& surface, const VekSurParam& place) {
  // The faster of the two directions sets the step: with a resolution of 0.001 and speeds of 10
  // and 2 the result is 0.0001. Where both derivatives vanish it is 0, which avoids a division by
  // zero.
  VekMathVector Su, Sv;
  surface.EvalFirstDeriv(place, Su, Sv);
  const double speed = std::max(Su.Norm(), Sv.Norm());
  return speed > 0 ? surface.GetToleranceObject().Resolution() / speed : 0;
}

// Goes from cheap to costly: the box, then the places of the surface within the tolerance, then
// the edges. A place inside the loops or on one of them is enough. FindSeam must have run, as the
// seam tells whether the line of constant v ends inside.
bool VekPositionPtVol::IsOnFace(const Face& face) const {
  if (GetDistance(face.box, point_) > tolerance_) return false;
  VekSurface* const surface = face.GetSurface();
  const std::unique_ptr<VekInclusionPtSur> places(
      VekCreateInclusion(GetFactory(), configuration_.Get(), point_, surface, tolerance_, 1, VekSkillRunNow));
  if (places->GetNumberOfPoints() == 0) return false;
  for (places->BeginningPoint(); places->NextPoint();) {
    const VekSurParam place = places->GetSurParam();
    VekPositionInLoops position(place.GetParamU(), place.GetParamV(), surface->GetToleranceObject().Epsg(),
                                GetResolutionOn(*surface, place), face.seam->IsInside(place.GetParamV()));
    for (const Edge& edge : face.edges) position.Add(*edge.curve, edge.start, edge.end);
    if (position.Get() >= 0) return true;
  }
  for (const Edge& edge : face.edges) {  // just beside the border
    // An edge may run against its curve, so the parameters are sorted first: a start of 5 and an
    // end of 2 give the limits 2 to 5.
    const VekCrvLimits limits(edge.curve->CreateParam(std::min(edge.start.GetParam(), edge.end.GetParam())),
                              edge.curve->CreateParam(std::max(edge.start.GetParam(), edge.end.GetParam())));
    const std::unique_ptr<VekInclusionPtCrv> onCurve(VekCreateInclusion(GetFactory(), configuration_.Get(), point_,
                                                                        static_cast<const VekCurve*>(edge.curve),
                                                                        tolerance_, limits, VekSkillRunNow));
    if (onCurve->GetNumberOfPoints() > 0) return true;
  }
  return false;
}

// Counts the places where the ray passes through the inside of a face. Returns false when the
// count is doubtful, but still finishes it, because RunOperator lets doubtful rays vote when no
// clean one turns up.
bool VekPositionPtVol::CountCrossings(const VekMathVector& direction, double length, int& count) const {
  constexpr double kGrazing = 1e-3;  // sine of the angle to the surface
  count = 0;
  const VekMathPoint end = point_ + length * direction;
  VekGeoFactory& factory = *GetFactory();
  const VekTemporary<VekLine> ray(factory.CreateLine(point_, end));
  bool isClean = true;
  for (const Face& face : faces_) {
    VekSurface* const surface = face.GetSurface();
    // Created without running, since the limits on the surface have to be set before Run.
    const std::unique_ptr<VekIntersectionCrvSur> crossing(
        VekCreateIntersection(&factory, configuration_.Get(), ray.get(), surface, VekSkillUnrun));
    VekSurLimits domain;
    for (const Edge& edge : face.edges) {
      const VekSurLimits box = edge.curve->GetBoxUV(VekCrvLimits(edge.start, edge.end, 1));
      domain.AddInside(box);
    }
    // The boxes of the edges normally enclose the inside. When loops run round the surface, the
    // inside reaches beyond them, and crossings there would be lost.
    if (face.seam->RunRound()) domain = surface->GetMaxLimits();
    domain.SetToIntersection(surface->GetMaxLimits());
    if (domain.IsEmpty()) continue;
    crossing->SetSurfaceLimits(domain);
    crossing->Run();
    // A curve in common means that the ray runs along the surface, where no single crossing can be
    // counted.
    if (crossing->GetNumberOfCurves() > 0) isClean = false;
    for (crossing->BeginningPoint(); crossing->NextPoint();) {
      const VekSurParam place = crossing->GetSurfaceParam();
      const double resolution = GetResolutionOn(*surface, place);
      VekPositionInLoops position(place.GetParamU(), place.GetParamV(), resolution, resolution,
                                  face.seam->IsInside(place.GetParamV()));
      for (const Edge& edge : face.edges) position.Add(*edge.curve, edge.start, edge.end);
      VekMathVector normal;
      surface->EvalNormal(place, normal);
      // A hit on a loop could belong to this face or its neighbour, so it spoils the ray and is
      // not counted. A grazing hit inside spoils it too but is counted.
      if (position.Get() == 0 || (position.Get() > 0 && std::fabs(normal * direction) < kGrazing)) isClean = false;
      if (position.Get() > 0) ++count;
    }
  }
  return isClean;
}

int VekPositionPtVol::RunOperator() {
  position_ = -1;
  if (VekReportIf(!GetFactory())) return 1;
  VekMathBox all;
  for (const Face& face : faces_) all.AddInside(face.box);
  // Beyond the tolerance from the common box no face can be near, and the -1 set above stands.
  if (all.IsEmpty() || GetDistance(all, point_) > tolerance_) return 0;
  for (Face& face : faces_) face.FindSeam();
  // Must come before the rays: for a point on a face, the crossing at the very start of a ray
  // would make the parity meaningless.
  for (const Face& face : faces_)
    if (IsOnFace(face)) {
      position_ = 0;
      return 0;
    }
  double b[6];
  all.GetLimits(b);
  // The point is at most the tolerance away from the box, so this length carries the far end of a
  // ray out of it. A box of 3 by 4 by 12 has the diagonal 13, giving 14.3 plus the tolerance.
  const double length = 1.1 * VekMathVector(b[1] - b[0], b[3] - b[2], b[5] - b[4]).Norm() + tolerance_;
  // Directions without any relation to each other or to the axes. If none is clean, most of them decide.
  int inside = 0;
  constexpr int kRays = 9;
  for (int i = 0; i < kRays; ++i) {
    // z stays within 0.9 of zero, so the root is real, and r makes the direction a unit vector, as
    // the length of the ray requires.
    const double z = 0.9 * std::cos(2.1 * i + 0.7), angle = 2.4 * i + 0.61, r = std::sqrt(1 - z * z);
    int count;
    const bool isClean = CountCrossings(VekMathVector(r * std::cos(angle), r * std::sin(angle), z), length, count);
    if (isClean) {
      // The far end is outside, so an odd number of crossings means that the point is inside. The
      // first clean ray settles it.
      position_ = count % 2 ? 1 : -1;
      return 0;
    }
    inside += count % 2;
  }
  // Reached only if all nine rays were doubtful. Five odd counts give 10 > 9 and so inside; four
  // give 8 and outside.
  position_ = 2 * inside > kRays ? 1 : -1;
  return 0;
}

// --- Record

const VekString* VekPositionPtVol::GetOperatorId() { return VekIdOf<"VekPositionPtVol">(); }
VekGeoOpTimer* VekPositionPtVol::GetTimer() { return VekTimerOf<"VekPositionPtVol">(); }

// Read takes the values in this same order. The counts go ahead of the curves, and the curves
// ahead of the parameters, which are read with the help of their curve.
void VekPositionPtVol::WriteInput(VekOzmStream& stream) {
  stream.WriteDouble(tolerance_);
  stream.WriteLong(static_cast<int>(faces_.size()));
  std::vector<VekGeometry*> curves;
  for (const Face& face : faces_) {
    stream.WriteLong(static_cast<int>(face.edges.size()));
    for (const Edge& edge : face.edges) curves.push_back(edge.curve);
  }
  stream.WriteGeometryZ9(curves.data(), static_cast<int>(curves.size()));
  for (const Face& face : faces_) {
    for (const Edge& edge : face.edges) {
      stream.WriteCrvParam(edge.start, edge.curve);
      stream.WriteCrvParam(edge.end, edge.curve);
    }
    stream.WriteBox(face.box);
  }
  stream.WritePoint(point_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

VekPositionPtVol* VekPositionPtVol::Read(VekOzmStream& stream) {
  double tolerance = stream.Read<double>();
  std::vector<int> counts(stream.ReadCount());
  int total = 0;
  // Stores each count and adds it to the total in one go: 4, 1 and 3 give 8, the number of curves
  // to expect.
  for (int& count : counts) total += count = stream.ReadCount();
  if (total == 0) return nullptr;
  VekScaledInput input(stream, "", "VekPositionPtVol", total);
  ScaleManager* const scale = input.scale.get();
  // The tolerance was read before the scale was known, so it is scaled only now.
  if (scale) scale->ScaleDouble(tolerance);
  std::vector<VekPCurve*> curves;
  for (VekGeometry* each : input.all) {
    if (VekReportIf(!each || !each->IsATypeOf(VekPCurve::kType))) return nullptr;
    curves.push_back(static_cast<VekPCurve*>(each));
  }
  std::vector<VekCrvParam> starts(total), ends(total);
  std::vector<VekMathBox> boxes(counts.size());
  int edge = 0;
  for (size_t i = 0; i < counts.size(); ++i) {
    for (int j = 0; j < counts[i]; ++j, ++edge) {
      ScaleManager::ReadCrvParam(scale, stream, curves[edge], starts[edge]);
      ScaleManager::ReadCrvParam(scale, stream, curves[edge], ends[edge]);
    }
    ScaleManager::ReadBox(scale, stream, boxes[i]);
  }
  const VekMathPoint point = ScaleManager::ReadPoint(scale, stream);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  return input.HandOver(
      std::make_unique<VekPositionPtVol>(input.factory, configuration, static_cast<int>(counts.size()), counts.data(),
                                         curves.data(), starts.data(), ends.data(), boxes.data(), point, tolerance));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPositionPtVol(VekOzmStream& stream, short, short) {
  return VekPositionPtVol::Read(stream);
}
// Registers the loader under the operator's name during static initialisation.
static const VekReplayLoader loader("VekPositionPtVol", &VekLoadVekPositionPtVol, 1);

void VekPositionPtVol::Dump(VekOzmOutput& out) {
  out << " Tolerance = " << tolerance_ << "\nNo. of faces: " << static_cast<int>(faces_.size()) << "\nPoint: " << point_
      << "\n";
}

void VekPositionPtVol::WriteOutput(VekOzmStream& stream) { stream.WriteLong(position_); }

static void Tell(VekOzmOutput& out, int position) {
  out << "POSITION : " << position << "\nPoint is situated "
      << (position > 0   ? "inside the volume"
          : position < 0 ? "outside the volume"
                         : "on the frontier")
      << "\n";
}

void VekPositionPtVol::DumpOutput(VekOzmOutput& out) { Tell(out, position_); }

void VekPositionPtVol::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int position = stream.Read<int>();
  Tell(out, position);
}

uchar VekPositionPtVol::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Here the comparison is skipped and counts as passed, without reading the recorded value.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  const int recorded = stream.Read<int>();
  if (recorded == position_) return 1;
  out << "Position Values not matching --> KO!!!\n";
  return 0;
}
