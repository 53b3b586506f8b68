#include "tamsket/MainBundle.h"

#include "platform/Bundle.h"

void VKSetMainBundleIdentifier(const char* identifier) {
  QkBundle::setMainIdentifier(identifier);
}
