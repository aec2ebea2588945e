#pragma once

#include <memory>

#include "PelmoraExport.h"
#include "VekPGMCivilTransitionInfo.h"
#include "pelmora/civil/VekCivilHorizParam.h"

// The values that a transition between two lines shall have.
class PELMORA_EXPORT VekCivilTransitionData {
 public:
  virtual ~VekCivilTransitionData();
  virtual VekCivilTransitionType GetTransitionType() const = 0;
  virtual std::unique_ptr<VekCivilTransitionData> Clone() const = 0;
  virtual void Stream(VekOzmStream& stream) const = 0;
  virtual void Dump(VekOzmOutput& out) const = 0;
};

// Two transition curves of given lengths with an arc of a given radius between them. Without a radius there is no arc.
class PELMORA_EXPORT VekCivilTransitionDataLineCircleLine : public VekCivilTransitionData {
 public:
  VekCivilTransitionDataLineCircleLine(const VekCivilHorizParam& l1, const VekCivilHorizParam& l2,
                                       const VekCivilHorizParam& r)
      : l1_(l1), l2_(l2), r_(r) {}
  const VekCivilHorizParam& GetL1() const { return l1_; }
  const VekCivilHorizParam& GetL2() const { return l2_; }
  const VekCivilHorizParam& GetR() const { return r_; }
  bool IsRadiusFree() const { return !r_.IsValueSet(); }

  VekCivilTransitionType GetTransitionType() const override { return VekCivilTransitionLineCircleLine; }
  std::unique_ptr<VekCivilTransitionData> Clone() const override;
  void Stream(VekOzmStream& stream) const override;
  void Dump(VekOzmOutput& out) const override;

 private:
  VekCivilHorizParam l1_, l2_, r_;
};

// One parabola, given by one value of the named type.
class PELMORA_EXPORT VekCivilTransitionDataLineLine : public VekCivilTransitionData {
 public:
  VekCivilTransitionDataLineLine(VekCivilTransitionInfoType type, double value) : type_(type), value_(value) {}
  VekCivilTransitionInfoType GetInfoType() const { return type_; }
  double GetValue() const { return value_; }

  VekCivilTransitionType GetTransitionType() const override { return VekCivilTransitionLineLine; }
  std::unique_ptr<VekCivilTransitionData> Clone() const override;
  void Stream(VekOzmStream& stream) const override;
  void Dump(VekOzmOutput& out) const override;

 private:
  VekCivilTransitionInfoType type_;
  double value_;
};

// The type of a transition and its data, which never change. There is no data for values of the other type. Created by
// VekCreateVekCivilTransitionInfo (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekCivilTransitionInfo : public VekPGMCivilTransitionInfo {
 public:
  VekCivilTransitionInfo(VekCivilTransitionType type, std::unique_ptr<VekCivilTransitionData> data)
      : type_(type), data_(std::move(data)) {}
  VekCivilTransitionInfo(const VekCivilTransitionInfo& other)
      : VekCivilTransitionInfo(other.type_, other.data_ ? other.data_->Clone() : nullptr) {}
  VekCivilTransitionInfo& operator=(const VekCivilTransitionInfo&) = delete;
  static VekCivilTransitionInfo* Clone(const VekPGMCivilTransitionInfo* info);  // null for null

  VekCivilTransitionType GetTransitionType() const override { return type_; }
  const VekCivilTransitionData* GetTransitionData() const { return data_.get(); }
  void Stream(VekOzmStream& stream) const;
  // `version`: of the record that holds it.
  static VekCivilTransitionInfo* UnStream(VekOzmStream& stream, const VekGeoQBRScaleManager* manager, int version);
  void Dump(VekOzmOutput& out) const;

 private:
  VekCivilTransitionType type_;
  std::unique_ptr<VekCivilTransitionData> data_;
};
