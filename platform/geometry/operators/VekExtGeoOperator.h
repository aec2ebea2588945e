#pragma once

#include "VekOzmVirtual.h"

class VekExtOzmReplay;
class VekGeoFactory;
class VekGeoQBRScaleManager;
class VekOzmOperator;
class VekOzmOutput;
class VekOzmStream;
class VekSoftwareConfiguration;

// The side record of an operator: its flags, its configuration when the operator does not keep one itself, and the data
// that a replay attaches to it. Owned by the operator, which has room for it inside itself.
class PELMORA_EXPORT VekExtGeoOperator : public VekOzmVirtual {
 public:
  // Bits of Flags. Others belong to the operator families.
  enum : unsigned { FlagGeoOperator = 0x1 };

  VekExtGeoOperator() noexcept = default;
  ~VekExtGeoOperator() override;  // releases the configuration, discards the scale manager
  VekExtGeoOperator(const VekExtGeoOperator&) = delete;
  VekExtGeoOperator& operator=(const VekExtGeoOperator&) = delete;

  void SetIsAGeoOperator() { Flags |= FlagGeoOperator; }
  bool IsAGeoOperator() const { return (Flags & FlagGeoOperator) != 0; }

  // Keeps a counted reference when the level of the configuration is at or above the threshold: the operator's
  // GetSoftwareConfiguration then returns it. Below, or without configuration, nothing changes.
  static void SetConfig(VekOzmOperator* op, VekSoftwareConfiguration* configuration, short threshold);
  // Writes the configuration record; the same as VekExtOzmReplay::StreamConfig.
  static void StreamConfig(VekSoftwareConfiguration* configuration, VekOzmStream& stream);
  VekSoftwareConfiguration* GetConfig() const { return configuration_; }  // null when none was kept

  // Sets the manager of a scaled replay and the factory of the unscaled inputs; null for both removes them. With
  // `discard`, the operator owns the manager and deletes it last: its members may use the manager's geometry.
  using DiscardScaleManager = void (*)(VekGeoQBRScaleManager*);
  void SetDataForScaleManager(VekGeoQBRScaleManager* manager, VekGeoFactory* inputFactory,
                              DiscardScaleManager discard = nullptr) {
    scaleManager_ = manager;
    inputFactory_ = inputFactory;
    discard_ = discard;
  }
  VekGeoQBRScaleManager* GetQBRScaleManager() const { return scaleManager_; }
  VekGeoFactory* GetInputFactory() const { return inputFactory_; }

  // The replay that runs this operator; null in a normal run.
  VekExtOzmReplay* GetReplay() const { return replay_; }
  void SetReplay(VekExtOzmReplay* replay) { replay_ = replay; }
  bool IsReplayedAtScale() const;        // replayed while another scale is set
  void Report(VekOzmOutput& out) const;  // one line about the marks, without a line end

  unsigned int Flags = 0;

 private:
  VekSoftwareConfiguration* configuration_ = nullptr;  // one counted reference
  VekGeoQBRScaleManager* scaleManager_ = nullptr;
  VekGeoFactory* inputFactory_ = nullptr;
  DiscardScaleManager discard_ = nullptr;
  VekExtOzmReplay* replay_ = nullptr;
};
