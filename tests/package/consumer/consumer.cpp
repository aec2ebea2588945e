// Errors raised inside the library reach the handlers of a program that was built apart from it.
#include <VekMathInputError.h>
#include <VekMathStream.h>
#include <VekOzmVersionLevels.h>
#include <VekSoftwareConfiguration.h>
#include <VekUnicodeString.h>

#include <cstdio>

template <class Handler>
bool Catches() {
  try {
    int value = 0;
    VekMathStream("no stream", 9).ReadLong(value);
  } catch (typename Handler::ThrowSmartPtr& caught) {
    std::printf("%s\n", caught->GetMessageText().ConvertToChar());
    return true;
  } catch (...) {
  }
  return false;
}

int main() {
  VekSoftwareConfiguration* configuration = VekCreateSoftwareConfiguration();
  const bool newest = GetOzmLevel(configuration, "consumer") > VekOzmVersionLevel_Fillet_R17SP6;
  VekSoftwareConfigurationRelease(configuration, nullptr);
  return newest && Catches<VekError>() && Catches<VekInputError>() && Catches<VekMathInputError>() ? 0 : 1;
}
