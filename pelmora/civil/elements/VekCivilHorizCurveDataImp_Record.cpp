// Records of horizontal elements.

#include <cstring>
#include <memory>

#include "VekCivilElementVersion.h"
#include "VekCivilHorizCurveDataCircle.h"
#include "VekCivilHorizCurveDataCircleCircle.h"
#include "VekCivilHorizCurveDataLine.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekSwitchInteger.h"

// Lengths and points pass through the scale manager of the context; vectors and integers come from
// the stream as they are.
double VekCivilHorizCurveDataImp::Record::ReadLength() const {
  return VekGeoQBRScaleManager::ReadDouble(context.scaleManager, stream, 1);
}

VekMathPoint2D VekCivilHorizCurveDataImp::Record::ReadPoint() const {
  return VekGeoQBRScaleManager::ReadPoint2D(context.scaleManager, stream);
}

VekMathVector2D VekCivilHorizCurveDataImp::Record::ReadVector() const {
  VekMathVector2D vector;
  stream.ReadVector2D(vector);
  return vector;
}

int VekCivilHorizCurveDataImp::Record::ReadInteger() const { return stream.Read<int>(); }

// UnStream reads in this same order, so a change here needs a new version there. The placement is
// not written, as it is computed again from the results.
void VekCivilHorizCurveDataImp::StreamProtected(VekOzmStream& stream) const {
  inputs_.Stream(stream);
  stream.WriteLong(GetCivilCurveType());
  StreamInputs(stream);
  stream.WriteLong(status_);
  // A failed element has no results to write; the reader stops at the same place.
  if (status_ != VekCivilCurveDef::IsOK) return;
  computed_.Stream(stream);
  stream.WriteDouble(start_);
  stream.WriteDouble(end_);
}

// A developer may read another kind of transition than was written.
static int GetTypeToRead(int recorded) {
  static const char* const kSwitch = "CIVIL_ForceTypeInLoad";
  // The recorded integer was already taken from the stream, so forcing another kind does not shift
  // what is read next. The output mentions it only when the kinds differ.
  if (!VekSwitchPresent(kSwitch)) return recorded;
  const int type = VekSwitchInteger(kSwitch);
  if (type != recorded)
    VekOzmOutput::GetOut() << "Forced transition curve to be of type: " << VekGeoOpDebug::StringFromCivilCurveType(type)
                           << "\n";
  return type;
}

VekCivilHorizCurveDataImp* VekCivilHorizCurveDataImp::UnStream(VekOzmStream& stream, int version, const char* name,
                                                               const Context& context) {
  VekCivilHorizParamSet inputs;
  inputs.UnStream(context.scaleManager, version, stream);
  const int type = stream.Read<int>();
  // The record refers to the local inputs and to the stream, so it is valid only during this call.
  const Record record{stream, context, static_cast<VekCivilCurveType>(GetTypeToRead(type)), inputs, version, name};
  VekCivilHorizParamSet computed;
  double start = 0, end = 0;
  // Records without a status have the results ahead of the data of the concrete class, later ones
  // have them after the status. The two calls of this function serve the two layouts.
  const auto readResults = [&] {
    computed.UnStream(context.scaleManager, version, stream);
    start = record.ReadLength();
    end = record.ReadLength();
  };
  if (version < VekCivilElementVersion::kHasStatus) readResults();

  struct Reader {
    const char* name;
    VekCivilHorizCurveDataImp* (*read)(const Record&);
  };
  // Several names share a reader, so that records written under the other names still load.
  static const Reader kReaders[] = {
      {"VekCivilHorizCurveDataPtDir",
       &VekCivilHorizCurveDataLineParams::Read<VekCivilHorizCurveDataLineParams>},  // a former name
      {"VekCivilHorizCurveDataLineParams", &VekCivilHorizCurveDataLineParams::Read<VekCivilHorizCurveDataLineParams>},
      {"VekCivilHorizCurveDataPtDirEnd", &VekCivilHorizCurveDataLineParams::Read<VekCivilHorizCurveDataPtDirEnd>},
      {"VekCivilHorizCurveDataPtPtDir", &VekCivilHorizCurveDataPtPtDir::Read},
      {"VekCivilHorizCurveDataLineCircle", &VekCivilHorizCurveDataLineCircle::Read},
      {"VekCivilHorizCurveDataCircleParams", &VekCivilHorizCurveDataCircleParams::Read},
      {"VekCivilHorizCurveDataCircleCircle", &VekCivilHorizCurveDataCircleCircle::Read},
      {"VekCivilHorizCurveDataCircleCircleClothoide", &VekCivilHorizCurveDataCircleCircle::Read},
      {"VekCivilHorizCurveDataCircleCircleFixedLength", &VekCivilHorizCurveDataCircleCircleFixedLength::Read},
      {"VekCivilHorizCurveDataCircleCircleFixedLengthClothoide", &VekCivilHorizCurveDataCircleCircleFixedLength::Read},
  };
  std::unique_ptr<VekCivilHorizCurveDataImp> data;
  // Each name occurs once in the table, so at most one reader runs. A second one would consume
  // data that belongs to what follows.
  for (const Reader& reader : kReaders)
    if (std::strcmp(name, reader.name) == 0) data.reset(reader.read(record));
  if (!data) return nullptr;

  if (version >= VekCivilElementVersion::kHasStatus) {
    // The status comes before the results because it decides whether there are any. An element
    // that failed is returned with its status alone, unplaced.
    data->status_ = static_cast<CheckParamValue>(record.ReadInteger());
    if (data->status_ != VekCivilCurveDef::IsOK) return data.release();
    readResults();
    // These records hold one more length after the results. It is read and dropped to keep the
    // stream in step.
    if (version < VekCivilElementVersion::kLacksFormerLength && data->StartsOnCircle()) record.ReadLength();
  }
  // The recorded results are taken over without solving again. They must be in place before the
  // transformation is computed, since an element given by its end derives its start from the
  // computed length and radius. The caller owns the element returned.
  data->computed_ = computed;
  data->start_ = start, data->end_ = end;
  if (version >= VekCivilElementVersion::kHasStatus) data->ComputeTransformation();
  return data.release();
}
