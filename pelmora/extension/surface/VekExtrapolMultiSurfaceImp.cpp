/*
 * Widens the limits of a grid of surfaces to a wanted box in u and v. RunOperator works out what
 * is missing on each side and asks the grid whether its surfaces already reach that far; if not,
 * LengthenBorders lengthens the border surfaces and the grid is asked again. The caller's grid is
 * changed in place and comes back as the result only on success. For a replay, Read rebuilds grid
 * and options from what WriteInput stored, and the operator then owns the grid.
 */
#include <algorithm>
#include <cmath>
#include <memory>

#include "VekError.h"
#include "VekFactoryTools.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekTimedOperator.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolMultiSurface.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekCheckMultiSurface.h"

VekExtrapolMultiSurface::VekExtrapolMultiSurface(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekExtrapolMultiSurface, VekGeoOperator)

namespace {

// Low u, low v, high u, high v, as all arrays of four here.
using Four = double[4];

class VekExtrapolMultiSurfaceImp : public VekTimedOperator<VekExtrapolMultiSurface, "VekExtrapolMultiSurface"> {
 public:
  VekExtrapolMultiSurfaceImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* grid,
                             const double* wanted, bool allowsMultiple, bool allowsOffsets)
      : VekTimedOperator(configuration, factory),
        grid_(grid),
        allowsMultiple_(allowsMultiple),
        allowsOffsets_(allowsOffsets) {
    std::copy(wanted, wanted + 4, wanted_);
  }

  uchar IsExtrapolated() override { return isExtrapolated_; }
  // Null also when nothing was missing, since the run then returns before isExtrapolated_ can be
  // set.
  VekMultiSurface* GetResult() override { return isExtrapolated_ ? grid_ : nullptr; }
  // Keeps a run to the limits alone: surfaces are not lengthened even when they fall short.
  void SetExtensionModeOn() override { onlyLimits_ = true; }

  void Dump(VekOzmOutput& out) override {
    VekGeoOperator::Dump(out);
    if (grid_) grid_->Dump(out);
    out << "Required limits: u " << wanted_[0] << " to " << wanted_[2] << ", v " << wanted_[1] << " to " << wanted_[3]
        << "\n";
  }
  void DumpOutput(VekOzmOutput& out) override {
    if (isExtrapolated_)
      grid_->Dump(out);
    else
      out << "There is no result multi-surface.\n";
  }
  VekCheckDiagnostic CheckInput(VekOzmOutput&) override { return Check(grid_); }
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return Check(GetResult()); }
  void WriteInput(VekOzmStream& stream) override {
    VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
    stream.WriteLong(grid_->GetNumberOfSurfacesU(), "NbU");
    stream.WriteLong(grid_->GetNumberOfSurfacesV(), "NbV");
    VekGeometryPack pack(configuration_.Get(), nullptr);
    // Read takes the surfaces from the pack in sequence, so both must go through u outside and v
    // inside.
    for (int i = 0; i < grid_->GetNumberOfSurfacesU(); ++i)
      for (int j = 0; j < grid_->GetNumberOfSurfacesV(); ++j) {
        VekSurLimits limits;
        const VekSurface* surface = grid_->GetSurface(i, j, limits);
        pack.AddSurface(surface, limits);
      }
    pack.Stream(stream);
    stream.WriteDouble(wanted_, 4, "Limits");
    for (const bool flag : {allowsMultiple_, allowsOffsets_, onlyLimits_}) stream.WriteBoolean(flag, "Option");
  }
  static VekOzmOperator* Read(VekOzmStream& stream) {
    VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
    int count[2];
    for (int& n : count) stream.ReadLong(n);
    VekPackedInput input(stream, configuration);
    // One surface is needed for each cell, as the loops below take them without asking how many
    // are left.
    if (VekReportIf(!input.factory || count[0] < 1 || input.pack.GetNumberOfSurfaces() != count[0] * count[1]))
      return nullptr;
    auto grid = std::make_unique<VekMultiSurface>(count[0], count[1]);
    for (int i = 0; i < count[0]; ++i)
      for (int j = 0; j < count[1]; ++j) {
        VekSurLimits limits;
        VekSurface* surface = input.pack.GetSurface(limits);
        grid->SetSurface(i, j, surface, limits);
      }
    Four wanted;
    stream.ReadDouble(wanted, 4);
    for (double& value : wanted) value *= input.GetRatio();
    uchar flags[3];
    for (uchar& flag : flags) stream.ReadBoolean(flag);
    auto op = std::make_unique<VekExtrapolMultiSurfaceImp>(input.factory, configuration, grid.get(), wanted,
                                                           flags[0] != 0, flags[1] != 0);
    // The constructor keeps only a plain pointer, so the operator must take over ownership here,
    // or the grid would be destroyed when Read returns.
    op->owned_ = std::move(grid);
    if (flags[2]) op->SetExtensionModeOn();
    return input.HandOver(std::move(op));
  }
  void WriteOutput(VekOzmStream& stream) override {
    Four limits;
    grid_->GetGlobalLimits(limits[0], limits[1], limits[2], limits[3]);
    stream.WriteDouble(limits, 4, "Limits");
  }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    Four recorded, present;
    stream.ReadDouble(recorded, 4);
    grid_->GetGlobalLimits(present[0], present[1], present[2], present[3]);
    const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
    // Recorded limits are brought to the present scale first: 10 at a ratio of 2 must now be 20,
    // within Resolution.
    for (int k = 0; k < 4; ++k)
      if (std::fabs(recorded[k] * (scale ? scale->GetScaleRatio() : 1) - present[k]) >
          GetModelTolerance().Resolution()) {
        out << "The limits of the multi-surface differ\n";
        return 0;
      }
    return 1;
  }

 protected:
  // Without a grid nothing is recorded, and WriteInput counts on that when it uses grid_ untested.
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override {
    return grid_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, 1) : nullptr;
  }
  int RunOperator() override {  // 1 when the grid was extended as far as wanted
    isExtrapolated_ = false;
    if (VekReportIf(!GetFactory() || !grid_)) return 0;
    const double resolution = GetModelTolerance().Resolution();
    // Written as a negation so that a NaN among the wanted limits is refused too, along with an
    // empty or reversed box.
    if (!(wanted_[2] > wanted_[0] + resolution && wanted_[3] > wanted_[1] + resolution)) return 0;
    Four now, missing;
    grid_->GetGlobalLimits(now[0], now[1], now[2], now[3]);
    for (int k = 0; k < 4; ++k) {
      // Positive where the wanted limit lies outside the present one: with u from 0 to 10, wanted
      // -2 to 8 gives 2 low and -2 high. The next line turns -2 into 0, so limits are not reduced,
      // and lifts a small gap above Epsg to the resolution.
      missing[k] = k < 2 ? now[k] - wanted_[k] : wanted_[k] - now[k];
      missing[k] = missing[k] > GetModelTolerance().Epsg() ? std::max(missing[k], resolution) : 0;
    }
    if (*std::max_element(missing, missing + 4) == 0) return 0;
    // Asked a second time after LengthenBorders, when the surfaces may reach further.
    const auto reaches = [&] { return grid_->CanExtendLimits(missing[0], missing[1], missing[2], missing[3]) != 0; };
    isExtrapolated_ = reaches();
    if (!isExtrapolated_ && !onlyLimits_ && LengthenBorders(missing)) isExtrapolated_ = reaches();
    // Called whether or not reaches() held, so the grid may have changed although GetResult gives
    // null.
    grid_->ExtendLimits(missing[0], missing[1], missing[2], missing[3]);
    return isExtrapolated_;
  }

 private:
  VekCheckDiagnostic Check(VekMultiSurface* grid) const {
    return grid && VekCheckMultiSurface(grid, GetFactory(), configuration_.Get()) ? VekCheckOK : VekCheckError;
  }
  // An offset surface counts only if its direct reference is a NURBS surface; an offset of an
  // offset is refused.
  bool CanBeLengthened(const VekSurface& surface) const {
    if (surface.IsATypeOf(VekNurbsSurface::kType)) return true;
    return allowsOffsets_ && surface.IsATypeOf(VekOffsetSurface::kType) &&
           static_cast<const VekOffsetSurface&>(surface).GetReferenceSurface()->IsATypeOf(VekNurbsSurface::kType);
  }
  // False when a surface cannot be lengthened; those before it then are longer, which does no harm.
  bool LengthenBorders(const Four& missing) const {
    // allowsMultiple_ matters only for more than one cell; a single surface is lengthened without
    // it.
    const int count[] = {grid_->GetNumberOfSurfacesU(), grid_->GetNumberOfSurfacesV()};
    if (count[0] * count[1] > 1 && !allowsMultiple_) return false;
    constexpr VekExtrapolSurface::VekSurfaceSide kSides[] = {VekExtrapolSurface::LowU, VekExtrapolSurface::LowV,
                                                             VekExtrapolSurface::HighU, VekExtrapolSurface::HighV};
    // Runs through the sides in the order of missing and kSides. Side 2 is high u, so in a grid of
    // 3 by 2 it lengthens (2,0) and (2,1), the last surfaces in u all along v.
    for (int side = 0; side < 4; ++side) {
      const int k = side % 2;  // 0: u grows
      // A closed direction has no free border to lengthen.
      if (missing[side] == 0 || (k == 0 ? grid_->IsC0ClosedU() : grid_->IsC0ClosedV())) continue;
      for (int along = 0; along < count[1 - k]; ++along) {
        const int border = side < 2 ? 0 : count[k] - 1;
        VekSurLimits used;
        VekSurface* surface = grid_->GetSurface(k == 0 ? border : along, k == 0 ? along : border, used);
        if (!surface || !CanBeLengthened(*surface)) return false;
        const VekMathVector2D by(k == 0 ? missing[side] : 0, k == 1 ? missing[side] : 0);
        const VekSurParam from = side < 2 ? used.GetLow() : used.GetHigh();
        try {
          VekExtrapolSurface(GetFactory(), surface, &from, kSides[side], by, 0, configuration_.Get(),
                             VekExtrapolSurface::ParameterForm)
              .Run();
        } catch (VekError::ThrowSmartPtr& error) {
          // Errors that must end the whole run go on up; others only mean that this surface could
          // not be lengthened.
          if (VekEndsTheRun(error.Get())) throw;
          return false;
        }
      }
    }
    return true;
  }

  VekMultiSurface* grid_;
  std::unique_ptr<VekMultiSurface> owned_;  // of a replay
  bool allowsMultiple_, allowsOffsets_, onlyLimits_ = false, isExtrapolated_ = false;
  Four wanted_;
};

}  // namespace

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtrapolMultiSurface(VekOzmStream& stream, short, short) {
  return VekExtrapolMultiSurfaceImp::Read(stream);
}
static const VekReplayLoader loader("VekExtrapolMultiSurface", &VekLoadVekExtrapolMultiSurface);

VekExtrapolMultiSurface* CreateExtrapolation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekMultiSurface* grid, const double limits[4], unsigned char multiple,
                                             unsigned char offsetNurbs) {
  // Only the limits are tested here, and the constructor copies them, so the array need not
  // outlive the call. A missing factory or grid is left to RunOperator.
  if (VekReportMissingItems(4, limits)) return nullptr;
  return new VekExtrapolMultiSurfaceImp(factory, configuration, grid, limits, multiple != 0, offsetNurbs != 0);
}
