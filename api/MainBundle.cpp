/*
 * Passes the client's identifier for its main bundle on to QkBundle.
 */
#include "tamsket/MainBundle.h"

#include "platform/system/Bundle.h"

void VKSetMainBundleIdentifier(const char* identifier) {
  QkBundle::setMainIdentifier(identifier);
}
