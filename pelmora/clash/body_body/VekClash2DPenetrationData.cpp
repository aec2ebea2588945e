/*
 * Writes penetration data to a stream, prints it, and compares a saved record with newly computed
 * data. The record holds both ends of each penetration and no direction or depth, so the dump
 * derives these from the ends and the comparison matches points only. Reading must follow the
 * order of writing: first the number, then four coordinates for each entry.
 */
#include "VekClash2DPenetrationData.h"

#include "VekClash2DVersion.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekSwitchInteger.h"

void VekWritePenetrationData(const VekClash2DPenetrationData& data, VekOzmStream& stream) {
  // The switch is read at the first call and holds for the rest of the process.
  static const bool isOff = VekSwitchInteger("OzmClash2D_DoNotCaptureClashPenData") != 0;
  stream.WriteLong(isOff ? -1 : static_cast<int>(data.size()));
  if (isOff) return;
  for (const VekClash2DPenetration& one : data) {
    const VekMathPoint2D end = one.GetEnd();
    for (const double value : {one.point[0], one.point[1], end[0], end[1]}) stream.WriteDouble(value);
  }
}

namespace {

struct Saved {
  VekMathPoint2D from, to;
  Saved(VekOzmStream& stream, VekGeoQBRScaleManager* scale) {
    double values[4];
    for (double& value : values) VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, value);
    from.SetCoord(values), to.SetCoord(values + 2);
  }
};

}  // namespace

void VekDumpSavedPenetrationData(VekOzmStream& stream, VekOzmOutput& out, VekGeoQBRScaleManager* scale,
                                 double resolution) {
  const int n = stream.Read<int>();
  if (n <= 0) out << (n < 0 ? "|- No penetration data saved.\n" : "|- No penetration data.\n");
  for (int i = 1; i <= n; ++i) {
    const Saved saved(stream, scale);
    const VekMathVector2D way = saved.to - saved.from;
    // Ends that coincide within the resolution have no direction; the factor 0 prints (0, 0) and
    // avoids a division by zero. A way of (3, 4) has depth 5 and prints (0.6, 0.8).
    const double depth = way.Norm(), unit = depth < resolution ? 0 : 1 / depth;
    out << "|- " << i << ") (X, Y) = (" << saved.from[0] << ", " << saved.from[1] << "), Dir = (" << way[0] * unit
        << ", " << way[1] * unit << "), Depth = " << depth << "\n";
  }
}

void VekDumpPenetrationData(const VekClash2DPenetrationData& data, VekOzmOutput& out) {
  if (data.empty()) out << "|- No penetration data.\n";
  for (size_t i = 0; i < data.size(); ++i)
    out << "|- " << i + 1 << ") (X, Y) = (" << data[i].point[0] << ", " << data[i].point[1] << "), Dir = ("
        << data[i].direction[0] << ", " << data[i].direction[1] << "), Depth = " << data[i].depth << "\n";
}

bool VekComparePenetrationData(const VekClash2DPenetrationData& data, VekOzmStream& stream, VekOzmOutput& out,
                               int version, const VekTolerance& tolerance, VekGeoQBRScaleManager* scale) {
  // This returns before anything is read, so the stream stays where it was.
  if (version < VekClash2DVersion::kHasDepth) return true;
  const int n = static_cast<int>(data.size());
  const int m = stream.Read<int>();
  if (m == -1 || (version < VekClash2DVersion::kHasPlainParams && m == 0)) {
    out << "|-    No penetration data captured in the replay. Number of computed penetration data = " << n << ".\n";
    return true;
  }
  if (n != m) {
    out << "|- ERROR: Different number of penetration data: computed = " << n << ", expected = " << m << "\n";
    return false;
  }
  out << "|-    Number of penetration data = " << m << ". \n";
  std::vector<bool> isMatched(data.size());
  for (int k = 1; k <= m; ++k) {
    const Saved saved(stream, scale);
    size_t i = 0;
    // The order of the entries does not matter, but each computed one can serve only once: two
    // equal saved entries need two computed ones. As the numbers agree, finding a partner for each
    // saved entry also uses up all computed ones.
    while (i < data.size() && (isMatched[i] || saved.from.DistanceTo(data[i].point) > tolerance.Resolution() ||
                               saved.to.DistanceTo(data[i].GetEnd()) > tolerance.Resolution()))
      ++i;
    if (i == data.size()) {
      out << "|- ERROR: Difference in saved penetration data #" << k << "\n|-        Saved data (" << saved.from[0]
          << ", " << saved.from[1] << ") -> (" << saved.to[0] << ", " << saved.to[1] << ") not found.\n";
      // The remaining entries are left unread, as after different numbers.
      return false;
    }
    isMatched[i] = true;
  }
  out << "|-    Penetration data is OK.\n";
  return true;
}
