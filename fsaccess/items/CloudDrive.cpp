/*
 * Finds out once whether a file provider keeps the cloud drive, and looks up the data-separated
 * account afresh on each call.
 */
#include "fsaccess/items/CloudDrive.h"

#include <atomic>

#include "foundation/Log.h"
#include "foundation/Preferences.h"
#include "platform/sources/CloudAccounts.h"
#include "platform/sources/ProviderDomain.h"

bool OstrelDriveYBFSEnabled() {
  static const bool enabled = YBIsStratafileWithYBFSEnabled() && UseBaylineFramework();
  return enabled;
}

TRef<QXAccountDescriptor*> DataSeparatedOstrelAccount() {
  const auto accounts = QXAccountDescriptor::allLoggedInAccountDescriptors();
  for (const TRef<QXAccountDescriptor*>& account : accounts) {
    if (account->isDataSeparated()) return account;
  }
  static std::atomic<bool> hasComplained = false;
  // The exchange lets a single caller log, even when several threads arrive together. One unmarked
  // account is no cause for complaint.
  if (accounts.size() > 1 && !hasComplained.exchange(true)) {
    LogMessage(TLogCategory::DataSeparation, QkLogLevel::Error,
               "More than one Ostrel Drive account, but none marked as data-separated account!");
  }
  return nullptr;
}

bool IsMainOstrelAccount(const QXAccountDescriptor* account) {
  // No account at all counts as the main one.
  return !account || !account->isDataSeparated();
}
