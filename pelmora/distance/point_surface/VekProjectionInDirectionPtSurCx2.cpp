/*
 * Projects a set of points along one direction onto a surface and keeps, for each point, the
 * places where its line meets the surface, nearest first. RunOperator moves one factory line from
 * point to point, gives it to one curve and surface intersection and fills projections_, which the
 * getters, the dumps and the comparison with a record then read. A change of the direction or of
 * the points empties these lists, so a run has to come after it and before the getters. The
 * creation functions check the inputs, and the loader rebuilds the operator from a stream in the
 * order in which WriteInput filled it.
 */
#include "VekProjectionInDirectionPtSurCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekDebugTrace.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGetReachAlong.h"
#include "VekLine.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

VekProjectionInDirectionPtSur::VekProjectionInDirectionPtSur(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekProjectionInDirectionPtSur, VekOzmOperator)

VekProjectionInDirectionPtSurCx2::VekProjectionInDirectionPtSurCx2(VekGeoFactory* factory,
                                                                   VekSoftwareConfiguration* configuration,
                                                                   const VekMathVector& direction,
                                                                   const VekMathSetOfPoints& points,
                                                                   const VekSurface* surface)
    : VekNamedOperator(configuration, factory), points_(points), surface_(surface), limits_(surface->GetLimits()) {
  // The qualified name fixes the call to this class, as calls from a constructor cannot reach a
  // derived one. It shares the treatment of a zero vector with later changes of the direction.
  VekProjectionInDirectionPtSurCx2::SetDirection(direction);
}

// The intersection was created on the line, so it goes first. The line lives in the factory and
// has no smart pointer here, hence the removal by hand.
VekProjectionInDirectionPtSurCx2::~VekProjectionInDirectionPtSurCx2() {
  meeting_.reset();
  if (line_) GetFactory()->Remove(line_);
}

void VekProjectionInDirectionPtSurCx2::SetDirection(const VekMathVector& direction) {
  // A vector of square length 0 points nowhere, so a default direction takes its place; (0, 0, -3)
  // has 9 and is converted.
  direction_ = direction.SquareNorm() > 0 ? VekMathDirection(direction) : VekMathDirection();
  projections_.clear();
}

void VekProjectionInDirectionPtSurCx2::SetPoints(const VekMathSetOfPoints& points) {
  points_ = points;
  projections_.clear();
}

// An index out of range gets an empty list, and so does each index before the first run. That lets
// GetNumberOfPoints answer 0 without a check of its own. The reference is good only until the
// lists change.
const std::vector<VekProjectionInDirectionPtSurCx2::Projection>& VekProjectionInDirectionPtSurCx2::GetProjections(
    int point) const {
  static const std::vector<Projection> none;
  return point >= 0 && size_t(point) < projections_.size() ? projections_[size_t(point)] : none;
}

// When either index is out of range, u, v and w stay as the caller left them. Otherwise u and v
// are parameters on the surface, and w is the way from the point along the direction, negative for
// a place behind the point.
void VekProjectionInDirectionPtSurCx2::GetPointOnLocalAxis(double& u, double& v, double& w, int point, int projection) {
  const std::vector<Projection>& all = GetProjections(point);
  if (projection < 0 || size_t(projection) >= all.size()) return VekOzmnull();
  const Projection& wanted = all[size_t(projection)];
  u = wanted.u, v = wanted.v, w = wanted.w;
}

int VekProjectionInDirectionPtSurCx2::RunOperator() {
  // Each point gets its empty list before the early returns, so that the getters find 0
  // projections after them and not a former result.
  projections_.assign(size_t(points_.GetSize()), {});
  if (VekReportMissing(surface_)) return 1;
  const VekMathBox box = surface_->GetBoundingBox(limits_);
  // Nothing to meet is a success without projections, while a missing surface gives 1.
  if (box.IsEmpty()) return 0;
  // The line and the intersection are made once and kept for later runs. SetDirection and
  // SetLimits only store their values, so both are passed on again below at every run.
  if (!line_) line_ = GetFactory()->CreateLine(VekMathPoint(), direction_);
  if (!meeting_)
    meeting_.reset(VekCreateIntersection(GetFactory(), configuration_.Get(), line_, surface_, VekSkillUnrun));
  line_->SetDirection(direction_);
  meeting_->SetSurfaceLimits(limits_);
  const double same = GetFactory()->GetResolution();
  for (int i = 0; i < points_.GetSize(); ++i) {
    CheckInterrupt();
    const VekMathPoint& point = points_[i];
    std::vector<Projection>& found = projections_[size_t(i)];
    double low, high;
    // The line has no ends, so the intersection searches only the stretch from low to high, found
    // from the box, the point and the direction. With a resolution of 0.001 the fourth argument is
    // 0.01.
    VekGetReachAlong(box, point, direction_, 10 * same, low, high);
    // The origin moves before the parameters low and high are created, as they count along the
    // line through this very point. The curve is the same object each time, but its geometry has
    // changed, so it is handed over again.
    line_->SetOrigin(point);
    meeting_->SetCurve(line_);
    meeting_->SetCurveLimits(VekCrvLimits(line_->CreateParam(low), line_->CreateParam(high)));
    meeting_->Run();
    while (meeting_->NextPoint()) {
      const VekSurParam place = meeting_->GetSurfaceParam();
      // For the point (0, 0, 5) and the direction (0, 0, -1), a place at (0, 0, 2) gives 3 and one
      // at (0, 0, 7) gives -2.
      const double way = (surface_->EvalPoint(place) - point) * direction_;
      // The places of one point all lie on one line, so an equal way means an equal place even
      // where u and v differ. The first one found stays: after 3, with a resolution of 0.001,
      // 3.0004 is dropped and 3.002 is kept.
      const bool isKnown =  // the other side of a seam
          std::any_of(found.begin(), found.end(), [&](const Projection& a) { return std::fabs(a.w - way) <= same; });
      if (!isKnown) found.push_back({place.GetParamU(), place.GetParamV(), way});
    }
    while (meeting_->NextCurve())
      VekGetDebugTrace() << "Mauvais conditionnement : solutions de type PLine.\n"
                         << "Pas de traitement pour l'instant en mode projections multiples.\n";
    // Places that are equally far, as both walls of a pipe from its axis, stay in the order of the line.
    const auto rank = [&](const Projection& a) { return std::round(std::fabs(a.w) / same); };
    // Whole ranks give the sort the strict order it requires, which a comparison within a
    // tolerance would not. With a resolution of 0.001, ways of -2 and 2.0003 both have rank 2000
    // and count as equally far.
    std::stable_sort(found.begin(), found.end(),
                     [&](const Projection& a, const Projection& b) { return rank(a) < rank(b); });
  }
  return 0;
}

// The surface is checked first, then the points, then the direction, and the first one missing is
// named in the error. The operator copies the points and the direction but only points to the
// surface, which must outlive it.
VekProjectionInDirectionPtSur* VekCreateProjectionInDirectionPtSur(VekGeoFactory* factory,
                                                                   VekSoftwareConfiguration* configuration,
                                                                   const VekMathVector* direction,
                                                                   const VekMathSetOfPoints* points,
                                                                   const VekSurface* surface) {
  if (!VekIsGiven(surface) || !points || !direction)
    VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekProjectionInDirectionPtSur",
                  !VekIsGiven(surface) ? "VekSurface"
                  : !points            ? "VekMathSetOfPoints"
                                       : "VekMathVector");
  // A missing factory is reported and answered with null, not raised as an input error.
  if (VekReportMissing(factory)) return nullptr;
  return new VekProjectionInDirectionPtSurCx2(factory, configuration, *direction, *points, surface);
}

VekProjectionInDirectionPtSur* CreateProjectionInDirectionPtSur(VekGeoFactory* factory, const VekMathVector* direction,
                                                                const VekMathSetOfPoints* points,
                                                                const VekSurface* surface, VekSkillValue skill) {
  VekProjectionInDirectionPtSur* const op =
      VekCreateProjectionInDirectionPtSur(factory, nullptr, direction, points, surface);
  return op ? VekFinishOperator(op, skill) : nullptr;
}

// --- Record

void VekProjectionInDirectionPtSurCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (configuration_.Get())
    out << " OzmLevel = " << GetOzmLevel(configuration_.Get(), "VekProjectionInDirectionPtSurCx2::Run") << "\n";
  else
    out << " !!! NO SOFTWARECONFIGURATION !!!\n";
  out << "Direction --> x -  " << direction_[0] << "\ty -  " << direction_[1] << "\tz -  " << direction_[2] << "\n"
      << "Total number of input set of points : " << points_.GetSize() << "\n";
  // Points are numbered from 1 here but from 0 in the dumps of results, so Point 1 is Index 0
  // there.
  for (int i = 0; i < points_.GetSize(); ++i)
    out << "Point " << i + 1 << " --> X -  " << points_[i][0] << "\tY -  " << points_[i][1] << "\tZ -  "
        << points_[i][2] << "\n";
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  out << "Input Surface : " << surface_->IsA() << "_" << surface_->GetPersistentTag() << "\n"
      << "Limits : Umin = " << low[0] << " ;\tVmin = " << low[1] << " ;\tUmax = " << high[0] << " ;\tVmax = " << high[1]
      << "\n";
}

// The order of these writes is the format of the record, and the loader reads in the same order: a
// change here needs the same change there. The surface comes before the limits because reading the
// limits takes the surface.
void VekProjectionInDirectionPtSurCx2::WriteInput(VekOzmStream& stream) {
  stream.WriteVector(direction_);
  stream.WriteLong(points_.GetSize());
  for (int i = 0; i < points_.GetSize(); ++i) stream.WritePoint(points_[i]);
  VekGeometry* surface = const_cast<VekSurface*>(surface_);
  stream.WriteGeometryZ9(&surface, 1);
  stream.WriteSurLimits(limits_, surface_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionInDirectionPtSur(VekOzmStream& stream, short, short) {
  VekMathVector direction;
  stream.ReadVector(direction);
  const int count = stream.Read<int>();
  VekMathSetOfPoints points(count);
  for (int i = 0; i < count; ++i) stream.ReadPoint(points[i]);
  VekGeometry* geometry = nullptr;
  stream.ReadGeometryZ9(&geometry, 1);
  // The factory of the new operator is that of the surface read, so a geometry without one is
  // refused like a missing geometry or one of another type.
  if (VekReportIf(!geometry || !geometry->GetFactory() || !geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  const auto* surface = VekReadAs<VekSurface>(geometry);
  VekSurLimits limits;
  stream.ReadSurLimits(limits, surface);
  VekSoftwareConfiguration* configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // A record without a configuration gets a new one, which is given to the stream to keep, so
  // nothing here has to release it.
  if (!configuration) {
    VekOzmOutput::GetOut() << "\n\n  REPLAY WITHOUT CONFIG \n\n\n";
    configuration = VekCreateSoftwareConfiguration(4);
    stream.KeepConfiguration(configuration);
  }
  auto* op = new VekProjectionInDirectionPtSurCx2(geometry->GetFactory(), configuration, direction, points, surface);
  // The constructor has set the surface's own limits, so the recorded ones must follow it.
  op->SetLimits(limits);
  return op;
}
static const VekReplayLoader loader("VekProjectionInDirectionPtSur", &VekLoadVekProjectionInDirectionPtSur, 1);

// Writes the number of points, then for each point its count and that many triples. Two points
// with one projection and none give 2, 1, u, v, w, 0. The two methods that read a record of
// results rely on this order.
void VekProjectionInDirectionPtSurCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(projections_.size()));
  for (const std::vector<Projection>& all : projections_) {
    stream.WriteLong(static_cast<int>(all.size()));
    for (const Projection& a : all) stream.WriteDouble(a.u), stream.WriteDouble(a.v), stream.WriteDouble(a.w);
  }
}

void VekProjectionInDirectionPtSurCx2::DumpOutput(VekOzmOutput& out) {
  for (size_t i = 0; i < projections_.size(); ++i) {
    out << "Number of Points : Index " << int(i) << "\t" << int(projections_[i].size()) << "\n";
    for (size_t j = 0; j < projections_[i].size(); ++j) {
      const Projection& a = projections_[i][j];
      out << "Result Point on local Axis : Index " << int(i) << " Number : " << int(j) << "\tX : " << a.u
          << "\tY :  " << a.v << "\tZ :  " << a.w << "\n";
    }
  }
}

// Prints from the stream alone and does not touch projections_, so it needs no run.
void VekProjectionInDirectionPtSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int count;
  const int points = stream.Read<int>();
  for (int i = 0; i < points; ++i) {
    stream.ReadLong(count);
    out << "Result Number of Points : Index = " << i << "\t" << count << "\n";
    for (int j = 0; j < count; ++j) {
      double x[3];
      for (double& value : x) stream.ReadDouble(value);
      out << "Point on local Axis : Index = " << i << " Number = " << j << "\tX :  " << x[0] << "\tY :  " << x[1]
          << "\tZ :  " << x[2] << "\n";
    }
  }
}

// Compares the record with the lists in memory, so the operator must have run before. A different
// number of points ends the comparison at once; later differences only set the answer to 0, so
// that the rest is still reported.
uchar VekProjectionInDirectionPtSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int count;
  const int points = stream.Read<int>();
  if (size_t(points) != projections_.size()) {
    out << "Input number of points not matching --> KO !!!\n";
    return 0;
  }
  out << "Input number of points matching --> OK !!!\n";
  const double resolution = GetFactory()->GetResolution();
  uchar isValid = 1;
  for (int i = 0; i < points; ++i) {
    const std::vector<Projection>& all = projections_[size_t(i)];
    stream.ReadLong(count);
    const bool isSame = size_t(count) == all.size();
    out << "Result Number of points are " << (isSame ? "" : "not ") << "matching : Index " << i
        << (isSame ? " --> OK !!!\n" : " --> KO !!!\n");
    if (!isSame) isValid = 0;
    for (int j = 0; j < count; ++j) {
      VekMathPoint recorded;
      for (int c = 0; c < 3; ++c) stream.ReadDouble(recorded[c]);
      // The triple has been read by now even if it is not compared, which leaves the stream at the
      // count of the next point. The skip also keeps j from running past a shorter list.
      if (!isSame) continue;
      const Projection& a = all[size_t(j)];
      // The triple is compared as if it were a point in space: with a resolution of 0.001,
      // differences of 0.0003 in u and 0.0004 in w make 0.0005 and match.
      if (recorded.DistanceTo(VekMathPoint(a.u, a.v, a.w)) < resolution) {
        out << "Results are matching : Index " << i << " --> OK !!!\n";
      } else {
        out << "Result Point on local axis is not matching : Index " << i << " --> KO !!!\n";
        isValid = 0;
      }
    }
  }
  return isValid;
}
