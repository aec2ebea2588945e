#pragma once

#include <map>
#include <memory>
#include <vector>

#include "VekMathTransformation.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekTolerance.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekError;
class VekGeoFactory;
class VekGeometry;
class VekMathBox;
class VekMathPoint;
class VekMathPoint2D;
class VekMathSetOfPointsND;
class VekMathVector;
class VekMathVector2D;
class VekOzmOperator;
class VekOzmOutput;
class VekOzmStream;
class VekPGMQBRScaleManager;
class VekRootSharedDataOzm;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekTransfoManager;
class VekUnicodeString;

// Replays an operator at another scale of the model, to show that its result does not depend on the scale: the inputs
// are copied into a scaled container, and everything that was recorded about them (parameters, limits, points,
// lengths) is read through this manager, which converts it for the copies.
//
// A manager is made for the container of the inputs, or for a recorded scale when the operator has no geometry of its
// own; applied once; then given to the operator, which deletes it. The debugging switch "OzmScaleValue" sets the
// scale.
class PELMORA_EXPORT VekGeoQBRScaleManager {
  using Sca = VekGeoQBRScaleManager*;

 public:
  explicit VekGeoQBRScaleManager(VekGeoFactory* factory);  // null: for a recorded scale
  ~VekGeoQBRScaleManager();                                // closes the containers that it owns
  VekGeoQBRScaleManager(const VekGeoQBRScaleManager&) = delete;
  VekGeoQBRScaleManager& operator=(const VekGeoQBRScaleManager&) = delete;
  void SetOwnerFactory(bool owner) { ownsInput_ = owner; }
  void SetOwnerFactoryScaled(bool owner) { ownsScaled_ = owner; }

  // Creates the scaled container if the switch sets another scale than that of the factory. Returns true also when
  // there is nothing to scale; then there is no scaled factory. When it fails, the caller must flush the error.
  bool ApplyScale(VekError*& error);
  bool ApplyScale();
  bool ApplyScale(double recordedScale);  // of a manager without factory
  // Does the same for loaders: when it fails, it deletes the manager, sets it to null, and raises the error.
  static void ApplyScaleAndCheck(Sca& manager, const VekUnicodeString& name);
  // Call it after the scale was applied. A manager with a scaled container is returned, owns both containers, and sets
  // `factory` to the scaled one. Otherwise it is deleted, the factory stays open, and null is returned.
  static Sca KeepForReplay(Sca applied, VekGeoFactory*& factory);

  // Set and get the manager of an operator. Several operators may share one; the last of them deletes it. Null outside
  // a scaled replay.
  static void SetScaleManager(VekOzmOperator* op, Sca manager);
  static Sca GetScaleManager(const VekOzmOperator* op);
  static void DeleteScaleManager(VekOzmOperator* op);
  // Creates a manager for an operator without geometry of its own. Returns true with a null manager when the recorded
  // scale is already the wanted one.
  static bool GetScaleManager(double recordedScale, const VekUnicodeString& name, Sca& manager);

  bool ScaleAppliedOK() const { return state_ == State::Applied; }
  bool ScalingRequired() const { return ScaleAppliedOK() && required_; }  // false: everything reads as stored
  double GetScaleRatio() const { return ratio_; }         // of lengths and parameters; 1 when not scaled
  double GetOrigScale() const { return recordedScale_; }  // both scales: only without factory
  double GetCurrScale() const { return requestedScale_; }
  VekOzmScaleCategory GetCurrScaleCategory() const { return category_; }
  VekGeoFactory* GetScaledFactory() const { return ScaleAppliedOK() ? scaled_ : nullptr; }
  VekGeoFactory* GetOriginalFactory() const { return input_; }
  VekTransfoManager* GetTransfoManager() const;
  static const VekRootSharedDataOzm* GetDataFromFactory(VekGeoFactory* factory);  // null without factory
  // x -> ratio x, in one, two and three dimensions; null until the scale is applied.
  const VekMathTransformation1D* GetMathTransform1D() const { return ScaleAppliedOK() ? &transfo1D_ : nullptr; }
  const VekMathTransformation2D* GetMathTransform2D() const { return ScaleAppliedOK() ? &transfo2D_ : nullptr; }
  const VekMathTransformation* GetMathTransform3D() const { return ScaleAppliedOK() ? &transfo3D_ : nullptr; }

  // Return the scaled copy of an input, and the input of a copy. Without a scaled container, an input is its own copy.
  VekGeometry* GetScaledGeometry(const VekGeometry* geometry) const;
  VekGeometry* GetScaledObject(const VekGeometry* object) const;
  static VekGeometry* GetScaledObject(Sca manager, VekGeometry* object);  // without manager, the object itself
  VekGeometry* GetOriginalGeometry(const VekGeometry* scaled) const;
  // Returns the scaled copy of a law y(x), whose parameters and values are lengths to the given powers; -1: not scaled.
  // A law is scaled only once: later calls return the same copy, whatever their exponents are.
  static VekGeometry* GetScaledLaw(Sca manager, VekGeometry* law, int parameterExponent, int valueExponent,
                                   const VekUnicodeString& name);

  // Convert places on an input to places on its scaled copy. Undefined limits stay undefined.
  bool ComputeScaledCrvParam(const VekCrvParam& param, const VekCurve* scaled, VekCrvParam& result) const;
  bool ComputeScaledCrvLimits(const VekCrvLimits& limits, const VekCurve* scaled, VekCrvLimits& result) const;
  bool ComputeScaledSurParam(const VekSurParam& param, const VekSurface* scaled, VekSurParam& result) const;
  bool ComputeScaledSurLimits(const VekSurLimits& limits, const VekSurface* scaled, VekSurLimits& result) const;

  // Scale a value in place; false before ApplyScale. Exponent: 1 for lengths, 2 for their squares, -1 for curvatures.
  bool ScaleDouble(double& value) const { return ScaleDouble(value, 1); }
  bool ScaleDouble(double& value, double exponent) const;
  bool ScaleSqDouble(double& value) const { return ScaleDouble(value, 2); }
  bool ScaleDoubleArray(double* values, int count) const;
  bool ScalePoint(VekMathPoint& point) const;
  bool ScaleVector(VekMathVector& vector) const;
  bool ScalePoint2D(VekMathPoint2D& point) const;
  bool ScaleVector2D(VekMathVector2D& vector) const;
  bool ScaleBox(VekMathBox& box) const;
  bool ScaleSetOfPointsND(VekMathSetOfPointsND* points) const;  // false without points

  // Read a value from a record and scale it; without a manager, the value is not scaled. `unscaled`: the input that it
  // refers to, unless `scaled` is its copy. A null label counts as "".
  static bool ReadDouble(Sca manager, VekOzmStream& stream, double exponent, double& value, const char* label = "");
  static bool ReadPoint(Sca manager, VekOzmStream& stream, VekMathPoint& point, const char* label = "");
  static bool ReadPoint2D(Sca manager, VekOzmStream& stream, VekMathPoint2D& point, const char* label = "");
  static bool ReadVector2D(Sca manager, VekOzmStream& stream, VekMathVector2D& vector, const char* label = "");
  static bool ReadBox(Sca manager, VekOzmStream& stream, VekMathBox& box, const char* label = "");
  static bool ReadCrvParam(Sca manager, VekOzmStream& stream, const VekCurve* scaled, VekCrvParam& param,
                           const VekCurve* unscaled = nullptr, const char* label = "");
  static bool ReadCrvLimits(Sca manager, VekOzmStream& stream, const VekCurve* scaled, VekCrvLimits& limits,
                            const VekCurve* unscaled = nullptr, const char* label = "");
  static bool ReadSurParam(Sca manager, VekOzmStream& stream, const VekSurface* scaled, VekSurParam& param,
                           const VekSurface* unscaled = nullptr, const char* label = "");
  static bool ReadSurLimits(Sca manager, VekOzmStream& stream, const VekSurface* scaled, VekSurLimits& limits,
                            const VekSurface* unscaled = nullptr, const char* label = "");
  // The same with the value as result.
  static double ReadDouble(Sca manager, VekOzmStream& stream, double exponent);
  static VekMathPoint ReadPoint(Sca manager, VekOzmStream& stream);
  static VekMathPoint2D ReadPoint2D(Sca manager, VekOzmStream& stream);
  static VekCrvParam ReadCrvParam(Sca manager, VekOzmStream& stream, const VekCurve* scaled);
  static VekCrvLimits ReadCrvLimits(Sca manager, VekOzmStream& stream, const VekCurve* scaled);
  static VekSurParam ReadSurParam(Sca manager, VekOzmStream& stream, const VekSurface* scaled);
  static VekSurLimits ReadSurLimits(Sca manager, VekOzmStream& stream, const VekSurface* scaled);

  // Write and read the scale in the record of an operator without geometry of its own: the scale of its model, or else
  // the one that the environment sets.
  static void WriteScaleInfo(VekOzmStream& stream);
  static void WriteScaleInfo(VekOzmStream& stream, double scale);
  static void ReadScaleInfo(VekOzmStream& stream, double& scale);

  // Return whether a configuration is older than the running platform: results at another scale are then not compared.
  // A missing configuration counts as closed, so call these only when a manager is attached.
  static bool IsClosedConfig(VekSoftwareConfiguration* configuration, VekOzmOutput& out);  // reports it on `out`
  static bool IsClosedConfig(const VekSoftwareConfiguration* configuration);

 private:
  enum class State { NotApplied, Failed, Unusable, Applied };
  void SetApplied(double ratio);
  void CloseScaledFactory();
  static void Release(Sca manager);  // by an operator

  VekGeoFactory* input_;
  VekGeoFactory* scaled_ = nullptr;
  bool ownsInput_ = false, ownsScaled_ = false;
  std::unique_ptr<VekPGMQBRScaleManager> platform_;  // null for a recorded scale
  State state_ = State::NotApplied;
  double recordedScale_ = 1, requestedScale_ = 1;
  VekOzmScaleCategory category_ = 0;
  bool required_ = false;
  int operators_ = 0;  // that own it
  double ratio_ = 1;
  VekMathTransformation1D transfo1D_;
  VekMathTransformation2D transfo2D_;
  VekMathTransformation transfo3D_;
  std::vector<VekGeometry*> scaledLaws_;                          // the copies that GetScaledLaw has changed
  mutable std::map<const VekGeometry*, VekGeometry*> originals_;  // of the copies made so far
};
