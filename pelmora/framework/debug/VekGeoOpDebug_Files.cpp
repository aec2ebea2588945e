/*
 * Writes geometry to a debug file, either all objects of an existing factory or a set of plane
 * points with two axes. Both ways collect the objects in a list and pass it to Save; the point
 * plot builds its objects in a temporary factory, so the file must be written before that factory
 * is closed.
 */
#include <algorithm>
#include <memory>

#include "VekCX_NOzm.h"
#include "VekCartesianPoint.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekGuard.h"
#include "VekLine.h"
#include "VekMathPoint.h"
#include "VekOzmDebug.h"
#include "VekReportIf.h"
#include "VekString.h"
#include "pelmora/framework/VekGeoOpDebug.h"

namespace {

void Save(const VekUnicodeString& fileName, const VekListPtrVekGeometry& objects) {
  // The writer is owned here and deleted on return; without one, nothing is written.
  const std::unique_ptr<VekCX_NOzm> writer(VekCX_NOzm::GetDebug(fileName, "", 0));
  if (writer) writer->Save(objects, "", nullptr, 1);
}

// Closes the container on each way out of the scope, early returns included.
struct ScratchFactory {
  VekGeoFactory* const factory;
  ~ScratchFactory() { VekCloseOzmContainer(factory); }
};

}  // namespace

bool VekGeoOpDebug::SaveFactory(const Str& fileName, VekGeoFactory* factory) {
  if (!factory) return false;
  VekListPtrVekGeometry objects;
  for (VekGeometry* object = factory->Next(nullptr); object; object = factory->Next(object)) objects.Append(object);
  Save(fileName, objects);
  return true;
}

bool VekGeoOpDebug::Plot2DPointsInNOzmFile(const VekString& fileName, int n, const double* x, const double* y,
                                           double margin, double scale) const {
  if (VekReportIf(!x || !y)) return false;
  // Written as a negation so that a NaN margin is refused too.
  if (n < 1 || !(margin > 0)) return false;
  const ScratchFactory scratch{VekOzmDebug::VekCreateOzmContainer(scale * VekGetDefaultTolerance().Resolution())};
  VekGeoFactory* const factory = scratch.factory;
  if (VekReportIf(!factory)) return false;
  VekError* error = VekGuard([&] {
    const auto [xMin, xMax] = std::minmax_element(x, x + n);
    const auto [yMin, yMax] = std::minmax_element(y, y + n);
    // The axes start one margin below the smallest values: x from 2 to 6 with margin 1 gives an
    // axis from 1 to 6.
    const VekMathPoint origin(*xMin - margin, *yMin - margin, 0);
    VekListPtrVekGeometry objects;
    for (const VekMathPoint& end : {VekMathPoint(*xMax, origin[1], 0), VekMathPoint(origin[0], *yMax, 0)})
      if (VekLine* const axis = factory->CreateLine(origin, end)) objects.Append(axis);
    for (int i = 0; i < n; ++i) objects.Append(factory->CreateCartesianPoint(x[i], y[i], 0));
    Save(fileName.ConvertToChar(), objects);
  });
  // The outcome is taken before the error is handed to Flush.
  const bool isDone = !error;
  Flush(error);
  return isDone;
}
