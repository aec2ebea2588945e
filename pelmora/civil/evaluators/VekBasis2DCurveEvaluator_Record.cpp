// The record of a planar curve: the name of its class, by which it is found again, and the data of the class.

#include <cstring>

#include "Vek2DCatenaryEvaluator.h"
#include "Vek2DCircleEvaluator.h"
#include "Vek2DLineEvaluator.h"
#include "Vek2DParabolaDegree2Evaluator.h"
#include "VekClothoideEvaluator.h"
#include "VekCubicParabolaEvaluator.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekOzmStream.h"
#include "VekSineHalfWaveDimTanEvaluator.h"
#include "VekThetaSpiralEvaluator.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version { kHasDomainFlag = 3, kLacksFormerDomain = 4, kNewest = 6 };

// Ties a recorded class name to the function that makes the evaluator from the data that follows
// it.
struct Reader {
  const char* name;
  VekBasis2DCurveEvaluator* (*read)(VekOzmStream&, int version, const VekBasis2DCurveEvaluator::Data&);
};
// A class whose IsA is not listed here can be written but not read back. Former names have to
// stay, as existing records contain them.
constexpr Reader kReaders[] = {
    {"Vek2DParabolaDegree2Evaluator", &Vek2DParabolaDegree2Evaluator::Read},
    {"VekCubicParabolaEvaluator", &VekCubicParabolaEvaluator::Read},
    {"Vek2DParabolaDegree3Evaluator", &VekCubicParabolaEvaluator::Read},  // its former name
    {"VekClothoideEvaluator", &VekClothoideEvaluator::Read},
    {"Vek2DLineEvaluator", &Vek2DLineEvaluator::Read},
    {"Vek2DCircleEvaluator", &Vek2DCircleEvaluator::Read},
    {"VekLinearTransformed2DCurveEvaluator", &VekLinearTransformed2DCurveEvaluator::Read},
    {"VekThetaSpiralEvaluator", &VekThetaSpiralEvaluator::Read},
    {"Vek2DCatenaryEvaluator", &Vek2DCatenaryEvaluator::Read},
    {"Vek2DCatenaryLineEvaluator", &Vek2DCatenaryEvaluator::Read},
    {"VekSineHalfWaveDimTanEvaluator", &VekSineHalfWaveDimTanEvaluator::Read},
};

}  // namespace

void VekBasis2DCurveEvaluator::Stream(const VekBasis2DCurveEvaluator* evaluator, VekOzmStream& stream) {
  // A null evaluator leaves no trace in the stream, so the caller has to record its absence
  // itself.
  if (evaluator) evaluator->Write(stream);
}

// The order is version, domain flag, bounds if there are any, class name, data of the class.
// UnStream reads in the same order, so a change here needs a new version and a branch there.
void VekBasis2DCurveEvaluator::Write(VekOzmStream& stream) const {
  stream.WriteLong(kNewest);
  stream.WriteBoolean(hasDomain_);
  if (hasDomain_) {
    stream.WriteDouble(start_);
    stream.WriteDouble(end_);
  }
  stream.WriteString(IsA());
  StreamData(stream);
}

VekBasis2DCurveEvaluator* VekBasis2DCurveEvaluator::UnStream(VekOzmStream& stream,
                                                             VekSoftwareConfiguration* configuration,
                                                             const VekTolerance& tolerance,
                                                             VekGeoQBRScaleManager* scaleManager) {
  Data data{configuration, &tolerance, scaleManager};
  // The 1 is the power of length by which the value follows a change of scale.
  const auto length = [&] { return VekGeoQBRScaleManager::ReadDouble(scaleManager, stream, 1); };
  const int version = stream.Read<int>();
  uchar hasDomain = 1;  // older records always have one
  if (version >= kHasDomainFlag) stream.ReadBoolean(hasDomain);
  if (hasDomain) {
    // The pair in front is read and dropped to reach the bounds in use. Version 2 thus has four
    // doubles and no flag, version 3 the flag and four doubles, version 4 the flag and two.
    if (version < kLacksFormerDomain) length(), length();
    data.start = length();
    data.end = length();
    data.hasDomain = true;
  }
  const std::string name = stream.ReadText();
  for (const Reader& reader : kReaders)
    if (name == reader.name) return reader.read(stream, version, data);
  // For an unknown name the data of the class is left unread, so the stream is not at the end of
  // the record.
  return nullptr;
}
