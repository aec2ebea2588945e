// Record, replay and validation.

#include <algorithm>
#include <cmath>

#include "VekBody.h"
#include "VekClash2DImp.h"
#include "VekClash2DVersion.h"
#include "VekCrvLimits.h"
#include "VekExtOzmReplay.h"
#include "VekMathDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekRefuseRecord.h"
#include "VekScaledInput.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekSwitchInteger.h"

using ScaleManager = VekGeoQBRScaleManager;
using Region = VekClash2DClashRegionImp;
using Version = VekClash2DVersion;

// Sets the record name prefix only when a name was given, then asks for a recorder at version
// kNewest. WriteInput and WriteOutput have no version tests and so write just the newest layout. A
// change to what they write therefore needs a new version number, plus a matching version test in
// VekLoadVekClash2D or ValidateOutput.
VekExtOzmReplay* VekClash2DImp::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  if (!recordName_.empty()) VekOzmReplayRecord::SetPrefixeName(recordName_.c_str());
  return VekMakeRecordable(levelOfRuntime, versionOfStream, Version::kNewest);
}

// The stream carries no field names, so the order of these writes is the format. VekLoadVekClash2D
// must read the same items in the same order and with the same types.
void VekClash2DImp::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(GetConfig(), stream);
  stream.WriteDouble(GetTolerance());
  stream.WriteBoolean(wantsContainment_);
  const std::vector<VekClashRegionOption*> options = builder_.GetOptions();
  stream.WriteLong(static_cast<int>(options.size()));
  // The type name goes ahead of the option's own data because ReadOptions must know which class to
  // create before it can read that data.
  for (const VekClashRegionOption* option : options) stream.WriteString(option->GetType()), option->Stream(stream);

  const int n = static_cast<int>(bodies_.size());
  std::vector<VekGeometry*> inputs;
  // The input bodies are recorded without their placements, which follow at the end as six
  // coefficients for each body. The loader passes both to AddBody again.
  for (const auto& body : bodies_) inputs.push_back(body->GetInputBody());
  stream.WriteLong(n);
  stream.WriteGeometryZ9(inputs.data(), n);
  // Orientations, activity flags and tags are written as three separate columns, not body by body,
  // because the loader reads each one as a whole array of n values.
  for (const auto& body : bodies_) stream.WriteShort(body->GetOrientation());
  for (const auto& body : bodies_) stream.WriteBoolean(body->IsActive());
  for (const auto& body : bodies_) stream.WriteLong(body->GetTag());
  // The filter is a list of pairs written as one count and two columns, first all the left sides
  // and then all the right ones. Pairs (1,7) and (2,8) become 2, 1, 2, 7, 8.
  stream.WriteLong(static_cast<int>(filter_.size()));
  for (const auto& one : filter_) stream.WriteLong(one.second.first);
  for (const auto& one : filter_) stream.WriteLong(one.second.second);
  for (const auto& body : bodies_) {
    double coefficients[6];
    body->GetTransformation().GetCoef(coefficients);
    for (const double value : coefficients) stream.WriteDouble(value);
  }
}

namespace {

using Options = std::vector<std::unique_ptr<VekClashRegionOption>>;

// Returns false for an option of an unknown kind, because the data behind it could not be read.
bool ReadOptions(VekOzmStream& stream, short version, Options& options) {
  if (version < Version::kHasOptions) {  // one option then, with or without a depth
    // Stays 0 for records older than kHasDepth, where nothing may be read here or all later reads
    // would be shifted.
    double depth = 0;
    if (version >= Version::kHasDepth) stream.ReadDouble(depth);
    options.push_back(std::make_unique<VekClashRegionPenetrationOption>(depth));
    return true;
  }
  for (int i = stream.ReadCount(); i > 0; --i) {
    const std::string name = stream.ReadText();
    // A penetration option is created first and asked whether it goes by the recorded name. If
    // not, a segmentation option takes its place and is asked the same. A new kind of option has
    // to be added to this chain.
    options.push_back(std::make_unique<VekClashRegionPenetrationOption>());
    if (!options.back()->IsATypeOf(name.c_str())) options.back() = std::make_unique<VekClashRegionSegmentationOption>();
    if (!options.back()->IsATypeOf(name.c_str())) return false;
    options.back()->UnStream(stream, nullptr);
  }
  return true;
}

// Moves the first body a little, to see whether a result depends on rounding.
void AddNoise(double coefficients[6]) {
  if (!VekSwitchInteger("OzmCLASH2D_Noise_Activate")) return;
  const double du = VekMathDebug::_doubleGetEnv("OzmCLASH2D_Noise_Du"),
               dv = VekMathDebug::_doubleGetEnv("OzmCLASH2D_Noise_Dv");
  VekOzmOutput::GetOut() << "CLASH2D SmallNoiseOnPositionOfFirstBody du= " << du << "  dv= " << dv << "\n";
  coefficients[4] += du, coefficients[5] += dv;
}

}  // namespace

// Rebuilds the operator from what WriteInput recorded. Each version test guards a read of data
// that older records do not contain, with a default set beforehand, so both the tests and the
// order of reads must stay in step with the stream.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekClash2D(VekOzmStream& stream, short level, short version) {
  // A record newer than this code has a layout that the reads below do not know, so it is refused
  // before anything is read.
  if (version > Version::kNewest) return VekRefuseRecord(level, version);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  double tolerance = stream.Read<double>();
  uchar wantsContainment = 0;
  if (version >= Version::kHasContainment) stream.ReadBoolean(wantsContainment);
  Options options;
  // After an unknown option the position in the stream is no longer known, so nothing behind it
  // can be read.
  if (!ReadOptions(stream, version, options)) return VekRefuseRecord(level, version);

  const int n = stream.ReadCount();
  if (n == 0) return nullptr;
  const auto size = static_cast<size_t>(n);
  std::vector<VekGeometry*> inputs(size);
  stream.ReadGeometryZ9(inputs.data(), n);
  std::vector<short> orientations(size);
  stream.ReadShort(orientations.data(), n);
  std::vector<uchar> activities(size);
  stream.ReadBoolean(activities.data(), n);
  VekScaledInput input(inputs, "VekClash2DImp");
  if (!input.geometry) return nullptr;
  // Tolerance and option values are lengths of the recorded model. They have to be scaled along
  // with the geometry, and before the operator is constructed with them.
  if (input.scale) input.scale->ScaleDouble(tolerance);
  for (const auto& option : options) option->ScaleOption(input.scale.get());

  std::vector<int> tags(size);
  VekRawCollint filter[2];
  // Records without tags fall back on the position of the body, so three bodies get the tags 0, 1
  // and 2.
  for (size_t i = 0; i < size; ++i) tags[i] = static_cast<int>(i);
  if (version >= Version::kHasTags) {
    stream.ReadLong(tags.data(), n);
    const int m = stream.ReadCount();
    // One count serves both sides: m values for the first, then m for the second. Entry i of one
    // side belongs with entry i of the other.
    for (VekRawCollint& side : filter)
      for (int i = 0; i < m; ++i) {
        side.Append(stream.Read<int>());
      }
  }
  auto op = std::make_unique<VekClash2DImp>(input.factory, configuration, tolerance);
  op->RequestContainmentData(wantsContainment != 0);
  for (size_t i = 0; i < size; ++i) {
    // The identity placement, kept for records made before placements were stored.
    double coefficients[6] = {1, 0, 0, 1, 0, 0};
    if (version >= Version::kHasPlacements) {
      stream.ReadDouble(coefficients, 6);
      // Only the translation is a length and takes the scale ratio. The first four coefficients
      // have no unit and stay as they are. With a ratio of 0.001, a shift of 250 becomes 0.25.
      coefficients[4] *= input.GetRatio(), coefficients[5] *= input.GetRatio();
      // The noise is added after scaling, so its two values count in the units of the scaled
      // model.
      if (i == 0) AddNoise(coefficients);
    }
    VekMathTransformation2D placement;
    placement.SetCoef(coefficients);
    // The test comes after the reads on purpose: an input that is not a body is left out, but its
    // coefficients must still be consumed so that the next body gets its own.
    if (input.all[i] && input.all[i]->IsATypeOf(VekBody::kType))
      op->AddBody(VekReadAs<VekBody>(input.all[i]), tags[i], &placement, orientations[i], activities[i] != 0);
  }
  op->SetOptions(options);
  // With no recorded pairs the operator is left without a filter call, as opposed to being given
  // an empty filter.
  if (filter[0].Size() > 0) op->SetBodyPairFilter(filter[0], filter[1]);
  return input.HandOver(std::move(op));
}
// Constructed during static initialisation, which ties the name to the load function before any
// replay starts.
static const VekReplayLoader loader("VekClash2D", &VekLoadVekClash2D);

// Writes the results in the order in which ValidateOutput and its helpers read them:
// classification, regions, clash points, containment. Each list is preceded by its length, so that
// a comparison can detect a different count before it reads any element.
void VekClash2DImp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(classification_);
  stream.WriteLong(GetNumberOfRegions());
  for (const auto& own : regions_) {
    const Region& region = *own;
    stream.WriteLong(static_cast<int>(region.GetBorders().size()));
    for (const Region::BorderPiece& one : region.GetBorders())
      stream.WriteLong(one.tag), stream.WriteDouble(one.low), stream.WriteDouble(one.high);
    stream.WriteLong(region.GetNumberOfCrossings());
    for (const Region::Crossing& one : region.GetCrossings()) {
      stream.WriteLong(one.tags[0]), stream.WriteLong(one.tags[1]);
      stream.WriteDouble(one.t[0]), stream.WriteDouble(one.t[1]);
    }
    // Within a region the order is borders, crossings, penetration data, segmentation data.
    // ValidateOutput chains its comparisons in that same order.
    VekWritePenetrationData(region.GetPenetrationData(), stream);
    region.GetSegmentationData().Stream(stream);
  }
  stream.WriteLong(GetNumberOfClashPoints());
  for (const Point& point : points_) {
    // A clash point has the same layout as a crossing of a region, two tags and then two
    // parameters, which lets SavedCrossing read it.
    const VekClash2DCrossing& one = *point.crossing;
    stream.WriteLong(one.edge[0]->GetTag()), stream.WriteLong(one.edge[1]->GetTag());
    stream.WriteDouble(one.t[0]), stream.WriteDouble(one.t[1]);
  }
  stream.WriteLong(static_cast<int>(containment_.size()));
  for (const int value : containment_) stream.WriteLong(value);
}

// --- Comparison with recorded results

namespace {

constexpr char kLine[] = "|------------------------------------------------------\n";

// Two edges and a parameter on each: a crossing or a clash point.
struct SavedCrossing {
  int tags[2] = {0, 0};
  double t[2] = {0, 0};
  SavedCrossing() = default;
  // Both tags are read before both parameters. The parameters go through the scale manager so that
  // they can be compared with those of a scaled run.
  SavedCrossing(VekOzmStream& stream, ScaleManager* scale) {
    for (int& tag : tags) stream.ReadLong(tag);
    for (double& one : t) ScaleManager::ReadDouble(scale, stream, 1, one);
  }
  void Tell(VekOzmOutput& out) const {
    out << "E" << tags[0] << " and E" << tags[1] << " at t1 = " << t[0] << " and t2 = " << t[1];
  }
};

// A circle's parameter may differ by a whole turn.
bool IsSameParam(double saved, double own, double period, double near) {
  const double away = std::fabs(saved - own);
  return away <= near || (period > 0 && std::fabs(away - period) <= near);
}

// Looks up each saved border among the computed ones, so the order of the borders does not matter.
// On a mismatch it returns at once and leaves the rest of the region unread, so the caller must
// not go on reading.
bool CompareBorders(const Region& region, VekOzmStream& stream, VekOzmOutput& out, int version, ScaleManager* scale,
                    double near) {
  const int n = static_cast<int>(region.GetBorders().size());
  const int m = stream.Read<int>();
  if (m != n) {
    out << "|- ERROR: Different number of borders: computed = " << n << ", expected = " << m << "\n";
    return false;
  }
  out << "|-    Number of borders = " << n << ". \n";
  for (int i = 0; i < n; ++i) {
    double low, high;
    const int tag = stream.Read<int>();
    // Older records store curve limits that can only be read with the curve they belong to. The
    // tag is therefore used first to find a computed border whose edge supplies that curve.
    if (version < Version::kHasPlainParams) {
      const auto hasTag = [&](const Region::BorderPiece& one) { return one.tag == tag; };
      const auto own = std::find_if(region.GetBorders().begin(), region.GetBorders().end(), hasTag);
      if (own == region.GetBorders().end()) {
        out << "|- ERROR: Saved border not found : E" << tag << "\n";
        return false;
      }
      VekCrvLimits limits;
      stream.ReadCrvLimits(limits, own->edge->GetPCurve());
      low = limits.GetLowParam(), high = limits.GetHighParam();
    } else {
      ScaleManager::ReadDouble(scale, stream, 1, low), ScaleManager::ReadDouble(scale, stream, 1, high);
    }
    // Several pieces may share one edge and thus one tag, so the tag alone is not enough and both
    // ends of the piece must agree as well.
    const auto isSame = [&](const Region::BorderPiece& one) {
      return one.tag == tag && IsSameParam(low, one.low, one.period, near) &&
             IsSameParam(high, one.high, one.period, near);
    };
    if (std::any_of(region.GetBorders().begin(), region.GetBorders().end(), isSame)) continue;
    out << "|- ERROR: Saved border not found : E" << tag << " on I = [" << low << ", " << high << "].\n";
    return false;
  }
  return true;
}

// Works like CompareBorders, with a pair of tags as the key. The tags must match in their recorded
// order: a crossing of edges 3 and 5 is not found as 5 and 3.
bool CompareCrossings(const Region& region, VekOzmStream& stream, VekOzmOutput& out, int version, ScaleManager* scale,
                      double near) {
  const int n = region.GetNumberOfCrossings();
  const int m = stream.Read<int>();
  if (m != n) {
    out << "|- ERROR: Different number of crossings: computed = " << n << ", expected = " << m << "\n";
    return false;
  }
  out << "|-    Number of crossings = " << n << ". \n";
  for (int i = 0; i < n; ++i) {
    SavedCrossing saved;
    for (int& tag : saved.tags) stream.ReadLong(tag);
    const auto hasTags = [&](const Region::Crossing& one) {
      return one.tags[0] == saved.tags[0] && one.tags[1] == saved.tags[1];
    };
    if (version < Version::kHasPlainParams) {
      const auto own = std::find_if(region.GetCrossings().begin(), region.GetCrossings().end(), hasTags);
      if (own == region.GetCrossings().end()) {
        out << "|- ERROR: Saved crossing not found: E" << saved.tags[0] << " and E" << saved.tags[1] << ".\n";
        return false;
      }
      // The two stored parameters can only be read with the curves of a computed crossing that has
      // the same tags, edge 0 first and then edge 1.
      for (const int k : {0, 1}) {
        VekCrvParam param;
        stream.ReadCrvParam(param, own->clashEdges[k]->GetPCurve());
        saved.t[k] = param.GetParam();
      }
    } else {
      for (double& one : saved.t) ScaleManager::ReadDouble(scale, stream, 1, one);
    }
    const auto isSame = [&](const Region::Crossing& one) {
      return hasTags(one) && IsSameParam(saved.t[0], one.t[0], one.periods[0], near) &&
             IsSameParam(saved.t[1], one.t[1], one.periods[1], near);
    };
    if (std::any_of(region.GetCrossings().begin(), region.GetCrossings().end(), isSame)) continue;
    out << "|- ERROR: Saved crossing not found: ";
    saved.Tell(out);
    out << ".\n";
    return false;
  }
  return true;
}

bool CompareSegments(const VekClash2DSegmentationData& own, VekOzmStream& stream, VekOzmOutput& out,
                     ScaleManager* scale, const VekTolerance& tolerance) {
  VekClash2DSegmentationData saved;
  // The saved data is read completely before anything is compared, so unlike the border and
  // crossing checks this one can report several differences in one run.
  saved.UnStream(stream, scale);
  const char* fault = saved.IsComputed() != own.IsComputed()
                          ? " The master border segmentation is not computed in the ref or the current replay \n"
                      : saved.master != own.master ? " The master border is not the same \n"
                                                   : nullptr;
  // The comma operator prints the message and then yields false. Lengths and segments are not
  // compared when the two results do not even share a master border.
  if (fault) return out << fault, false;
  bool isSame = true;
  const auto compare = [&](double a, double b, const char* text) {
    if (std::fabs(a - b) <= tolerance.Resolution()) return;
    out << text;
    isSame = false;
  };
  compare(own.masterSegments, saved.masterSegments,
          " The master segment length is different than the reference one \n");
  compare(own.masterBorder, saved.masterBorder, " The master edge length is different than the reference one \n");
  compare(own.slaveBorder, saved.slaveBorder, " The slave edge length is different than the reference one \n");
  for (size_t i = 0; i < own.segments.size(); ++i) {
    const auto isHere = [&](const VekClash2DSegment& one) { return one.IsSameSegment(own.segments[i], tolerance); };
    if (std::any_of(saved.segments.begin(), saved.segments.end(), isHere)) continue;
    out << " The current segment n\xb0" << i << " wasn't find in the reference \n";
    isSame = false;
  }
  return isSame;
}

}  // namespace

// Returns 1 when the recorded results agree with the computed ones and 0 otherwise. The helpers
// read from the shared stream one after another, so the first one that fails must end the
// validation: the stream then stands somewhere inside a list.
uchar VekClash2DImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // Here the comparison is skipped and counts as passed, without touching the stream.
  if (scale && ScaleManager::IsClosedConfig(GetConfig(), out)) return 1;
  const VekTolerance& tolerance = *context_.tolerance;
  const auto nameOf = [](int value) { return VekGeoOpDebug::StringFromClashClassification(value); };

  int classification = 0, regions = 0;
  stream.ReadLong(classification), stream.ReadLong(regions);
  const bool isSameClass = classification == classification_;
  if (isSameClass)
    out << kLine << "|-- Clash classification = " << nameOf(classification_) << "\n";
  else
    out << "|- ERROR: Different clash classifications.\n|- Saved result: " << nameOf(classification)
        << ", new result: " << nameOf(classification_) << ".\n";

  const int own = GetNumberOfRegions();
  // When the depth limit ends the computation, regions are only counted, not compared. More
  // regions than saved is an error, fewer only a note. With 3 computed and 5 saved the result
  // depends on the classification alone.
  if (classification_ == MaxDepthExceeded) {
    out << kLine << "|-- Maximum penetration depth exceeded so regions are not validated.\n";
    if (own > regions) {
      out << "|-  >>> ERROR: Maximum penetration depth exceeded after more regions than saved. Computed = " << own
          << ", number saved = " << regions << ".\n";
      return 0;
    }
    if (own < regions)
      out << "|-  >>> Note: Fewer regions computed - you may wish to rebaseline. Computed = " << own
          << ", number saved = " << regions << ".\n";
    else
      out << "|-  Number of regions computed and saved: " << regions << ".\n";
    return isSameClass;
  }
  if (own != regions) {
    out << "|- ERROR: Different number of clash regions.\n|- Saved result: " << regions << ", new result: " << own
        << ".\n";
    return 0;
  }
  out << kLine << "|-- Number of regions = " << regions << "\n";
  // A different classification fails only here, after the region counts have been reported too.
  if (!isSameClass) return 0;
  for (int i = 0; i < regions; ++i) {
    const Region& region = *regions_[static_cast<size_t>(i)];
    out << "|- Region " << i + 1 << ":\n";
    // Parameters in these older records are read through the curves, a path that takes no scale
    // manager, so they cannot be brought to the scale of this run.
    if (scale && version < Version::kHasPlainParams) {
      out << "|- ERROR: XScale replays not supported before stream version-6\n";
      return 0;
    }
    // Short-circuit evaluation keeps the reads in the order of WriteOutput and stops at the first
    // failure. The version tests skip the parts that older records lack, without reading anything
    // for them.
    if (!CompareBorders(region, stream, out, version, scale, tolerance.Resolution()) ||
        (version >= Version::kHasCrossings &&
         !CompareCrossings(region, stream, out, version, scale, tolerance.Resolution())) ||
        !VekComparePenetrationData(region.GetPenetrationData(), stream, out, version, tolerance, scale) ||
        (version >= Version::kHasOptions &&
         !CompareSegments(region.GetSegmentationData(), stream, out, scale, tolerance)))
      return 0;
  }

  if (!ComparePoints(stream, out, scale, tolerance.Resolution())) return 0;
  out << kLine << "|- Containment data requested: " << (wantsContainment_ ? "Yes" : "No") << "\n";
  // Older records end before the containment values, so everything they hold has been compared by
  // now.
  if (version < Version::kHasContainment) return out << kLine, uchar(1);
  const bool isSame = CompareContainment(stream, out);
  out << kLine;
  return isSame;
}

// Matches each saved clash point with any computed one, in any order, provided that the edges come
// in the same order within the pair.
bool VekClash2DImp::ComparePoints(VekOzmStream& stream, VekOzmOutput& out, ScaleManager* scale, double near) const {
  int points = stream.Read<int>();
  if (points != GetNumberOfClashPoints()) {
    out << "|- ERROR: Different number of clash point-regions: computed = " << GetNumberOfClashPoints()
        << ", expected = " << points << "\n";
    return false;
  }
  out << "|- Number of clash points = " << points << "\n";
  for (int i = 0; i < points; ++i) {
    const SavedCrossing saved(stream, scale);
    const auto isSame = [&](const Point& point) {
      bool isHere = true;
      for (int k = 0; k < 2; ++k) {
        const VekClashEdge& edge = *point.crossing->edge[k];
        // Only circles get a period. For other edges 0 turns the whole-turn comparison in
        // IsSameParam off.
        const double period = edge.GetType() == VekClashEdge::Circle ? edge.GetPeriod() : 0;
        isHere =
            isHere && edge.GetTag() == saved.tags[k] && IsSameParam(saved.t[k], point.crossing->t[k], period, near);
      }
      return isHere;
    };
    if (std::any_of(points_.begin(), points_.end(), isSame)) continue;
    out << "|- ERROR: Saved point region not found : ";
    saved.Tell(out);
    out << "\n";
    return false;
  }
  return true;
}

// Containment values are compared position by position, as their order carries meaning here, and
// the first difference ends the comparison. The index in the message counts from 1.
bool VekClash2DImp::CompareContainment(VekOzmStream& stream, VekOzmOutput& out) const {
  const int count = stream.ReadCount();
  if (count != static_cast<int>(containment_.size())) {
    out << "|- ERROR: Different number of containment values: computed = " << containment_.size()
        << ", expected = " << count << "\n";
    return false;
  }
  out << "|- Number of containment values = " << count << "\n";
  for (int i = 0; i < count; ++i) {
    const int saved = stream.Read<int>();
    if (saved == containment_[static_cast<size_t>(i)]) continue;
    out << "|- ERROR: Different containment values.\n|- First difference - list index: " << i + 1
        << ", saved result: " << saved << ", new result: " << containment_[static_cast<size_t>(i)] << ".\n";
    return false;
  }
  return true;
}
