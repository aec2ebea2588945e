#include "VekRollingEdgeCutter.h"

#include <cmath>

#include "VekBlendLayout.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"

// Of old a section gave way only where it was narrow: as good as closed, when its radius varies.
VekConnectCutter::PointingWays VekRollingEdgeCutter::FindPointingWays(const double* nearestRow) const {
  if (GetOzmLevel(configuration_, "VekRollingEdgeCutterCrvSur::RunPointingDeformation") >=
      VekOzmVersionLevel_Connect_StablePointingDeformationCrvSur)
    return {.isStable = true};
  constexpr double kNarrow = 0.98481;  // the cosine of ten degrees
  const VekBlendLayout& layout = computer_.GetLayout();
  return {.byInsertion = layout.spine < 0 ? std::cos(nearestRow[layout.angle]) >= kNarrow : IsNearlyClosed(nearestRow)};
}
