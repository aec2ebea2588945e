#pragma once

// Gives a variable the value back that it has now, at the end of the scope, also when that is left by an error.
template <class T>
class VekRestore {
 public:
  explicit VekRestore(T& variable) : variable_(variable), value_(variable) {}
  ~VekRestore() { variable_ = value_; }
  VekRestore(const VekRestore&) = delete;
  VekRestore& operator=(const VekRestore&) = delete;
  const T& GetValue() const { return value_; }

 private:
  T& variable_;
  const T value_;
};
