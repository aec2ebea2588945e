#pragma once

#include "VekSurParam.h"
#include "pelmora/intersection/VekHomotopy.h"

// Follows the point common to three surfaces while each of them is offset. Created by VekCreateHomotopy3Sur
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekHomotopy3Sur : public VekHomotopy {
 public:
  void GetSurParam(int surface, VekSurParam& param) const {  // from 1; unchanged for other numbers
    if (surface >= 1 && surface <= 3) param = params_[surface - 1];
  }

 protected:
  using VekHomotopy::VekHomotopy;
  std::vector<double> GetPlace() const override {
    std::vector<double> place;
    for (const VekSurParam& param : params_) place.push_back(param.GetParamU()), place.push_back(param.GetParamV());
    return place;
  }
  VekSurParam params_[3];
};
