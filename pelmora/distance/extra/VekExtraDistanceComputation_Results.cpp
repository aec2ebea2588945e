// The extrema as callers get them, their record and dumps.

#include <cmath>

#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekSurface.h"
#include "pelmora/distance/VekExtraDistanceComputation.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

using ScaleManager = VekGeoQBRScaleManager;

// Entry k of the distances belongs to entry k of the parameter lists, as they follow the order of
// extrema_. The list is emptied first, so one that was filled before can be passed again.
void VekExtraDistanceComputation::GetDistances(VekRawColldouble& distances) const {
  distances.RemoveAll();
  for (const Extremum& extremum : extrema_) distances.Append(extremum.distance);
}

// The list owns its parameters through plain pointers. What it holds on entry is deleted here, so
// those entries must come from new or be null, and a caller must not keep pointers from an earlier
// call. The new parameters are the caller's to delete.
void VekExtraDistanceComputation::GetParams(int element, VekListPtrVekCrvParam& params) const {
  // These lists count from 1. The deletes have to come before RemoveAll, after which the pointers
  // can no longer be reached through the list.
  for (int i = 1; i <= params.Size(); ++i) delete params[i];
  params.RemoveAll();
  for (const Extremum& extremum : extrema_) params.Append(new VekCrvParam(extremum.crvParam[element]));
}

void VekExtraDistanceComputation::GetParams(int element, VekListPtrVekSurParam& params) const {
  for (int i = 1; i <= params.Size(); ++i) delete params[i];
  params.RemoveAll();
  // The index is 0 or 1 and must name a surface, as an extremum has no use for the surface
  // parameter of a curve or a point.
  for (const Extremum& extremum : extrema_) params.Append(new VekSurParam(extremum.surParam[element]));
}

void VekExtraDistanceComputation::Get(VekLocalDistanceType& type, VekRawColldouble& distances,
                                      VekListPtrVekCrvParam& params) {
  type = types_[0];
  GetDistances(distances), GetParams(0, params);
}
void VekExtraDistanceComputation::Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2,
                                      VekRawColldouble& distances, VekListPtrVekCrvParam& params1,
                                      VekListPtrVekCrvParam& params2) {
  type1 = types_[0], type2 = types_[1];
  GetDistances(distances), GetParams(0, params1), GetParams(1, params2);
}
void VekExtraDistanceComputation::Get(VekLocalDistanceType& type, VekRawColldouble& distances,
                                      VekListPtrVekSurParam& params) {
  type = types_[0];
  GetDistances(distances), GetParams(0, params);
}
void VekExtraDistanceComputation::Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2,
                                      VekRawColldouble& distances, VekListPtrVekSurParam& surParams,
                                      VekListPtrVekCrvParam& crvParams) {
  type1 = types_[0], type2 = types_[1];
  // In a mixed pair the surface is element 0 and the curve element 1, which is the order GetKind
  // expects.
  GetDistances(distances), GetParams(0, surParams), GetParams(1, crvParams);
}
void VekExtraDistanceComputation::Get(VekLocalDistanceType& type1, VekLocalDistanceType& type2,
                                      VekRawColldouble& distances, VekListPtrVekSurParam& params1,
                                      VekListPtrVekSurParam& params2) {
  type1 = types_[0], type2 = types_[1];
  GetDistances(distances), GetParams(0, params1), GetParams(1, params2);
}

// --- Record, replay and dumps

void VekExtraDistanceComputation::WriteInput(VekOzmStream& stream) {
  // The common part has to come first, since the loader needs the mode and the geometry before it
  // can read what follows.
  VekExtraDistanceImp::WriteInput(stream);
  // Both types go out even when the second element is a point, because the loader reads two of
  // them in either case.
  for (const VekLocalDistanceType type : types_) stream.WriteLong(type);
}

void VekExtraDistanceComputation::DumpInputDetails(VekOzmOutput& out) {
  // Indexed by the value of the type, so the order has to stay that of VekLocalDistanceType.
  static const char* const names[] = {"Min", "Max", "None"};
  out << "Requested Extrema :  " << names[types_[0]];
  if (elements_[1].kind != VekExtraDistanceElement::kPoint) out << " - " << names[types_[1]];
}

void VekExtraDistanceComputation::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(static_cast<int>(extrema_.size()));
  // A count of 0 is followed by the two requested types instead of extrema. ReadExtrema does
  // nothing for a count of 0, so the readers of the output leave these types unread.
  if (extrema_.empty())
    for (const VekLocalDistanceType type : types_) stream.WriteLong(type);
  for (const Extremum& extremum : extrema_) {
    stream.WriteDouble(extremum.distance);
    for (int i = 0; i < 2; ++i) {
      // An element has a surface, a curve or neither. For a point nothing is written, and
      // ReadExtrema goes by the same tests, so the two have to change together.
      if (elements_[i].surface) stream.WriteSurParam(extremum.surParam[i], elements_[i].surface);
      if (elements_[i].curve) stream.WriteCrvParam(extremum.crvParam[i], elements_[i].curve);
    }
  }
}

void VekExtraDistanceComputation::TellPlaces(VekOzmOutput& out, const Extremum& extremum) const {
  // By kind of the pair. Callers rely on these texts.
  static const char* const texts[2][5] = {{" reached between (u1,v1) = ", " reached  between (u1,v1) = ",
                                           " reached  in (u1,v1) = ", " reached  between  w1 = ", " reached  in w1 = "},
                                          {" and  (u2,v2) = ", " and  w1 = ", "", " and  w2 = ", ""}};
  out << " -> " << extremum.distance;
  for (int i = 0; i < 2; ++i) {
    if (elements_[i].kind == VekExtraDistanceElement::kPoint) continue;
    // kind_ counts from 1, hence the shift. A surface and a curve have kind_ 2 and take column 1,
    // which announces (u1,v1) for the surface and then w1 for the curve.
    out << texts[i][kind_ - 1];
    if (elements_[i].surface)
      out << "(" << extremum.surParam[i].GetParamU() << ", " << extremum.surParam[i].GetParamV() << ")";
    else
      out << extremum.crvParam[i].GetParam();
  }
}

void VekExtraDistanceComputation::DumpOutput(VekOzmOutput& out) {
  out << "Found Extrema Number : " << static_cast<int>(extrema_.size()) << "\n";
  int rank = 0;
  for (const Extremum& extremum : extrema_) {
    ++rank;
    if (extrema_.size() != 1) out << " //--------- Extremum " << rank << " ---------//\n";
    TellPlaces(out, extremum);
    for (int i = 0; i < 2; ++i) {
      const VekExtraDistanceElement& element = elements_[i];
      VekGeoOpDebug::DrawPoint(GetFactory(), element.surface ? element.surface->EvalPoint(extremum.surParam[i])
                                             : element.curve ? element.curve->EvalPoint(extremum.crvParam[i])
                                                             : element.point);
    }
  }
}

// Reads what WriteOutput wrote on these elements, extremum by extremum.
template <class Extremum, class Use>
static void ReadExtrema(VekOzmStream& stream, VekOzmOperator* op, const VekExtraDistanceElement* elements, int count,
                        const Use& use) {
  // The loader ties this manager to the operator. Reading through it brings the recorded values to
  // the scale of the geometry that the operator runs on, as was done for the input.
  ScaleManager* const scale = ScaleManager::GetScaleManager(op);
  for (int k = 0; k < count; ++k) {
    Extremum extremum;
    ScaleManager::ReadDouble(scale, stream, 1, extremum.distance);
    for (int i = 0; i < 2; ++i) {
      if (elements[i].surface) ScaleManager::ReadSurParam(scale, stream, elements[i].surface, extremum.surParam[i]);
      if (elements[i].curve) ScaleManager::ReadCrvParam(scale, stream, elements[i].curve, extremum.crvParam[i]);
    }
    use(k, extremum);
  }
}

void VekExtraDistanceComputation::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int count = stream.Read<int>();
  out << "Found Extrema Number : " << count << "\n";
  ReadExtrema<Extremum>(stream, this, elements_, count,
                        [&](int, const Extremum& extremum) { TellPlaces(out, extremum); });
}

uchar VekExtraDistanceComputation::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int count = stream.Read<int>();
  bool agrees = count == static_cast<int>(extrema_.size());
  const double resolution = tolerance_.Resolution();
  // With differing counts nothing is read, since extrema_[k] could lie beyond the end. With 3
  // recorded and 2 found, the result is 0 without a look at the values.
  ReadExtrema<Extremum>(stream, this, elements_, agrees ? count : 0, [&](int k, const Extremum& recorded) {
    const Extremum& own = extrema_[static_cast<size_t>(k)];
    // Once agrees is false it stays so, though the remaining extrema are still read. Extrema are
    // compared by rank, so their order matters too.
    agrees = agrees && std::fabs(own.distance - recorded.distance) <= resolution;
    for (int i = 0; i < 2 && agrees; ++i) {
      if (elements_[i].surface)
        agrees = std::fabs(own.surParam[i].GetParamU() - recorded.surParam[i].GetParamU()) <= resolution &&
                 std::fabs(own.surParam[i].GetParamV() - recorded.surParam[i].GetParamV()) <= resolution;
      if (elements_[i].curve) agrees = std::fabs(own.crvParam[i] - recorded.crvParam[i]) <= resolution;
    }
  });
  if (!agrees) out << "The extrema are different.\n";
  return agrees;
}
