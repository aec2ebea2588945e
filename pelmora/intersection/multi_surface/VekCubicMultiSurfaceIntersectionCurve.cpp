/*
 * Builds cubic curves through given points on the intersection of two multi-surfaces. Points and
 * parameters must be set before Run, which finds a tangent at each point from the two surfaces
 * there, joins neighbouring points by cubics in each coordinate and makes one spline of each
 * piece. The last two points and parameters are extra: they must be given, but take no part in the
 * curves. Results stay in the operator until the next Run, and GetCurves hands the curves over.
 * The remaining methods print, write, read back and compare recorded runs.
 */
#include "pelmora/intersection/VekCubicMultiSurfaceIntersectionCurve.h"

#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "VekError.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekMathCubicX.h"
#include "VekMathHermite.h"
#include "VekMathInterval.h"
#include "VekMathPiecewiseXDel.h"
#include "VekMathSetOfPointsND.h"
#include "VekMultiSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekReadMultiSurfaces.h"
#include "VekReportIf.h"
#include "VekSplineCurve.h"
#include "VekString.h"
#include "VekSurface.h"
#include "VekTimedOperator.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"
#include "pelmora/projection/VekInclusionPtMultiSurf.h"

VekCubicMultiSurfaceIntersectionCurve::VekCubicMultiSurfaceIntersectionCurve(VekGeoFactory* factory)
    : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekCubicMultiSurfaceIntersectionCurve, VekGeoOperator)

namespace {

class VekCubicMultiSurfaceIntersectionCurveImp
    : public VekTimedOperator<VekCubicMultiSurfaceIntersectionCurve, "VekCubicMultiSurfaceIntersectionCurve"> {
 public:
  VekCubicMultiSurfaceIntersectionCurveImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekMultiSurface* first, VekMultiSurface* second)
      : VekTimedOperator(configuration, factory), grids_{first, second} {}
  ~VekCubicMultiSurfaceIntersectionCurveImp() override { Reset(); }

  void SetPoints(const VekListPtrVekMathPoint* points) override {
    if (!points) return VekOzmnull();
    points_.clear();
    for (const VekMathPoint* point : *points)
      if (point) points_.push_back(*point);
  }
  void SetParameters(const VekRawColldouble* parameters) override {
    if (!parameters) return VekOzmnull();
    params_.assign(parameters->begin(), parameters->end());
  }
  // The functions still belong to the operator: the pointers are good until the next Run or the
  // operator's end, and null if no curve was made.
  void GetCoordinateFunctions(const VekMathPiecewiseXDel*& x, const VekMathPiecewiseXDel*& y,
                              const VekMathPiecewiseXDel*& z) override {
    x = functions_[0].get(), y = functions_[1].get(), z = functions_[2].get();
  }
  void GetCurves(VekListPtrVekCurve* curves) override {
    if (!curves) return VekOzmnull();
    for (VekCurve* curve : curves_) curves->Append(curve);
    // The list stays filled for WriteOutput and ValidateOutput, but Reset no longer removes these
    // curves from the factory.
    ownsCurves_ = false;
  }

  void Dump(VekOzmOutput& out) override {
    VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
    out << " number of Points to project : " << static_cast<int>(points_.size()) << "\n Parameter ";
    for (const double param : params_) out << " " << param;
    for (const int k : {0, 1})
      out << "\n Nb of Surfaces U on " << k + 1 << "= " << grids_[k]->GetNumberOfSurfacesU()
          << "\n Nb of Surfaces V on " << k + 1 << "= " << grids_[k]->GetNumberOfSurfacesV();
    out << "\n";
  }
  void DumpOutput(VekOzmOutput& out) override {
    constexpr int kSamples = 20;
    for (int i = 0; i <= kSamples && functions_[0]; ++i) {
      // The curve ends at the third parameter from the back, before the two extra ones.
      const double t = std::lerp(params_.front(), params_[params_.size() - 3], i / double{kSamples});
      out << t << ":";
      for (const auto& function : functions_) out << " " << function->Eval(t);
      out << "\n";
    }
  }
  // Read takes the items in this same order, so a change here needs the same change there.
  void WriteInput(VekOzmStream& stream) override {
    VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
    for (const VekMultiSurface* grid : grids_) grid->Stream(stream);
    stream.WriteLong(static_cast<int>(points_.size()));
    for (const VekMathPoint& point : points_) stream.WritePoint(point);
    stream.WriteLong(static_cast<int>(params_.size()));
    for (const double param : params_) stream.WriteDouble(param);
  }
  static VekOzmOperator* Read(VekOzmStream& stream) {
    VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
    VekMultiSurface* grids[2];
    std::optional<VekScaledInput> input = VekReadMultiSurfaces(stream, "VekCubicMultiSurfaceIntersectionCurve", grids);
    if (!input) return nullptr;
    auto op =
        std::make_unique<VekCubicMultiSurfaceIntersectionCurveImp>(input->factory, configuration, grids[0], grids[1]);
    // Points and parameters are filled in directly, past the setters; RunOperator checks them
    // later like any other input.
    op->points_.resize(static_cast<size_t>(stream.ReadCount()));
    for (VekMathPoint& point : op->points_) VekGeoQBRScaleManager::ReadPoint(input->scale.get(), stream, point);
    op->params_.resize(static_cast<size_t>(stream.ReadCount()));
    for (double& param : op->params_) VekGeoQBRScaleManager::ReadDouble(input->scale.get(), stream, 1, param);
    return input->HandOver(std::move(op));
  }
  void WriteOutput(VekOzmStream& stream) override {
    stream.WriteLong(static_cast<int>(curves_.size()));
    // One middle point represents each curve in the record; ValidateOutput compares the same
    // points, within the resolution.
    for (const VekCurve* curve : curves_) stream.WritePoint(EvalMiddle(*curve));
  }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    const int count = stream.ReadCount();
    bool isSame = count == static_cast<int>(curves_.size());
    for (int i = 0; i < count && isSame; ++i) {
      const VekMathPoint recorded =
          VekGeoQBRScaleManager::ReadPoint(VekGeoQBRScaleManager::GetScaleManager(this), stream);
      isSame = recorded.DistanceTo(EvalMiddle(*curves_[static_cast<size_t>(i)])) <= GetFactory()->GetResolution();
    }
    if (!isSame) out << "The curves differ\n";
    return isSame;
  }

 protected:
  // Returns 1 even if no curve could be made, so a caller has to look at the results to see
  // whether it worked.
  int RunOperator() override {
    Reset();
    if (VekReportIf(!GetFactory())) return 1;
    constexpr size_t kLeast = 4;  // two points of the curve, and two more
    bool isIncreasing = points_.size() >= kLeast && params_.size() == points_.size();
    // Only the curve's own parameters must increase: with six of them the first four are compared,
    // and the last two may have any value.
    for (size_t i = 1; isIncreasing && i + 2 < params_.size(); ++i) isIncreasing = params_[i] > params_[i - 1];
    // This stands outside the try block, so the handler below does not flush an input error.
    if (!isIncreasing)
      VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "Parameters", "Run", "VekCubicMultiSurfaceIntersectionCurve");
    try {
      if (ComputeTangents()) CreateCubicCurves();
    } catch (VekError::ThrowSmartPtr& error) {
      // Cleared before the error is judged, so that even a rethrow leaves no half-made results
      // behind.
      Reset();
      if (VekEndsTheRun(error.Get())) throw;
      Flush(error);
    }
    return 1;
  }

 private:
  // Curves already handed over are only forgotten, the others are removed from the factory. Points
  // and parameters stay, so the operator can run again.
  void Reset() {
    for (VekCurve* curve : curves_)
      if (ownsCurves_) GetFactory()->Remove(curve);
    curves_.clear(), tangents_.clear();
    for (auto& function : functions_) function.reset();
    ownsCurves_ = true;
  }

  static VekMathPoint EvalMiddle(const VekCurve& curve) {
    VekCrvParam middle;
    middle.SetParam(0.5, curve.GetLimits());
    return curve.EvalPoint(middle);
  }

  // The unit tangents of the intersection at the points of the curve.
  bool ComputeTangents() {
    const VekTolerance& tolerance = GetModelTolerance();
    const double resolution = tolerance.Resolution();
    length_ = 0;
    const size_t n = points_.size() - 2;
    for (size_t i = 0; i < n; ++i) {
      CheckInterrupt(static_cast<int>(i), static_cast<int>(n));
      const VekSurface* surfaces[2];
      const VekMathFunctionXY* equations[2][3];
      double x[4];
      for (const int side : {0, 1}) {
        VekInclusionPtMultiSurf inclusion(GetFactory(), configuration_.Get(), points_[i], grids_[side]);
        constexpr double kNear = 10;  // in resolutions
        // A point may lie slightly off the grids, by up to ten resolutions. If it finds no place
        // on one of them, the whole run gives no curves.
        inclusion.SetTolerance(kNear * resolution);
        inclusion.Run();
        inclusion.BeginningPoint();
        if (!inclusion.NextPoint()) return false;
        int cell[2];
        VekSurLimits unused;
        // x holds u and v on the first surface, then u and v on the second, each in the parameters
        // of the cell found.
        inclusion.GetSolution(cell[0], cell[1], x[2 * side], x[2 * side + 1]);
        surfaces[side] = grids_[side]->GetSurface(cell[0], cell[1], unused);
        surfaces[side]->GetEquation(equations[side][0], equations[side][1], equations[side][2]);
      }
      VekFunctionIntersectionSurSur system(configuration_.Get(), equations[0], equations[1], resolution, resolution,
                                           tolerance);
      std::vector<double> found(4 * static_cast<size_t>(system.MaxNumTangents()));
      int count = 0;
      system.EvalTangents(x, count, found.data());
      // The last point of the curve takes its chord from the point before it, not from the extra
      // points that follow.
      const VekMathVector chord = i + 1 < n ? points_[i + 1] - points_[i] : points_[i] - points_[i - 1];
      if (i + 1 < n) length_ += chord.Norm();
      VekMathVector alongU, alongV, tangent;
      surfaces[0]->EvalFirstDeriv(surfaces[0]->CreateParam(x[0], x[1]), alongU, alongV);
      // Where branches cross, the first one counts unless it makes more than 60 degrees with the chord.
      constexpr double kAside = 0.5;
      for (int k = 0; k < count; ++k) {
        // Each tangent takes four numbers; the first two are its steps in u and v on the first
        // surface, and that surface's derivatives turn them into a vector in space.
        const double* const t = &found[4 * static_cast<size_t>(k)];
        tangent = alongU * t[0] + alongV * t[1];
        // If no branch comes within 60 degrees of the chord, the last one tried remains.
        if (std::fabs(tangent * chord) > kAside * tangent.Norm() * chord.Norm()) break;
      }
      if (count == 0 || !(tangent.Norm() > 0)) tangent = chord;
      // The sign of a tangent from the system is arbitrary, so it is turned to point the way the
      // points run. Otherwise the cubics would loop back.
      if (tangent * chord < 0) tangent = tangent * -1;
      tangent.Normalize();
      tangents_.push_back(tangent);
    }
    return true;
  }

  void CreateCubicCurves() {
    const size_t n = tangents_.size();
    // Turns unit tangents into derivatives by the parameter: chords of 6 in all over parameters
    // from 0 to 3 give a speed of 2.
    const double speed = length_ / (params_[n - 1] - params_[0]);
    for (int k = 0; k < 3; ++k) {
      std::vector<const VekMathFunctionX*> pieces;
      for (size_t i = 0; i + 1 < n; ++i) {
        double c[4];
        // Each cubic runs from 0 to the length of its span, not over the global parameters. It is
        // made from both end points and both end derivatives, so neighbours meet with the same
        // position and first derivative.
        VekMathPointsToCubic(points_[i][k], speed * tangents_[i][k], points_[i + 1][k], speed * tangents_[i + 1][k],
                             params_[i + 1] - params_[i], c);
        pieces.push_back(new VekMathCubicX(c));
      }
      functions_[k] = std::make_unique<VekMathPiecewiseXDel>(static_cast<int>(n - 1), params_.data(), pieces.data());
    }
    for (size_t i = 0; i + 1 < n; ++i) {
      VekMathSetOfPointsND params(1),
          rows[3] = {VekMathSetOfPointsND(3), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3)};
      const double length = params_[i + 1] - params_[i];
      for (const double at : {0., length}) {
        const double t = params_[i] + at;
        params.AddPoint(&t);
        double jets[3][3];
        for (int k = 0; k < 3; ++k) {
          VekMathInterval unused;
          // The second derivative can jump from one piece to the next, so both ends are read from
          // this very piece, at 0 and at its length, while the spline's row gets the global
          // parameter t.
          const VekMathFunctionX* const piece = functions_[k]->GetPiece(static_cast<int>(i), unused);
          jets[0][k] = piece->Eval(at), jets[1][k] = piece->EvalFirstDeriv(at), jets[2][k] = piece->EvalSecondDeriv(at);
        }
        for (int order = 0; order < 3; ++order) rows[order].AddPoint(jets[order]);
      }
      curves_.push_back(GetFactory()->CreateSpline(params, rows[0], rows[1], rows[2]));
    }
  }

  VekMultiSurface* const grids_[2];
  std::vector<VekMathPoint> points_;
  std::vector<double> params_;
  std::vector<VekMathVector> tangents_;
  // Sum of the chords between the curve's points, which ComputeTangents leaves for
  // CreateCubicCurves.
  double length_ = 0;
  std::unique_ptr<VekMathPiecewiseXDel> functions_[3];
  std::vector<VekCurve*> curves_;
  bool ownsCurves_ = true;
};

}  // namespace

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCubicMultiSurfaceIntersectionCurve(VekOzmStream& stream, short,
                                                                                       short) {
  return VekCubicMultiSurfaceIntersectionCurveImp::Read(stream);
}
// Registers the loader under the operator's name during static initialization, so that a recorded
// run can be read back.
static const VekReplayLoader loader("VekCubicMultiSurfaceIntersectionCurve",
                                    &VekLoadVekCubicMultiSurfaceIntersectionCurve, 1);

VekCubicMultiSurfaceIntersectionCurve* VekCreateCubicMultiSurfaceIntersectionCurve(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* first, VekMultiSurface* second) {
  if (!first || !second) return nullptr;
  return new VekCubicMultiSurfaceIntersectionCurveImp(factory, configuration, first, second);
}
