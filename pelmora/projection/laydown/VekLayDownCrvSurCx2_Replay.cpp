// Record, replay, check and dumps of the lay-down.

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <memory>
#include <vector>

#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLayDownResult.h"
#include "VekMultiSurface.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPointOnSurface.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  kHasDistance = 2,
  kHasPack = 3,
  kHasConfiguration = 4,
  kHasFarthestPlace = 5,
  kHasOneCurve = 6,
  kHasExpansion = 7,
  kHasKeptCurves = 8,
  // The loader is registered with this number, so it has to rise whenever an item is added to the
  // record.
  kNewest = 8,
};

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekLayDownCrvSurCx2::GetOperatorId() { return VekIdOf<"VekLayDownCrvSur">(); }
VekGeoOpTimer* VekLayDownCrvSurCx2::GetTimer() { return VekTimerOf<"VekLayDownCrvSur">(); }

namespace {

// Calls an action with the surface and the limits of each cell, those of a row after each other.
template <class Action>
void ForEachCell(const VekMultiSurface& surfaces, Action action) {
  // V runs fastest. Read depends on this order when it turns a running number back into a cell.
  for (int iu = 0; iu < surfaces.GetNumberOfSurfacesU(); ++iu)
    for (int iv = 0; iv < surfaces.GetNumberOfSurfacesV(); ++iv) {
      VekSurLimits limits;
      VekSurface* const surface = surfaces.GetSurface(iu, iv, limits);
      action(surface, limits);
    }
}

}  // namespace

// --- Inputs

void VekLayDownCrvSurCx2::WriteInput(VekOzmStream& stream) {
  if (!given_) return VekOzmnull();
  // The order of the items from here on is the format of the record. Read takes them in the same
  // order, so a new item belongs at the end, under a new version.
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(static_cast<int>(curves_.size()));
  stream.WriteLong(given_->GetNumberOfSurfacesU()), stream.WriteLong(given_->GetNumberOfSurfacesV());
  // Curves come first, then the surfaces cell by cell. With 2 curves and a grid of 2 by 3, the
  // surface of cell (1, 2) has index 2 + 1 * 3 + 2 = 7.
  std::vector<VekGeometry*> geometry(curves_.begin(), curves_.end());
  ForEachCell(*given_, [&](VekSurface* surface, const VekSurLimits&) { geometry.push_back(surface); });
  stream.WriteGeometryZ9(geometry.data(), static_cast<int>(geometry.size()), "InputGeometry");
  // The limits follow the geometry because they are read with the help of their surface, which
  // must exist by then.
  ForEachCell(*given_,
              [&](VekSurface* surface, const VekSurLimits& limits) { stream.WriteSurLimits(limits, surface); });
  // The number is written even when no distance was given, so the reader can take both items
  // without a condition.
  stream.WriteBoolean(allowed_.has_value()), stream.WriteDouble(allowed_.value_or(0));
  stream.WriteBoolean(limits_.has_value());
  // limits_ comes from the constructor for one curve, so the first curve is the one they belong
  // to.
  if (limits_) stream.WriteCrvLimits(*limits_, curves_.front());
  stream.WriteBoolean(expandsDomain_), stream.WriteBoolean(keepsInputs_);
}

VekLayDownCrvSurCx2* VekLayDownCrvSurCx2::Read(VekOzmStream& stream, int version) {
  VekSoftwareConfiguration* configuration = nullptr;
  // Older records carry no configuration, so one is made here and handed to the stream.
  if (version >= kHasConfiguration) {
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
  } else {
    configuration = VekCreateSoftwareConfiguration(2);
    stream.KeepConfiguration(configuration);
  }
  // The counts are read from left to right, as they were written; changing the order of the names
  // would mix them up.
  const int count = stream.ReadCount(), nU = stream.ReadCount(), nV = stream.ReadCount();
  // Past this test there is at least one curve and one cell, which the branch for one curve needs
  // when it takes curve 1 and cell (0, 0).
  if (VekReportIf(count == 0 || nU == 0 || nV == 0)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekLayDownCrvSur", count + nU * nV);
  if (!input.geometry) return nullptr;
  VekListPtrVekCurve curves;
  for (int i = 0; i < count; ++i) curves.Append(VekReadAs<VekCurve>(input.all[static_cast<size_t>(i)]));
  VekMultiSurface surfaces(nU, nV);
  for (int i = 0; i < nU * nV; ++i) {
    auto* const surface = VekReadAs<VekSurface>(input.all[static_cast<size_t>(count + i)]);
    const VekSurLimits limits = ScaleManager::ReadSurLimits(input.scale.get(), stream, surface);
    // Undoes the order of writing: with 3 cells in V, number 5 becomes row 5 / 3 = 1 and column 5
    // % 3 = 2.
    surfaces.SetSurface(i / nV, i % nV, surface, limits);
  }
  // These are the values for records too old to hold the items: no distance, the constructor with
  // lists, and both options off.
  uchar isAllowed = 0, isOneCurve = 0, expands = 0, keeps = 0;
  double allowed = 0;
  if (version >= kHasDistance) {
    stream.ReadBoolean(isAllowed);
    ScaleManager::ReadDouble(input.scale.get(), stream, 1, allowed);
  }
  if (version >= kHasOneCurve) stream.ReadBoolean(isOneCurve);
  std::unique_ptr<VekLayDownCrvSurCx2> op;
  if (isOneCurve) {
    // The list counts from 1, so this is the first curve. Its limits are in the record only when
    // the flag is set.
    const VekCrvLimits onCurve = ScaleManager::ReadCrvLimits(input.scale.get(), stream, curves[1]);
    VekSurLimits onSurface;
    VekSurface* const surface = surfaces.GetSurface(0, 0, onSurface);
    op = std::make_unique<VekLayDownCrvSurCx2>(input.factory, configuration, curves[1], onCurve, surface, onSurface);
  } else {
    op = std::make_unique<VekLayDownCrvSurCx2>(input.factory, configuration, &curves, &surfaces);
  }
  if (version >= kHasExpansion) stream.ReadBoolean(expands);
  if (version >= kHasKeptCurves) stream.ReadBoolean(keeps);
  // Without the flag the number is a mere filler and must not reach the operator, where any value
  // counts as given.
  if (isAllowed) op->SetLayDownDistance(allowed);
  op->SetExpandDomain(expands != 0), op->SetKeepInvariantInputCurveMode(keeps != 0);
  return input.HandOver(std::move(op));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekLayDownCrvSur(VekOzmStream& stream, short, short version) {
  return VekLayDownCrvSurCx2::Read(stream, version);
}
// The object registers the loader when the library is loaded, before any record is read.
static const VekReplayLoader loader("VekLayDownCrvSur", &VekLoadVekLayDownCrvSur, kNewest);

// --- Results

std::vector<VekPCurve*> VekLayDownCrvSurCx2::GetImages(std::vector<VekCrvLimits>& limits) {
  std::vector<VekPCurve*> images;
  for (BeginningCurve(); NextCurve();) {
    VekSurface* support;
    VekCrvLimits onImage;
    VekPCurve* const image = GetCurve(support, onImage);
    // A result without an image is left out of both lists, so that images and limits keep matching
    // index by index.
    if (!image) continue;
    images.push_back(image), limits.push_back(onImage);
  }
  // The walk uses the position of the operator itself. It is put back to the beginning, and a
  // caller in the middle of its own walk loses its place.
  BeginningCurve();
  return images;
}

void VekLayDownCrvSurCx2::WriteOutput(VekOzmStream& stream) {
  std::vector<VekCrvLimits> limits;
  const std::vector<VekPCurve*> images = GetImages(limits);
  // ValidateOutput and DumpOutput read these items in this order. The geometry follows only if
  // there are images, and the readers use the count to know that.
  stream.WriteLong(static_cast<int>(images.size()));
  stream.WriteDouble(farthest_.distance);
  for (const int index : {farthest_.curve, farthest_.iu, farthest_.iv}) stream.WriteLong(index);
  if (images.empty()) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (size_t i = 0; i < images.size(); ++i) pack.AddCurve(images[i], limits[i]);
  pack.Stream(stream);
}

uchar VekLayDownCrvSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const int count = stream.Read<int>();
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  if (VekReportIf(!GetFactory())) return 0;
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // With a scale in use, a configuration reported as closed ends the validation with 0 before
  // anything is compared.
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 0;
  const double resolution = GetFactory()->GetResolution();
  uchar agrees = 1;
  if (version >= kHasFarthestPlace) {
    double distance;
    ScaleManager::ReadDouble(scale, stream, 1, distance, "Maximum Distance");
    // Read to move the stream on to the next item; a different curve is not held against the
    // result.
    stream.Read<int>();  // the curve
    const int iu = stream.Read<int>();
    const int iv = stream.Read<int>();
    // Without a place on either side there is nothing to compare, and this does not count as a
    // difference.
    if (iu == -1 || iv == -1 || farthest_.distance < 0) {
      out << " !! not stored index !! \n";
    } else {
      // With a resolution of 0.001 and a recorded distance of 0.020, a new one of 0.024 passes and
      // one of 0.026 does not. A smaller distance outside the range is called better in the text
      // but is a difference all the same.
      if (std::fabs(distance - farthest_.distance) > 5 * resolution) {
        out << " !! Max distance is different!! \n"
            << (farthest_.distance <= distance ? " +++ The new distance is better than the reference one +++\n"
                                               : " --- The new distance is worse than the reference one --- \n");
        agrees = 0;
      }
      // Where all places are equally far within the resolution, rounding chooses one.
      if (std::max(distance, farthest_.distance) > resolution)
        for (const bool isDifferent : {iu != farthest_.iu, iv != farthest_.iv})
          if (isDifferent) out << " !! Surface Where max dist is reached is different!! \n", agrees = 0;
    }
  }
  if (count == GetNumberOfCurves()) {
    if (agrees) out << " @@ Same numbers of curve solution.\n @@ Same Distance.\n";
  } else {
    out << " !! Number of curves solution are different. !! \n";
    agrees = 0;
  }
  // Older records hold the curves in another form, and those are not compared here.
  if (version < kHasPack || count == 0) return agrees;
  VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
  // The recorded curves are taken from the stream even when this run has none to set against them.
  recorded.UnStream(stream, scale ? VekGeometryPack::XScaleReference : VekGeometryPack::XScaleNone);
  if (results_.empty()) return agrees;
  std::vector<VekCrvLimits> limits;
  const std::vector<VekPCurve*> images = GetImages(limits);
  for (size_t i = 0; i < images.size(); ++i) current.AddCurve(images[i], limits[i]);
  // The curves are compared only if the earlier tests found no difference, so their messages are
  // missing from the output otherwise.
  return agrees && current.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
}

VekOzmOperator::VekCheckDiagnostic VekLayDownCrvSurCx2::CheckOutput(VekOzmOutput&) {
  // A run without results passes, since there is nothing that could have a gap.
  return results_.empty() || CheckResultCurves() ? VekCheckOK : VekCheckError;
}

// Whether the results of each curve cover it without a gap, and stay near it.
bool VekLayDownCrvSurCx2::CheckResultCurves() {
  constexpr int kSamples = 20;
  VekOzmOutput& out = VekOzmOutput::GetOut();
  const double resolution = GetFactory()->GetResolution();
  // With a resolution of 0.001 the bound is 0.03, which stands for a gap of about 0.17. From the
  // level below on, it also grows with the scale of the model.
  double largestGap = 30 * resolution;  // squared
  if (GetOzmLevel(configuration_.Get(), "VekLayDownCrvSurCx2::CheckResultCurves") >=
      VekOzmVersionLevel_Sweep_XScaleR31SP1)
    largestGap *= GetModelTolerance().Scale();
  // Puts the walk back to the beginning before leaving, as a check must not leave the operator in
  // the middle of its results.
  const auto fail = [&](const char* text, double value) {
    out << "VekLayDownCrvSur : ERROR CHECK : " << text << value << "\n";
    BeginningCurve();
    return false;
  };
  for (size_t i = 0; i < curves_.size(); ++i) {
    const int rank = static_cast<int>(i) + 1;
    const VekCrvLimits limits = GetLimits(i);
    const VekMathPoint from = curves_[i]->EvalPoint(limits.GetLow()), to = curves_[i]->EvalPoint(limits.GetHigh());
    VekMathPoint first, last;
    double distance = 0;
    bool hasResult = false, isContinuous = true;
    for (BeginningCurve(); NextCurve();) {
      // Results of all curves are in one list, so the whole list is walked for each curve. Its own
      // pieces follow each other there, which makes last the end of the piece before.
      if (GetInputCurveIndex() != static_cast<int>(i)) continue;
      VekSurface* surface = nullptr;
      VekCrvLimits onImage;
      const VekPCurve* const image = GetCurve(surface, onImage);
      if (!image) {
        BeginningCurve();
        return false;
      }
      const VekMathPoint start = image->EvalPoint(onImage.GetLow());
      // The two sides of a gap are left as points in the factory. The check goes on, so that
      // missing ends and large distances are reported first.
      if (hasResult && start.DistanceTo(last) > resolution) {
        GetFactory()->CreateCartesianPoint(start), GetFactory()->CreateCartesianPoint(last);
        isContinuous = false;
      }
      if (!hasResult) first = start;
      hasResult = true;
      last = image->EvalPoint(onImage.GetHigh());
      // A line whose ends meet is no fault on a surface closed in the matching direction, where a
      // full turn ends at its start.
      if (image->IsATypeOf(VekPLine::kType) && start.DistanceTo(last) < resolution) {
        const VekIsoParameter kind = static_cast<const VekPLine*>(image)->GetIsoParameter();
        if ((kind == 1 && !surface->IsClosedU()) || (kind == 2 && !surface->IsClosedV()))
          return fail("solution curve smaller than resolution", rank);
      }
      // The operator is created without running it, because its limits have to be set first. It
      // then serves for each sample of this image with a new point.
      const std::unique_ptr<VekDistanceMinPtCrv> nearest(
          VekCreateDistanceMin(GetFactory(), configuration_.Get(), start, curves_[i], VekSkillUnrun));
      nearest->SetLimits(limits);
      for (int k = 0; k < kSamples; ++k) {
        VekCrvParam at;
        // The samples include both ends: k = 0 gives share 0 and k = 19 gives 19 / 19 = 1. The
        // braces make the divisor a double; with integers every share but the last would be 0.
        at.SetParam(k / double{kSamples - 1}, onImage.GetLow(), onImage.GetHigh());
        nearest->SetPoint(image->EvalPoint(at));
        nearest->Run();
        // The largest value over the pieces of this curve so far. It comes from samples, so the
        // true distance can be larger between them.
        distance = std::max(distance, nearest->GetDistance());
      }
    }
    // A curve of no length has no results and passes.
    if (!hasResult) continue;
    // Both bounds must be exceeded. With a resolution of 0.001, scale 1 and a tried distance of
    // 0.1, a gap of 0.15 passes because its square 0.0225 is below 0.03, while 0.2 fails with
    // 0.04.
    for (const double gap : {from.DistanceTo(first), to.DistanceTo(last)})
      if (gap > tried_ && gap * gap > largestGap) return fail("Uncompleted solution at the end of curve n", rank);
    // With a resolution of 0.001 and a tried distance of 0.01, a distance of 0.005 is silent, 0.03
    // gives a warning and the check goes on, and 0.07 is an error as it is above 0.06.
    if (distance > tried_ + resolution) {
      if (distance >= 60 * resolution) return fail("Distance is too big and is ", distance);
      out << "VekLayDownCrvSur : WARNING CHECK : Distance is too big and is " << distance << "\n";
    }
    if (!isContinuous) {
      out << "VekLayDownCrvSur : ERROR CHECK : Discontinuity inside the list of projected curves\n";
      BeginningCurve();
      return false;
    }
  }
  BeginningCurve();
  return true;
}

// --- Dumps

// For developers: inputs, cells in a checkerboard, and results.
void VekLayDownCrvSurCx2::Show() {
  const auto show = [](const VekGeometry* object, int r, int g, int b) {
    VekOzmDebug::PutColor(object, r, g, b);
    VekOzmDebug::Show(object);
  };
  for (const VekCurve* curve : curves_) show(curve, 1, 1, 1);
  int cell = 0;
  const int nV = surfaces_->GetNumberOfSurfacesV();
  ForEachCell(*surfaces_, [&](const VekSurface* surface, const VekSurLimits&) {
    // Row and column are added, so neighbours differ. With 3 cells in V, cell 4 gives 1 + 1 and is
    // green, cell 5 gives 1 + 2 and is red.
    const bool isEven = (cell / nV + cell % nV) % 2 == 0;
    show(surface, isEven ? 0 : 15, isEven ? 15 : 0, 0);
    ++cell;
  });
  std::vector<VekCrvLimits> limits;
  for (const VekPCurve* image : GetImages(limits)) VekOzmDebug::Show(image);
}

void VekLayDownCrvSurCx2::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  if (!given_) return VekOzmnull();
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekLayDownCrvSurCx2::Dump")
      << "\n Nb of Curves to project : " << static_cast<int>(curves_.size()) << "\n";
  for (size_t i = 0; i < curves_.size(); ++i) {
    // A dump must also work for incomplete inputs, and GetLimits would go through the null
    // pointer.
    if (!curves_[i]) continue;
    const VekCrvLimits limits = GetLimits(i);
    out << "Crv " << static_cast<int>(i) + 1 << ": " << curves_[i]->GetPersistentTag() << " [" << limits.GetLowParam()
        << ", " << limits.GetHighParam() << "]\n";
  }
  const int nU = given_->GetNumberOfSurfacesU(), nV = given_->GetNumberOfSurfacesV();
  out << " MultiSurface : [" << nU << ", " << nV << "]\n\tU\\V";
  for (int iv = 0; iv < nV; ++iv) out << "    " << iv;
  double b[4];
  int cell = 0;
  ForEachCell(*given_, [&](const VekSurface* surface, const VekSurLimits& limits) {
    // A new row starts after each nV cells; this relies on ForEachCell going through V first.
    if (cell % nV == 0) out << "\n" << cell / nV;
    ++cell;
    limits.GetExtremities(b[0], b[1], b[2], b[3]);
    // The extremities are low U, low V, high U, high V, hence the order 0, 2, 1, 3. A missing
    // surface shows as 0.
    out << "  " << (surface ? surface->GetPersistentTag() : 0) << "; [" << b[0] << ", " << b[2] << "]x[" << b[1] << ", "
        << b[3] << "]";
  });
  out << "\n\n Tolerance = " << (GetFactory() ? GetFactory()->GetResolution() : 0) << "\n";
  if (allowed_) out << "\nUser provided a Laydown Distance \nLayDownDistance = " << *allowed_ << "\n";
  if (limits_) {
    VekSurLimits onSurface;
    // limits_ goes with a grid made from one surface, so cell (0, 0) is that surface.
    const VekSurface* const surface = given_->GetSurface(0, 0, onSurface);
    onSurface.GetExtremities(b[0], b[1], b[2], b[3]);
    out << "\nIt was stored as one curve on one surface\n Curve Limits = [ " << limits_->GetLowParam() << ", "
        << limits_->GetHighParam() << "]\n Surface = " << surface->IsA() << "_" << surface->GetPersistentTag()
        << "\n Limits = [" << b[0] << ", " << b[2] << "] x [" << b[1] << ", " << b[3] << "]\n";
  }
  if (expandsDomain_) out << "\n ExpandDomain Option Activated \n";
  if (keepsInputs_) out << "\n KeepInvariantInputCurveMode Option Activated \n";
}

namespace {

// The number is printed as it comes; both callers count from 0 here, unlike the curve index of the
// farthest place.
void DumpCurve(const VekCurve* curve, const VekCrvLimits& limits, int rank, VekOzmOutput& out) {
  out << "-----------------------\n dump of curve no " << rank << "\n";
  VekOzmDebug::Dump(curve, out);
  out << "solution is going from " << limits.GetLowParam() << " to " << limits.GetHighParam() << "\n";
}

}  // namespace

void VekLayDownCrvSurCx2::DumpOutput(VekOzmOutput& out) {
  std::vector<VekCrvLimits> limits;
  const std::vector<VekPCurve*> images = GetImages(limits);
  out << "NbCurves Solutions  = " << static_cast<int>(images.size()) << "\n";
  for (size_t i = 0; i < images.size(); ++i) {
    VekOzmDebug::Show(images[i]);
    DumpCurve(images[i], limits[i], static_cast<int>(i), out);
  }
  // The index counts from 1, and 0 means that no place was found. surfaces_ exists once a run has
  // passed the test of its inputs.
  if (farthest_.curve > 0 && surfaces_) {  // where the distance is greatest
    VekSurLimits unused;
    VekOzmDebug::PutColor(curves_[static_cast<size_t>(farthest_.curve) - 1], 0, 0, 0);
    if (farthest_.iu >= 0) VekOzmDebug::PutColor(surfaces_->GetSurface(farthest_.iu, farthest_.iv, unused), 12, 7, 12);
  }
  out << " diagnostic de posage : \n MaxDist = " << farthest_.distance << "\n CurveIndex = " << farthest_.curve
      << "\n IndexU = " << farthest_.iu << "\n IndexV = " << farthest_.iv << "\n";
}

void VekLayDownCrvSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // Everything printed here comes from the record, not from the results of this operator, so the
  // two dumps can be set side by side.
  int count = stream.Read<int>();
  out << "NbCurves Solutions  = " << count << "\n";
  if (version >= kHasFarthestPlace) {
    int curve, iu, iv;
    const double distance = stream.Read<double>();
    // The curve is read to reach the two indices after it and is not printed.
    stream.ReadLong(curve), stream.ReadLong(iu), stream.ReadLong(iv);
    out << " MaxDist = " << distance << "\n IndexU = " << iu << "\n IndexV = " << iv << "\n";
  }
  if (count <= 0) return;
  // The limits of a curve are read with that curve, so the geometry has to be taken from the
  // stream first.
  if (version < kHasPack) {  // the curves themselves, then their limits
    std::vector<VekGeometry*> curves(static_cast<size_t>(count));
    stream.ReadGeometryZ9(curves.data(), count, "OutputGeometry");
    for (int i = 0; i < count; ++i) {
      const auto* const curve = static_cast<const VekCurve*>(curves[static_cast<size_t>(i)]);
      VekCrvLimits limits;
      stream.ReadCrvLimits(limits, curve);
      VekOzmDebug::Show(curve);
      DumpCurve(curve, limits, i, out);
    }
    return;
  }
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  for (int i = 0; i < pack.GetNumberOfCurves(); ++i) {
    VekCrvLimits limits;
    // The call takes no index, so the pack itself moves on; it must be made once in each round.
    const VekCurve* const curve = pack.GetCurve(limits);
    const VekPCurve* const image = curve->GetPCurve();
    out << "-----------------------\n dump of curve no " << i << "\n ** Curve " << i + 1 << " : " << curve->IsA()
        << ", " << curve->GetPersistentTag();
    // A curve that lies on no surface has no image, and the support is left out of its line.
    if (image) out << " Repose sur " << image->GetSurface()->IsA() << ", " << image->GetSurface()->GetPersistentTag();
    out << "\nsolution is going from " << limits.GetLowParam() << " to " << limits.GetHighParam() << "\n";
  }
}

// For developers: the places between which the curve was laid down, as text and as points of the model.
void VekLayDownCrvSurCx2::DumpPointSets(const std::vector<VekLaidStretch>& stretches, size_t curve) const {
  static const bool isWanted = VekSwitchInteger("OzmLayDown_CreateDebugGeometries") != 0;
  if (!isWanted) return;
  VekOzmOutput& out = VekOzmOutput::GetOut();
  out << "\nSet of points : " << static_cast<int>(curve) << "\n";
  // Each stretch gives its two ends: point 5 is end 5 % 2 = 1 of stretch 5 / 2 = 2.
  const int count = 2 * static_cast<int>(stretches.size());
  for (int i = 0; i < count; ++i) {
    const VekLaidStretch& stretch = stretches[static_cast<size_t>(i / 2)];
    // The star belongs to uv alone; w is a plain number, the parameter on the curve at the same
    // end.
    const double *const uv = stretch.uv[i % 2], w = stretch.w[i % 2];
    double u, v;
    // The values are converted for the text, where they are comparable between cells. Evaluating
    // the surface below needs the local ones.
    surfaces_->ConvertLocalToGlobal(stretch.iu, stretch.iv, uv[0], uv[1], u, v);
    VekSurLimits unused;
    VekSurface* const surface = surfaces_->GetSurface(stretch.iu, stretch.iv, unused);
    const VekSurParam at = surface->CreateParam(uv[0], uv[1]);
    const VekMathPoint point = curves_[curve]->EvalPoint(curves_[curve]->CreateParam(w));
    const VekMathVector away = point - surface->EvalPoint(at);
    VekMathVector normal;
    // The part of the offset along the normal. What remains lies in the tangent plane: for an
    // offset of 5 with 4 along the normal it is the root of 25 - 16, which is 3. Without a normal
    // the part is 0, and both printed distances are equal.
    const double upright = surface->EvalNormal(at, normal) ? away * normal : 0;
    out << "  Point : " << i << "\n   w = " << w << "\n    u = " << u << "\n    v = " << v
        << "\n    Distance             = " << away.Norm()
        << "\n    Transversal Distance = " << std::sqrt(std::max(0., away.SquareNorm() - upright * upright)) << "\n";
    // Both points are created in the factory and stay in the model after the dump.
    for (const VekGeometry* shown : std::initializer_list<const VekGeometry*>{
             GetFactory()->CreatePointOnSurface(at, surface), GetFactory()->CreateCartesianPoint(point)}) {
      // The colour runs from green to red along the curve. With 4 points the first is (0, 15, 0)
      // and the last is (11, 4, 0), as 15 * 3 / 4 is cut to 11.
      VekOzmDebug::PutColor(shown, 15 * i / count, 15 - 15 * i / count, 0);
      VekOzmDebug::Show(shown);
    }
  }
}
