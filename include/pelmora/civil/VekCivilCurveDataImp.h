#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekCivilCurveData.h"
#include "VekCivilCurveDef.h"
#include "VekCivilCurveType.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekTolerance;

// The definition of an element of an alignment. Borrows its tolerance.
class PELMORA_EXPORT VekCivilCurveDataImp : public VekCivilCurveData {
 public:
  using CheckParamValue = VekCivilCurveDef::CheckParamValue;
  // The reader of a record passes these data to the class that the record names.
  struct VekCivilCurveDataImpData {
    VekSoftwareConfiguration* configuration = nullptr;
    const VekTolerance* tolerance = nullptr;
    VekGeoQBRScaleManager* scaleManager = nullptr;  // of a scaled replay, or null
  };
  using Context = VekCivilCurveDataImpData;

  int IsAKindOf(const char* name) const override;
  const char* IsA() const override { return "VekCivilCurveDataImp"; }
  VekCivilCurveType GetCivilCurveType() const { return type_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.Get(); }
  const VekTolerance& GetToleranceObject() const { return *tolerance_; }

  virtual CheckParamValue Run() { return VekCivilCurveDef::IsOK; }
  virtual void Reset() {}
  // Returns whether both have the same class and the same data. Writes differences to `out` unless that is null.
  bool Compare(const VekCivilCurveDataImp* other, VekOzmOutput* out) const;
  static void Dump(const VekCivilCurveDataImp* data, VekOzmOutput& out);       // reports a null pointer
  static void Stream(const VekCivilCurveDataImp* data, VekOzmStream& stream);  // writes nothing for null
  // Returns new data, or null when the record names an unknown class.
  static VekCivilCurveDataImp* UnStream(VekOzmStream& stream, VekSoftwareConfiguration* configuration,
                                        const VekTolerance& tolerance, VekGeoQBRScaleManager* scaleManager);

 protected:
  VekCivilCurveDataImp(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, VekCivilCurveType type)
      : configuration_(configuration), tolerance_(&tolerance), type_(type) {}
  virtual bool CompareInt(const VekCivilCurveDataImp&, VekOzmOutput*) const { return true; }
  virtual void DumpData(VekOzmOutput&) const {}
  virtual void StreamProtected(VekOzmStream&) const {}

 private:
  VekConfigurationRef configuration_;
  const VekTolerance* tolerance_;
  VekCivilCurveType type_;
};
