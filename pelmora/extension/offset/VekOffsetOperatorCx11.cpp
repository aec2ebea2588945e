/*
 * Builds the offset of a surface at a signed distance along its normals, exact or approximated, in
 * one piece or cut into a grid. Options are set first; a run then makes the exact offset and, if
 * asked, replaces it by approximated patches, each carrying one result. Turned and extruded
 * surfaces are approximated through their profile curve alone, others as a whole surface. Results,
 * patches and cuts stay with the operator until a caller takes surfaces; otherwise the destructor
 * removes them. The rest writes, reads back and checks such runs for replay.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "VekBisect.h"
#include "VekCanonicalSurface.h"
#include "VekFactoryTools.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeoOpIntError.h"
#include "VekGeometryChecker.h"
#include "VekLocked.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathTransformation1D.h"
#include "VekMoveControlPoints.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekReadAs.h"
#include "VekRevolutionSurface.h"
#include "VekScaledInput.h"
#include "VekSearchedPart.h"
#include "VekSpreadOverArcs.h"
#include "VekTabulatedCylinder.h"
#include "VekTemporary.h"
#include "VekTimedOperator.h"
#include "VekToleranceOf.h"
#include "pelmora/approximation/VekRegularApproxAndCuttingCurve.h"
#include "pelmora/approximation/VekRegularApproxAndCuttingSurface.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

VekOffsetOperator::VekOffsetOperator(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekOffsetOperator, VekGeoOperator)

namespace {

// Rows of surfaces with pointers to them, as callers get them.
struct Grid {
  int rows = 0, columns = 0;
  std::vector<VekSurface*> surfaces;
  std::vector<VekSurface**> starts;
  // The row pointers point into surfaces, so they are built anew after each change of its size.
  // The cast comes before the product, which is thus formed in size_t and not in int.
  void Resize(int r, int c) {
    rows = r, columns = c;
    surfaces.assign(static_cast<size_t>(r) * c, nullptr);
    starts.clear();
    for (int i = 0; i < r; ++i) starts.push_back(&surfaces[static_cast<size_t>(i) * c]);
  }
};

// Runs once: RunOperator does its work just while diagnostic_ is still -1, so cutting and
// approximation must be set before.
class VekOffsetOperatorCx11 : public VekTimedOperator<VekOffsetOperator, "VekOffsetOperator"> {
 public:
  // Without limits the whole surface is meant, and without a usable surface the limits stay empty
  // until the run refuses them. zone_ starts as a copy of limits_, which must therefore be
  // declared before it.
  VekOffsetOperatorCx11(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                        double offset, const VekSurLimits* limits)
      : VekTimedOperator(configuration, factory),
        surface_(const_cast<VekSurface*>(surface)),
        offset_(offset),
        limits_(limits                ? *limits
                : VekIsGiven(surface) ? surface->GetMaxLimits()
                                      : VekSurLimits()),
        zone_(limits_),
        tolerance_(0.1 * VekToleranceOf(factory).Resolution()) {}
  ~VekOffsetOperatorCx11() override {
    // One flag covers all output: once a caller has taken a result or a patch, everything else
    // made by the run is left to that caller, too.
    if (isTaken_) return;
    for (VekSurface* result : results_.surfaces) GetFactory()->Remove(result, 1);
    if (approximates_ && diagnostic_ == 1)
      for (VekSurface* patch : patches_.surfaces) GetFactory()->Remove(patch, 1);
    for (VekCurve* const profile : profiles_) GetFactory()->Remove(profile);
  }

  // Without a zone the former one stays, which at first is the whole of the limits.
  void SetCutting(int canCut, const VekSurLimits* zone) override {
    canCut_ = canCut != 0;
    if (zone) zone_ = *zone;
  }
  void SetApproximation(double tolerance, int continuityAtCuts, int continuityInPatches) override {
    approximates_ = true;
    tolerance_ = tolerance;
    atCuts_ = continuityAtCuts;
    // A negative value asks for the same continuity within the patches as at the cuts: (1, -1)
    // gives 1 and 1.
    inPatches_ = continuityInPatches < 0 ? continuityAtCuts : continuityInPatches;
  }
  int GetDiagnostic() override { return diagnostic_; }
  int GetNumberOfResults() override { return static_cast<int>(results_.surfaces.size()); }
  void GetNumberOfCuts(int& u, int& v) override { u = results_.rows - 1, v = results_.columns - 1; }
  // The arrays remain those of the operator and must not be used after it is gone. A direction
  // without cuts gives null.
  void GetCuts(double*& u, double*& v) override {
    u = cuts_[0].empty() ? nullptr : cuts_[0].data();
    v = cuts_[1].empty() ? nullptr : cuts_[1].data();
  }
  // Serves a run with a single result. With several it gives null and takes nothing, so that the
  // destructor still removes them; GetResults hands out the grid.
  void GetResult(VekSurface*& surface) override {
    surface = GetNumberOfResults() == 1 ? results_.surfaces[0] : nullptr;
    if (surface) isTaken_ = true;
  }
  void GetPatch(VekSurface*& surface) override {
    surface = GetNumberOfResults() == 1 ? patches_.surfaces[0] : nullptr;
    if (surface) isTaken_ = true;
  }
  void GetResults(VekSurface***& surfaces) override {
    // Before a run, or after one without results, the caller's pointer is left as it was.
    if (!results_.rows) return;
    surfaces = results_.starts.data();
    isTaken_ = true;
  }
  void GetPatches(VekSurface***& surfaces) override {
    if (!patches_.rows) return;
    surfaces = patches_.starts.data();
    isTaken_ = true;
  }

  void Dump(VekOzmOutput& out) override {
    VekGeoOperator::Dump(out);
    // What follows reads the surface, so the dump must end here without one.
    if (!surface_) {
      out << "No input surface specified (STREAM_ERROR)\n";
      return;
    }
    if (configuration_.Get())
      out << "\nSoftwareConfiguration has OzmLevel " << GetOzmLevel(configuration_.Get(), "") << "\n";
    else
      out << "\nSoftwareConfiguration is NULL\n";
    out << "Input surface : " << VekGeoOpDebug::StringForID(surface_) << "\n   MaxLimits of input surface:\n";
    DumpLimits(surface_->GetMaxLimits(), out);
    out << "   MaxLimits required for the result :\n";
    DumpLimits(limits_, out);
    if (canCut_) {
      out << "   Zone outside which cuttings are forbidden :\n";
      DumpLimits(zone_, out);
    }
    // Both wordings share the tail "pproximate", which makes "Approximate" or "Do not
    // approximate".
    out << "   Offset value = " << offset_ << "\n   Global tolerance = " << tolerance_ << "\n\nOptions :\n  "
        << (canCut_ ? "Can" : "Cannot") << " split\n  " << (approximates_ ? "A" : "Do not a") << "pproximate";
    if (approximates_) out << " with continuity " << atCuts_ << " (and " << inPatches_ << " for patches)";
    out << "\n";
  }
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override {
    // A missing surface passes here, since RunOperator itself answers it with diagnostic 0.
    if (!surface_) return VekCheckOK;
    out << "**Test validite de " << VekGeoOpDebug::StringForID(surface_) << "\n";
    return VekGeometryChecker::Check(GetFactory(), configuration_.Get(), surface_, out, false).errors > 0
               ? VekCheckError
               : VekCheckOK;
  }
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override {
    out << "\nDiagnostic = " << diagnostic_ << "\nNumber of results = " << results_.rows << " x " << results_.columns
        << "\n";
    for (size_t i = 0; i < results_.surfaces.size(); ++i) {
      const VekSurface* const result = results_.surfaces[i];
      // The surfaces lie row after row: with 3 columns, rank 4 is printed as (1, 1).
      const int rank = static_cast<int>(i);
      int nU, nV;
      result->GetNumberOfPatches(nU, nV);
      out << "\n** Result surface (" << rank / results_.columns << ", " << rank % results_.columns
          << ") : " << VekGeoOpDebug::StringForID(result) << "\n\n   MaxLimits :\n";
      DumpLimits(result->GetMaxLimits(), out);
      out << "\n   Number of patches : " << nU << " x " << nV << "\n";
    }
    out << "\n";
  }
  static void DumpLimits(const VekSurLimits& limits, VekOzmOutput& out) {
    double u0, v0, u1, v1;
    limits.GetExtremities(u0, v0, u1, v1);
    out << "       u : (" << u0 << "," << u1 << ")\n       v : (" << v0 << "," << v1 << ")\n";
  }
  // Read takes the values in this very order: configuration, surface, limits, zone, offset,
  // tolerance and four options. A change here needs the same one there.
  void WriteInput(VekOzmStream& stream) override {
    VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
    VekGeometry* input = surface_;
    stream.WriteGeometryZ9(&input, 1, "InputSurface");
    for (const VekSurLimits* limits : {&limits_, &zone_}) {
      double values[4];
      limits->GetExtremities(values[0], values[1], values[2], values[3]);
      stream.WriteDouble(values, 4, "Limits");
    }
    stream.WriteDouble(offset_, "Offset");
    stream.WriteDouble(tolerance_, "Tolerance");
    for (const int option : {int{canCut_}, int{approximates_}, atCuts_, inPatches_}) stream.WriteLong(option, "Option");
  }
  static VekOzmOperator* Read(VekOzmStream& stream) {
    VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
    VekScaledInput input(stream, "InputSurface", "VekOffsetOperator");
    // Places 0 to 3 are the limits, 4 to 7 the zone, 8 the offset and 9 the tolerance. All ten are
    // multiplied by the ratio of the input, parameters as well as lengths.
    double values[10];
    stream.ReadDouble(values, 4, "Limits");
    stream.ReadDouble(values + 4, 4, "Limits");
    stream.ReadDouble(values[8], "Offset");
    stream.ReadDouble(values[9], "Tolerance");
    for (double& value : values) value *= input.GetRatio();
    int options[4];
    for (int& option : options) stream.ReadLong(option, "Option");
    // Must come before the cast and before makeLimits, which asks the surface for its parameter
    // reference.
    if (!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType)) return nullptr;
    const auto* surface = VekReadAs<VekSurface>(input.geometry);
    const auto makeLimits = [&](const double* v) {
      return VekSurLimits(v[0], v[1], v[2], v[3], surface->GetParamReference());
    };
    const VekSurLimits limits = makeLimits(values), zone = makeLimits(values + 4);
    auto op = std::make_unique<VekOffsetOperatorCx11>(input.factory, configuration, surface, values[8], &limits);
    op->SetCutting(options[0], &zone);
    // Without approximation the recorded tolerance is dropped, and the constructor's default
    // stands.
    if (options[1]) op->SetApproximation(values[9], options[2], options[3]);
    return input.HandOver(std::move(op));
  }
  void WriteOutput(VekOzmStream& stream) override {
    VekGeometryPack pack(configuration_.Get(), nullptr);
    for (const VekSurface* result : results_.surfaces) pack.AddSurface(result);
    pack.Stream(stream);
  }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    // The recorded results are unstreamed into one pack and compared with a pack of the present
    // ones, so both must be filled in the same order as in WriteOutput.
    VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
    recorded.UnStream(stream, VekGeometryPack::XScaleReference);
    for (const VekSurface* result : results_.surfaces) present.AddSurface(result);
    return present.Compare(&recorded, &out) == VekCheckOK;
  }

 protected:
  int RunOperator() override {  // 1 when there are results
    // A second run would overwrite the grids and lose the surfaces in them, so it does nothing and
    // returns 0, even after a successful first one.
    if (diagnostic_ != -1) return 0;
    if (!GetFactory() || !VekIsGiven(surface_)) {
      diagnostic_ = 0;
      return 0;
    }
    // Empty limits are kept as they are; CreateExact then gets them and may return null.
    for (VekSurLimits* limits : {&limits_, &zone_})
      if (!limits->IsEmpty())
        *limits = VekGetPartInModel(*surface_, VekSurLimits(limits->GetLow(), limits->GetHigh(), 1));
    // The zone is clipped to the limits just when cutting is allowed. If that intersection fails,
    // the permission to cut is withdrawn.
    canCut_ = canCut_ && zone_.SetToIntersection(limits_) == 0;
    VekTemporaryWithParts<VekOffsetSurface> exact(CreateExact());
    if (!exact) {  // limits without an extent
      diagnostic_ = 0;
      return 0;
    }
    const unsigned kind = surface_->GetBasicSurface()->GetType();
    const bool hasProfile = kind == VekRevolutionSurfaceType || kind == VekTabulatedCylinderType;
    // The offset of a plane, cylinder, cone, sphere or torus is exact and needs no approximation.
    const VekSurface* const offset = exact->GetBasicSurface();
    // A NURBS surface counts as exact as well: CreateExact puts one under the offset when moving
    // the control points was enough.
    const bool isSimple = offset->IsATypeOf(VekPlane::kType) || offset->IsATypeOf(VekCanonicalSurface::kType) ||
                          offset->IsATypeOf(VekNurbsSurface::kType);
    // The exact offset is the source for either approximation. If one succeeds, the grids are
    // already filled and the exact offset is no longer needed; if it fails, the code below falls
    // back on it.
    if (approximates_ && !isSimple && (hasProfile ? ApproximateProfile(*exact) : Approximate(exact.get()))) {
      diagnostic_ = 1;
      return 1;
    }
    // Set before the error below, so that a run ended by it counts as one without a result.
    diagnostic_ = 0;
    if (approximates_ && !isSimple && canCut_) (new VekGeoOpIntError(5))->Throw(__FILE__, __LINE__);
    patches_.Resize(1, 1);
    results_.Resize(1, 1);
    // The patch is read while exact still holds the surface; the next line gives it up to the
    // results.
    patches_.surfaces[0] = exact->GetBasicSurface();
    results_.surfaces[0] = exact.release();
    // 2 tells the caller that an approximation was asked for but the exact offset is given in its
    // place.
    diagnostic_ = approximates_ && !isSimple ? 2 : 1;
    return 1;
  }

 private:
  VekGeoFactoryProtected& GetMaker() const {
    return *VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
  }
  // Without cuts. Null where the limits have no extent.
  VekOffsetSurface* CreateExact() const {
    // A NURBS surface recognised as a simple shape gets a moved copy of its control points as
    // carrier. In all other cases, also where that copy would turn inside out, the factory makes
    // the offset from the surface and the distance.
    const VekSurface& basic = *surface_->GetBasicSurface();
    std::optional<VekNurbsBiparData> moved;
    if (!limits_.IsEmpty() && basic.IsATypeOf(VekNurbsSurface::kType))
      moved = VekMoveControlPoints(static_cast<const VekNurbsSurface&>(basic), offset_);
    if (!moved) return GetMaker().CreateOffsetSurface(offset_, surface_, limits_);
    VekTemporary<VekSurface> carrier(
        VekMakeGeometry<VekNurbsSurface>(GetFactory()->GetImplicitFactory(), std::move(*moved)));
    VekTemporaryWithParts<VekOffsetSurface> offset(GetMaker().CreateOffsetSurface(offset_, surface_, carrier.get()));
    // The offset now stands on the carrier, so the temporary must let go of it. This way of
    // creation takes no limits, hence they are set afterwards.
    if (offset) carrier.release(), offset->SetLimits(limits_);
    return offset.release();
  }
  // The offset of a turned or extruded curve is one, too: its profile alone needs an approximation.
  bool ApproximateProfile(const VekOffsetSurface& exact) {
    VekSurface* const shape = surface_->GetBasicSurface();
    const bool isTurned = shape->IsATypeOf(VekRevolutionSurface::kType);
    VekMathTransformation1D naturalU, naturalV;
    shape->GetTransformation1D(naturalU, naturalV);
    double scale = 1, shift = 0;
    naturalV.GetCoef(scale, shift);
    // The natural parameter is scale * v + shift, and the profile stands where it is zero: scale 2
    // and shift 1 give v = -0.5. An extruded surface has its profile at v = 0.
    const double own = isTurned ? -shift / scale : 0;  // where the profile stands
    double ends[4];
    limits_.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
    // ends holds low u, low v, high u, high v. The curve runs along u at the fixed v of the
    // profile and is cut from the exact offset, so it is already moved by the distance.
    const VekTemporaryWithParts<VekCurve> profile(
        exact.CreateIsoParametricCurve(VekIsoV, exact.CreateParam(ends[0], own), GetFactory()));
    if (!profile) return false;
    // Bounds of the parts in rising order. Both splitting methods take the first and last entry
    // for the limits, so these must stay at the ends.
    std::vector<double> parts = {ends[0], ends[2]};
    if (isTurned && canCut_) SplitAtAxis(*static_cast<const VekRevolutionSurface*>(shape), parts);
    if (canCut_) SplitAtCreases(*shape, *profile, parts);
    for (size_t i = 0; i + 1 < parts.size(); ++i) {
      if (ApproximateCurve(*profile, parts[i], parts[i + 1])) continue;
      // One failed part spoils the whole: pieces of earlier parts, and those the failed call has
      // already stored, are removed with their cuts. The caller then finds nothing left over when
      // it falls back on the exact offset.
      for (VekCurve* const piece : profiles_) GetFactory()->Remove(piece);
      profiles_.clear(), cuts_[0].clear();
      return false;
    }
    const int count = static_cast<int>(profiles_.size());
    // One row for each piece along u and a single column, since v is never cut here.
    patches_.Resize(count, 1), results_.Resize(count, 1);
    for (int i = 0; i < count; ++i) {
      VekCurve* const piece = profiles_[static_cast<size_t>(i)];
      // A reference to the place in the grid, so that the assignments below store the patch there.
      VekSurface*& patch = patches_.starts[i][0];
      if (isTurned) {
        VekMathAxis axis;
        static_cast<const VekRevolutionSurface*>(shape)->GetAxis(axis);
        patch = VekMakeGeometry<VekRevolutionSurface>(GetFactory(), piece, axis, VekSurNaturalMap{1 / scale, shift},
                                                      ends[1], ends[3]);
      } else {
        VekMathVector direction;
        static_cast<const VekTabulatedCylinder*>(shape)->GetDirection(direction);
        patch = VekMakeGeometry<VekTabulatedCylinder>(GetFactory(), piece, piece->GetMaxLimits(),
                                                      VekMathDirection(direction), ends[1], ends[3]);
      }
      // The result is still an offset of the input surface; the approximated patch is its carrier.
      results_.starts[i][0] = GetMaker().CreateOffsetSurface(offset_, surface_, patch);
    }
    return true;
  }
  // How far the parameter of a turned curve runs on a short way from its axis; at least so far that the normal there is
  // not taken for that of the axis itself.
  double GetStep(const VekCurve& curve, double t, double way) const {
    constexpr double kSlowest = 2e-8;  // around the axis, as a part of the speed along the curve
    constexpr double kNearest = 2e-7;  // as a part of the curve
    VekMathTransformation1D naturalU, naturalV;
    surface_->GetBasicSurface()->GetTransformation1D(naturalU, naturalV);
    double scale = 1, shift = 0;
    naturalV.GetCoef(scale, shift);
    const double range = limits_.GetHigh().GetParamU() - limits_.GetLow().GetParamU(),
                 speed = curve.EvalFirstDeriv(curve.CreateParam(t)).Norm();
    // With speed 2 a way of 1e-4 gives a step of 5e-5. The lower bound is the smaller of the two
    // limits: scale 1 and range 10 give min(2e-8, 2e-6) = 2e-8. Where the curve stands still, the
    // way itself serves as the step, which avoids a division by zero.
    return std::max(speed > 0 ? way / speed : way, std::min(kSlowest / scale, kNearest * range));
  }
  // Where a profile crosses the axis about which it turns, the normal changes sides, and another offset begins.
  void SplitAtAxis(const VekRevolutionSurface& turned, std::vector<double>& parts) const {
    constexpr int kSteps = 256;
    const VekMathAxis axis = turned.GetAxis();
    const VekCurve& profile = *turned.GetProfile();
    const auto look = [&](double t) {  // from the axis
      const VekMathVector way = profile.EvalPoint(profile.CreateParam(t)) - axis.GetOrigin();
      // Taking off the part along the axis leaves the vector at right angles to it. Two such
      // vectors on opposite sides have a negative product.
      return way - axis.GetThirdDirection() * (way * axis.GetThirdDirection());
    };
    const double low = parts.front(), high = parts.back();
    const std::vector<double> places = VekSpreadOverArcs(&profile, low, high, kSteps);
    for (size_t i = 0; i + 1 < places.size(); ++i) {
      const VekMathVector start = look(places[i]);
      if (start * look(places[i + 1]) >= 0) continue;
      // Halves the interval 60 times between a place on the side of start and one that is not, and
      // takes the latter end.
      const double b = VekBisect<60>(places[i], places[i + 1], [&](double t) { return start * look(t) > 0; }).outside;
      const double resolution = GetModelTolerance().Resolution();
      const double aside = GetStep(profile, b, resolution);
      const bool isInside = b > low + aside && b < high - aside;  // it may also end on the axis
      // The product also changes sign where a curve in space passes the axis at a distance and has
      // turned by more than a right angle around it. The normal does not change sides there, so
      // the place must really lie on the axis. Inserting before the last entry keeps the upper
      // limit at the end.
      if (isInside && look(b).Norm() <= resolution) parts.insert(parts.end() - 1, b);
    }
  }
  // In resolutions: at an axis or a crease itself the normal may be that of either side.
  static constexpr double kBeside = 0.1;
  // At a crease the normal leaps, and the offset is torn.
  void SplitAtCreases(const VekSurface& shape, const VekCurve& offset, std::vector<double>& parts) const {
    const double low = parts.front(), high = parts.back();
    int patches, unused;
    shape.GetNumberOfPatches(patches, unused);
    // Looks at the inner borders of patches, so it starts with the low end of the second patch; a
    // surface of one patch has none.
    for (int i = 2; i <= patches; ++i) {
      const VekSurLimits patch = shape.GetPatchLimits(i, 1);
      const double t = patch.GetLow().GetParamU(), way = kBeside * GetModelTolerance().Resolution(),
                   aside = GetStep(offset, t, way);
      if (t <= low + aside || t >= high - aside) continue;
      const auto at = [&](double u) { return offset.EvalPoint(offset.CreateParam(u)); };
      // The curve itself may run by about way on either side, hence the 2 * way. With tolerance
      // 1e-4 and way 1e-4 a gap up to 3e-4 is no crease, while a right-angled edge at offset 5
      // tears it by about 7.
      if (at(t - aside).DistanceTo(at(t + aside)) > tolerance_ + 2 * way) parts.push_back(t);
    }
    // Creases were appended behind the upper limit and must be brought into order with the cuts at
    // the axis.
    std::sort(parts.begin(), parts.end());
  }
  // A part of the profile, from one cut to the next. Those beside the zone are left out.
  bool ApproximateCurve(VekCurve& curve, double from, double to) {
    double first, last, low, high, unused;
    limits_.GetExtremities(first, unused, last, unused);
    (canCut_ ? zone_ : limits_).GetExtremities(low, unused, high, unused);
    // Kept before the ends are drawn in, so that the reported cut is the true place and not one
    // beside it.
    const double cut = from;
    // Just ends at inner cuts are drawn in. The outer ones stay, as the results must reach the
    // limits.
    if (from > first) from += GetStep(curve, from, kBeside * GetModelTolerance().Resolution());
    if (to < last) to -= GetStep(curve, to, kBeside * GetModelTolerance().Resolution());
    if (to <= low || from >= high) return true;
    // A cut needs a piece on both sides, so the first part kept adds none. For parts 0 to 4 and 4
    // to 10, the second divided again at 7, the cuts become 4 and 7 for three pieces.
    if (!profiles_.empty()) cuts_[0].push_back(cut);
    const std::unique_ptr<VekRegularApproxAndCuttingCurve> op(VekCreateApproxAndCuttingCurve(
        GetFactory(), configuration_.Get(), &curve, VekCrvLimits(from, to, curve.GetParamReference()), inPatches_,
        atCuts_, tolerance_));
    // The range for cuts is the zone within this part: zone 2 to 8 and part 4 to 10 give 4 to 8.
    if (canCut_)
      op->SetLimits(VekCrvLimits(std::max(low, from), std::min(high, to), curve.GetParamReference()));
    else
      op->ForbidCutting();
    const int count = op->Run();
    int cuts = 0, pieces = 0;
    double* params = nullptr;
    VekCurve** curves = nullptr;
    op->GetCuts(cuts, params);
    op->GetCurves(pieces, curves);
    // The array pointer stays null if there is no array to give, and the single curve is fetched
    // instead.
    for (int i = 0; i < count; ++i) profiles_.push_back(curves ? curves[i] : op->GetCurve());
    cuts_[0].insert(cuts_[0].end(), params, params + cuts);
    // The pieces are stored before the deviation is judged, so after a false return the caller has
    // to remove them.
    return count > 0 && op->GetDeviation() <= tolerance_;
  }
  bool Approximate(VekOffsetSurface* exact) {
    const std::unique_ptr<VekRegularApproxAndCuttingSurface> op(VekCreateApproxAndCuttingSurface(
        GetFactory(), configuration_.Get(), exact, limits_, inPatches_, atCuts_, tolerance_));
    if (canCut_)
      op->SetLimits(zone_);
    else
      op->ForbidCutting();
    if (op->Run() == 0) return false;
    int counts[2], cutsU, cutsV;
    double* cuts[2];
    op->GetCutsU(counts[0], cuts[0]);
    op->GetCutsV(counts[1], cuts[1]);
    Grid patches;
    // n cuts make n + 1 patches in each direction.
    patches.Resize(counts[0] + 1, counts[1] + 1);
    VekSurface*** pieces = nullptr;
    op->GetSurfaces(cutsU, cutsV, pieces);
    for (int i = 0; i < patches.rows; ++i)
      for (int j = 0; j < patches.columns; ++j) patches.starts[i][j] = pieces ? pieces[i][j] : op->GetSurface();
    // The patches are still in a local grid, so a failure removes them without touching the
    // members.
    if (op->GetDeviation() > tolerance_) {
      for (VekSurface* patch : patches.surfaces) GetFactory()->Remove(patch);
      return false;
    }
    // Copied, because the arrays are reached through the operator op, which ends with this method.
    for (int k = 0; k < 2; ++k) cuts_[k].assign(cuts[k], cuts[k] + counts[k]);
    // Must be a move: it keeps the memory of surfaces, into which the row pointers point. A copy
    // would leave them pointing into the old grid.
    patches_ = std::move(patches);
    results_.Resize(patches_.rows, patches_.columns);
    for (size_t i = 0; i < patches_.surfaces.size(); ++i)
      results_.surfaces[i] = GetMaker().CreateOffsetSurface(offset_, surface_, patches_.surfaces[i]);
    return true;
  }

  const VekLocked<VekSurface> surface_;  // removing the results would remove an implicit surface with them
  double offset_;
  VekSurLimits limits_, zone_;  // instead of cuts outside the zone, results end there
  bool canCut_ = false, approximates_ = false, isTaken_ = false;
  int atCuts_ = 2, inPatches_ = 2;
  double tolerance_;  // of the approximation
  // -1 before the run, 0 without a result, 1 for success, 2 for an exact offset in place of a
  // failed approximation.
  int diagnostic_ = -1;
  // Both have the same rows and columns, and the patch at a place carries the result at that
  // place.
  Grid patches_, results_;
  // First in u, then in v.
  std::vector<double> cuts_[2];
  std::vector<VekCurve*> profiles_;  // that the patches are built on
};

// Whether the results cover the zone, and lie at their distance.
VekOzmOperator::VekCheckDiagnostic VekOffsetOperatorCx11::CheckOutput(VekOzmOutput& out) {
  if (results_.surfaces.empty()) {
    out << "No result !\n";
    return VekCheckError;
  }
  // Spans from the low corner of the first result to the high corner of the last, which relies on
  // the grid rising in u by rows and in v by columns.
  const VekSurLimits cover(results_.surfaces.front()->GetMaxLimits().GetLow(),
                           results_.surfaces.back()->GetMaxLimits().GetHigh());
  if (!cover.IsContaining(zone_, GetModelTolerance().Resolution())) {
    out << "Result is smaller than required.\n";
    return VekCheckError;
  }
  constexpr int kSteps = 10;
  // Its ends lie a little inside: a result may end in a crease, beyond which the surface has another normal.
  const auto spread = [](double low, double high, int i) {
    constexpr double kInside = 1e-6;
    // i = 0 gives the fraction 1e-6, i = 5 gives 0.5 and i = 10 gives 1 - 1e-6, so each result is
    // tried at 11 x 11 places.
    return std::lerp(low, high, std::clamp(1. * i / kSteps, kInside, 1 - kInside));
  };
  // The normals of an imported shape are rounded, and those along which it moves are not.
  const bool isShape = diagnostic_ == 1 && surface_->GetBasicSurface()->IsATypeOf(VekNurbsSurface::kType) &&
                       VekMoveControlPoints(static_cast<const VekNurbsSurface&>(*surface_->GetBasicSurface()), offset_);
  // For a moved shape just the distance between both points is compared with the absolute offset;
  // otherwise the point reached along the surface's own normal is compared with the result. The
  // first result beyond the tolerance ends the check.
  for (const VekSurface* const result : results_.surfaces) {
    double u0, v0, u1, v1, farthest = 0;
    result->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
    for (int i = 0; i <= kSteps; ++i)
      for (int j = 0; j <= kSteps; ++j) {
        const double u = spread(u0, u1, i), v = spread(v0, v1, j);
        const VekSurParam at = surface_->CreateParam(u, v);
        VekMathVector normal;
        // Places without a normal, such as the tip of a cone, say nothing about the distance and
        // are passed over.
        if (!surface_->EvalNormal(at, normal)) continue;
        const VekMathPoint place = surface_->EvalPoint(at), moved = result->EvalPoint(result->CreateParam(u, v));
        farthest = std::max(farthest, isShape ? std::abs(place.DistanceTo(moved) - std::abs(offset_))
                                              : (place + normal * offset_).DistanceTo(moved));
      }
    if (farthest <= tolerance_) continue;
    out << "   Gap found : " << farthest << "\n** Error on result surface " << VekGeoOpDebug::StringForID(result)
        << ".\n";
    return VekCheckError;
  }
  out << "Quick checkups completed successfully.\n";
  return VekCheckOK;
}

}  // namespace

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekOffsetOperator(VekOzmStream& stream, short, short) {
  return VekOffsetOperatorCx11::Read(stream);
}
// Registers the loader while the program starts, so that a recorded operator can be found by this
// name.
static const VekReplayLoader loader("VekOffsetOperator", &VekLoadVekOffsetOperator, 1);

// Does no more than construct the operator; the work waits for its run. The caller must delete it.
VekOffsetOperator* VekCreateOffsetOperator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekSurface* surface, double offset, const VekSurLimits* limits) {
  return new VekOffsetOperatorCx11(factory, configuration, surface, offset, limits);
}
