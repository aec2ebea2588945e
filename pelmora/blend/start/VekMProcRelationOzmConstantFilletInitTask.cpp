/*
 * Searches one line of a surface for contacts from which a ball of constant radius can start, and
 * carries the job and its answer through streams. Run builds the line from the input and leaves
 * the starts in points_. The reading methods empty their target first and fill it only with data
 * that passed their checks, so a failed read leaves no old data behind.
 */
#include "VekMProcRelationOzmConstantFilletInitTask.h"

#include <cmath>

#include "VekBasicTypes.h"
#include "VekBorderInitTask.h"
#include "VekConstantFilletInit.h"
#include "VekGuard.h"
#include "VekOzmStream.h"
#include "VekSurface.h"

// 0, or E_FAIL when reading raised an error or found something else than expected.
template <class Read>
static int ReadSafely(Read&& read) {
  bool isGood = false;
  return VekTry([&] { isGood = read(); }) && isGood ? S_OK : E_FAIL;
}

int VekMProcRelationOzmConstantFilletInitTask::Run() {
  points_.reset();
  if (!GetFactory() || !input_.surfaces[0] || !input_.surfaces[1]) return E_FAIL;
  const int free = input_.free, other = 1 - free;
  const double value = input_.lineValue;
  // The line crosses the surface that is not free from limit to limit, with one parameter fixed at
  // the share `value` of its range.
  VekSurParam from, to;
  if (input_.lineKind == IsoU)
    from.SetParam(value, 0, input_.limits[other]), to.SetParam(value, 1, input_.limits[other]);
  else
    from.SetParam(0, value, input_.limits[other]), to.SetParam(1, value, input_.limits[other]);
  const VekBlendSide sides[2] = {{input_.surfaces[0], input_.orientations[0]},
                                 {input_.surfaces[1], input_.orientations[1]}};
  VekBorderInitTask search(
      std::make_unique<VekConstantFilletInit>(GetSoftwareConfiguration(), sides[free], input_.limits[free],
                                              sides[other], input_.radius, input_.radius),
      input_.surfaces, free, from, to);
  search.DoWork();
  // A search that finds nothing still ends with an empty set, as null stands for no search at all.
  auto points = std::make_unique<VekMathSetOfPointsND>(4);
  for (int k = 0; k < search.GetNumberOfInits(); ++k) {
    double x[4];
    search.GetContacts(k, x);
    points->AddPoint(x);
  }
  points_ = std::move(points);
  return S_OK;
}

// ReadInput must take the fields in this same order. The index is not sent: it matters only to the
// side that made the task.
int VekMProcRelationOzmConstantFilletInitTask::WriteInput(VekOzmStream& stream) {
  if (!input_.surfaces[0] || !input_.surfaces[1]) return E_FAIL;
  for (int i = 0; i < 2; ++i) {
    WriteGeometry(input_.surfaces[i], stream);
    stream.WriteSurLimits(input_.limits[i], input_.surfaces[i]);
    stream.WriteShort(input_.orientations[i]);
  }
  stream.WriteDouble(input_.radius);
  stream.WriteShort(input_.lineKind);
  stream.WriteDouble(input_.lineValue);
  stream.WriteShort(input_.free);
  return S_OK;
}

int VekMProcRelationOzmConstantFilletInitTask::ReadInput(VekOzmStream& stream) {
  points_.reset();
  input_ = {};
  Input read;
  return ReadSafely([&] {
    for (int i = 0; i < 2; ++i) {
      read.surfaces[i] = dynamic_cast<VekSurface*>(ReadGeometry(stream));
      if (!read.surfaces[i]) return false;
      // Needs the surface, so that has to come first in the stream.
      stream.ReadSurLimits(read.limits[i], read.surfaces[i]);
      stream.ReadShort(read.orientations[i]);
    }
    stream.ReadDouble(read.radius);
    stream.ReadShort(read.lineKind);
    stream.ReadDouble(read.lineValue);
    stream.ReadShort(read.free);
    // A NaN radius fails the first comparison. `free` serves as an index in Run, so nothing but 0
    // and 1 may pass.
    const bool isGood = read.radius > 0 && std::isfinite(read.radius) && std::isfinite(read.lineValue) &&
                        (read.lineKind == IsoU || read.lineKind == IsoV) && (read.free == 0 || read.free == 1);
    if (isGood) input_ = read;
    return isGood;
  });
}

int VekMProcRelationOzmConstantFilletInitTask::WriteOutput(VekOzmStream& stream) {
  if (points_) points_->Stream(stream);
  return S_OK;
}

int VekMProcRelationOzmConstantFilletInitTask::ReadOutput(VekOzmStream& stream) {
  points_.reset();
  return ReadSafely([&] {
    std::unique_ptr<VekMathSetOfPointsND> read(VekMathSetOfPointsND::UnStream(stream));
    if (!read || read->GetDimension() != 4) return false;
    points_ = std::move(read);
    return true;
  });
}

// Called by a process that works for others to make its tasks. Release() deletes them.
extern "C" PELMORA_EXPORT VekMProcTaskContainerOzm* VekMProcRelationOzmConstantFilletInitOperatorFactoryBpo() {
  // It has no surfaces yet, so Run returns E_FAIL until ReadInput has succeeded.
  return new VekMProcRelationOzmConstantFilletInitTask;
}
