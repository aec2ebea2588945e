// How does the library report that something went wrong?
// Prints: such a circle is a point
// Prints: A value given is not a finite number.
// Prints: This is no file: "missing.model".
#include <VekCircle.h>
#include <VekError.h>
#include <VekGeoFactory.h>
#include <VekMathPlane.h>
#include <VekSaveContainer.h>
#include <VekUnicodeString.h>

#include <cmath>
#include <cstdio>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  const VekMathPlane ground(VekMathPoint(0, 0, 0), VekMathVector(0, 0, 1));

  // Geometry that would be no geometry is null, without an error.
  if (!model->CreateCircle(1e-9, ground)) std::puts("such a circle is a point");

  // Wrong data, and calls out of order, raise an error. It is no std::exception: catch this class, by reference.
  try {
    model->CreateLine(VekMathPoint(0, NAN, 0), VekMathPoint(0, 9, 0));
  } catch (const VekError::ThrowSmartPtr& error) {
    std::puts(error->GetMessageText().ConvertToChar());
  }
  try {
    VekLoadContainer("missing.model");
  } catch (const VekError::ThrowSmartPtr& error) {
    std::puts(error->GetMessageText().ConvertToChar());
  }
  VekCloseOzmContainer(model);
}
